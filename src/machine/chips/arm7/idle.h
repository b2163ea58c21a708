// Skips the rounds of an idle loop in an ARM7's program.
//
// Suppose that a program comes back to an instruction, all registers and all memory that it touched are as
// before, and it has not written to a device. Then it repeats this round until something else changes memory,
// a device or an interrupt line.
//
// Such a change only happens between two runs. So everything that the round touches is compared with its old
// value when the next run begins, and the board need not report changes. A run may still end in the middle of
// a round, with the right registers and memory.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/arm7/registers.h"
#include "machine/chips/arm7/watcher.h"

namespace ivra {

class Arm7Idle : private Arm7Watcher {
public:
    explicit Arm7Idle(Arm7Core& arm) : arm_(arm) {}

    // Call these at the start and at the end of each run. begin_run() may itself run or skip the first part
    // of the run's `cycles`. It returns the length of that part in cycles.
    uint32_t begin_run(uint32_t cycles);
    void end_run();
    void forget() { round_cycles_ = 0; }

private:
    // A place that a round reads or writes. During the search for an idle loop, `value` is what the place
    // held before the round. In a known idle loop, it is what the place held at the end of the last run.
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
    uint32_t round_cycles_ = 0;  // 0: not in a known idle loop
    uint64_t round_instructions_ = 0;
    uint32_t runs_waited_ = 0;

    Arm7Registers before_{};  // the registers before the round, or at the end of the last run
    std::vector<Place> places_;
    bool does_more_ = false;  // true if the program does more than wait

    // How many runs pass before the next search for an idle loop, and how many after it if it fails.
    uint32_t pause_ = 0, next_pause_ = 0;
};

}  // namespace ivra
