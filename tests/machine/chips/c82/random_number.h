// Random operands for a TMS320C82's instructions.
#pragma once

#include <cstdint>
#include <random>

namespace ivra {

// Returns a random number, which is often small or near the limits of signed numbers.
inline uint32_t c82_random_number(std::mt19937_64& random) {
    const auto any = static_cast<uint32_t>(random());
    switch (random() % 4) {
        case 0: return any % 64;
        case 1: return 0 - any % 4;
        case 2: return (any & 1 ? 0x80000000 : 0x7FFFFFFF) + (any >> 1) % 3;
        default: return any;
    }
}

}  // namespace ivra
