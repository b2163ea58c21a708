// The ARM7's data processing and multiply instructions.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <type_traits>

#include "machine/chips/arm7/arm7.h"
#include "machine/chips/arm7/instructions.h"

namespace ivra::arm7 {

// --- Shifts

enum class Shift : uint8_t { Lsl, Lsr, Asr, Ror };

// Logical instructions copy `carry` into C. Additions and subtractions ignore it, because their C
// comes from the sum.
struct Operand {
    uint32_t value;
    bool carry;  // the new C flag, for logical instructions
};

// Shifts by 1 to 255.
inline Operand shift(Shift kind, uint32_t value, uint32_t amount) {
    switch (kind) {
        case Shift::Lsl: {
            // In 64 bits, the last bit shifted out lands in bit 32. A shift by 32 gives 0 and
            // leaves the value's bit 0 there. Larger amounts are limited to 33, which gives 0 and
            // a clear carry.
            const uint64_t wide = uint64_t{value} << std::min(amount, 33u);
            return {static_cast<uint32_t>(wide), bit(wide, 32)};
        }
        case Shift::Lsr: {
            // The extra place below bit 0 catches the last bit shifted out. For example, 6 shifted
            // by 2 becomes 12 >> 2 = 3, so the result is 1 and the carry is set.
            const uint64_t wide = (uint64_t{value} << 1) >> std::min(amount, 33u);
            return {static_cast<uint32_t>(wide >> 1), bit(wide, 0)};
        }
        case Shift::Asr: {
            // From 32 on, the result and the carry consist of copies of the sign, so 32 can stand
            // for all larger amounts.
            const int64_t wide = int64_t{static_cast<int32_t>(value)} * 2 >> std::min(amount, 32u);
            return {static_cast<uint32_t>(wide >> 1), (wide & 1) != 0};
        }
        default: {
            // A multiple of 32 keeps the value but still sets the carry to bit 31. An amount of 0
            // would do the same, so callers must handle it before.
            const uint32_t rotated = std::rotr(value, static_cast<int>(amount & 31));
            return {rotated, bit(rotated, 31)};
        }
    }
}

// Shifts by the amount in the instruction. If the amount is 0, LSR and ASR shift by 32, ROR rotates by one
// through C, and LSL does not shift.
template <Shift kind>
Operand shift_by_constant(uint32_t value, uint32_t word, bool carry) {
    const uint32_t amount = bits(word, 7, 5);
    // With an amount of 0, C must stay as it was, and there is no bit 32 to read.
    if constexpr (kind == Shift::Lsl) return {value << amount, amount == 0 ? carry : bit(value, 32 - amount)};
    if (amount != 0) return shift(kind, value, amount);
    if constexpr (kind == Shift::Ror) return {uint32_t{carry} << 31 | value >> 1, bit(value, 0)};
    return shift(kind, value, 32);
}

// --- Data processing

constexpr uint32_t reg(uint32_t word, unsigned low_bit) {
    return bits(word, low_bit, 4);
}

// Some instructions read a register one cycle late, when R15 has moved on.
inline uint32_t late_register(const Arm7Registers& regs, uint32_t number) {
    // fetch() has set R15 to the instruction's address + 8, so a late read sees the address + 12.
    return regs.r[number] + (number == 15 ? 4 : 0);
}

// The functions below get Rn, the second operand and the C flag. Logical operations return the result.
// Additions and subtractions only return the numbers to be added, and process() adds them up.
struct Sum {
    // Subtractions are stored as a + ~b + 1, so that one addition in process() and one flag
    // calculation serve all of them.
    uint32_t a, b;
    bool carry;
};
inline uint32_t and_(uint32_t n, uint32_t operand, bool) {
    return n & operand;
}
inline uint32_t eor(uint32_t n, uint32_t operand, bool) {
    return n ^ operand;
}
inline uint32_t orr(uint32_t n, uint32_t operand, bool) {
    return n | operand;
}
inline uint32_t bic(uint32_t n, uint32_t operand, bool) {
    return n & ~operand;
}
inline uint32_t mov(uint32_t, uint32_t operand, bool) {
    return operand;
}
inline uint32_t mvn(uint32_t, uint32_t operand, bool) {
    return ~operand;
}
inline Sum add(uint32_t n, uint32_t operand, bool) {
    return {n, operand, false};
}
inline Sum adc(uint32_t n, uint32_t operand, bool carry) {
    return {n, operand, carry};
}
// 5 - 3 becomes 5 + 0xFFFFFFFC + 1 = 0x100000002: the result is 2 and C is set, which means no
// borrow. 3 - 5 leaves C clear.
inline Sum sub(uint32_t n, uint32_t operand, bool) {
    return {n, ~operand, true};
}
inline Sum sbc(uint32_t n, uint32_t operand, bool carry) {
    return {n, ~operand, carry};
}
inline Sum rsb(uint32_t n, uint32_t operand, bool) {
    return {operand, ~n, true};
}
inline Sum rsc(uint32_t n, uint32_t operand, bool carry) {
    return {operand, ~n, carry};
}

// Returns the instruction's immediate value, which is stored as eight bits and a rotation.
constexpr uint32_t immediate(uint32_t word) {
    // The rotation counts in steps of two bits. For example, 0x4FF is 0xFF rotated right by 8,
    // which is 0xFF000000.
    return std::rotr(word & 0xFF, static_cast<int>(bits(word, 8, 4) * 2));
}

// The first four must have the same values as Shift, because second_operand() and form_of() cast
// between the two. The whole order is also the order of `processes`.
enum class Form : uint8_t { Lsl, Lsr, Asr, Ror, ByRegister, Immediate };

template <Form form>
Operand second_operand(const Arm7Registers& regs, uint32_t word, bool carry) {
    if constexpr (form == Form::Immediate) {
        const uint32_t value = immediate(word);
        // An immediate without rotation leaves C alone. Otherwise C gets bit 31, as in a rotation
        // by shift().
        return {value, bits(word, 8, 4) == 0 ? carry : bit(value, 31)};
    } else if constexpr (form == Form::ByRegister) {
        const uint32_t value = late_register(regs, reg(word, 0));
        // Only the lowest byte of Rs counts, so 0x100 means no shift, and the value and C pass
        // through unchanged.
        const uint32_t amount = regs.r[reg(word, 8)] & 0xFF;
        if (amount == 0) return {value, carry};
        return shift(static_cast<Shift>(bits(word, 5, 2)), value, amount);
    } else {
        return shift_by_constant<static_cast<Shift>(form)>(regs.r[reg(word, 0)], word, carry);
    }
}

inline uint32_t nz(uint32_t value) {
    return (value & flag_n) | (value == 0 ? flag_z : 0);
}
inline void set_logical_flags(Arm7Registers& regs, uint32_t value, bool carry) {
    regs.cpsr = (regs.cpsr & ~(flag_n | flag_z | flag_c)) | nz(value) | (carry ? flag_c : 0);
}
inline void set_sum_flags(Arm7Registers& regs, const Sum& sum, uint64_t wide) {
    const auto value = static_cast<uint32_t>(wide);
    // An addition overflows if both numbers have a different sign from the result. 0x7FFFFFFF + 1
    // = 0x80000000 differs from both in bit 31, so V is set.
    const uint32_t overflow = (sum.a ^ value) & (sum.b ^ value) & flag_n;
    const uint32_t carry = static_cast<uint32_t>(wide >> 32);
    regs.cpsr = (regs.cpsr & ~all_flags) | nz(value) | carry << 29 | overflow >> 3;
}

// Instantiated for each operation and form, so that these choices cost nothing while the program
// runs. All operands and the old C are read before the flags or Rd change.
template <auto operation, bool writes, bool sets_flags, Form form>
uint32_t process(Arm7Core& arm, uint32_t word) {
    Arm7Registers& regs = arm.regs;
    constexpr bool by_register = form == Form::ByRegister;
    const bool carry = regs.cpsr & flag_c;
    const uint32_t n = by_register ? late_register(regs, reg(word, 16)) : regs.r[reg(word, 16)];
    const Operand operand = second_operand<form>(regs, word, carry);
    const auto computed = operation(n, operand.value, carry);

    uint32_t value;
    // `computed` is const, so its type must be compared with `const Sum`. A plain `Sum` would
    // never match, and the additions would take the logical path.
    if constexpr (std::is_same_v<decltype(computed), const Sum>) {
        const uint64_t wide = uint64_t{computed.a} + computed.b + computed.carry;
        value = static_cast<uint32_t>(wide);
        if constexpr (sets_flags) set_sum_flags(regs, computed, wide);
    } else {
        value = computed;
        if constexpr (sets_flags) set_logical_flags(regs, value, operand.carry);
    }

    constexpr uint32_t cycles = by_register ? 2 : 1;
    const uint32_t d = reg(word, 12);
    // With S, the saved status replaces the flags that were just set, or they stay if the mode has
    // no SPSR. `value` was computed before this, because a change of mode can switch register
    // banks. The jump adds two cycles.
    if (d == 15) [[unlikely]] {
        if constexpr (sets_flags) arm.return_to_spsr();
        if constexpr (writes) regs.jump(value);
        return cycles + (writes ? 2 : 0);
    }
    if constexpr (writes) regs.r[d] = value;
    return cycles;
}

// Indexed by Form, so the order must match it.
template <auto operation, bool writes, bool sets_flags>
constexpr std::array<Arm7Function, 6> processes{process<operation, writes, sets_flags, Form::Lsl>,
                                                process<operation, writes, sets_flags, Form::Lsr>,
                                                process<operation, writes, sets_flags, Form::Asr>,
                                                process<operation, writes, sets_flags, Form::Ror>,
                                                process<operation, writes, sets_flags, Form::ByRegister>,
                                                process<operation, writes, sets_flags, Form::Immediate>};

constexpr Form form_of(uint32_t word) {
    // This must be tested first, because bits 4 to 6 belong to the number if the operand is
    // immediate.
    if (bit(word, 25)) return Form::Immediate;
    return bit(word, 4) ? Form::ByRegister : static_cast<Form>(bits(word, 5, 2));
}

template <auto operation>
constexpr Arm7Function data(uint32_t word) {
    const auto& functions =
        bit(word, 20) ? processes<operation, true, true> : processes<operation, true, false>;
    return functions[static_cast<size_t>(form_of(word))];
}
// Comparisons set the flags and write no register, whatever bit 20 says.
template <auto operation>
constexpr Arm7Function test(uint32_t word) {
    return processes<operation, false, true>[static_cast<size_t>(form_of(word))];
}

// --- Multiplications

// The processor multiplies by one byte of Rs at a time, and stops when all remaining bits are 0 or all are 1.
inline uint32_t multiplier_cycles(uint32_t s) {
    // Inverting a negative number turns its leading ones into zeros, so that both signs are
    // measured alike. 0xFFFFFF80 becomes 0x7F and takes one cycle, while 0x1FF has nine bits and
    // takes two. 0 still takes one.
    const uint32_t magnitude = static_cast<int32_t>(s) < 0 ? ~s : s;
    return std::max(1u, (static_cast<uint32_t>(std::bit_width(magnitude)) + 7) / 8);
}

template <bool accumulates>
uint32_t multiply(Arm7Core& arm, uint32_t word) {
    Arm7Registers& regs = arm.regs;
    const uint32_t s = regs.r[reg(word, 8)];
    // The low 32 bits are the same for signed and unsigned numbers, so one function serves both.
    // `s` is a copy, because Rd can be the same register as Rs and the cycles are counted after
    // the write.
    const uint32_t value = regs.r[reg(word, 0)] * s + (accumulates ? regs.r[reg(word, 12)] : 0);
    if (bit(word, 20)) regs.cpsr = (regs.cpsr & ~(flag_n | flag_z)) | nz(value);
    if (reg(word, 16) != 15) regs.r[reg(word, 16)] = value;
    return multiplier_cycles(s) + (accumulates ? 2 : 1);
}

// Multiplies signed numbers if Wide is int64_t, and unsigned numbers otherwise.
template <class Wide, bool accumulates>
uint32_t multiply_long(Arm7Core& arm, uint32_t word) {
    using Narrow = std::conditional_t<std::is_signed_v<Wide>, int32_t, uint32_t>;
    Arm7Registers& regs = arm.regs;
    const uint32_t high = reg(word, 16), low = reg(word, 12);
    const uint32_t s = regs.r[reg(word, 8)];
    // The cast to Narrow decides how Rm and Rs are widened. 0xFFFFFFFF * 2 is -2 if signed, and
    // 0x1FFFFFFFE if unsigned.
    const Wide product = Wide{static_cast<Narrow>(regs.r[reg(word, 0)])} * static_cast<Narrow>(s);
    auto value = static_cast<uint64_t>(product);
    if constexpr (accumulates) value += uint64_t{regs.r[high]} << 32 | regs.r[low];
    const auto high_value = static_cast<uint32_t>(value >> 32);
    // N is bit 63, but Z needs all 64 bits to be 0, so nz() can't be used on either half.
    if (bit(word, 20))
        regs.cpsr = (regs.cpsr & ~(flag_n | flag_z)) | (high_value & flag_n) | (value == 0 ? flag_z : 0);
    // If both halves name the same register, the low half is written last and remains.
    if (high != 15) regs.r[high] = high_value;
    if (low != 15) regs.r[low] = static_cast<uint32_t>(value);
    return multiplier_cycles(s) + (accumulates ? 3 : 2);
}

}  // namespace ivra::arm7
