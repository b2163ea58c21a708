#include "app/machine.h"

#include <algorithm>
#include <cstdio>

#include "base/folders.h"
#include "library/machines.h"

namespace ivra {

std::span<const MachineKind> machine_kinds() {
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
    if (kind != start.host.machines.end()) return kind->make(start);
    std::fprintf(stderr, "ERROR: failed to load '%s': it is a %s game, not a Hikaru game\n",
                 game.name.c_str(), game.mach.c_str());
    if (!machine_traits(game.mach).name.empty()) {
        std::fprintf(stderr, "'%s': Ivra cannot run this board\n", game.name.c_str());
        return nullptr;
    }
    std::string known;
    for (const MachineKind& other : start.host.machines)
        known += (known.empty() ? "" : ", ") + std::string(other.name);
    std::fprintf(stderr, "'%s': its \"mach\" can be %s\n", game.name.c_str(), known.c_str());
    return nullptr;
}

}  // namespace ivra
