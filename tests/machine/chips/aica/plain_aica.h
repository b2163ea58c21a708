// A second AICA for tests, written to be simple instead of fast. The class Aica must make the same sound.
// PlainAica has no timers, interrupts or DMA.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "base/bytes.h"

namespace ivra {

// Registers are kept as written and decoded anew at each use. `write` starts and releases
// channels, and `sample` moves everything on by one sample: `play` adds each sounding channel to
// the sums and to the effect inputs, `run_effects` works on these inputs, and its outputs join the
// sums. To compare this class with another, both need the same writes between the same samples, as
// the envelopes, the ring buffer and the noise depend on how many samples came before.
class PlainAica {
public:
    // An attenuation of 0x1FFF marks a channel that is stopped. Level stage 3 is both the release
    // and the state of rest, so a new channel can be started at once.
    struct Channel {
        // `phase` is the fraction of a position, where 0x40000 is a whole one.
        uint32_t phase = 0, position = 0, attenuation = 0x1FFF, cutoff = 0, lfo_phase = 0;
        // `play` interpolates between `current` and `next`. The other values belong to ADPCM: the
        // present step size, and the step size and sample from just before the loop start.
        int32_t current = 0, next = 0, step = 0, loop_step = 0, loop_sample = 0;
        uint32_t level_stage = 3, filter_stage = 0;
        bool loop_known = false, loop_end_reached = false;
        // The last two outputs of the filter and the fraction lost in rounding, which the next
        // sample makes up for.
        int32_t y1 = 0, y2 = 0, rest = 0;
    };

    // The RAM needs 2 MB, or 8 MB if bit 9 of register 0x2800 gets set, because addresses are
    // wrapped to these sizes and not to the size of the vector.
    explicit PlainAica(std::vector<uint8_t> wave_ram) : ram(std::move(wave_ram)) {}

    void write(uint32_t offset, uint16_t value) {
        reg(offset) = value;
        if (offset >= 0x2000 || offset % 0x80 != 0 || !bit(value, 15)) return;
        // Bit 15 of a channel's first register is a command and is not kept. It applies bit 14 of
        // all 64 channels, so several channels can be prepared first and then started together by
        // one write.
        reg(offset) &= 0x7FFF;
        for (uint32_t n = 0; n < 64; ++n) key(n);
    }

    std::array<int16_t, 2> sample(int16_t left, int16_t right) {
        sum_ = {};
        sends_ = {};
        for (uint32_t n = 0; n < 64; ++n)
            if (channels[n].attenuation != 0x1FFF) play(n);
        // Each input is limited to 20 bits and then scaled to the 24 bits the effects work with.
        // The two external samples go from 16 to 24 bits.
        for (uint32_t i = 0; i < 16; ++i) inputs_[32 + i] = std::clamp(sends_[i], -0x80000, 0x7FFFF) * 16;
        inputs_[48] = left * 256;
        inputs_[49] = right * 256;
        run_effects();
        // Counted after the channels have played, so the very first sample sees 0, an even count
        // at which fast envelopes move.
        ++count_;
        for (uint32_t i = 0; i < 18; ++i) {
            const int32_t output = i < 16 ? effects_[i] : i == 16 ? left : right;
            add_panned(output * 16, reg(0x2000 + i * 4));
        }
        // The master volume also halves with every two steps. The shift by 6 includes the four
        // fraction bits of the sums: at one step, 32767 * 16 * 3 >> 6 is 24575.
        const int32_t steps = 15 - (reg(0x2800) & 15);
        std::array<int16_t, 2> result;
        for (uint32_t side = 0; side < 2; ++side) {
            const int32_t scaled = sum_[side] * (4 - steps % 2) >> (steps / 2 + 6);
            result[side] = static_cast<int16_t>(std::clamp(scaled, -32768, 32767));
        }
        return result;
    }

