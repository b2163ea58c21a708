// The text of the settings file. The player edits it by hand, so every line that is not changed keeps its
// bytes. A line "# key = default" shows a known setting that the player has not set.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/settings.h"

namespace ivra {

// An empty text if there is no such file. Prints an error line and returns an empty optional if it cannot be
// read.
std::optional<std::string> settings_read_text(const std::string& path);

// The last non-empty value of a setting. Prints no errors: this is for settings that are needed before the
// log starts.
std::string peek_setting(const std::string& path, std::string_view section, std::string_view key);

// Adds the settings of the text. The path only names the file in messages.
void settings_parse(SettingSections& sections, std::string_view text, const std::string& path);

// The text with a comment for every known setting that it lacks, and with all shown defaults brought up to
// date.
std::string settings_render(std::string_view text, const std::vector<SettingDefault>& defaults);

// The text after one setting has changed. If `value` is empty, the setting's line becomes a comment with the
// default, `standard`. If that is empty, too, the line is removed.
std::string settings_edit_text(std::string_view text, std::string_view section, std::string_view key,
                               const std::optional<std::string>& value,
                               const std::optional<std::string>& standard);

// Whether the setting reads back the same from its line in the file. Blanks around the value are lost, which
// does no harm.
bool setting_reads_back(std::string_view section, std::string_view key, std::string_view value);

}  // namespace ivra
