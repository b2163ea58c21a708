// What running code looks up at every step, in one piece: translated code reaches all of it from one
// register.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

struct Sh4Lookups {
    // One for each 4 KiB of the program's addresses: the host's address of the page less its own, so that
    // adding an address to it gives the host's. 0 for none.
    std::array<uintptr_t, 1 << 20> read;
    std::array<uintptr_t, 1 << 20> write;  // without pages that hold decoded code or are tracked

    // --- Of the translator: main memory is where most data of the program is. Its pages have one entry in
    // common.
    uintptr_t main_memory;
    // 0 for pages of main memory that `write` has; for all others bits that no address of a longer access
    // has.
    std::array<uint8_t, 1 << 20> closed;

    void set_write(size_t page, uintptr_t entry) {
        write[page] = entry;
        closed[page] = entry == main_memory ? 0 : 7;
    }
    void set_main_memory(uintptr_t entry) {
        main_memory = entry;
        for (size_t page = 0; page < write.size(); ++page) set_write(page, write[page]);
    }

    // A door leads to the translation of one PC.
    struct Door {
        uint64_t pc;
        const uint8_t* code;
    };
    static constexpr uint32_t doors_in_reach = 4096, most_doors = 1 << 16;
    std::array<std::array<Door, doors_in_reach>, 4> doors;  // by FPSCR.SZ and PR, and by PC
    std::array<uint64_t, most_doors> door_generations;      // of the core when a door was last opened
};

}  // namespace ivra
