// Measures how much faster than real time the AICA runs on one core of this computer. It plays silence, then
// 64 looping ADPCM channels with filters and envelopes, then 128 steps of effects, then channels and effects
// together.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>
#include <vector>

#include "machine/chips/aica/aica.h"

namespace ivra {
namespace {

struct Random {
    uint32_t below(uint32_t limit) { return static_cast<uint32_t>(engine() >> 4) % limit; }
    std::minstd_rand engine;
};

void start_channels(Aica& aica, Random& random) {
    for (uint32_t channel = 0; channel < aica::channels; ++channel) {
        const auto set = [&](uint32_t offset, uint32_t value) {
            aica.write(channel * aica::channel_size + offset, 2, value);
        };
        set(0x04, channel * 0x400);
        set(0x08, 100);
        set(0x0C, 1500);
        set(0x10, 31);  // fastest attack, no decay
        set(0x18,
            (channel % 3 == 0 ? 0xF : 0) << 11 | random.below(0x400));  // at most an octave higher or lower
        set(0x20, 0xF0 | channel % 16);
        set(0x24, 0x0F00 | random.below(32));
        set(0x28, random.below(32));
        for (uint32_t i = 0; i < 5; ++i) set(0x2C + i * 4, 0x1000 + random.below(0xE00));
        set(0x40, 0x1010);
        set(0x44, 0x1010);
        set(0x00, 0x4000 | 1 << 9 | 2 << 7);
    }
    aica.write(0, 2, 0xC000 | 1 << 9 | 2 << 7);
}

// Writes an effect program similar to an echo. Odd steps access the wave RAM, and even steps store a result.
void write_program(Aica& aica, Random& random) {
    for (uint32_t i = 0; i < 128; ++i) {
        const uint32_t words[] = {
            (random.below(0x10000) & 0xFEFE) | (i % 2 == 0 ? 0x100 : 0),
            1 << 15 | 1 << 13 | random.below(48) << 7 | (i % 4 == 3 ? 0x40 : 0) | random.below(32) << 1,
            i % 2 == 1   ? (i % 4 == 1 ? 0x2000u : 0x4000u)
            : i % 8 == 0 ? 0x1000 | i / 8 << 8
                         : i % 3,
            random.below(64) << 9,
        };
        for (uint32_t word = 0; word < 4; ++word)
            aica.write(aica::program + i * 16 + word * 4, 2, words[word]);
        aica.write(aica::coefficients + i * 4, 2, random.below(0x10000));
        aica.write(aica::memory_offsets + i % 64 * 4, 2, random.below(0x2000));
    }
    for (uint32_t i = 0; i < 16; ++i) aica.write(aica::output_levels + i * 4, 2, 0x0F00 | i);
    aica.write(aica::ring_buffer, 2, 0x2000 | 0x300);
}

double seconds_for(Aica& aica, uint32_t samples) {
    const auto start = std::chrono::steady_clock::now();
    for (uint32_t i = 0; i < samples; ++i) aica.sample();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void bench(const char* name, bool channels, bool effects) {
    Random random;
    std::vector<uint8_t> ram(Aica::ram_bytes);
    std::ranges::generate(ram, [&] { return static_cast<uint8_t>(random.below(256)); });
    Aica aica(ram);
    aica.write(aica::master, 2, 0x000F);
    if (channels) start_channels(aica, random);
    if (effects) write_program(aica, random);

    double best = 1e9;
    for (int run = 0; run < 10; ++run) best = std::min(best, seconds_for(aica, Aica::sample_rate));
    std::printf("%-22s %6.3f us a sample %8.1f times real time\n", name, best * 1e6 / Aica::sample_rate,
                1 / best);
}

}  // namespace
}  // namespace ivra

int main() {
    ivra::bench("silence", false, false);
    ivra::bench("64 channels", true, false);
    ivra::bench("128 steps of effects", false, true);
    ivra::bench("all", true, true);
}
