#include "machine/chips/c82/memory_code.h"

#include <cstddef>

namespace ivra {

using namespace jit;

void write_c82_memory_place(X64Emitter& e, const C82& chip, Gp32 address, const C82MemoryAccess& access,
                            Label& elsewhere) {
    using Page = C82::Page;
    static_assert(sizeof(Page) == 16);
    const uint8_t* const ram = chip.ram().data();
    const auto from_ram = [ram](const auto& table) {
        return reinterpret_cast<const uint8_t*>(table.data()) - ram;
    };
    const uint32_t aligned = ~0u << access.size;
    Label board, found;
    e.mov(rdx, ram);
    e.mov(eax, address);
    e.mov(ecx, eax);
    e.cmp(eax, C82::board_address);
    e.jcc(Cond::AboveEqual, board, Reach::Short);

    e.shr(ecx, 12);
    e.movzx(ecx, word[rdx + rcx * 2 + from_ram(chip.blocks())]);
    e.cmp(ecx, static_cast<uint32_t>(access.reach));
    e.jcc(Cond::AboveEqual, elsewhere);
    e.and_(eax, 0xFFF & aligned);
    e.add(rdx, rcx);
    e.jmp(found, Reach::Short);

    e.bind(board);
    e.shr(ecx, 20);
    e.shl(ecx, 4);
    const size_t which = access.writes ? offsetof(Page, writable) : offsetof(Page, bytes);
    e.mov(rdx, qword[rdx + rcx + from_ram(chip.pages()) + static_cast<int64_t>(which)]);
    e.test(rdx, rdx);
    e.jcc(Cond::Zero, elsewhere);
    e.and_(eax, 0xFFFFF & aligned);
    if (access.waits != 0) e.sub(access.cycles_left, access.waits);
    e.bind(found);
}

}  // namespace ivra