    // Registers are 16 bits wide but lie four bytes apart. Offsets must stay below 0x4000.
    uint16_t& reg(uint32_t offset) { return regs_[offset / 4]; }

    std::vector<uint8_t> ram;
    std::array<Channel, 64> channels;

private:
    // --- Wave RAM
    uint8_t& byte(uint32_t address) { return ram[address & (bit(reg(0x2800), 9) ? 0x7FFFFF : 0x1FFFFF)]; }
    int16_t half(uint32_t address) { return static_cast<int16_t>(byte(address) | byte(address + 1) << 8); }
    // All channels draw from this one generator, so the order of the draws is part of the result.
    uint32_t noise() { return noise_ = noise_ * 1103515245 + 12345; }

    // --- Volumes. Every two steps halve the volume.
    static int32_t lowered(int32_t sample, uint32_t level, uint32_t steps) {
        // Level 15 lowers nothing, and each level below it counts as one more step. Level 0 is
        // silence instead of 15 steps. From 28 steps on the result is 0 as well, which is why
        // `add_panned` uses 32 steps to silence a side.
        steps += 15 - level;
        if (level == 0 || steps / 2 + 2 > 15) return 0;
        return (4 - static_cast<int32_t>(steps % 2)) * sample >> (steps / 2 + 2);
    }
    void add_panned(int32_t sample, uint32_t levels) {
        // Pan values below 16 lower the left side and the others lower the right side: 0x12 lowers
        // the right by two steps, to a half. Mono acts as a pan of 0, with both sides at full
        // level.
        const uint32_t pan = bit(reg(0x2800), 15) ? 0 : levels & 31, level = levels >> 8 & 15;
        const uint32_t left = pan < 15 ? pan : pan == 15 ? 32 : 0;
        const uint32_t right = pan <= 16 ? 0 : pan < 31 ? pan - 16 : 32;
        sum_[0] += lowered(sample, level, left);
        sum_[1] += lowered(sample, level, right);
    }

    // --- Channels
    void key(uint32_t n) {
        Channel& c = channels[n];
        if (!bit(reg(n * 0x80), 14)) {
            c.level_stage = c.filter_stage = 3;
        } else if (c.level_stage == 3) {
            // Only a released or stopped channel gets here. The reset also clears the loop state
            // and the filter's memory. The step has to be set before `load`, which decodes the
            // first ADPCM sample with it.
            c = {};
            c.level_stage = 0;
            c.attenuation = 640;
            c.step = 0x7F;
            c.cutoff = reg(n * 0x80 + 0x2C) & 0x1FFF;
            load(n);
        }
    }

    // Leaves `loop_end_reached` as it is, so the end of the sound can still be seen afterwards.
    static void stop(Channel& c) {
        c.phase = c.position = 0;
        c.level_stage = 3;
        c.attenuation = 0x1FFF;
    }

    static void decode(int32_t& sample, int32_t& step, uint32_t nibble) {
        constexpr std::array<int32_t, 8> growth = {230, 230, 230, 230, 307, 409, 512, 614};
        // Bit 3 is the sign, and the other bits choose an odd number of eighths of the step. With
        // a step of 127, nibble 4 moves the sample by 127 * 9 / 8 = 142, and the step becomes 127
        // * 307 >> 8 = 152.
        const int32_t eighths = step * (static_cast<int32_t>(nibble & 7) * 2 + 1);
        const int32_t difference = eighths > 0x3FFFF ? 0x7FFF : eighths / 8;
        sample = std::clamp(nibble & 8 ? sample - difference : sample + difference, -32768, 32767);
        step = std::clamp(step * growth[nibble & 7] >> 8, 0x7F, 0x6000);
    }

