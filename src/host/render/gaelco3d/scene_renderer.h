// Draws the frames of a Gaelco 3D at the host's scale: first which texel the board would show at each pixel,
// then the colours that the board would make of them.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "machine/gaelco3d/scene.h"

namespace ivra::gaelco3d {

class SceneRenderer {
public:
    explicit SceneRenderer(Drawing& drawing);
    ~SceneRenderer();
    SceneRenderer(const SceneRenderer&) = delete;
    SceneRenderer& operator=(const SceneRenderer&) = delete;

    // Over what the frames before have left, as the board does. The first one draws all lines.
    void draw(const Scene& scene, const PictureSettings& settings);
    bool has_drawn() const { return picture_.texture != HostTexture::None; }
    PictureInfo colours();  // of all that was drawn
    void forget_pictures();

private:
    void take_chips(const Scene& scene);
    void make_pictures(const PictureSettings& settings);
    void forget_chips();

    Drawing& drawing_;
    const HostProgram texels_program_, colours_program_;
    const HostBuffer vertices_, block_;
    const HostTexture palette_texture_;
    HostTexture texels_ = HostTexture::None, transparent_ = HostTexture::None;
    std::shared_ptr<const TextureRoms> roms_;  // those on the card
    std::shared_ptr<const std::vector<uint16_t>> palette_;

    // As large as the finished picture. What they hold stays from frame to frame.
    HostTexture shown_ = HostTexture::None, see_through_ = HostTexture::None, depths_ = HostTexture::None;
    bool are_empty_ = true;
    PictureInfo picture_;
};

}  // namespace ivra::gaelco3d
