// Skips the idle loops of a TMS320C82's processors.
//
// An idle loop writes nothing, and the processor has the same registers after each round. So the loop only
// ends when it reads a different value, or when the processor is interrupted.
//
// To skip the loop, a single round is recorded: the registers at each instruction, and everything that the
// round reads, including the program. The processor then doesn't run until a recorded value changes. Only its
// position in the round is updated.
//
// The memory is compared when the processor's turn begins. That is enough, because nothing else runs during
// the turn. Call wake() before changing the processor's registers from outside.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "machine/chips/c82/c82.h"

namespace ivra {

// A round of an idle loop: what it reads, and when its instructions begin.
class C82Round {
public:
    static constexpr unsigned longest = 64;  // instructions

    explicit C82Round(C82& chip) : chip_(chip) {}

    // --- While the round is recorded
    void begin(uint64_t time);
    void begin_instruction(uint64_t time);
    unsigned length() const { return length_; }
    void end(uint64_t time);

    // Called for everything that the current instruction reads.
    void read(uint32_t address, unsigned bytes, uint64_t value);
    void read_code(uint32_t address, unsigned bytes);  // called for the words of the instruction itself
    void read_timer() { timer_reads_ |= uint64_t{1} << (length_ - 1); }
    void spoil() { is_spoiled_ = true; }  // called if the processor does more than wait
    bool is_spoiled() const { return is_spoiled_; }

    // --- While the round is skipped
    bool reads_the_same();
    void go_on(uint64_t until);  // moves on to the first instruction that begins at `until` or later
    unsigned place() const { return place_; }  // index of the next instruction
    uint64_t time() const { return began_ + starts_[place_]; }
    bool reads_timer() const { return timer_reads_ != 0; }
    uint64_t last_timer_read() const;
    bool asks_board() const { return !answers_.empty(); }

private:
    struct Code {  // consecutive bytes of the program
        const uint8_t* at;
        uint32_t bytes, copy;  // the copy of these bytes begins at copies_[copy]
    };
    struct Memory {  // eight bytes, some of which were read
        const uint8_t* at;
        uint64_t mask, value;
    };
    struct Answer {  // a value that the board returned
        uint32_t address;
        uint8_t bytes, place;
        uint64_t value;
    };

    C82& chip_;
    // When each instruction begins, in cycles after `began_`. starts_[length_] is the duration of the whole
    // round.
    std::array<uint32_t, longest + 1> starts_{};
    uint64_t began_ = 0;
    unsigned length_ = 0, place_ = 0;
    bool is_spoiled_ = false;
    std::vector<Code> code_;
    std::vector<uint8_t> copies_;
    std::vector<Memory> memory_;
    std::vector<Answer> answers_;
    uint64_t board_changes_ = 0;  // C82::board_changes() when answers_ were last confirmed
    uint64_t timer_reads_ = 0;    // a bit for each instruction, set if it reads the timer
};

// What this class needs from a Processor:
//     Registers keep() const;        // all that has to be the same after a round
//     void take(const Registers&);   // restores them
//     bool may_wait() const;         // false during a one-off event, such as an interrupt
//     uint64_t next_change() const;  // when a timer will next affect the idle loop, or C82::never
//     void read_code();              // calls C82Round::read_code() for the next instruction
//     void step();
//     regs.pc, time_
template <class Processor, class Registers>
class C82IdleSkip {
public:
    C82IdleSkip(Processor& processor, C82& chip) : processor_(processor), round_(chip) {}

    void switch_on(bool on) {
        wake();
        state_ = State::Runs;
        is_on_ = on;
    }

    // Call this when the processor's turn begins. Returns true if the processor is idle until `time`, when
    // the turn ends.
    bool wait_until(uint64_t time) {
        if (!waits() || !chip_runs_) return false;
        if (waits_until() >= time) {
            waited_until_ = time;
            return true;
        }
        wake();
        return false;
    }
    // Returns true if the processor should look for an idle loop in this turn, with look_until(). Call this
    // once per turn, after wait_until() has returned false.
    bool looks_now() {
        if (!chip_runs_) {  // this processor runs alone, outside C82::run_until()
            state_ = State::Runs;
            return false;
        }
        if (pause_ == 0) return is_on_;
        --pause_;
        return false;
    }
    // Runs the processor and looks for an idle loop. Returns true if the processor is idle for the rest of
    // the turn.
    bool look_until(uint64_t time) {
        look_now(time);
        return wait_until(time);
    }

    bool waits() const { return state_ == State::Waits; }
    // When the processor has to run again, unless wake() is called earlier. 0 if it has to run now.
    uint64_t waits_until() { return waits() && round_.reads_the_same() ? processor_.next_change() : 0; }