    // Must run once for each position, in order, since an ADPCM sample builds on the one before
    // it.
    void load(uint32_t n) {
        Channel& c = channels[n];
        const uint32_t control = reg(n * 0x80), format = control >> 7 & 3;
        const uint32_t start = (control & 0x7F) << 16 | reg(n * 0x80 + 4);
        const uint32_t loop_start = reg(n * 0x80 + 8), loop_end = end(n);
        uint32_t ahead = c.position + 1;
        // At the last position, interpolation leads to the loop start: with a loop from 2 to 4,
        // position 3 is followed by 2.
        if (ahead >= loop_end && loop_start < loop_end) ahead = loop_start;
        if (bit(control, 10)) {
            c.current = static_cast<int32_t>(noise()) >> 16;
            c.next = static_cast<int32_t>(noise()) >> 16;
        } else if (format == 0) {
            c.current = half((start & ~1u) + c.position * 2);
            c.next = half((start & ~1u) + ahead * 2);
        } else if (format == 1) {
            c.current = static_cast<int8_t>(byte(start + c.position)) * 256;
            c.next = static_cast<int8_t>(byte(start + ahead)) * 256;
        } else {
            const auto nibble = [&](uint32_t i) { return byte(start + i / 2) >> i % 2 * 4 & 15u; };
            // This has to happen before the nibble is decoded. The first visit to the loop start
            // saves the decoder's state. On later visits, format 2 takes it back, while format 3
            // keeps decoding from where it is.
            if (c.position == loop_start) {
                if (!c.loop_known) {
                    c.loop_known = true;
                    c.loop_step = c.step;
                    c.loop_sample = c.current;
                } else if (format == 2) {
                    c.step = c.loop_step;
                    c.current = c.loop_sample;
                }
            }
            decode(c.current, c.step, nibble(c.position));
            // The sample ahead is decoded with a copy of the step, so the channel's own state
            // moves on only when that position is reached. If the loop start lies ahead, decoding
            // begins from the saved state.
            const bool from_loop = format == 2 && ahead == loop_start && c.loop_known;
            int32_t step = from_loop ? c.loop_step : c.step;
            c.next = from_loop ? c.loop_sample : c.current;
            decode(c.next, step, nibble(ahead));
        }
    }
    // Format 3 rounds the end up to a multiple of four, so 5 becomes 8.
    uint32_t end(uint32_t n) {
        const uint32_t value = reg(n * 0x80 + 0xC);
        return (reg(n * 0x80) >> 7 & 3) == 3 ? (value + 3) & ~3u : value;
    }

    void play(uint32_t n) {
        Channel& c = channels[n];
        const auto r = [&](uint32_t offset) -> uint32_t { return reg(n * 0x80 + offset); };
        // The upper 14 bits of the fraction. A phase of 0x20000 gives 0x2000, halfway between the
        // two samples. The result gets four fraction bits.
        const auto between = static_cast<int32_t>(c.phase >> 4 & 0x3FFF);
        int32_t sample = (((0x4000 - between) * c.current + between * c.next) >> 14) * 16;
        sample = filter(n, sample);
        if (!bit(r(0x28), 6)) {
            // 64 units of attenuation halve the volume, with a straight line in between. The
            // envelope, the volume in 0x28 and the LFO simply add up, and above 959 nothing is
            // heard.
            uint32_t attenuation = c.attenuation + 4 * (r(0x28) >> 8);
            if (const uint32_t depth = r(0x1C) & 7) attenuation += wave(c, r(0x1C) >> 3 & 3) >> (7 - depth);
            sample = attenuation > 959
                         ? 0
                         : sample * static_cast<int32_t>(128 - attenuation % 64) >> (attenuation / 64 + 7);
        }
        add_panned(sample, r(0x24));
        sends_[r(0x20) & 15] += lowered(sample, r(0x20) >> 4 & 15, 0);

        const uint32_t level_rates[] = {r(0x10), r(0x10) >> 6, r(0x10) >> 11, r(0x14)};
        // The envelopes move after the sample was made, so a change is first heard in the next
        // one. This move can stop the channel, which then must not advance.
        if (const uint32_t rate = rate_of(n, level_rates[c.level_stage])) move_level(c, r(0x14), rate);
        const uint32_t filter_rates[] = {r(0x40) >> 8, r(0x40), r(0x44) >> 8, r(0x44)};
        if (const uint32_t rate = rate_of(n, filter_rates[c.filter_stage]))
            move_filter(c, r(0x30 + c.filter_stage * 4) & 0x1FFF, rate);
        if (c.attenuation != 0x1FFF) advance(n);
    }

