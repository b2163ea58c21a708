/*
 * Translates bindings between the text in the settings, such as "key:A" or "joy:hat0_up", and
 * Binding values. parse_binding() cuts off the prefix and hands the rest to the parser for that
 * kind of device. binding_text() goes the opposite way, so the two sides have to change together.
 * Lists are joined with commas, which is why no key name may contain one. BindingTexts remembers
 * results in both directions, and the functions at the end decide where a binding may be used.
 */
#include "options/bindings.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <charconv>
#include <iterator>
#include <utility>

#include "base/text.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

struct NamedInput {
    std::string_view name;
    Kind kind;
    Part part;
    uint32_t number;
};
// Read in both directions: parse_named_input() searches by kind and name, input_name() by kind,
// part and number. Both combinations must stay unique, and renaming an entry makes settings with
// the old name unreadable.
constexpr NamedInput named_inputs[] = {
    {"left", Kind::Mouse, Part::Button, 0},
    {"middle", Kind::Mouse, Part::Button, 1},
    {"right", Kind::Mouse, Part::Button, 2},
    {"side", Kind::Mouse, Part::Button, 3},
    {"extra", Kind::Mouse, Part::Button, 4},
    {"x", Kind::Mouse, Part::Axis, 0},
    {"y", Kind::Mouse, Part::Axis, 1},
    {"off", Kind::Mouse, Part::OffScreen, 0},
    {"gas", Kind::Joystick, Part::Wheel, 0},
    {"brake", Kind::Joystick, Part::Wheel, 1},
    {"paddle_left", Kind::Joystick, Part::Wheel, 2},
    {"paddle_right", Kind::Joystick, Part::Wheel, 3},
    {"start", Kind::Joystick, Part::Wheel, 4},
    {"select", Kind::Joystick, Part::Wheel, 5},
};

constexpr std::pair<std::string_view, Part> hat_directions[] = {
    {"_up", Part::HatUp}, {"_right", Part::HatRight}, {"_down", Part::HatDown}, {"_left", Part::HatLeft}};

constexpr std::string_view inverted = ":invert";

