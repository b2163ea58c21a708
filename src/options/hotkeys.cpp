/*
 * Reads the player's hotkeys from the settings, finds the one for a pressed key, changes them and
 * turns them back into settings. The state is `slots`, indexed by Hotkey, and `pad_button`, the
 * gamepad button to hold. assign() and assign_pad() take a key or button from its former hotkey,
 * so that none has two owners; load() relies on this through replace(). The pad defaults depend on
 * `pad_button`, so it must be known before the slots are filled.
 */
#include "options/hotkeys.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <bit>
#include <ranges>
#include <string_view>
#include <utility>

#include "base/log.h"
#include "base/text.h"

namespace ivra {

// The rows below use SDL's name and the code compares with guide_button, so both must be equal.
static_assert(Hotkeys::guide_button == SDL_GAMEPAD_BUTTON_GUIDE);

// The pad button is pressed with the hotkey button held, except guide, which works alone. No key
// or pad button may come twice, as defaults() copies the rows without the checks of assign().
// South must stay unused, because default_pad() gives it to the menu.
static constexpr HotkeyInfo hotkey_rows[] = {
    {Hotkey::Menu, "menu", "Settings (pauses the game)", {SDLK_ESCAPE}, {SDLK_F10}, SDL_GAMEPAD_BUTTON_GUIDE},
    {Hotkey::Pause, "pause", "Pause", {SDLK_P}, {}, SDL_GAMEPAD_BUTTON_BACK},
    {Hotkey::SaveState, "save_state", "Save state", {SDLK_F2}, {}, SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER},
    {Hotkey::LoadState, "load_state", "Load state", {SDLK_F4}, {}, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER},
    {Hotkey::Reset, "reset", "Reset", {SDLK_R, SDL_KMOD_CTRL}, {}, {}},
    {Hotkey::FullScreen, "fullscreen", "Full screen", {SDLK_F11}, {SDLK_RETURN, SDL_KMOD_ALT}, {}},
    {Hotkey::Card, "card", "Insert / remove card (Virtual-On)", {SDLK_F6}, {}, SDL_GAMEPAD_BUTTON_NORTH},
    {Hotkey::HideCursor, "light_gun", "Hide cursor (on / off)", {SDLK_F7}, {}, {}},
    {Hotkey::Test, "test", "Test (the cabinet, every game)", {SDLK_0}, {}, SDL_GAMEPAD_BUTTON_RIGHT_STICK},
    {Hotkey::Service,
     "service",
     "Service (player 1, every game)",
     {SDLK_9},
     {},
     SDL_GAMEPAD_BUTTON_LEFT_STICK},
    {Hotkey::CloseGame, "close_game", "Close game", {SDLK_C, SDL_KMOD_CTRL}, {}, SDL_GAMEPAD_BUTTON_EAST},
    {Hotkey::Quit, "quit", "Quit", {SDLK_Q, SDL_KMOD_CTRL}, {}, SDL_GAMEPAD_BUTTON_START},
};
constinit const std::span<const HotkeyInfo, hotkey_count> hotkey_table(hotkey_rows);
// Slots and rows share their index, for example in leave_to_game().
static_assert(std::ranges::equal(hotkey_rows, std::views::iota(size_t{0}, hotkey_count), {},
                                 [](const HotkeyInfo& row) { return static_cast<size_t>(row.hotkey); }),
              "a row for each Hotkey, in its order");

// The player's choices for the hotkey button. South is not among them, so it can always be the
// menu's second button in default_pad().
static constexpr uint8_t buttons_to_hold[] = {
    SDL_GAMEPAD_BUTTON_GUIDE,          SDL_GAMEPAD_BUTTON_BACK,        SDL_GAMEPAD_BUTTON_START,
    SDL_GAMEPAD_BUTTON_LEFT_STICK,     SDL_GAMEPAD_BUTTON_RIGHT_STICK, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER,
    SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER, SDL_GAMEPAD_BUTTON_MISC1,       SDL_GAMEPAD_BUTTON_TOUCHPAD,
};
constinit const std::span<const uint8_t> Hotkeys::held_buttons(buttons_to_hold);

namespace {

struct ModifierWord {
    std::string_view word;
    uint16_t bits;
};
// The "+" is part of the word, so the same text serves for parsing and writing. The bits cover the
// left and the right key.
constexpr ModifierWord modifier_words[] = {
    {"Ctrl+", SDL_KMOD_CTRL}, {"Alt+", SDL_KMOD_ALT}, {"Shift+", SDL_KMOD_SHIFT}, {"Gui+", SDL_KMOD_GUI}};

// Makes left and right modifiers equal and drops others, such as Num Lock. Left Ctrl becomes both
// Ctrl bits, as in a key parsed from "Ctrl+".
uint16_t fold_modifiers(uint16_t held) {
    uint16_t folded = 0;
    for (const ModifierWord& modifier : modifier_words) {
        if (held & modifier.bits) folded |= modifier.bits;
    }
    return folded;
}

bool is_modifier(uint32_t key) {
    return (key >= SDLK_LCTRL && key <= SDLK_RGUI) || key == SDLK_MODE;
}

// Parses texts such as "Ctrl+R". A key's name may itself contain a "+".
std::optional<HotkeyKey> parse_hotkey_key(std::string_view text) {
    HotkeyKey key;
    const auto starts_text = [&](const ModifierWord& modifier) { return text.starts_with(modifier.word); };
    // Strips known words instead of splitting at each "+", so "Ctrl++" leaves the key "+".
    for (;;) {
        const auto modifier = std::ranges::find_if(modifier_words, starts_text);
        if (modifier == std::end(modifier_words)) break;
        key.modifiers |= modifier->bits;
        text.remove_prefix(modifier->word.size());
    }
    key.key = key_from_name(text);
    if (key.key == 0 || is_modifier(key.key)) return {};
    return key;
}

// In a hotkey's setting, "guide" always means the hotkey button, even if the player has chosen a different
// button. "pad:guide" is the button alone, and "pad:guide+x" is the button together with X.
constexpr std::string_view pad_alone = "pad:guide";

std::optional<uint8_t> parse_hotkey_pad(std::string_view text) {
    if (text == pad_alone) return Hotkeys::guide_button;
    if (!text.starts_with("pad:guide+")) return {};
    const auto button = pad_button_from_name(text.substr(pad_alone.size() + 1));
    return button == Hotkeys::guide_button ? std::nullopt : button;
}

// Parses the player's choice of hotkey button. Empty if the button can't be the hotkey button.
std::optional<uint8_t> parse_held_button(std::string_view text) {
    const auto button = pad_button_from_name(trim_blanks(text));
    return button && std::ranges::count(Hotkeys::held_buttons, *button) ? button : std::nullopt;
}

// One bad item makes the whole text invalid. "none" is valid and gives an empty slot, which is not
// the same as an empty result. "Ctrl+R, pad:guide+x" fills one key and the pad button; a second
// pad button is refused.
std::optional<HotkeySlot> parse_hotkey_slot(std::string_view text) {
    HotkeySlot slot;
    if (trim_blanks(text) == "none") return slot;
    size_t keys = 0;
    for (const std::string_view item : split_list(text)) {
        if (item.starts_with("pad:")) {
            if (slot.pad) return {};
            slot.pad = parse_hotkey_pad(item);
            if (!slot.pad) return {};
        } else {
            const auto key = parse_hotkey_key(item);
            if (!key || keys == slot.keys.size()) return {};
            slot.keys[keys++] = *key;
        }
    }
    return slot;
}

// If Back is the button to hold, Pause loses its default, which is Back itself, and the menu moves
// from guide to South.
std::optional<uint8_t> default_pad(const HotkeyInfo& info, uint8_t pad_button) {
    if (pad_button == Hotkeys::guide_button) return info.pad;
    const auto pad = info.pad == Hotkeys::guide_button ? SDL_GAMEPAD_BUTTON_SOUTH : info.pad;
    return pad == pad_button ? std::nullopt : pad;
}

}  // namespace

// These two reach the game as bindings of its cabinet, so match() and leave_to_game() pass over
// them.
bool is_cabinet_button(Hotkey hotkey) {
    return hotkey == Hotkey::Test || hotkey == Hotkey::Service;
}

Hotkeys Hotkeys::defaults(uint8_t pad_button) {
    Hotkeys hotkeys;
    hotkeys.pad_button = pad_button;
    for (const HotkeyInfo& info : hotkey_table)
        hotkeys[info.hotkey] = {{info.first_key, info.second_key}, default_pad(info, pad_button)};
    return hotkeys;
}

Hotkeys Hotkeys::load(const Settings& settings) {
    const SettingPairs lines = settings.section("hotkeys");
    uint8_t pad_button = guide_button;
    // Read first, wherever the line stands, because the defaults depend on it.
    for (const auto& [key, value] : lines) {
        if (key == "button") pad_button = parse_held_button(value).value_or(pad_button);
    }

    Hotkeys hotkeys = defaults(pad_button);
    // Lines apply in order on top of the defaults, and a later one wins: F2 for "pause" takes it
    // from Save state. An invalid line changes nothing.
    for (const auto& [key, value] : lines) {
        const auto info = std::ranges::find(hotkey_table, key, &HotkeyInfo::key);
        const auto slot = info == hotkey_table.end() ? std::nullopt : parse_hotkey_slot(value);
        if (slot) hotkeys.replace(info->hotkey, *slot);
    }
    return hotkeys;
}

// Uses the parsers of load(), so both agree on what is valid. Clashes with other hotkeys are not
// checked.
bool Hotkeys::accept(std::string_view key, std::string_view value) {
    if (key == "button") return parse_held_button(value).has_value();
    return std::ranges::count(hotkey_table, key, &HotkeyInfo::key) > 0 && parse_hotkey_slot(value);
}

std::optional<Hotkey> Hotkeys::match(HotkeyKey pressed) const {
    const uint16_t held = fold_modifiers(pressed.modifiers);
    // Extra modifiers don't prevent a match, so the plain F4 of Load state would answer here.
    if (pressed.key == SDLK_F4 && (held & SDL_KMOD_ALT)) return {};  // Alt+F4 closes windows

    std::optional<Hotkey> best;
    // The key with the most modifiers wins: when Ctrl+R is pressed, a hotkey on Ctrl+R beats one
    // on R. Starting at -1 lets a key without modifiers count, and on a tie the earlier hotkey
    // stays.
    int most_modifiers = -1;
    for (size_t i = 0; i < slots.size(); ++i) {
        const auto hotkey = static_cast<Hotkey>(i);
        if (is_cabinet_button(hotkey)) continue;
        for (const HotkeyKey& key : slots[i].keys) {
            const int modifiers = std::popcount(key.modifiers);
            if (key.key == 0 || key.key != pressed.key || (key.modifiers & ~held)) continue;
            if (modifiers <= most_modifiers) continue;
            best = hotkey;
            most_modifiers = modifiers;
        }
    }
    return best;
}

// Returns the other hotkey that lost this key, if any. A key of 0 clears the place, and a lone
// modifier changes nothing. Modifiers are folded first, because the search compares whole keys.
// Test and Service lose theirs, since the game's binding is made from the key number alone: Ctrl+T
// becomes T.
std::optional<Hotkey> Hotkeys::assign(Hotkey hotkey, size_t which, HotkeyKey key) {
    key.modifiers = is_cabinet_button(hotkey) ? 0 : fold_modifiers(key.modifiers);
    if (key.key == 0) {
        (*this)[hotkey].keys[which] = {};
        return {};
    }
    if (is_modifier(key.key)) return {};

    std::optional<Hotkey> taken_from;
    for (size_t i = 0; i < slots.size(); ++i) {
        for (HotkeyKey& other : slots[i].keys) {
            if (other != key) continue;
            other = {};
            if (static_cast<Hotkey>(i) != hotkey) taken_from = static_cast<Hotkey>(i);
        }
    }
    (*this)[hotkey].keys[which] = key;
    return taken_from;
}

std::optional<Hotkey> Hotkeys::assign_pad(Hotkey hotkey, std::optional<uint8_t> pad) {
    std::optional<Hotkey> taken_from;
    for (size_t i = 0; i < slots.size(); ++i) {
        // Without the test for an empty `pad`, clearing a button would match the slots that have
        // none and report one of them as the former owner.
        if (!pad || slots[i].pad != pad) continue;
        slots[i].pad.reset();
        if (static_cast<Hotkey>(i) != hotkey) taken_from = static_cast<Hotkey>(i);
    }
    (*this)[hotkey].pad = pad;
    return taken_from;
}

void Hotkeys::replace_menu_pad(std::optional<uint8_t> wished) {
    const auto is_free = [&](uint8_t button) {
        return button != guide_button && button != pad_button &&
               std::ranges::count(slots, std::optional(button), &HotkeySlot::pad) == 0;
    };
    // A wished button that is taken is passed over; the search then goes up from South.
    uint8_t button = SDL_GAMEPAD_BUTTON_SOUTH;
    if (wished && is_free(*wished)) button = *wished;
    while (!is_free(button)) ++button;  // pads have more buttons than there are hotkeys
    (*this)[Hotkey::Menu].pad = button;
}

// Takes keys and pad combinations that the game uses away from the hotkeys. Keys with modifiers
// stay: a game that plays R leaves Ctrl+R to Reset. This changes the object itself, so keep a copy
// if the player's full choice is still needed.
void Hotkeys::leave_to_game(const std::set<Binding>& game_bindings) {
    for (size_t i = 0; i < slots.size(); ++i) {
        // The game's bindings can contain these very keys, made from the same slots, and would
        // then take them away.
        if (is_cabinet_button(static_cast<Hotkey>(i))) continue;
        const auto plays = [&](const Binding& binding, const std::string& name) {
            if (!game_bindings.contains(binding)) return false;
            log_once_printf(stdout, "hotkeys: %s plays this game, so it is not for \"%s\"\n", name.c_str(),
                            hotkey_table[i].label);
            return true;
        };
        HotkeySlot& slot = slots[i];
        for (HotkeyKey& key : slot.keys) {
            const bool is_plain = key.key != 0 && key.modifiers == 0;
            if (is_plain && plays({.kind = Binding::Kind::Key, .number = key.key}, key_name(key.key)))
                key = {};
        }
        if (!slot.pad || slot.pad == guide_button) continue;
        const std::string name = pad_button_name(pad_button) + "+" + pad_button_name(*slot.pad);
        if (plays({.kind = Binding::Kind::Pad, .number = *slot.pad, .held = pad_button}, name))
            slot.pad.reset();
    }
}

void Hotkeys::replace(Hotkey hotkey, const HotkeySlot& slot) {
    (*this)[hotkey] = {};
    for (size_t which = 0; which < slot.keys.size(); ++which) assign(hotkey, which, slot.keys[which]);

    // With another hotkey button chosen, neither it nor guide can be the second button. If Back is
    // held, "pad:guide+back" leaves the hotkey without a pad button.
    const bool is_held_button = slot.pad == guide_button || slot.pad == pad_button;
    if (!is_held_button || pad_button == guide_button) assign_pad(hotkey, slot.pad);
}

// Changes the hotkey button. Slots that still had the old pad default get the new one, and the
// player's own choices stay unless they clash. `had` keeps the state from the start, because
// assign_pad() can empty slots that the loop hasn't reached.
void Hotkeys::pad_conflicts(uint8_t new_pad_button) {
    const Hotkeys before = defaults(std::exchange(pad_button, new_pad_button));
    const Hotkeys now = defaults(new_pad_button);
    const auto had = slots;
    for (HotkeySlot& slot : slots) {
        const bool is_held_button = slot.pad == guide_button || slot.pad == new_pad_button;
        if (is_held_button && new_pad_button != guide_button) slot.pad.reset();
    }
    for (size_t i = 0; i < slots.size(); ++i) {
        if (had[i].pad == before.slots[i].pad) assign_pad(static_cast<Hotkey>(i), now.slots[i].pad);
    }
    // Keeps the menu within reach of the gamepad. If the player had put it on Start and now holds
    // Start for hotkeys, it gets South or the next free button.
    if (had[static_cast<size_t>(Hotkey::Menu)].pad && !(*this)[Hotkey::Menu].pad) replace_menu_pad();
}

std::string hotkey_key_text(const HotkeyKey& key) {
    std::string text;
    for (const ModifierWord& modifier : modifier_words) {
        if (key.modifiers & modifier.bits) text += modifier.word;
    }
    return text + key_name(key.key);
}

std::string first_key_text(const HotkeySlot& slot) {
    // The first place can be empty while the second has a key.
    for (const HotkeyKey& key : slot.keys) {
        if (key.key != 0) return hotkey_key_text(key);
    }
    return {};
}

// Writes what parse_hotkey_slot() reads. The button to hold is written as "guide" even if the
// player chose another, so these lines don't depend on its name.
std::string hotkey_setting_text(const HotkeySlot& slot) {
    std::string text;
    const auto add = [&](const std::string& item) { text += (text.empty() ? "" : ", ") + item; };
    for (const HotkeyKey& key : slot.keys) {
        if (key.key != 0) add(hotkey_key_text(key));
    }
    if (slot.pad == Hotkeys::guide_button) {
        add(std::string(pad_alone));
    } else if (slot.pad) {
        add(std::string(pad_alone) + "+" + pad_button_name(*slot.pad));
    }
    return text.empty() ? "none" : text;
}

SettingPairs hotkey_defaults(uint8_t pad_button) {
    // The default of this line is guide whatever `pad_button` is; only the other lines follow it.
    SettingPairs lines = {{"button", pad_button_name(Hotkeys::guide_button)}};
    const Hotkeys hotkeys = Hotkeys::defaults(pad_button);
    for (const HotkeyInfo& info : hotkey_table)
        lines.emplace_back(info.key, hotkey_setting_text(hotkeys[info.hotkey]));
    return lines;
}

std::vector<SettingChange> hotkey_changes(const Hotkeys& hotkeys) {
    // These are the defaults that load() starts from with the same button, so a slot equal to its
    // default needs no value.
    const Hotkeys defaults = Hotkeys::defaults(hotkeys.pad_button);
    std::vector<SettingChange> changes = {{"hotkeys", "button", {}}};
    if (hotkeys.pad_button != Hotkeys::guide_button) changes[0].value = pad_button_name(hotkeys.pad_button);
    for (const HotkeyInfo& info : hotkey_table) {
        SettingChange& change = changes.emplace_back(SettingChange{"hotkeys", info.key, {}});
        const HotkeySlot& slot = hotkeys[info.hotkey];
        if (slot != defaults[info.hotkey]) change.value = hotkey_setting_text(slot);
    }
    return changes;
}

}  // namespace ivra
