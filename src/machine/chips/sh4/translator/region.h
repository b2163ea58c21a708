// A region is the code that is translated in one piece. It consists of runs of instructions, which are
// connected by direct branches.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "machine/chips/sh4/instruction.h"

namespace ivra {

struct Sh4Region {
    // Consecutive instructions. No jump leads into the middle of a run, and only the last instruction can be
    // a branch.
    struct Run {
        uint32_t start;
        uint32_t first_op;
        uint32_t length;            // in instructions, including the delay slot of a branch
        int32_t cycles;             // excluding a delay slot that only runs when the branch is taken
        bool entered_from_outside;  // true for the region's entry, and for the code that a call returns to
    };

    std::vector<Sh4Op> ops;
    std::vector<Run> runs;  // sorted by address

    const Run* run_at(uint32_t pc) const;
};

// The part of the program's memory that a region may come from. It is also contiguous in host memory, and
// never includes the address of the board's hook.
struct Sh4CodeAround {
    uint32_t start;
    std::span<const uint8_t> bytes;
};

// Finds the region that is entered at `entry`. Leaves out code that has been translated already. The region
// has no runs if the instruction at `entry` cannot be translated.
Sh4Region sh4_find_region(uint32_t entry, const Sh4CodeAround& code,
                          const std::function<bool(uint32_t pc)>& is_translated);

// True if translated code can run the delay slot before its conditional branch. The branch tests T, so the
// delay slot must leave T alone.
bool sh4_slot_runs_first(const Sh4Op& slot);

}  // namespace ivra