// Leaves `text` untouched if the prefix is missing. The parsers rely on this when they try one
// prefix after another.
bool cut_prefix(std::string_view& text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

bool cut_suffix(std::string_view& text, std::string_view suffix) {
    if (!text.ends_with(suffix)) return false;
    text.remove_suffix(suffix.size());
    return true;
}

std::optional<Binding> parse_named_input(Kind kind, std::string_view name) {
    for (const NamedInput& input : named_inputs) {
        if (input.kind == kind && input.name == name) {
            return Binding{.kind = kind, .part = input.part, .number = input.number};
        }
    }
    return {};
}

std::string input_name(const Binding& binding) {
    for (const NamedInput& input : named_inputs) {
        if (input.kind == binding.kind && input.part == binding.part && input.number == binding.number) {
            return std::string(input.name);
        }
    }
    return {};
}

// Removes the sign or ":invert" from `text`, so that only the axis's name is left. Returns the matching Part:
//
//   "-leftx"        NegativeHalf
//   "+leftx"        PositiveHalf
//   "leftx:invert"  InvertedAxis
//   "leftx"         Axis
//
// Half an axis cannot be inverted. For "-leftx:invert", `text` becomes "leftx:invert", which callers refuse
// as an unknown axis.
Part cut_axis_part(std::string_view& text) {
    if (cut_prefix(text, "-")) return Part::NegativeHalf;
    if (cut_prefix(text, "+")) return Part::PositiveHalf;
    if (cut_suffix(text, inverted)) return Part::InvertedAxis;
    return Part::Axis;
}

std::string axis_text(Part part, const std::string& name) {
    if (part == Part::NegativeHalf) return "-" + name;
    if (part == Part::PositiveHalf) return "+" + name;
    if (part == Part::InvertedAxis) return name + std::string(inverted);
    return name;
}

std::optional<Binding> parse_key(std::string_view name) {
    const uint32_t key = key_from_name(name);
    if (key == 0) return {};
    return Binding{.number = key};
}

std::optional<Binding> parse_pad_part(std::string_view text) {
    // Starts at 1, so that the sign of "+leftx" is not taken for the plus in "back+start", where
    // "back" is the held button. Any later plus decides the matter here: the text is a pair of
    // different buttons or nothing.
    if (const size_t plus = text.find('+', 1); plus != text.npos) {
        const auto held = pad_button_from_name(text.substr(0, plus));
        const auto button = pad_button_from_name(text.substr(plus + 1));
        if (!held || !button || held == button) return {};
        return Binding{.kind = Kind::Pad, .number = *button, .held = held};
    }
    if (const auto button = pad_button_from_name(text)) return Binding{.kind = Kind::Pad, .number = *button};

    const Part part = cut_axis_part(text);
    if (text.starts_with('-')) return {};  // SDL would ignore the sign
    const SDL_GamepadAxis axis = SDL_GetGamepadAxisFromString(std::string(text).c_str());
    // SDL numbers the two triggers after the stick axes. A trigger rests at one end of its range,
    // so halves and inversion are refused for it.
    const bool trigger = axis >= SDL_GAMEPAD_AXIS_LEFT_TRIGGER;
    if (axis == SDL_GAMEPAD_AXIS_INVALID || (trigger && part != Part::Axis)) return {};
    return Binding{.kind = Kind::Pad, .part = part, .number = static_cast<uint32_t>(axis)};
}

// Reads a number from 0 to 255 without leading zeros. Empty if the text is anything else.
std::optional<uint8_t> parse_part_number(std::string_view text) {
    if (text.size() > 1 && text.starts_with('0')) return {};
    uint8_t number = 0;
    const char* const end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, number);
    // A number that is too large, such as 256, sets `ec`. Trailing characters, as in "3x", show
    // only in `ptr`, so both are tested.
    if (read.ec != std::errc() || read.ptr != end) return {};
    return number;
}

std::optional<Binding> parse_joystick_part(std::string_view text) {
    if (const auto wheel_part = parse_named_input(Kind::Joystick, text)) return wheel_part;

    Part part = Part::Button;
    if (cut_prefix(text, "hat")) {
        // The search also shortens `text`, but only at the row that matches, where it stops.
        // "hat0_up" has become "0_up" by now, and cutting "_up" leaves "0" for the number.
        const auto direction = std::ranges::find_if(
            hat_directions, [&](const auto& row) { return cut_suffix(text, row.first); });
        if (direction == std::end(hat_directions)) return {};
        part = direction->second;
    } else if (!cut_prefix(text, "button")) {
        part = cut_axis_part(text);
        if (!cut_prefix(text, "axis")) return {};
    }
    const auto number = parse_part_number(text);
    if (!number) return {};
    return Binding{.kind = Kind::Joystick, .part = part, .number = *number};
}

// Parses an input of a particular joystick, such as "GUID:button3" or "GUID:axis0". GUID stands for 32
// hexadecimal digits.
std::optional<Binding> parse_one_joystick(std::string_view text) {
    constexpr size_t guid_digits = 32;
    if (text.size() <= guid_digits || text[guid_digits] != ':') return {};
    // Lower case gives each joystick a single spelling, so that bindings of the same input compare
    // equal.
    std::string guid = lower_ascii(text.substr(0, guid_digits));
    if (guid.find_first_not_of("0123456789abcdef") != guid.npos) return {};

    auto binding = parse_joystick_part(text.substr(guid_digits + 1));
    if (binding) binding->joystick = std::move(guid);
    return binding;
}

std::string pad_text(const Binding& binding) {
    if (binding.part != Part::Button) {
        const char* const axis = SDL_GetGamepadStringForAxis(static_cast<SDL_GamepadAxis>(binding.number));
        return axis_text(binding.part, axis ? axis : "");
    }
    const std::string held = binding.held ? pad_button_name(*binding.held) + "+" : "";
    return held + pad_button_name(static_cast<uint8_t>(binding.number));
}

