#include "library/machines.h"

#include <algorithm>
#include <vector>

#include "library/json.h"

namespace ivra {

namespace {

using enum PictureKind;
constexpr MachineTraits machines[] = {
    {.name = "hikaru", .title = "Sega Hikaru", .has_network_board = true},
    {.name = "gaelco3d", .title = "Gaelco 3D", .picture = Gaelco3d, .has_ports = true},
    {.name = "footbpow", .title = "Gaelco 3D", .picture = Gaelco3d, .has_ports = true},
    {.name = "speedup",
     .title = "Gaelco 3D",
     .picture = Gaelco3d,
     .has_ports = true,
     .has_woofer_filter = true},
    {.name = "surfplnt", .title = "Gaelco 3D", .picture = Gaelco3d, .has_ports = true},
    {.name = "atvtrack", .title = "Gaelco ATV Track", .has_ports = true},
    {.name = "smashdrv", .title = "Gaelco ATV Track", .has_ports = true, .has_volume_dial = true},
    {.name = "rollext", .title = "Gaelco Rolling Extreme", .picture = RollingExtreme, .has_ports = true},
};

}  // namespace

MachineTraits machine_traits(std::string_view name) {
    const auto found = std::ranges::find(machines, name, &MachineTraits::name);
    return found != std::end(machines) ? *found : MachineTraits{.title = name};
}

std::string machine_choices() {
    std::vector<const char*> names;
    for (const MachineTraits& machine : machines) names.push_back(machine.name.data());
    return name_choices(names);
}

}  // namespace ivra
