/*
 * Runs the core one instruction at a time and lets timers, watchdog and transmitter lag until
 * their next event is due. Rounds of an idle loop are skipped, but only up to that event or the
 * end of the run. Bytes from the board and expired timers set bits in requests_, which
 * acknowledge() turns into handler addresses.
 */
#include "machine/chips/tmp90ph44/tmp90ph44.h"

#include <algorithm>

#include "machine/chips/tmp90ph44/registers.h"

namespace ivra {

using namespace tmp90ph44;

Tmp90ph44::Tmp90ph44(Tmp90ph44Board& board, std::span<const uint8_t> rom)
    : board_(board), rom_(rom_bytes, 0xFF) {
    std::copy_n(rom.begin(), std::min(rom.size(), rom_bytes), rom_.begin());
    reset();
}

void Tmp90ph44::reset() {
    core_.reset();
    registers_ = {};
    reg(WatchdogMode) = 0x80;
    reg(Port3) = 0xFF;
    prescaler_ = 0;
    timers_ = {};
    watchdog_ = requests_ = 0;
    receive_full_ = false;
    receive_errors_ = 0;
    send_time_ = -1;
    // Comes last, since it computes the next event from the values set above.
    set_states(0);
}

void Tmp90ph44::set_states(uint64_t time) {
    states_ = caught_up_ = time;
    next_event_ = next_event();
    idle_loop_finder_.disturb();
}

void Tmp90ph44::run_until(uint64_t time) {
    while (states_ < time) {
        if (skips_idle_rounds) skip_idle_rounds(time);
        states_ += core_.step();
        if (states_ >= next_event_) {
            catch_up();
            idle_loop_finder_.disturb();
        }
    }
    // A saved state doesn't contain the time, so the units must not lag when the run ends.
    catch_up();
}

void Tmp90ph44::skip_idle_rounds(uint64_t end) {
    const uint64_t skipped = idle_loop_finder_.skip(
        core_.regs, states_, [&] { return std::min(end, next_event_); },
        [&](uint16_t address) { return ram_[address - ram_begin]; });
    states_ += skipped;
    skipped_states_ += skipped;
}

void Tmp90ph44::receive(uint8_t byte) {
    if (!(reg(SerialControl) & receiver_on)) return;
    idle_loop_finder_.disturb();
    if (receive_full_) {
        // The unread byte is kept, the new one is lost, and no further interrupt is requested.
        receive_errors_ |= overrun;
        return;
    }
    received_ = byte;
    receive_full_ = true;
    requests_ |= 1u << receive_interrupt.request;
}

uint16_t Tmp90ph44::acknowledge(bool interrupts_enabled) {
    if (!interrupts_enabled || requests_ == 0) return 0;
    for (const Interrupt& interrupt : interrupts) {
        const uint32_t request = 1u << interrupt.request;
        if (!(requests_ & request)) continue;
        // A disabled source stays pending and doesn't block those of lower priority. The
        // watchdog's masks are 0, so the Enable registers can't hold it back.
        if (interrupt.enable_first & ~reg(Enable) || interrupt.enable_second & ~reg(Enable + 1)) continue;
        requests_ &= ~request;
        idle_loop_finder_.disturb();
        return interrupt.handler;
    }
    return 0;
}

}  // namespace ivra
