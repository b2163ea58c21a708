// The master processor's instructions on whole numbers, its branches, loads and stores, and those that reach
// the rest of the chip.
#pragma once

#include <bit>
#include <cstdint>
#include <cstdio>
#include <type_traits>

#include "base/bytes.h"
#include "base/log.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/mp/mp.h"

namespace ivra::c82_mp {

using Mp = C82::Mp;

constexpr uint32_t field_d(uint32_t word) {
    return word >> 27;
}
constexpr uint32_t field_n(uint32_t word) {
    return word >> 22 & 31;
}

// --- Logic and arithmetic

// The opcode's lowest bits are a truth table: of both, of the operand alone, of the register alone, of none.
template <uint32_t table>
void logic(Mp& mp, uint32_t word, uint32_t operand) {
    // Register n is a and the operand is b. Table 6 keeps the bits set in one of them alone, an
    // exclusive or; table 1 is an and, table 7 an or.
    const uint32_t a = mp.regs.r[field_n(word)], b = operand;
    const auto term = [](unsigned number, uint32_t value) { return bit(table, number) ? value : 0; };
    mp.set(field_d(word), term(0, a & b) | term(1, ~a & b) | term(2, a & ~b) | term(3, ~a & ~b));
}

// A subtraction takes register n from the operand, not the other way round. With may_overflow, an
// overflow raises no interrupt.
template <bool subtracts, bool may_overflow>
void add(Mp& mp, uint32_t word, uint32_t operand) {
    const auto a = static_cast<int32_t>(operand), b = static_cast<int32_t>(mp.regs.r[field_n(word)]);
    int32_t result;
    const bool overflow =
        subtracts ? __builtin_sub_overflow(a, b, &result) : __builtin_add_overflow(a, b, &result);
    if (overflow && !may_overflow) mp.interrupt(int_integer_overflow);
    // On overflow the register still gets the wrapped result: 0x7FFFFFFF + 1 stores 0x80000000.
    // The interrupt is only pending by then, and can't be taken before the next step.
    mp.set(field_d(word), static_cast<uint32_t>(result));
}

// Which of >, <=, <, >= are true, from bit 0 on.
template <class Number>
constexpr uint32_t order(Number a, Number b) {
    // Exactly two bits are set: 9 if a is greater, 6 if it is less, 10 if they are equal.
    return (a > b ? 1 : 2) | (a < b ? 4 : 8);
}

// Whether numbers are equal or not, their order, and their order without signs.
template <class Signed>
constexpr uint32_t comparison(uint32_t a, uint32_t b) {
    using Unsigned = std::make_unsigned_t<Signed>;
    return (static_cast<Signed>(a) == static_cast<Signed>(b) ? 1 : 2) |
           order(static_cast<Signed>(a), static_cast<Signed>(b)) << 2 |
           order(static_cast<Unsigned>(a), static_cast<Unsigned>(b)) << 6;
}

// Puts three 10-bit results side by side, for the low bytes, the low halves and the whole words.
// The operand stands on the left of each comparison. Bytes 0xFF and 1 give 2 for unequal, 6 << 2
// for -1 < 1 and 9 << 6 for 255 > 1, together 0x25A.
inline void compare(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t other = mp.regs.r[field_n(word)];
    mp.set(field_d(word), comparison<int8_t>(operand, other) | comparison<int16_t>(operand, other) << 10 |
                              comparison<int32_t>(operand, other) << 20);
}

inline void leftmost_one(Mp& mp, uint32_t word, uint32_t) {
    mp.set(field_d(word), static_cast<uint32_t>(std::countl_zero(mp.regs.r[field_n(word)])));
}
// Counts from the top bit, as leftmost_one does, so the value 8 gives 28 in both. Zero gives 32 in
// both; here it needs a case of its own, since 31 - 32 would wrap.
inline void rightmost_one(Mp& mp, uint32_t word, uint32_t) {
    const uint32_t value = mp.regs.r[field_n(word)];
    mp.set(field_d(word), value != 0 ? 31 - static_cast<uint32_t>(std::countr_zero(value)) : 32);
}

// --- Shifts: a rotation, of which a mask lets through some bits

enum class Outside : uint8_t { Zero, Old, Sign };  // what the other bits become
// Bits below the end; of these those that were moved round, or those that were not.
enum class ShiftMask : uint8_t { End, Moved, Kept };

struct Rotation {
    uint32_t amount, mask;
};
// Turns each shift into a rotation to the left. To the right by 4 becomes an amount of 28, and
// `moved` then covers the low 28 bits: with ShiftMask::Moved only these pass, as in an ordinary
// right shift.
template <ShiftMask kind, bool empty_unmoved>
constexpr Rotation rotation(uint32_t word, uint32_t operand, uint32_t end) {
    const bool right = bit(word, 10), inverted = bit(word, 11);
    const uint32_t amount = (right ? -operand : operand) & 31;
    // An end of 0 means all 32 bits.
    uint32_t mask = end != 0 ? (1u << end) - 1 : ~0u;
    if (inverted) mask = ~mask;
    const uint32_t moved = (1u << amount) - 1;
    // With an amount of 0, `moved` is empty. The mask then stays as it is, unless empty_unmoved
    // asks for an empty one.
    if (kind == ShiftMask::Moved && (amount != 0 || empty_unmoved)) mask &= moved;
    if (kind == ShiftMask::Kept) mask &= ~moved;
    return {amount, mask};
}

template <Outside outside, ShiftMask kind, bool empty_unmoved = false>
void shift(Mp& mp, uint32_t word, uint32_t operand) {
    uint32_t end = word >> 5 & 31;
    // In the register form, a nonzero end field only says that the end is in the odd register of
    // the operand's pair.
    if (form_of(word) == Form::Register && end != 0) end = mp.regs.r[(word & 31) | 1] & 31;
    const auto [amount, mask] = rotation<kind, empty_unmoved>(word, operand, end);
    const uint32_t rotated = std::rotl(mp.regs.r[field_n(word)], static_cast<int>(amount));
    uint32_t others = 0;
    if (outside == Outside::Old) others = mp.regs.r[field_d(word)];
    if (outside == Outside::Sign) {
        // What lies above an inner bit takes its value: a carry runs through where that is one.
        const uint32_t ones = (rotated & mask) << 1 & ~mask;
        // Shifting 0x80000010 right by 4 with a mask of 0x0FFFFFFF leaves 0x08000001, so `ones` is
        // 0x10000000. Added to 0xF0000000 it wraps to 0, whose complement fills the top:
        // 0xF8000001. If bit 27 were 0, nothing would be added and the top would stay 0.
        others = ~(~mask + ones);
    }
    mp.set(field_d(word), (rotated & mask) | (others & ~mask));
}

// --- Branches

inline uint32_t target(const Mp& mp, uint32_t operand) {
    // The distance counts words from the branch itself, not from the instruction after it. A
    // negative one works by wrapping.
    return mp.address() + 4 * operand;
}

template <bool annuls>
void branch_if(Mp& mp, bool taken, uint32_t to) {
    if (annuls) {
        mp.spend(1);
        if (taken) mp.jump(to);
    } else {
        if (taken) mp.jump_behind_slot(to);
        // The slot is marked even if the branch isn't taken, because a fault in it is reported
        // with fault_apart either way.
        mp.begin_slot();
    }
}

template <bool annuls, bool absolute>
void call(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t to = absolute ? (operand + mp.regs.r[field_n(word)]) & ~3u : target(mp, operand);
    const uint32_t length = form_of(word) == Form::Long ? 8 : 4;
    // The return address skips the delay slot if there is one: a short call at 0x1000 returns to
    // 0x1008, or to 0x1004 if it annuls. `to` is computed first, since d and n may be the same
    // register.
    mp.set(field_d(word), mp.address() + length + (annuls ? 0 : 4));
    branch_if<annuls>(mp, true, to);
}

template <bool annuls, bool when>
void branch_on_bit(Mp& mp, uint32_t word, uint32_t operand) {
    // Field d counts bits from the top, as leftmost_one does: 0 tests bit 31.
    branch_if<annuls>(mp, bit(mp.regs.r[field_n(word)], 31 - field_d(word)) == when, target(mp, operand));
}

template <bool annuls>
void branch_on_sign(Mp& mp, uint32_t word, uint32_t operand) {
    const uint32_t width = word >> 30 == 0 ? 8 : word >> 30 == 1 ? 16 : 32;
    const int32_t value = sign_extend(mp.regs.r[field_n(word)], width);
    // Bits 27, 28 and 29 choose whether a positive, zero or negative value branches. Several may
    // be set: 28 and 29 together mean "not positive".
    branch_if<annuls>(mp, bit(word, value > 0 ? 27 : value == 0 ? 28 : 29), target(mp, operand));
}

// --- Memory

constexpr uint32_t scaled(uint32_t word, uint32_t operand, unsigned size) {
    return form_of(word) != Form::Short && bit(word, 11) ? operand << size : operand;
}

template <bool modifies>
uint32_t effective_address(Mp& mp, uint32_t word, uint32_t operand, unsigned size) {
    const uint32_t address = mp.regs.r[field_n(word)] + scaled(word, operand, size);
    if (modifies) mp.set(field_n(word), address);
    // The access is aligned downwards, so a word at 0x1006 is read from 0x1004.
    return address & ~((1u << size) - 1);
}

template <bool modifies>
void address(Mp& mp, uint32_t word, uint32_t operand) {
    effective_address<modifies>(mp, word, operand, 0);
}

template <class T, bool modifies>
void load(Mp& mp, uint32_t word, uint32_t operand) {
    using Unsigned = std::make_unsigned_t<T>;
    constexpr bool is_unsigned = std::is_unsigned_v<T> && sizeof(T) < 4;
    // The base register is modified before d is written, so if both are the same register, the
    // loaded value stays.
    const uint32_t from = effective_address<modifies>(mp, word, operand, std::countr_zero(sizeof(T)));
    const auto value = mp.load<Unsigned>(from, field_d(word), is_unsigned);
    if (!value) return;
    if constexpr (sizeof(T) == 8)
        mp.set_pair(field_d(word), *value);
    else
        mp.set(field_d(word), static_cast<uint32_t>(static_cast<T>(*value)));
}

template <class T, bool modifies>
void store(Mp& mp, uint32_t word, uint32_t operand) {
    const uint64_t value = sizeof(T) == 8 ? mp.pair(field_d(word)) : mp.regs.r[field_d(word)];
    const uint32_t to = effective_address<modifies>(mp, word, operand, std::countr_zero(sizeof(T)));
    mp.store<T>(to, static_cast<T>(value), field_d(word));
}

// --- The rest of the chip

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
        // Saved before the exception is taken, which replaces pc with the handler's address.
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

// In user mode, swapping a control register below first_for_users does nothing, and even d keeps
// its value. Otherwise d is written last, so it may be the same register as n.
inline void swap_control(Mp& mp, uint32_t word, uint32_t operand) {
    if (mp.regs.user && operand < first_for_users) return;
    const uint32_t old = mp.read_control(operand);
    mp.write_control(operand, mp.regs.r[field_n(word)]);
    mp.set(field_d(word), old);
}
inline void branch_to_control(Mp& mp, uint32_t, uint32_t operand) {
    if (!mp.regs.user || operand >= first_for_users) mp.return_to(mp.read_control(operand));
}
// Only logs; the program goes on with the next instruction.
inline void stop_emulator(Mp& mp, uint32_t, uint32_t) {
    log_once_printf(stderr, "mp: estop at 0x%08X: no emulator\n", mp.address());
}

}  // namespace ivra::c82_mp
