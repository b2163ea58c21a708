#include "library/machines.h"

#include <algorithm>

namespace ivra {

const MachineTraits& machine_traits(std::string_view name) {
    static constexpr MachineTraits other;
    static constexpr MachineTraits machines[] = {
        {.name = "hikaru"},
        {.name = "gaelco3d", .is_gaelco3d = true, .has_ports = true},
        {.name = "footbpow", .is_gaelco3d = true, .has_ports = true},
        {.name = "speedup", .is_gaelco3d = true, .has_ports = true, .has_woofer_filter = true},
        {.name = "surfplnt", .is_gaelco3d = true, .has_ports = true},
        {.name = "atvtrack", .has_ports = true},
        {.name = "smashdrv", .has_ports = true, .has_volume_dial = true},
        {.name = "rollext", .has_ports = true},
    };
    const auto found = std::ranges::find(machines, name, &MachineTraits::name);
    return found != std::end(machines) ? *found : other;
}

}  // namespace ivra