    uint32_t wave(const Channel& c, uint32_t kind) {
        const bool second_half = bit(c.lfo_phase, 31);
        if (kind == 0) return c.lfo_phase >> 24;
        if (kind == 1) return second_half ? 0xFF : 0;
        if (kind == 2) return (c.lfo_phase >> 23 & 0xFF) ^ (second_half ? 0xFF : 0);
        return noise() >> 16 & 0xFF;
    }

    int32_t filter(uint32_t n, int32_t sample) {
        Channel& c = channels[n];
        const uint32_t control = reg(n * 0x80 + 0x28);
        const auto q = static_cast<int32_t>(control & 31);
        // The filter is only skipped for this resonance setting if all five cutoff registers are
        // at the top, wherever the filter envelope is now.
        bool open = q == 4;
        for (uint32_t i = 0; i < 5; ++i) open &= (reg(n * 0x80 + 0x2C + i * 4) & 0x1FFF) > 0x1FF7;
        if (bit(control, 5) || open) return sample;
        // The cutoff is a small floating-point number with 4 bits of exponent and 9 bits of
        // mantissa below an implied 1. For 0x1C00, `e` is 14, `m` is 0x200 and `f` is 1 << 28.
        const uint32_t e = c.cutoff >> 9;
        const int64_t m = 0x200 | (c.cutoff & 0x1FF), f = m << e << 5;
        const int64_t b = ((m << 2 * e) * ((m - 1) >> 3)) >> 17;
        const int64_t resonance = q <= 4    ? 2048 - 512 * q
                                  : q <= 12 ? -256 * (q - 4)
                                  : q <= 20 ? -2048 - 128 * (q - 12)
                                            : -3072 - 64 * (q - 20);
        const int64_t g = f + resonance * f / 4096;
        // A recursive filter in which 1 << 30 stands for 1. For a steady input it settles at the
        // negated input. `rest` is zero or negative, so subtracting it adds back the fraction that
        // the last shift cut off, except at the lowest exponent.
        const int64_t sum = ((int64_t{1} << 31) - b - g) * c.y1 - b * sample -
                            ((int64_t{1} << 30) - g) * c.y2 - (e != 0 ? c.rest : 0);
        const int64_t y = sum >> 30;
        c.rest = static_cast<int32_t>(y * (int64_t{1} << 30) - sum);
        c.y2 = c.y1;
        return c.y1 = static_cast<int32_t>(std::clamp<int64_t>(y, -0x80000, 0x7FFFF));
    }

