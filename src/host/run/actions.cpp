#include <cstdio>
#include <filesystem>

#include "host/run/cards.h"
#include "host/run/game_run.h"
#include "platform/signals.h"

namespace ivra {

// The menu will stand here: while it is open, the events are its own. What comes after the one that ends the
// run is the next run's.
void GameRun::take_events() {
    for (SDL_Event event; !end_ && SDL_PollEvent(&event);) take_event(event);
    if (end_asked()) end_ = RunEnd::Quit;
    if (std::exchange(window_changed_, false) && paused_) game_.display.show_again();
}

void GameRun::take_event(const SDL_Event& event) {
    if (const auto hotkey = game_.controls.handle_event(event)) carry_out(*hotkey);
    switch (event.type) {
        case SDL_EVENT_QUIT: end_ = RunEnd::Quit; break;
        case SDL_EVENT_WINDOW_DISPLAY_CHANGED: game_.display.renew_vsync(); break;
        case SDL_EVENT_WINDOW_FOCUS_GAINED: set_audible(true); break;
        case SDL_EVENT_WINDOW_FOCUS_LOST: set_audible(game_.options.sound_in_background); break;
        case SDL_EVENT_WINDOW_EXPOSED:
        case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED: window_changed_ = true; break;
        default: break;
    }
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
        case Hotkey::Card: use_card_key(); break;
        case Hotkey::LightGun: show_or_hide_cursor(); break;
        case Hotkey::Menu: break;  // there is none yet
        case Hotkey::Test:
        case Hotkey::Service: break;  // the cabinet's own buttons
    }
}

void GameRun::use_card_key() {
    const auto keep_in_hand = [&](const std::string& card) { game_.change_setting("card", card); };
    std::printf("%s\n", move_card(game_.board.card_reader(), keep_in_hand).c_str());
}

void GameRun::show_or_hide_cursor() {
    Controls& controls = game_.controls;
    const bool hidden = !controls.is_cursor_hidden();
    controls.hide_cursor(hidden);
    if (controls.is_cursor_hidden() != hidden) return;  // it is not Ivra's
    const bool is_usual = hidden == controls.mouse_plays();
    game_.change_setting("hide_cursor", is_usual ? std::nullopt : std::optional(hidden ? "on" : "off"));
    game_.change_setting("light_gun_mode", std::nullopt);  // its older name
    std::printf("%s\n",
                hidden ? "Cursor hidden: the mouse controls the game" : "Cursor shown: normal pointer");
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

}  // namespace ivra
