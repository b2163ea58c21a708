// Two envelopes and a slow oscillator change the level, filter and pitch of each channel.
#include <algorithm>

#include "machine/chips/aica/channels.h"

namespace ivra {

using namespace aica;

void AicaChannels::move_envelopes(uint32_t n) {
    const AicaChannel& channel = channels_[n];
    const auto level_stage = static_cast<size_t>(channel.level_stage);
    const auto filter_stage = static_cast<size_t>(channel.filter_stage);
    if (settings_[n].level_rates[level_stage].moves(sample_number_)) move_level(n);
    if (settings_[n].filter_rates[filter_stage].moves(sample_number_)) move_filter(n);
}

void AicaChannels::move_level(uint32_t n) {
    AicaChannel& channel = channels_[n];
    const AicaChannelSettings& settings = settings_[n];
    const uint32_t exponent =
        settings.level_rates[static_cast<size_t>(channel.level_stage)].step_exponent(sample_number_);
    if (channel.level_stage == Stage::Attack) {
        // The steps shrink near 0: with an exponent of 0, 640 loses 1 + 40 and becomes 599. The
        // exponent is at most 3, so the shift is at least 1 and the result can't wrap below 0.
        if (channel.attenuation != 0) channel.attenuation -= 1 + (channel.attenuation >> (4 - exponent));
        // If `attack_ends_at_loop` is set, follow_loop() starts the decay instead, once the sound
        // reaches the start of the loop.
        if (channel.attenuation == 0 && !settings.attack_ends_at_loop) channel.level_stage = Stage::Decay1;
    } else {
        channel.attenuation += 1u << exponent;
        if (channel.attenuation > AicaChannel::last_heard) return stop(n);
        if (channel.level_stage == Stage::Decay1 && channel.attenuation / 32 >= settings.decay_level)
            channel.level_stage = Stage::Decay2;
    }
    // With tremolo, the volume also depends on the oscillator's phase, so it isn't stored here.
    if (!in(tremolo_, n)) path_.volume[n] = volume(n);
}

void AicaChannels::move_filter(uint32_t n) {
    AicaChannel& channel = channels_[n];
    const AicaChannelSettings& settings = settings_[n];
    const auto stage = static_cast<size_t>(channel.filter_stage);
    const uint32_t step = 1u << settings.filter_rates[stage].step_exponent(sample_number_);
    const uint32_t target = settings.cutoffs[stage + 1];
    // The stage changes at the first move after the target is reached, not on arrival. Decay2 and
    // Release just hold their target.
    if (channel.cutoff == target) {
        if (channel.filter_stage < Stage::Decay2) channel.filter_stage = static_cast<Stage>(stage + 1);
        return;
    }
    // Neither direction passes the target. On the way down, subtracting last avoids a wrap below
    // 0: from 5 to 2 with a step of 8, this is max(5, 10) - 8 = 2.
    channel.cutoff = channel.cutoff < target ? std::min(channel.cutoff + step, target)
                                             : std::max(channel.cutoff, target + step) - step;
    path_.tune_filter(n, channel.cutoff, settings.resonance);
}

// --- The slow oscillator. If its wave is noise, each call draws a new random number.

int32_t AicaChannels::volume(uint32_t n) {
    if (settings_[n].full_level) return SoundPath::full_volume;
    uint32_t attenuation = channels_[n].attenuation + settings_[n].attenuation;
    if (in(tremolo_, n)) attenuation += level_wave(n);
    if (attenuation > AicaChannel::last_heard) return 0;
    // Each 64 units halve the volume, with a straight line in between: 0 gives 128 << 14, 32 gives
    // 96 << 14, and 64 gives 128 << 13. The shift needs an attenuation below 960.
    return static_cast<int32_t>((128 - attenuation % 64) << (14 - attenuation / 64));
}

uint32_t AicaChannels::level_wave(uint32_t n) {
    const uint32_t phase = path_.lfo_phase[n];
    const bool second_half = bit(phase, 31);
    const auto size = [&]() -> uint32_t {
        switch (settings_[n].level_wave) {
            case Wave::Saw: return phase >> 24;
            case Wave::Square: return second_half ? 0xFF : 0;
            case Wave::Triangle: return (phase >> 23 & 0xFF) ^ (second_half ? 0xFF : 0);
            default: return next_noise() >> 16 & 0xFF;
        }
    };
    return size() >> (7 - settings_[n].level_depth);
}

uint32_t AicaChannels::pitch_with_vibrato(uint32_t n) {
    const AicaChannelSettings& settings = settings_[n];
    const uint32_t phase = path_.lfo_phase[n];
    const auto bend = [&]() -> uint32_t {
        switch (settings.pitch_wave) {
            case Wave::Saw: return phase - 0x80000000;
            case Wave::Square: return bit(phase, 31) ? 0 : ~0u;
            case Wave::Triangle: return ~((phase * 2 - 0x80000000) ^ (bit(phase - 0x40000000, 31) ? ~0u : 0));
            default: return next_noise() & 0xFFFF0000;
        }
    };
    // The pitch swings by up to `depth` to either side. For a pitch of 65536 and a `pitch_depth`
    // of 7, `depth` is 8192: a bend of 0 gives 57344, and 0x80000000 leaves the pitch unchanged.
    const uint32_t depth = settings.pitch >> (10 - settings.pitch_depth);
    return settings.pitch - depth + static_cast<uint32_t>(uint64_t{depth} * bend() * 2 >> 32);
}

}  // namespace ivra
