/*
 * Runs the library screen as a loop over requests from the menus, until one of them sets chosen_.
 * Steps change the selected game or the focused folder button, and a frame request takes in search
 * results and draws. The selection is kept as a name, so it survives when look_for_games() builds
 * a new list. But shown_ holds pointers into games_, so choose_shown() must refill it after games_
 * is replaced, before anything else reads it.
 */
#include "host/ui/library/library.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/folders.h"

namespace ivra {

// world_ refers to the world inside menus_, so menus_ must be initialised first. look_for_games()
// reads world_ and failed_, so it runs last.
Library::Library(const MenuWorld& world, std::string selected, std::string failed)
    : menus_(world), world_(menus_.world()), selected_(std::move(selected)), failed_(std::move(failed)) {
    look_for_games();
}

ChosenGame Library::run() {
    const MenuPointer pointer(world_.display.sdl_window());
    std::printf("library: %zu of %zu games shown\n", shown_.size(), games_->all().size());
    while (!chosen_) carry_out(menus_.next());
    return *chosen_;
}

void Library::carry_out(const Request& request) {
    using What = Request::What;
    switch (request.what) {
        case What::Frame: rest(); break;
        case What::TakeChoices:
            look_for_games();
            button_.reset();  // if the player has just chosen a folder, Return plays again
            break;
        case What::Step: take_step(request.step); break;
        case What::PlayGame: chosen_ = {request.text, request.folder}; break;
        case What::Settings: open_menu(); break;
        case What::About: open_menu(MenuTab::About); break;
        case What::Quit: chosen_ = ChosenGame{}; break;
        // Only a running game acts on these requests.
        case What::CloseGame:
        case What::Reset:
        case What::SaveState:
        case What::LoadState:
        case What::MoveCard:
        case What::HoldCard:
        case What::Pause:
        case What::HideCursor:
        case What::MenuClosed:
        // Menus has already carried out these requests.
        case What::OpenGame:
        case What::FullScreen: break;
    }
}

void Library::rest() {
    // Compares the stored count with the current one and stores the current one in the same step,
    // so one return of the player starts only one new search.
    if (std::exchange(returns_, menus_.returns()) != menus_.returns()) {
        games_->rescan();
        if (world_.dialog.is_open()) button_.reset();
    }
    // While the menu is open, take_redraw() is not even called, so a pending redraw is kept until
    // the menu has closed.
    if (games_->take_news()) menus_.draw_again();
    if (!menus_.is_open() && menus_.take_redraw()) draw();
    menus_.rest();
}

void Library::look_for_games() {
    const RunOptions& run = world_.choices.run();
    const LibraryFolders folders = {run.rom_dir, run.bios_dir,
                                    env_path("IVRA_ARTWORK", run.artwork_dir, "artwork")};
    // Builds a new list only if the folders differ, which also ends the old list's search. The
    // exchange empties failed_, so only the first list marks the game that failed to start.
    if (!games_ || games_->folders() != folders)
        games_.emplace(world_.games, folders, std::exchange(failed_, {}));
    choose_shown();
}

// Selects the game that comes with Ivra if no game is selected yet, or if the settings hide the selected
// game. This way, a player without other games can play at once.
void Library::choose_shown() {
    shown_ = games_->shown(world_.choices.library());
    // If no game is shown, the old name stays selected and counts again once the settings show
    // that game. The check also guarantees that front() below has an element.
    if (shown_.empty() || selected()) return;
    const auto own = std::ranges::find(shown_, "lantern", &LibraryGame::name);
    selected_ = (own != shown_.end() ? *own : shown_.front())->name;
}

const LibraryGame* Library::selected() const {
    const auto found = std::ranges::find(shown_, selected_, &LibraryGame::name);
    return found != shown_.end() ? *found : nullptr;
}

void Library::play() {
    if (const LibraryGame* const game = selected()) chosen_ = ChosenGame{game->name};
}

void Library::take_step(MenuStep step) {
    // If no game is shown, place and count are both 0 and go_to() refuses every move.
    const auto found = std::ranges::find(shown_, selected_, &LibraryGame::name);
    const auto place = static_cast<ptrdiff_t>(found - shown_.begin());
    const auto count = static_cast<ptrdiff_t>(shown_.size()), columns = static_cast<ptrdiff_t>(columns_);
    const size_t buttons = folder_buttons().size();
    const auto go_to = [&](ptrdiff_t game) {
        if (game < 0 || game >= count) return;
        selected_ = shown_[static_cast<size_t>(game)]->name;
        frames_to_scroll_ = frames_to_settle;
    };
    if (step != MenuStep::Press && world_.dialog.is_open()) button_.reset();
    switch (step) {
        case MenuStep::Left:
            if (!button_)
                go_to(place - 1);
            else if (*button_ > 0)
                --*button_;
            break;
        case MenuStep::Right:
            if (!button_)
                go_to(place + 1);
            else if (*button_ + 1 < buttons)
                ++*button_;
            break;
        case MenuStep::Up:
            if (std::exchange(button_, {})) break;
            go_to(place - columns);
            break;
        case MenuStep::Down:
            // Compares rows, not places. With 10 games in 4 columns, Down from game 7 (row 1 of 0
            // to 2) aims at 11 and is limited to 9, the last game. From game 8, already in the
            // last row, Down moves to the first folder button.
            if (place / columns < (count - 1) / columns)
                go_to(std::min(place + columns, count - 1));
            else if (!button_ && buttons > 0)
                button_ = 0;
            break;
        case MenuStep::Press:
            if (!button_)
                play();
            else if (*button_ < buttons)  // there are no buttons while a dialog is open
                pick_folder(folder_buttons()[*button_]);
            break;
        case MenuStep::Back: button_.reset(); break;
        default: break;
    }
}

// Opens the menu with the selected game's settings.
void Library::open_menu(std::optional<MenuTab> tab) {
    world_.edited.open_for(selected_);
    menus_.open(tab);
}

// --- Folders and files

std::vector<Library::FolderButton> Library::folder_buttons() const {
    // button_ is an index into this list, not a fixed button: if the games folder was given for
    // this run, index 0 is the BIOS button.
    std::vector<FolderButton> buttons;
    if (world_.dialog.is_open()) return buttons;
    if (!world_.choices.run().rom_dir_given) buttons.push_back(FolderButton::Games);
    if (!world_.choices.run().bios_dir_given) buttons.push_back(FolderButton::Bios);
    return buttons;
}

void Library::pick_folder(FolderButton folder) {
    world_.ask_for_folder(folder == FolderButton::Games ? "roms" : "bios");
}

}  // namespace ivra
