#include <algorithm>
#include <cstdio>
#include <span>

#include "options/bound_controls.h"
#include "options/hotkeys.h"
#include "options/known_settings.h"
#include "options/setting_table.h"

namespace ivra {

namespace {

// A text from OPTIONS.md without its backquotes, for the log.
std::string without_marks(std::string text) {
    std::erase(text, '`');
    return text;
}

// Logs the invalid lines of a section. The variants of a game may share lines. A shared line is valid if at
// least one variant accepts it. `sharing` contains the section's known settings for each variant.
void report_section(const KnownSection& section, const Settings& settings,
                    std::span<const KnownSection> sharing = {}) {
    SettingRecords records;
    for (const auto& line : read_section(section, settings, records)) {
        const auto& [key, value] = line;
        const auto& [place, is_shared] = settings.place_of(section.name, line);
        const auto takes_line = [&](const KnownSection& other) { return read_line(other, line, records); };
        if (is_shared && std::ranges::any_of(sharing, takes_line)) continue;
        settings_error(place, key, value);
        const auto known = std::ranges::find(section.settings, key, &KnownSetting::key);
        std::string fault = "there is no " + key;
        if (known != section.settings.end())
            fault = known->value.is_used ? key + " can be " + without_marks(known->value.accepted)
                                         : "the game has no use for " + key;
        std::fprintf(stderr, "settings: [%s]: %s\n", place.c_str(), fault.c_str());
    }
}

// Returns all variants of a game, which share their settings. A variant with several cabinets has an extra
// entry for each cabinet.
std::vector<Game> sharing_games(const GameList& games, const Game& game) {
    const auto first = [](const auto& one) { return one.parent.empty() ? one.name : one.parent; };
    std::vector<Game> sharing;
    for (const GameList::Row& row : games.rows()) {
        const auto other = first(row) == first(game) ? game_description(games, row.name) : std::nullopt;
        if (!other) continue;
        sharing.push_back(*other);
        for (const GameCabinet& cabinet : other->cabinets)
            cabinet_choose(sharing.emplace_back(*other), cabinet.id);
    }
    return sharing;
}

// The last line with this key, which overrides all earlier lines. Empty if there is no such line.
SettingPairs::value_type last_line(const Settings& settings, const std::string& section,
                                   std::string_view key) {
    SettingPairs::value_type last;
    for (const auto& line : settings.section(section))
        if (line.first == key) last = line;
    return last;
}

void report_cabinet(const Settings& settings, const Game& game, std::span<const Game> sharing) {
    const std::string section = "players." + game.name;
    const auto line = last_line(settings, section, "cabinet");
    const auto& [place, is_shared] = settings.place_of(section, line);
    const auto has_it = [&](const Game& other) { return other.cabinet == line.second; };
    if (line.first.empty() || has_it(game) || (is_shared && std::ranges::any_of(sharing, has_it))) return;
    settings_error(place, line.first, line.second);
    std::string known = "standard";
    for (const GameCabinet& cabinet : game.cabinets) known += ", " + cabinet.id;
    std::fprintf(stderr, "settings: [%s]: cabinet can be %s\n", place.c_str(), known.c_str());
}

void report_inverted(const Settings& settings, const Game& game, std::span<const Game> sharing) {
    const std::string section = "players." + game.name;
    const auto& [place, is_shared] = settings.place_of(section, last_line(settings, section, "invert"));
    std::string known;
    for (const GameControl& control : game.controls)
        if (control.invertible) known += (known.empty() ? "" : ", ") + control.id;
    for (const std::string& id : read_invert_list(settings, game.name)) {
        const auto can_invert = [&](const Game& other) {
            return std::ranges::any_of(other.controls, [&](const GameControl& control) {
                return control.invertible && control.id == id;
            });
        };
        if (can_invert(game) || (is_shared && std::ranges::any_of(sharing, can_invert))) continue;
        settings_error(place, "invert", id);
        std::fprintf(stderr, "settings: [%s]: controls that can be turned round: %s\n", place.c_str(),
                     known.empty() ? "none" : known.c_str());
    }
}

}  // namespace

void report_settings(const Settings& settings) {
    std::vector<std::string> names;
    for (const KnownSection& section : common_sections(Hotkeys::guide_button)) {
        report_section(section, settings);
        names.push_back(section.name);
    }
    std::vector<std::string> beginnings = {std::string(own_pad_section)};
    BindingTexts texts;
    for (const KnownSection& section : game_sections({}, texts)) beginnings.push_back(section.name);

    for (const auto& [name, pairs] : settings.sections) {
        const auto begins_name = [&](const std::string& text) { return name.starts_with(text); };
        if (name.empty()) {
            for (const auto& [key, value] : pairs) settings_error(name, key, value);
            if (!pairs.empty())
                std::fprintf(stderr,
                             "settings: a setting stands below the name of its section, such as [display]\n");
        } else if (name.starts_with(own_pad_section)) {
            KnownSection section = gamepads_section();
            section.name = name;
            report_section(section, settings);
        } else if (!std::ranges::count(names, name) && std::ranges::none_of(beginnings, begins_name)) {
            std::fprintf(stderr, "ERROR: settings: there is no section [%s]\n", name.c_str());
        }
    }
}

void report_game_settings(const Settings& settings, const Game& game, const GameList& games) {
    const std::vector<Game> sharing = sharing_games(games, game);
    const auto report = [&](KnownSection (*section_of)(const Game&)) {
        std::vector<KnownSection> others;
        for (const Game& other : sharing) others.push_back(section_of(other));
        report_section(section_of(game), settings, others);
    };
    report_cabinet(settings, game, sharing);
    report(game_sound_section);
    report(game_players_section);
    report_inverted(settings, game, sharing);
    report(game_outputs_section);
    report_controls(settings, game, sharing);
}

}  // namespace ivra
