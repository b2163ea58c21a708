// Instructions that compute: sums, logic, comparing, decimal numbers, products, shifts, single bits.
#pragma once

#include <bit>
#include <cstdint>
#include <optional>
#include <type_traits>

#include "machine/chips/m68020/control.h"
#include "machine/chips/m68020/operands.h"

namespace ivra::m68020 {

// --- Two operands: the destination x and y

template <class T>
using Operation = Flagged<T> (*)(T x, T y, uint8_t ccr);

template <class T, Operation<T> operation>
void change_register(M68020Core& cpu, uint32_t& x, T y) {
    const Flagged<T> result = operation(static_cast<T>(x), y, cpu.ccr());
    set_low(x, result.value);
    cpu.set_ccr(result.ccr);
}
template <class T, Operation<T> operation>
void change_by(M68020Core& cpu, uint16_t opcode, T y) {
    change_operand<T>(cpu, opcode, [&](T x) { return operation(x, y, cpu.ccr()); });
}

template <class T, Operation<T> operation>
void operand_to_register(M68020Core& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, opcode);
    change_register<T, operation>(cpu, cpu.regs.d(reg_x(opcode)), y);
}
template <class T, Operation<T> operation>
void register_to_operand(M68020Core& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, static_cast<T>(cpu.regs.d(reg_x(opcode))));
}
template <class T, Operation<T> operation>
void immediate_to_operand(M68020Core& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, immediate<T>(cpu));
}
// 1 to 8 in three bits.
constexpr unsigned quick(uint16_t opcode) {
    return reg_x(opcode) != 0 ? reg_x(opcode) : 8;
}
template <class T, Operation<T> operation>
void quick_to_operand(M68020Core& cpu, uint16_t opcode) {
    change_by<T, operation>(cpu, opcode, static_cast<T>(quick(opcode)));
}

// Address registers change as a whole, and no condition code with them.
template <int sign>
void quick_to_address(M68020Core& cpu, uint16_t opcode) {
    cpu.regs.a(reg_y(opcode)) += sign * quick(opcode);
}
template <class T, int sign>
void operand_to_address(M68020Core& cpu, uint16_t opcode) {
    const uint32_t y = extend(read_operand<T>(cpu, opcode));
    cpu.regs.a(reg_x(opcode)) += sign * y;
}

// --- Pieces of long numbers: Dy,Dx or -(Ay),-(Ax)

template <class T, Operation<T> operation>
void register_piece(M68020Core& cpu, uint16_t opcode) {
    change_register<T, operation>(cpu, cpu.regs.d(reg_x(opcode)), static_cast<T>(cpu.regs.d(reg_y(opcode))));
}
constexpr unsigned before_a(unsigned reg) {
    return static_cast<unsigned>(Decrement) << 3 | reg;
}
template <class T, Operation<T> operation>
void memory_piece(M68020Core& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, before_a(reg_y(opcode)));
    change_by<T, operation>(cpu, before_a(reg_x(opcode)), y);
}

// --- Comparing

template <class T>
void compare(M68020Core& cpu, T x, T y) {
    cpu.set_ccr(compare_flags<T>(x, y, cpu.ccr()));
}
template <class T>
void cmp(M68020Core& cpu, uint16_t opcode) {
    const T y = read_operand<T>(cpu, opcode);
    compare(cpu, static_cast<T>(cpu.regs.d(reg_x(opcode))), y);
}
template <class T>
void cmpa(M68020Core& cpu, uint16_t opcode) {
    const uint32_t y = extend(read_operand<T>(cpu, opcode));
    compare(cpu, cpu.regs.a(reg_x(opcode)), y);
}
template <class T>
void cmpi(M68020Core& cpu, uint16_t opcode) {
    const T y = immediate<T>(cpu);
    compare(cpu, read_operand<T>(cpu, opcode), y);
}
template <class T>
void cmpm(M68020Core& cpu, uint16_t opcode) {
    constexpr unsigned at_a = static_cast<unsigned>(Increment) << 3;
    const T y = read_operand<T>(cpu, at_a | reg_y(opcode));
    compare(cpu, read_operand<T>(cpu, at_a | reg_x(opcode)), y);
}
template <class T>
void tst(M68020Core& cpu, uint16_t opcode) {
    cpu.set_ccr(logic_flags(read_operand<T>(cpu, opcode), cpu.ccr()));
}

// CMP2 and CHK2: bounds that go round the end of the numbers serve signed and unsigned values alike.
template <class T>
void compare_with_bounds(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const uint32_t address = address_of<T>(cpu, opcode);
    const uint32_t lower = extend(cpu.read<T>(address)), upper = extend(cpu.read<T>(address + sizeof(T)));
    const uint32_t reg = cpu.regs.r[extension >> 12];
    const uint32_t value = extension & 0x8000 ? reg : extend(static_cast<T>(reg));
    const bool at_bound = value == lower || value == upper, outside = value - lower > upper - lower;
    cpu.set_ccr((cpu.ccr() & ~(flag_z | flag_c)) | (at_bound ? flag_z : 0) | (outside ? flag_c : 0));
    cpu.spend(8);
    if (outside && (extension & 0x0800)) trap_behind(cpu, vector_bounds);
}
template <class T>
void chk(M68020Core& cpu, uint16_t opcode) {
    using Signed = std::make_signed_t<T>;
    const auto bound = static_cast<Signed>(read_operand<T>(cpu, opcode));
    const auto value = static_cast<Signed>(cpu.regs.d(reg_x(opcode)));
    if (value >= 0 && value <= bound) return;
    cpu.set_ccr((cpu.ccr() & ~flag_n) | (value < 0 ? flag_n : 0));
    trap_behind(cpu, vector_bounds);
}

