#include "options/hotkeys.h"
#include "options/setting_table.h"

namespace ivra {

namespace {

constexpr std::string_view introduction =
    R"(# The settings of Ivra

Ivra keeps its settings in the file `ivra.ini` in Ivra's folder. That is `~/.config/ivra`, or the program's own folder if
it contains an `ivra.ini` or a `portable.txt`. To change a setting, remove the `#` in front of it and write another
value. Changes take effect at the next start. If Ivra cannot use a line, it says so in the log and ignores the line.

The settings of a single game are in sections that end in the game's short name, here `GAME`. Variants of a game share
their parent's settings. Ivra writes only those that the game's cabinet uses.
)";

std::string standard_cell(const KnownSetting& known) {
    // A description takes precedence, because some defaults depend on the computer or the game,
    // such as the folder for saves. An empty default leaves the cell empty.
    if (!known.described_default.empty()) return std::string(known.described_default);
    return known.value.standard.empty() ? "" : "`" + known.value.standard + "`";
}

std::string section_text(const KnownSection& section) {
    std::string rows;
    for (const KnownSetting& known : section.settings) {
        // Leaves out settings whose keys come from the games list. They have no help text.
        if (known.help.empty()) continue;
        // For the part "a woofer", this adds ". Only for games with a woofer", so help texts end
        // without a full stop.
        const std::string part = known.part.empty() ? "" : ". Only for games with " + std::string(known.part);
        rows += "| `" + known.key + "` | " + standard_cell(known) + " | " + known.value.accepted + " | " +
                std::string(known.help) + part + " |\n";
    }
    // The table's head is added last, so a section whose rows were all left out has just its help
    // text.
    if (!rows.empty())
        rows = "\n| Setting | By default | Values | What it does |\n|---|---|---|---|\n" + rows;
    return "\n## [" + section.name + "]\n\n" + std::string(section.help) + "\n" + rows;
}

}  // namespace

std::string options_document() {
    // This game has no gun, woofer or other part. Settings for such parts still appear, because
    // section_text() does not look at KnownSetting::shown.
    Game any_game;
    any_game.name = "GAME";
    BindingTexts texts;
    std::string text(introduction);
    for (const KnownSection& section : common_sections(Hotkeys::guide_button)) text += section_text(section);
    for (const KnownSection& section : game_sections(any_game, texts)) text += section_text(section);
    return text;
}

}  // namespace ivra
