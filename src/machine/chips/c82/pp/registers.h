// The registers of a parallel processor of the TMS320C82.
//
// Each register has a 7-bit code. The upper four bits choose a bank of registers: a0-a7, a8-a15, x0-x7,
// x8-x15 or d0-d7. The codes from 40 on belong to control registers.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/c82/control_registers.h"

namespace ivra {

namespace c82_pp {

// Codes of registers, and their places in C82PpRegisters::r.
constexpr uint8_t sp = 6, zero = 7, sp_of_lower_unit = 14, command_word = 15, x0 = 16, d0 = 32;
constexpr uint8_t nowhere = 40;        // writes to read-only registers go here
constexpr uint8_t dba = 41, pba = 42;  // addresses of the processor's data and parameters; only used as bases
constexpr unsigned general_count = 40;

constexpr uint8_t sr_code = 41, mf_code = 42;
constexpr uint8_t pc_code = 56, ipa_code = 57;  // writes to pc are calls, and writes to IPA are jumps
constexpr uint8_t ipe_code = 58, iprs_code = 59;
constexpr uint8_t inten_code = 60, intflg_code = 61, comm_code = 62, lctl_code = 63;
constexpr uint8_t lc_code = 96, lr_code = 100, lrse_code = 104, lrs_code = 108, ls_code = 112,
                  le_code = 116;  // for the first loop; the other loops' codes follow

constexpr bool is_jump(unsigned code) {
    return code == pc_code || code == ipa_code;
}

// place_to_read() and place_to_write() turn a register's code into its place, which is an index in
// C82PpRegisters::r. A control register has no index, so its place is the code itself.
constexpr uint8_t place_to_read(uint8_t code) {
    return code == sp_of_lower_unit ? sp : code == nowhere ? zero : code;
}
constexpr uint8_t place_to_write(uint8_t code) {
    // Bit n is 1 if register n can be written. A register that can't be written always contains 0.
    constexpr uint64_t writable = 0xFF'0707'5F5F;
    if (code > nowhere) return code;
    return writable >> code & 1 ? place_to_read(code) : nowhere;
}

// Bits of SR. Its other bits set up the data unit's lanes and flags.
constexpr unsigned status_n = 31, status_c = 30, status_v = 29, status_z = 28;
constexpr uint32_t status_flags = 0xF0000000;

constexpr uint32_t loops_on = 0x888;  // in LCTL

// Flags in the lowest bits of pc. The upper bits are the address of the next instruction to be fetched.
constexpr uint32_t no_loop_ends = 1;  // if this is set, loops that end at pc's address are ignored
constexpr uint32_t interrupts_enabled = 2;
constexpr uint32_t flags_of_pc = no_loop_ends | interrupts_enabled;

constexpr uint32_t address_after(uint32_t pc) {
    return (pc & ~7u) + 8;
}
// The next instruction's address, with the flags of `pc`.
constexpr uint32_t pc_after(uint32_t pc) {
    return (pc & ~4u) + 8;
}

}  // namespace c82_pp

struct C82PpRegisters {
    std::array<uint32_t, 43> r{};
    uint32_t sr = 0;  // status
    uint32_t mf = 0;  // flags of the data unit's lanes, for later operations
    uint32_t pc = 0;
    uint32_t iprs = 0;  // return address of a call
    uint32_t inten = 0, intflg = 0;
    uint32_t comm = 0;
    uint32_t lctl = 0;  // four bits per loop: bit 3 turns the loop on, bits 0 to 2 choose its counter
    std::array<uint32_t, 3> lc{}, lr{}, ls{}, le{};  // the loops' counters, reload values, starts and ends

    bool operator==(const C82PpRegisters&) const = default;

    template <class Visitor>
    void visit_state(Visitor& v) {
        r[c82_pp::nowhere] = 0;
        v(r, sr, mf, pc, iprs, inten, intflg, comm, lctl, lc, lr, ls, le);
        if (!v.keeps()) return;
        for (uint8_t code = 0; code < c82_pp::general_count; ++code) {
            if (c82_pp::place_to_write(code) != code) r[code] = 0;
        }
        r[c82_pp::sp] &= ~3u;
    }
};

using C82PpControl = C82Control<C82PpRegisters, 3>;
extern const std::span<const C82PpControl> c82_pp_controls;

}  // namespace ivra
