// The sound settings for a game's cabinet, as shown on the Audio page and in the bar.
#pragma once

#include <string>
#include <string_view>

#include "host/ui/menu_world.h"
#include "options/known_settings.h"

namespace ivra {

struct CabinetSound {
    bool has_modes = false;  // the player can turn off the game's woofer or optional sound board
    bool has_woofer_filter = false;
    bool has_volume_dial = false;
    SoundMode mode = SoundMode::Main;
    std::string_view lock;         // why the player can't change the mode; empty if they can
    bool plays_all = true;         // false if this cabinet lacks the game's woofer, seat speakers or shaker
    bool waits_for_reset = false;  // the running game uses these settings only after a reset
    std::string_view level_label = {};    // "Woofer", "Seat speakers" or "Panel shaker"
    const char* level_setting = nullptr;  // the volume setting for the part in `level_label`

    bool has_choices() const { return has_modes || has_volume_dial; }
};

// Describes the sound of the cabinet `game.cabinet`. `runs` is true if the game is running, even if it runs
// in another cabinet.
CabinetSound cabinet_sound(const MenuWorld& world, const Game& game, bool runs);

// Why the settings for this computer's sound are locked. Empty if they are not.
std::string_view sound_lock(MenuWorld& world);

}  // namespace ivra
