// Instructions that calculate with a file register or an immediate value.
#pragma once

#include <cstdint>

#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra::pic16c71 {

// --- Operations

using Operation = uint8_t (*)(Pic16c71Registers&, uint8_t value);

// C is the carry out of bit 7 and DC the carry out of bit 3. 3C + C8 gives 04 and sets both,
// because C + 8 is more than 15.
inline uint8_t add(Pic16c71Registers& regs, uint8_t value) {
    const unsigned sum = value + regs.w;
    regs.set_flag(flag_c, sum > 0xFF);
    regs.set_flag(flag_dc, (value & 15) + (regs.w & 15) > 15);
    return static_cast<uint8_t>(sum);
}
// Here the flags mean that there was no borrow. 20 - 01 gives 1F with C set and DC clear, and
// equal values set both.
inline uint8_t subtract_w(Pic16c71Registers& regs, uint8_t value) {
    regs.set_flag(flag_c, value >= regs.w);
    regs.set_flag(flag_dc, (value & 15) >= (regs.w & 15));
    return value - regs.w;
}
inline uint8_t and_(Pic16c71Registers& regs, uint8_t value) {
    return value & regs.w;
}
inline uint8_t or_(Pic16c71Registers& regs, uint8_t value) {
    return value | regs.w;
}
inline uint8_t xor_(Pic16c71Registers& regs, uint8_t value) {
    return value ^ regs.w;
}
inline uint8_t complement(Pic16c71Registers&, uint8_t value) {
    return ~value;
}
// FF wraps to 00 without changing C or DC.
inline uint8_t increment(Pic16c71Registers&, uint8_t value) {
    return value + 1;
}
inline uint8_t decrement(Pic16c71Registers&, uint8_t value) {
    return value - 1;
}
inline uint8_t keep(Pic16c71Registers&, uint8_t value) {
    return value;
}
// compute() still reads the file register before this ignores the value.
inline uint8_t zero(Pic16c71Registers&, uint8_t) {
    return 0;
}

// The old carry must be read before bit 7 replaces it. 80 with C clear becomes 00 with C set.
inline uint8_t rotate_left(Pic16c71Registers& regs, uint8_t value) {
    const unsigned carry = regs.status & flag_c;
    regs.set_flag(flag_c, bit(value, 7));
    return static_cast<uint8_t>(value << 1 | carry);
}
// The old carry enters at bit 7, so 01 with C set becomes 80, and C stays set.
inline uint8_t rotate_right(Pic16c71Registers& regs, uint8_t value) {
    const unsigned carry = regs.status & flag_c;
    regs.set_flag(flag_c, bit(value, 0));
    return static_cast<uint8_t>(value >> 1 | carry << 7);
}

// --- Instructions

template <Operation operation>
void compute(Pic16c71& pic, uint16_t word) {
    pic.store_result(word, operation(pic.regs, pic.read_file(word)));
}
template <Operation operation>
void rotate(Pic16c71& pic, uint16_t word) {
    // Rotating changes C but must leave Z alone, so the result is not stored as in compute().
    pic.store_keeping_flags(word, operation(pic.regs, pic.read_file(word)));
}
template <Operation operation>
void compute_literal(Pic16c71& pic, uint16_t word) {
    // The immediate value is the low byte of the instruction. W is written directly, so Z has to
    // be set here.
    pic.regs.w = operation(pic.regs, static_cast<uint8_t>(word));
    pic.regs.set_flag(flag_z, pic.regs.w == 0);
}

}  // namespace ivra::pic16c71
