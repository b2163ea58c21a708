// The picture of a pad or a light gun. Its sticks lean, its triggers fill up, and what is pressed lights up.
// The caller writes the names around it:
//
//     const PlacedDevice device = place_device(pad_picture(kind), room);
//     draw_device(widgets, device, state, highlighted);
//     ... draws a line to device.part_box(part) ...
#pragma once

#include <array>
#include <bitset>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "host/input/devices/pad_families.h"
#include "host/input/pointing/light_guns.h"
#include "host/menu_kit/canvas.h"

namespace ivra {

// Something on a device that can be pressed or moved.
struct DevicePart {
    // A stick and the ring around it are separate parts. The ring shows which way the stick leans. Controls
    // that are bound to the stick's directions are labelled at the ring, or at the stick if there is no ring.
    enum Kind : uint8_t { Button, Trigger, Stick, StickRing };

    Kind kind;
    // On a pad: SDL's number of the button or of the trigger's axis. The left stick is 0, the right stick
    // is 1. On a gun: the index in light_gun_bindings().
    uint8_t index;
    float travel = 0;      // how far the part moves when it is pressed or pushed all the way
    bool shrinks = false;  // while the part is pressed
    Box box{};             // around the part, in the picture's units
};

inline constexpr int8_t no_part = -1;

// A shape or a line. Later outlines are drawn over earlier ones.
struct DeviceOutline {
    enum Role : uint8_t {
        Body,     // the housing
        Hollow,   // a recess in the housing
        Surface,  // a part, which can light up, or a coloured area of the housing
        Detail,   // a line
    };

    Path points;
    Role role;
    bool is_closed = true;
    int8_t part = no_part;  // index of the part that the outline belongs to
};

// A text on a part.
struct DeviceMark {
    ImVec2 middle;
    float size;
    std::string text;
    int8_t part;
};

struct DevicePicture {
    Box bounds;
    std::vector<DeviceOutline> outlines;
    std::vector<DeviceMark> marks;
    std::vector<DevicePart> parts;

    std::optional<size_t> part(DevicePart::Kind kind, uint8_t index) const;
};

// The pictures exist until the program ends.
const DevicePicture& pad_picture(int kind);  // `kind`: from pad_kind(), or 0 without a pad
const DevicePicture& gun_picture(LightGunKind kind);

// What is pressed and moved on the device.
struct DeviceState {
    std::array<int16_t, 6> axes{};  // in SDL's order
    std::bitset<32> held;           // indexed by SDL's pad buttons, or by a gun's bindings
};

struct PlacedDevice {
    const DevicePicture& picture;
    ImVec2 origin;  // where the picture's point 0, 0 is, in pixels
    float zoom;

    Box part_box(size_t part) const;  // in pixels
};
// Places the picture in the middle of the room, as large as possible.
PlacedDevice place_device(const DevicePicture& picture, const Box& room);

using DeviceParts = std::bitset<32>;  // by index in DevicePicture::parts
void draw_device(const WidgetContext& widgets, const PlacedDevice& device, const DeviceState& state,
                 const DeviceParts& highlighted = {});

}  // namespace ivra
