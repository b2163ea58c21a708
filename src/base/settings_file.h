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

// Reads a single setting. Prints no error lines, because the log has not started yet.
std::string peek_setting(const std::string& path, std::string_view section, std::string_view key);

// Adds the settings in `text` to `sections`. `path` only appears in error lines.
void settings_parse(SettingSections& sections, std::string_view text, const std::string& path);

// Adds missing settings, as comments that show the defaults. Updates such comments if they are outdated.
std::string settings_render(std::string_view text, const std::vector<SettingDefault>& defaults);

// Changes a setting and returns the new text. Without a `value`, the setting becomes a comment that shows the
// default `standard`, or is removed if there is no `standard`.
std::string settings_edit_text(std::string_view text, std::string_view section, std::string_view key,
                               const std::optional<std::string>& value,
                               const std::optional<std::string>& standard);

// True if Ivra can read the setting back from its line in the file, apart from blanks around the value.
bool setting_reads_back(std::string_view section, std::string_view key, std::string_view value);

}  // namespace ivra
