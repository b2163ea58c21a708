// The main loop of a running game. It also carries out the player's requests, such as saving a state.
//
//     GameRun run({.board = *board, .display = *display, ...});
//     if (run.run() == RunEnd::Restart) ...
//
// In each frame, the board emulates the game, and the loop passes the results on to the screen, the speakers
// and the pads. The player's requests are carried out between frames. All this happens on the main thread.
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
    Quit,        // quit Ivra
    FrameLimit,  // the requested number of frames has run
    NotStarted,  // the game could not be started; GameRun never returns this
    Closed,      // return to the library
    Restart,     // switch the same game off and on again
    OtherGame,   // start RunningGame::next_game
};

// Everything that GameRun needs. The referenced objects must outlive the GameRun.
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
    ChosenGame& next_game;                     // GameRun sets this if the player chooses another game
    const RunOptions& options;                 // the options that the game was started with
    std::unique_ptr<AudioOutput> sound = {};   // null if there is no sound
    std::unique_ptr<WavFile> sound_file = {};  // records the main sound; null if not wanted
    // Called after each frame. Saves the board's memories if they have changed. If `at_once` is false,
    // memories that are still changing are left for a later call.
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
    void report_quick_save();  // tells the player when the quick state has been written
    void load_quick_state();
    std::string quick_state_path() const;
    BarStatus bar_status() const;

    RunningGame game_;
    SaveStates save_states_;
    std::future<bool> quick_state_;  // result of the save in progress
    CardNotices card_notices_;
    std::unique_ptr<OutputsServer> outputs_;  // null if not wanted, or if its port is in use
    bool sends_outputs_ = false;              // what the player chose, even if the port is in use
    Menus menus_;
    MenuTest menu_test_;

    Pacing pacing_;
    bool paused_ = false;
    bool had_cursor_ = false;  // true if the cursor was visible before the menu opened
    std::optional<RunEnd> end_;
};

}  // namespace ivra
