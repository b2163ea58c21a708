/*
 * Draws the last scene with renderer_ if it has this board's Scene type, and otherwise leaves the
 * drawing to own_. prepare must come first, because it creates the renderer.
 */
#include "host/render/rollext/picture.h"

#include <utility>

namespace ivra::rollext {

void Picture::take(std::shared_ptr<const BoardScene> scene) {
    // Null for other scene types. The cast must precede the move below.
    scene_ = std::dynamic_pointer_cast<const Scene>(scene);
    own_.take(std::move(scene));
}

void Picture::prepare(Drawing& drawing, const Progress& progress) {
    own_.prepare(drawing, progress);
    renderer_.emplace(drawing);
}

PictureInfo Picture::draw(Drawing& drawing, const PictureSettings& settings) {
    return scene_ ? renderer_->draw(*scene_, settings) : own_.draw(drawing, settings);
}

void Picture::release(Drawing& drawing) {
    renderer_.reset();
    own_.release(drawing);
}

}  // namespace ivra::rollext
