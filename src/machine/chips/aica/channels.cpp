#include "machine/chips/aica/channels.h"

#include <algorithm>
#include <bit>

namespace ivra {

using namespace aica;

void AicaChannel::stop() {
    phase = position = 0;
    level_stage = Stage::Release;
    attenuation = silent;
}

void AicaChannels::reset() {
    channels_ = {};
    sample_number_ = 0;
    noise_ = 0;
    all_changed();
}

void AicaChannels::read_registers() {
    for (; changed_ != 0; changed_ &= changed_ - 1) {
        const auto number = static_cast<uint32_t>(std::countr_zero(changed_));
        settings_[number] = AicaChannelSettings(regs_, number);
    }
}

void AicaChannels::key() {
    read_registers();
    for (uint32_t number = 0; number < channels; ++number) {
        AicaChannel& channel = channels_[number];
        if (!bit(regs_[number * channel_size], 14)) {
            channel.level_stage = channel.filter_stage = Stage::Release;
        } else if (channel.level_stage == Stage::Release) {
            channel = {};
            channel.level_stage = Stage::Attack;
            channel.attenuation = 0x280;
            channel.cutoff = settings_[number].cutoffs[0];
            fetch(channel, settings_[number]);
        }
    }
}

uint16_t AicaChannels::monitor(uint32_t number, bool filter_envelope) const {
    const AicaChannel& channel = channels_[number];
    const auto stage = static_cast<uint32_t>(filter_envelope ? channel.filter_stage : channel.level_stage);
    const uint32_t level = filter_envelope ? channel.cutoff : channel.attenuation;
    return static_cast<uint16_t>(uint32_t{channel.loop_end_reached} << 15 | stage << 13 | level);
}

// --- One sample

void AicaChannels::play(StereoSum& output, AicaDsp::Sends& sends) {
    read_registers();
    for (uint32_t number = 0; number < channels; ++number) {
        AicaChannel& channel = channels_[number];
        if (channel.attenuation == AicaChannel::silent) continue;
        const AicaChannelSettings& settings = settings_[number];

        const auto between = static_cast<int32_t>(channel.phase >> 4 & 0x3FFF);
        int32_t sample = (((0x4000 - between) * channel.current + between * channel.next) >> 14) * 16;
        if (settings.filtered) sample = channel.filter.pass(sample, channel.cutoff, settings.resonance);
        if (!settings.full_level) {
            uint32_t attenuation = channel.attenuation + settings.attenuation;
            if (settings.level_depth != 0) attenuation += level_lfo(channel, settings);
            sample = attenuation > AicaChannel::last_heard
                         ? 0
                         : sample * static_cast<int32_t>(128 - attenuation % 64) >> (attenuation / 64 + 7);
        }
        output.add(sample, settings.output);
        sends[settings.effect_input] += settings.effect(sample);

        move_level(channel, settings);
        move_filter(channel, settings);
        if (channel.attenuation != AicaChannel::silent) advance(channel, settings);
    }
    ++sample_number_;
}

// --- Envelopes

inline void AicaChannels::move_level(AicaChannel& channel, const AicaChannelSettings& settings) const {
    const EnvelopeRate rate = settings.level_rates[static_cast<size_t>(channel.level_stage)];
    if (!rate.moves(sample_number_)) return;
    const uint32_t speed = rate.speed(sample_number_);
    if (channel.level_stage == Stage::Attack) {
        if (channel.attenuation != 0) channel.attenuation -= 1 + (channel.attenuation >> (4 - speed));
        if (channel.attenuation == 0 && !settings.attack_ends_at_loop) channel.level_stage = Stage::Decay1;
        return;
    }
    channel.attenuation += 1 << speed;
    if (channel.attenuation > AicaChannel::last_heard) return channel.stop();
    if (channel.level_stage == Stage::Decay1 && channel.attenuation / 32 >= settings.decay_level)
        channel.level_stage = Stage::Decay2;
}

inline void AicaChannels::move_filter(AicaChannel& channel, const AicaChannelSettings& settings) const {
    const auto stage = static_cast<size_t>(channel.filter_stage);
    const EnvelopeRate rate = settings.filter_rates[stage];
    if (!rate.moves(sample_number_)) return;
    const uint32_t step = 1u << rate.speed(sample_number_), target = settings.cutoffs[stage + 1];
    if (channel.cutoff < target)
        channel.cutoff += std::min(step, target - channel.cutoff);
    else if (channel.cutoff > target)
        channel.cutoff -= std::min(step, channel.cutoff - target);
    else if (channel.filter_stage < Stage::Decay2)
        channel.filter_stage = static_cast<Stage>(stage + 1);
}

// --- Slow oscillator

uint32_t AicaChannels::level_lfo(const AicaChannel& channel, const AicaChannelSettings& settings) {
    const uint32_t phase = channel.lfo_phase, shift = 7 - settings.level_depth;
    const bool second_half = bit(phase, 31);
    switch (settings.level_wave) {
        case Wave::Saw: return phase >> 24 >> shift;
        case Wave::Square: return second_half ? 0xFFu >> shift : 0;
        case Wave::Triangle: return ((phase >> 23 & 0xFF) ^ (second_half ? 0xFF : 0)) >> shift;
        default: return (next_noise() >> 16 & 0xFF) >> shift;
    }
}

uint32_t AicaChannels::bent_pitch(const AicaChannel& channel, const AicaChannelSettings& settings) {
    const uint32_t phase = channel.lfo_phase;
    uint32_t bend;
    switch (settings.pitch_wave) {
        case Wave::Saw: bend = phase - 0x80000000; break;
        case Wave::Square: bend = bit(phase, 31) ? 0 : 0xFFFFFFFF; break;
        case Wave::Triangle:
            bend = ~((phase * 2 - 0x80000000) ^ (bit(phase - 0x40000000, 31) ? ~0u : 0));
            break;
        default: bend = next_noise() & 0xFFFF0000; break;
    }
    const uint32_t depth = settings.pitch >> (10 - settings.pitch_depth);
    return settings.pitch - depth + static_cast<uint32_t>(uint64_t{depth} * bend * 2 >> 32);
}

// --- Going through the samples

inline void AicaChannels::advance(AicaChannel& channel, const AicaChannelSettings& settings) {
    channel.phase += settings.pitch_depth == 0 ? settings.pitch : bent_pitch(channel, settings);
    channel.lfo_phase = settings.lfo_held ? 0 : channel.lfo_phase + settings.lfo_speed;
    while (channel.phase >= AicaChannel::one_sample) {
        channel.phase -= AicaChannel::one_sample;
        next_sample(channel, settings);
    }
}

void AicaChannels::next_sample(AicaChannel& channel, const AicaChannelSettings& settings) {
    const uint32_t next = channel.position + 1, loop_start = settings.loop_start, end = settings.loop_end;
    bool plays_on = next < end || (end < loop_start && next < loop_start);
    if (settings.attack_ends_at_loop && channel.level_stage == Stage::Attack) {
        if (next < loop_start)
            plays_on = true;
        else
            channel.level_stage = Stage::Decay1;
    }
    if (plays_on) {
        channel.position = next;
    } else {
        channel.loop_end_reached = true;
        if (!settings.loops || end < loop_start) return channel.stop();
        channel.position = loop_start;
    }
    fetch(channel, settings);
}

}  // namespace ivra
