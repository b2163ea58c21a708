/*
 * Passes each scene on to own_, and also queues those of type Scene for the card's renderer.
 * draw() renders the queue in order and returns the renderer's picture once it has drawn one,
 * otherwise own_'s. prepare() must come before draw(), because it creates the renderer.
 */
#include "host/render/gaelco3d/picture.h"

#include <utility>

namespace ivra::gaelco3d {

void Picture::take(std::shared_ptr<const BoardScene> scene) {
    if (auto of_card = std::dynamic_pointer_cast<const Scene>(scene)) scenes_.push_back(std::move(of_card));
    own_.take(std::move(scene));
}

void Picture::prepare(Drawing& drawing, const Progress& progress) {
    own_.prepare(drawing, progress);
    renderer_.emplace(drawing);
}

PictureInfo Picture::draw(Drawing& drawing, const PictureSettings& settings) {
    for (const auto& scene : std::exchange(scenes_, {})) renderer_->draw(*scene, settings);
    if (own_.has_scene()) renderer_->forget_pictures();  // old lines would come back with them
    return renderer_->has_drawn() ? renderer_->colours() : own_.draw(drawing, settings);
}

void Picture::release(Drawing& drawing) {
    renderer_.reset();
    own_.release(drawing);
}

}  // namespace ivra::gaelco3d
