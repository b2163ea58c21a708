// The player's shortcuts to Ivra itself, and the cabinet's test and service buttons.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/settings.h"
#include "options/bindings.h"

namespace ivra {

enum class Hotkey : uint8_t {
    Menu,
    Pause,
    SaveState,
    LoadState,
    Reset,
    FullScreen,
    Card,
    HideCursor,
    Test,
    Service,
    CloseGame,
    Quit
};
inline constexpr size_t hotkey_count = static_cast<size_t>(Hotkey::Quit) + 1;
bool is_cabinet_button(Hotkey hotkey);  // it goes to the emulated machine

// Modifiers are SDL's, folded: either Ctrl key stands for both, and so do the others.
struct HotkeyKey {
    uint32_t key = 0;  // an SDL keycode; 0: none
    uint16_t modifiers = 0;
    bool operator==(const HotkeyKey&) const = default;
};

// A pad button is pressed while the hotkey pad button is held; the guide button stands for that one alone.
struct HotkeySlot {
    std::array<HotkeyKey, 2> keys;
    std::optional<uint8_t> pad;
    bool operator==(const HotkeySlot&) const = default;
};

// A hotkey and its defaults.
struct HotkeyInfo {
    Hotkey hotkey;
    const char* key;    // in the section "hotkeys"
    const char* label;  // in the menu
    HotkeyKey first_key;
    HotkeyKey second_key;
    std::optional<uint8_t> pad;
};
extern const std::span<const HotkeyInfo, hotkey_count> hotkey_table;

class Hotkeys {
public:
    static constexpr uint8_t guide_button = 5;
    static const std::span<const uint8_t> held_buttons;  // those that pad hotkeys can be held with

    std::array<HotkeySlot, hotkey_count> slots;
    uint8_t pad_button = guide_button;  // the button that pad hotkeys are held with

    static Hotkeys defaults(uint8_t pad_button);

    // The section "hotkeys" over the defaults. A line that is not right changes nothing.
    static Hotkeys load(const Settings& settings);
    static bool accept(std::string_view key, std::string_view value);

    HotkeySlot& operator[](Hotkey hotkey) { return slots[static_cast<size_t>(hotkey)]; }
    const HotkeySlot& operator[](Hotkey hotkey) const { return slots[static_cast<size_t>(hotkey)]; }

    // What a pressed key, with all modifiers that are held, asks for. Of several hotkeys it is the one with
    // the most modifiers.
    std::optional<Hotkey> match(HotkeyKey pressed) const;

    // Gives a key to a slot and takes it from the slot that had it, which is returned. Keycode 0 clears.
    std::optional<Hotkey> assign(Hotkey hotkey, size_t which, HotkeyKey key);
    // The same with the pad's button.
    std::optional<Hotkey> assign_pad(Hotkey hotkey, std::optional<uint8_t> pad);
    // Gives the menu, whose pad button was taken, this one or else the first that is free: pads go on opening
    // it.
    void replace_menu_pad(std::optional<uint8_t> wished = {});

    // A key that plays the game is no hotkey, unless a modifier goes with it. Nor is a pad's button that
    // plays the game together with the hotkey button. One line tells of each.
    void leave_to_game(const std::set<Binding>& game_bindings);

    // Another button to hold pad hotkeys with. Those that stood at their defaults follow it, the player's own
    // stay where they do not need that button.
    void pad_conflicts(uint8_t new_pad_button);

private:
    void replace(Hotkey hotkey, const HotkeySlot& slot);
};

std::string hotkey_key_text(const HotkeyKey& key);    // "Ctrl+R"
std::string first_key_text(const HotkeySlot& slot);   // of the first key that it has; empty: it has none
std::string hotkey_pad_text(const HotkeySlot& slot);  // the whole slot as the settings write it

// The section "hotkeys" as it stands by default for a hotkey pad button.
SettingPairs hotkey_defaults(uint8_t pad_button);
// What makes the settings load as these.
std::vector<SettingChange> hotkey_changes(const Hotkeys& hotkeys);

}  // namespace ivra
