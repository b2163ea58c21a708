// The main loop of a running game, which also carries out what the player asks of Ivra.
//
//     GameRun run({.board = *board, .display = *display, ...});
//     if (run.run() == RunEnd::Restart) ...
//
// The player's requests are carried out between two frames. A frame is emulated by the board and handed to
// the screen, the speakers and the pads. Everything happens on the main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "host/input/controls.h"
#include "host/input/keyboard.h"
#include "host/input/outputs_server.h"
#include "host/run/cards.h"
#include "host/run/menu_test.h"
#include "host/run/pacing.h"
#include "host/run/save_states.h"
#include "host/run/shaking_sound.h"
#include "host/screen/display.h"
#include "host/sound/audio_output.h"
#include "host/sound/wav_file.h"
#include "host/ui/menus.h"
#include "host/ui/opened_game.h"
#include "library/game.h"
#include "library/game_list.h"
#include "machine/board.h"
#include "options/choices.h"
#include "options/run_options.h"

namespace ivra {

enum class RunEnd : uint8_t {
    Quit,        // the program ends
    FrameLimit,  // all frames that were asked for have run
    NotStarted,  // the game could not be started; GameRun never returns this
    Closed,      // back to the library
    Restart,     // the same game is to be switched off and on
    OtherGame,   // go on with RunningGame::next_game
};

// All that a run needs. What it refers to must outlive the run.
struct RunningGame {
    const Game& game;
    const GameList& games;
    Choices& choices;
    Keyboard& keyboard;
    Board& board;
    Display& display;
    Controls& controls;
    ShakingSound shaking_sound;
    FileDialog& dialog;
    ChosenGame& next_game;                     // set if the player chooses another game
    const RunOptions& options;                 // those that the game was started with
    std::unique_ptr<AudioOutput> sound = {};   // null: no sound
    std::unique_ptr<WavFile> sound_file = {};  // records the main sound; null: not wanted
    // Called after each frame. Saves the board's memories if they have changed: immediately if `at_once` is
    // set, otherwise only when they have stopped changing.
    std::function<void(bool at_once)> keep_memories = [](bool) {};
};

class GameRun {
public:
    explicit GameRun(RunningGame game);

    RunEnd run();

private:
    // --- game_run.cpp
    void go_on();
    void run_frame();
    void rest();
    void play_sound();
    void save_listed_state();
    void take_choices();
    void take_sound_choices();
    void surround_picture();
    void send_outputs(bool are_wanted);

    // --- actions.cpp
    void carry_out(const Request& request);
    void open_menu(std::optional<MenuTab> tab);
    void go_on_after_menu();
    void move_card_by_hand();
    void hold_card(const std::string& name);
    void change_setting(std::string key, std::optional<std::string> value);  // a setting of this game
    void say(const std::string& message);  // shows the message over the picture, and logs it
    void reset();
    void show_or_hide_cursor();
    void set_paused(bool paused);
    void save_quick_state();
    void report_quick_save();  // tells the player once the quick state is written
    void load_quick_state();
    std::string quick_state_path() const;
    BarStatus bar_status() const;

    RunningGame game_;
    SaveStates save_states_;
    std::future<bool> quick_state_;  // result of the save in progress
    CardNotices card_notices_;
    std::unique_ptr<OutputsServer> outputs_;  // null: not wanted, or its port is taken
    bool sends_outputs_ = false;              // the player's choice, even if the port is taken
    Menus menus_;
    MenuTest menu_test_;

    Pacing pacing_;
    bool paused_ = false;
    bool had_cursor_ = false;  // whether the cursor was shown before the menu opened
    std::optional<RunEnd> end_;
};

}  // namespace ivra