// --- One operand

template <class T>
constexpr Flagged<T> negate(T x, uint8_t ccr) {
    return subtract<T>(0, x, ccr);
}
template <class T>
constexpr Flagged<T> negate_extended(T x, uint8_t ccr) {
    return subtract_extended<T>(0, x, ccr);
}
constexpr Flagged<uint8_t> negate_decimal(uint8_t x, uint8_t ccr) {
    return subtract_decimal(0, x, ccr);
}
template <class T>
constexpr Flagged<T> invert(T x, uint8_t ccr) {
    return bit_xor<T>(x, -1, ccr);
}
template <class T, Flagged<T> (*operation)(T x, uint8_t ccr)>
void change(M68020Core& cpu, uint16_t opcode) {
    change_operand<T>(cpu, opcode, [&](T x) { return operation(x, cpu.ccr()); });
}
template <class T>
void clr(M68020Core& cpu, uint16_t opcode) {
    write_operand<T>(cpu, opcode, 0);
    cpu.set_ccr(logic_flags<T>(0, cpu.ccr()));
}
template <class From, class To>
void ext(M68020Core& cpu, uint16_t opcode) {
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const To value = extend(static_cast<From>(d));
    set_low(d, value);
    cpu.set_ccr(logic_flags(value, cpu.ccr()));
}
inline void swap(M68020Core& cpu, uint16_t opcode) {
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    d = std::rotl(d, 16);
    cpu.set_ccr(logic_flags(d, cpu.ccr()));
}
inline void tas(M68020Core& cpu, uint16_t opcode) {
    change_operand<uint8_t>(cpu, opcode, [&](uint8_t x) {
        return Flagged<uint8_t>{static_cast<uint8_t>(x | 0x80), logic_flags(x, cpu.ccr())};
    });
}

// --- Decimal digits: two in a byte, or one

inline void pack_digits(M68020Core& cpu, unsigned from, unsigned to) {
    const unsigned digits = read_operand<uint16_t>(cpu, from) + cpu.fetch();
    write_operand<uint8_t>(cpu, to, (digits >> 4 & 0xF0) | (digits & 0x0F));
}
inline void unpack_digits(M68020Core& cpu, unsigned from, unsigned to) {
    const unsigned digits = read_operand<uint8_t>(cpu, from);
    write_operand<uint16_t>(cpu, to, (digits << 4 & 0x0F00) + (digits & 0x0F) + cpu.fetch());
}
template <void (*operation)(M68020Core&, unsigned from, unsigned to)>
void digits_in_registers(M68020Core& cpu, uint16_t opcode) {
    operation(cpu, reg_y(opcode), reg_x(opcode));
}
template <void (*operation)(M68020Core&, unsigned from, unsigned to)>
void digits_in_memory(M68020Core& cpu, uint16_t opcode) {
    operation(cpu, before_a(reg_y(opcode)), before_a(reg_x(opcode)));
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
    set_product(cpu, opcode, extend(static_cast<uint16_t>(cpu.regs.d(reg_x(opcode)))) * y);
}

