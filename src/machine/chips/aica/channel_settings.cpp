/*
 * Turns the raw registers of one channel into the values from which it is played. The constructor
 * makes a single pass over the channel's registers, from the sample format to the output gains.
 * The result is a snapshot, so it must be built again after a register changes, which AicaChannels
 * does for the channels marked in changed_. The pitch is decoded before the envelopes because it
 * also sets their rates.
 */
#include "machine/chips/aica/channel_settings.h"

#include <algorithm>

namespace ivra {

using namespace aica;

namespace {

constexpr std::array<uint32_t, 32> lfo_speeds = {
    16448,  18808,   21959,   26379,   33026,   37786,   44150,   53092,   66576,   76260,   89240,
    107546, 135300,  155344,  182361,  220752,  279620,  322638,  381300,  466033,  599186,  699050,
    838860, 1048576, 1398101, 1677721, 2097152, 2796202, 4194304, 5592405, 8388608, 16777216};

// With this cutoff or a higher one, and without resonance, the filter has no effect.
constexpr uint16_t open_filter = 0x1FF8;
constexpr uint8_t no_resonance = 4;

}  // namespace

AicaChannelSettings::AicaChannelSettings(const AicaRegisters& regs, uint32_t channel) {
    const auto reg = [&](uint32_t offset) { return regs[channel * channel_size + offset]; };

    const uint16_t control = reg(0x00);
    noise = bit(control, 10);
    loops = bit(control, 9);
    format = static_cast<Format>(bits(control, 7, 2));
    is_adpcm = !noise && format >= Format::Adpcm;
    start = uint32_t{bits(control, 0, 7)} << 16 | reg(0x04);
    loop_start = reg(0x08);
    // The end of an ADPCM stream is rounded up to a multiple of four samples.
    loop_end = format == Format::AdpcmStream ? (reg(0x0C) + 3u) & ~3u : reg(0x0C);

    const uint16_t pitch_register = reg(0x18);
    const uint32_t octave = bits(pitch_register, 11, 4), fraction = bits(pitch_register, 0, 10);
    // Flipping the top bit of the signed four-bit octave maps -8 to 7 onto shifts of 0 to 15.
    // Octave 0 with fraction 0 gives 0x400 << 8 = 0x40000, and octave -1 gives half of that.
    pitch = (0x400 | fraction) << (octave ^ 8);

    const uint16_t lfo = reg(0x1C);
    lfo_held = bit(lfo, 15);
    lfo_speed = lfo_speeds[bits(lfo, 10, 5)];
    pitch_wave = static_cast<Wave>(bits(lfo, 8, 2));
    pitch_depth = static_cast<uint8_t>(bits(lfo, 5, 3));
    level_wave = static_cast<Wave>(bits(lfo, 3, 2));
    level_depth = static_cast<uint8_t>(bits(lfo, 0, 3));

    // High notes have faster envelopes, unless the scaling is off.
    const uint16_t decay = reg(0x10), release = reg(0x14), filter_attack = reg(0x40),
                   filter_release = reg(0x44);
    const uint32_t scaling = bits(release, 10, 4);
    const int32_t octaves = sign_extend(octave, 4) + static_cast<int32_t>(scaling);
    // Octave 2 with a scaling of 3 and a fraction of 0x200 gives 5 * 2 + 1 = 11. A negative sum of
    // octaves counts as zero, but the top bit of the fraction is still added.
    const uint32_t faster =
        scaling == 15 ? 0 : static_cast<uint32_t>(std::max(0, octaves * 2)) + (fraction >> 9);
    const auto rate = [&](uint16_t value, unsigned low) { return EnvelopeRate(bits(value, low, 5), faster); };
    level_rates = {rate(decay, 0), rate(decay, 6), rate(decay, 11), rate(release, 0)};
    filter_rates = {rate(filter_attack, 8), rate(filter_attack, 0), rate(filter_release, 8),
                    rate(filter_release, 0)};
    decay_level = bits(release, 5, 5);
    attack_ends_at_loop = bit(release, 14);
    for (uint32_t i = 0; i < cutoffs.size(); ++i) cutoffs[i] = reg(0x2C + i * 4) & 0x1FFF;

    const uint16_t level = reg(0x28);
    resonance = static_cast<uint8_t>(bits(level, 0, 5));
    const bool open = std::ranges::all_of(cutoffs, [](uint16_t cutoff) { return cutoff >= open_filter; });
    // All five cutoffs must be open to skip the filter, because its envelope moves from one to the
    // next.
    filtered = !bit(level, 5) && !(resonance == no_resonance && open);
    full_level = bit(level, 6);
    // A register value of 16 becomes 64 steps, which halve the level.
    attenuation = bits(level, 8, 8) * 4u;

    const uint16_t send = reg(0x20), direct = reg(0x24);
    effect = send_gain(bits(send, 4, 4));
    effect_input = static_cast<uint8_t>(bits(send, 0, 4));
    output = panned_gain(bits(direct, 8, 4), regs.mono() ? 0 : bits(direct, 0, 5));
}

}  // namespace ivra
