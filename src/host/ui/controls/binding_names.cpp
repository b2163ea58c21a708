/*
 * Builds the short texts that the menu shows for bindings. `binding_label` chooses a helper by the
 * binding's kind, and `BindingNaming` supplies what the binding itself doesn't know, such as the
 * kind of pad and the connected joysticks. `joined_labels` works on finished labels and compares
 * nothing but their text, so it depends on labels that differ in their last word.
 */
#include "host/ui/controls/binding_names.h"

#include <SDL3/SDL_keyboard.h>
#include <SDL3/SDL_keycode.h>

#include <algorithm>

#include "host/input/devices/pad_families.h"
#include "host/ui/controls/keyboard_picture.h"

namespace ivra {

namespace {

using Part = Binding::Part;

std::string joystick_part_label(const Binding& binding) {
    const std::string number = std::to_string(binding.number);
    switch (binding.part) {
        case Part::Button: return "Button " + number;
        case Part::InvertedAxis: return "Axis " + number + " (inverted)";
        case Part::NegativeHalf: return "Axis " + number + " −";
        case Part::PositiveHalf: return "Axis " + number + " +";
        case Part::HatUp: return "Hat " + number + " ↑";
        case Part::HatRight: return "Hat " + number + " →";
        case Part::HatDown: return "Hat " + number + " ↓";
        case Part::HatLeft: return "Hat " + number + " ←";
        // The number is an index into these names and must be from 0 to 5: 0 gives "Gas", 5 gives
        // "Select".
        case Part::Wheel: {
            constexpr const char* parts[] = {"Gas",          "Brake", "Left paddle",
                                             "Right paddle", "Start", "Select"};
            return parts[binding.number];
        }
        default: return "Axis " + number;
    }
}

// A joystick in `naming.numbered` is shown by its number in front, any other by its name at the
// end. Button 3 of the second numbered joystick becomes "② Button 3"; if it isn't numbered or
// connected, "Button 3 · unplugged".
std::string joystick_binding_label(const Binding& binding, const BindingNaming& naming) {
    const std::string part = joystick_part_label(binding);
    if (binding.joystick.empty()) return part;
    const auto numbered = std::ranges::find(naming.numbered, binding.joystick);
    if (numbered != naming.numbered.end())
        return circled_number(static_cast<size_t>(numbered - naming.numbered.begin())) + " " + part;
    return part + " · " + joystick_label(binding.joystick, naming.joysticks);
}

std::string key_label(uint32_t key) {
    switch (key) {
        case SDLK_RIGHT: return "→";
        case SDLK_LEFT: return "←";
        case SDLK_DOWN: return "↓";
        case SDLK_UP: return "↑";
        default: return cap_name(key);
    }
}

std::string mouse_label(const Binding& binding) {
    if (binding.part == Part::OffScreen) return "Mouse off-screen";
    if (binding.part == Part::Axis) return binding.number == 0 ? "Mouse X" : "Mouse Y";
    // Here the left button is 0, while SDL counts mouse buttons from 1. The number must be below
    // 5.
    constexpr const char* buttons[] = {"left", "middle", "right", "side", "extra"};
    return std::string("Mouse ") + buttons[binding.number];
}

// The offset of the last word.
size_t last_word(const std::string& label) {
    const size_t blank = label.rfind(' ');
    return blank == label.npos ? 0 : blank + 1;
}
// Also true for an arrow, which has three bytes in UTF-8.
bool is_one_character(const std::string& word) {
    // The first byte tells an arrow from a three-letter word: the letters of "Gas" are all below
    // 0x80. A single digit passes as well.
    return word.size() == 1 || (word.size() == 3 && static_cast<uint8_t>(word[0]) >= 0xE0);
}

}  // namespace

std::string binding_label(const Binding& binding, const BindingNaming& naming) {
    switch (binding.kind) {
        case Binding::Kind::Key: return key_label(binding.number);
        case Binding::Kind::Mouse: return mouse_label(binding);
        case Binding::Kind::Joystick: return joystick_binding_label(binding, naming);
        case Binding::Kind::Pad: break;
    }
    const std::string part = pad_part_label(naming.pad_kind, binding);
    if (!binding.held) return part;
    return pad_button_label(naming.pad_kind, held_button(naming.pad, *binding.held)) + " + " + part;
}

// Joysticks are matched by GUID alone, so two devices with the same GUID both get the name of the
// first one in the list.
std::string joystick_label(const std::string& guid, std::span<const ListedDevice> joysticks) {
    for (const ListedDevice& joystick : joysticks)
        if (joystick.device.guid == guid) return joystick.device.name;
    return "unplugged";
}

// The characters "①" to "⑨" differ only in their third byte, which counts up from 0xA0: index 2
// gives 0xA2, "③". Index 9 gives "(10)".
std::string circled_number(size_t index) {
    if (index > 8) return "(" + std::to_string(index + 1) + ")";
    return std::string("\xE2\x91") + static_cast<char>(0xA0 + index);
}

std::string joined_labels(const std::vector<std::string>& labels) {
    if (labels.empty()) return {};
    // Includes the blank before the last word. A label of one word gives an empty string, which
    // doesn't count as shared words.
    const std::string first_words = labels[0].substr(0, last_word(labels[0]));
    const bool share_words = !first_words.empty() && std::ranges::all_of(labels, [&](const auto& label) {
        return label.substr(0, last_word(label)) == first_words;
    });
    const bool is_pair = labels.size() == 2;
    const bool are_directions = std::ranges::all_of(
        labels, [](const std::string& label) { return is_one_character(label.substr(last_word(label))); });
    // Three or more labels with the same first words are cut to these words, whatever their last
    // words are. A pair is cut only if both last words are single characters.
    if (share_words && labels.size() > 1 && (!is_pair || are_directions))
        return first_words.substr(0, first_words.size() - 1);

    std::string text = labels[0];
    for (size_t i = 1; i < labels.size(); ++i) {
        const std::string& before = labels[i - 1];
        const std::string& label = labels[i];
        // Drops the words that a label shares with the one before it, but keeps the word in which
        // they differ whole. "BRAKE LEFT" and "BRAKE LOW" have "BRAKE L" in common; its last word
        // starts at 6, so "LOW" is added, not "OW".
        const auto end = std::ranges::mismatch(before, label).in2;
        const std::string common(label.begin(), end);
        text += " · " + label.substr(last_word(common));
    }
    return text;
}

}  // namespace ivra
