#include "host/run/game_run.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "host/run/shown_picture.h"

namespace ivra {

GameRun::GameRun(RunningGame game)
    : game_(std::move(game)),
      states_(game_.board, game_.display),
      menu_({game_.games, game_.choices, game_.display, game_.keyboard, game_.controls, requests_,
             &game_.game, &game_.board, game_.sound.get(), &game_.options}),
      bar_(menu_) {
    if (game_.choices.outputs().network) outputs_ = start_outputs_server(game_.game);
    menu_.world().outputs = outputs_.get();
    choices_taken_ = game_.choices.version();
}

RunEnd GameRun::run() {
    const auto frame_limit = static_cast<uint32_t>(game_.options.stop_frame);
    states_.prepare();
    while (true) {
        take_events();
        if (end_) return *end_;
        if (game_.board.wants_restart()) return RunEnd::Restart;
        if (frame_limit != 0 && game_.board.frame_count() >= frame_limit) return RunEnd::FrameLimit;
        take_choices();
        if (menu_.is_open())
            rest_in_menu();
        else if (paused_)
            rest_in_pause();
        else
            run_frame();
    }
}

void GameRun::run_frame() {
    const auto now = [] { return static_cast<int64_t>(SDL_GetTicksNS()); };
    Board& board = game_.board;
    game_.controls.set_picture(shown_picture(game_.display));
    board.run_frame({.cabinet = game_.controls.inputs(), .picture = game_.display.picture_inputs()});
    game_.controls.feed_back(board, game_.shaking_sound.of(board));
    if (outputs_) outputs_->publish(board.outputs());
    play_sound();
    if (const std::string notice = card_notices_.next(board.card_reader(), menu_.hotkeys()); !notice.empty())
        say(notice);
    game_.display.set_overlay(bar_.draw(bar_status()));
    game_.display.show(board.scene(), board.frame_count(), pacing_.is_late(now(), board.frame_period()));
    save_listed_state();
    game_.keep_memories(false);
    menu_test_.after_frame(board.frame_count(), bar_);
    if (!game_.options.unthrottled)
        SDL_DelayNS(static_cast<uint64_t>(pacing_.wait_for_next(now(), board.frame_period())));
}

void GameRun::play_sound() {
    const std::vector<int16_t>& main = game_.board.sound_samples(0);
    if (game_.sound) game_.sound->play(main, game_.board.sound_samples(1));
    if (game_.sound_file) game_.sound_file->write(main);
}

void GameRun::save_listed_state() {
    const auto frame = static_cast<int32_t>(game_.board.frame_count());
    if (!std::ranges::count(game_.options.save_frames, frame)) return;
    states_.save(game_.board.game_name() + format_text("-%06d.ivrastate", frame));
}

// What the player changed in the menu, or with a hotkey. What waits for the next start stays as it is.
void GameRun::take_choices() {
    const Choices& choices = game_.choices;
    if (std::exchange(choices_taken_, choices.version()) == choices.version()) return;
    game_.display.set_options(choices.run());
    game_.display.set_border(light_gun_border(choices.settings(), game_.game));
    game_.controls.reload();
    if (!menu_.is_open()) follow_cursor_choice();
    if (game_.sound) take_sound_choices();
    if (choices.outputs().network != (outputs_ != nullptr))
        outputs_ = choices.outputs().network ? start_outputs_server(game_.game) : nullptr;
    menu_.world().outputs = outputs_.get();
}

// The mouse is the game's, or its cursor is there for the bar.
void GameRun::follow_cursor_choice() {
    if (game_.controls.is_cursor_hidden()) bar_.hide();
    game_.controls.show_or_hide_cursor();
}

void GameRun::take_sound_choices() {
    RunOptions run = game_.choices.run();
    const GameSound sound = game_sound_settings(run, game_.game, game_.choices.settings());
    AudioOutput& output = *game_.sound;
    output.set_volume(run.volume);
    output.set_device(run.sound_device);
    if (run.sound_mode) output.set_mode(*run.sound_mode, sound.level_db);
    if (game_.game.woofer) output.set_woofer(sound.woofer_cutoff);
}

// --- While it stands still

void GameRun::rest_in_menu() {
    game_.controls.rest();
    if (outputs_) outputs_->serve();
    menu_.rest();
    menu_test_.in_menu(menu_);
}

void GameRun::rest_in_pause() {
    game_.controls.rest();
    if (outputs_) outputs_->serve();
    const bool had_overlay = bar_.shows();
    if (const auto overlay = bar_.draw(bar_status()); overlay || had_overlay || window_changed_) {
        game_.display.set_overlay(overlay);
        game_.display.show_again();
        window_changed_ = false;
    }
    // SDL's own wait looks for events far more often while a pad is open.
    SDL_Delay(16);
}

}  // namespace ivra
