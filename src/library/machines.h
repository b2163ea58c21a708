// What a machine's name in the games list says about its games.
#pragma once

#include <string_view>

namespace ivra {

struct MachineTraits {
    std::string_view name;
    bool is_gaelco3d = false;        // one of the boards of that family
    bool has_ports = false;          // controls are bits of its input ports; others number them as JVS does
    bool has_woofer_filter = false;  // whatever the cabinet has
    bool has_volume_dial = false;
};

// Of a name that is not known: nothing out of the ordinary.
const MachineTraits& machine_traits(std::string_view name);

}  // namespace ivra
