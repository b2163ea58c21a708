/*
 * Collects scenes until the next draw(), which passes the images of each one to the renderer but
 * draws just the newest. prepare() must come before draw(), because it creates the renderer.
 */
#include "host/render/pmx1/picture.h"

#include <utility>

namespace ivra::pmx1 {

// Starts with an empty scene, so that draw() has one to show before the first take().
Picture::Picture(ProgramLists programs)
    : programs_(std::move(programs)), shown_(std::make_shared<PmxScene>()) {}

void Picture::take(std::shared_ptr<const BoardScene> scene) {
    taken_.push_back(std::static_pointer_cast<const PmxScene>(std::move(scene)));
}

void Picture::prepare(Drawing& drawing, const Progress& progress) {
    renderer_.emplace(drawing);
    renderer_->prepare_programs(programs_, progress);
}

PictureInfo Picture::draw(Drawing&, const PictureSettings& settings) {
    // Scenes that are never shown can also contain new images.
    for (const auto& scene : std::exchange(taken_, {})) {
        renderer_->take_images(*scene);
        shown_ = scene;
    }
    return renderer_->draw(*shown_, settings);
}

void Picture::release(Drawing&) {
    renderer_.reset();
}

}  // namespace ivra::pmx1
