#include <cstdlib>
#include <optional>
#include <utility>

#include "base/environment.h"
#include "base/folders.h"
#include "host/ui/pages/pages.h"
#include "host/ui/setting_rows.h"
#include "options/hotkeys.h"

namespace ivra {

namespace {

// The focus while a dialog is open. No item has this ID, so a second press does not select another item.
constexpr uint32_t no_item = 1;
constexpr std::string_view next_launch = "at the next launch";  // the launch of a game, not of Ivra

std::string set_by(const char* variable) {
    return std::getenv(variable) ? std::string("set by ") + variable : std::string();
}

std::string shown(const std::string& path, const std::string& otherwise) {
    return path.empty() ? otherwise : path;
}

class PathsPage : public MenuPage {
public:
    explicit PathsPage(MenuWorld& world)
        : world_(world), paths_(world.choices, paths_section()), log_(world.choices, log_section()) {}

    void draw(WidgetContext& widgets, const PageSteps&) override;
    std::string hint() const override;
    bool needs_frame() override { return was_open_ != world_.dialog.is_open(); }

private:
    // Draws a row with a folder and a button to change it. `setting` is a key in the section "paths".
    void folder_row(WidgetContext& widgets, const char* setting, RowText text, const std::string& path);
    void ask_for(const WidgetContext& widgets, const char* setting);
    void give_back_focus(const WidgetContext& widgets);
    void draw_log(WidgetContext& widgets);

    MenuWorld& world_;
    SettingRows paths_, log_;
    bool was_open_ = false;                 // whether the dialog was open when the page was drawn
    std::optional<uint32_t> focus_before_;  // the item that had the focus before the dialog opened
};

// "F2 saves a state, F4 loads it."
std::string states_help(const Hotkeys& hotkeys) {
    const std::string save = first_key_text(hotkeys[Hotkey::SaveState]),
                      load = first_key_text(hotkeys[Hotkey::LoadState]);
    std::string text = save.empty() ? "" : save + " saves a state";
    if (!load.empty())
        text += (save.empty() ? "" : ", ") + load + (save.empty() ? " loads a state" : " loads it");
    return text.empty() ? text : text + ".";
}

void PathsPage::draw(WidgetContext& widgets, const PageSteps&) {
    const RunOptions& run = world_.choices.run();
    was_open_ = world_.dialog.is_open();
    give_back_focus(widgets);
    // In the library, a change to these folders takes effect at once.
    const std::string_view next_game = world_.game ? next_launch : "";

    widgets.begin_panel("GAMES");
    folder_row(widgets, "roms",
               {.label = "Games (ROMs)",
                .help = "One zip, 7z or folder per game, named as in MAME.",
                .help_line = next_game},
               shown(run.rom_dir, "not set"));
    folder_row(widgets, "bios",
               {.label = "BIOS",
                .help = "hikaru and mie for the Hikaru games, tms320c31 for the Gaelco 3D ones, named as in "
                        "MAME; jvs13551, 18wheelr and srally2 are optional.",
                .help_line = next_game},
               shown(run.bios_dir, "the games folder"));
    const std::string artwork_set = set_by("IVRA_ARTWORK");
    folder_row(widgets, "artwork",
               {.label = "Artwork",
                .help = "Files named after the game's MAME name: swracer_title.png for the library "
                        "(swracer_logo.png instead, if there is one), swracer_bezel.png for the bezel.",
                .note = artwork_set},
               shown(env_path("IVRA_ARTWORK", run.artwork_dir, "artwork"), "none"));
    widgets.end_panel();

    widgets.begin_panel("SAVES");
    const std::string saves_set = set_by("IVRA_SAVES");
    folder_row(widgets, "saves",
               {.label = "Game saves",
                .help = "EEPROM, cards and operator settings, one folder per game.",
                .help_line = next_launch,
                .note = saves_set},
               shown(env_path("IVRA_SAVES", run.saves_dir, "saves"), "none"));
    const std::string help = states_help(world_.controls.hotkeys());
    folder_row(widgets, "states", {.label = "Save states", .help = help},
               shown(paths_.value("states"), "the folder Ivra was started from"));
    widgets.end_panel();

    widgets.begin_panel("IVRA FILES");
    widgets.row_value({.label = "Configuration",
                       .help = "ivra.ini, where this menu saves your settings. Another one: start Ivra with "
                               "-c <file>."},
                      shown(world_.choices.file(), "none: " + why_no_settings_file()));
    widgets.row_value({.label = "Shader lists",
                       .help = "The shaders each game uses, listed so Ivra can prepare them when the game "
                               "starts."},
                      shown(path_join(cache_dir(), "shaders"), "none"), "READ ONLY");
    widgets.end_panel();
    draw_log(widgets);
}

void PathsPage::draw_log(WidgetContext& widgets) {
    const RunOptions& run = world_.choices.run();
    widgets.begin_panel("LOG");
    const std::string log_set = set_by("IVRA_LOG"),
                      chosen = path_join(expand_home(paths_.value("log")), "ivra.log");
    const bool waits = log_set.empty() && !chosen.empty() && chosen != run.log_file;
    folder_row(widgets, "log",
               {.label = "Log file",
                .help = "Ivra's messages since it started. The previous run's are in ivra-previous.log.",
                .help_line = waits ? "when Ivra starts again" : "",
                .note = log_set},
               shown(waits ? chosen : run.log_file, "none: IVRA_LOG=none"));
    log_.choice(widgets, "verbose",
                {.label = "Detailed log",
                 .help = "Logs every access of the board, to the terminal and the log file.",
                 .help_line = "much slower · at the next launch"},
                {"Off", "On"});
    widgets.end_panel();
}

void PathsPage::folder_row(WidgetContext& widgets, const char* setting, RowText text,
                           const std::string& path) {
    if (!paths_.lock(setting).empty()) text.note = paths_.lock(setting);
    if (was_open_)
        widgets.row_value(text, path);
    else if (widgets.row_button(text, path, "Change..."))
        ask_for(widgets, setting);
}

// Opens the dialog and removes the focus from the row. The footer then shows a hint about the dialog instead
// of the row's help text.
void PathsPage::ask_for(const WidgetContext& widgets, const char* setting) {
    if (widgets.focus) focus_before_ = std::exchange(widgets.focus->item, no_item);
    world_.ask_for_folder(setting);
}

// Gives the focus back to the row when the dialog has closed. If the system has no dialog for folders, the
// footer shows an error until the player moves the focus or clicks.
void PathsPage::give_back_focus(const WidgetContext& widgets) {
    if (was_open_ || !focus_before_ || !widgets.focus) return;
    uint32_t& item = widgets.focus->item;
    if (item == no_item) item = 0;  // a press selects a row again
    const bool goes_on = item != 0 || ImGui::IsMouseClicked(ImGuiMouseButton_Left);
    if (!goes_on && world_.dialog.folder_dialog_failed()) return;
    const uint32_t before = *std::exchange(focus_before_, {});
    if (item == 0) item = before;  // unless the player has moved the focus
}

std::string PathsPage::hint() const {
    if (focus_before_ && world_.dialog.folder_dialog_failed()) return no_folder_picker;
    if (world_.dialog.is_open()) return "Pick the folder in the window that opened.";
    return ended_hint("These paths apply to every game", world_.choices);
}

}  // namespace

std::unique_ptr<MenuPage> make_paths_page(MenuWorld& world) {
    return std::make_unique<PathsPage>(world);
}

}  // namespace ivra
