/*
 * Looks a device up by its USB ids in a fixed table and turns the row it finds into bindings for
 * pedals, paddles and buttons. Joystick derives the resting positions of pedal axes from these
 * bindings, and it takes axis 0 for the steering wheel if the first binding is set.
 */
#include "host/input/devices/known_wheels.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <string_view>

namespace ivra {

namespace {

struct KnownWheel {
    uint16_t vendor, product;
    // The order is fixed, because the entries are copied by position. Each row needs a gas binding
    // that can be parsed: Joystick::steers() looks at entry 0 alone to recognise a known wheel.
    std::array<std::string_view, 6> parts;  // gas, brake, left paddle, right paddle, start, select
};

// An inverted pedal rests at the high end of its axis, any other at the low end.
constexpr KnownWheel known_wheels[] = {
    {0x046d, 0xc24f, {"axis2:invert", "axis3:invert", "button5", "button4", "button8", "button9"}},
    {0x046d, 0xc266, {"axis2:invert", "axis3:invert", "button5", "button4", "button8", "button9"}},
    {0x046d, 0xc26e, {"axis1:invert", "axis2:invert", "button5", "button4", "button6", "button7"}},
    {0x046d, 0xc262, {"axis1:invert", "axis2:invert", "button5", "button4", "button6", "button7"}},
    {0x046d, 0xc29b, {"axis2:invert", "axis3:invert", "button5", "button4", "button6", "button7"}},
    {0x046d, 0xc299, {"axis2:invert", "axis3:invert", "button5", "button4", "button11", "button8"}},
    {0x046d, 0xc29a, {"axis1:invert", "axis2:invert", "button5", "button4", "button9", "button8"}},
    {0x046d, 0xc298, {"axis1:invert", "axis2:invert", "button5", "button4", "button9", "button8"}},
    {0x046d, 0xc294, {"axis1:invert", "axis2:invert", "button11", "button10", "button9", "button8"}},
    {0x046d, 0xca03, {"axis1:invert", "axis2:invert", "button8", "button9", "button3", "button2"}},
    {0x046d, 0xc272, {"axis2", "axis3", "button5", "button4", "button9", "button8"}},
    {0x044f, 0xb65d, {"button6", "button7", "button4", "button5", "button12", "button8"}},
    {0x044f, 0xb696, {"axis5:invert", "axis1:invert", "button0", "button1", "button7", "button6"}},
    {0x044f, 0xb66e, {"axis2:invert", "axis1:invert", "button0", "button1", "button7", "button6"}},
    {0x044f, 0xb677, {"axis2:invert", "axis1:invert", "button0", "button1", "button7", "button6"}},
    {0x346e, 0x0006, {"axis2", "axis5", "button12", "button13", "button34", "button21"}},
};

}  // namespace

WheelParts known_wheel_parts(uint16_t vendor, uint16_t product) {
    WheelParts parts;
    // Both ids must match, as many rows share a vendor and differ only in the product.
    const auto known = std::ranges::find_if(known_wheels, [&](const KnownWheel& wheel) {
        return wheel.vendor == vendor && wheel.product == product;
    });
    if (known == std::end(known_wheels)) return parts;
    // The table leaves out the "joy:" prefix, so "axis2:invert" is parsed as "joy:axis2:invert".
    // WheelParts must have room for all six entries, because transform() does not check the size
    // of its target.
    std::ranges::transform(known->parts, parts.begin(),
                           [](std::string_view part) { return parse_binding("joy:" + std::string(part)); });
    return parts;
}

}  // namespace ivra
