#include "machine/chips/aica/dsp.h"

#include <algorithm>
#include <bit>

namespace ivra {

using namespace aica;

namespace {

constexpr int32_t low_24(int32_t value) {
    return sign_extend(static_cast<uint32_t>(value), 24);
}
constexpr int32_t limit_24(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, -0x800000, 0x7FFFFF));
}

AicaDspStep decode_step(uint8_t number, const std::array<uint16_t, 4>& words) {
    const auto [w0, w1, w2, w3] = words;
    const bool reaches_memory = number % 2 == 1;
    return {
        .iwt = bit(w1, 6),
        .twt = bit(w0, 8),
        .xsel = bit(w1, 15),
        .zero = bit(w2, 1),
        .bsel = bit(w2, 0),
        .negb = bit(w2, 2),
        .yrl = bit(w2, 3),
        .frcl = bit(w2, 6),
        .mrd = reaches_memory && bit(w2, 13),
        .mwt = reaches_memory && bit(w2, 14),
        .table = bit(w2, 15),
        .adreb = bit(w3, 8),
        .nxadr = bit(w3, 7),
        .nofl = bit(w3, 15),
        .adrl = bit(w2, 7),
        .ewt = bit(w2, 12),
        .number = number,
        .ira = static_cast<uint8_t>(bits(w1, 7, 6)),
        .iwa = static_cast<uint8_t>(bits(w1, 1, 5)),
        .tra = static_cast<uint8_t>(bits(w0, 9, 7)),
        .twa = static_cast<uint8_t>(bits(w0, 1, 7)),
        .shift = static_cast<uint8_t>(bits(w2, 4, 2)),
        .ysel = static_cast<uint8_t>(bits(w1, 13, 2)),
        .masa = static_cast<uint8_t>(bits(w3, 9, 6)),
        .ewa = static_cast<uint8_t>(bits(w2, 8, 4)),
    };
}

}  // namespace

void AicaDsp::reset() {
    state_ = {};
    decoded_ = false;
}

void AicaDsp::decode_program() {
    decoded_ = true;
    length_ = 0;
    bool empty = true, empty_before = false;
    for (uint32_t number = 0; number < program_.size(); ++number) {
        std::array<uint16_t, 4> words;
        for (uint32_t i = 0; i < 4; ++i) words[i] = regs_[program + number * 16 + i * 4];
        const bool empty_now = (words[0] | words[1] | words[2] | words[3]) == 0;
        // Of empty steps in a row only the first one changes anything.
        if (!empty_now || !empty_before)
            program_[length_++] = decode_step(static_cast<uint8_t>(number), words);
        empty &= empty_now;
        empty_before = empty_now;
    }
    if (empty) length_ = 0;
}

// --- Running

void AicaDsp::run(const Sends& sends, Stereo external) {
    for (uint32_t i = 0; i < inputs; ++i) state_.mixs[i] = std::clamp(sends[i], -0x80000, 0x7FFFF) * 16;
    state_.exts = {external.left, external.right};
    if (!decoded_) decode_program();
    for (uint32_t i = 0; i < length_; ++i) run_step(program_[i]);
    --state_.mdec_ct;
}

inline int32_t AicaDsp::input(uint32_t number) const {
    if (number < 32) return state_.mems[number];
    if (number < 48) return state_.mixs[number - 32];
    if (number < 50) return state_.exts[number - 48] * 256;
    return 0;
}

inline int32_t AicaDsp::factor(const AicaDspStep& step) const {
    switch (step.ysel) {
        case 0: return state_.frc;
        case 1: return static_cast<int16_t>(regs_[coefficients + step.number * 4u]) >> 3;
        case 2: return state_.yreg >> 11;
        default: return state_.yreg >> 4 & 0xFFF;
    }
}

inline int32_t AicaDsp::shifted_acc(uint32_t shift) const {
    const int64_t acc = state_.acc;
    switch (shift) {
        case 0: return limit_24(acc);
        case 1: return limit_24(acc * 2);
        case 2: return low_24(static_cast<int32_t>(acc * 2));
        default: return low_24(state_.acc);
    }
}

