// Looks up a machine by its name in the games list. machines.cpp has a row for each machine.
//
//     machine_traits(game.mach).title              // "Sega Hikaru"
//     machine_traits(game.mach).has_network_board
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace ivra {

// How a machine's pictures are drawn. The display settings have different effects on each kind of picture.
enum class PictureKind : uint8_t { Usual, Gaelco3d, RollingExtreme, Count };

struct MachineTraits {
    std::string_view name = {};   // the name in the games list; empty if the machine is unknown
    std::string_view title = {};  // the name that the player sees
    std::span<const char* const> memories = {};  // valid names of ROM sections; empty if not known
    PictureKind picture = PictureKind::Usual;
    bool has_ports = false;  // controls are bits of input ports, not JVS switches
    // The machine has a board that links cabinets. When a linked game runs for the first time, it restarts
    // once by itself to learn its cabinet's number in the link.
    bool has_network_board = false;
    // The machine always has a woofer with a filter, even if the game's entry mentions no woofer.
    bool has_woofer_filter = false;
    bool has_volume_dial = false;
};

// For an unknown machine, returns the defaults, with `name` as the title. The title may point to the text of
// `name`, so keep that text alive.
MachineTraits machine_traits(std::string_view name);

std::string machine_choices();  // the known names: "hikaru, gaelco3d or rollext"

}  // namespace ivra
