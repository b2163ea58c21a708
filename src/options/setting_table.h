// A table with a row for each setting. default_settings(), the functions that read settings, and OPTIONS.md
// all depend on it.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "options/bindings.h"
#include "options/known_settings.h"

namespace ivra {

// All records that settings are read into.
struct SettingRecords {
    SettingRecords() = default;
    explicit SettingRecords(const RunOptions& command_line) : run(command_line) {
        sound.mode = run.sound_mode;
    }

    RunOptions run;
    GameSound sound;
    LibrarySettings library;
    MenuSettings menu;
    NetLinkSettings link;
    PlayerSettings player;
    ChosenDevices devices;  // the devices of the player whose setting is being read
    PadTuning pad;
    OutputSettings outputs;
    OutputRoutes routes;

    template <class Record>
    Record& get() {
        return std::get<Record&>(std::tie(run, run.display, sound, library, menu, link, player,
                                          player.sinden_border, devices, pad, outputs));
    }
};

struct NumberRange {
    int32_t low, high;
};

// The values that a setting accepts, and how to read and write them.
struct SettingValue {
    std::string accepted;  // the accepted values, for OPTIONS.md and the log
    std::string standard;  // the default
    // Reads a text into the records. If the text is invalid, returns false and changes nothing.
    std::function<bool(SettingRecords&, std::string_view)> read;
    std::function<std::string(SettingRecords&)> write = {};  // returns the field's value as text
    std::vector<std::string> choices = {};                   // all accepted texts, in the menu's order
    std::optional<NumberRange> range = {};                   // the lowest and the highest valid number
    bool is_used = true;  // false: every value is invalid, because the game has no use for the setting

    char option = 0;                    // the command-line option that overrides the setting; 0: none
    bool RunOptions::*given = nullptr;  // the member that is true if this option was given; null: no option
};

struct KnownSetting {
    std::string key;
    SettingValue value;
    std::string_view help;
    bool shown;             // true if the player's file shows the setting
    std::string_view part;  // the part that a cabinet needs for this setting, such as "a woofer"; or empty
    std::string_view described_default;  // the default in words, for OPTIONS.md; empty: `value.standard`
};

struct KnownSection {
    std::string name;
    std::string_view help;
    std::vector<KnownSetting> settings;
};

KnownSection display_section();
KnownSection sound_section();
KnownSection network_section();
KnownSection paths_section();
KnownSection log_section();
KnownSection library_section();
KnownSection menu_section();
KnownSection outputs_section();
KnownSection gamepads_section();
KnownSection game_sound_section(const Game& game);
KnownSection game_players_section(const Game& game);
KnownSection game_outputs_section(const Game& game);

// Reads a line into the records. False if the section has no such setting, or if the value is invalid.
bool read_line(const KnownSection& section, const SettingPairs::value_type& line, SettingRecords& records);

// Reads all lines of the section, and returns the invalid lines.
SettingPairs read_section(const KnownSection& section, const Settings& settings, SettingRecords& records);

inline constexpr std::string_view own_pad_section = "gamepad.";  // followed by the pad's GUID

// The sections that apply to all games, in the order of the player's file.
std::vector<KnownSection> common_sections(uint8_t hotkey_button);
// The sections that apply only to `game`, in the order of the player's file.
std::vector<KnownSection> game_sections(const Game& game, BindingTexts& texts);

}  // namespace ivra
