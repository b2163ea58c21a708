/*
 * Draws small scenes of coloured pixels on a graphics card and reads single pixels of the result
 * back. The fixture keeps one PixelPicture from set-up to tear-down, so a test's second scene
 * meets whatever the first one left behind. Samples sit beside the borders between colours, where
 * an error of one pixel shows.
 */
#include "host/render/pixel_picture.h"

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class PixelPictureTest : public GraphicsCardTest {
protected:
    void SetUp() override {
        GraphicsCardTest::SetUp();
        if (!IsSkipped()) pixels_.prepare(drawing(), {});
    }
    void TearDown() override {
        if (window()) pixels_.release(drawing());
        GraphicsCardTest::TearDown();
    }

    // The colour of the pixel at (x, y), counted from the top left.
    uint32_t at(const PictureInfo& picture, uint32_t x, uint32_t y) {
        // pixel() gets its row counted from the bottom: in a picture 960 high, y = 0 becomes row
        // 959.
        return pixel(picture.texture, picture.width, x, picture.height - 1 - y);
    }

    PixelPicture pixels_;
};
INSTANTIATE_TEST_SUITE_P(Cards, PixelPictureTest, each_card, tested_card_name);

std::shared_ptr<PixelScene> scene_of(uint32_t width, uint32_t height, std::vector<uint32_t> pixels) {
    auto scene = std::make_shared<PixelScene>();
    scene->width = width;
    scene->height = height;
    scene->pixels = std::move(pixels);
    return scene;
}

TEST_P(PixelPictureTest, FillsTheMiddleOfThePicture) {
    constexpr uint32_t black = 0xFF000000, red = 0xFF0000FF, green = 0xFF00FF00, blue = 0xFFFF0000;
    // Each scene pixel covers 640 by 480 here, so colours meet between columns 639 and 640 and
    // between rows 479 and 480.
    pixels_.take(scene_of(2, 2, {red, green, blue, red}));
    PictureInfo picture = pixels_.draw(drawing(), {.scale = 2});
    EXPECT_EQ(picture.width, 1280U);
    EXPECT_EQ(picture.height, 960U);
    EXPECT_EQ(at(picture, 0, 0), red);
    EXPECT_EQ(at(picture, 639, 479), red);
    EXPECT_EQ(at(picture, 640, 479), green);
    EXPECT_EQ(at(picture, 639, 480), blue);
    EXPECT_EQ(at(picture, 1279, 959), red);

    // Now the scene and the picture have another size.
    pixels_.take(scene_of(1, 3, {green, red, blue}));
    // The width is 640 + 2 * 100. The scene fills columns 100 to 739, and its three rows are 160
    // high each.
    picture = pixels_.draw(drawing(), {.widen = 100});
    EXPECT_EQ(picture.width, 840U);
    EXPECT_EQ(at(picture, 99, 240), black);
    EXPECT_EQ(at(picture, 100, 159), green);
    EXPECT_EQ(at(picture, 739, 160), red);
    EXPECT_EQ(at(picture, 739, 320), blue);
    EXPECT_EQ(at(picture, 740, 240), black);
}

}  // namespace
}  // namespace ivra