    // --- Envelopes
    uint32_t rate_of(uint32_t n, uint32_t rate) {  // 0 if the envelope does not move at this sample
        // A rate of 0 holds the envelope still, even if scaling would add to it.
        if ((rate & 31) == 0) return 0;
        const uint32_t scaling = reg(n * 0x80 + 0x14) >> 10 & 15, pitch = reg(n * 0x80 + 0x18);
        uint32_t result = (rate & 31) * 2;
        if (scaling != 15) {
            // Higher notes have faster envelopes. A rate of 20 with a scaling of 2, octave 1 and
            // pitch bit 9 set gives 40 + 6 + 1 = 47. A negative sum counts as 0.
            const int32_t octave = sign_extend(pitch >> 11, 4) + static_cast<int32_t>(scaling);
            result += static_cast<uint32_t>(std::max(0, octave * 2)) + (pitch >> 9 & 1);
        }
        result = std::min(result, 60u);
        if (result > 47) return count_ % 2 == 0 ? result : 0;
        // Slower rates get a turn only every 1 << shift samples: every 4096 samples at rate 2,
        // every second one at rate 47. The mask then picks which of eight such turns really move
        // the envelope.
        const uint32_t shift = 12 - ((result - 1) >> 2);
        const uint32_t chance = ((result - 1) & 3) * 8 + (count_ >> shift & 7);
        return count_ % (1u << shift) == 0 && bit(0xFFFDDDD5, chance) ? result : 0;
    }
    // Returns how far an envelope moves. From rate 48 on, the envelope moves at every second sample, and
    // `steps` contains two distances for each rate. The envelope uses them in turn.
    uint32_t step_of(uint32_t rate) const {
        constexpr std::array<std::array<uint8_t, 2>, 13> steps = {{{1, 1},
                                                                   {2, 1},
                                                                   {2, 2},
                                                                   {2, 2},
                                                                   {2, 2},
                                                                   {4, 2},
                                                                   {4, 4},
                                                                   {4, 4},
                                                                   {4, 4},
                                                                   {8, 4},
                                                                   {8, 8},
                                                                   {8, 8},
                                                                   {8, 8}}};
        return rate <= 47 ? 1 : steps[rate - 48][count_ / 2 % 2];
    }
    void move_level(Channel& c, uint32_t release, uint32_t rate) const {
        const uint32_t step = step_of(rate);
        if (c.level_stage == 0) {
            // Falls quickly at first and then ever more slowly. With a step of 8, 640 becomes 319
            // and then 159. The amount taken is at most the attenuation itself, so it ends at
            // exactly 0.
            if (c.attenuation != 0) c.attenuation -= 1 + c.attenuation * step / 16;
            if (c.attenuation == 0 && !bit(release, 14)) c.level_stage = 1;
            return;
        }
        // Passing 959 stops the channel in any of these stages. The first decay ends at a level
        // given in units of 32, so a level of 4 is reached at 128.
        c.attenuation += step;
        if (c.attenuation > 959)
            stop(c);
        else if (c.level_stage == 1 && c.attenuation / 32 >= (release >> 5 & 31))
            c.level_stage = 2;
    }
    void move_filter(Channel& c, uint32_t target, uint32_t rate) const {
        // The stage changes one move after the target was reached, and not beyond 2. Only a
        // release leads to stage 3. The distance is cut short so that the cutoff lands on its
        // target.
        if (c.cutoff == target)
            c.filter_stage += c.filter_stage < 2;
        else if (c.cutoff < target)
            c.cutoff += std::min(step_of(rate), target - c.cutoff);
        else
            c.cutoff -= std::min(step_of(rate), c.cutoff - target);
    }

