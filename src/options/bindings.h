// A binding ties one input of the player's computer to a control. The settings write it as a short text:
// "key:Left Ctrl", "pad:-leftx", "mouse:off", "joy:axis0".
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

struct Binding {
    enum class Kind : uint8_t { Key, Pad, Mouse, Joystick };
    enum class Part : uint8_t {
        Button,
        Axis,
        InvertedAxis,
        NegativeHalf,
        PositiveHalf,
        HatUp,
        HatRight,
        HatDown,
        HatLeft,
        Wheel,      // what a wheel calls gas, brake and so on, wherever it has it
        OffScreen,  // the mouse has left the picture
    };

    Kind kind = Kind::Key;
    Part part = Part::Button;
    uint32_t number = 0;          // an SDL keycode, or which button, axis, hat or wheel part
    std::optional<uint8_t> held;  // a pad button that must be held as well
    std::string joystick;         // the GUID text of one joystick; empty: the player's own

    bool operator==(const Binding&) const = default;
};
using BindingList = std::vector<Binding>;

// By number.
inline constexpr std::array<std::string_view, 5> mouse_button_names = {"left", "middle", "right", "side",
                                                                       "extra"};
inline constexpr std::array<std::string_view, 6> wheel_part_names = {"gas",          "brake", "paddle_left",
                                                                     "paddle_right", "start", "select"};

// Nothing when the text is not right.
std::optional<Binding> parse_binding(std::string_view text);
std::string binding_text(const Binding& binding);

std::string bindings_text(const BindingList& list);

// Nothing when the list says what the defaults say.
std::optional<std::string> changed_bindings_text(const BindingList& list, const BindingList& defaults);

// A list that moves about in the menu: keys, pad buttons, triggers and halves of sticks. Nothing when any
// piece is not right.
std::optional<BindingList> parse_binding_list(std::string_view text);

// What a binding can play. A trigger and a wheel part can do both.
bool works_as_switch(const Binding& binding);
bool works_as_analog(const Binding& binding);

// A key's name in the settings, where a comma would end it. Empty when no name leads back to the key.
std::string key_name(uint32_t key);
uint32_t key_from_name(std::string_view name);  // 0: none

}  // namespace ivra
