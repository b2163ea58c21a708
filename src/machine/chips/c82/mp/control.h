// Branches, traps, and access to control registers and to the rest of the chip.
#pragma once

#include <cstdint>
#include <cstdio>

#include "base/bytes.h"
#include "base/log.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/mp/mp.h"

namespace ivra::c82_mp {

// --- Branches

inline uint32_t target(const Mp& mp, uint32_t operand) {
    return mp.address() + 4 * operand;
}

template <bool annuls>
void branch_if(Mp& mp, bool taken, uint32_t to) {
    if (annuls) {
        mp.spend(1);
        if (taken) mp.jump(to);
    } else {
        if (taken) mp.jump_after_slot(to);
        mp.begin_slot();
    }
}

template <bool annuls, bool absolute>
void call(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t to = absolute ? (operand + mp.regs.r[field_n(word)]) & ~3u : target(mp, operand);
    const uint32_t length = form_of(word) == Form::Long ? 8 : 4;
    mp.set(field_d(word), mp.address() + length + (annuls ? 0 : 4));
    branch_if<annuls>(mp, true, to);
}

template <bool annuls, bool when>
void branch_on_bit(Mp& mp, uint32_t word, uint32_t operand) {
    branch_if<annuls>(mp, bit(mp.regs.r[field_n(word)], 31 - field_d(word)) == when, target(mp, operand));
}

template <bool annuls>
void branch_on_sign(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t width = word >> 30 == 0 ? 8 : word >> 30 == 1 ? 16 : 32;
    const int32_t value = sign_extend(mp.regs.r[field_n(word)], width);
    branch_if<annuls>(mp, bit(word, value > 0 ? 27 : value == 0 ? 28 : 29), target(mp, operand));
}

// --- Traps, control registers and commands

inline void illegal(Mp& mp, uint32_t, uint32_t) {
    mp.take_exception(exception_illegal);
}
inline void reserved(Mp& mp, uint32_t word, uint32_t) {
    log_once_printf(stderr, "mp: reserved instruction 0x%08X at 0x%08X: illegal instruction trap\n", word,
                    mp.address());
    mp.take_exception(exception_illegal);
}
inline void trap(Mp& mp, uint32_t word, uint32_t operand) {
    if (bit(word, 27)) {
        mp.regs.mip = mp.address();
        mp.regs.mpc = mp.regs.pc;
    }
    mp.take_exception(operand);
}
inline void command(Mp& mp, uint32_t, uint32_t operand) {
    mp.command(operand);
}
inline void read_control(Mp& mp, uint32_t word, uint32_t operand) {
    mp.set(field_d(word), mp.read_control(operand));
}

constexpr uint32_t first_for_users = 0x4000;

inline void swap_control(Mp& mp, uint32_t word, uint32_t operand) {
    if (mp.regs.user && operand < first_for_users) return;
    const uint32_t old = mp.read_control(operand);
    mp.write_control(operand, mp.regs.r[field_n(word)]);
    mp.set(field_d(word), old);
}
inline void branch_to_control(Mp& mp, uint32_t, uint32_t operand) {
    if (!mp.regs.user || operand >= first_for_users) mp.return_to(mp.read_control(operand));
}
inline void stop_emulator(Mp& mp, uint32_t, uint32_t) {
    log_once_printf(stderr, "mp: estop at 0x%08X: no emulator\n", mp.address());
}

}  // namespace ivra::c82_mp
