// A program for a sound board's ARM7. It writes a list of words to memory. After that, it counts fast
// interrupts.
#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <utility>
#include <vector>

#include "machine/hikaru/sound_board.h"

namespace ivra::hikaru::sound_program {

// `ram` and `registers` are offsets for the SH-4s. `arm_registers` is an address for the ARM7.
inline constexpr uint32_t ram = 0x800000, registers = 0x700000, arm_registers = 0x800000;
inline constexpr uint32_t interrupts = 0x78, list = 0x80, samples = 0x1000;  // offsets in the RAM

struct Store {
    uint32_t address, value;
};

// Writes the program into RAM while the ARM7 is held in reset, and then releases the ARM7.
inline void start(SoundBoard& board, const std::vector<Store>& stores) {
    static constexpr uint32_t code[] = {
        0xEA00000F, 0,          0,          0,          0,          0, 0,  //     b start
        0xE3A08502, 0xE3888C2D, 0xE3E09000, 0xE508945C, 0xE5889004,        // fiq: clear all interrupts
        0xE3A08000, 0xE5989078, 0xE2899001, 0xE5889078, 0xE25EF004,        //     count this interrupt, return
        0xE321F013, 0xE3A00080,                                            // start: enable interrupts
        0xE8B00006, 0xE3710001, 0x15812000, 0x1AFFFFFB,                    // next: store; -1 ends the list
        0xEAFFFFFE,                                                        //     wait
    };
    static_assert(sizeof code <= interrupts);
    board.write(registers + aica::arm_reset, 4, 1);
    uint32_t at = ram;
    const auto put = [&](uint32_t word) { board.write(std::exchange(at, at + 4), 4, word); };
    for (const uint32_t word : code) put(word);
    at = ram + list;
    for (const Store& store : stores) {
        put(store.address);
        put(store.value);
    }
    put(~0u);
    board.write(registers + aica::arm_reset, 4, 0);
}

// Plays sine waves with an amplitude of 20,000: 440 Hz on the left and 880 Hz on the right.
inline void start_tones(SoundBoard& board) {
    constexpr uint32_t period = 60, fraction = 202;  // 44,100 / 60 * (1024 + 202) / 1024 = 880 Hz
    for (uint32_t i = 0; i < period; ++i) {
        const double angle = 2 * std::numbers::pi * i / period;
        board.write(ram + samples + i * 2, 2, static_cast<uint16_t>(std::lround(20000 * std::sin(angle))));
    }
    std::vector<Store> stores = {{arm_registers + aica::master, 0x000F}};
    for (const auto& [channel, octave, pan] : {std::array{0u, 15u, 0x1Fu}, std::array{1u, 0u, 0x0Fu}}) {
        const uint32_t at = arm_registers + channel * aica::channel_size;
        const Store tone[] = {
            {at + 0x04, samples},     {at + 0x08, 0},      {at + 0x0C, period},
            {at + 0x10, 0x1F},        {at + 0x14, 0x001F}, {at + 0x18, octave << 11 | fraction},
            {at + 0x24, 0xF00 | pan}, {at + 0x28, 0x20},   {at, 0x4200}};
        stores.insert(stores.end(), std::begin(tone), std::end(tone));
    }
    stores.push_back({arm_registers, 0xC200});
    start(board, stores);
}

}  // namespace ivra::hikaru::sound_program
