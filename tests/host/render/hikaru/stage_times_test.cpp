/*
 * Runs StageTimes against a drawing stub whose clock is set by the test, and checks the text it
 * leaves on stderr. report_of plays the same short frame a given number of times, and the tests
 * compare parts of the captured report.
 */
#include "host/render/hikaru/stage_times.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/render/counting_drawing.h"

namespace ivra::hikaru {
namespace {

using testing::HasSubstr;
using testing::Not;

std::string report_of(Drawing& drawing, bool on, int frames) {
    testing::internal::CaptureStderr();
    {
        // The inner block ends this object's life before the capture is read, so what its
        // destructor prints is included.
        StageTimes times(drawing, on);
        for (int i = 0; i < frames; ++i) {
            times.begin_frame();
            times.mark(Stage::Opaque);
            times.count_meshes(2, 100);
            // mark() hands back the stage that was running, so a nested step can return to it.
            // Here that is Opaque, which therefore gets two spans a frame.
            const Stage before = times.mark(Stage::Textures);
            times.mark(before);
            times.count_fragments(static_cast<uint32_t>(10 * i));
            times.mark(Stage::TranslucentSorted);
            times.end_frame();
        }
    }
    return testing::internal::GetCapturedStderr();
}

TEST(StageTimes, ReportsEachStageOnBothSides) {
    CountingDrawing card;
    card.stamps = true;
    card.stamp_step = 1'000'000;
    const std::string report = report_of(card, true, 9);
    EXPECT_THAT(report,
                HasSubstr("drawing: 9 frames, a frame in ms: on the thread [its worst frame], for the "
                          "graphics card [its worst frame] over 5 frames\n"));
    // On the card, 1 ms passes between two calls of mark(). Each frame marks the opaque stage twice.
    EXPECT_THAT(report,
                testing::ContainsRegex("opaque polygons +[0-9.]+ \\[ +[0-9.]+\\]    2.000 \\[  2.000\\]  "
                                       "2 meshes, 100 triangles a frame\n"));
    EXPECT_THAT(report, testing::ContainsRegex("textures decoded .* 1.000 \\[  1.000\\]  9 in all\n"));
    // Frame i counts 10 * i fragments: 0 to 80 over nine frames, 360 in sum, so 40 on average.
    EXPECT_THAT(report, HasSubstr("  40 fragments a list, 80 at most\n"));
    EXPECT_THAT(report, Not(HasSubstr("background")));
    // From begin_frame() over four marks to end_frame() there are five gaps of 1 ms.
    EXPECT_THAT(report, testing::EndsWith("    5.000\n"));
}

TEST(StageTimes, DoesWithoutTheCardAndWithoutBeingAsked) {
    CountingDrawing card;
    EXPECT_THAT(report_of(card, true, 1), HasSubstr("; the graphics card tells no time\n"));
    EXPECT_EQ(report_of(card, true, 0), "");
    EXPECT_EQ(report_of(card, false, 3), "");
    card.stamps = true;
    card.stamps_ready = false;  // frames without ready stamps are left out
    EXPECT_THAT(report_of(card, true, 9), HasSubstr("over 0 frames\n"));
}

}  // namespace
}  // namespace ivra::hikaru
