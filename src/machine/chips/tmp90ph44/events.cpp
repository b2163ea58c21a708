// Timers, watchdog and transmitter. They are not updated after every instruction. Instead, catch_up() updates
// them when their next event is due, before the program writes to a register, and at the end of a run.
#include <algorithm>

#include "base/bytes.h"
#include "base/fatal.h"
#include "machine/chips/tmp90ph44/registers.h"
#include "machine/chips/tmp90ph44/tmp90ph44.h"

namespace ivra {

using namespace tmp90ph44;

// Elapsed time is applied with the register values as they stand, so write() calls this before
// changing a register. With no time elapsed it returns early and leaves next_event_ alone, which
// is why write() computes that again itself.
void Tmp90ph44::catch_up() {
    const uint64_t states = states_ - caught_up_;
    if (states == 0) return;
    if (reg(TimerRun) & prescaler_runs) {
        for (unsigned timer = 0; timer < timers_.size(); ++timer)
            if (timer_runs(timer)) count_timer(timer, states);
        // count_timer() needs the prescaler's value from the start of the span, so this comes
        // after the loop.
        prescaler_ += states;
    }
    if (const uint32_t period = watchdog_period()) {
        watchdog_ += static_cast<uint32_t>(states);
        if (watchdog_ >= period) {
            watchdog_ -= period;
            requests_ |= 1u << watchdog_interrupt.request;
        }
    }
    caught_up_ = states_;
    if (send_time_ >= 0) {
        send_time_ -= static_cast<int32_t>(states);
        if (send_time_ < 0) finish_sending();
    }
    next_event_ = next_event();
}

uint64_t Tmp90ph44::next_event() const {
    uint64_t next = ~uint64_t{0};
    const auto consider = [&](uint64_t states) { next = std::min(next, caught_up_ + states); };
    if (const uint32_t period = watchdog_period()) consider(period - std::min(watchdog_, period));
    // The byte is finished when send_time_ falls below 0, one state after it reaches 0.
    if (send_time_ >= 0) consider(static_cast<uint64_t>(send_time_) + 1);
    // Only timers 1 and 3 request interrupts, so 0 and 2 may lag behind. The run bits are tested
    // first because tick() is fatal for clock 0, the value after a reset. With a tick of 64, the
    // prescaler at 100 and 3 ticks to go, the match is 3 * 64 - 36 = 156 states away.
    for (const unsigned timer : {1, 3})
        if (reg(TimerRun) & prescaler_runs && timer_runs(timer))
            consider(uint64_t{tick(timer)} * ticks_to_match(timer) - prescaler_ % tick(timer));
    return next;
}

// --- Timers

bool Tmp90ph44::timer_runs(unsigned timer) const {
    return reg(TimerRun) >> timer & 1;
}

uint32_t Tmp90ph44::tick(unsigned timer) const {
    const uint8_t clocks = reg(static_cast<uint16_t>(TimerClocks + timer / 2));
    if (clocks > 15) fatal("TMP90PH44: timer mode %02X, which is not known", clocks);
    switch (bits<uint8_t>(clocks, timer % 2 * 2, 2)) {
        case 1: return 4;
        case 2: return 64;
        case 3: return 1024;
        default: fatal("TMP90PH44: timer clock %02X, which is not known", clocks);
    }
}

uint32_t Tmp90ph44::ticks_to_match(unsigned timer) const {
    // A timer that already equals its match value needs a full 256 ticks. At 250 with a match
    // value of 5 it needs 11, wrapping through 0.
    return ((reg(static_cast<uint16_t>(TimerMatch + timer)) - timers_[timer] - 1u) & 0xFF) + 1;
}

void Tmp90ph44::count_timer(unsigned timer, uint64_t states) {
    const uint64_t ticks = (prescaler_ + states) / tick(timer) - prescaler_ / tick(timer);
    const uint32_t to_match = ticks_to_match(timer);
    if (ticks < to_match) {
        timers_[timer] += static_cast<uint8_t>(ticks);
        return;
    }
    const uint8_t match = reg(static_cast<uint16_t>(TimerMatch + timer));
    // Reaching the match value restarts the timer at 0, and one span may hold several matches.
    // From 90 with a match value of 100, 250 ticks leave (250 - 10) % 100 = 40. A match value of 0
    // stands for 256.
    timers_[timer] = static_cast<uint8_t>((ticks - to_match) % (match == 0 ? 256 : match));
    if (timer == 1) requests_ |= 1u << timer_1_interrupt.request;
    if (timer == 3) requests_ |= 1u << timer_3_interrupt.request;
}

uint32_t Tmp90ph44::watchdog_period() const {  // 0 while the watchdog is off
    const uint8_t mode = reg(WatchdogMode);
    return mode & 0x80 ? 1u << (13 + 2 * bits<uint8_t>(mode, 5, 2)) : 0;
}

// --- The serial port

void Tmp90ph44::finish_sending() {
    const unsigned mode = reg(SerialMode) << 4 | (reg(SerialControl) & 15);
    if (mode != 0x029) fatal("TMP90PH44: serial mode %02X, which is not known", mode);
    // An instruction can overshoot the end, leaving less than -1 here, which visit_state() doesn't
    // allow.
    send_time_ = -1;
    board_.serial_out(sending_);
    requests_ |= 1u << transmit_interrupt.request;
}

}  // namespace ivra
