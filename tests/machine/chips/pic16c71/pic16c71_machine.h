// A PIC16C71 with a small program.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <initializer_list>

#include "machine/chips/pic16c71/pic16c71.h"

namespace ivra {

class Pic16c71Machine {
public:
    Pic16c71Machine(std::initializer_list<uint16_t> words = {}) { put(0, words); }
    Pic16c71Machine(const Pic16c71Machine&) = delete;

    void put(uint16_t address, std::initializer_list<uint16_t> words) {
        std::ranges::copy(words, &program[address]);
    }
    // Runs `count` instructions and returns the number of cycles. A whole delay loop counts as one
    // instruction.
    uint64_t steps(int count) {
        const uint64_t start = core.cycles();
        while (count-- > 0) core.run_until(core.cycles() + 1);
        return core.cycles() - start;
    }
    uint8_t& file(unsigned address) { return core.regs.general.at(address - 0x0C); }

    std::array<uint16_t, 0x200> program{};
    Pic16c71 core{program};
};

}  // namespace ivra
