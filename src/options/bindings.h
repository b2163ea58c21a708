// A binding ties one input of the player's computer to a control. The settings write it as a short text:
// "key:Left Ctrl", "pad:-leftx", "mouse:off", "joy:axis0".
#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

struct Binding {
    enum class Kind : uint8_t { Key, Pad, Mouse, Joystick };
    enum class Part : uint8_t {
        Button,  // of a mouse: left, middle, right, side, extra
        Axis,    // of a mouse: x, y
        InvertedAxis,
        NegativeHalf,
        PositiveHalf,
        HatUp,
        HatRight,
        HatDown,
        HatLeft,
        Wheel,      // of a wheel that Ivra knows: gas, brake, paddle_left, paddle_right, start, select
        OffScreen,  // the mouse has left the picture
    };

    Kind kind = Kind::Key;
    Part part = Part::Button;
    uint32_t number = 0;               // an SDL keycode, or which button, axis, hat or wheel part
    std::optional<uint8_t> held = {};  // a pad button that must be held as well
    std::string joystick = {};         // the GUID text of one joystick; empty: the player's own

    auto operator<=>(const Binding&) const = default;
};
using BindingList = std::vector<Binding>;

// Empty if the text is not valid.
std::optional<Binding> parse_binding(std::string_view text);
std::string binding_text(const Binding& binding);

// Whether a binding can be used for a switch, for an analog control or in the menu. Triggers and the parts of
// a wheel can be used for both kinds of control.
bool works_as_switch(const Binding& binding);
bool works_as_analog(const Binding& binding);
bool works_in_menu(const Binding& binding);

// Reads binding texts with commas between them. Empty if one of them is not valid or not accepted.
std::optional<BindingList> parse_binding_list(std::string_view text, bool (*accepts)(const Binding&));
std::string bindings_text(const BindingList& list);

// Reads and writes bindings for long tables. SDL searches all its keys for a name, so the results are kept.
// They are valid until the keyboard's layout changes.
class BindingTexts {
public:
    const std::optional<Binding>& parse(std::string_view text);
    std::string text(const BindingList& list);

private:
    std::map<std::string, std::optional<Binding>, std::less<>> bindings_;
    std::map<Binding, std::string> texts_;
};

// The text of the list. Empty if the list is the same as the defaults.
std::optional<std::string> changed_bindings_text(const BindingList& list, const BindingList& defaults);

// `key` is the keycode that SDL's events have for a key. key_from_name(key_name(key)) returns `key` again.
std::string key_name(uint32_t key);
uint32_t key_at(int place);                     // `place`: an SDL scancode
uint32_t key_from_name(std::string_view name);  // 0 if no key has the name

std::string pad_button_name(uint8_t button);
std::optional<uint8_t> pad_button_from_name(std::string_view name);

}  // namespace ivra
