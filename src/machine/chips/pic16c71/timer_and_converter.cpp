/*
 * Advances time for the core, TMR0 and the converter together. pass() adds any number of cycles at
 * once, and next_event() tells callers how far they can go before TMR0 overflows or a conversion
 * ends.
 */
#include <algorithm>

#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra {

using namespace pic16c71;

uint64_t Pic16c71::next_event() const {
    constexpr uint64_t never = ~uint64_t{0};
    uint64_t next = conversion_end_ != 0 ? conversion_end_ : never;
    if (regs.timer_counts()) {
        const unsigned left = (0x100u - regs.tmr0) << regs.prescaler_shift();
        // With TMR0 at 0xFE, a shift of 2 and a prescaler of 3, the overflow is 2 * 4 - 3 = 5
        // cycles away, plus any held cycles.
        next = std::min(next, cycles_ + regs.tmr0_held + left - regs.prescaler);
    }
    return next;
}

void Pic16c71::pass(uint64_t cycles) {
    cycles_ += cycles;
    if (regs.timer_counts()) {
        const uint64_t held = std::min<uint64_t>(cycles, regs.tmr0_held);
        regs.tmr0_held -= static_cast<uint8_t>(held);
        // With a shift of 2, 10 cycles on top of a prescaler of 3 make 13: TMR0 counts 3 times and
        // the prescaler keeps 1.
        const uint64_t counted = cycles - held + regs.prescaler;
        const uint64_t count = regs.tmr0 + (counted >> regs.prescaler_shift());
        regs.prescaler = static_cast<uint8_t>(counted);
        regs.cut_prescaler();
        regs.tmr0 = static_cast<uint8_t>(count);
        if (count > 0xFF) regs.intcon |= timer_flag;
    }
    if (conversion_end_ != 0 && cycles_ >= conversion_end_) {
        regs.adres = regs.sample;
        regs.adcon0 |= converter_done;
        stop_conversion();
    }
}

void Pic16c71::start_or_stop_conversion(uint8_t adcon0_before) {
    constexpr uint8_t cycles[4] = {6, 21, 78, 12};  // indexed by the two ADCS bits of ADCON0
    if (!(regs.adcon0 & converter_go)) {
        stop_conversion();
    } else if (!(adcon0_before & converter_go) && regs.adcon0 & converter_on) {
        regs.sample = analog_inputs[bits(regs.adcon0, 3, 2)];
        conversion_end_ = cycles_ + cycles[bits(regs.adcon0, 6, 2)];
    }
}

void Pic16c71::stop_conversion() {
    conversion_end_ = 0;
    regs.adcon0 &= ~converter_go;
}

}  // namespace ivra
