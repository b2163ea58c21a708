// Makes the picture of a device, outline by outline:
//
//     DeviceSketch gun({{0, 0}, {900, 540}});
//     gun.body(smooth({{40, 60}, {860, 60}, ...}));
//     gun.part({.kind = DevicePart::Button, .index = 0}, smooth({...}));
#pragma once

#include <initializer_list>
#include <string>

#include "host/ui/controls/devices/device_picture.h"

namespace ivra {

// Rounds all corners as much as possible. The outline still passes through the middle of each edge. A corner
// that is given twice stays sharp.
Path smooth(const Path& polygon);
// Like smooth(), but for a symmetrical shape. Pass only its right half, which must begin and end at x = 0.
Path smooth_both(const Path& right_half);
Path capsule(const ImVec2& middle, const ImVec2& size);
Path moved(Path path, const ImVec2& by);
Path turned(Path path, float degrees, const ImVec2& around);

class DeviceSketch {
public:
    using Kind = DevicePart::Kind;

    explicit DeviceSketch(const Box& bounds) { picture_.bounds = bounds; }

    void body(Path outline) { add(std::move(outline), DeviceOutline::Body); }
    void hollow(Path outline) { add(std::move(outline), DeviceOutline::Hollow); }
    void surface(Path outline) { add(std::move(outline), DeviceOutline::Surface); }
    void detail(Path outline, bool is_closed = false) {
        add(std::move(outline), DeviceOutline::Detail, is_closed);
    }

    // Adds a part. Later calls of mark() and part_detail() draw on this part.
    void part(const DevicePart& part, Path surface);
    void mark(std::string text, float size);
    void part_detail(Path outline, bool is_closed = true);

    // The four buttons of a D-pad. `first_index` is the index of the upper button. The lower, left and right
    // buttons have the next indexes.
    struct Cross {
        ImVec2 middle;
        float reach, width;
        uint8_t first_index;
    };
    void cross(const Cross& cross);

    const DevicePicture& picture() const { return picture_; }

private:
    void add(Path outline, DeviceOutline::Role role, bool is_closed = true, int8_t part = no_part) {
        picture_.outlines.push_back({std::move(outline), role, is_closed, part});
    }
    int8_t last_part() const { return static_cast<int8_t>(picture_.parts.size() - 1); }

    DevicePicture picture_;
};

}  // namespace ivra
