#include "options/hotkeys.h"
#include "options/setting_table.h"

namespace ivra {

namespace {

constexpr std::string_view introduction =
    R"(# The settings of Ivra

Ivra keeps its settings in `ivra.ini`, in Ivra's folder: `~/.config/ivra`, or the program's own folder when that
holds an `ivra.ini` or a `portable.txt`. To change one, take away the `#` before it and give it another value; it
counts from the next start. A line that Ivra cannot use is named in the log and changes nothing.

Settings of one game stand in sections that end in the game's short name, here `GAME`. A game that is a variant
of another one shares its settings. Ivra writes into the file those that the game's cabinet has a use for.
)";

std::string standard_cell(const KnownSetting& known) {
    if (!known.told_standard.empty()) return std::string(known.told_standard);
    return known.value.standard.empty() ? "" : "`" + known.value.standard + "`";
}

std::string section_text(const KnownSection& section) {
    std::string rows;
    for (const KnownSetting& known : section.settings) {
        // What the games list names has no help of its own.
        if (known.help.empty()) continue;
        const std::string part = known.part.empty() ? "" : ". Only for games with " + std::string(known.part);
        rows += "| `" + known.key + "` | " + standard_cell(known) + " | " + known.value.told + " | " +
                std::string(known.help) + part + " |\n";
    }
    if (!rows.empty())
        rows = "\n| Setting | By default | Values | What it does |\n|---|---|---|---|\n" + rows;
    return "\n## [" + section.name + "]\n\n" + std::string(section.help) + "\n" + rows;
}

}  // namespace

std::string options_document() {
    Game any_game;
    any_game.name = "GAME";
    BindingTexts texts;
    std::string text(introduction);
    for (const KnownSection& section : common_sections(Hotkeys::guide_button)) text += section_text(section);
    for (const KnownSection& section : game_sections(any_game, texts)) text += section_text(section);
    return text;
}

}  // namespace ivra
