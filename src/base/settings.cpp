/*
 * Keeps the settings in memory and saves changes by editing the text of the file, so that the
 * player's comments survive. change() updates `sections` at once and queues the change in
 * `unwritten_`; write() reads the file again under a lock, applies the queue to that text, and
 * then rebuilds `sections` from the result. For some kinds of section, a clone shares the settings
 * of its parent: reading joins both sections, and a change goes to the parent's section and
 * removes the key from the sections of its clones.
 */
#include "base/settings.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "base/bytes.h"
#include "base/files.h"
#include "base/settings_file.h"

namespace ivra {

namespace {

// The name of a section that a clone shares with its parent, such as "controls.GAME".
struct GameSection {
    std::string_view kind;  // the kind with its dot, such as "controls."
    std::string_view game;
};

// Splits "sound.abc" into "sound." and "abc". Empty for other kinds of section, which clones do
// not share. `game` points into `name`, so `name` must live longer.
std::optional<GameSection> game_section(std::string_view name) {
    constexpr std::array<std::string_view, 4> kinds = {"controls.", "players.", "outputs.", "sound."};
    for (const std::string_view kind : kinds) {
        if (name.starts_with(kind)) return GameSection{kind, name.substr(kind.size())};
    }
    return {};
}

std::string section_name(std::string_view kind, std::string_view game) {
    return std::string(kind).append(game);
}

void remove_key(SettingPairs& pairs, std::string_view key) {
    std::erase_if(pairs, [&](const auto& pair) { return pair.first == key; });
}

}  // namespace

// The pointer leads into `defaults`, and is valid only until that vector changes. Null if the
// setting is unknown.
const SettingDefault* find_default(const std::vector<SettingDefault>& defaults, std::string_view section,
                                   std::string_view key) {
    const auto known = std::ranges::find_if(
        defaults, [&](const SettingDefault& row) { return row.section == section && row.key == key; });
    return known == defaults.end() ? nullptr : &*known;
}

bool Settings::load(const std::string& path) {
    const auto text = settings_read_text(path);
    if (text) settings_parse(sections, *text, path);
    return text.has_value();
}

void Settings::complete_file(const std::string& path) {
    // Taken before reading, so that no other Ivra can change the file between the read and the
    // write.
    const FolderLock lock = lock_for_change(path);
    const auto text = settings_read_text(path);
    if (!text) return;
    // Only comments are added, so `sections` does not change.
    const std::string complete = settings_render(*text, defaults);
    if (complete != *text) write_file_replacing(path, bytes_of(complete));
}

SettingPairs Settings::section(std::string_view name) const {
    SettingPairs pairs;
    const auto add = [&](std::string_view from) {
        const auto found = sections.find(from);
        if (found != sections.end()) pairs.insert(pairs.end(), found->second.begin(), found->second.end());
    };
    // A key can appear twice in the result, with the parent's value before the clone's.
    if (const auto shared = resolve_section(name)) add(*shared);
    add(name);
    return pairs;
}

void Settings::change(std::span<const SettingChange> changes) {
    for (const auto& [section, key, value] : changes) {
        // A refused value is skipped, but the other changes still apply.
        if (value && !setting_reads_back(section, key, *value)) {
            std::fprintf(stderr, "ERROR: settings: [%s]: the file cannot hold this value: %s\n",
                         section.c_str(), key.c_str());
            continue;
        }
        const std::string place = resolve_section(section).value_or(section);
        // section() puts a clone's own lines after the shared ones, so an old value there would
        // still follow the new one.
        for (const std::string& clone : clone_sections(place)) {
            const auto found = sections.find(clone);
            if (found != sections.end()) remove_key(found->second, key);
        }
        SettingPairs& pairs = sections[place];
        remove_key(pairs, key);
        if (value) pairs.emplace_back(key, *value);

        const auto is_same = [&](const SettingChange& old) { return old.section == place && old.key == key; };
        std::erase_if(unwritten_, is_same);  // a dragged slider changes the same setting again and again
        unwritten_.push_back({place, key, value});
    }
}

bool Settings::write(const std::string& path) {
    if (unwritten_.empty()) return true;
    const FolderLock lock = lock_for_change(path);
    const auto text = settings_read_text(path);
    if (!text) return false;
    const std::string changed = edited(*text);
    if (write_file_replacing(path, bytes_of(changed))) unwritten_.clear();
    // Also done if the file could not be written: `changed` contains the queued changes, so memory
    // keeps them.
    sections.clear();
    settings_parse(sections, changed, path);
    return unwritten_.empty();
}

std::string Settings::edited(std::string text) const {
    for (const auto& [section, key, value] : unwritten_) {
        // With a known default, a setting that goes back to it becomes a comment. Otherwise, its
        // line is removed.
        const SettingDefault* known = find_default(defaults, section, key);
        text =
            settings_edit_text(text, section, key, value, known ? std::optional(known->value) : std::nullopt);
        for (const std::string& clone : clone_sections(section))
            text = settings_edit_text(text, clone, key, {}, {});
    }
    return text;
}

SettingPlace Settings::place_of(std::string_view section, const SettingPairs::value_type& line) const {
    const auto shared = resolve_section(section);
    if (!shared) return {std::string(section), true};
    const auto found = sections.find(*shared);
    // Compares key and value, because the clone's own section may set the same key to another
    // value.
    const bool is_there = found != sections.end() && std::ranges::count(found->second, line) != 0;
    return {is_there ? *shared : std::string(section), is_there};
}

std::optional<std::string> Settings::resolve_section(std::string_view name) const {
    const auto section = game_section(name);
    if (!section) return {};
    // Follows one step only: if the parent is itself listed as a clone, its own parent is not
    // looked up.
    const auto parent = aliases.find(section->game);
    if (parent == aliases.end()) return {};
    return section_name(section->kind, parent->second);
}

std::vector<std::string> Settings::clone_sections(std::string_view name) const {
    std::vector<std::string> clones;
    const auto section = game_section(name);
    if (!section) return clones;
    for (const auto& [clone, parent] : aliases) {
        if (parent == section->game) clones.push_back(section_name(section->kind, clone));
    }
    return clones;
}

void settings_error(std::string_view section, std::string_view key, std::string_view value) {
    std::fprintf(stderr, "ERROR: settings: [%.*s]: not right: %.*s = %.*s\n",
                 static_cast<int>(section.size()), section.data(), static_cast<int>(key.size()), key.data(),
                 static_cast<int>(value.size()), value.data());
}

}  // namespace ivra
