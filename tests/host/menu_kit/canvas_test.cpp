/*
 * Checks shapes drawn with Canvas by looking at the triangles and vertices that end up in the
 * window's ImGui draw list. A canvas that has no place yet only measures what is drawn. After
 * place() or fit(), the same calls add vertices. The tests cover the filled area, the step from
 * measuring to fitting, and shapes or rooms without any size.
 */
#include "host/menu_kit/canvas.h"

#include <cmath>

#include "host/menu_kit/menu_test.h"

namespace ivra {
namespace {

class CanvasTest : public MenuTest {};

// Adds up half the cross product of two sides of each triangle, from `first_index` on. The
// absolute value makes the direction of a triangle irrelevant, and overlapping triangles count
// twice.
float area_drawn(const ImDrawList& list, int first_index) {
    float area = 0;
    for (int i = first_index; i < list.IdxBuffer.Size; i += 3) {
        const ImVec2 a = list.VtxBuffer[list.IdxBuffer[i]].pos, b = list.VtxBuffer[list.IdxBuffer[i + 1]].pos,
                     c = list.VtxBuffer[list.IdxBuffer[i + 2]].pos;
        area += std::abs((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
    }
    return area;
}

// Measures the filled area. If concave shapes were filled like convex shapes, this area would be too large.
TEST_F(CanvasTest, FillsBentShapesEitherWayRound) {
    // The corner is 100 by 20 plus 20 by 80, which is 3600. The bow reaches 5 to each side of its
    // line, so its area is about 10 times its length.
    const Path corner = {{0, 0}, {100, 0}, {100, 20}, {20, 20}, {20, 100}, {0, 100}};
    const Path bow = thick(curve({0, 0}, {40, 80}, {160, 80}, {200, 0}), 5);
    float bow_length = 0;
    const Path line = curve({0, 0}, {40, 80}, {160, 80}, {200, 0});
    for (size_t i = 1; i < line.size(); ++i)
        bow_length += std::hypot(line[i].x - line[i - 1].x, line[i].y - line[i - 1].y);
    const struct {
        Path path;
        float area;
    } cases[] = {{corner, 3600},
                 {reflected(corner, 50), 3600},
                 {bow, 10 * bow_length},
                 {rounded_box({0, 0}, {100, 50}, 0), 5000}};
    frame([&](WidgetContext& widgets) {
        ImDrawList& list = window_list();
        // Smoothed edges would add a fringe of triangles and make the area too large.
        list.Flags &= ~ImDrawListFlags_AntiAliasedFill;
        for (const auto& [path, area] : cases) {
            Canvas canvas(widgets);
            canvas.place({100, 100}, 1);
            const int first = list.IdxBuffer.Size;
            canvas.fill(path, 0xFFFFFFFF);
            EXPECT_NEAR(area_drawn(list, first), area, 0.02f * area);
        }
    });
}

TEST_F(CanvasTest, IsMeasuredFirstAndThenFits) {
    frame([&](WidgetContext& widgets) {
        ImDrawList& list = window_list();
        Canvas canvas(widgets);
        const auto draw = [&] {
            // Puts the canvas back when `draw` returns. Otherwise the second call would turn the
            // picture by another 90 degrees.
            const Canvas::Kept place = canvas.keep_place();
            canvas.turn(90, {10, 0});
            // After the turn, these corners are at (10, 0), (10, 10) and (50, 10).
            canvas.shape({{10, 0}, {20, 0}, {20, -40}}, Canvas::Body);
            canvas.line({{15, 0}, {15, -20}}, Canvas::Faint, 2);
        };
        const int before = list.VtxBuffer.Size;
        draw();
        EXPECT_EQ(list.VtxBuffer.Size, before);
        const auto [min, max] = canvas.bounds();
        EXPECT_NEAR(min.x, 10, 1e-4);
        EXPECT_NEAR(min.y, 0, 1e-4);
        EXPECT_NEAR(max.x, 50, 1e-4);
        EXPECT_NEAR(max.y, 10, 1e-4);

        canvas.fit({{100, 100}, {200, 300}}, 5);  // with its margin, the picture is 50 by 20
        // The room is 100 by 200, so the zoom is the smaller of 100 / 50 and 200 / 20. The picture
        // takes up 100 by 40 pixels, centered from y = 180. The margin of 5 becomes 10 pixels,
        // which puts the corner at (110, 190).
        EXPECT_NEAR(canvas.zoom(), 2, 1e-4);
        const ImVec2 corner = canvas.on_screen({10, 0});
        EXPECT_NEAR(corner.x, 110, 1e-3);
        EXPECT_NEAR(corner.y, 190, 1e-3);
        draw();
        EXPECT_GT(list.VtxBuffer.Size, before);

        canvas.stretch({0.5f, 1}, {30, 0});
        // The stretch is around x = 30, which stays at 110 + 20 * 2 = 150. The 40 pixels from
        // there to x = 10 shrink to 20.
        EXPECT_NEAR(canvas.on_screen({30, 0}).x, 150, 1e-3);
        EXPECT_NEAR(canvas.on_screen({10, 0}).x, 130, 1e-3);
    });
}

// Empty paths, single points and empty boxes must not cause a crash or NaN.
TEST_F(CanvasTest, TakesWhatHasNoSize) {
    frame([&](WidgetContext& widgets) {
        // An empty room, one whose far corner lies before its near one, and an ordinary one.
        const Box rooms[] = {{{0, 0}, {0, 0}}, {{50, 50}, {20, 20}}, {{0, 0}, {100, 100}}};
        const Path paths[] = {{}, {{3, 3}}, {{3, 3}, {3, 3}, {3, 3}}, {{3, 3}, {4, 4}}};
        for (const Box& room : rooms) {
            for (const Path& path : paths) {
                Canvas canvas(widgets);
                // The first pass measures and the second draws. Measured bounds without width or
                // height must not turn into a division by zero in fit().
                for (int pass = 0; pass < 2; ++pass) {
                    canvas.shape(path, Canvas::Body);
                    canvas.shape(rounded(path, 3), Canvas::Lit);
                    canvas.line(thick(path, 3), Canvas::Ink);
                    if (pass == 0) canvas.fit(room);
                }
            }
        }
        for (const ImDrawVert& vertex : window_list().VtxBuffer)
            ASSERT_TRUE(std::isfinite(vertex.pos.x) && std::isfinite(vertex.pos.y));
    });
}

}  // namespace
}  // namespace ivra
