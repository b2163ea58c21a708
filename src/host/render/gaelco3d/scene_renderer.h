// Draws the frames of a Gaelco 3D at the scale that the player chose. The first pass finds the texel that the
// board would show at each pixel. The second pass turns these texels into colours.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/owned.h"
#include "host/render/resizable_picture.h"
#include "machine/gaelco3d/video/scene.h"

namespace ivra::gaelco3d {

class SceneRenderer {
public:
    explicit SceneRenderer(Drawing& drawing);

    // Draws the scene over the earlier scenes, as the board does. The first scene draws all lines. Later
    // scenes may draw only every second line.
    void draw(const Scene& scene, const PictureSettings& settings);
    PictureInfo picture();  // the result of all draws so far
    void forget_pictures();

private:
    void take_chips(const Scene& scene);
    void set_size(const PictureSettings& settings);

    Drawing& drawing_;
    const Owned<HostProgram> texels_program_, colours_program_;
    const Owned<HostBuffer> vertices_, block_;
    const Owned<HostTexture> palette_texture_;
    Owned<HostTexture> texels_, transparent_;
    std::shared_ptr<const TextureRoms> roms_;  // the ROMs whose textures are on the card
    std::shared_ptr<const std::vector<uint16_t>> palette_;

    // All four have the finished picture's size, and keep their contents from frame to frame.
    ResizablePicture shown_, see_through_, depths_, picture_;
    bool are_empty_ = true;
};

}  // namespace ivra::gaelco3d
