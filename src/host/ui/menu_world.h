// What the menu shows and changes. All of it outlives the menu.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/input/controls.h"
#include "host/input/keyboard.h"
#include "host/input/outputs_server.h"
#include "host/screen/display.h"
#include "host/sound/audio_output.h"
#include "host/ui/controls/binding_editor.h"
#include "host/ui/edited_game.h"
#include "host/ui/file_dialog.h"
#include "host/ui/requests.h"
#include "library/game.h"
#include "library/game_list.h"
#include "machine/board.h"
#include "options/choices.h"
#include "options/hotkeys.h"

namespace ivra {

struct MenuWorld {
    const GameList& games;
    Choices& choices;
    Display& display;
    Keyboard& keyboard;
    Controls& controls;            // made for the running game; in the library, for an empty Game
    FileDialog& dialog;            // shared by all, so that two dialogs are never open at once
    const Game* game = nullptr;    // the running game; null in the library, like `board` and `sound`
    Board* board = nullptr;        // only for reading, since GameRun changes the board
    AudioOutput* sound = nullptr;  // also null without a sound system
    const RunOptions* started_with = nullptr;
    const OutputsServer* outputs = nullptr;  // null: other programs don't get the outputs

    Requests requests = {};                               // from the menu and its bar, for Menus::next()
    Hotkeys hotkeys = Hotkeys::load(choices.settings());  // including those whose keys the game uses
    EditedGame edited = {games, choices, game};           // the game whose own settings the pages show
    size_t edited_player = 0;                             // the player whose controls the pages show
    SDL_JoystickID pad_in_hand = 0;               // the pad that was used last; 0 after a key or a click
    std::optional<ClearedBindings> cleared = {};  // for undoing "Clear all"

    // Opens the system's dialog for a folder, which begins in the present folder. `setting`: the folder's key
    // in the section "paths".
    void ask_for_folder(const std::string& setting);

    // True if SDL finds a sound system on this computer. Checked at the first call.
    bool has_sound_system();
    std::shared_ptr<const SoundSystem> sound_system = {};

    // The graphics cards that Vulkan could draw with, found at the first call.
    const std::vector<std::string>& graphics_cards();
    std::optional<std::vector<std::string>> known_graphics_cards = {};
};

}  // namespace ivra
