// Records one round of a loop, and predicts how many of the next rounds will do the same.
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
        uint32_t timer_period = 0;  // cycles per count, if this reads a running timer
        uint64_t time = 0;          // when the timer was read
        bool finds_old = false;     // true if this loads a value from before the round
        uint64_t later_value = 0;
    };

    // --- Recording
    void begin(const Sh4Registers& regs, uint64_t time);
    bool full() const { return step_count_ + 1 >= steps_.size(); }
    // Records an instruction that is about to run, and returns it in decoded form.
    const Sh4Op& add_instruction(uint16_t code, uint32_t pc, const Sh4Registers& regs);
    void add_access(Access access);
    void end_step(uint32_t pc);

    // --- What was recorded
    const Sh4Registers& start() const { return start_; }
    int32_t length(uint64_t now) const { return static_cast<int32_t>(now - start_time_); }
    std::optional<uint32_t> timer_pc() const { return timer_pc_; }  // PC of the first step that reads a timer
    std::span<const Access> accesses() const { return accesses_; }
    template <class Function>
    void for_each_pc(Function function) const {
        for (size_t i = 0; i < step_count_; ++i) function(steps_[i].pc);
    }

    // True if the next round begins with the same values as the recorded round. Registers that are only used
    // as counters may differ.
    bool closes(const Sh4Registers& now) const;
    // True if all further rounds will be exactly the same, until an interrupt, a device or another processor
    // changes something. Only valid after closes() has returned true.
    bool changes_nothing() const { return !timer_pc_ && counters() == 0; }

    // Call this right after recording a round. Returns how many of the next rounds will do the same, up to
    // `most`. If the result is 100, for example, the caller can skip 99 rounds, and the program must run the
    // last one itself. Tries out rounds on the core, and then restores its registers.
    int32_t count_repeats(Sh4Core& core, int32_t length, int32_t most);
    // Updates the counters in `regs`. Call this when you skip rounds.
    void count_on(Sh4Registers& regs, int32_t rounds) const;

    // While count_repeats() tries out a round, the core calls these functions instead of accessing memory.
    // They compare each access with the recorded round.
    uint64_t load_later(uint32_t address);
    void store_later(uint32_t address, uint64_t value);

private:
    struct Step {  // one instruction; a delay slot is a separate Step
        uint32_t pc;
        Sh4Op op;
        Sh4Effects effects;
    };
    std::span<const Step> steps() const { return std::span(steps_).first(step_count_); }
    uint64_t kept() const { return read_first_ & (counted_ | calculated_); }
    uint64_t counters() const { return read_first_ & counted_ & ~calculated_; }
    void begin_later(Sh4Core& core, int32_t length, int32_t rounds);
    bool repeats(Sh4Core& core, int32_t length, int32_t rounds);

    Sh4Registers start_{}, end_{};
    uint64_t start_time_ = 0;
    std::array<Step, 513> steps_;  // the last element is reserved for a delay slot
    size_t step_count_ = 0;
    // The register values that the steps read, in order. Registers in the other banks are left out.
    std::vector<uint32_t> operands_;
    std::vector<Access> accesses_;
    std::optional<uint32_t> timer_pc_;
    // Sets of registers:
    //   read_first_  the round reads these registers before it writes to them
    //   counted_     the round adds a constant to these registers
    //   calculated_  the round changes these registers in any other way
    uint64_t read_first_ = 0, counted_ = 0, calculated_ = 0;

    // --- Only used by repeats(), for the round that it tries out
    uint64_t cycles_later_ = 0;
    size_t next_access_ = 0;
    unsigned moved_loads_ = 0;  // loads whose value differs from the recorded round
    bool differs_ = false;      // true if this or an earlier round may differ from the recorded round
};

}  // namespace ivra
