#include "jit/encoder.h"

#include "base/bytes.h"

namespace ivra::jit {

namespace {

// An instruction has at most 15 bytes, but append() can write up to 8 more bytes after its end.
constexpr int room_for_an_instruction = 32;

uint8_t* append(uint8_t* at, int64_t value, int bytes) {
    store_le<int64_t>(at, value);
    return at + bytes;
}

// Returns the X and B bits of a REX prefix. They are the highest bits of the operand's register numbers.
int high_bits(const RegisterOrMemory& operand) {
    if (!operand.in_memory) return operand.number >> 3;
    const Address& address = operand.address;
    const bool high_base = address.base != Address::none && address.base >= 8;
    const bool high_index = address.index != Address::none && address.index >= 8;
    return high_index << 1 | high_base;
}

// Appends the ModRM byte. For an operand in memory, also appends the SIB byte and the displacement if they
// are needed.
uint8_t* append_operand(uint8_t* at, int field, const RegisterOrMemory& operand) {
    const auto modrm = [&](int mode, int low) {
        return static_cast<uint8_t>(mode << 6 | (field & 7) << 3 | low);
    };
    if (!operand.in_memory) {
        *at++ = modrm(3, operand.number & 7);
        return at;
    }

    const Address& address = operand.address;
    const bool has_base = address.base != Address::none;
    const bool has_index = address.index != Address::none;
    const int base = has_base ? address.base & 7 : 5;
    int mode = 2;
    int displacement_bytes = 4;
    if (!has_base) {
        mode = 0;
    } else if (address.displacement == 0 && base != 5) {  // RBP or R13 with mode 0 means "no base"
        mode = 0;
        displacement_bytes = 0;
    } else if (address.displacement == static_cast<int8_t>(address.displacement)) {
        mode = 1;
        displacement_bytes = 1;
    }

    if (has_base && !has_index && base != 4) {
        *at++ = modrm(mode, base);
    } else {
        // A SIB byte follows if the address has an index or no base, or if its base is RSP or R12.
        const int index = has_index ? address.index & 7 : 4;
        *at++ = modrm(mode, 4);
        *at++ = static_cast<uint8_t>(std::countr_zero(address.scale) << 6 | index << 3 | base);
    }
    return append(at, address.displacement, displacement_bytes);
}

uint8_t* append_opcode(uint8_t* at, int map, int last) {
    if (map != 0) *at++ = 0x0F;
    if (map >= 2) *at++ = map == 2 ? 0x38 : 0x3A;
    *at++ = static_cast<uint8_t>(last);
    return at;
}

}  // namespace

bool X64Encoder::has_room() {
    if (end_ - at_ < room_for_an_instruction) full_ = true;
    return !full_;
}

void X64Encoder::encode(Opcode opcode, Field field, const RegisterOrMemory& operand, Constant constant) {
    if (!has_room()) return;
    const int rex = opcode.wide << 3 | field.number >> 3 << 2 | high_bits(operand);
    // Without a REX prefix, the byte registers 4 to 7 are AH, CH, DH and BH.
    const bool low_byte =
        (field.is_byte_register && field.number >= 4) || (operand.is_byte_register && operand.number >= 4);
    uint8_t* at = at_;
    if (opcode.prefix != 0) *at++ = opcode.prefix;
    if (rex != 0 || low_byte) *at++ = static_cast<uint8_t>(0x40 | rex);
    at = append_opcode(at, opcode.map, opcode.last);
    at = append_operand(at, field.number, operand);
    at_ = append(at, constant.value, constant.bytes);
}

void X64Encoder::encode_shortest(Opcode opcode, Field field, const RegisterOrMemory& operand,
                                 Constant constant) {
    if (constant.bytes > 1 && fits<int8_t>(constant.value)) {
        opcode.last |= 2;
        constant.bytes = 1;
    }
    encode(opcode, field, operand, constant);
}

void X64Encoder::encode_vex(Opcode opcode, Field field, Field second, const RegisterOrMemory& operand) {
    if (!has_room()) return;
    // The prefix holds the inverted values of the high bits and of the second register.
    const int high = field.number >> 3 << 2 | high_bits(operand);
    const int prefix = opcode.prefix == 0x66 ? 1 : opcode.prefix == 0xF3 ? 2 : opcode.prefix == 0xF2 ? 3 : 0;
    uint8_t* at = at_;
    *at++ = 0xC4;
    *at++ = static_cast<uint8_t>((~high & 7) << 5 | opcode.map);
    *at++ = static_cast<uint8_t>(opcode.wide << 7 | (~second.number & 15) << 3 | prefix);
    *at++ = opcode.last;
    at_ = append_operand(at, field.number, operand);
}

void X64Encoder::encode_in_opcode(Opcode opcode, Field field, Constant constant) {
    if (!has_room()) return;
    const int rex = opcode.wide << 3 | field.number >> 3;
    uint8_t* at = at_;
    if (rex != 0) *at++ = static_cast<uint8_t>(0x40 | rex);
    at = append_opcode(at, opcode.map, opcode.last | (field.number & 7));
    at_ = append(at, constant.value, constant.bytes);
}

bool X64Encoder::encode_alone(Opcode opcode, Constant constant) {
    if (!has_room()) return false;
    uint8_t* at = at_;
    if (opcode.wide) *at++ = 0x48;
    at = append_opcode(at, opcode.map, opcode.last);
    at_ = append(at, constant.value, constant.bytes);
    return true;
}

void X64Encoder::mov_constant(Gp64 to, int64_t value) {
    if (fits<uint32_t>(value))
        encode_in_opcode(0xB8, to, {value, 4});
    else if (fits<int32_t>(value))
        encode(wide(0xC7), 0, GpOrMem(to), {value, 4});
    else
        encode_in_opcode(wide(0xB8), to, {value, 8});
}

}  // namespace ivra::jit
