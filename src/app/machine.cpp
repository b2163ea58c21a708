/*
 * Picks the code that runs a game's board by looking up the game's machine name in a table of
 * names and functions. Several names can share a function. When no row matches, the error line
 * tells a name that Ivra doesn't know from a known board that it can't run.
 */
#include "app/machine.h"

#include <algorithm>
#include <cstdio>

#include "base/folders.h"
#include "library/json.h"
#include "library/machines.h"

namespace ivra {

std::span<const MachineKind> machine_kinds() {
    // Static, because the returned span points into this table and Host keeps that span for later
    // lookups.
    static constexpr MachineKind kinds[] = {
        {"hikaru", make_hikaru},    {"gaelco3d", make_gaelco3d}, {"footbpow", make_gaelco3d},
        {"speedup", make_gaelco3d}, {"surfplnt", make_gaelco3d}, {"rollext", make_rollext},
    };
    return kinds;
}

std::string Machine::kept_file(const std::string& folder, const std::string& memory) const {
    return path_join(folder, memory);
}

std::unique_ptr<Machine> make_machine(const GameStart& start) {
    const Game& game = start.game;
    const auto kind = std::ranges::find(start.host.machines, game.mach, &MachineKind::name);
    // The function can still refuse the game and return null, so a matching row doesn't guarantee
    // a machine.
    if (kind != start.host.machines.end()) return kind->make(start);
    if (machine_traits(game.mach).name.empty()) {
        const std::string fault = json_fault(start.host.games.find(game.name), "mach", machine_choices());
        std::fprintf(stderr, "ERROR: failed to load '%s': its %s\n", game.name.c_str(), fault.c_str());
        return nullptr;
    }
    std::fprintf(stderr, "ERROR: failed to load '%s': it is a %s game, not a Hikaru game\n",
                 game.name.c_str(), game.mach.c_str());
    std::fprintf(stderr, "'%s': Ivra cannot run this board\n", game.name.c_str());
    return nullptr;
}

}  // namespace ivra
