// The base class of the 68000's and the 68020's cores, with the functions that run them.
//
// The board sets the interrupt level and calls run() or run_until(). During a bus access, the board can end
// the run early. The core can skip the rounds of an idle loop. For this, the board sets `idle_address` to the
// loop's first instruction. When the program gets there, the core calls the bus's idle() to ask whether the
// program is waiting.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

#include "machine/chips/idle_loop.h"

namespace ivra::m68k {

template <class Core>
class Processor {
public:
    static constexpr uint32_t no_address = 0xFFFFFFFF;

    void set_level(uint8_t level);  // 1 to 7 requests an interrupt of this level, 0 requests none

    void run_until(uint64_t time);  // the last instruction may end after `time`
    uint64_t run(uint64_t count);   // like run_until(), but for `count` cycles; returns how many passed
    void end_run_at(uint64_t time) { run_end_ = std::min(run_end_, time); }
    void end_run() { end_run_at(cycles); }

    uint64_t cycles = 0;  // the current time; the board may change it
    uint32_t idle_address = no_address;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(core().regs, cycles);
    }

protected:
    bool interrupt_due() const {
        const auto& regs = static_cast<const Core*>(this)->regs;
        return regs.nmi_pending || regs.level > (regs.sr >> 8 & 7);
    }
    unsigned accept_interrupt();  // returns the interrupt's level

    uint64_t run_end_ = 0;

private:
    Core& core() { return static_cast<Core&>(*this); }
    void visit_idle_loop();

    IdleLoop idle_loop_;
};

template <class Core>
void Processor<Core>::set_level(uint8_t level) {
    auto& regs = core().regs;
    if (level == 7 && regs.level != 7) regs.nmi_pending = true;
    regs.level = level;
}

// Inlining the calls makes this loop 10% faster.
template <class Core>
[[gnu::flatten]] void Processor<Core>::run_until(uint64_t time) {
    run_end_ = time;
    idle_loop_.forget();
    while (cycles < run_end_) {
        if (core().regs.instruction_address() == idle_address) [[unlikely]]
            visit_idle_loop();
        core().step();
    }
}

template <class Core>
uint64_t Processor<Core>::run(uint64_t count) {
    const uint64_t start = cycles;
    run_until(start + count);
    return cycles - start;
}

template <class Core>
void Processor<Core>::visit_idle_loop() {
    constexpr uint16_t sr_trace = 0x8000;
    const auto& regs = core().regs;
    if (!interrupt_due() && !regs.stopped && !(regs.sr & sr_trace) && core().idle())
        cycles = idle_loop_.visit(cycles, run_end_);
    else
        idle_loop_.forget();
}

template <class Core>
unsigned Processor<Core>::accept_interrupt() {
    auto& regs = core().regs;
    regs.stopped = false;
    idle_loop_.forget();
    return std::exchange(regs.nmi_pending, false) ? 7 : regs.level;
}

}  // namespace ivra::m68k
