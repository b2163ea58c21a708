/*
 * Carries out what the player asks for in the menus or with hotkeys. carry_out() sends each
 * request to one method. Requests that end the game only set end_, which run() checks once the
 * request is done. Choices that must last go through game_.choices, and most results are reported
 * with say() or menus_.say().
 */
#include <SDL3/SDL_events.h>

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "host/input/devices/gamepad_system.h"
#include "host/input/devices/settings.h"
#include "host/run/cards.h"
#include "host/run/game_run.h"

namespace ivra {

namespace {

std::string how_to_show_cursor(const Hotkeys& hotkeys) {
    const std::string key = first_key_text(hotkeys[Hotkey::HideCursor]);
    return key.empty() ? "Cursor hidden" : "Cursor hidden: " + key + " shows it and the menu bar";
}

// With a gun as pointer 0, the mouse does not count as playing, so the message names the hotkey
// instead.
std::string why_cursor_is_hidden(Controls& controls) {
    const bool mouse_plays = controls.mouse_plays() && !controls.pointers().has_gun(0);
    return mouse_plays ? "Cursor hidden: the mouse controls the game"
                       : how_to_show_cursor(controls.hotkeys());
}

}  // namespace

void GameRun::carry_out(const Request& request) {
    using What = Request::What;
    switch (request.what) {
        case What::Frame: go_on(); break;
        case What::TakeChoices: take_choices(); break;
        case What::MenuClosed: go_on_after_menu(); break;
        case What::Settings: open_menu(menu_test_.page()); break;
        case What::About: open_menu(MenuTab::About); break;
        case What::Pause: set_paused(!paused_); break;
        case What::SaveState: save_quick_state(); break;
        case What::LoadState: load_quick_state(); break;
        case What::MoveCard: move_card_by_hand(); break;
        case What::HoldCard: hold_card(request.text); break;
        case What::HideCursor: show_or_hide_cursor(); break;
        case What::Reset: reset(); break;
        case What::CloseGame: end_ = RunEnd::Closed; break;
        case What::Quit: end_ = RunEnd::Quit; break;
        case What::PlayGame:
            // next_game refers to the caller's object, so the choice is still there after this
            // GameRun is gone.
            game_.next_game = {request.text, request.folder};
            end_ = RunEnd::OtherGame;
            break;
        case What::Step:  // only for the library, because a running game reads the keys and pads itself
        case What::OpenGame:
        case What::FullScreen: break;
    }
}

void GameRun::open_menu(std::optional<MenuTab> tab) {
    // This does not use GameRun::set_paused(), because paused_ must keep the player's own choice.
    // go_on_after_menu() sets the sound back to it.
    if (game_.sound) game_.sound->set_paused(true);
    // No frames run while the menu is open, so run_frame() cannot save the memories later. They
    // are saved now, even if they are still changing.
    game_.keep_memories(true);
    had_cursor_ = !game_.controls.is_cursor_hidden();
    menus_.open(tab);
}

void GameRun::go_on_after_menu() {
    if (game_.sound) game_.sound->set_paused(paused_);
    // The player only needs a message if the cursor was visible before the menu opened and is
    // hidden now.
    if (!had_cursor_ || !game_.controls.is_cursor_hidden()) return;
    const Hotkeys& hotkeys = game_.controls.hotkeys();
    const std::string key = first_key_text(hotkeys[Hotkey::Menu]);
    say(key.empty() ? how_to_show_cursor(hotkeys)
                    : why_cursor_is_hidden(game_.controls) + ". " + key + " opens the menu");
}

void GameRun::move_card_by_hand() {
    CardReader* const reader = game_.board.card_reader();
    // If a card is taken, its name becomes the game's "card" setting, from which hand_out_card()
    // puts it back in the hand at the next start.
    say(move_card(reader, [&](const std::string& card) { change_setting("card", card); }));
    // This must follow the move. Otherwise, the next frame would announce the change that the
    // player has just made.
    card_notices_.mark_as_known(reader);
}

void GameRun::hold_card(const std::string& name) {
    CardReader* const reader = game_.board.card_reader();
    if (!reader) return;
    // An empty name stands for an empty hand: the reader gets an empty path, and the setting gets
    // no value. The setting is left alone if the reader does not accept the path.
    const std::string path = name.empty() ? "" : card_file_path(reader->card_folder(), name);
    if (reader->set_card_in_hand(path))
        change_setting("card", name.empty() ? std::nullopt : std::optional(name));
}

void GameRun::change_setting(std::string key, std::optional<std::string> value) {
    // For a game named "lantern", the section is "players.lantern". hand_out_card() reads the same
    // section.
    game_.choices.change({{"players." + game_.game.name, std::move(key), std::move(value)}});
}

void GameRun::say(const std::string& message) {
    std::printf("%s\n", message.c_str());
    menus_.say(message);
}

// Restarts the game. If the player has also closed the window, Ivra quits instead.
void GameRun::reset() {
    // SDL_HasEvent() only looks at events that are already in the queue, so waiting ones are
    // fetched first. It does not remove the quit event.
    SDL_PumpEvents();
    end_ = SDL_HasEvent(SDL_EVENT_QUIT) ? RunEnd::Quit : RunEnd::Restart;
}

void GameRun::show_or_hide_cursor() {
    if (!controllers_are_wanted()) return;  // with the keyboard alone, Ivra leaves the cursor as it is
    Controls& controls = game_.controls;
    // This is the new state, the opposite of the current one.
    const bool hidden = !controls.is_cursor_hidden();
    const DeviceSettings settings(game_.choices.settings(), game_.game.name);
    game_.choices.change(settings.hide_cursor(hidden, controls.mouse_plays()));
    controls.reload();  // immediately, because the hotkey may be pressed again before the next frame
    if (!hidden) {
        menus_.show_bar({});  // in full screen, the cursor is only visible while the bar is shown
        return say("Cursor shown: normal pointer");
    }
    say(why_cursor_is_hidden(controls));
}

void GameRun::set_paused(bool paused) {
    paused_ = paused;
    game_.display.set_paused(paused);
    if (game_.sound) game_.sound->set_paused(paused);
    // rest() does not save memories, so they are saved at once before the game stands still.
    if (paused) game_.keep_memories(true);
}

std::string GameRun::quick_state_path() const {
    const std::string& chosen = game_.choices.run().states_dir;
    const std::string folder = chosen.empty() ? states_folder() : chosen;
    const std::string file = game_.board.game_name() + ".ivrastate";
    // With the folder "states" and the game "lantern", this gives "states/lantern.ivrastate".
    // Without a folder, the file lands in the current directory.
    return folder.empty() ? file : folder + "/" + file;
}

void GameRun::save_quick_state() {
    // A second save replaces the future of the first, so only the newest result is reported.
    quick_state_ = save_states_.save(quick_state_path());
}

void GameRun::report_quick_save() {
    using namespace std::chrono_literals;
    // Waiting for zero seconds only asks whether the result is there and does not hold up the
    // frame. get() makes the future invalid, so each result is reported once.
    if (!quick_state_.valid() || quick_state_.wait_for(0s) != std::future_status::ready) return;
    menus_.say(quick_state_.get() ? "State saved" : "State not saved: the log says why");
}

void GameRun::load_quick_state() {
    // A quick save may still be on its way to the disk, so it has to finish before the file is
    // looked for.
    save_states_.finish();
    const std::string path = quick_state_path();
    std::error_code ignored;
    // With an error code, exists() does not throw. If the check itself fails, the state counts as
    // missing.
    if (!std::filesystem::exists(path, ignored)) {
        std::fprintf(stderr, "no state '%s' to load yet\n", path.c_str());
        menus_.say("No state saved yet");
    } else if (save_states_.load(path)) {
        std::printf("loaded state '%s'\n", path.c_str());
        // A state also restores the card reader. The player needs no message about that, because the game has
        // not moved the card.
        card_notices_.mark_as_known(game_.board.card_reader());
    } else
        menus_.say("State not loaded: the log says why");
}

BarStatus GameRun::bar_status() const {
    std::error_code ignored;
    return {.title = game_.game.title,
            .paused = paused_,
            .has_state = menus_.shows_bar() && std::filesystem::exists(quick_state_path(), ignored)};
}

}  // namespace ivra
