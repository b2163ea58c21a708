// Control instructions, such as skips and jumps.
#pragma once

#include <cstdint>

#include "machine/chips/pic16c71/moves.h"
#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra::pic16c71 {

// --- Skips

inline void btfsc(Pic16c71& pic, uint16_t word) {
    if (!(pic.read_file(word) & bit_mask(word))) pic.skip();
}
inline void btfss(Pic16c71& pic, uint16_t word) {
    if (pic.read_file(word) & bit_mask(word)) pic.skip();
}
inline void incfsz(Pic16c71& pic, uint16_t word) {
    // The sum is cut to 8 bits, so FF becomes 0 and causes the skip.
    const uint8_t value = pic.read_file(word) + 1;
    pic.store(word, value);
    if (value == 0) pic.skip();
}
inline void decfsz(Pic16c71& pic, uint16_t word) {
    const uint8_t value = pic.read_file(word) - 1;
    // If skip_delay() returns true, nothing is left to store here. A result of 0 is not offered to
    // it, because that ends the loop and must reach the skip below.
    if (value != 0 && pic.skip_delay(word, value)) return;
    pic.store(word, value);
    if (value == 0) pic.skip();
}

// --- Jumps

// GOTO and CALL contain only 11 bits of the address. PCLATH supplies the upper bits.
inline unsigned target(const Pic16c71Registers& regs, uint16_t word) {
    // Bits 3 and 4 of PCLATH become bits 11 and 12. With PCLATH 08, the word 2805 leads to 0805.
    return bits(word, 0, 11) | (regs.pclath & 0x18u) << 8;
}
inline void goto_(Pic16c71& pic, uint16_t word) {
    pic.jump(target(pic.regs, word));
}
inline void call(Pic16c71& pic, uint16_t word) {
    // The return address must be saved before the jump replaces the PC.
    pic.push_pc();
    goto_(pic, word);
}
inline void return_(Pic16c71& pic, uint16_t) {
    pic.jump(pic.pop_pc());
}
inline void retlw(Pic16c71& pic, uint16_t word) {
    movlw(pic, word);
    return_(pic, word);
}
inline void retfie(Pic16c71& pic, uint16_t word) {
    // Interrupts are enabled again before the return address is popped.
    pic.regs.intcon |= interrupts;
    return_(pic, word);
}

// --- The rest

inline void sleep(Pic16c71& pic, uint16_t) {
    pic.sleep();
}
inline void clrwdt(Pic16c71& pic, uint16_t) {
    // Both bits are active low: 1 means no watchdog time-out and no sleep.
    pic.regs.status |= status_to | status_pd;
}
inline void nop(Pic16c71&, uint16_t) {}

}  // namespace ivra::pic16c71