    // Call this before changing the processor's registers. The processor runs again in its next turn.
    void wake() {
        round_.spoil();
        if (!waits()) return;
        if (chip_runs_) catch_up();
        state_ = State::Runs;
        constexpr uint64_t worthwhile = 256;  // cycles
        if (processor_.time_ - began_waiting_ >= worthwhile)
            pause_ = next_pause_ = 0;
        else
            look_again_later();
    }

    // Called after each run of the chip. Until the next run, the registers are up to date and may be changed.
    void end_run() {
        if (waits()) catch_up();
        if (records()) registers_[round_.length()] = processor_.keep();
        chip_runs_ = false;
    }
    void begin_run() {
        chip_runs_ = true;
        if (!waits() && !records()) return;
        if (processor_.keep() == registers_[waits() ? round_.place() : round_.length()]) return;
        state_ = State::Runs;
    }

    // Reports the skipped reads to the board. This has to happen before the board changes, since the loop
    // would have read the old values.
    void report_skipped_reads() {
        if (waits() && round_.asks_board()) round_.go_on(waited_until_);
    }

    // --- For the processor's instructions
    // While this is true, the instructions must report each read to round().
    bool records() const { return state_ == State::Records && chip_runs_; }
    C82Round& round() { return round_; }
    const C82Round& round() const { return round_; }

private:
    // In state Looks, the processor runs until a round has left its registers unchanged. In state Records,
    // the next round is recorded.
    enum class State : uint8_t { Runs, Looks, Records, Waits };

    // A waiting processor's time and registers are not updated during C82::run_until(). This brings them up
    // to date.
    void catch_up() {
        round_.go_on(waited_until_);
        processor_.time_ = round_.time();
        processor_.take(registers_[round_.place()]);
    }

    // Runs the processor step by step, and looks for an idle loop. A search that isn't finished by `time`
    // continues in the processor's next turn.
    void look_now(uint64_t time) {
        if (state_ == State::Runs) {
            state_ = State::Looks;
            began_again_ = false;
            begin_look();
        }
        while (state_ == State::Looks && processor_.time_ < time) look();
        while (state_ == State::Records && processor_.time_ < time) record();
    }

    void begin_look() {
        steps_ = 0;
        registers_[0] = processor_.keep();
        first_pc_ = processor_.regs.pc;
        round_.begin(processor_.time_);
    }
    void look() {
        if (!step()) return;
        const bool is_back = processor_.regs.pc == first_pc_, is_full = ++steps_ == C82Round::longest;
        if (is_back && processor_.keep() == registers_[0]) {
            state_ = State::Records;
            round_.begin(processor_.time_);
        } else if (is_full && began_again_) {
            stop_looking();
        } else if (is_full || (is_back && !began_again_)) {
            // The first search may have begun before the program reached the loop, or before the loop's first
            // round had set all registers. So the search begins again, but only once.
            began_again_ = true;
            begin_look();
        }
    }
    void record() {
        registers_[round_.length()] = processor_.keep();
        round_.begin_instruction(processor_.time_);
        processor_.read_code();
        if (!step()) return;
        if (processor_.regs.pc == first_pc_ && processor_.keep() == registers_[0]) {
            round_.end(processor_.time_);
            began_waiting_ = waited_until_ = processor_.time_;
            state_ = State::Waits;
        } else if (round_.length() == C82Round::longest) {
            stop_looking();
        }
    }
    bool step() {
        if (!round_.is_spoiled() && processor_.may_wait()) {
            processor_.step();
            if (!round_.is_spoiled() && processor_.may_wait()) return true;
        }
        stop_looking();
        return false;
    }

    void stop_looking() {
        state_ = State::Runs;
        look_again_later();
    }
    // Sets how many turns pass before the next search: at first 0, then 1, 2, 4 and so on.
    void look_again_later() {
        constexpr uint32_t longest_pause = 1024;
        pause_ = next_pause_;
        next_pause_ = std::clamp(2 * next_pause_, 1u, longest_pause);
    }

    Processor& processor_;
    C82Round round_;
    State state_ = State::Runs;
    bool is_on_ = true;
    bool chip_runs_ = false;  // true during C82::run_until()
    // The registers at each instruction of the round.
    std::vector<Registers> registers_ = std::vector<Registers>(C82Round::longest + 1);

    uint32_t first_pc_ = 0;
    unsigned steps_ = 0;
    bool began_again_ = false;
    uint64_t began_waiting_ = 0, waited_until_ = 0;
    // `pause_` is the number of turns until the next search for an idle loop. After a failed search, `pause_`
    // is set to `next_pause_`.
    uint32_t pause_ = 0, next_pause_ = 0;
};

}  // namespace ivra
