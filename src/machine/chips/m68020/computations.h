// Computations that the 68000 lacks or does differently. m68k/computations.h contains the shared
// computations.
#pragma once

#include <cstdint>
#include <optional>
#include <type_traits>

#include "machine/chips/m68020/control.h"
#include "machine/chips/m68k/computations.h"

namespace ivra::m68020 {

// --- ADDX, SUBX, ABCD and SBCD with both operands in memory, at -(Ay) and -(Ax)

template <class T, Operation<T> operation>
void memory_to_memory(M68020Core& cpu, uint16_t opcode) {
    // The source is read first, so its register is already decremented when the destination's is.
    // With longs, and A0 = 0x1008 used for both, y comes from 0x1004 and the destination is
    // 0x1000.
    const T y = read_operand<T>(cpu, operand_of(Decrement, reg_y(opcode)));
    change_by<T, operation>(cpu, operand_of(Decrement, reg_x(opcode)), y);
}

// --- Comparing

template <class T>
void cmpm(M68020Core& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, operand_of(Increment, reg_y(opcode)));
    compare(cpu, read_operand<T>(cpu, operand_of(Increment, reg_x(opcode))), y);
}
// CMP2 and CHK2. Subtracting `lower` first makes the comparison work for both signed and unsigned bounds.
template <class T>
void compare_with_bounds(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const uint32_t address = cpu.address_of(opcode, sizeof(T));
    const uint32_t lower = extend(cpu.read<T>(address)), upper = extend(cpu.read<T>(address + sizeof(T)));
    const uint32_t reg = cpu.regs.r[extension >> 12];
    // An address register is compared in full, even with byte or word bounds. A data register only
    // supplies its low part, sign-extended like the bounds.
    const uint32_t value = extension & 0x8000 ? reg : extend(static_cast<T>(reg));
    // For the byte bounds 0xF0 to 0x10, `upper - lower` is 0x20. The value 0x05 is 0x15 above
    // `lower` and so inside, but 0x20 is 0x30 above it and outside.
    const bool at_bound = value == lower || value == upper, outside = value - lower > upper - lower;
    cpu.set_ccr((cpu.ccr() & ~(flag_z | flag_c)) | (at_bound ? flag_z : 0) | (outside ? flag_c : 0));
    cpu.spend(8);
    // Bit 11 separates CHK2 from CMP2, which only sets the flags.
    if (outside && (extension & 0x0800)) trap_after(cpu, vector_bounds);
}
template <class T>
void chk(M68020Core& cpu, uint16_t opcode) {
    using Signed = std::make_signed_t<T>;
    const auto bound = static_cast<Signed>(read_operand<T>(cpu, opcode));
    const auto value = static_cast<Signed>(cpu.regs.d(reg_x(opcode)));
    if (value >= 0 && value <= bound) return;
    // N tells the handler which limit failed: 1 for a value below 0, and 0 for one above `bound`.
    // A value in range changes no flags.
    cpu.set_ccr((cpu.ccr() & ~flag_n) | (value < 0 ? flag_n : 0));
    trap_after(cpu, vector_bounds);
}

// --- One operand

template <class T>
void clr(M68020Core& cpu, uint16_t opcode) {
    write_operand<T>(cpu, opcode, 0);
    cpu.set_ccr(logic_flags<T>(0, cpu.ccr()));
}

// --- PACK and UNPK, which convert between one and two decimal digits per byte

inline void pack_digits(M68020Core& cpu, unsigned from, unsigned to) {
    unsigned digits = read_operand<uint16_t>(cpu, from);
    digits += cpu.fetch();
    // Keeps the low digit of each byte. With an adjustment of 0, 0x3132 becomes 0x12. A carry out
    // of the sum's lower 16 bits has no effect.
    write_operand<uint8_t>(cpu, to, (digits >> 4 & 0xF0) | (digits & 0x0F));
}
inline void unpack_digits(M68020Core& cpu, unsigned from, unsigned to) {
    const unsigned digits = read_operand<uint8_t>(cpu, from);
    // The adjustment can turn digits into characters: 0x12 spreads to 0x0102, and adding 0x3030
    // gives the ASCII codes 0x3132.
    write_operand<uint16_t>(cpu, to, (digits << 4 & 0x0F00) + (digits & 0x0F) + cpu.fetch());
}
template <void (*operation)(M68020Core&, unsigned from, unsigned to)>
void digits_in_registers(M68020Core& cpu, uint16_t opcode) {
    // A register number on its own is a complete operand, because the mode bits of a data register
    // are 0.
    operation(cpu, reg_y(opcode), reg_x(opcode));
}
template <void (*operation)(M68020Core&, unsigned from, unsigned to)>
void digits_in_memory(M68020Core& cpu, uint16_t opcode) {
    operation(cpu, operand_of(Decrement, reg_y(opcode)), operand_of(Decrement, reg_x(opcode)));
}

// --- Products

inline void set_product(M68020Core& cpu, uint16_t opcode, uint32_t product) {
    cpu.regs.d(reg_x(opcode)) = product;
    cpu.set_ccr(logic_flags(product, cpu.ccr()));
    cpu.spend(25);
}
inline void mulu(M68020Core& cpu, uint16_t opcode) {
    const uint32_t y = read_operand<uint16_t>(cpu, opcode);
    set_product(cpu, opcode, (cpu.regs.d(reg_x(opcode)) & 0xFFFF) * y);
}
inline void muls(M68020Core& cpu, uint16_t opcode) {
    const uint32_t y = extend(read_operand<uint16_t>(cpu, opcode));
    // Both factors are sign-extended to 32 bits, so the unsigned product has the right low 32
    // bits: 0xFFFFFFFE * 3 is 0xFFFFFFFA, or -6.
    set_product(cpu, opcode, extend(static_cast<uint16_t>(cpu.regs.d(reg_x(opcode)))) * y);
}

