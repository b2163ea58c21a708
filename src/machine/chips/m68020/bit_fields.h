// Bit fields: 1 to 32 consecutive bits in memory or in a data register. A field may begin at any bit. In a
// register, it can wrap around from bit 0 to bit 31.
#pragma once

#include <bit>
#include <cstdint>

#include "machine/chips/m68020/m68020.h"
#include "machine/chips/m68k/operands.h"

namespace ivra::m68020 {

using namespace m68k;

struct BitField {
    uint16_t extension;
    uint32_t offset;   // the field's first bit, counted from the operand's highest bit
    unsigned width;    // 1 to 32
    uint32_t address;  // the address of the first bit's byte, if the field is in memory
    // The field and the bits around it, in the lower 40 bits:
    //   in memory      the five bytes from `address` on
    //   in a register  the register's value, rotated left by `offset`, and then a zero byte
    uint64_t bytes;
    unsigned shift;  // how many bits of `bytes` follow the field

    uint32_t mask() const { return 0xFFFFFFFF >> (32 - width); }
    uint32_t value() const { return static_cast<uint32_t>(bytes >> shift) & mask(); }
    uint32_t at_top() const { return value() << (32 - width); }
    // BFINS reads the new value from this data register. BFEXTU, BFEXTS and BFFFO write their result to it.
    unsigned reg() const { return extension >> 12 & 7; }
};

inline constexpr unsigned field_bytes = 5;

inline BitField find_bit_field(M68020Core& cpu, uint16_t opcode) {
    BitField field{};
    const uint16_t extension = field.extension = cpu.fetch();
    const unsigned offset = extension >> 6 & 31, width = extension & 31;
    field.offset = extension & 0x0800 ? cpu.regs.d(offset & 7) : offset;
    field.width = ((extension & 0x0020 ? cpu.regs.d(width & 7) : width) - 1) % 32 + 1;
    cpu.spend(8);

    unsigned first_bit = 0;
    if (mode_of(opcode) == DataRegister) {
        field.offset %= 32;
        field.bytes = uint64_t{std::rotl(cpu.regs.d(reg_y(opcode)), field.offset)} << 8;
    } else {
        first_bit = field.offset % 8;
        field.address = cpu.address_of(opcode, 1) + (static_cast<int32_t>(field.offset) >> 3);
        for (unsigned byte = 0; byte < field_bytes; ++byte)
            field.bytes = field.bytes << 8 | cpu.read<uint8_t>(field.address + byte);
    }
    field.shift = 8 * field_bytes - first_bit - field.width;
    return field;
}

inline void replace_bit_field(M68020Core& cpu, uint16_t opcode, const BitField& field, uint32_t value) {
    const uint64_t mask = uint64_t{field.mask()} << field.shift;
    const uint64_t bytes = (field.bytes & ~mask) | (uint64_t{value} << field.shift & mask);
    if (mode_of(opcode) == DataRegister) {
        cpu.regs.d(reg_y(opcode)) = std::rotr(static_cast<uint32_t>(bytes >> 8), field.offset);
        return;
    }
    for (unsigned byte = 0; byte < field_bytes; ++byte) {
        const unsigned place = 8 * (field_bytes - 1 - byte);
        if (mask >> place & 0xFF) cpu.write<uint8_t>(field.address + byte, bytes >> place & 0xFF);
    }
}

// --- Looking at a field

template <void (*use)(M68020Core&, const BitField&)>
void look_at_bit_field(M68020Core& cpu, uint16_t opcode) {
    const BitField field = find_bit_field(cpu, opcode);
    cpu.set_ccr(logic_flags(field.at_top(), cpu.ccr()));
    use(cpu, field);
}
inline void bftst(M68020Core&, const BitField&) {}
inline void bfextu(M68020Core& cpu, const BitField& field) {
    cpu.regs.d(field.reg()) = field.value();
}
inline void bfexts(M68020Core& cpu, const BitField& field) {
    cpu.regs.d(field.reg()) = static_cast<int32_t>(field.at_top()) >> (32 - field.width);
}
// Finds the offset of the first bit that is 1. If all bits are 0, the result is offset + width.
inline void bfffo(M68020Core& cpu, const BitField& field) {
    const unsigned zeros = field.value() != 0 ? std::countl_zero(field.at_top()) : field.width;
    cpu.regs.d(field.reg()) = field.offset + zeros;
}

// --- Changing a field

template <uint32_t (*operation)(uint32_t value)>
void change_bit_field(M68020Core& cpu, uint16_t opcode) {
    const BitField field = find_bit_field(cpu, opcode);
    cpu.set_ccr(logic_flags(field.at_top(), cpu.ccr()));
    replace_bit_field(cpu, opcode, field, operation(field.value()));
}
constexpr uint32_t bfchg(uint32_t value) {
    return ~value;
}
constexpr uint32_t bfclr(uint32_t) {
    return 0;
}
constexpr uint32_t bfset(uint32_t) {
    return 0xFFFFFFFF;
}
inline void bfins(M68020Core& cpu, uint16_t opcode) {
    const BitField field = find_bit_field(cpu, opcode);
    const uint32_t value = cpu.regs.d(field.reg());
    cpu.set_ccr(logic_flags(value << (32 - field.width), cpu.ccr()));
    replace_bit_field(cpu, opcode, field, value);
}

}  // namespace ivra::m68020