    // --- Pitch and position
    void advance(uint32_t n) {
        constexpr std::array<uint32_t, 32> lfo_speeds = {
            16448,  18808,   21959,   26379,   33026,   37786,   44150,   53092,   66576,   76260,   89240,
            107546, 135300,  155344,  182361,  220752,  279620,  322638,  381300,  466033,  599186,  699050,
            838860, 1048576, 1398101, 1677721, 2097152, 2796202, 4194304, 5592405, 8388608, 16777216};
        Channel& c = channels[n];
        const uint32_t lfo = reg(n * 0x80 + 0x1C), pitch = reg(n * 0x80 + 0x18), depth = lfo >> 5 & 7;
        // Flipping the top bit of the signed octave turns -8 to 7 into shifts of 0 to 15. Octave 0
        // gives 0x400 << 8 = 0x40000, exactly one position for each sample.
        uint32_t speed = (0x400 | (pitch & 0x3FF)) << ((pitch >> 11 & 15) ^ 8);
        if (depth != 0) {
            // The LFO moves the speed by at most `part` in either direction. A `bend` of
            // 0x80000000 is the middle and leaves the speed as it was.
            const uint32_t p = c.lfo_phase, kind = lfo >> 8 & 3, part = speed >> (10 - depth);
            const uint32_t mirrored = static_cast<int32_t>(p - 0x40000000) < 0 ? ~0u : 0;
            const uint64_t bend = kind == 0   ? p - 0x80000000
                                  : kind == 1 ? (p < 0x80000000 ? ~0u : 0)
                                  : kind == 2 ? ~((p * 2 - 0x80000000) ^ mirrored)
                                              : noise() & 0xFFFF0000;
            speed = speed - part + static_cast<uint32_t>(part * bend * 2 >> 32);
        }
        c.phase += speed;
        c.lfo_phase = bit(lfo, 15) ? 0 : c.lfo_phase + lfo_speeds[lfo >> 10 & 31];
        // High pitches pass several positions in one sample. None may be left out, as each can be
        // the loop's start or end and ADPCM needs them all.
        for (; c.phase >= 0x40000; c.phase -= 0x40000)
            if (!next_position(n)) return stop(c);
    }
    bool next_position(uint32_t n) {
        Channel& c = channels[n];
        const uint32_t next = c.position + 1, loop_start = reg(n * 0x80 + 8), loop_end = end(n);
        // With bit 14 of 0x14 set, the attack lasts until the loop start, and until then the loop
        // end is ignored.
        const bool waits = bit(reg(n * 0x80 + 0x14), 14) && c.level_stage == 0;
        if (waits && next >= loop_start) c.level_stage = 1;
        if ((waits && next < loop_start) || next < loop_end) {
            c.position = next;
        } else if (loop_end >= loop_start) {
            c.loop_end_reached = true;
            if (!bit(reg(n * 0x80), 9)) return false;
            c.position = loop_start;
        } else if (next < loop_start) {
            // Here the loop end lies before the loop start. The channel plays on past the end and
            // stops at the loop start.
            c.position = next;
        } else {
            c.loop_end_reached = true;
            return false;
        }
        load(n);
        return true;
    }

    // --- Effects
    void run_effects() {
        bool empty = true;
        for (uint32_t i = 0; i < 0x200; ++i) empty &= reg(0x3400 + i * 4) == 0;
        for (uint32_t i = 0; i < 128 && !empty; ++i) run_step(i);
        // The ring moves even without a program. Unsigned wrapping does no harm, because the sizes
        // it is masked to are powers of two.
        --ring_;
    }

    void run_step(uint32_t i) {
        const uint32_t w0 = reg(0x3400 + i * 16), w1 = reg(0x3404 + i * 16), w2 = reg(0x3408 + i * 16),
                       w3 = reg(0x340C + i * 16);
        // Taken before the next line can replace the same input. That line picks up what was read
        // from the wave RAM two steps earlier.
        const int32_t input = inputs_[w1 >> 7 & 63];
        if (bit(w1, 6)) inputs_[w1 >> 1 & 31] = reads_[i & 3];
        const int32_t temp = temp_[(w0 / 512 + ring_) & 127];
        const int64_t b = bit(w2, 1) ? 0 : bit(w2, 0) ? acc_ : temp;
        const int32_t factors[] = {frc_, static_cast<int16_t>(reg(0x3000 + i * 4)) >> 3, y_ >> 11,
                                   y_ >> 4 & 0xFFF};
        const int64_t product = int64_t{bit(w1, 15) ? input : temp} * factors[w1 >> 13 & 3] >> 12;
        if (bit(w2, 3)) y_ = input;

        const uint32_t shift = w2 >> 4 & 3;
        // `shifted` comes from the accumulator as the previous step left it, so a result is stored
        // one step after it was calculated. Shifts 0 and 1 limit it to 24 bits, and 2 and 3 let it
        // wrap.
        const int64_t doubled = shift == 1 || shift == 2 ? int64_t{acc_} * 2 : acc_;
        const int32_t shifted = shift < 2
                                    ? static_cast<int32_t>(std::clamp<int64_t>(doubled, -0x800000, 0x7FFFFF))
                                    : sign_extend(static_cast<uint32_t>(doubled), 24);
        acc_ = static_cast<int32_t>((bit(w2, 2) ? -b : b) + product);

        if (bit(w0, 8)) temp_[(w0 / 2 + ring_) & 127] = shifted;
        if (bit(w2, 6)) frc_ = shift == 3 ? shifted & 0xFFF : shifted >> 11;
        // Comes before the update of `address_`, so a new address counts from a later step on.
        if (i % 2 == 1) access_memory(i, w2, w3, shifted);
        if (bit(w2, 7)) address_ = static_cast<uint32_t>(shift == 3 ? shifted >> 12 : input >> 16) & 0xFFF;
        if (bit(w2, 12)) effects_[w2 >> 8 & 15] = static_cast<int16_t>(shifted >> 8);
    }

