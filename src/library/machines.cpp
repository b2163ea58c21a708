/*
 * Answers lookups by machine name from a constant table. machine_traits() copies the matching row
 * or makes a default one, and machine_choices() lists the names of the same rows, so a new row
 * reaches both. The returned traits own no text: their views and spans point to the literals and
 * arrays here, or to the caller's name.
 */
#include "library/machines.h"

#include <algorithm>
#include <vector>

#include "library/json.h"

namespace ivra {

namespace {

// The rows hold only spans of these arrays, and copies of the traits still point here after a
// lookup, so the arrays must have static storage.
constexpr const char* hikaru_memories[] = {"bootrom", "mie",       "eprom", "maskrom",
                                           "io_rom",  "drive_rom", "eeprom"};
constexpr const char* gaelco3d_memories[] = {"program0", "program1", "program2", "program3", "texture0",
                                             "texture1", "texture2", "texture3", "texture4", "texture5",
                                             "texture6", "texture7", "texmask",  "tms",      "adsp",
                                             "boot",     "pic"};
constexpr const char* rollext_memories[] = {"rom0", "flash", "texture0", "texture1", "texture2", "texture3"};

using enum PictureKind;
// A field left out of a row keeps its default from MachineTraits. For example, atvtrack has the
// Usual picture and an empty list of memories.
constexpr MachineTraits machines[] = {
    {.name = "hikaru", .title = "Sega Hikaru", .memories = hikaru_memories, .has_network_board = true},
    {.name = "gaelco3d",
     .title = "Gaelco 3D",
     .memories = gaelco3d_memories,
     .picture = Gaelco3d,
     .has_ports = true},
    {.name = "footbpow",
     .title = "Gaelco 3D",
     .memories = gaelco3d_memories,
     .picture = Gaelco3d,
     .has_ports = true},
    {.name = "speedup",
     .title = "Gaelco 3D",
     .memories = gaelco3d_memories,
     .picture = Gaelco3d,
     .has_ports = true,
     .has_woofer_filter = true},
    {.name = "surfplnt",
     .title = "Gaelco 3D",
     .memories = gaelco3d_memories,
     .picture = Gaelco3d,
     .has_ports = true},
    {.name = "atvtrack", .title = "Gaelco ATV Track", .has_ports = true},
    {.name = "smashdrv", .title = "Gaelco ATV Track", .has_ports = true, .has_volume_dial = true},
    {.name = "rollext",
     .title = "Gaelco Rolling Extreme",
     .memories = rollext_memories,
     .picture = RollingExtreme,
     .has_ports = true},
};

}  // namespace

MachineTraits machine_traits(std::string_view name) {
    const auto found = std::ranges::find(machines, name, &MachineTraits::name);
    return found != std::end(machines) ? *found : MachineTraits{.title = name};
}

std::string machine_choices() {
    std::vector<const char*> names;
    // data() gives a proper C string only because each name in the table views a whole literal,
    // which ends with a null.
    for (const MachineTraits& machine : machines) names.push_back(machine.name.data());
    return name_choices(names);
}

}  // namespace ivra
