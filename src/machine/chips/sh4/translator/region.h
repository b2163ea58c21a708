// What is translated in one piece: straight runs of instructions that reach each other by direct branches.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "machine/chips/sh4/instruction.h"

namespace ivra {

struct Sh4Region {
    // Entered at its start only, and left behind its last instruction, which alone may be a branch.
    struct Run {
        uint32_t start;
        uint32_t first_op;
        uint32_t length;  // with the delay slot of a branch
        int32_t cycles;   // without a delay slot that only runs when the branch is taken
        bool from_afar;   // code outside the region leads here: a call that returns, or the first jump
    };

    std::vector<Sh4Op> ops;
    std::vector<Run> runs;  // by their addresses

    const Run* run_at(uint32_t pc) const;
};

// Memory around the entry of a region, as far as it lies in one piece and the hook is not reached.
struct Sh4CodeAround {
    uint32_t start;
    std::span<const uint8_t> bytes;
};

// The region that is entered at an address; it has no runs when the first instruction cannot be translated.
// What is translated already is left out of it.
Sh4Region sh4_find_region(uint32_t entry, const Sh4CodeAround& code,
                          const std::function<bool(uint32_t pc)>& is_translated);

// The delay slot of a conditional branch that is not taken runs as the next instruction. One that leaves T
// and the host's flags alone is run before the branch is decided, which serves both ways.
bool sh4_slot_runs_first(const Sh4Op& slot);

}  // namespace ivra