// The extension word of long products and quotients.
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
    const uint16_t extension = cpu.fetch();
    const uint32_t y = read_operand<uint32_t>(cpu, opcode);
    uint32_t &low = cpu.regs.d(extension >> 12 & 7), &high = cpu.regs.d(extension & 7);
    const uint64_t product = widen(low, is_signed(extension)) * widen(y, is_signed(extension));
    if (is_64_bits(extension)) {
        high = product >> 32;
        cpu.set_ccr(logic_flags(product, cpu.ccr()));
    } else {
        const auto result = static_cast<uint32_t>(product);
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
// None when the quotient has no place. The remainder has the dividend's sign.
template <class T, class Wide>
std::optional<Quotient<T>> divide(Wide dividend, T divisor, bool with_sign) {
    const bool minus = with_sign && negative(dividend), minus_divisor = with_sign && negative(divisor);
    const Wide size = minus ? -dividend : dividend;
    const T divisor_size = minus_divisor ? -divisor : divisor;
    const Wide quotient = size / divisor_size;
    const T remainder = size % divisor_size;
    const bool minus_quotient = minus != minus_divisor;
    const T most = with_sign ? static_cast<T>(-1) / 2 + minus_quotient : -1;
    if (quotient > most) return {};
    return Quotient<T>{static_cast<T>(minus_quotient ? -quotient : quotient),
                       static_cast<T>(minus ? -remainder : remainder)};
}

// Calls `keep` with the quotient, if there is one.
template <class T, class Wide, class Keep>
void divide_or_trap(M68020Core& cpu, Wide dividend, T divisor, bool with_sign, unsigned cycles, Keep keep) {
    const unsigned kept_flags = cpu.ccr() & ~(flag_v | flag_c);
    if (divisor == 0) {
        cpu.set_ccr(kept_flags);
        trap_behind(cpu, vector_zero_divide);
        return;
    }
    cpu.spend(cycles);
    if (const auto result = divide(dividend, divisor, with_sign)) {
        cpu.set_ccr(logic_flags(result->quotient, cpu.ccr()));
        keep(*result);
    } else {
        cpu.set_ccr(kept_flags | flag_v);
    }
}
template <bool with_sign>
void div_word(M68020Core& cpu, uint16_t opcode) {
    const auto divisor = read_operand<uint16_t>(cpu, opcode);
    uint32_t& d = cpu.regs.d(reg_x(opcode));
    divide_or_trap(cpu, d, divisor, with_sign, with_sign ? 54 : 42, [&](Quotient<uint16_t> result) {
        d = static_cast<uint32_t>(result.remainder) << 16 | result.quotient;
    });
}
inline void div_long(M68020Core& cpu, uint16_t opcode) {
    const uint16_t extension = cpu.fetch();
    const auto divisor = read_operand<uint32_t>(cpu, opcode);
    uint32_t &low = cpu.regs.d(extension >> 12 & 7), &high = cpu.regs.d(extension & 7);
    const uint64_t dividend =
        is_64_bits(extension) ? uint64_t{high} << 32 | low : widen(low, is_signed(extension));
    divide_or_trap(cpu, dividend, divisor, is_signed(extension), 76, [&](Quotient<uint32_t> result) {
        high = result.remainder;
        low = result.quotient;  // one register for both keeps the quotient
    });
}

// --- Shifts and rotations

template <class T>
using Shift = Flagged<T> (*)(T value, unsigned count, uint8_t ccr);

template <class T, Shift<T> shift>
void shift_register(M68020Core& cpu, uint16_t opcode) {
    const unsigned count = opcode & 0x20 ? cpu.regs.d(reg_x(opcode)) & 63 : quick(opcode);
    uint32_t& d = cpu.regs.d(reg_y(opcode));
    const Flagged<T> result = shift(static_cast<T>(d), count, cpu.ccr());
    set_low(d, result.value);
    cpu.set_ccr(result.ccr);
    cpu.spend(count < 9 ? 2 : 4);
}
template <Shift<uint16_t> shift>
void shift_memory(M68020Core& cpu, uint16_t opcode) {
    change_operand<uint16_t>(cpu, opcode, [&](uint16_t value) { return shift(value, 1, cpu.ccr()); });
}

// --- Single bits: of 32 in a register, of 8 in memory. Z tells what the bit was.

template <class T>
constexpr uint8_t bit_flags(T value, T bit, uint8_t ccr) {
    return (ccr & ~flag_z) | (value & bit ? 0 : flag_z);
}
template <class T>
constexpr T numbered_bit(unsigned number) {
    return static_cast<T>(1u << number % width<T>);
}

inline void test_bit(M68020Core& cpu, uint16_t opcode, unsigned number) {
    const auto test = [&]<class T>(T value) {
        cpu.set_ccr(bit_flags(value, numbered_bit<T>(number), cpu.ccr()));
    };
    if (mode_of(opcode) == DataRegister)
        test(cpu.regs.d(reg_y(opcode)));
    else
        test(read_operand<uint8_t>(cpu, opcode));
}

constexpr uint32_t flip_bit(uint32_t value, uint32_t bit) {
    return value ^ bit;
}
constexpr uint32_t clear_bit(uint32_t value, uint32_t bit) {
    return value & ~bit;
}
constexpr uint32_t set_bit(uint32_t value, uint32_t bit) {
    return value | bit;
}
template <uint32_t (*operation)(uint32_t value, uint32_t bit)>
void change_bit(M68020Core& cpu, uint16_t opcode, unsigned number) {
    const auto change = [&]<class T>(T value) {
        const T bit = numbered_bit<T>(number);
        return Flagged<T>{static_cast<T>(operation(value, bit)), bit_flags(value, bit, cpu.ccr())};
    };
    if (mode_of(opcode) == DataRegister)
        change_operand<uint32_t>(cpu, opcode, change);
    else
        change_operand<uint8_t>(cpu, opcode, change);
}

using BitOperation = void (*)(M68020Core&, uint16_t opcode, unsigned number);
template <BitOperation operation>
void bit_by_register(M68020Core& cpu, uint16_t opcode) {
    operation(cpu, opcode, cpu.regs.d(reg_x(opcode)));
}
template <BitOperation operation>
void bit_by_immediate(M68020Core& cpu, uint16_t opcode) {
    operation(cpu, opcode, immediate<uint8_t>(cpu));
}

}  // namespace ivra::m68020