    void access_memory(uint32_t i, uint32_t w2, uint32_t w3, int32_t shifted) {
        const uint32_t place = reg(0x2804);
        uint32_t word = reg(0x3200 + (w3 >> 9 & 63) * 4) + (bit(w3, 8) ? address_ : 0) + bit(w3, 7);
        // The ring position falls by one each sample, so a value written at offset 0 is found at
        // offset 3 three samples later. Bit 15 of `w2` selects a fixed place instead.
        word = bit(w2, 15) ? word & 0xFFFF : (word + ring_) & ((0x2000u << (place >> 13 & 3)) - 1);
        const uint32_t address = (place << 11 & 0x7FF800) + word * 2;
        if (bit(w2, 13)) {
            const int16_t value = half(address);
            reads_[(i + 2) & 3] = bit(w3, 15) ? value * 256 : unpacked(static_cast<uint16_t>(value));
        }
        if (bit(w2, 14)) {
            const uint32_t value = bit(w3, 15) ? static_cast<uint32_t>(shifted >> 8) : packed(shifted);
            byte(address) = static_cast<uint8_t>(value);
            byte(address + 1) = static_cast<uint8_t>(value >> 8);
        }
    }
    static int32_t unpacked(uint32_t value) {
        const uint32_t exponent = value >> 11 & 15, sign = bit(value, 15) ? 0xC0000000 : 0;
        const uint32_t bits_31_to_19 = sign | (value & 0x7FF) << 19;
        if (exponent > 11) return static_cast<int32_t>(bits_31_to_19) >> 19;
        // A stored exponent up to 11 implies a leading bit that differs from the sign. 0x07FF
        // becomes 0x7FF80000 after the flip and 0x7FF800 after the shift by 8.
        return static_cast<int32_t>(bits_31_to_19 ^ 0x40000000) >> (exponent + 8);
    }
    static uint32_t packed(int32_t value) {
        // Negative numbers are packed as their complement and flipped back at the end: -1 has a
        // size of 0, which packs to 0x6000 and becomes 0xE7FF.
        const auto size = static_cast<uint32_t>(value < 0 ? ~value : value);
        uint32_t exponent = 0;
        while (exponent < 12 && !bit(size, 22 - exponent)) ++exponent;
        const uint32_t result = exponent << 11 | (size >> (exponent < 11 ? 11 - exponent : 0) & 0x7FF);
        return value < 0 ? result ^ 0x87FF : result;
    }

    std::array<uint16_t, 0x1000> regs_{};
    uint32_t noise_ = 0, count_ = 0;
    std::array<int32_t, 2> sum_;
    std::array<int32_t, 16> sends_;

    std::array<int32_t, 128> temp_{};
    // Inputs 0 to 31 are loaded from the wave RAM by the steps, 32 to 47 come from the channels,
    // and 48 and 49 are the external samples.
    std::array<int32_t, 64> inputs_{};
    std::array<int32_t, 4> reads_{};
    std::array<int16_t, 16> effects_{};
    int32_t acc_ = 0, frc_ = 0, y_ = 0;
    uint32_t address_ = 0, ring_ = 0;
};

}  // namespace ivra
