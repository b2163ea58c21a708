// The keys and pad buttons for Ivra itself, and for the cabinet's test and service buttons.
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
bool is_cabinet_button(Hotkey hotkey);  // true for the test and service buttons

// A key and the modifiers to hold with it, as bits of SDL_Keymod. Left and right modifiers are the same.
struct HotkeyKey {
    uint32_t key = 0;  // an SDL keycode; 0: none
    uint16_t modifiers = 0;
    bool operator==(const HotkeyKey&) const = default;
};

// What triggers a hotkey: up to two keys, and a pad button.
struct HotkeySlot {
    std::array<HotkeyKey, 2> keys;
    // The pad button to press while the hotkey button is held. The value Hotkeys::guide_button is special:
    // the player presses the hotkey button alone, without a second button.
    std::optional<uint8_t> pad;
    bool operator==(const HotkeySlot&) const = default;
};

// A hotkey and its defaults.
struct HotkeyInfo {
    Hotkey hotkey;
    const char* key;    // the name of the setting
    const char* label;  // the name in the menu
    HotkeyKey first_key;
    HotkeyKey second_key;
    std::optional<uint8_t> pad;
};
extern const std::span<const HotkeyInfo, hotkey_count> hotkey_table;

class Hotkeys {
public:
    static constexpr uint8_t guide_button = 5;
    static const std::span<const uint8_t> held_buttons;  // the buttons that can be the hotkey button

    std::array<HotkeySlot, hotkey_count> slots;
    uint8_t pad_button = guide_button;  // the hotkey button

    static Hotkeys defaults(uint8_t pad_button);

    // Reads the section "hotkeys". Hotkeys without a valid line have their default keys and pad buttons,
    // unless another line uses them. With the line "pause = F2", for example, F2 no longer saves the state.
    static Hotkeys load(const Settings& settings);
    static bool accept(std::string_view key, std::string_view value);

    HotkeySlot& operator[](Hotkey hotkey) { return slots[static_cast<size_t>(hotkey)]; }
    const HotkeySlot& operator[](Hotkey hotkey) const { return slots[static_cast<size_t>(hotkey)]; }

    // Returns the hotkey that a key press triggers. `pressed` has the key and all modifiers that are held. If
    // several hotkeys match, the hotkey with the most modifiers wins.
    std::optional<Hotkey> match(HotkeyKey pressed) const;

    // Sets a hotkey's first or second key, or removes it if the keycode is 0. Each key belongs to only one
    // hotkey. If another hotkey had the key, that hotkey loses it and is returned.
    std::optional<Hotkey> assign(Hotkey hotkey, size_t which, HotkeyKey key);
    // Sets a hotkey's pad button, or removes it if `pad` is empty. If another hotkey had the button, that
    // hotkey loses it and is returned.
    std::optional<Hotkey> assign_pad(Hotkey hotkey, std::optional<uint8_t> pad);
    // Gives the menu a new pad button, so that pads can still open it. Call this when another hotkey has
    // taken the menu's button. Uses `wished` if it is free, and otherwise the first free button.
    void replace_menu_pad(std::optional<uint8_t> wished = {});

    // Removes the keys and pad buttons that the game's controls use, and logs this. For example, if the game
    // uses the key R and the pad button X:
    //
    //   R        is removed
    //   Ctrl+R   stays, like all keys with a modifier
    //   Guide+X  stays, unless the game also uses the combination Guide+X
    //   Guide    always stays
    //
    // The hotkeys for the cabinet's test and service buttons never change.
    void leave_to_game(const std::set<Binding>& game_bindings);

    // Makes `new_pad_button` the hotkey button, and resolves the conflicts that this causes. Hotkeys with a
    // default pad button get their default for the new hotkey button. For example, if Back replaces Guide,
    // the menu opens with Back+A, because Back alone cannot trigger a hotkey. Pad buttons that the player has
    // chosen are kept if possible.
    void pad_conflicts(uint8_t new_pad_button);

private:
    void replace(Hotkey hotkey, const HotkeySlot& slot);
};

std::string hotkey_key_text(const HotkeyKey& key);        // such as "Ctrl+R"
std::string first_key_text(const HotkeySlot& slot);       // the slot's first key; empty if it has none
std::string hotkey_setting_text(const HotkeySlot& slot);  // the slot's text in the settings

// The default lines of the section "hotkeys". `pad_button`: the hotkey button.
SettingPairs hotkey_defaults(uint8_t pad_button);
// Returns the new values of all settings in the section "hotkeys".
std::vector<SettingChange> hotkey_changes(const Hotkeys& hotkeys);

}  // namespace ivra
