#include "host/render/backdrop.h"

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class BackdropTest : public GraphicsCardTest {};
INSTANTIATE_TEST_SUITE_P(Cards, BackdropTest, each_card, tested_card_name);

// Shows a square picture in a 4:3 window, so an eighth of the picture is cut off at the top, and an eighth at
// the bottom. The picture's upper quarter is white. The picture's size makes no difference.
TEST_P(BackdropTest, FillsTheWindowWithASoftDarkPicture) {
    Backdrop backdrop(drawing());
    const auto show = [&] {
        backdrop.prepare({640, 480});
        drawing().begin_window_pass(640, 480, LoadOp::Clear);
        backdrop.draw();
        drawing().end_pass();
        return window().graphics().read_window(640, 480);
    };
    for (const uint32_t side : {480U, 1440U}) {
        std::vector<uint32_t> texels(size_t{side} * side, 0xFF000000);
        std::fill(texels.begin() + size_t{side} * side / 4 * 3, texels.end(), 0xFFFFFFFF);
        const Owned texture(drawing(), drawing().make_picture(TexelFormat::Rgba8, side, side));
        drawing().write_texture(texture, texels.data());
        backdrop.keep({texture, side, side});

        const std::vector<uint8_t> shown = show();
        const struct {
            uint32_t y;  // from the top
            double light;
        } cases[] = {{0, 140}, {69, 118}, {80, 70}, {91, 22}, {200, 0}, {479, 0}};
        for (const auto& [y, light] : cases)
            for (const uint32_t x : {0U, 639U})
                EXPECT_NEAR(shown.at(3 * (size_t{479 - y} * 640 + x)), light, 5)
                    << side << ": " << x << ", " << y;
    }
    backdrop.keep({});
    EXPECT_EQ(show().at(3 * 640 * 479), 0) << "nothing is kept";
}

}  // namespace
}  // namespace ivra
