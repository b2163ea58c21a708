// Reads the channels' samples from the wave RAM. This includes loops and ADPCM.
#include <algorithm>
#include <array>

#include "machine/chips/aica/channels.h"

namespace ivra {

using namespace aica;

namespace {

// Decodes one sample. Has no branches, because this computer would often mispredict them.
inline Adpcm decode(Adpcm before, uint32_t nibble) {
    static constexpr std::array<int32_t, 8> growth = {230, 230, 230, 230, 307, 409, 512, 614};
    const uint32_t size = nibble & 7;
    const int32_t difference = std::min(before.step * static_cast<int32_t>(size * 2 + 1) >> 3, 0x7FFF);
    const int32_t sign = -static_cast<int32_t>(nibble >> 3);
    return {std::clamp(before.sample + ((difference ^ sign) - sign), -0x8000, 0x7FFF),
            std::clamp(before.step * growth[size] >> 8, Adpcm::least_step, Adpcm::most_step)};
}

}  // namespace

inline uint32_t AicaChannels::nibble(uint32_t n, uint32_t number) const {
    return memory_.read8(settings_[n].start + number / 2) >> number % 2 * 4 & 0xFu;
}

inline void AicaChannels::next_sample(uint32_t n) {
    AicaChannel& channel = channels_[n];
    const uint32_t position = ++channel.position;
    if (position >= channel.straight_until) [[unlikely]]
        return follow_loop(n);
    if (settings_[n].is_adpcm) {
        // Decodes the sample again if the ADPCM data has changed since `ahead` was decoded.
        if (nibble(n, position) != channel.ahead_nibble) [[unlikely]]
            return follow_loop(n);
        path_.current[n] = channel.ahead.sample;
        channel.adpcm_step = channel.ahead.step;
        channel.ahead_nibble = nibble(n, position + 1);
        channel.ahead = decode(channel.ahead, channel.ahead_nibble);
        path_.next[n] = channel.ahead.sample;
    } else {
        load_pcm(n, position + 1);
    }
}

void AicaChannels::next_samples() {
    while (const uint64_t due = path_.reach_samples()) for_each(due, [&](uint32_t n) { next_sample(n); });
}

void AicaChannels::next_samples(uint32_t n) {
    while (path_.phase[n] >= SoundPath::one_sample) {
        path_.phase[n] -= SoundPath::one_sample;
        next_sample(n);
    }
}

// Loads the samples at the current position. At the end of the sound, first goes back to the start of the
// loop. If there is no loop, stops the channel instead.
void AicaChannels::follow_loop(uint32_t n) {
    AicaChannel& channel = channels_[n];
    const AicaChannelSettings& settings = settings_[n];
    const uint32_t position = channel.position, loop_start = settings.loop_start, end = settings.loop_end;
    bool plays_on = position < end || (end < loop_start && position < loop_start);
    if (settings.attack_ends_at_loop && channel.level_stage == Stage::Attack) {
        if (position < loop_start)
            plays_on = true;
        else
            channel.level_stage = Stage::Decay1;
    }
    if (!plays_on) {
        channel.loop_end_reached = true;
        if (!settings.loops || end < loop_start) return stop(n);
        channel.position = loop_start;
    }
    load_samples(n);
}

// Loads the current and the next sample. At the end of a loop, the next sample is the first of the loop.
void AicaChannels::load_samples(uint32_t n) {
    AicaChannel& channel = channels_[n];
    const AicaChannelSettings& settings = settings_[n];
    const uint32_t loop_start = settings.loop_start, end = settings.loop_end;
    const bool has_loop = loop_start < end;
    uint32_t ahead = channel.position + 1;
    if (has_loop && ahead >= end) ahead = loop_start;
    channel.straight_until = !has_loop ? 0 : channel.position < loop_start ? loop_start - 1 : end - 1;
    if (settings.is_adpcm)
        load_adpcm(n, ahead);
    else
        load_pcm(n, ahead);
}

void AicaChannels::load_pcm(uint32_t n, uint32_t ahead) {
    const AicaChannelSettings& settings = settings_[n];
    const uint32_t position = channels_[n].position, start = settings.start;
    const auto take = [&](auto sample) {
        path_.current[n] = sample(position);
        path_.next[n] = sample(ahead);
    };
    if (settings.noise) return take([&](uint32_t) { return static_cast<int32_t>(next_noise()) >> 16; });
    if (settings.format == Format::Pcm16) {
        take([&](uint32_t number) {
            return static_cast<int16_t>(memory_.read16((start & ~1u) + number * 2));
        });
    } else {
        take([&](uint32_t number) { return static_cast<int8_t>(memory_.read8(start + number)) * 256; });
    }
}

// A loop has to sound the same in every round. So the decoder's state is saved when the sound first reaches
// the start of the loop, and restored at the start of each further round. In a stream, the decoder keeps its
// current state instead.
void AicaChannels::load_adpcm(uint32_t n, uint32_t ahead) {
    AicaChannel& channel = channels_[n];
    const AicaChannelSettings& settings = settings_[n];
    const bool starts_again = settings.format == Format::Adpcm;
    Adpcm sound{path_.current[n], channel.adpcm_step};
    if (channel.position == settings.loop_start) {
        if (!channel.knows_loop)
            channel.before_loop = sound;
        else if (starts_again)
            sound = channel.before_loop;
        channel.knows_loop = true;
    }
    sound = decode(sound, nibble(n, channel.position));
    path_.current[n] = sound.sample;
    channel.adpcm_step = sound.step;

    const bool loops_next = starts_again && ahead == settings.loop_start && channel.knows_loop;
    channel.ahead_nibble = nibble(n, ahead);
    channel.ahead = decode(loops_next ? channel.before_loop : sound, channel.ahead_nibble);
    path_.next[n] = channel.ahead.sample;
}

}  // namespace ivra
