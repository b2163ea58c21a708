#include <cstdio>
#include <filesystem>

#include "host/input/device_settings.h"
#include "host/run/cards.h"
#include "host/run/game_run.h"
#include "platform/signals.h"

namespace ivra {

// What comes after the event that ends the run is the next run's.
void GameRun::take_events() {
    for (SDL_Event event; !end_ && SDL_PollEvent(&event);) take_event(event);
    for (const Request& request : std::exchange(requests_, {})) carry_out(request);
    take_dialog_answer();
    if (end_asked()) end_ = RunEnd::Quit;
    if (std::exchange(was_in_menu_, menu_.is_open()) && !menu_.is_open()) {
        follow_cursor_choice();
        if (game_.sound) game_.sound->set_paused(paused_);
    }
}

void GameRun::take_event(const SDL_Event& event) {
    switch (event.type) {
        case SDL_EVENT_WINDOW_MOVED:  // all that is told on X11
        case SDL_EVENT_WINDOW_DISPLAY_CHANGED: game_.display.follow_window(); break;
        case SDL_EVENT_WINDOW_FOCUS_GAINED: set_audible(true); break;
        case SDL_EVENT_WINDOW_FOCUS_LOST: set_audible(game_.choices.run().sound_in_background); break;
        case SDL_EVENT_WINDOW_EXPOSED:
        case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED: window_changed_ = true; break;
        default: break;
    }
    if (menu_.is_open()) return menu_.take_event(event);
    if (event.type == SDL_EVENT_QUIT) end_ = RunEnd::Quit;
    if (bar_.take_event(event)) return;
    if (const auto hotkey = game_.controls.handle_event(event)) carry_out(*hotkey);
}

void GameRun::carry_out(Hotkey hotkey) {
    switch (hotkey) {
        case Hotkey::Pause: set_paused(!paused_); break;
        case Hotkey::SaveState: save_quick_state(); break;
        case Hotkey::LoadState: load_quick_state(); break;
        case Hotkey::Reset: end_ = RunEnd::Restart; break;
        case Hotkey::FullScreen: game_.display.toggle_full_screen(); break;
        case Hotkey::CloseGame: end_ = RunEnd::Closed; break;
        case Hotkey::Quit: end_ = RunEnd::Quit; break;
        case Hotkey::Card: move_card_by_hand(); break;
        case Hotkey::LightGun: show_or_hide_cursor(); break;
        case Hotkey::Menu: open_menu(menu_test_.page()); break;
        case Hotkey::Test:
        case Hotkey::Service: break;  // the cabinet's own buttons
    }
}

void GameRun::carry_out(const Request& request) {
    using What = Request::What;
    switch (request.what) {
        case What::OpenGame:
            dialog_.ask_for_game(game_.display.sdl_window(), game_.choices.run().rom_dir);
            break;
        case What::CloseGame: end_ = RunEnd::Closed; break;
        case What::Reset: end_ = RunEnd::Restart; break;
        case What::SaveState: save_quick_state(); break;
        case What::LoadState: load_quick_state(); break;
        case What::MoveCard: move_card_by_hand(); break;
        case What::HoldCard: hold_card(request.text); break;
        case What::Pause: set_paused(!paused_); break;
        case What::Settings: open_menu(); break;
        case What::About: open_menu(MenuTab::About); break;
        case What::Quit: end_ = RunEnd::Quit; break;
    }
}

void GameRun::take_dialog_answer() {
    const auto answer = dialog_.take_answer();
    if (!answer) return;
    std::string message;
    if (const auto game = opened_game(*answer, game_.games, message)) {
        game_.next_game = *game;
        end_ = RunEnd::OtherGame;
    }
    if (!message.empty()) bar_.say(message);
}

void GameRun::open_menu(std::optional<MenuTab> tab) {
    bar_.hide();
    if (game_.sound) game_.sound->set_paused(true);
    game_.keep_memories(true);
    menu_.open(tab);
    was_in_menu_ = true;
}

void GameRun::move_card_by_hand() {
    CardReader* const reader = game_.board.card_reader();
    say(move_card(reader, [&](const std::string& card) { change_setting("card", card); }));
    card_notices_.take_for_told(reader);
}

void GameRun::hold_card(const std::string& name) {
    CardReader* const reader = game_.board.card_reader();
    if (!reader) return;
    const std::string path = name.empty() ? "" : card_file_path(reader->card_folder(), name);
    if (reader->set_card_in_hand(path))
        change_setting("card", name.empty() ? std::nullopt : std::optional(name));
}

void GameRun::change_setting(std::string key, std::optional<std::string> value) {
    game_.choices.change({{"players." + game_.game.name, std::move(key), std::move(value)}});
}

void GameRun::say(const std::string& message) {
    std::printf("%s\n", message.c_str());
    bar_.say(message);
}

void GameRun::show_or_hide_cursor() {
    Controls& controls = game_.controls;
    const bool hidden = !controls.is_cursor_hidden();
    controls.hide_cursor(hidden);
    if (controls.is_cursor_hidden() != hidden) return;  // it is not Ivra's
    const DeviceSettings settings(game_.choices.settings(), game_.game.name);
    game_.choices.change(settings.hide_cursor(hidden, controls.mouse_plays()));
    say(hidden ? "Cursor hidden: the mouse controls the game" : "Cursor shown: normal pointer");
}

void GameRun::set_paused(bool paused) {
    paused_ = paused;
    game_.display.set_paused(paused);
    if (game_.sound) game_.sound->set_paused(paused);
    if (paused) game_.keep_memories(true);
}

void GameRun::set_audible(bool audible) {
    if (game_.sound) game_.sound->set_audible(audible);
}

std::string GameRun::quick_state_path() const {
    const std::string file = game_.board.game_name() + ".ivrastate";
    return game_.states_folder.empty() ? file : game_.states_folder + "/" + file;
}

void GameRun::save_quick_state() {
    states_.save(quick_state_path());
}

void GameRun::load_quick_state() {
    states_.finish();
    const std::string path = quick_state_path();
    std::error_code ignored;
    if (!std::filesystem::exists(path, ignored))
        std::fprintf(stderr, "no state '%s' to load yet\n", path.c_str());
    else if (states_.load(path))
        std::printf("loaded state '%s'\n", path.c_str());
}

BarStatus GameRun::bar_status() const {
    std::error_code ignored;
    return {.title = game_.game.title,
            .paused = paused_,
            .has_state = bar_.shows() && std::filesystem::exists(quick_state_path(), ignored)};
}

}  // namespace ivra
