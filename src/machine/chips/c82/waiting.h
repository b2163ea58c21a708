// Leaves out the rounds of loops in which a processor of a TMS320C82 only waits.
//
// A processor that comes back to an instruction with all registers as they were, and only read on the way,
// goes the same round until something changes. So its registers at each instruction of the round are kept,
// and all that it read there, its program included. As long as that still reads the same, only its place in
// the round moves on.
//
// Others run between its turns, never within one: what it read is compared when a turn begins, and nobody
// needs to tell of a store. Who changes its registers from outside wakes it first.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "machine/chips/c82/c82.h"

namespace ivra {

// A round: what it reads, and when its instructions begin.
class C82Round {
public:
    static constexpr unsigned longest = 64;  // instructions

    explicit C82Round(C82& chip) : chip_(chip) {}

    // --- The first time round
    void begin(uint64_t time);
    void begin_instruction(uint64_t time);
    unsigned length() const { return length_; }
    void end(uint64_t time);

    // What the instruction does that began last.
    void read(uint32_t address, unsigned bytes, uint64_t value);
    void read_code(uint32_t address, unsigned bytes);
    void read_timer() { timer_reads_ |= uint64_t{1} << (length_ - 1); }
    void spoil() { is_spoiled_ = true; }  // more than to wait
    bool is_spoiled() const { return is_spoiled_; }

    // --- From then on
    bool reads_the_same();
    void go_on(uint64_t until);                // to the first instruction that doesn't begin earlier
    unsigned place() const { return place_; }  // of the next instruction
    uint64_t time() const { return began_ + starts_[place_]; }
    bool reads_timer() const { return timer_reads_ != 0; }
    uint64_t last_timer_read() const;

private:
    struct Memory {  // eight bytes, some of which were read
        const uint8_t* at;
        uint64_t mask, value;
    };
    struct Answer {  // of the board
        uint32_t address;
        uint8_t bytes, place;
        uint64_t value;
    };

    C82& chip_;
    std::array<uint32_t, longest + 1> starts_{};  // of instructions and of the next round, from began_ on
    uint64_t began_ = 0;
    unsigned length_ = 0, place_ = 0;
    bool is_spoiled_ = false;
    std::vector<Memory> memory_;
    std::vector<Answer> answers_;
    uint64_t board_changes_ = 0;  // when the answers were the same last
    uint64_t timer_reads_ = 0;    // a bit for each instruction
};

// What a Processor has for this class:
//     Registers keep() const;          // all that a round has to leave as it was
//     void take(const Registers&);     // brings it back
//     bool may_wait() const;           // nothing is under way that comes only once
//     uint64_t next_change() const;    // that comes by itself while it waits
//     void read_code();                // tells the round of the next instruction
//     void step();
//     regs.pc, time_
template <class Processor, class Registers>
class C82Waiting {
public:
    C82Waiting(Processor& processor, C82& chip) : processor_(processor), round_(chip) {}

    void switch_on(bool on) {
        wake();
        is_on_ = on;
    }

    // A turn of the processor, which may end early when it doesn't wait.
    void run_until(uint64_t time) {
        if (processor_.time_ >= time) return;
        if (waits_) {
            if (waits_until() >= time) return go_on(time);
            wake();
        }
        if (pause_ != 0)
            --pause_;
        else if (is_on_)
            look_until(time);
    }

    // A time up to which it waits for certain, or 0.
    uint64_t waits_until() { return waits_ && round_.reads_the_same() ? processor_.next_change() : 0; }
    bool waits() const { return waits_; }

    // Before others change its registers. It runs on in its next turn.
    void wake() {
        round_.spoil();
        if (!waits_) return;
        waits_ = false;
        if (runs_) processor_.take(registers_[round_.place()]);
        constexpr uint64_t worthwhile = 128;  // cycles
        if (processor_.time_ - began_waiting_ >= worthwhile)
            pause_ = next_pause_ = 0;
        else
            look_again_later();
    }

    // Between two runs of the chip, everybody may read and change its registers.
    void end_run() {
        runs_ = false;
        if (waits_) processor_.take(registers_[round_.place()]);
        if (looks_) registers_[round_.length()] = processor_.keep();
    }
    void begin_run() {
        runs_ = true;
        if (!waits_ && !looks_) return;
        if (processor_.keep() == registers_[waits_ ? round_.place() : round_.length()]) return;
        waits_ = false;
        round_.spoil();
    }

    // --- For its instructions
    bool looks() const { return looks_; }  // so what they read counts
    C82Round& round() { return round_; }
    const C82Round& round() const { return round_; }

private:
    void go_on(uint64_t time) {
        round_.go_on(time);
        processor_.time_ = round_.time();
    }

    // Goes step by step until the processor has come round. That may take several turns.
    void look_until(uint64_t time) {
        if (!looks_) {
            if (!processor_.may_wait()) return look_again_later();
            looks_ = true;
            began_anew_ = false;
            begin_round();
        }
        while (processor_.time_ < time) {
            registers_[round_.length()] = processor_.keep();
            round_.begin_instruction(processor_.time_);
            processor_.read_code();
            processor_.step();
            if (round_.is_spoiled() || !processor_.may_wait()) return end_look();

            const bool is_back = processor_.regs.pc == first_pc_;
            if (is_back && processor_.keep() == registers_[0]) {
                round_.end(processor_.time_);
                looks_ = false;
                waits_ = true;
                began_waiting_ = processor_.time_;
                return run_until(time);
            }
            // The first time round, registers may still have been those of the program before the loop.
            const bool is_full = round_.length() == C82Round::longest;
            if (is_full && began_anew_) return end_look();
            if (is_full || (is_back && !began_anew_)) {
                began_anew_ = true;
                begin_round();
            }
        }
    }
    void begin_round() {
        first_pc_ = processor_.regs.pc;
        round_.begin(processor_.time_);
    }
    void end_look() {
        looks_ = false;
        look_again_later();
    }
    // After 0, 1, 2, 4 turns and so on.
    void look_again_later() {
        constexpr uint32_t longest_pause = 1024;
        pause_ = next_pause_;
        next_pause_ = std::clamp(2 * next_pause_, 1u, longest_pause);
    }

    Processor& processor_;
    C82Round round_;
    std::vector<Registers> registers_ = std::vector<Registers>(C82Round::longest + 1);  // by place
    uint32_t first_pc_ = 0;
    bool is_on_ = true;
    bool runs_ = false;  // the chip, which may leave registers as they were while their processor waits
    bool looks_ = false, began_anew_ = false, waits_ = false;
    uint64_t began_waiting_ = 0;
    uint32_t pause_ = 0, next_pause_ = 0;
};

}  // namespace ivra
