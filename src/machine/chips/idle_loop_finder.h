// Finds loops in which a program only waits, and skips their rounds. Works for any program.
//
// If a processor comes back to an instruction with all registers and memory unchanged, it repeats the same
// round until something outside changes. The chip that contains the processor must call these functions:
//
//   - skip() before every instruction. The chip then advances its clock by the time that skip() returns.
//   - before_write() before the program changes a byte of memory, with the byte's old value.
//   - disturb() for anything that breaks the repetition: accesses with effects elsewhere, events that
//     the program can notice, interrupts, and changes of memory or inputs from outside.
//
// Skipping leaves no trace: at every instruction that runs, time, registers and memory are the same as
// without skipping.
#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstdint>

namespace ivra {

template <class Registers>
class IdleLoopFinder {
public:
    void disturb() {
        period_ = 0;
        window_ = steps_left_ = 0;
    }

    void before_write(uint16_t address, uint8_t value) {
        if (period_ == 0) note_write(address, value);
    }

    // Call this before each instruction. Returns how far to advance the clock, or 0 if no rounds can be
    // skipped. On a Z80, also adds the number of skipped instructions to the register R.
    //   - end() returns the time of the next event. All skipped rounds finish before this time.
    //   - read(address) returns a byte of memory.
    template <class End, class Read>
    uint64_t skip(Registers& regs, uint64_t now, End end, Read read) {
        if (period_ == 0 && !closes_round(regs, now, read)) return 0;
        const uint64_t stop = end();
        if (stop <= now + period_) return 0;
        const uint64_t rounds = (stop - 1 - now) / period_;
        if constexpr (counts_instructions) regs.r = counted_on(regs.r, rounds * instructions_);
        return rounds * period_;
    }

private:
    static constexpr uint32_t first_window = 4, longest_window = 1024;  // instructions
    // True for a Z80, which counts instructions in its register R.
    static constexpr bool counts_instructions = requires(Registers regs) {
        { regs.r } -> std::same_as<uint8_t&>;
    };

    static uint8_t counted_on(uint8_t r, uint64_t instructions) {
        return static_cast<uint8_t>((r & 0x80) | ((r + instructions) & 0x7F));
    }

    // True if a round ends here. If no round ends within `window_` instructions, starts a new search at the
    // current instruction, with a longer window.
    template <class Read>
    bool closes_round(const Registers& regs, uint64_t now, Read read) {
        if (steps_left_ == 0) {
            window_ = std::clamp(2 * window_, first_window, longest_window);
            begin(regs, now);
            return false;
        }
        --steps_left_;
        if (regs.pc != begin_.pc || !is_at_begin(regs)) return false;
        if (!std::all_of(writes_.begin(), writes_.begin() + write_count_,
                         [&](const Write& write) { return read(write.address) == write.value; })) {
            begin(regs, now);
            return false;
        }
        period_ = now - begin_time_;
        if constexpr (counts_instructions) instructions_ = (regs.r - begin_.r) & 0x7F;
        return true;
    }

    void begin(const Registers& regs, uint64_t now) {
        begin_ = regs;
        begin_time_ = now;
        steps_left_ = window_;
        write_count_ = 0;
    }

    bool is_at_begin(Registers regs) const {
        if constexpr (counts_instructions) regs.r = (regs.r & 0x80) | (begin_.r & 0x7F);
        return regs == begin_;
    }

    // Remembers the byte that the address held when the round began.
    void note_write(uint16_t address, uint8_t value) {
        const auto end = writes_.begin() + write_count_;
        if (std::any_of(writes_.begin(), end, [&](const Write& write) { return write.address == address; }))
            return;
        if (write_count_ == writes_.size()) return disturb();
        *end = {address, value};
        ++write_count_;
    }

    struct Write {
        uint16_t address;
        uint8_t value;
    };

    uint64_t period_ = 0;  // the length of the repeating round, or 0 if none is known
    uint64_t begin_time_ = 0;
    Registers begin_{};
    std::array<Write, 8> writes_{};
    size_t write_count_ = 0;
    uint32_t window_ = 0, steps_left_ = 0;
    uint8_t instructions_ = 0;  // how much a round adds to the Z80's register R
};

}  // namespace ivra
