/*
 * Paints menus built by hand on each tested graphics card and reads the pixels back. The helpers
 * build a MenuPicture from images and quads, the painter takes it, and draw() paints it inside a
 * window pass that the test opens and closes. draw_into_picture() is called outside such a pass
 * and yields a picture of its own.
 */
#include "host/render/menu_painter.h"

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class MenuPainterTest : public GraphicsCardTest {
protected:
    // The colour of the window's pixel at (x, y), counted from the top left, as 0xBBGGRR.
    uint32_t shown(uint32_t x, uint32_t y) {
        const std::vector<uint8_t> pixels = window().graphics().read_window(640, 480);
        // The rows read back start at the bottom with three bytes a pixel, so y = 0 is row 479.
        const uint8_t* const pixel = &pixels.at(3 * (size_t{479 - y} * 640 + x));
        return uint32_t(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
    }
};
INSTANTIATE_TEST_SUITE_P(Cards, MenuPainterTest, each_card, tested_card_name);

std::shared_ptr<const MenuImage> image(uint32_t width, const std::vector<uint32_t>& texels, Filter filter) {
    const std::span<const uint8_t> bytes = bytes_of(texels);
    // The number of texels must be a multiple of the width, or the division drops the rest. The
    // bytes are copied below, so the image does not depend on the caller's vector.
    const auto height = static_cast<uint32_t>(texels.size()) / width;
    return std::make_shared<MenuImage>(MenuImage{{width, height, {bytes.begin(), bytes.end()}}, filter});
}

void add_quad(MenuPicture& picture, uint32_t image, const Area& place, const Area& clip, uint32_t colour) {
    const auto first = static_cast<uint32_t>(picture.vertices.size());
    for (const auto& [right, below] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
        const auto x = static_cast<float>(place.x + right * place.width);
        const auto y = static_cast<float>(place.y + below * place.height);
        picture.vertices.push_back({{x, y}, {static_cast<float>(right), static_cast<float>(below)}, colour});
    }
    // This must come before the indices are added: the size of the list at this point is where the
    // quad's six indices start.
    picture.draws.push_back({image, clip, static_cast<uint32_t>(picture.indices.size()), 6});
    // Two triangles share the diagonal from corner 0 to corner 2. Adding `first` makes the indices
    // count from the start of the whole vertex list.
    for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) picture.indices.push_back(first + corner);
}

constexpr Area everywhere = {0, 0, 640, 480};

TEST_P(MenuPainterTest, DrawsImagesInTheirPlacesOverWhatIsThere) {
    auto menu = std::make_shared<MenuPicture>();
    menu->window = {640, 480};
    menu->images = {image(1, {0xFFFFFFFF}, Filter::Linear),
                    image(2, {0xFF0000FF, 0xFF00FF00}, Filter::Nearest)};
    // Black with alpha 0x80 over white leaves 255 * (1 - 128 / 255) = 127, the 0x7F7F7F expected
    // outside the squares.
    add_quad(*menu, 0, everywhere, everywhere, 0x80000000);  // darkens the window by half
    add_quad(*menu, 1, {100, 50, 200, 100}, {120, 50, 400, 60},
             0xFFFFFFFF);  // a red and a green square, clipped at the left and at the bottom

    MenuPainter painter(drawing());
    painter.take(menu);
    drawing().begin_window_pass(640, 480, LoadOp::Clear);
    drawing().clear(everywhere, {1, 1, 1, 1});
    painter.draw();
    drawing().end_pass();
    // The quad spans x 100 to 299 and y 50 to 149, and the clip leaves x 120 to 299 and y 50 to
    // 109. The points lie on both sides of these edges and of the change of colour at x = 200.
    const struct {
        uint32_t x, y, colour;
    } cases[] = {{119, 60, 0x7F7F7F}, {120, 50, 0x0000FF}, {199, 60, 0x0000FF},  {200, 109, 0x00FF00},
                 {299, 60, 0x00FF00}, {300, 60, 0x7F7F7F}, {200, 110, 0x7F7F7F}, {200, 49, 0x7F7F7F}};
    for (const auto& c : cases) EXPECT_EQ(shown(c.x, c.y), c.colour) << c.x << ", " << c.y;

    const ResizablePicture picture = painter.draw_into_picture();
    EXPECT_EQ(pixel(picture, 640, 120, 479 - 50) & 0xFFFFFF, 0x0000FFU);
    EXPECT_EQ(pixel(picture, 640, 299, 479 - 109) & 0xFFFFFF, 0x00FF00U);
    // The picture has no white below the menu, so the darkening quad leaves black here.
    EXPECT_EQ(pixel(picture, 640, 299, 479 - 110) & 0xFFFFFF, 0U);
}

// When a page replaces an image, the new image may get the old image's address. The painter must still notice
// the change.
TEST_P(MenuPainterTest, ShowsEachPicturesOwnImages) {
    MenuPainter painter(drawing());
    for (const uint32_t colour : {0xFF0000FFU, 0xFF00FF00U, 0xFFFF0000U}) {
        auto menu = std::make_shared<MenuPicture>();
        menu->window = {640, 480};
        // An image that is taller than the card allows.
        const std::vector<uint32_t> texels(drawing().max_texture_size() + 1, colour);
        menu->images = {image(1, texels, Filter::Trilinear)};
        add_quad(*menu, 0, everywhere, everywhere, 0xFFFFFFFF);
        // The test gives up its only reference, so the painter decides how long the old images
        // live.
        painter.take(std::move(menu));
        drawing().begin_window_pass(640, 480, LoadOp::Clear);
        painter.draw();
        drawing().end_pass();
        EXPECT_EQ(shown(320, 240), colour & 0xFFFFFF);
    }
    // Without a menu, draw() must leave the cleared window as it is.
    painter.take(nullptr);
    drawing().begin_window_pass(640, 480, LoadOp::Clear);
    painter.draw();
    drawing().end_pass();
    EXPECT_EQ(shown(320, 240), 0U);
}

}  // namespace
}  // namespace ivra
