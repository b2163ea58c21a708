// A Gaelco 3D's finished picture: the board's own, or its scenes as the graphics card draws them.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/gaelco3d/scene_renderer.h"
#include "host/render/pixel_picture.h"
#include "machine/gaelco3d/scene.h"

namespace ivra::gaelco3d {

class Picture : public BoardPicture {
public:
    void take(std::shared_ptr<const BoardScene> scene) override;
    void prepare(Drawing& drawing, const Progress& progress) override;
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override;
    void release(Drawing& drawing) override;

private:
    PixelPicture own_;
    std::vector<std::shared_ptr<const Scene>> scenes_;  // taken, and not yet drawn
    std::optional<SceneRenderer> renderer_;
};

}  // namespace ivra::gaelco3d
