// The registers of an ARM7 in all its modes. Copies can be compared to see whether anything has changed.
#pragma once

#include <array>
#include <cstdint>
#include <utility>

namespace ivra {

namespace arm7 {
// Bits of the CPSR. This ARM7 cannot run Thumb code, so the bit `thumb` is never set.
inline constexpr uint32_t flag_n = 1u << 31, flag_z = 1u << 30, flag_c = 1u << 29, flag_v = 1u << 28;
inline constexpr uint32_t all_flags = flag_n | flag_z | flag_c | flag_v;
inline constexpr uint32_t irq_off = 1u << 7, fiq_off = 1u << 6, thumb = 1u << 5, mode_bits = 0x1F;

inline constexpr uint32_t user = 0x10, fiq = 0x11, irq = 0x12, supervisor = 0x13;
inline constexpr uint32_t abort = 0x17, undefined = 0x1B, system = 0x1F;

// Where Arm7Registers keeps a mode's own registers.
struct Bank {
    uint8_t r8;   // index of R8 in Arm7Registers::banked, followed by R9 to R12
    uint8_t r13;  // index of R13 in Arm7Registers::banked, followed by R14
    uint8_t spsr;
    bool exists = true;
};
inline constexpr uint8_t no_spsr = 0xFF;

constexpr Bank bank(uint32_t mode) {
    switch (mode) {
        case user:
        case system: return {0, 5, no_spsr};
        case fiq: return {7, 12, 0};
        case irq: return {0, 14, 1};
        case supervisor: return {0, 16, 2};
        case abort: return {0, 18, 3};
        case undefined: return {0, 20, 4};
        default: return {0, 5, no_spsr, false};
    }
}
}  // namespace arm7

struct Arm7Registers {
    std::array<uint32_t, 16> r;  // R15 is the next instruction's address + 4
    uint32_t cpsr;
    // R8 to R14 of the other modes. The current mode's elements are 0, because its registers are in `r`.
    std::array<uint32_t, 22> banked;
    std::array<uint32_t, 5> spsrs;  // for FIQ, IRQ, supervisor, abort and undefined mode
    // The interrupt lines: bit 7 is 1 while the IRQ line is active, and bit 6 while the FIQ line is active.
    // The same bits of the CPSR turn these interrupts off, hence the names `irq_off` and `fiq_off`.
    uint32_t lines;

    uint32_t pc() const { return r[15] - 4; }
    void jump(uint32_t address) { r[15] = (address & ~3u) + 4; }

    uint32_t mode() const { return cpsr & arm7::mode_bits; }
    void set_cpsr(uint32_t value) {
        const bool changes_mode = (cpsr ^ value) & arm7::mode_bits;
        if (changes_mode) exchange_bank();
        cpsr = value;
        if (changes_mode) exchange_bank();
    }
    // The SPSR of the current mode, null if it has none.
    uint32_t* spsr() {
        const uint8_t number = arm7::bank(mode()).spsr;
        return number == arm7::no_spsr ? nullptr : &spsrs[number];
    }
    // A register of user mode, whatever the current mode is.
    uint32_t& of_user(unsigned number) {
        const unsigned place = place_of(number, arm7::user);
        return number < 8 || number == 15 || place == place_of(number, mode()) ? r[number] : banked[place];
    }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 152 bytes
        uint32_t next = pc();
        bool irq_line = lines & arm7::irq_off, fiq_line = lines & arm7::fiq_off;
        exchange_bank();
        for (unsigned number = 0; number < 8; ++number) v(r[number]);
        v(next, cpsr, banked, spsrs, irq_line, fiq_line);
        v.gap(2);
        cpsr &= ~arm7::thumb;
        exchange_bank();
        jump(next);
        lines = (irq_line ? arm7::irq_off : 0) | (fiq_line ? arm7::fiq_off : 0);
    }
    bool operator==(const Arm7Registers&) const = default;

private:
    static unsigned place_of(unsigned number, uint32_t mode) {
        const arm7::Bank bank = arm7::bank(mode);
        return number < 13 ? bank.r8 + number - 8 : bank.r13 + number - 13;
    }
    // Swaps R8 to R14 with the current mode's elements of `banked`.
    void exchange_bank() {
        for (unsigned number = 8; number < 15; ++number)
            std::swap(r[number], banked[place_of(number, mode())]);
    }
};

}  // namespace ivra
