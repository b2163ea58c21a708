// Instructions that move data between registers, memory, the stack and ports. Some move whole blocks.
#pragma once

#include <cstdint>
#include <utility>

#include "machine/chips/z80/arithmetic.h"

namespace ivra::z80 {

// --- Bytes

template <auto operand>
void load_register(Z80Core& z80, uint8_t opcode) {
    z80.regs.byte(opcode >> 3 & 7) = operand(z80, opcode);
}
inline void store_at_hl(Z80Core& z80, uint8_t opcode) {
    z80.write(z80.memory_operand(), source(z80, opcode));
}
inline void store_immediate_at_hl(Z80Core& z80, uint8_t) {
    const uint8_t value = z80.fetch_byte();
    if (z80.displaced) z80.spend(-3);  // the value is read while the address is computed
    z80.write(z80.memory_operand(), value);
}

template <uint16_t Z80Registers::*address>
void load_a_at(Z80Core& z80, uint8_t) {
    z80.regs.a() = z80.read(z80.regs.*address);
    z80.regs.wz = z80.regs.*address + 1;
}
// Sets the high byte of WZ to A, and the low byte to (`address` + 1) & 0xFF.
inline void set_wz_after_a(Z80Core& z80, unsigned address) {
    z80.regs.wz = static_cast<uint16_t>(z80.regs.a() << 8 | ((address + 1) & 0xFF));
}
template <uint16_t Z80Registers::*address>
void store_a_at(Z80Core& z80, uint8_t) {
    z80.write(z80.regs.*address, z80.regs.a());
    set_wz_after_a(z80, z80.regs.*address);
}
inline void load_a(Z80Core& z80, uint8_t) {
    const uint16_t address = z80.fetch_word();
    z80.regs.a() = z80.read(address);
    z80.regs.wz = address + 1;
}
inline void store_a(Z80Core& z80, uint8_t) {
    const uint16_t address = z80.fetch_word();
    z80.write(address, z80.regs.a());
    set_wz_after_a(z80, address);
}

template <uint8_t Z80Registers::*from>
void load_a_with_iff2(Z80Core& z80, uint8_t) {
    Z80Registers& regs = z80.regs;
    regs.a() = regs.*from;
    regs.after_ld_a_ir = true;
    if (from == &Z80Registers::r) z80.r_was_read = true;
    z80.set_flags((regs.f() & flag_c) | sign_zero_53(regs.a()) | (regs.iff2 ? flag_pv : 0));
}
template <uint8_t Z80Registers::*to>
void load_from_a(Z80Core& z80, uint8_t) {
    z80.regs.*to = z80.regs.a();
}

// --- Pairs

inline void load_pair(Z80Core& z80, uint8_t opcode) {
    pair(z80, opcode) = z80.fetch_word();
}
inline void load_pair_at(Z80Core& z80, uint8_t opcode) {
    const uint16_t address = z80.fetch_word();
    pair(z80, opcode) = z80.read_word(address);
    z80.regs.wz = address + 1;
}
inline void store_pair_at(Z80Core& z80, uint8_t opcode) {
    const uint16_t address = z80.fetch_word(), value = pair(z80, opcode);
    z80.write(address, value & 0xFF);
    z80.write(address + 1, value >> 8);
    z80.regs.wz = address + 1;
}
inline void load_sp(Z80Core& z80, uint8_t) {
    z80.regs.sp = z80.regs.hl;
}

template <uint16_t Z80Registers::*pair>
void push_pair(Z80Core& z80, uint8_t) {
    z80.push(z80.regs.*pair);
}
template <uint16_t Z80Registers::*pair>
void pop_pair(Z80Core& z80, uint8_t) {
    z80.regs.*pair = z80.pop();
}

inline void exchange_af(Z80Core& z80, uint8_t) {
    std::swap(z80.regs.af, z80.regs.other_af);
}
inline void exchange_de_hl(Z80Core& z80, uint8_t) {
    std::swap(z80.regs.de, z80.regs.hl);
}
inline void exchange_sets(Z80Core& z80, uint8_t) {
    std::swap(z80.regs.bc, z80.regs.other_bc);
    std::swap(z80.regs.de, z80.regs.other_de);
    std::swap(z80.regs.hl, z80.regs.other_hl);
}
inline void exchange_stack_hl(Z80Core& z80, uint8_t) {
    const uint16_t value = z80.pop();
    z80.push(z80.regs.hl);
    z80.regs.hl = z80.regs.wz = value;
}

// --- Ports

inline void in_a(Z80Core& z80, uint8_t) {
    const auto port = static_cast<uint16_t>(z80.regs.a() << 8 | z80.fetch_byte());
    z80.regs.a() = z80.io_read(port);
    z80.regs.wz = port + 1;
}
inline void out_a(Z80Core& z80, uint8_t) {
    const auto port = static_cast<uint16_t>(z80.regs.a() << 8 | z80.fetch_byte());
    z80.io_write(port, z80.regs.a());
    set_wz_after_a(z80, port);
}
inline uint8_t in_from_c(Z80Core& z80) {
    const uint8_t value = z80.io_read(z80.regs.bc);
    z80.regs.wz = z80.regs.bc + 1;
    z80.set_flags((z80.regs.f() & flag_c) | sign_zero_53_parity(value));
    return value;
}
inline void in_register(Z80Core& z80, uint8_t opcode) {
    const uint8_t value = in_from_c(z80);
    z80.regs.byte(opcode >> 3 & 7) = value;
}
inline void in_flags(Z80Core& z80, uint8_t) {
    in_from_c(z80);
}
inline void out_to_c(Z80Core& z80, uint8_t value) {
    z80.io_write(z80.regs.bc, value);
    z80.regs.wz = z80.regs.bc + 1;
}
inline void out_register(Z80Core& z80, uint8_t opcode) {
    out_to_c(z80, z80.regs.byte(opcode >> 3 & 7));
}
inline void out_zero(Z80Core& z80, uint8_t) {
    out_to_c(z80, 0);
}

// --- Block instructions. Bit 3 of the opcode selects descending addresses. Bit 4 makes the instruction
// repeat until the block ends.

inline uint16_t block_direction(uint8_t opcode) {
    return opcode & 8 ? -1 : 1;
}
// If a repeating instruction isn't finished, makes it run again and returns true. Flags 3 and 5 then come
// from the instruction's address.
inline bool repeat_block(Z80Core& z80, uint8_t opcode, bool more) {
    if (!(opcode & 0x10) || !more) return false;
    z80.regs.pc -= 2;
    z80.spend(5);
    z80.set_flags((z80.regs.f() & ~flags_53) | (z80.regs.pc >> 8 & flags_53));
    return true;
}
// LDI, CPI and similar instructions copy bit 3 of this value to flag 3, and bit 1 to flag 5.
inline unsigned block_flags_53(unsigned value) {
    return (value & flag_3) | (value << 4 & flag_5);
}

inline void block_load(Z80Core& z80, uint8_t opcode) {
    Z80Registers& regs = z80.regs;
    const uint8_t value = z80.read(regs.hl);
    z80.write(regs.de, value);
    regs.hl += block_direction(opcode);
    regs.de += block_direction(opcode);
    --regs.bc;
    z80.set_flags((regs.f() & (flag_s | flag_z | flag_c)) | block_flags_53(value + regs.a()) |
                  (regs.bc != 0 ? flag_pv : 0));
    if (repeat_block(z80, opcode, regs.bc != 0)) regs.wz = regs.pc + 1;
}

inline void block_compare(Z80Core& z80, uint8_t opcode) {
    Z80Registers& regs = z80.regs;
    const uint8_t value = z80.read(regs.hl), result = regs.a() - value;
    const unsigned half_borrow = (regs.a() ^ value ^ result) & flag_h;
    regs.hl += block_direction(opcode);
    regs.wz += block_direction(opcode);
    --regs.bc;
    z80.set_flags((regs.f() & flag_c) | flag_n | (sign_zero_53(result) & (flag_s | flag_z)) | half_borrow |
                  block_flags_53(result - (half_borrow ? 1 : 0)) | (regs.bc != 0 ? flag_pv : 0));
    if (repeat_block(z80, opcode, regs.bc != 0 && result != 0)) regs.wz = regs.pc + 1;
}

// Sets the flags after a block input or output, and repeats the instruction if necessary. The flags H and C
// are set if `value` + `addend` is greater than 0xFF.
inline void finish_block_io(Z80Core& z80, uint8_t opcode, uint8_t value, uint8_t addend) {
    Z80Registers& regs = z80.regs;
    const unsigned sum = value + addend;
    const uint8_t b = regs.b();
    z80.set_flags(sign_zero_53(b) | (value & 0x80 ? flag_n : 0) | (sum > 0xFF ? flag_h | flag_c : 0) |
                  parity((sum & 7) ^ b));
    if (!repeat_block(z80, opcode, b != 0)) return;

    // If the instruction repeats, two flags change again. P/V is inverted if the lowest three bits of
    // `adjusted` have odd parity. If C is set, H becomes the half carry from the calculation of `adjusted`.
    const unsigned carry = regs.f() & flag_c, negative = regs.f() & flag_n;
    const uint8_t adjusted = !carry ? b : negative ? b - 1 : b + 1;
    unsigned flags = regs.f() ^ (parity(adjusted & 7) ^ flag_pv);
    if (carry) flags = (flags & ~flag_h) | ((b & 0x0F) == (negative ? 0 : 0x0F) ? flag_h : 0);
    z80.set_flags(flags);
}
inline void block_in(Z80Core& z80, uint8_t opcode) {
    Z80Registers& regs = z80.regs;
    const uint8_t value = z80.io_read(regs.bc);
    regs.wz = regs.bc + block_direction(opcode);
    --regs.b();
    z80.write(regs.hl, value);
    regs.hl += block_direction(opcode);
    finish_block_io(z80, opcode, value, regs.c() + block_direction(opcode));
}
inline void block_out(Z80Core& z80, uint8_t opcode) {
    Z80Registers& regs = z80.regs;
    const uint8_t value = z80.read(regs.hl);
    --regs.b();
    regs.wz = regs.bc + block_direction(opcode);
    z80.io_write(regs.bc, value);
    regs.hl += block_direction(opcode);
    finish_block_io(z80, opcode, value, regs.hl & 0xFF);
}

}  // namespace ivra::z80