// These functions decode the second word of the instructions that multiply and divide longs.
constexpr bool is_signed(uint16_t extension) {
    return extension & 0x0800;
}
constexpr bool is_64_bits(uint16_t extension) {
    return extension & 0x0400;
}

inline uint64_t widen(uint32_t value, bool with_sign) {
    return with_sign ? static_cast<uint64_t>(static_cast<int32_t>(value)) : value;
}
inline void mul_long(M68020Core& cpu, uint16_t opcode) {
    // The extension word comes before any words of the operand's address, so it must be fetched
    // first.
    const uint16_t extension = cpu.fetch();
    const uint32_t y = read_operand<uint32_t>(cpu, opcode);
    uint32_t &low = cpu.regs.d(extension >> 12 & 7), &high = cpu.regs.d(extension & 7);
    const uint64_t product = widen(low, is_signed(extension)) * widen(y, is_signed(extension));
    if (is_64_bits(extension)) {
        // `high` is written before `low`, so the low half remains if both are the same register.
        high = product >> 32;
        cpu.set_ccr(logic_flags(product, cpu.ccr()));
    } else {
        const auto result = static_cast<uint32_t>(product);
        // The upper half must only repeat the sign, or be 0 if unsigned. 0x10000 * 0x8000 gives
        // 0x80000000, which fits as unsigned but sets V as signed.
        const bool fits = product == widen(result, is_signed(extension));
        cpu.set_ccr(logic_flags(result, cpu.ccr()) | (fits ? 0 : flag_v));
    }
    low = static_cast<uint32_t>(product);
    cpu.spend(41);
}

// --- Quotients

template <class T>
struct Quotient {
    T quotient, remainder;
};
// Empty if the quotient does not fit. The remainder has the dividend's sign.
template <class T, class Wide>
std::optional<Quotient<T>> divide(Wide dividend, T divisor, bool with_sign) {
    const bool minus = with_sign && negative(dividend), minus_divisor = with_sign && negative(divisor);
    // Divides magnitudes and restores the signs at the end, so quotients round towards zero: -7 /
    // 2 gives 3 and 1, then -3 and -1. Unsigned negation also works for the most negative value.
    const Wide size = minus ? -dividend : dividend;
    const T divisor_size = minus_divisor ? -divisor : divisor;
    const Wide quotient = size / divisor_size;
    const T remainder = size % divisor_size;
    const bool minus_quotient = minus != minus_divisor;
    // A negative quotient can be one larger in size: for words, 0x8000 with a minus, but 0x7FFF
    // without.
    const T most = with_sign ? static_cast<T>(-1) / 2 + minus_quotient : -1;
    if (quotient > most) return {};
    return Quotient<T>{static_cast<T>(minus_quotient ? -quotient : quotient),
                       static_cast<T>(minus ? -remainder : remainder)};
}

// Calls `keep` with the result, unless the divisor is 0 or the quotient doesn't fit.
template <class T, class Wide, class Keep>
void divide_or_trap(M68020Core& cpu, Wide dividend, T divisor, bool with_sign, unsigned cycles, Keep keep) {
    const unsigned kept_flags = cpu.ccr() & ~(flag_v | flag_c);
    if (divisor == 0) {
        cpu.set_ccr(kept_flags);
        trap_after(cpu, vector_zero_divide);
        return;
    }
    cpu.spend(cycles);
    if (const auto result = divide(dividend, divisor, with_sign)) {
        cpu.set_ccr(logic_flags(result->quotient, cpu.ccr()));
        keep(*result);
    } else {
        // The registers keep their values, since `keep` isn't called. The cycles are spent all the
        // same.
        cpu.set_ccr(kept_flags | flag_v);
    }
}
inline void div_word(M68020Core& cpu, uint16_t opcode, bool with_sign) {
    const auto divisor = read_operand<uint16_t>(cpu, opcode);
    uint32_t& d = cpu.regs.d(reg_x(opcode));
    divide_or_trap(cpu, d, divisor, with_sign, with_sign ? 54 : 42, [&](Quotient<uint16_t> result) {
        // For example, 100007 / 10 leaves 0x00072710: the remainder 7 above the quotient 10000.
        d = static_cast<uint32_t>(result.remainder) << 16 | result.quotient;
    });
}
inline void divu(M68020Core& cpu, uint16_t opcode) {
    div_word(cpu, opcode, false);
}
inline void divs(M68020Core& cpu, uint16_t opcode) {
    div_word(cpu, opcode, true);
}
inline void div_long(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const auto divisor = read_operand<uint32_t>(cpu, opcode);
    uint32_t &low = cpu.regs.d(extension >> 12 & 7), &high = cpu.regs.d(extension & 7);
    // Without the 64-bit flag, the register of `high` adds nothing to the dividend, but it still
    // receives the remainder.
    const uint64_t dividend =
        is_64_bits(extension) ? uint64_t{high} << 32 | low : widen(low, is_signed(extension));
    divide_or_trap(cpu, dividend, divisor, is_signed(extension), 76, [&](Quotient<uint32_t> result) {
        high = result.remainder;
        // This comes last because the quotient wins if `low` and `high` are the same register.
        low = result.quotient;
    });
}

// --- Shifts and rotations of registers

template <class T, Shift<T> shift>
void shift_register(M68020Core& cpu, uint16_t opcode) {
    const unsigned count = shift_data_register<T, shift>(cpu, opcode);
    // A count of 8 costs 2 cycles, and 9 costs 4.
    cpu.spend(count < 9 ? 2 : 4);
}

}  // namespace ivra::m68020