std::string joystick_text(const Binding& binding) {
    const std::string number = std::to_string(binding.number);
    if (binding.part == Part::Wheel) return input_name(binding);
    if (binding.part == Part::Button) return "button" + number;
    for (const auto& [suffix, part] : hat_directions) {
        if (binding.part == part) return "hat" + number + std::string(suffix);
    }
    return axis_text(binding.part, "axis" + number);
}

bool is_whole_axis(const Binding& binding) {
    return binding.part == Part::Axis || binding.part == Part::InvertedAxis;
}

bool is_trigger(const Binding& binding) {
    return binding.kind == Kind::Pad && binding.part == Part::Axis &&
           binding.number >= SDL_GAMEPAD_AXIS_LEFT_TRIGGER;
}

// SDL's names for these keys contain a comma, which separates the bindings in a list.
constexpr std::pair<SDL_Keycode, const char*> own_key_names[] = {{SDLK_COMMA, "Comma"},
                                                                 {SDLK_KP_COMMA, "Keypad Comma"}};

std::string plain_key_name(SDL_Keycode key) {
    for (const auto& [named, own_name] : own_key_names) {
        if (named == key) return own_name;
    }
    return SDL_GetKeyName(key);
}

// SDLK_UNKNOWN is 0, so a name that SDL does not know falls through to the names above. They are
// compared without regard to case, as SDL does with its own.
SDL_Keycode key_of_plain_name(const std::string& name) {
    if (const SDL_Keycode key = SDL_GetKeyFromName(name.c_str())) return key;
    for (const auto& [key, own_name] : own_key_names) {
        if (SDL_strcasecmp(name.c_str(), own_name) == 0) return key;
    }
    return SDLK_UNKNOWN;
}

SDL_Keycode key_at(SDL_Scancode place, bool in_event) {
    return SDL_GetKeyFromScancode(place, SDL_KMOD_NONE, in_event);
}

// Returns the keycode that SDL reports when the player presses this key. It can differ from `key`. On a
// French keyboard, for example, SDL reports SDLK_1 for the key "&".
SDL_Keycode event_key(SDL_Keycode key) {
    // Compares what the A key gives in events with what the layout says. On a Russian layout, for
    // example, SDL can report Latin letters in events. The two then differ, and `key` is used as
    // it stands instead of being looked up in the layout.
    const bool events_follow_layout = key_at(SDL_SCANCODE_A, true) == key_at(SDL_SCANCODE_A, false);
    if (key == SDLK_UNKNOWN || !events_follow_layout) return key;
    const SDL_Scancode place = SDL_GetScancodeFromKey(key, nullptr);
    return place == SDL_SCANCODE_UNKNOWN ? key : key_at(place, true);
}

// The settings contain the names of keys. Some keys have no name of their own, such as the dead keys of many
// layouts. For these, the settings contain the keycode: "Code 4000002F".
constexpr const char* code_word = "Code ";

}  // namespace

uint32_t key_at(int place) {
    return key_at(static_cast<SDL_Scancode>(place), true);
}

// A name is used only if it can be read back: it must fit into a list, and the steps of
// key_from_name() must lead to the same key. Otherwise, the keycode is written in hexadecimal,
// which does not depend on the layout.
std::string key_name(uint32_t key) {
    std::string name = plain_key_name(key);
    // `c >= 0` spares the bytes of non-ASCII letters. Where char is signed, they are negative and
    // would otherwise count as control characters.
    const bool is_one_item =
        std::ranges::none_of(name, [](char c) { return c == ',' || (c >= 0 && c < ' '); });
    if (is_one_item && event_key(key_of_plain_name(name)) == key) return name;

    return format_text("%s%X", code_word, key);
}

uint32_t key_from_name(std::string_view name) {
    if (!cut_prefix(name, code_word)) return event_key(key_of_plain_name(std::string(name)));
    uint32_t key = 0;
    const char* const end = name.data() + name.size();
    // The test of the end refuses trailing text, as in "2Fx". A number too large for 32 bits
    // passes the test but leaves `key` at 0, which also means no key.
    return std::from_chars(name.data(), end, key, 16).ptr == end ? key : 0;
}

