// For boards that usually draw their pictures themselves. If the player wants a finer or wider picture, the
// board sends scenes instead, and the graphics card draws them.
#pragma once

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/pixel_picture.h"

namespace ivra {

// A SceneRenderer needs three functions: draw() for each scene, picture() for the finished picture, and
// forget_pictures().
template <class Scene, class SceneRenderer>
class BoardOrCardPicture : public BoardPicture {
public:
    void take(std::shared_ptr<const BoardScene> scene) override {
        auto for_card = std::dynamic_pointer_cast<const Scene>(scene);
        card_draws_ = for_card != nullptr;
        if (card_draws_)
            scenes_.push_back(std::move(for_card));
        else
            own_.take(std::move(scene));
    }
    void prepare(Drawing& drawing, const Progress& progress) override {
        own_.prepare(drawing, progress);
        renderer_.emplace(drawing);
    }
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override {
        for (const auto& scene : std::exchange(scenes_, {})) renderer_->draw(*scene, settings);
        if (card_draws_) return renderer_->picture();
        renderer_->forget_pictures();  // otherwise the card's next scene would show lines of an old picture
        return own_.draw(drawing, settings);
    }
    void release(Drawing& drawing) override {
        renderer_.reset();
        own_.release(drawing);
    }

private:
    PixelPicture own_;
    std::vector<std::shared_ptr<const Scene>> scenes_;  // scenes that are not drawn yet
    bool card_draws_ = false;                           // true if the graphics card draws the newest scene
    std::optional<SceneRenderer> renderer_;
};

}  // namespace ivra
