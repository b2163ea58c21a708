// One round of a loop as it was run, and what that tells about the rounds after it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "machine/chips/sh4/instruction.h"
#include "machine/chips/sh4/registers.h"

namespace ivra {

class Sh4IdleRound {
public:
    struct Access {
        uint32_t address;
        uint32_t size;
        uint64_t value;
        const uint8_t* memory;  // null for a device
        bool stores = false;
        uint32_t timer_period = 0;  // cycles a count, for a load of a running timer's
        uint64_t time = 0;          // of that load
        bool finds_old = false;     // a load of what the round has not stored before
        uint64_t later_value = 0;
    };

    // --- Recording
    void begin(const Sh4Registers& regs);
    bool full() const { return step_count_ + 1 >= steps_.size(); }
    const Sh4Op& add_instruction(uint16_t word, uint32_t pc);
    void add_access(const Access& access) { accesses_.push_back(access); }
    void end_step(uint32_t pc);
    std::optional<uint32_t> timer_pc() const { return timer_pc_; }  // of the first step that reads one
    template <class Function>
    void for_each_pc(Function function) const {
        for (size_t i = 0; i < step_count_; ++i) function(steps_[i].pc);
    }

    // How many of the next rounds, at most `most`, go the same way and change nothing but what the last of
    // them writes anew. Registers are those at the round's end; instructions run on the core to find out.
    int32_t count_alike(Sh4Core& core, int32_t length, int32_t most);

    // Memory while that is found out: a later round comes to the same accesses.
    uint64_t load_later(uint32_t address);
    void store_later(uint32_t address, uint64_t value);

private:
    struct Step {  // an instruction, also one in a delay slot
        uint32_t pc;
        Sh4Op op;
        Sh4Effects effects;
        Sh4Registers before;
    };
    std::span<Step> steps() { return std::span(steps_).first(step_count_); }
    void begin_later(Sh4Core& core, uint64_t cycles);
    bool memory_is_settled();
    bool registers_are_settled(Sh4Core& core);
    bool goes_alike(Sh4Core& core, uint64_t cycles_later);

    Sh4Registers start_{}, end_{};
    std::array<Step, 129> steps_;  // the last may be a delay slot
    size_t step_count_ = 0;
    std::vector<Access> accesses_;
    std::optional<uint32_t> timer_pc_;
    uint64_t kept_ = 0;  // registers that a round reads before it writes to them

    // --- The later round
    uint64_t cycles_later_ = 0;
    size_t next_access_ = 0;
    unsigned moved_loads_ = 0;  // that gave another value
    bool astray_ = false;       // nothing can be said about the rounds between
};

}  // namespace ivra
