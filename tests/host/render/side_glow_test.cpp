/*
 * Draws the glow around a picture placed in the middle of a window, then reads the window back and
 * compares single pixels. The glow is prepared from the picture's texture before the window pass
 * begins, and is drawn within that pass.
 */
#include "host/render/side_glow.h"

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class SideGlowTest : public GraphicsCardTest {};
INSTANTIATE_TEST_SUITE_P(Cards, SideGlowTest, each_card, tested_card_name);

// The left and right halves of the picture have different colours. The glow on each side has the colour of
// the nearer half, and fades outwards.
TEST_P(SideGlowTest, FadesFromThePicturesEdgeToTheWindows) {
    constexpr std::array<uint8_t, 3> left = {200, 100, 0}, right = {0, 100, 200};
    std::vector<uint8_t> pixels;
    for (uint32_t i = 0; i < 640 * 480; ++i) {
        const auto& colour = i % 640 < 320 ? left : right;
        pixels.insert(pixels.end(), {colour[0], colour[1], colour[2], 255});
    }
    const HostTexture texture = drawing().make_picture(TexelFormat::Rgba8, 640, 480);
    drawing().write_texture(texture, pixels.data());

    const WindowSize window_size = {640, 480};
    // Leaves 160 columns free on the left and right, and 120 rows above and below.
    const Area place = {160, 120, 320, 240};
    SideGlow glow(drawing());
    glow.prepare({texture, 640, 480}, place, window_size);
    // The window starts out cleared and only the glow is drawn, not the picture. Pixels within the
    // place must therefore stay black, as the last two cases check at its edges.
    drawing().begin_window_pass(640, 480, LoadOp::Clear);
    glow.draw(place, window_size);
    drawing().end_pass();

    const std::vector<uint8_t> shown = window().graphics().read_window(640, 480);
    // The light falls evenly from about 0.6 beside the picture to 0.05 at the window's border.
    // Column 80 is halfway, so it has (0.6 + 0.05) / 2 = 0.325, which turns a part of 200 into 65.
    const struct {
        uint32_t x, y;  // pixels from the window's bottom left
        std::array<uint8_t, 3> colour;
        double light;
    } cases[] = {{158, 240, left, 0.6},    {80, 240, left, 0.325},  {1, 240, left, 0.05},
                 {482, 240, right, 0.6},   {638, 240, right, 0.05}, {200, 118, left, 0.6},
                 {440, 362, right, 0.6},   {440, 478, right, 0.05}, {440, 1, right, 0.05},
                 {160, 240, {0, 0, 0}, 0}, {479, 359, {0, 0, 0}, 0}};
    for (const auto& c : cases) {
        for (size_t part = 0; part < 3; ++part) {
            // The window is read as three bytes for each pixel, unlike the four that were written
            // to the texture.
            EXPECT_NEAR(shown[3 * (size_t{c.y} * 640 + c.x) + part], c.colour[part] * c.light, 4)
                << c.x << ", " << c.y << ", part " << part;
        }
    }
}

}  // namespace
}  // namespace ivra
