// Arithmetic and logic instructions, including rotations and bit instructions.
#pragma once

#include <bit>
#include <cstdint>

#include "machine/chips/z80/z80.h"

namespace ivra::z80 {

// --- Flags of a result

inline unsigned sign_zero_53(uint8_t value) {
    return (value & (flag_s | flags_53)) | (value == 0 ? flag_z : 0);
}
inline unsigned parity(uint8_t value) {
    return std::popcount(value) & 1 ? 0 : flag_pv;
}
inline unsigned sign_zero_53_parity(uint8_t value) {
    return sign_zero_53(value) | parity(value);
}

// --- Operands

inline uint8_t source(Z80Core& z80, uint8_t opcode) {
    return z80.regs.byte(opcode & 7);
}
inline uint8_t at_hl(Z80Core& z80, uint8_t) {
    return z80.read(z80.memory_operand());
}
inline uint8_t immediate(Z80Core& z80, uint8_t) {
    return z80.fetch_byte();
}

// --- A and an operand

inline uint8_t add_bytes(Z80Core& z80, uint8_t x, uint8_t y, unsigned carry) {
    const unsigned sum = x + y + carry;
    const auto result = static_cast<uint8_t>(sum);
    const unsigned overflow = (x ^ sum) & (y ^ sum) & 0x80;
    z80.set_flags(sign_zero_53(result) | ((x ^ y ^ sum) & flag_h) | overflow >> 5 | sum >> 8);
    return result;
}
inline uint8_t subtract_bytes(Z80Core& z80, uint8_t x, uint8_t y, unsigned borrow) {
    const unsigned difference = x - y - borrow;
    const auto result = static_cast<uint8_t>(difference);
    const unsigned overflow = (x ^ y) & (x ^ difference) & 0x80;
    z80.set_flags(sign_zero_53(result) | ((x ^ y ^ difference) & flag_h) | overflow >> 5 | flag_n |
                  (difference >> 8 & flag_c));
    return result;
}
inline void set_logic_result(Z80Core& z80, unsigned result, unsigned half_carry) {
    z80.regs.a() = static_cast<uint8_t>(result);
    z80.set_flags(sign_zero_53_parity(z80.regs.a()) | half_carry);
}

inline void add(Z80Core& z80, uint8_t value) {
    z80.regs.a() = add_bytes(z80, z80.regs.a(), value, 0);
}
inline void adc(Z80Core& z80, uint8_t value) {
    z80.regs.a() = add_bytes(z80, z80.regs.a(), value, z80.regs.f() & flag_c);
}
inline void sub(Z80Core& z80, uint8_t value) {
    z80.regs.a() = subtract_bytes(z80, z80.regs.a(), value, 0);
}
inline void sbc(Z80Core& z80, uint8_t value) {
    z80.regs.a() = subtract_bytes(z80, z80.regs.a(), value, z80.regs.f() & flag_c);
}
inline void and_(Z80Core& z80, uint8_t value) {
    set_logic_result(z80, z80.regs.a() & value, flag_h);
}
inline void xor_(Z80Core& z80, uint8_t value) {
    set_logic_result(z80, z80.regs.a() ^ value, 0);
}
inline void or_(Z80Core& z80, uint8_t value) {
    set_logic_result(z80, z80.regs.a() | value, 0);
}
inline void cp(Z80Core& z80, uint8_t value) {  // flags 3 and 5 come from the operand
    subtract_bytes(z80, z80.regs.a(), value, 0);
    z80.set_flags((z80.regs.f() & ~flags_53) | (value & flags_53));
}

template <auto operation, auto operand>
void with_a(Z80Core& z80, uint8_t opcode) {
    operation(z80, operand(z80, opcode));
}

// --- A alone

inline void neg(Z80Core& z80, uint8_t) {
    z80.regs.a() = subtract_bytes(z80, 0, z80.regs.a(), 0);
}
inline void cpl(Z80Core& z80, uint8_t) {
    Z80Registers& regs = z80.regs;
    regs.a() = ~regs.a();
    z80.set_flags((regs.f() & ~flags_53) | flag_h | flag_n | (regs.a() & flags_53));
}
inline void daa(Z80Core& z80, uint8_t) {
    Z80Registers& regs = z80.regs;
    const uint8_t old = regs.a(), flags = regs.f();
    uint8_t correction = 0;
    if ((flags & flag_h) || (old & 0x0F) > 9) correction |= 0x06;
    if ((flags & flag_c) || old > 0x99) correction |= 0x60;
    regs.a() = flags & flag_n ? old - correction : old + correction;
    z80.set_flags(sign_zero_53_parity(regs.a()) | ((old ^ regs.a()) & flag_h) | (flags & flag_n) |
                  (correction >= 0x60 ? flag_c : 0));
}

// Flags 3 and 5 come from A. If the previous instruction did not set any flags, the old flags 3 and 5 are
// ORed in.
inline void set_carry(Z80Core& z80, unsigned half_and_carry) {
    Z80Registers& regs = z80.regs;
    const unsigned kept = regs.f() & (flag_s | flag_z | flag_pv);
    z80.set_flags(kept | (((regs.f() & ~regs.previous_q) | regs.a()) & flags_53) | half_and_carry);
}
inline void scf(Z80Core& z80, uint8_t) {
    set_carry(z80, flag_c);
}
inline void ccf(Z80Core& z80, uint8_t) {
    set_carry(z80, z80.regs.f() & flag_c ? flag_h : flag_c);
}

// --- Operations that change a register or a byte in memory

inline uint8_t inc(Z80Core& z80, uint8_t value, uint8_t = 0) {
    const uint8_t result = value + 1;
    z80.set_flags((z80.regs.f() & flag_c) | sign_zero_53(result) | ((result & 0x0F) == 0 ? flag_h : 0) |
                  (result == 0x80 ? flag_pv : 0));
    return result;
}
inline uint8_t dec(Z80Core& z80, uint8_t value, uint8_t = 0) {
    const uint8_t result = value - 1;
    z80.set_flags((z80.regs.f() & flag_c) | sign_zero_53(result) | flag_n |
                  ((value & 0x0F) == 0 ? flag_h : 0) | (value == 0x80 ? flag_pv : 0));
    return result;
}

// Sets the flags after a rotation or shift. `carry` is the bit that was shifted out.
inline uint8_t set_shifted(Z80Core& z80, bool carry, unsigned value) {
    const auto result = static_cast<uint8_t>(value);
    z80.set_flags(sign_zero_53_parity(result) | (carry ? flag_c : 0));
    return result;
}
inline uint8_t rlc(Z80Core& z80, uint8_t value, uint8_t = 0) {
    return set_shifted(z80, value & 0x80, value << 1 | value >> 7);
}
inline uint8_t rrc(Z80Core& z80, uint8_t value, uint8_t = 0) {
    return set_shifted(z80, value & 1, value >> 1 | value << 7);
}
inline uint8_t rl(Z80Core& z80, uint8_t value, uint8_t = 0) {
    return set_shifted(z80, value & 0x80, value << 1 | (z80.regs.f() & flag_c));
}
inline uint8_t rr(Z80Core& z80, uint8_t value, uint8_t = 0) {
    return set_shifted(z80, value & 1, value >> 1 | (z80.regs.f() & flag_c) << 7);
}
inline uint8_t sla(Z80Core& z80, uint8_t value, uint8_t) {
    return set_shifted(z80, value & 0x80, value << 1);
}
inline uint8_t sra(Z80Core& z80, uint8_t value, uint8_t) {
    return set_shifted(z80, value & 1, value >> 1 | (value & 0x80));
}
inline uint8_t sll(Z80Core& z80, uint8_t value, uint8_t) {
    return set_shifted(z80, value & 0x80, value << 1 | 1);
}
inline uint8_t srl(Z80Core& z80, uint8_t value, uint8_t) {
    return set_shifted(z80, value & 1, value >> 1);
}
inline uint8_t res(Z80Core&, uint8_t value, uint8_t opcode) {
    return value & ~(1 << (opcode >> 3 & 7));
}
inline uint8_t set(Z80Core&, uint8_t value, uint8_t opcode) {
    return value | 1 << (opcode >> 3 & 7);
}

// The register's number begins at bit `place` of the opcode.
template <auto operation, unsigned place>
void change_register(Z80Core& z80, uint8_t opcode) {
    uint8_t& reg = z80.regs.byte(opcode >> place & 7);
    reg = operation(z80, reg, opcode);
}
template <auto operation>
uint8_t change_memory(Z80Core& z80, uint8_t opcode) {
    const uint16_t address = z80.memory_operand();
    const uint8_t result = operation(z80, z80.read(address), opcode);
    z80.write(address, result);
    return result;
}
template <auto operation>
void change_at_hl(Z80Core& z80, uint8_t opcode) {
    change_memory<operation>(z80, opcode);
}
// With the prefixes DD CB and FD CB, the result is also copied to the register in bits 0 to 2 of the opcode.
template <auto operation>
void change_bits_at_hl(Z80Core& z80, uint8_t opcode) {
    const uint8_t result = change_memory<operation>(z80, opcode);
    if ((opcode & 7) != 6) z80.regs.byte(opcode & 7) = result;
}

// RLCA, RRCA, RLA and RRA leave S, Z and P/V alone.
template <auto operation>
void rotate_a(Z80Core& z80, uint8_t) {
    Z80Registers& regs = z80.regs;
    const unsigned kept = regs.f() & (flag_s | flag_z | flag_pv);
    regs.a() = operation(z80, regs.a(), 0);
    z80.set_flags(kept | (regs.f() & (flags_53 | flag_c)));
}

inline void test_bit(Z80Core& z80, uint8_t value, uint8_t opcode, uint8_t source_of_53) {
    const uint8_t tested = value & 1 << (opcode >> 3 & 7);
    z80.set_flags((z80.regs.f() & flag_c) | flag_h | (tested & flag_s) |
                  (tested == 0 ? flag_z | flag_pv : 0) | (source_of_53 & flags_53));
}
inline void bit_register(Z80Core& z80, uint8_t opcode) {
    const uint8_t value = source(z80, opcode);
    test_bit(z80, value, opcode, value);
}
inline void bit_at_hl(Z80Core& z80, uint8_t opcode) {
    test_bit(z80, at_hl(z80, opcode), opcode, z80.regs.wz >> 8);
}

// Rotates three hexadecimal digits: the low digit of A and the two digits of the byte at HL. For example, RLD
// changes A from 0x7A to 0x73 and the byte from 0x31 to 0x1A.
template <bool left>
void rotate_digits(Z80Core& z80, uint8_t) {
    Z80Registers& regs = z80.regs;
    const uint8_t value = z80.read(regs.hl), digit = regs.a() & 0x0F;
    z80.write(regs.hl, left ? value << 4 | digit : value >> 4 | digit << 4);
    regs.a() = (regs.a() & 0xF0) | (left ? value >> 4 : value & 0x0F);
    regs.wz = regs.hl + 1;
    z80.set_flags((regs.f() & flag_c) | sign_zero_53_parity(regs.a()));
}

// --- Pairs

// BC, DE, HL or SP, chosen by bits 4 and 5 of the opcode.
inline uint16_t& pair(Z80Core& z80, uint8_t opcode) {
    constexpr uint16_t Z80Registers::*pairs[4] = {&Z80Registers::bc, &Z80Registers::de, &Z80Registers::hl,
                                                  &Z80Registers::sp};
    return z80.regs.*pairs[opcode >> 4 & 3];
}

template <int change>
void change_pair(Z80Core& z80, uint8_t opcode) {
    pair(z80, opcode) += change;
}
inline void add_hl(Z80Core& z80, uint8_t opcode) {
    Z80Registers& regs = z80.regs;
    const unsigned x = regs.hl, y = pair(z80, opcode), sum = x + y;
    regs.wz = regs.hl + 1;
    regs.hl = static_cast<uint16_t>(sum);
    z80.set_flags((regs.f() & (flag_s | flag_z | flag_pv)) | (sum >> 8 & flags_53) |
                  ((x ^ y ^ sum) >> 8 & flag_h) | sum >> 16);
}
// ADC HL and SBC HL process the low bytes first, and then the high bytes with the carry. The flags come from
// the high bytes, except that Z depends on the whole result.
template <uint8_t (*operation)(Z80Core&, uint8_t, uint8_t, unsigned)>
void carry_hl(Z80Core& z80, uint8_t opcode) {
    Z80Registers& regs = z80.regs;
    const uint16_t x = regs.hl, y = pair(z80, opcode);
    regs.wz = regs.hl + 1;
    const uint8_t low = operation(z80, x & 0xFF, y & 0xFF, regs.f() & flag_c);
    const uint8_t high = operation(z80, x >> 8, y >> 8, regs.f() & flag_c);
    regs.hl = static_cast<uint16_t>(high << 8 | low);
    z80.set_flags((regs.f() & ~flag_z) | (regs.hl == 0 ? flag_z : 0));
}

}  // namespace ivra::z80
