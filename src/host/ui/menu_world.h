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
    Controls& controls;            // in the library they play no game
    FileDialog& dialog;            // there is one, so that never two are open
    const Game* game = nullptr;    // that runs; none in the library, as are the two below
    Board* board = nullptr;        // only to look at: whoever runs the game changes it
    AudioOutput* sound = nullptr;  // also none where there is no sound system
    const RunOptions* started_with = nullptr;
    const OutputsServer* outputs = nullptr;  // while other programs are told of the outputs

    Requests requests = {};                               // of the menu and its bar, for Menus::next()
    Hotkeys hotkeys = Hotkeys::load(choices.settings());  // also those whose keys play the game
    EditedGame edited = {games, choices, game};           // whose own settings the pages show
    size_t edited_player = 0;                             // whose controls
    SDL_JoystickID pad_in_hand = 0;                       // it was used last; 0: a key or the mouse was
    std::optional<ClearedBindings> cleared = {};          // that the player may want back

    // The system's dialog for a folder, which begins in the present one. `setting`: of the section "paths".
    void ask_for_folder(const std::string& setting);

    // Whether this computer has any sound. Looked for when somebody first wants to know.
    bool has_sound_system();
    std::shared_ptr<const SoundSystem> sound_system = {};

    // That Vulkan could draw with. Looked for once, when somebody first wants to know.
    const std::vector<std::string>& graphics_cards();
    std::optional<std::vector<std::string>> known_graphics_cards = {};
};

}  // namespace ivra
