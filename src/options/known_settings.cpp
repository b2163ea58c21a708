/*
 * Fills plain records, such as RunOptions or MenuSettings, from the player's settings. Each reader
 * creates a SettingRecords, takes a section's table from setting_table.h, and lets read_section()
 * hand every line of that section to the read function of the setting with the same key. Lines are
 * read in order, so a later valid line overwrites an earlier one, and a refused line changes
 * nothing. Readers whose defaults differ from the record's initial values read the default texts
 * first. default_settings() goes the other way and collects the default texts for the player's
 * file.
 */
#include "options/known_settings.h"

#include <algorithm>
#include <filesystem>

#include "base/folders.h"
#include "options/setting_table.h"

namespace ivra {

namespace {

// If `folder` is empty, sets it to the folder called `name` next to the program, if there is such a folder.
void find_folder(std::string& folder, std::string_view name) {
    const std::string beside = path_join(app_dir(), name);
    // With an error code, is_directory() returns false for a missing or unreadable folder instead
    // of throwing.
    std::error_code error;
    if (folder.empty() && std::filesystem::is_directory(beside, error)) folder = beside;
}

}  // namespace

bool read_line(const KnownSection& section, const SettingPairs::value_type& line, SettingRecords& records) {
    // A key that the table lacks is refused. A setting without a read function, as elsewhere()
    // makes it, accepts any text here.
    const auto known = std::ranges::find(section.settings, line.first, &KnownSetting::key);
    return known != section.settings.end() && (!known->value.read || known->value.read(records, line.second));
}

SettingPairs read_section(const KnownSection& section, const Settings& settings, SettingRecords& records) {
    SettingPairs refused;
    for (const auto& line : settings.section(section.name))
        if (!read_line(section, line, records)) refused.push_back(line);
    return refused;
}

std::vector<SettingDefault> default_settings(const GameList& games, uint8_t hotkey_button) {
    std::vector<SettingDefault> defaults;
    // The sections are passed by value, so the key and the default can be moved out of them. The
    // section's name is copied, because its other settings still need it.
    const auto add = [&](auto sections) {
        for (KnownSection& section : sections) {
            for (KnownSetting& known : section.settings) {
                if (!known.shown) continue;
                defaults.push_back({section.name, std::move(known.key), std::move(known.value.standard)});
            }
        }
    };
    add(common_sections(hotkey_button));
    BindingTexts texts;
    for (const GameList::Row& row : games.rows()) {
        const auto game = game_description(games, row.name);
        // Variants use their parent's sections, so a game with a parent gets none of its own.
        if (game && game->parent.empty()) add(game_sections(*game, texts));
    }
    return defaults;
}

RunOptions with_settings(const RunOptions& command_line, const Settings& settings) {
    // The records start with the command line's options. If scale_given is true, for example, a
    // line for the scale is checked but does not replace the given scale.
    SettingRecords records(command_line);
    for (const KnownSection& section : {paths_section(), log_section(), display_section(), sound_section()}) {
        read_section(section, settings, records);
    }
    // This must come after the settings are read: a folder from the command line or the settings
    // then counts before the one next to the program.
    find_folder(records.run.rom_dir, "roms");
    find_folder(records.run.bios_dir, "bios");
    find_folder(records.run.artwork_dir, "artwork");
    return records.run;
}

GameSound game_sound_settings(const RunOptions& options, const Game& game, const Settings& settings) {
    SettingRecords records(options);
    const KnownSection section = game_sound_section(game);
    // The defaults depend on the game, so they are read before the player's lines. A game with a
    // woofer starts with the mode "mix", for example, although the field starts as Main.
    for (const KnownSetting& known : section.settings) {
        if (known.shown) known.value.read(records, known.value.standard);
    }
    read_section(section, settings, records);

    const bool plays_optional = game.cabinet_woofer && !optional_board_unwired(game);
    if (!options.sound_mode_given && !plays_optional) records.sound.mode = SoundMode::Main;
    return records.sound;
}

LibrarySettings library_settings(const Settings& settings) {
    SettingRecords records;
    read_section(library_section(), settings, records);
    return records.library;
}

MenuSettings menu_settings(const Settings& settings) {
    SettingRecords records;
    const KnownSection section = menu_section();
    // The lists of bindings are empty in a new record, so a step without a line gets its keys from
    // here.
    for (const KnownSetting& known : section.settings) known.value.read(records, known.value.standard);
    read_section(section, settings, records);
    return records.menu;
}

NetLinkSettings read_net_link_settings(const Settings& settings) {
    SettingRecords records;
    read_section(network_section(), settings, records);
    return records.link;
}

PlayerSettings player_settings(const Settings& settings, std::string_view game) {
    SettingRecords records;
    // A name is enough here: the game's other members affect which settings are shown and the
    // default texts, but not which lines can be read.
    Game named;
    named.name = game;
    read_section(game_players_section(named), settings, records);
    if (!records.player.hide_cursor) records.player.hide_cursor = records.player.light_gun_mode;
    return records.player;
}

double PlayerSettings::steering_factor() const {
    constexpr double cabinet_rotation = 900;  // degrees
    // With 270, the factor is 900 / 270 = 3.33, so a wheel at 30% of its way to one side counts as
    // fully turned. With 1080, the quotient is 0.83 and is raised to 1. A rotation of 0 is not
    // divided by.
    return wheel_rotation > 0 ? std::max(cabinet_rotation / wheel_rotation, 1.0) : 1;
}

SindenBorder light_gun_border(const Settings& settings, const Game& game) {
    if (!has_control(game, ControlRole::GunX, 0)) return {};
    return player_settings(settings, game.name).sinden_border;
}

PadTunings::PadTunings(const Settings& settings) {
    SettingRecords records;
    KnownSection section = gamepads_section();
    read_section(section, settings, records);
    common_ = records.pad;
    for (const auto& [name, pairs] : settings.sections) {
        if (!name.starts_with(own_pad_section)) continue;
        section.name = name;
        // Each pad starts from the common values again, so nothing is carried over from the pad
        // before it. If the common dead zone is 5 and a pad's own section sets just the trigger
        // threshold, the pad keeps 5.
        records.pad = common_;
        read_section(section, settings, records);
        own_[name.substr(own_pad_section.size())] = records.pad;
    }
}

PadTuning PadTunings::of(std::string_view guid) const {
    const auto own = own_.find(guid);
    return own == own_.end() ? common_ : own->second;
}

OutputSettings output_settings(const Settings& settings) {
    SettingRecords records;
    read_section(outputs_section(), settings, records);
    return records.outputs;
}

OutputRoutes output_routes(const Settings& settings, const Game& game) {
    SettingRecords records;
    read_section(game_outputs_section(game), settings, records);
    return records.routes;
}

std::string states_folder() {
    return path_join(config_dir(), "states");
}

}  // namespace ivra
