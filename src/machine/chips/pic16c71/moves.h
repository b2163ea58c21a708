// Instructions that move bytes and set bits, and leave the flags alone.
#pragma once

#include <cstdint>

#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra::pic16c71 {

inline void movwf(Pic16c71& pic, uint16_t word) {
    pic.write_file(word, pic.regs.w);
}
// The cast drops the opcode bits, so 0x3055 loads 0x55.
inline void movlw(Pic16c71& pic, uint16_t word) {
    pic.regs.w = static_cast<uint8_t>(word);
}
inline void swapf(Pic16c71& pic, uint16_t word) {
    const uint8_t value = pic.read_file(word);
    // 0x5A gives 0x5A0 | 0x05 = 0x5A5, and the cast keeps 0xA5.
    pic.store(word, static_cast<uint8_t>(value << 4 | value >> 4));
}

inline uint8_t bit_mask(uint16_t word) {
    return static_cast<uint8_t>(1 << bits(word, 7, 3));
}
// Rewrites the whole register, not just one bit. On port B, the levels read from input pins
// therefore end up in their output latches.
inline void bcf(Pic16c71& pic, uint16_t word) {
    pic.write_file(word, pic.read_file(word) & ~bit_mask(word));
}
inline void bsf(Pic16c71& pic, uint16_t word) {
    pic.write_file(word, pic.read_file(word) | bit_mask(word));
}

}  // namespace ivra::pic16c71
