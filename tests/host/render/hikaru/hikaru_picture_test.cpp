/*
 * Sends walls of one colour through a GpuMachine into a HikaruPicture and reads back the middle
 * pixel, to check which display list is on show after each frame. The fixture prepares the picture
 * once the base class is set up, and releases it before the base class tears down. The frames
 * share one queue of pictures, so the results depend on the order of the show() calls.
 */
#include "host/render/hikaru/hikaru_picture.h"

#include "host/gl/window_fixture.h"
#include "host/render/png_file.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra {
namespace {

// A wall of one colour.
CommandList wall(uint8_t red, uint8_t green, uint8_t blue) {
    CommandList list;
    list.viewport().modelview().second_modelview(CommandList::unmoved).surface({});
    list.use_lights({0, 0, 0, 0}, 0b1111).polygons(PolygonType::Opaque).diffuse(red, green, blue);
    return list.vertex({-9, -9, -5})
        .vertex({9, -9, -5})
        .vertex({-9, 9, -5}, Triangle::Strip)
        .vertex({9, 9, -5}, Triangle::Flipped);
}

class HikaruPictureTest : public OpenGlTest {
protected:
    void SetUp() override {
        OpenGlTest::SetUp();
        if (IsSkipped() || HasFatalFailure()) return;
        picture.prepare(drawing(), [](uint32_t, uint32_t) {});
    }
    void TearDown() override {
        if (!IsSkipped()) picture.release(drawing());
        OpenGlTest::TearDown();
    }

    // The middle of the finished picture, without its alpha.
    uint32_t show(std::shared_ptr<const HikaruScene> scene) {
        picture.take(std::move(scene));
        const PictureInfo finished = picture.draw(drawing(), settings);
        return pixel(finished.texture, finished.width, finished.width / 2, finished.height / 2) & 0xFFFFFF;
    }
    uint32_t show(const CommandList& list) { return show(machine.show(list)); }

    GpuMachine machine;
    HikaruPicture picture;
    PictureSettings settings;
};
INSTANTIATE_TEST_SUITE_P(OpenGl, HikaruPictureTest, each_gl_version, gl_version_name);

TEST_P(HikaruPictureTest, ShowsEachListTwoListsLater) {
    // No list is due in the first two frames, so they are black. Red is the lowest byte of the
    // result, so each later result is the number of the wall on show.
    EXPECT_EQ(show(wall(1, 0, 0)), 0U);
    EXPECT_EQ(show(wall(2, 0, 0)), 0U);
    EXPECT_EQ(show(wall(3, 0, 0)), 1U);
    EXPECT_EQ(show(wall(4, 0, 0)), 2U);
    // This frame still moves wall 3 into view. Nothing is due after it until wall 5 has been
    // drawn, so wall 4 waits for wall 6.
    EXPECT_EQ(show(machine.end_frame()), 3U) << "a frame without a list shows what was due";
    EXPECT_EQ(show(machine.end_frame()), 3U);
    EXPECT_EQ(show(wall(5, 0, 0)), 3U);
    EXPECT_EQ(show(wall(6, 0, 0)), 4U);
}

}  // namespace
}  // namespace ivra
