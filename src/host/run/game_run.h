// A running game: its loop, and what the player asks of Ivra meanwhile.
//
//     GameRun run({.board = *board, .display = *display, ...});
//     if (run.run() == RunEnd::Restart) ...
//
// Each pass of the loop takes the player's events, emulates one frame of the board and hands it to the
// screen, the speakers and the pads. Everything happens on the main thread.
#pragma once

#include <SDL3/SDL_events.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "host/input/controls.h"
#include "host/input/outputs_server.h"
#include "host/run/pacing.h"
#include "host/run/shaking_sound.h"
#include "host/run/states.h"
#include "host/screen/display.h"
#include "host/sound/audio_output.h"
#include "host/sound/wav_file.h"
#include "machine/board.h"
#include "options/hotkeys.h"
#include "options/run_options.h"

namespace ivra {

enum class RunEnd : uint8_t {
    Quit,        // the program ends
    FrameLimit,  // the last frame that was asked for is over
    NotStarted,  // a GameRun never ends so
    Closed,      // back to where the game was chosen
    Restart,     // the same game is to be switched off and on
};

// All that a run needs; it outlives the run.
struct RunningGame {
    Board& board;
    Display& display;
    Controls& controls;
    ShakingSound shaking_sound;
    const RunOptions& options;
    std::string states_folder;                    // empty: the current one
    std::unique_ptr<AudioOutput> sound = {};      // or none
    std::unique_ptr<WavFile> sound_file = {};     // of the main sound, or none
    std::unique_ptr<OutputsServer> outputs = {};  // or none
    // Called after each frame: the board's memories may have changed. `at_once`: they are to be safe now.
    std::function<void(bool at_once)> keep_memories = [](bool) {};
    // The player chose something for this game, for the next start too. Without a value: what is usual.
    std::function<void(std::string_view key, const std::optional<std::string>& value)> change_setting =
        [](auto...) {};
};

class GameRun {
public:
    explicit GameRun(RunningGame game) : game_(std::move(game)), states_(game_.board, game_.display) {}

    RunEnd run();

private:
    // --- game_run.cpp
    void run_frame();
    void play_sound();
    void save_listed_state();
    void wait_while_paused();

    // --- actions.cpp
    void take_events();
    void take_event(const SDL_Event& event);
    void carry_out(Hotkey hotkey);
    void use_card_key();
    void show_or_hide_cursor();
    void set_paused(bool paused);
    void set_audible(bool audible);
    void save_quick_state();
    void load_quick_state();
    std::string quick_state_path() const;

    RunningGame game_;
    States states_;
    Pacing pacing_;
    bool paused_ = false;
    bool window_changed_ = false;  // it may show less than the whole picture now
    std::optional<RunEnd> end_;    // asked for by the player
};

}  // namespace ivra
