// What the channels take from the wave RAM, and their filters.
#include <algorithm>
#include <array>

#include "machine/chips/aica/channels.h"

namespace ivra {

using namespace aica;

void AicaChannels::fetch(AicaChannel& channel, const AicaChannelSettings& settings) {
    const uint32_t position = channel.position, start = settings.start;
    uint32_t ahead = position + 1;
    if (ahead >= settings.loop_end && settings.loop_start < settings.loop_end) ahead = settings.loop_start;

    if (settings.noise) {
        channel.current = static_cast<int32_t>(next_noise()) >> 16;
        channel.next = static_cast<int32_t>(next_noise()) >> 16;
        return;
    }
    switch (settings.format) {
        case Format::Pcm16: {
            const auto sample = [&](uint32_t number) {
                return static_cast<int16_t>(memory_.read16((start & ~1u) + number * 2));
            };
            channel.current = sample(position);
            channel.next = sample(ahead);
            return;
        }
        case Format::Pcm8: {
            const auto sample = [&](uint32_t number) {
                return static_cast<int8_t>(memory_.read8(start + number)) * 256;
            };
            channel.current = sample(position);
            channel.next = sample(ahead);
            return;
        }
        default: fetch_adpcm(channel, settings, ahead);
    }
}

void AicaChannels::fetch_adpcm(AicaChannel& channel, const AicaChannelSettings& settings, uint32_t ahead) {
    const auto nibble = [&](uint32_t number) {
        return memory_.read8(settings.start + number / 2) >> number % 2 * 4 & 0xFu;
    };
    // A loop starts as it did the first time; a stream goes on from its end.
    const bool starts_again = settings.format == Format::Adpcm;
    Adpcm sound{channel.current, channel.adpcm_step};
    if (channel.position == settings.loop_start) {
        if (!channel.knows_loop)
            channel.before_loop = sound;
        else if (starts_again)
            sound = channel.before_loop;
        channel.knows_loop = true;
    }
    sound = sound.after(nibble(channel.position));
    channel.current = sound.sample;
    channel.adpcm_step = sound.step;

    const bool loops_next = starts_again && ahead == settings.loop_start && channel.knows_loop;
    channel.next = (loops_next ? channel.before_loop : sound).after(nibble(ahead)).sample;
}

Adpcm Adpcm::after(uint32_t nibble) const {
    constexpr std::array<int32_t, 8> growth = {230, 230, 230, 230, 307, 409, 512, 614};
    const uint32_t size = nibble & 7;
    const int32_t difference = std::min(step * static_cast<int32_t>(size * 2 + 1) / 8, 0x7FFF);
    return {std::clamp(nibble & 8 ? sample - difference : sample + difference, -0x8000, 0x7FFF),
            std::clamp(step * growth[size] >> 8, least_step, most_step)};
}

// --- The filter

void Filter::tune(uint32_t cutoff, uint32_t resonance) {
    constexpr std::array<int16_t, 32> resonances = {2048,  1536,  1024,  512,   0,     -256,  -512,  -768,
                                                    -1024, -1280, -1536, -1792, -2048, -2176, -2304, -2432,
                                                    -2560, -2688, -2816, -2944, -3072, -3136, -3200, -3264,
                                                    -3328, -3392, -3456, -3520, -3584, -3648, -3712, -3776};
    const uint32_t exponent = cutoff >> 9;
    const uint64_t mantissa = 0x200 | (cutoff & 0x1FF);
    b = static_cast<int32_t>((mantissa << exponent * 2) * ((mantissa - 1) >> 3) >> 17);
    const auto frequency = static_cast<int64_t>(mantissa << exponent << 5);
    const int64_t damping = frequency + resonances[resonance] * frequency / 4096;
    a1 = static_cast<int32_t>((int64_t{1} << 31) - b - damping);
    a2 = static_cast<int32_t>((int64_t{1} << 30) - damping);
}

int32_t Filter::pass(int32_t sample, uint32_t cutoff, uint32_t resonance) {
    if (const uint32_t wanted = cutoff << 5 | resonance; wanted != key) {
        key = wanted;
        tune(cutoff, resonance);
    }
    int64_t sum = int64_t{a1} * y1 - int64_t{b} * sample - int64_t{a2} * y2;
    if (cutoff >= 0x200) sum -= rest;
    rest = -static_cast<int32_t>(sum & 0x3FFFFFFF);
    y2 = y1;
    y1 = static_cast<int32_t>(std::clamp<int64_t>(sum >> 30, -0x80000, 0x7FFFF));
    return y1;
}

}  // namespace ivra
