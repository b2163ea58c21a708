// The registers of a PIC16C71.
#pragma once

#include <array>
#include <cstdint>

#include "base/bytes.h"

namespace ivra {

namespace pic16c71 {
// Bits of STATUS
inline constexpr uint8_t flag_c = 0x01, flag_dc = 0x02, flag_z = 0x04;
inline constexpr uint8_t status_pd = 0x08, status_to = 0x10, status_bank = 0x20;
// Bits of INTCON
inline constexpr uint8_t timer_flag = 0x04, converter_enable = 0x40, interrupts = 0x80;
// Bits of OPTION
inline constexpr uint8_t prescaler_for_watchdog = 0x08, timer_has_own_clock = 0x20;
// Bits of ADCON0
inline constexpr uint8_t converter_on = 0x01, converter_done = 0x02, converter_go = 0x04;
}  // namespace pic16c71

struct Pic16c71Registers {
    std::array<uint16_t, 8> stack{};
    uint16_t pc = 0;
    uint8_t stack_pointer = 0;
    uint8_t w = 0;
    uint8_t status = pic16c71::status_to | pic16c71::status_pd;
    uint8_t fsr = 0;
    uint8_t pclath = 0;
    uint8_t intcon = 0;
    uint8_t option = 0xFF;
    uint8_t tmr0 = 0;
    uint8_t prescaler = 0;           // cycles since TMR0 last counted
    uint8_t tmr0_held = 0;           // cycles until TMR0 counts again after a write to it
    uint8_t port_a = 0, port_b = 0;  // the output latches
    uint8_t tris_a = 0x1F, tris_b = 0xFF;
    uint8_t pcon = 0;
    uint8_t adcon0 = 0, adcon1 = 0;
    uint8_t adres = 0;
    uint8_t sample = 0;         // the input value that is being converted
    uint8_t port_b_inputs = 0;  // the levels that the board puts on the pins
    bool asleep = false;
    std::array<uint8_t, 36> general{};

    void set_flag(uint8_t flag, bool on) {
        status = static_cast<uint8_t>(on ? status | flag : status & ~flag);
    }

    bool timer_counts() const { return !asleep && !(option & pic16c71::timer_has_own_clock); }
    // TMR0 counts once every 2^n cycles. Returns n.
    unsigned prescaler_shift() const {
        return option & pic16c71::prescaler_for_watchdog ? 0 : bits(option, 0, 3) + 1u;
    }
    // A prescaler that divides by 2^n has only n bits.
    void cut_prescaler() { prescaler &= (1u << prescaler_shift()) - 1; }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 75 bytes
        v(stack, pc, stack_pointer, w, status, fsr, pclath, intcon, option, tmr0, prescaler, tmr0_held);
        v(port_a, port_b, tris_a, tris_b, pcon, adcon0, adcon1, adres, sample, port_b_inputs, asleep);
        v(general);
        stack_pointer &= 7;
        adcon1 &= 3;
        cut_prescaler();
    }
    bool operator==(const Pic16c71Registers&) const = default;
};

}  // namespace ivra
