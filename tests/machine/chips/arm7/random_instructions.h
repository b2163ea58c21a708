// Creates ARM7 instructions with random operands. Leaves out unusual combinations that an assembler or qemu
// might handle differently. Before running the instructions, set R8 to the address of a word, and R9 to a
// small multiple of 32.
#pragma once

#include <cstdint>
#include <random>
#include <vector>

namespace ivra {

struct Arm7Pattern {
    uint32_t word;
    uint32_t random;  // the bits that get random values
};

inline std::vector<Arm7Pattern> arm7_patterns() {
    std::vector<Arm7Pattern> patterns{
        {0x0A000000, 0x01000000},  // b, bl that skip the next word
        {0x010F0000, 0x00007000},  // mrs
        {0x0128F000, 0x00000007},  // msr
        {0x0328F081, 0x00000F7E},  //
        {0x000A0090, 0x00110707},  // mul
        {0x002A0090, 0x00117707},  // mla
        {0x008AC090, 0x00710707},  // umull, umlal, smull, smlal
        {0x01080090, 0x00407007},  // swp
        {0x04080000, 0x00F07FFC},  // ldr, str and the like with [r8], #number
        {0x05080000, 0x00F07FFC},  // the same with [r8, #number]
        {0x06080089, 0x00F07160},  // the same with [r8], r9 and any kind of shift
        {0x07080089, 0x00F07160},  // the same with [r8, r9] and any kind of shift
        {0x004800B0, 0x00907F0E},  // ldrh, strh
        {0x014800B0, 0x00B07F0E},  //
        {0x000800B9, 0x00907000},  //
        {0x010800B9, 0x00B07000},  //
        {0x005800D0, 0x00807F2E},  // ldrsb, ldrsh
        {0x011800D9, 0x00A07020},  //
        {0x08080001, 0x01B05EFE},  // ldm, stm
    };
    for (uint32_t operation = 0; operation < 16; ++operation) {
        const bool tests = operation >= 8 && operation < 12, moves = operation == 13 || operation == 15;
        const uint32_t word = operation << 21 | (tests ? 1 << 20 : 0);
        const uint32_t registers = (tests ? 0 : 0x00107000) | (moves ? 0 : 0x000F0000);
        patterns.push_back({word, registers | 0xFEF});                        // shifted by a constant
        patterns.push_back({word | 0x10, (registers & 0x00177000) | 0x767});  // shifted by a register
        // Bits 0 and 7 of the immediate value are set, so that an assembler can encode it in only one way.
        patterns.push_back({word | 0x02000081, registers | 0xF7E});  // immediate value
    }
    return patterns;
}

inline uint32_t arm7_random_word(const Arm7Pattern& pattern, std::mt19937& random) {
    const auto condition = static_cast<uint32_t>(random() % 4 ? 14 : random() % 15);
    return pattern.word | (static_cast<uint32_t>(random()) & pattern.random) | condition << 28;
}

}  // namespace ivra