void AicaDsp::run_step(const AicaDspStep& step) {
    State& s = state_;
    const int32_t in = input(step.ira);
    if (step.iwt) s.mems[step.iwa] = s.reads[step.number & 3];

    const int32_t temp = s.temp[(step.tra + s.mdec_ct) & 0x7F];
    const int32_t b = step.zero ? 0 : step.bsel ? s.acc : temp;
    const int64_t product = int64_t{step.xsel ? in : temp} * factor(step) >> 12;
    if (step.yrl) s.yreg = in;

    const int32_t shifted = shifted_acc(step.shift);
    s.acc = static_cast<int32_t>(product + (step.negb ? -int64_t{b} : b));

    if (step.twt) s.temp[(step.twa + s.mdec_ct) & 0x7F] = shifted;
    if (step.frcl) s.frc = step.shift == 3 ? shifted & 0xFFF : shifted >> 11;
    if (step.mrd || step.mwt) access_memory(step, shifted);
    if (step.adrl) s.adrs = (step.shift == 3 ? shifted >> 12 : in >> 16) & 0xFFF;
    if (step.ewt) s.efreg[step.ewa] = static_cast<int16_t>(shifted >> 8);
}

// --- The ring in the wave RAM

void AicaDsp::access_memory(const AicaDspStep& step, int32_t shifted) {
    uint32_t word = regs_[memory_offsets + step.masa * 4u];
    if (step.adreb) word += static_cast<uint32_t>(state_.adrs);
    if (step.nxadr) ++word;
    const uint32_t ring = regs_[ring_buffer];
    word = step.table ? word & 0xFFFF : (word + state_.mdec_ct) & ((0x2000u << bits(ring, 13, 2)) - 1);
    const uint32_t address = (bits(ring, 0, 12) << 11) + word * 2;

    if (step.mrd) {
        const uint16_t value = memory_.read16(address);
        state_.reads[(step.number + 2) & 3] = step.nofl ? static_cast<int16_t>(value) * 256 : unpack(value);
    }
    if (step.mwt) memory_.write16(address, step.nofl ? static_cast<uint16_t>(shifted >> 8) : pack(shifted));
}

int32_t AicaDsp::unpack(uint16_t packed) {
    const uint32_t exponent = bits(packed, 11, 4);
    uint32_t value = (bit(packed, 15) ? 0xC0000000 : 0) | uint32_t{bits(packed, 0, 11)} << 19;
    if (exponent < 12) value ^= 0x40000000;  // a leading bit that is not stored
    return static_cast<int32_t>(value) >> (std::min(exponent, 11u) + 8);
}

uint16_t AicaDsp::pack(int32_t sample) {
    const auto size = static_cast<uint32_t>(sample < 0 ? ~sample : sample);
    const auto exponent = std::min(static_cast<uint32_t>(std::countl_zero(size)) - 9, 12u);
    const uint32_t mantissa = size >> (11 - std::min(exponent, 11u)) & 0x7FF;
    return static_cast<uint16_t>((exponent << 11 | mantissa) ^ (sample < 0 ? 0x87FF : 0));
}

// --- Registers. Numbers of 24 bits take two, the lower one with 8 bits.

uint16_t AicaDsp::read(uint32_t offset) const {
    const auto half = [&](int32_t value, unsigned low_bits) {
        return static_cast<uint16_t>(offset & 4 ? value >> low_bits : value & ((1 << low_bits) - 1));
    };
    const uint32_t number = offset / 8;
    if (offset < 0x400) return half(state_.temp[number], 8);
    if (offset < 0x500) return half(state_.mems[number - 0x80], 8);
    if (offset < 0x580) return half(state_.mixs[number - 0xA0] >> 4, 4);
    if (offset < 0x5C0) return static_cast<uint16_t>(state_.efreg[(offset - 0x580) / 4]);
    return static_cast<uint16_t>(state_.exts[(offset - 0x5C0) / 4]);
}

void AicaDsp::write(uint32_t offset, uint16_t value) {
    const auto set_half = [&](int32_t& whole) {
        const auto old = static_cast<uint32_t>(whole);
        whole = low_24(static_cast<int32_t>(offset & 4 ? (old & 0xFF) | uint32_t{value} << 8
                                                       : (old & ~0xFFu) | (value & 0xFF)));
    };
    const uint32_t number = offset / 8;
    if (offset < 0x400)
        set_half(state_.temp[number]);
    else if (offset < 0x500)
        set_half(state_.mems[number - 0x80]);
    else if (offset >= 0x580 && offset < 0x5C0)
        state_.efreg[(offset - 0x580) / 4] = static_cast<int16_t>(value);
}

}  // namespace ivra
