/*
 * Scales small known pictures on each tested card and compares the result pixel by pixel. One test
 * copies into textures of several sizes and checks the averaging, the other shows a picture in the
 * window and checks its place and direction. Rows read back from textures and from the window
 * start at the bottom.
 */
#include "host/render/picture_scaler.h"

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class PictureScalerTest : public GraphicsCardTest {
protected:
    // `pixels` are 0xAABBGGRR, starting with the bottom row.
    PictureInfo picture(uint32_t width, uint32_t height, const std::vector<uint32_t>& pixels) {
        const HostTexture texture = drawing().make_picture(TexelFormat::Rgba8, width, height);
        // Just a pointer is passed on, so `pixels` must hold width * height values.
        drawing().write_texture(texture, pixels.data());
        return {texture, width, height};
    }
};
INSTANTIATE_TEST_SUITE_P(Cards, PictureScalerTest, each_card, tested_card_name);

TEST_P(PictureScalerTest, EachPixelIsTheMeanOfWhatItCovers) {
    // Red grows by 0x40 a column and blue by 0x40 a row, so a mean in one direction cannot hide an
    // error in the other.
    const PictureInfo card = picture(4, 2,
                                     {0xFF000000, 0xFF000040, 0xFF000080, 0xFF0000C0,  //
                                      0xFF400000, 0xFF400040, 0xFF400080, 0xFF4000C0});
    const struct {
        uint32_t width, height;
        std::vector<uint32_t> pixels;
    } cases[] = {
        {2, 1, {0xFF200020, 0xFF2000A0}},
        {4, 1, {0xFF200000, 0xFF200040, 0xFF200080, 0xFF2000C0}},
        {3, 1, {0xFF200010, 0xFF200060, 0xFF2000B0}},  // each pixel covers one and a third texels
        {8,
         2,
         {0xFF000000, 0xFF000000, 0xFF000040, 0xFF000040, 0xFF000080, 0xFF000080, 0xFF0000C0, 0xFF0000C0,
          0xFF400000, 0xFF400000, 0xFF400040, 0xFF400040, 0xFF400080, 0xFF400080, 0xFF4000C0, 0xFF4000C0}},
    };
    PictureScaler scaler(drawing());
    for (const auto& c : cases) {
        const PictureInfo copy = picture(c.width, c.height, std::vector<uint32_t>(c.width * c.height));
        scaler.copy(card, copy.texture,
                    {0, 0, static_cast<int32_t>(c.width), static_cast<int32_t>(c.height)});
        const std::vector<uint8_t> pixels = drawing().read_picture(copy.texture);
        for (size_t i = 0; i < c.pixels.size(); ++i)
            EXPECT_EQ(load_le<uint32_t>(&pixels[4 * i]), c.pixels[i]) << c.width << " wide, pixel " << i;
    }
}

TEST_P(PictureScalerTest, StandsInTheWindowAsItIsAndUpright) {
    std::vector<uint32_t> pixels;
    // The factor is odd, so the low 24 bits differ for each i, and a shifted or mirrored picture
    // cannot match.
    for (uint32_t i = 0; i < 320 * 240; ++i) pixels.push_back(0xFF000000 | i * 0x010307);
    PictureScaler(drawing()).show(picture(320, 240, pixels), {100, 40, 320, 240}, {640, 480});
    const std::vector<uint8_t> shown = window().graphics().read_window(640, 480);
    uint32_t wrong = 0;
    for (uint32_t y = 0; y < 480; ++y) {
        for (uint32_t x = 0; x < 640; ++x) {
            // The place is given from the top: 480 - 40 - 240 = 200 is its lowest row from the
            // bottom.
            const bool inside = x >= 100 && x < 420 && y >= 200 && y < 440;  // y counts from the bottom
            const uint32_t expected = inside ? pixels[(y - 200) * 320 + x - 100] & 0xFFFFFF : 0;
            const uint8_t* const pixel = &shown[3 * (size_t{y} * 640 + x)];
            wrong += expected != uint32_t(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
        }
    }
    EXPECT_EQ(wrong, 0U);
}

}  // namespace
}  // namespace ivra
