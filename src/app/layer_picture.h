// Shows the plain layers alone, until the whole picture is there.
#pragma once

#include <vector>

#include "host/render/board_picture.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra {

// Draws the two layers of a Hikaru scene on the CPU into a texture of 640 x 480. prepare() makes
// the texture that draw() fills, so it must come first.
class LayerPicture : public BoardPicture {
public:
    void take(std::shared_ptr<const BoardScene> scene) override {
        // The cast is not checked, so the scene must really be a HikaruScene.
        scene_ = std::static_pointer_cast<const HikaruScene>(scene);
    }
    void prepare(Drawing& drawing, const Progress&) override {
        texture_ = drawing.make_picture(TexelFormat::Rgba8, 640, 480);
    }
    PictureInfo draw(Drawing& drawing, const PictureSettings&) override {
        std::vector<uint32_t> pixels(640 * 480, 0xFF400000);
        // Layer 0 comes last, so its pixels replace those of layer 1.
        for (int l = 1; l >= 0; --l) {
            if (!scene_ || !scene_->layer_words[l] || !scene_->layers[l].enabled) continue;
            const auto& words = *scene_->layer_words[l];
            for (uint32_t y = 0; y < 480; ++y)
                for (uint32_t x = 0; x < 640; ++x) {
                    // Turns the picture upside down: row 0 of the layer lands in row 479.
                    uint32_t& to = pixels[(479 - y) * 640 + x];
                    if (scene_->layers[l].format == 8) {
                        to = words[y * 640 + x] | 0xFF000000;
                    } else {
                        // A word holds two pixels, the left one in its high half: x = 5 reads the
                        // low half of word 2. The 5-bit colours move to 8-bit places, so 0x7C00
                        // becomes 0xFF0000F8.
                        const uint32_t p = words[y * 640 + x / 2] >> (~x & 1) * 16;
                        to = 0xFF000000 | (p >> 10 & 31) << 3 | (p >> 5 & 31) << 11 | (p & 31) << 19;
                    }
                }
        }
        drawing.write_texture(texture_, pixels.data());
        return {texture_, 640, 480};
    }
    void release(Drawing& drawing) override { drawing.forget_textures({&texture_, 1}); }
    ScreenPictures pictures(Drawing&) override {
        ScreenPictures p;
        // Blank pictures of the full size, as restore() needs nothing from them.
        for (auto& x : p.pictures) x.resize(ScreenPictures::picture_bytes);
        return p;
    }
    void restore(Drawing&, const ScreenPictures&) override {}

private:
    std::shared_ptr<const HikaruScene> scene_;
    HostTexture texture_ = HostTexture::None;
};

}  // namespace ivra
