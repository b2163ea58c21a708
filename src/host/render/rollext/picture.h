// A Rolling Extreme's finished picture: the board's own, or its scenes as the graphics card draws them.
#pragma once

#include <memory>
#include <optional>

#include "host/render/board_picture.h"
#include "host/render/pixel_picture.h"
#include "host/render/rollext/scene_renderer.h"
#include "machine/rollext/scene.h"

namespace ivra::rollext {

class Picture : public BoardPicture {
public:
    void take(std::shared_ptr<const BoardScene> scene) override;
    void prepare(Drawing& drawing, const Progress& progress) override;
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override;
    void release(Drawing& drawing) override;

private:
    PixelPicture own_;
    std::shared_ptr<const Scene> scene_;
    std::optional<SceneRenderer> renderer_;
};

}  // namespace ivra::rollext
