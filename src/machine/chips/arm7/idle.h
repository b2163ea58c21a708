// Leaves out the rounds of a loop in which an ARM7's program only waits.
//
// A program that comes back to an instruction with all registers and all memory that it touched as they were,
// and that wrote to no device meanwhile, goes the same round until somebody else changes something. Others do
// that only between two runs. So the places that the round touches are compared when the next run begins, and
// nobody needs to report changes. A run still ends in the middle of a round, with true registers and memory.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/arm7/registers.h"
#include "machine/chips/arm7/watcher.h"

namespace ivra {

class Arm7Idle : private Arm7Watcher {
public:
    explicit Arm7Idle(Arm7Core& arm) : arm_(arm) {}

    // To be called when a run begins and ends. Gives the cycles that passed.
    uint32_t begin_run(uint32_t cycles);
    void end_run();
    void forget() { round_cycles_ = 0; }

private:
    // What a round reads or writes. The value is the one before the round, or as the last run left it.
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
    uint32_t round_cycles_ = 0;  // 0: the program is not known to wait
    uint64_t round_instructions_ = 0;
    uint32_t runs_waited_ = 0;

    Arm7Registers before_{};  // the round, or as the last run left them
    std::vector<Place> places_;
    bool does_more_ = false;  // than to wait

    uint32_t pause_ = 0, next_pause_ = 0;  // runs without a look, as the last ones found nothing
};

}  // namespace ivra
