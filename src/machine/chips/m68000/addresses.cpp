// Effective addresses.
#include "machine/chips/m68000/m68000.h"
#include "machine/chips/m68k/operands.h"

namespace ivra {

using namespace m68k;

// Bits 12 to 15 choose the index register. Bit 11 selects the whole register, or only its
// sign-extended low word if it is 0. The low byte is a signed displacement. With base 0x1000,
// extension 0x10FE and r[1] = 0x10004, the result is 0x1000 - 2 + 4 = 0x1002.
uint32_t M68000Core::indexed(uint32_t base, uint16_t extension) {
    uint32_t index = regs.r[extension >> 12];
    if (!(extension & 0x0800)) index = extend(static_cast<uint16_t>(index));
    return base + extend(static_cast<uint8_t>(extension)) + index;
}

template <uint16_t (M68000Core::*last_word)()>
uint32_t M68000Core::find_operand(unsigned operand, unsigned size) {
    const Mode mode = mode_of(operand);
    uint32_t& a = regs.a(operand & 7);
    // The PC modes count from the extension word itself. That word is still in `irc`, at pc - 2,
    // so the base has to be computed before anything is fetched.
    const uint32_t base = mode < PcDisplaced ? a : regs.pc - 2;
    switch (mode) {
        case Increment:
            // For a long, the register is incremented after the access, so an address error leaves it
            // unchanged.
            if (size != 4 || a % 2 == 0) a += stride(operand, size);
            return base;
        case Decrement: work(2); return a -= stride(operand, size);
        case Displaced:
        case PcDisplaced: return base + extend((this->*last_word)());
        case Indexed:
        case PcIndexed: work(2); return indexed(base, (this->*last_word)());
        case ShortAbsolute: return extend((this->*last_word)());
        case LongAbsolute: {
            const uint32_t high = fetch();
            return high << 16 | (this->*last_word)();
        }
        default: return base;
    }
}

uint32_t M68000Core::address_of(unsigned operand, unsigned size) {
    return find_operand<&M68000Core::fetch>(operand, size);
}

uint32_t M68000Core::jump_target(unsigned operand) {
    const uint32_t target = find_operand<&M68000Core::fetch_last>(operand, 2);
    const Mode mode = mode_of(operand);
    // An indexed target costs 6 cycles in all, because find_operand() has already counted 2.
    if (mode != Indirect && mode != LongAbsolute) work(is_indexed(operand) ? 4 : 2);
    return target;
}

}  // namespace ivra
