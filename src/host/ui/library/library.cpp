#include "host/ui/library/library.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/folders.h"
#include "platform/signals.h"

namespace ivra {

namespace {

constexpr uint32_t between_looks = 16;  // ms

}  // namespace

Library::Library(const MenuWorld& world, std::string selected, std::string failed)
    : world_(world), menu_(world), bar_(menu_), selected_(std::move(selected)), failed_(std::move(failed)) {
    look_for_games();
}

ChosenGame Library::run() {
    const MenuPointer pointer(world_.display.sdl_window());
    frames_left_ = frames_after_event;
    std::printf("library: %zu of %zu games shown\n", shown_.size(), games_->all().size());
    while (!chosen_) {
        take_events();
        take_dialog_answer();
        if (chosen_) break;
        if (std::exchange(choices_taken_, world_.choices.version()) != world_.choices.version()) {
            world_.display.set_options(world_.choices.run());
            look_for_games();
            frames_left_ = frames_after_event;
        }
        if (menu_.is_open()) {
            menu_.rest();
            continue;
        }
        if (games_->take_news() || bar_.shows_message()) frames_left_ = std::max(frames_left_, 1);
        if (frames_left_ > 0) {
            --frames_left_;
            draw();
        }
        SDL_Delay(between_looks);
    }
    return *chosen_;
}

void Library::look_for_games() {
    const RunOptions& run = world_.choices.run();
    const LibraryFolders folders = {run.rom_dir, run.bios_dir,
                                    env_path("IVRA_ARTWORK", run.artwork_dir, "artwork")};
    if (!games_ || games_->folders() != folders) games_.emplace(world_.games, folders);
    choose_shown();
}

// Ivra's own game is selected first, so that who has no other plays at once.
void Library::choose_shown() {
    shown_ = games_->shown(world_.choices.library());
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

// --- Events

void Library::take_events() {
    for (SDL_Event event; !chosen_ && SDL_PollEvent(&event);) {
        frames_left_ = frames_after_event;
        if (menu_.is_open())
            menu_.take_event(event);
        else
            take_event(event);
    }
    for (const Request& request : std::exchange(world_.requests, {})) carry_out(request);
    if (end_asked()) chosen_ = ChosenGame{};
}

void Library::take_event(const SDL_Event& event) {
    MenuKit& kit = menu_.kit();
    if (event.type == SDL_EVENT_QUIT) chosen_ = ChosenGame{};
    const bool has_popup = kit.has_popup();
    const auto hotkey = world_.controls.handle_event(event);
    const std::vector<MenuStep> steps = menu_.steps_of(event);
    const bool is_key = event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP;
    if (hotkey && !has_popup) {
        switch (*hotkey) {
            case Hotkey::Menu: open_menu(); return;
            case Hotkey::Quit: chosen_ = ChosenGame{}; return;
            case Hotkey::FullScreen: world_.display.toggle_full_screen(); return;
            default: break;
        }
    }
    if (!(is_key && has_popup))
        for (const MenuStep step : steps) take_step(step);
    if (!is_key || has_popup) kit.take_event(event);
}

void Library::take_step(MenuStep step) {
    if (menu_.kit().has_popup()) {
        steps_.back |= step == MenuStep::Back;
        add_step(steps_, step);
        return;
    }
    const auto found = std::ranges::find(shown_, selected_, &LibraryGame::name);
    const auto place = static_cast<ptrdiff_t>(found - shown_.begin());
    const auto count = static_cast<ptrdiff_t>(shown_.size()), columns = static_cast<ptrdiff_t>(columns_);
    const size_t buttons = folder_buttons().size();
    const auto go_to = [&](ptrdiff_t game) {
        if (game < 0 || game >= count) return;
        selected_ = shown_[static_cast<size_t>(game)]->name;
        frames_to_scroll_ = frames_after_event;
    };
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
            if (place / columns < (count - 1) / columns)
                go_to(std::min(place + columns, count - 1));
            else if (!button_ && buttons > 0)
                button_ = 0;
            break;
        case MenuStep::Press:
            if (button_)
                pick_folder(folder_buttons()[*button_]);
            else
                play();
            break;
        case MenuStep::Back: button_.reset(); break;
        default: break;
    }
}

void Library::carry_out(const Request& request) {
    using What = Request::What;
    switch (request.what) {
        case What::OpenGame:
            if (dialog_.is_open()) break;  // whose answer is for a folder
            asked_folder_.reset();
            dialog_.ask_for_game(world_.display.sdl_window(), world_.choices.run().rom_dir);
            break;
        case What::Settings: open_menu(); break;
        case What::About: open_menu(MenuTab::About); break;
        case What::Quit: chosen_ = ChosenGame{}; break;
        default: break;  // for a running game
    }
}

// Its pages are about the selected game.
void Library::open_menu(std::optional<MenuTab> tab) {
    menu_.world().edited.open_for(selected_);
    menu_.open(tab);
}

// --- Folders and files

std::vector<Library::FolderButton> Library::folder_buttons() const {
    std::vector<FolderButton> buttons;
    if (dialog_.is_open()) return buttons;
    if (!world_.choices.run().rom_dir_given) buttons.push_back(FolderButton::Games);
    if (!world_.choices.run().bios_dir_given) buttons.push_back(FolderButton::Bios);
    return buttons;
}

void Library::pick_folder(FolderButton folder) {
    const RunOptions& run = world_.choices.run();
    const bool is_bios = folder == FolderButton::Bios && !run.bios_dir.empty();
    asked_folder_ = folder;
    dialog_.ask_for_folder(world_.display.sdl_window(), is_bios ? run.bios_dir : run.rom_dir);
}

void Library::take_dialog_answer() {
    const auto answer = dialog_.take_answer();
    if (!answer) return;
    frames_left_ = frames_after_event;
    if (!asked_folder_) {
        std::string message;
        if (const auto game = opened_game(*answer, world_.games, message)) chosen_ = *game;
        if (!message.empty()) bar_.say(message);
        return;
    }
    if (!answer->error.empty()) {
        std::fprintf(stderr, "ERROR: no folder picker: %s\n", answer->error.c_str());
        bar_.say("No folder picker on this system: set the folders in the [paths] section of ivra.ini.");
    } else if (!answer->path.empty()) {
        const char* const key = *asked_folder_ == FolderButton::Games ? "roms" : "bios";
        world_.choices.change({{"paths", key, answer->path}});
    }
}

}  // namespace ivra
