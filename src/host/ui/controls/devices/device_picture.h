// Draws a picture of a pad or a light gun. Buttons light up while they are pressed, triggers fill up, and
// sticks lean. The caller writes the names of the controls next to the picture:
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
    // A stick and the ring around it are separate parts. The ring shows which way the stick leans. Labels for
    // the stick's directions point to the ring. If there is no ring, they point to the stick.
    enum Kind : uint8_t { Button, Trigger, Stick, StickRing };

    Kind kind;
    // Identifies the part on its device:
    //   - button or trigger of a pad: SDL's number for this button or axis
    //   - stick or ring of a pad: 0 on the left, 1 on the right
    //   - part of a light gun: the index in LightGunBindings
    uint8_t index;
    float travel = 0;      // how far the part moves when it is pressed or pushed all the way
    bool shrinks = false;  // the part gets smaller while it is pressed
    Box box{};             // the part's bounds, in the picture's units
};

inline constexpr int8_t no_part = -1;

// A shape or a line. Later outlines are drawn over earlier ones.
struct DeviceOutline {
    enum Role : uint8_t {
        Body,     // the housing
        Hollow,   // a recess in the housing
        Surface,  // an area with a different colour from the housing, such as a button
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
    std::bitset<32> held;           // indexed by SDL's pad buttons, or as in LightGunBindings
};

struct PlacedDevice {
    const DevicePicture& picture;
    ImVec2 origin;  // the position of the picture's point (0, 0), in pixels
    float zoom;

    Box part_box(size_t part) const;  // in pixels
};
// Fits the picture into the box `room`, centred and as large as possible.
PlacedDevice place_device(const DevicePicture& picture, const Box& room);

using DeviceParts = std::bitset<32>;  // one bit for each of DevicePicture::parts
void draw_device(const WidgetContext& widgets, const PlacedDevice& device, const DeviceState& state,
                 const DeviceParts& highlighted = {});

}  // namespace ivra
