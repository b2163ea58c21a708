// Lookup tables for running code. They are all in one struct, so that translated code can reach them through
// a single register.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

struct Sh4Lookups {
    static constexpr size_t pages = 1 << 20;  // number of 4 KiB pages in the program's address space

    // 0 if the page is in main memory and translated code may write to it directly. 7 for all other pages.
    // The last entry is always 7, for addresses above 4 GiB.
    //
    // Translated code ORs this value with the address. If the lowest bits of the result are 0, the page is
    // open and the address is aligned.
    std::array<uint8_t, pages + 1> closed;
    uintptr_t main_memory;  // the entry in `read` for the memory that holds the stack

    // To get a host address, add the page's entry to the program's address. 0 if the page can't be accessed
    // directly.
    std::array<uintptr_t, pages> read;
    std::array<uintptr_t, pages> write;  // also 0 for pages that hold decoded code

    void set_write(size_t page, uintptr_t entry) {
        write[page] = entry;
        closed[page] = entry == main_memory ? 0 : 7;
    }
    void set_main_memory(uintptr_t entry) {
        main_memory = entry;
        for (size_t page = 0; page < pages; ++page) set_write(page, write[page]);
        closed[pages] = 7;
    }

    // Translated code jumps through a door to reach the translation for another PC. See translator.h.
    struct Door {
        uint64_t pc;
        const uint8_t* code;
    };
    static constexpr uint32_t doors_in_reach = 4096, most_doors = 1 << 16;
    std::array<std::array<Door, doors_in_reach>, 4> doors;  // indexed by FPSCR.SZ and PR, then by PC
    // A door is open if its entry equals Sh4Core::generation_.
    std::array<uint64_t, most_doors> door_generations;
};

}  // namespace ivra
