// A fake board for tests of the screen. Its pictures are test cards with coloured edges, so that a test can
// see where a picture ends.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

struct TestScene : BoardScene {
    explicit TestScene(uint8_t card_number, bool is_blank = false) : number(card_number), blank(is_blank) {}
    uint8_t number;  // the card's shade of blue
    bool blank;      // the board shows no picture
};

struct TestPictures : ScreenPictures {
    uint32_t taken = 0;
};

// A colour gradient. Its edges are red at the top, green at the bottom, blue on the left and yellow on the
// right.
inline std::vector<uint32_t> test_card(uint32_t width, uint32_t height, uint8_t number) {
    std::vector<uint32_t> pixels;
    for (uint32_t y = 0; y < height; ++y) {
        for (uint32_t x = 0; x < width; ++x) {
            uint32_t colour = 0xFF000000 | number << 16 | y * 255 / height << 8 | x * 255 / width;
            if (x < 8) colour = 0xFFFF0000;
            if (x >= width - 8) colour = 0xFF00FFFF;
            if (y < 8) colour = 0xFF00FF00;  // the bottom row comes first
            if (y >= height - 8) colour = 0xFF0000FF;
            pixels.push_back(colour);
        }
    }
    return pixels;
}

class TestPicture : public BoardPicture {
public:
    // Records the display's calls. Tests may read this only between frames.
    struct Calls {
        uint32_t taken = 0, drawn = 0, restored = 0;
        bool released = false;
        bool traced = false;      // set by the test; is_traced() returns this
        bool in_trouble = false;  // set by the test; if true, draw() fails
        PictureSettings settings;
    };
    explicit TestPicture(Calls& calls) : calls_(calls) {}

    void take(std::shared_ptr<const BoardScene> scene) override {
        scene_ = std::dynamic_pointer_cast<const TestScene>(scene);
        ++calls_.taken;
    }
    bool is_traced() const override { return calls_.traced; }
    void prepare(Drawing&, const Progress& progress) override {
        for (uint32_t i = 0; i <= 10; ++i) progress(i, 10);
    }
    PictureInfo draw(Drawing& drawing, const PictureSettings& settings) override {
        if (calls_.in_trouble) renderer_fatal("a card that is in trouble");
        ++calls_.drawn;
        calls_.settings = settings;
        const uint32_t width = settings.scale * (640 + 2 * settings.widen), height = settings.scale * 480;
        if (scene_->blank) return {HostTexture::None, width, height};
        const std::vector<uint32_t> pixels = test_card(width, height, scene_->number);
        release(drawing);
        texture_ = drawing.make_picture(TexelFormat::Rgba8, width, height);
        drawing.write_texture(texture_, pixels.data());
        calls_.released = false;
        return {texture_, width, height};
    }
    void release(Drawing& drawing) override {
        drawing.forget_textures({&texture_, 1});
        texture_ = HostTexture::None;
        calls_.released = true;
    }
    std::unique_ptr<ScreenPictures> pictures(Drawing&) override {
        auto held = std::make_unique<TestPictures>();
        held->taken = calls_.taken;
        return held;
    }
    void restore(Drawing&, const PictureSettings&, const ScreenPictures* pictures) override {
        calls_.restored = dynamic_cast<const TestPictures&>(*pictures).taken;
    }

private:
    Calls& calls_;
    std::shared_ptr<const TestScene> scene_;
    HostTexture texture_ = HostTexture::None;
};

}  // namespace ivra
