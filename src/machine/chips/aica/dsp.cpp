/*
 * Runs the effect program once per output sample and gives access to the working registers. run()
 * scales the inputs, then run_program() decodes the program if it has changed and executes it,
 * either translated or through run_step(). Both ways work on state_, so one can take over from the
 * other between two samples. Within a step, the stored results come from the accumulator as the
 * previous step left it.
 */
#include "machine/chips/aica/dsp.h"

#include <algorithm>

namespace ivra {

using namespace aica;

namespace {

// Wraps around, while limit_24() stops at the ends of the range: 0x800000 becomes -0x800000 here,
// but 0x7FFFFF there.
constexpr int32_t low_24(int32_t value) {
    return sign_extend(static_cast<uint32_t>(value), 24);
}
constexpr int32_t limit_24(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, -0x800000, 0x7FFFFF));
}

}  // namespace

void AicaDsp::reset() {
    state_ = {};
    decoded_ = false;
}

// --- Running

void AicaDsp::run(const Sends& sends, Stereo external) {
    for (uint32_t i = 0; i < inputs; ++i)
        state_.inputs[AicaDspState::mixs + i] = std::clamp(sends[i], -0x80000, 0x7FFFF) * 16;
    state_.inputs[AicaDspState::exts] = external.left * 256;
    state_.inputs[AicaDspState::exts + 1] = external.right * 256;
    run_program();
    // Moves the rings on by one sample. What was stored at offset 5 is found at offset 6 next
    // time.
    --state_.mdec_ct;
}

void AicaDsp::run_program() {
    if (!decoded_) {
        program_.decode(regs_);
        translator_.forget();
        decoded_ = true;
        samples_since_change_ = 0;
    }
    if (translated && translator_.ready()) return translator_.run(state_);
    for (const AicaDspStep& step : program_.steps()) run_step(step);
    // The equality holds just once after a change, so if ready() is still false afterwards, the
    // steps stay interpreted without a new attempt for every sample.
    if (translated && ++samples_since_change_ == settled) translator_.translate(program_.steps());
}

// A factor of 4096 stands for 1, since run_step() shifts the product right by 12. A coefficient
// register of 0x4000 becomes 0x800 and halves the value.
inline int32_t AicaDsp::factor(const AicaDspStep& step) const {
    switch (step.ysel) {
        case 0: return state_.frc;
        case 1: return static_cast<int16_t>(regs_[coefficients + step.number * 4u]) >> 3;
        case 2: return state_.yreg >> 11;
        default: return state_.yreg >> 4 & 0xFFF;
    }
}

// Shifts 0 and 1 limit the result, while 2 and 3 let it wrap. With 0x500000 in acc, shift 1 gives
// 0x7FFFFF and shift 2 gives -0x600000.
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
    AicaDspState& s = state_;
    const int32_t in = s.inputs[step.ira];
    // Follows the read of `in`, so a step that reads and writes the same entry gets the old value.
    // Data from the wave RAM arrives two steps after its read: step 5 fills reads[3], and step 7
    // takes it from there.
    if (step.iwt) s.inputs[step.iwa] = s.reads[step.number & 3];

    const int32_t temp = s.temp[(step.tra + s.mdec_ct) & 0x7F];
    const int32_t b = step.zero ? 0 : step.bsel ? s.acc : temp;
    const int64_t product = int64_t{step.xsel ? in : temp} * factor(step) >> 12;
    // Must follow the product, which still uses the old yreg.
    if (step.yrl) s.yreg = in;

    const int32_t shifted = shifted_acc(step.shift);
    s.acc = static_cast<int32_t>(product + (step.negb ? -int64_t{b} : b));

    if (step.twt) s.temp[(step.twa + s.mdec_ct) & 0x7F] = shifted;
    if (step.frcl) s.frc = step.shift == 3 ? shifted & 0xFFF : shifted >> 11;
    if (step.mrd || step.mwt) access_memory(step, shifted);
    // Must follow the memory access, which still uses the old address.
    if (step.adrl) s.adrs = static_cast<uint32_t>(step.shift == 3 ? shifted >> 12 : in >> 16) & 0xFFF;
    if (step.ewt) s.efreg[step.ewa] = static_cast<int16_t>(shifted >> 8);
}

// --- The ring in the wave RAM

void AicaDsp::access_memory(const AicaDspStep& step, int32_t shifted) {
    uint32_t word = regs_[memory_offsets + step.masa * 4u] + (step.adreb ? state_.adrs : 0) + step.nxadr;
    // A table stays at a fixed place, while ring addresses move with mdec_ct and wrap.
    word = step.table ? word & 0xFFFF : (word + state_.mdec_ct) & regs_.ring_mask();
    const uint32_t address = regs_.ring_start() + word * 2;
    if (step.mrd) {
        const uint16_t value = memory_.read16(address);
        state_.reads[(step.number + 2) & 3] = step.nofl ? static_cast<int16_t>(value) * 256 : unpack(value);
    }
    if (step.mwt)
        memory_.write16(
            address, static_cast<uint16_t>(step.nofl ? static_cast<uint32_t>(shifted >> 8) : pack(shifted)));
}

// --- Registers. A 24-bit number takes up two registers. The first one holds the lower 8 bits.

uint16_t AicaDsp::read(uint32_t offset) const {
    const auto half = [&](int32_t value, unsigned low_bits) {
        return static_cast<uint16_t>(offset & 4 ? value >> low_bits : value & ((1 << low_bits) - 1));
    };
    const uint32_t number = offset / 8;
    if (offset < 0x400) return half(state_.temp[number], 8);
    if (offset < 0x500) return half(state_.inputs[number - 0x80], 8);
    // These sums have 20 bits and are split differently: the first register holds the lowest 4
    // bits, the second the upper 16.
    if (offset < 0x580) return half(state_.inputs[number - 0x80] >> 4, 4);
    if (offset < 0x5C0) return static_cast<uint16_t>(state_.efreg[(offset - 0x580) / 4]);
    return static_cast<uint16_t>(state_.inputs[AicaDspState::exts + (offset - 0x5C0) / 4] >> 8);
}

// Writes to the channels' sums and the external inputs have no effect. run() replaces both before
// each run of the program anyway.
void AicaDsp::write(uint32_t offset, uint16_t value) {
    const auto set_half = [&](int32_t& whole) {
        const auto old = static_cast<uint32_t>(whole);
        // Keeps the other half and renews the sign. Writing 0xFFFF to the upper half of 0x123456
        // gives 0xFFFF56, which is -0xAA.
        whole = sign_extend(
            offset & 4 ? (old & 0xFF) | uint32_t{value} << 8 : (old & ~0xFFu) | (value & 0xFF), 24);
    };
    const uint32_t number = offset / 8;
    if (offset < 0x400)
        set_half(state_.temp[number]);
    else if (offset < 0x500)
        set_half(state_.inputs[number - 0x80]);
    else if (offset >= 0x580 && offset < 0x5C0)
        state_.efreg[(offset - 0x580) / 4] = static_cast<int16_t>(value);
}

}  // namespace ivra
