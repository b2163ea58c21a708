// The settings from the player's settings file, and the defaults of all known settings.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ivra {

using SettingPairs = std::vector<std::pair<std::string, std::string>>;  // keys may repeat
using SettingSections = std::map<std::string, SettingPairs, std::less<>>;

struct SettingDefault {
    std::string section;
    std::string key;
    std::string value;
};

struct SettingChange {
    std::string section;
    std::string key;
    std::optional<std::string> value;  // empty to go back to the default
};

const SettingDefault* find_default(const std::vector<SettingDefault>& defaults, std::string_view section,
                                   std::string_view key);

// The section of the settings file that contains a game's setting. A clone's setting can be in the clone's
// own section or in its parent's section.
struct SettingPlace {
    std::string section;
    bool is_shared;  // false if the section belongs to a single clone
};

class Settings {
public:
    SettingSections sections;
    std::vector<SettingDefault> defaults;
    std::map<std::string, std::string, std::less<>> aliases;  // the parent game of each clone

    // Adds the file's settings. A missing file counts as empty. Prints an error line and returns false if the
    // file is unreadable.
    bool load(const std::string& path);

    // Adds the missing settings to the file, as comments that show the defaults.
    void complete_file(const std::string& path);

    // The section's settings. For a clone, these are its parent's settings, followed by its own.
    SettingPairs section(std::string_view name) const;
    SettingPlace place_of(std::string_view section, const SettingPairs::value_type& line) const;

    // Changes settings in memory. Call write() to save them in the file.
    void change(std::span<const SettingChange> changes);
    // Writes all unsaved changes, and also reads what other programs have changed in the file. Prints an
    // error line and returns false if that fails. The changes then stay in memory, and the next call tries to
    // write them again.
    bool write(const std::string& path);
    bool is_written() const { return unwritten_.empty(); }

private:
    std::optional<std::string> resolve_section(std::string_view name) const;
    std::vector<std::string> clone_sections(std::string_view name) const;
    std::string edited(std::string text) const;  // returns the text with all unsaved changes

    std::vector<SettingChange> unwritten_;
};

// Prints an error line about a value that cannot be used.
void settings_error(std::string_view section, std::string_view key, std::string_view value);

}  // namespace ivra
