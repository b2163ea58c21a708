/*
 * Runs the game as a loop over requests. menus_.next() supplies one request at a time, and
 * carry_out() sends it on. A Frame request leads to go_on(), which ends the game, rests or runs
 * one frame. The loop stops as soon as end_ has a value. Changed settings arrive through
 * take_choices(), which repeats the constructor's setup of the border and the outputs.
 */
#include "host/run/game_run.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

#include "base/folders.h"
#include "base/text.h"
#include "host/run/shown_picture.h"
#include "library/artwork.h"

namespace ivra {

// `game` has been moved from once game_ exists, so the later members are built from game_, which
// must stay declared before them.
GameRun::GameRun(RunningGame game)
    : game_(std::move(game)),
      save_states_(game_.board, game_.display),
      menus_({game_.games, game_.choices, game_.display, game_.keyboard, game_.controls, game_.dialog,
              &game_.game, &game_.board, game_.sound.get(), &game_.options}) {
    surround_picture();
    send_outputs(game_.choices.outputs().network);
}

RunEnd GameRun::run() {
    save_states_.prepare();
    while (!end_) carry_out(menus_.next());
    return *end_;
}

void GameRun::go_on() {
    // While the menu is open, the result of a quick save waits in its future.
    if (!menus_.is_open()) report_quick_save();
    const auto frame_limit = static_cast<uint32_t>(game_.options.stop_frame);
    // Restart and frame limit come first, so they also end a game that is paused or in the menu.
    // With a limit of 61, the run ends once the board has counted 61 frames. 0 means no limit.
    if (game_.board.wants_restart())
        end_ = RunEnd::Restart;
    else if (frame_limit != 0 && game_.board.frame_count() >= frame_limit)
        end_ = RunEnd::FrameLimit;
    else if (menus_.is_open() || paused_)
        rest();
    else
        run_frame();
}

void GameRun::run_frame() {
    const auto now = [] { return static_cast<int64_t>(SDL_GetTicksNS()); };
    Board& board = game_.board;
    game_.controls.set_picture(shown_picture(game_.display));
    board.run_frame({.cabinet = game_.controls.inputs(), .picture = game_.display.picture_inputs()});
    game_.controls.feed_back(board, game_.shaking_sound.of(board));
    if (outputs_) outputs_->publish(board.outputs());
    play_sound();
    if (const std::string notice = card_notices_.next(board.card_reader(), game_.controls.hotkeys());
        !notice.empty())
        say(notice);
    game_.display.set_overlay(menus_.draw_bar(bar_status()));
    // is_late() must be asked before wait_for_next() below, which moves the due time on to the
    // next frame.
    game_.display.show(board.scene(), board.frame_count(), pacing_.is_late(now(), board.frame_period()));
    save_listed_state();
    game_.keep_memories(false);
    menu_test_.after_frame(board.frame_count(), menus_);
    if (!game_.options.unthrottled)
        SDL_DelayNS(static_cast<uint64_t>(pacing_.wait_for_next(now(), board.frame_period())));
}

// Called instead of run_frame() while the game is paused or the menu is open. The picture stays as it is, but
// the bar over it may appear or disappear.
void GameRun::rest() {
    // publish() is not called while resting, so the server gets its turn here.
    if (outputs_) outputs_->serve();
    if (!menus_.is_open() && menus_.take_redraw()) {
        game_.display.set_overlay(menus_.draw_bar(bar_status()));
        game_.display.show_again();
    }
    menus_.rest();
    if (menus_.is_open()) menu_test_.in_menu(menus_);
}

void GameRun::play_sound() {
    const std::vector<int16_t>& main = game_.board.sound_samples(0);
    if (game_.sound) game_.sound->play(main, game_.board.sound_samples(1));
    if (game_.sound_file) game_.sound_file->write(main);
}

void GameRun::save_listed_state() {
    const auto frame = static_cast<int32_t>(game_.board.frame_count());
    if (!std::ranges::count(game_.options.save_frames, frame)) return;
    // Frame 60 of "lantern" goes to "lantern-000060.ivrastate" in the current directory. The
    // returned future is dropped, so the result only appears in the log.
    save_states_.save(game_.board.game_name() + format_text("-%06d.ivrastate", frame));
}

// Applies settings that the player has changed in the menu or with a hotkey. Some settings only take effect
// after a restart, so they are not applied here.
void GameRun::take_choices() {
    surround_picture();
    if (game_.sound) take_sound_choices();
    send_outputs(game_.choices.outputs().network);
}

void GameRun::surround_picture() {
    const RunOptions& run = game_.choices.run();
    const std::string artwork = env_path("IVRA_ARTWORK", run.artwork_dir, "artwork");
    game_.display.set_bezel(run.display.bezel,
                            find_artwork(artwork, game_.game.name, "bezel", game_.game.parent));
    game_.display.set_border(light_gun_border(game_.choices.settings(), game_.game));
}

void GameRun::send_outputs(bool are_wanted) {
    // Stores the new wish and compares it with the old one. If the server could not start, other
    // changes of settings do not try again. The player has to switch the outputs off and on.
    if (std::exchange(sends_outputs_, are_wanted) == are_wanted) return;
    outputs_ = are_wanted ? start_outputs_server(game_.game) : nullptr;
    // The menus hold a plain pointer, so it must be renewed whenever outputs_ changes.
    menus_.world().outputs = outputs_.get();
}

// The caller must make sure that game_.sound is not null.
void GameRun::take_sound_choices() {
    const RunOptions& run = game_.choices.run();
    const GameSound sound = game_sound_settings(run, game_.game, game_.choices.settings());
    AudioOutput& output = *game_.sound;
    output.set_volume(run.volume);
    output.set_device(run.sound_device);
    // Without a chosen mode, the output keeps the one it has.
    if (sound.mode) output.set_mode(*sound.mode, sound.level_db);
    if (game_.game.woofer) output.set_woofer(sound.woofer_cutoff);
}

}  // namespace ivra
