// Effective addresses.
#include "machine/chips/m68020/m68020.h"
#include "machine/chips/m68k/operands.h"

namespace ivra {

using namespace m68k;

// Reads the displacement after a full extension word. `size` comes from this word: 2 means that the
// displacement is a word, and 3 a long. Otherwise, there is no displacement.
uint32_t M68020Core::displacement(unsigned size) {
    if (size < 2) return 0;
    return size == 2 ? extend(fetch()) : immediate<uint32_t>(*this);
}

uint32_t M68020Core::indexed(uint32_t base) {
    const uint16_t extension = fetch();
    uint32_t index = regs.r[extension >> 12];
    if (!(extension & 0x0800)) index = extend(static_cast<uint16_t>(index));
    // Multiplies the index by 1, 2, 4 or 8. For example, extension 0x1A04 selects all of D1, times
    // 2, and the short form on the next line adds 4.
    index <<= extension >> 9 & 3;
    if (!(extension & 0x0100)) return base + extend(static_cast<uint8_t>(extension)) + index;

    spend(2);
    if (extension & 0x0080) base = 0;
    if (extension & 0x0040) index = 0;
    base += displacement(extension >> 4 & 3);
    if ((extension & 3) == 0) return base + index;
    // The outer displacement follows the base displacement in the code, so the fetches must keep
    // this order. If the low two bits are 1, there is still a pointer to read, but `outer` is 0.
    const uint32_t outer = displacement(extension & 3);
    const bool index_last = extension & 4;
    return index_last ? read<uint32_t>(base) + index + outer : read<uint32_t>(base + index) + outer;
}

uint32_t M68020Core::address_of(unsigned operand, unsigned size) {
    uint32_t& a = regs.a(operand & 7);
    // PC-relative addresses count from the extension word itself, so PC must be saved before
    // fetch() moves it.
    const uint32_t extension_address = regs.pc;
    switch (mode_of(operand)) {
        // The register has already moved on, so the stride is taken off again to return the old
        // address.
        case Increment: a += stride(operand, size); return a - stride(operand, size);
        case Decrement: return a -= stride(operand, size);
        case Displaced: return a + extend(fetch());
        case Indexed: return indexed(a);
        case ShortAbsolute: return extend(fetch());
        case LongAbsolute: return immediate<uint32_t>(*this);
        case PcDisplaced: return extension_address + extend(fetch());
        case PcIndexed: return indexed(extension_address);
        default: return a;
    }
}

}  // namespace ivra
