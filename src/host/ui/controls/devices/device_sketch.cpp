/*
 * Computes paths and collects them in a DevicePicture. part() adds a part together with its
 * surface, and mark() and part_detail() then attach to the part added last, so they need an
 * earlier call of part(). cross() combines these steps for four buttons.
 */
#include "host/ui/controls/devices/device_sketch.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <utility>

namespace ivra {

namespace {

Box around(const Path& path) {
    // Starts inside out, so that the first point sets all four limits. An empty path would leave
    // it that way.
    Box box = {{FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX}};
    for (const auto& [x, y] : path)
        box = {{std::min(box.min.x, x), std::min(box.min.y, y)},
               {std::max(box.max.x, x), std::max(box.max.y, y)}};
    return box;
}

}  // namespace

Path smooth(const Path& polygon) {
    return rounded(polygon, FLT_MAX);
}

Path smooth_both(const Path& right_half) {
    return smooth(mirrored(right_half));
}

Path capsule(const ImVec2& middle, const ImVec2& size) {
    return rounded_box({middle.x - size.x / 2, middle.y - size.y / 2}, size, std::min(size.x, size.y) / 2);
}

Path moved(Path path, const ImVec2& by) {
    for (ImVec2& point : path) point = {point.x + by.x, point.y + by.y};
    return path;
}

Path turned(Path path, float degrees, const ImVec2& around) {
    // An arc of zero length on the unit circle gives the cosine and sine of the angle. At 90
    // degrees this is (0, 1), which turns a point above the centre to the right of it.
    const ImVec2 along = arc({0, 0}, 1, degrees, degrees).front();
    for (ImVec2& point : path) {
        const float x = point.x - around.x, y = point.y - around.y;
        point = {around.x + x * along.x - y * along.y, around.y + x * along.y + y * along.x};
    }
    return path;
}

void DeviceSketch::part(const DevicePart& part, Path surface) {
    picture_.parts.push_back(part);
    // Replaces any box that the caller has set.
    picture_.parts.back().box = around(surface);
    add(std::move(surface), DeviceOutline::Surface, true, last_part());
}

void DeviceSketch::mark(std::string text, float size) {
    const auto& [min, max] = picture_.parts.back().box;
    picture_.marks.push_back(
        {{(min.x + max.x) / 2, (min.y + max.y) / 2}, size, std::move(text), last_part()});
}

void DeviceSketch::part_detail(Path outline, bool is_closed) {
    add(std::move(outline), DeviceOutline::Detail, is_closed, last_part());
}

void DeviceSketch::cross(const Cross& cross) {
    const auto& [middle, reach, width, first_index] = cross;
    // The arm points up and tapers to the centre, where the four arms meet. With reach 80 and
    // width 50, it spans y = -80 to -25 at full width and ends at 0.
    const float half = width / 2;
    const Path arm =
        moved(rounded({{{-half, -reach}, {half, -reach}, {half, -half}, {0, 0}, {-half, -half}}}, width / 6),
              middle);
    const Path arrow = moved({{0, 0.18f * width - reach},
                              {0.2f * width, 0.44f * width - reach},
                              {-0.2f * width, 0.44f * width - reach}},
                             middle);
    uint8_t index = first_index;
    for (const float degrees : {0.0f, 180.0f, -90.0f, 90.0f}) {
        part({.kind = Kind::Button, .index = index++}, turned(arm, degrees, middle));
        part_detail(turned(arrow, degrees, middle));
    }
}

}  // namespace ivra