std::string pad_button_name(uint8_t button) {
    const char* const name = SDL_GetGamepadStringForButton(static_cast<SDL_GamepadButton>(button));
    return name ? name : "";
}

std::optional<uint8_t> pad_button_from_name(std::string_view name) {
    const SDL_GamepadButton button = SDL_GetGamepadButtonFromString(std::string(name).c_str());
    if (button == SDL_GAMEPAD_BUTTON_INVALID) return {};
    return static_cast<uint8_t>(button);
}

std::optional<Binding> parse_binding(std::string_view text) {
    if (cut_prefix(text, "key:")) return parse_key(text);
    if (cut_prefix(text, "pad:")) return parse_pad_part(text);
    if (cut_prefix(text, "mouse:")) return parse_named_input(Kind::Mouse, text);
    if (cut_prefix(text, "joy:")) return parse_joystick_part(text);
    if (cut_prefix(text, "joy@")) return parse_one_joystick(text);
    return {};
}

std::string binding_text(const Binding& binding) {
    switch (binding.kind) {
        case Kind::Key: return "key:" + key_name(binding.number);
        case Kind::Pad: return "pad:" + pad_text(binding);
        case Kind::Mouse: return "mouse:" + input_name(binding);
        case Kind::Joystick: break;
    }
    return (binding.joystick.empty() ? "joy:" : "joy@" + binding.joystick + ":") + joystick_text(binding);
}

// One piece that cannot be parsed, or that `accepts` turns down, voids the whole list, so callers
// never get a part of it.
std::optional<BindingList> parse_binding_list(std::string_view text, bool (*accepts)(const Binding&)) {
    BindingList list;
    for (const std::string_view piece : split_list(text)) {
        auto binding = parse_binding(piece);
        if (!binding || !accepts(*binding)) return {};
        list.push_back(std::move(*binding));
    }
    return list;
}

std::string bindings_text(const BindingList& list) {
    return BindingTexts().text(list);
}

// Failed parses are stored too, as empty optionals, so a wrong text is not parsed again. Key names
// depend on the keyboard layout, and a stored result keeps the key that was found at its first
// parse.
const std::optional<Binding>& BindingTexts::parse(std::string_view text) {
    const auto known = bindings_.find(text);
    if (known != bindings_.end()) return known->second;
    return bindings_.emplace(text, parse_binding(text)).first->second;
}

std::string BindingTexts::text(const BindingList& list) {
    std::string text;
    for (const Binding& binding : list) {
        // A new entry starts as an empty string, which shows that its text is still to be made. A
        // finished text begins with a prefix such as "key:", so it is never empty.
        std::string& known = texts_[binding];
        if (known.empty()) known = binding_text(binding);
        if (!text.empty()) text += ", ";
        text += known;
    }
    return text;
}

// An empty optional means that the list equals the defaults. If the list is empty but the defaults
// are not, the result is an empty text instead, so the two cases stay apart.
std::optional<std::string> changed_bindings_text(const BindingList& list, const BindingList& defaults) {
    if (list == defaults) return {};
    return bindings_text(list);
}

// Buttons, half axes, hat directions and wheel parts count as switches. A whole axis does not,
// because nothing says which side of it means pressed. Gamepad triggers are the exception, since
// they are pressed in one direction only.
bool works_as_switch(const Binding& binding) {
    return !is_whole_axis(binding) || is_trigger(binding);
}

// Wheel parts pass both here and in works_as_switch(), so they fit either use.
bool works_as_analog(const Binding& binding) {
    return is_whole_axis(binding) || binding.part == Part::Wheel;
}

// Mouse and joystick inputs are left out, and so are pad buttons that need a second one held.
bool works_in_menu(const Binding& binding) {
    return binding.kind == Kind::Key ||
           (binding.kind == Kind::Pad && !binding.held && works_as_switch(binding));
}

}  // namespace ivra
