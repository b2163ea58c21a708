// A Machine is everything that launch.cpp needs to run a kind of board: the board itself, the code that draws
// its picture, and the paths of the files for its memories.
//
//     const std::unique_ptr<Machine> machine = make_machine({host, options, sound, game});
//     KeptMemories kept(machine->board(), ...);  // kept_file() returns the paths
//     machine->set_up(kept, folder, host);
//     host.display.attach({..., machine->picture(host), ...});
//     ...                                        // the run
//     machine->ended();
//
// To add a kind of machine, write a class in a file of its own and a function that makes it. Then add a row
// to machine.cpp, and a row to library/machines.cpp for the settings and the games list.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "app/kept_memories.h"
#include "host/input/devices/gamepad_system.h"
#include "host/input/keyboard.h"
#include "host/render/board_picture.h"
#include "host/screen/display.h"
#include "host/ui/file_dialog.h"
#include "host/ui/opened_game.h"
#include "library/game.h"
#include "library/game_list.h"
#include "machine/board.h"
#include "options/choices.h"
#include "options/known_settings.h"
#include "options/run_options.h"

namespace ivra {

class Machine;
struct GameStart;

struct MachineKind {
    std::string_view name;  // the machine's name in the games list
    // Prints an error line and returns null if the machine cannot run the game's chips.
    std::unique_ptr<Machine> (*make)(const GameStart& start);
};
std::span<const MachineKind> machine_kinds();

// The parts of Ivra that every game uses.
struct Host {
    const GameList& games;
    Choices& choices;
    Display& display;
    Keyboard& keyboard;
    GamepadSystem& gamepads;
    FileDialog& dialog;
    ChosenGame& next_game;  // the game to play after RunEnd::OtherGame
    std::span<const MachineKind> machines = machine_kinds();
};

// What a machine is built from. All of this must outlive the machine.
struct GameStart {
    const Host& host;
    const RunOptions& options;
    const GameSound& sound;
    const Game& game;
};

class Machine {
public:
    virtual ~Machine() = default;

    virtual Board& board() = 0;

    virtual std::unique_ptr<BoardPicture> picture(const Host& host) = 0;
    virtual uint32_t picture_columns() const { return screen_width; }  // the width of the board's own picture

    // The path of the file that keeps one of the board's memories, usually in the game's own folder. Empty if
    // the memory is not kept, for example because there is no folder.
    virtual std::string kept_file(const std::string& folder, const std::string& memory) const;

    // Called before the first frame, after the board's kept memories have been loaded.
    virtual void set_up(const KeptMemories&, const std::string& /*folder*/, const Host&) {}
    // Called after the last frame.
    virtual void ended() {}
};

// Prints an error line and returns null if the machine cannot run the game.
std::unique_ptr<Machine> make_machine(const GameStart& start);

// --- All machines

std::unique_ptr<Machine> make_hikaru(const GameStart& start);
std::unique_ptr<Machine> make_gaelco3d(const GameStart& start);
std::unique_ptr<Machine> make_rollext(const GameStart& start);

}  // namespace ivra
