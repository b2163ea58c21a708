// An AICA with its wave RAM, for tests. Channel 0 plays at full volume on both sides, and its envelope
// doesn't change the volume.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/aica/aica.h"

namespace ivra {

struct SoundingAica {
    static constexpr uint32_t pcm16 = 0, pcm8 = 1, adpcm = 2, adpcm_stream = 3;

    SoundingAica() {
        set(aica::master, 0x000F);
        set(0x10, 0x1F);    // fastest attack, no decay
        set(0x14, 0x3C1F);  // fastest release
        set(0x24, 0x0F00);
        set(0x28, 0x0060);  // no envelope, no filter
    }
    void set(uint32_t offset, uint32_t value) { chip.write(offset, 2, value); }
    uint32_t get(uint32_t offset) { return chip.read(offset, 2); }

    void put(uint32_t address, const std::vector<int16_t>& samples) {
        for (const int16_t sample : samples) {
            store_le<int16_t>(&ram[address], sample);
            address += 2;
        }
    }
    void play(uint32_t format, uint32_t samples, uint32_t loop_start = no_loop) {
        set(0x08, loop_start == no_loop ? 0 : loop_start);
        set(0x0C, samples);
        set(0x00, 0xC000 | (loop_start == no_loop ? 0 : 0x200) | format << 7);
    }
    static constexpr uint32_t no_loop = ~0u;

    std::vector<int> next_left(uint32_t count) {
        std::vector<int> samples;
        for (; count != 0; --count) samples.push_back(chip.sample().left);
        return samples;
    }

    std::vector<uint8_t> ram = std::vector<uint8_t>(Aica::ram_bytes);
    Aica chip{ram};
};

}  // namespace ivra
