// What the player's settings file says, section by section, and the known settings with their defaults.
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
    std::optional<std::string> value;  // empty: back to the default
};

const SettingDefault* find_default(const std::vector<SettingDefault>& defaults, std::string_view section,
                                   std::string_view key);

// Where a line of a game's section is in the file.
struct SettingPlace {
    std::string section;
    bool is_shared;  // other games read it, too
};

class Settings {
public:
    SettingSections sections;
    std::vector<SettingDefault> defaults;
    std::map<std::string, std::string, std::less<>> aliases;  // a clone and the game whose settings it shares

    // Adds the file's settings. A missing file counts as empty. Prints an error line and returns false if the
    // file is unreadable.
    bool load(const std::string& path);

    // Adds the missing settings to the file, as comments that show the defaults.
    void complete_file(const std::string& path);

    // The section's settings. For a clone, these are its parent's settings, followed by its own.
    SettingPairs section(std::string_view name) const;
    SettingPlace place_of(std::string_view section, const SettingPairs::value_type& line) const;

    // Changes settings at once. write() saves the changes in the file.
    void change(std::span<const SettingChange> changes);
    // Writes all changes since the last write, and also reads what other programs have changed in the file.
    // Prints an error line and returns false if writing fails: the changes stay in effect until the program
    // ends, and are written with the next ones.
    bool write(const std::string& path);
    bool is_written() const { return unwritten_.empty(); }

private:
    std::optional<std::string> resolve_section(std::string_view name) const;
    std::vector<std::string> clone_sections(std::string_view name) const;
    std::string edited(std::string text) const;  // the text with all unwritten changes

    std::vector<SettingChange> unwritten_;
};

// Prints an error line about a value that cannot be used.
void settings_error(std::string_view section, std::string_view key, std::string_view value);

}  // namespace ivra
