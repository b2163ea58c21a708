/*
 * Runs the 64 channels and mixes one sample of each with every call of play(). Register writes
 * only mark channels in changed_. read_registers() decodes them later, so key() and play() call it
 * before they use settings_. A sounding channel is interpolated, filtered, amplified and mixed,
 * and only then do its envelopes, pitch and phase move on. Its state is spread over channels_,
 * path_ and the bit sets, which start() and stop() must keep in step.
 */
#include "machine/chips/aica/channels.h"

#include <bit>
#include <utility>

namespace ivra {

using namespace aica;

void AicaChannels::reset() {
    path_ = {};
    channels_ = {};
    sample_number_ = 0;
    noise_ = 0;
    // The sets such as sounding_ are not cleared here. Marking every channel makes
    // read_registers() rebuild them before play() uses them.
    all_changed();
}

void AicaChannels::read_registers() {
    for_each(std::exchange(changed_, 0), [&](uint32_t n) {
        const AicaChannelSettings& settings = settings_[n] = AicaChannelSettings(regs_, n);
        const bool trembles = settings.level_depth != 0 && !settings.full_level;
        const bool bends = settings.pitch_depth != 0;
        const bool noisy = settings.noise || (trembles && settings.level_wave == Wave::Noise) ||
                           (bends && settings.pitch_wave == Wave::Noise);
        const auto put = [n](uint64_t& set, bool member) {
            set = (set & ~(uint64_t{1} << n)) | uint64_t{member} << n;
        };
        put(tremolo_, trembles);
        put(vibrato_, bends);
        put(noisy_, noisy);
        // Derives the bit from the attenuation, because a loaded state does not contain sounding_.
        put(sounding_, channels_[n].attenuation != AicaChannel::silent);
        // Makes next_sample() call follow_loop(), because the end of the loop may have changed.
        channels_[n].straight_until = 0;
        // Must come last, because set_up() reads sounding_ and tremolo_.
        set_up(n);
    });
}

// Calculates a channel's values in `path_` from its registers and envelopes.
void AicaChannels::set_up(uint32_t n) {
    const AicaChannelSettings& settings = settings_[n];
    const bool sounds = in(sounding_, n);
    // play_at_once() also runs over silent channels, so these need a pitch and a volume of 0.
    path_.pitch[n] = sounds ? settings.pitch : 0;
    path_.lfo_speed[n] = settings.lfo_speed;
    path_.lfo_runs[n] = settings.lfo_held ? 0 : ~0u;
    path_.filtered[n] = settings.filtered ? -1 : 0;
    path_.tune_filter(n, channels_[n].cutoff, settings.resonance);
    // With tremolo, the volume is calculated again before each sample, so the 0 is not used.
    path_.volume[n] = !sounds || in(tremolo_, n) ? 0 : volume(n);
    path_.left[n] = settings.output.left;
    path_.right[n] = settings.output.right;
    path_.effect[n] = settings.effect;
}

// --- On and off

void AicaChannels::key() {
    read_registers();
    for (uint32_t n = 0; n < channels; ++n) {
        AicaChannel& channel = channels_[n];
        // A channel with bit 14 set that is not in its release plays on without a restart. One
        // that is fading out or has stopped starts from the beginning.
        if (!bit(regs_[n * channel_size], 14))
            channel.level_stage = channel.filter_stage = Stage::Release;
        else if (channel.level_stage == Stage::Release)
            start(n);
    }
}

void AicaChannels::start(uint32_t n) {
    channels_[n] = {};
    channels_[n].level_stage = Stage::Attack;
    // As 64 steps halve the level, 640 starts the attack at 1/1024 of the full level.
    channels_[n].attenuation = AicaChannel::first_attenuation;
    channels_[n].cutoff = settings_[n].cutoffs[0];
    // The bit must be set before set_up(), which would otherwise give the channel no pitch and no
    // volume.
    sounding_ |= uint64_t{1} << n;
    path_.restart(n);
    set_up(n);
    load_samples(n);
    channels_[n].straight_until = 0;
}

void AicaChannels::stop(uint32_t n) {
    channels_[n].position = 0;
    channels_[n].level_stage = Stage::Release;
    channels_[n].attenuation = AicaChannel::silent;
    sounding_ &= ~(uint64_t{1} << n);
    path_.phase[n] = path_.pitch[n] = 0;
    path_.volume[n] = 0;
}

uint16_t AicaChannels::monitor(uint32_t number, bool filter_envelope) const {
    const AicaChannel& channel = channels_[number];
    const auto stage = static_cast<uint32_t>(filter_envelope ? channel.filter_stage : channel.level_stage);
    const uint32_t level = filter_envelope ? channel.cutoff : channel.attenuation;
    // The level takes up 13 bits, with the stage above it and the loop flag in bit 15. Stage 1
    // with a level of 0x280 and the flag set gives 0xA280.
    return static_cast<uint16_t>(uint32_t{channel.loop_end_reached} << 15 | stage << 13 | level);
}

// --- One sample

void AicaChannels::play(StereoSum& output, AicaDsp::Sends& sends) {
    constexpr int many = 28;  // with fewer channels, play_in_turn() is faster
    read_registers();
    // The channels share one noise generator. With two noisy channels, working step by step could
    // hand out its numbers in another order than play_in_turn() does.
    if (at_once && std::popcount(sounding_) >= many && std::popcount(sounding_ & noisy_) < 2)
        play_at_once(output, sends);
    else
        play_in_turn(output, sends);
    ++sample_number_;
}

void AicaChannels::play_in_turn(StereoSum& output, AicaDsp::Sends& sends) {
    for_each(sounding_, [&](uint32_t n) {
        if (in(tremolo_, n)) path_.volume[n] = volume(n);
        const int32_t sample = path_.amplify(n, path_.filter(n, path_.interpolate(n)));
        output.left += path_.to_left(n, sample);
        output.right += path_.to_right(n, sample);
        sends[settings_[n].effect_input] += path_.to_effect(n, sample);

        move_envelopes(n);
        // Reads sounding_ again, since the loop runs over a copy of the set. A channel ended by
        // stop() must keep its pitch of 0.
        if (in(vibrato_ & sounding_, n)) path_.pitch[n] = pitch_with_vibrato(n);
        path_.advance(n);
        next_samples(n);
    });
}

// Does the same as play_in_turn(), but finishes each step for all channels before the next step.
void AicaChannels::play_at_once(StereoSum& output, AicaDsp::Sends& sends) {
    if (sounding_ == 0) return;
    for_each(sounding_ & tremolo_, [&](uint32_t n) { path_.volume[n] = volume(n); });
    Row<int32_t> samples, sent;
    for (uint32_t n = 0; n < channels; ++n) samples[n] = path_.interpolate(n);
    for (uint32_t n = 0; n < channels; ++n) samples[n] = path_.filter(n, samples[n]);
    for (uint32_t n = 0; n < channels; ++n) samples[n] = path_.amplify(n, samples[n]);
    StereoSum sum;
    for (uint32_t n = 0; n < channels; ++n) {
        sum.left += path_.to_left(n, samples[n]);
        sum.right += path_.to_right(n, samples[n]);
        sent[n] = path_.to_effect(n, samples[n]);
    }
    output.left += sum.left;
    output.right += sum.right;
    // Adds one channel after another, because several channels can send to the same input.
    for (uint32_t n = 0; n < channels; ++n) sends[settings_[n].effect_input] += sent[n];

    if (EnvelopeRate::any_moves(sample_number_)) for_each(sounding_, [&](uint32_t n) { move_envelopes(n); });
    for_each(sounding_ & vibrato_, [&](uint32_t n) { path_.pitch[n] = pitch_with_vibrato(n); });
    for (uint32_t n = 0; n < channels; ++n) path_.advance(n);
    next_samples();
}

}  // namespace ivra
