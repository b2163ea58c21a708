// Instructions for jumps, loops, stacks, modes and pins, and the conditions that they test.
#pragma once

#include <array>
#include <cstdint>
#include <iterator>

#include "base/bytes.h"
#include "machine/chips/adsp2115/adsp2115.h"

namespace ivra::adsp2115 {

// --- Conditions

inline constexpr unsigned condition_counter = 14, condition_always = 15;

// Returns a mask of the conditions that are true with these flags. Bit 14 is always 0, because
// `condition_counter` depends on the loop counter instead.
constexpr uint16_t conditions_of(uint8_t flags) {
    const bool zero = flags & flag_az, overflow = flags & flag_av;
    const bool less = !(flags & flag_an) != !overflow;
    const bool holds[] = {zero,
                          !(zero || less),
                          less,
                          overflow,
                          (flags & flag_ac) != 0,
                          (flags & flag_as) != 0,
                          (flags & flag_mv) != 0};
    uint16_t mask = 1 << condition_always;
    for (unsigned pair = 0; pair < 7; ++pair) mask |= (holds[pair] ? 1 : 2) << 2 * pair;
    return mask;
}
inline constexpr auto condition_masks = [] {
    std::array<uint16_t, 128> masks{};  // indexed by the lower seven flags of ASTAT
    for (unsigned flags = 0; flags < masks.size(); ++flags)
        masks[flags] = conditions_of(static_cast<uint8_t>(flags));
    return masks;
}();

// Counts down the remaining rounds of a loop. True if another round follows.
inline bool count_round(Adsp2115Registers& regs) {
    if (regs.cntr > 1) {
        --regs.cntr;
        return true;
    }
    regs.cntr = static_cast<uint16_t>(regs.count_stack.pop());
    return false;
}
inline bool condition_holds(Adsp2115Registers& regs, unsigned condition) {
    if (condition == condition_counter) return count_round(regs);
    return bit(condition_masks[regs.status.astat % condition_masks.size()], condition);
}
inline bool condition(Adsp2115& dsp, uint32_t word) {
    return condition_holds(dsp.regs, word & 15);
}

// --- Jumps

constexpr uint16_t target(uint32_t word) {
    return static_cast<uint16_t>(bits(word, 4, 14));
}
inline void jump(Adsp2115& dsp, uint32_t word) {
    if (condition(dsp, word)) dsp.regs.pc = target(word);
}
inline void call(Adsp2115& dsp, uint32_t word) {
    if (!condition(dsp, word)) return;
    dsp.regs.pc_stack.push(dsp.regs.pc);
    dsp.regs.pc = target(word);
}
inline void jump_indirect(Adsp2115& dsp, uint32_t word) {
    if (!condition(dsp, word)) return;
    if (bit(word, 4)) dsp.regs.pc_stack.push(dsp.regs.pc);
    dsp.regs.pc = static_cast<uint16_t>(dsp.regs.i[4 + bits(word, 6, 2)]);
}

constexpr uint16_t flag_in_target(uint32_t word) {
    return static_cast<uint16_t>(bits(word, 2, 2) << 12 | bits(word, 4, 12));
}
inline void jump_on_flag_in(Adsp2115& dsp, uint32_t word) {
    if (dsp.regs.flag_in != bit(word, 1)) return;
    if (bit(word, 0)) dsp.regs.pc_stack.push(dsp.regs.pc);
    dsp.regs.pc = flag_in_target(word);
}

inline void return_from(Adsp2115& dsp, uint32_t word) {
    if (!condition(dsp, word)) return;
    dsp.regs.pc = static_cast<uint16_t>(dsp.regs.pc_stack.pop());
    if (bit(word, 4)) dsp.pop_status();
}

// --- Loops. `loop_end` and `loop_condition` are copies from the top of the loop stack.

inline void enter_loop(Adsp2115Registers& regs, uint32_t loop) {
    regs.loop_end = static_cast<uint16_t>(loop >> 4);
    regs.loop_condition = loop & 15;
}
inline void begin_loop(Adsp2115& dsp, uint32_t word) {
    const uint32_t loop = bits(word, 0, 18);
    dsp.regs.loop_stack.push(loop);
    enter_loop(dsp.regs, loop);
    dsp.regs.pc_stack.push(dsp.regs.pc);
}
inline void leave_loop(Adsp2115Registers& regs) {
    regs.loop_stack.pop();
    if (regs.loop_stack.depth != 0) {
        enter_loop(regs, regs.loop_stack.top());
    } else {
        regs.loop_end = Adsp2115::no_address;
        regs.loop_condition = 0;
    }
}
// Called before the last instruction of a loop runs. Returns the address where the program continues after
// that instruction.
inline uint16_t end_round(Adsp2115Registers& regs) {
    if (condition_holds(regs, regs.loop_condition)) return static_cast<uint16_t>(regs.pc_stack.top());
    leave_loop(regs);
    regs.pc_stack.pop();
    return (regs.pc + 1) & address_bits;
}

// --- Stacks

inline void push_and_pop(Adsp2115& dsp, uint32_t word) {
    Adsp2115Registers& regs = dsp.regs;
    if (bit(word, 4)) regs.pc_stack.pop();
    if (bit(word, 3)) leave_loop(regs);
    if (bit(word, 2)) regs.cntr = static_cast<uint16_t>(regs.count_stack.pop());
    if (!bit(word, 1)) return;
    if (bit(word, 0))
        dsp.pop_status();
    else
        regs.status_stack.push(regs.status);
}

// --- Modes and pins. Each has two bits in the instruction.

struct Mode {
    const char* name;
    unsigned place;
};
// The modes, in the order of their bits in MSTAT.
inline constexpr Mode modes[] = {{"sec_reg", 4}, {"bit_rev", 6}, {"av_latch", 8}, {"ar_sat", 10},
                                 {"m_mode", 12}, {"timer", 14},  {"g_mode", 2}};
inline void switch_modes(Adsp2115& dsp, uint32_t word) {
    uint32_t mstat = dsp.regs.status.mstat;
    for (unsigned number = 0; number < std::size(modes); ++number) {
        const uint32_t change = bits(word, modes[number].place, 2);
        if (change & 2) mstat = (mstat & ~(1u << number)) | (change & 1) << number;
    }
    dsp.regs.set_mstat(static_cast<uint8_t>(mstat));
}

enum class PinChange : uint8_t { None, Toggle, Clear, Set };
constexpr PinChange pin_change(uint32_t word, unsigned pin) {
    return static_cast<PinChange>(bits(word, 4 + 2 * pin, 2));
}
inline void change_pins(Adsp2115& dsp, uint32_t word) {
    if (!condition(dsp, word)) return;
    uint8_t& pins = dsp.regs.flags_out;
    for (unsigned pin = 0; pin < 4; ++pin) {
        const auto mask = static_cast<uint8_t>(1 << pin);
        switch (pin_change(word, pin)) {
            case PinChange::None: break;
            case PinChange::Toggle: pins ^= mask; break;
            case PinChange::Clear: pins &= ~mask; break;
            case PinChange::Set: pins |= mask; break;
        }
    }
}

inline void idle(Adsp2115& dsp, uint32_t) {
    dsp.regs.idle = true;
}
inline void nothing(Adsp2115&, uint32_t) {}

}  // namespace ivra::adsp2115
