// The text of the settings file. The player edits it by hand, so every line that is not changed keeps its
// bytes. A line "# key = default" shows a known setting that the player has not set.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/settings.h"

namespace ivra {

// Empty when there is no such file; nothing, after one error line, when it cannot be read.
std::optional<std::string> settings_read_text(const std::string& path);

// The last value of one setting that is not empty. Tells nothing of what is wrong in the file: for what must
// be known before there is a log.
std::string peek_setting(const std::string& path, std::string_view section, std::string_view key);

// Adds the settings of the text. The path only names the file in messages.
void settings_parse(SettingSections& sections, std::string_view text, const std::string& path);

// The text completed with every known setting that it lacks, and with their present defaults.
std::string settings_render(std::string_view text, const std::vector<SettingDefault>& defaults);

// The text with one key of one section changed. Without a value the key's line shows its default, or goes
// when it has none.
std::string settings_edit_text(std::string_view text, std::string_view section, std::string_view key,
                               const std::optional<std::string>& value,
                               const std::optional<std::string>& standard);

// Whether a line made of them reads back as the same setting. Blanks around the value are lost, and do no
// harm.
bool setting_reads_back(std::string_view section, std::string_view key, std::string_view value);

}  // namespace ivra
