// Skips the rounds of an idle loop in an ARM7's program.
//
// A program is idle if it comes back to the same instruction with the same registers and memory, and has not
// written to a device. It then repeats this round until an interrupt comes, or until something else changes
// memory or a device.
// Such changes only happen between two runs. begin_run() checks everything that the round uses, so the board
// doesn't have to report changes. Registers and memory are correct even if a run ends within a round.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/arm7/registers.h"
#include "machine/chips/arm7/watcher.h"

namespace ivra {

class Arm7Idle : private Arm7Watcher {
public:
    explicit Arm7Idle(Arm7Core& arm) : arm_(arm) {}

    // Call begin_run() at the start of each run, and end_run() at its end. In a known idle loop, begin_run()
    // skips rounds. Otherwise, it may run the program for a while to look for an idle loop. It returns the
    // number of cycles that it has skipped or run.
    uint32_t begin_run(uint32_t cycles);
    void end_run();
    void forget() { round_cycles_ = 0; }

private:
    // An address that a round reads or writes, and its value at the start of the round. end_run() updates the
    // value, so that begin_run() notices changes between two runs.
    struct Place {
        uint32_t address;
        unsigned bytes;
        uint32_t value;
    };

    void look_again_later();
    uint32_t look_for_round(uint32_t cycles);
    void begin_round();
    bool is_as_before() const;
    uint32_t value_at(uint32_t address, unsigned bytes) const;
    void touch(uint32_t address, unsigned bytes, uint32_t value);

    // --- What the ARM7 does in a round
    void fetched(uint32_t address, uint32_t word, bool condition_holds) override;
    void read(uint32_t address, unsigned bytes, uint32_t value) override;
    void writes(uint32_t address, unsigned bytes, uint32_t value) override;
    void notice(const char*, uint32_t) override {}

    Arm7Core& arm_;
    uint32_t round_cycles_ = 0;  // 0 if the program is not in a known idle loop
    uint64_t round_instructions_ = 0;
    uint32_t runs_waited_ = 0;

    Arm7Registers before_{};  // the registers at the start of the round; updated by end_run()
    std::vector<Place> places_;
    bool does_more_ = false;  // true if the program does more than wait

    // `pause_` is the number of runs until the next search for an idle loop. After a failed search, `pause_`
    // is set to `next_pause_`.
    uint32_t pause_ = 0, next_pause_ = 0;
};

}  // namespace ivra
