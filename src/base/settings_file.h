// Reads and edits the text of the settings file. Players edit the file by hand, too, so Ivra only touches the
// lines that it has to change. A setting that the player has not set appears as a comment: "# key = default".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/settings.h"

namespace ivra {

// Reads the whole settings file. A missing file counts as an empty text. Prints an error line and returns an
// empty optional if the file cannot be read.
std::optional<std::string> settings_read_text(const std::string& path);

// Reads a single setting that is needed before the log starts, so it prints no error lines. If the setting
// repeats, its last non-empty value counts.
std::string peek_setting(const std::string& path, std::string_view section, std::string_view key);

// Adds the settings in `text` to `sections`. `path` only appears in error lines.
void settings_parse(SettingSections& sections, std::string_view text, const std::string& path);

// Returns the text with all settings. Missing settings are added as comments that show the defaults, and
// outdated defaults in such comments are updated.
std::string settings_render(std::string_view text, const std::vector<SettingDefault>& defaults);

// Changes a setting and returns the new text. If `value` is empty, the setting goes back to its default: its
// line becomes a comment that shows `standard`. Without a `standard`, the line is removed.
std::string settings_edit_text(std::string_view text, std::string_view section, std::string_view key,
                               const std::optional<std::string>& value,
                               const std::optional<std::string>& standard);

// True if Ivra can write this setting to the file and read it back unchanged. Also true if only blanks around
// the value get lost.
bool setting_reads_back(std::string_view section, std::string_view key, std::string_view value);

}  // namespace ivra
