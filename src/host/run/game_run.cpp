#include "host/run/game_run.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>

#include "base/text.h"
#include "host/run/shown_picture.h"

namespace ivra {

RunEnd GameRun::run() {
    const auto frame_limit = static_cast<uint32_t>(game_.options.stop_frame);
    states_.prepare();
    while (true) {
        take_events();
        if (end_) return *end_;
        if (game_.board.wants_restart()) return RunEnd::Restart;
        if (frame_limit != 0 && game_.board.frame_count() >= frame_limit) return RunEnd::FrameLimit;
        if (paused_)
            wait_while_paused();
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
    if (game_.outputs) game_.outputs->publish(board.outputs());
    play_sound();
    game_.display.show(board.scene(), board.frame_count(), pacing_.is_late(now(), board.frame_period()));
    save_listed_state();
    game_.keep_memories(false);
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

void GameRun::wait_while_paused() {
    game_.controls.rest();
    if (game_.outputs) game_.outputs->serve();
    constexpr int32_t patience = 100;  // ms, so that the system can end the program
    SDL_WaitEventTimeout(nullptr, patience);
}

}  // namespace ivra
