// A binding connects a control to an input of the player's computer. In the settings, bindings are short
// texts: "key:Left Ctrl", "pad:-leftx", "mouse:off", "joy:axis0".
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
        Button,  // mouse buttons: left, middle, right, side, extra
        Axis,    // mouse axes: x, y
        InvertedAxis,
        NegativeHalf,
        PositiveHalf,
        HatUp,
        HatRight,
        HatDown,
        HatLeft,
        Wheel,      // parts of known wheels: gas, brake, paddle_left, paddle_right, start, select
        OffScreen,  // the mouse has left the picture
    };

    Kind kind = Kind::Key;
    Part part = Part::Button;
    uint32_t number = 0;               // an SDL keycode, or the index of the button, axis, hat or wheel part
    std::optional<uint8_t> held = {};  // a pad button that must be held as well
    std::string joystick = {};         // a particular joystick's GUID; empty: the player's joystick

    auto operator<=>(const Binding&) const = default;
};
using BindingList = std::vector<Binding>;

// Empty if the text is not valid.
std::optional<Binding> parse_binding(std::string_view text);
std::string binding_text(const Binding& binding);

// For triggers and the parts of a wheel, works_as_switch() and works_as_analog() are both true.
bool works_as_switch(const Binding& binding);
bool works_as_analog(const Binding& binding);
bool works_in_menu(const Binding& binding);

// Reads a comma-separated list of bindings. Empty if any binding is invalid or `accepts` refuses it.
std::optional<BindingList> parse_binding_list(std::string_view text, bool (*accepts)(const Binding&));
std::string bindings_text(const BindingList& list);

// Parses and writes bindings, and caches the results, because SDL is slow to find a key by its name. The
// cache becomes outdated when the keyboard layout changes.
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

// The name of a key, given its keycode from an SDL event. key_from_name() does the reverse.
std::string key_name(uint32_t key);
uint32_t key_at(int place);                     // the keycode for an SDL scancode
uint32_t key_from_name(std::string_view name);  // 0 if no key has the name

std::string pad_button_name(uint8_t button);
std::optional<uint8_t> pad_button_from_name(std::string_view name);

}  // namespace ivra
