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
    Controls& controls;            // made for `game`; if `game` is null, made for an empty Game
    FileDialog& dialog;            // shared by all, so that two dialogs are never open at once
    const Game* game = nullptr;    // the running game; null in the library, like `board` and `sound`
    Board* board = nullptr;        // read-only for the menu, since only GameRun changes the board
    AudioOutput* sound = nullptr;  // null in the library, or if the game runs without sound
    const RunOptions* started_with = nullptr;
    const OutputsServer* outputs = nullptr;  // null if the outputs aren't sent to other programs

    Requests requests = {};  // from the menu and its bar; Menus::next() handles them
    Hotkeys hotkeys = Hotkeys::load(choices.settings());  // including hotkeys whose keys the game uses
    EditedGame edited = {games, choices, game};   // the game whose settings the player sees and changes
    size_t edited_player = 0;                     // the player whose controls the pages show
    SDL_JoystickID pad_in_hand = 0;               // the pad that was used last; 0 after a key or a click
    std::optional<ClearedBindings> cleared = {};  // for undoing "Clear all"

    // Lets the player choose a folder in the system's dialog. The dialog opens at the current folder.
    // `setting` is the folder's key in the section "paths".
    void ask_for_folder(const std::string& setting);

    // True if SDL finds a sound system on this computer. Only the first call searches for it.
    bool has_sound_system();
    std::shared_ptr<const SoundSystem> sound_system = {};

    // The graphics cards that Vulkan could draw with. Only the first call searches for them.
    const std::vector<std::string>& graphics_cards();
    std::optional<std::vector<std::string>> known_graphics_cards = {};
};

}  // namespace ivra
