// How the data unit of a parallel processor calculates.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "base/bytes.h"
#include "machine/chips/c82/pp/registers.h"

namespace ivra::c82_pp {

// A Boolean function of a, b and c, which is calculated for all 32 bits at once. The constructor takes its
// truth table, which contains the result for a, b and c in bit 4a + 2b + c.
class AluFunction {
public:
    struct Terms {
        uint32_t without_c, change;
    };

    constexpr AluFunction() = default;
    constexpr explicit AluFunction(uint32_t code) : without_c_(code), change_(code ^ code >> 1) {}

    // Returns two terms:
    //
    //     without_c  the function's result if c is 0
    //     change     a 1 for each bit that c inverts in this result
    //
    // The XOR of the terms is the function's result. For a sum, the ALU adds the terms instead. For example,
    // the function b ^ c has the terms b and c, and their sum is b + c.
    constexpr Terms operator()(uint32_t a, uint32_t b, uint32_t c) const {
        return {without_c_(a, b), change_(a, b) & c};
    }
    constexpr void ignore_c() { change_ = {}; }

private:
    // A Boolean function of a and b. Bits 0, 2, 4 and 6 of `code` are the results for ab = 00, 01, 10 and 11.
    // The function is stored as a formula:
    //
    //     constant ^ (times_a & a) ^ (times_b & b) ^ (times_both & a & b)
    struct OfTwo {
        uint32_t constant = 0, times_b = 0, times_a = 0, times_both = 0;

        constexpr OfTwo() = default;
        constexpr explicit OfTwo(uint32_t code)
            : constant(all(code)),
              times_b(all(code ^ code >> 2)),
              times_a(all(code ^ code >> 4)),
              times_both(all(code ^ code >> 2 ^ code >> 4 ^ code >> 6)) {}
        constexpr uint32_t operator()(uint32_t a, uint32_t b) const {
            return constant ^ (times_b & b) ^ ((times_a ^ (times_both & b)) & a);
        }
        static constexpr uint32_t all(uint32_t bit) { return 0 - (bit & 1); }
    };
    OfTwo without_c_, change_;
};

// True if a condition holds with the flags in SR. Condition 0 always holds.
constexpr bool holds(unsigned condition, uint32_t sr) {
    constexpr uint16_t table[] = {0xAAC7, 0xA665, 0x9A37, 0x9635, 0xA9CB, 0xA565, 0x993B, 0x9535,
                                  0x6A35, 0x6635, 0x5AC5, 0x5665, 0x6939, 0x6535, 0x59C9, 0x5565};
    return condition == 0 || (table[sr >> 28] >> condition & 1);
}

constexpr uint32_t status(bool n, bool c, bool v, bool z) {
    return uint32_t{n} << status_n | uint32_t{c} << status_c | uint32_t{v} << status_v |
           uint32_t{z} << status_z;
}

// True if this variant of a sum adds numbers in lanes.
constexpr bool is_in_lanes(unsigned variant) {
    return variant >= 8 && variant <= 14;
}
// True for the variants of a sum that search `source1` for a certain bit. The position of this bit becomes
// input a. In operations that use a mask, these variants have a different meaning: see
// C82PpInstruction::none_is_all.
constexpr bool is_search(unsigned variant) {
    return variant < 8 && (variant & 2);
}

// --- Lanes. A word can hold one, two or four numbers, each in its own lane. Lane 0 has the lowest bits.

// The number of lanes for a size code in SR: four for code 4, two for code 5, otherwise one.
constexpr unsigned lanes_of(unsigned size) {
    return size == 4 ? 4 : size == 5 ? 2 : 1;
}
constexpr unsigned lane_width(unsigned lanes) {
    return 32 >> lanes / 2;
}
constexpr uint32_t lane_bits(unsigned lanes) {
    return ~0u >> (32 - lane_width(lanes));
}
constexpr uint32_t first_bits(unsigned lanes) {
    return lanes == 4 ? 0x01010101 : lanes == 2 ? 0x00010001 : 1;
}

// gather() puts the lowest bits of all lanes side by side, scatter() puts them back.
constexpr uint32_t gather(uint32_t lowest, unsigned lanes) {
    lowest &= first_bits(lanes);
    return lanes == 4 ? lowest * 0x10204080 >> 28 : (lowest | lowest >> 15) & 3;
}
constexpr uint32_t scatter(uint32_t flags, unsigned lanes) {
    const uint32_t moved = lanes == 4 ? (flags & 15) * 0x00204081 : (flags & 1) | (flags & 2) << 15;
    return moved & first_bits(lanes);
}

// A mask of the lowest `count` bits of each lane. `count` is taken modulo the lane's width.
constexpr uint32_t mask(uint32_t count, unsigned lanes, bool none_is_all) {
    const uint32_t low = count & (lane_width(lanes) - 1);
    const uint32_t ones = low == 0 && none_is_all ? lane_bits(lanes) : (1u << low) - 1;
    return ones * first_bits(lanes);
}

// The sums of all lanes, side by side in `value`. In `carries`, `zeros` and `signs`, lane n has bit n.
struct LaneSum {
    uint32_t value = 0;
    uint32_t carries = 0, zeros = 0, signs = 0;
    uint32_t sr = 0;  // the sum's N, C, V and Z
};
constexpr LaneSum add_lanes(uint32_t x, uint32_t y, uint32_t carries_in, unsigned lanes) {
    const unsigned sign = lane_width(lanes) - 1;
    const uint32_t signs = first_bits(lanes) << sign, others = ~signs;
    // The sign bits are left out of the addition, so that no carry reaches the next lane. The XOR then
    // calculates the sign bits.
    const uint32_t value = ((x & others) + (y & others) + scatter(carries_in, lanes)) ^ ((x ^ y) & signs);
    const uint32_t carries = (x & y) | ((x | y) & ~value), non_zeros = ((value & others) + others) | value;
    LaneSum sum{value, gather(carries >> sign, lanes), gather(~non_zeros >> sign, lanes),
                gather(value >> sign, lanes)};
    const uint32_t every = (1u << lanes) - 1;
    const bool carry = sum.carries != 0;
    sum.sr = lanes == 1 ? status(sum.signs, carry, ((x ^ y ^ sum.value) >> 31) ^ sum.carries, sum.zeros)
                        : status(sum.zeros == every, carry, sum.carries == every, sum.zeros != 0);
    return sum;
}

// --- The flags in MF

constexpr bool flags_rotate(uint32_t sr) {
    return bit(sr, 6);
}
constexpr unsigned flag_lanes(uint32_t sr) {
    return lanes_of(bits(sr, 3, 3));
}

// Copies the flag of each lane to all bits of the lane.
constexpr uint32_t spread_flags(const C82PpRegisters& regs) {
    const uint32_t size = bits(regs.sr, 3, 3);
    if (size < 4 || size > 6) return 0;
    const unsigned lanes = lanes_of(size);
    const uint32_t flags = flags_rotate(regs.sr) ? std::rotl(regs.mf, static_cast<int>(lanes)) : regs.mf;
    return scatter(flags, lanes) * lane_bits(lanes);
}

// Returns the new MF after an operation that has used one flag per lane. If flags_rotate() is true, MF
// rotates, so that the next operation uses the next flags.
constexpr uint32_t next_flags(const C82PpRegisters& regs) {
    return flags_rotate(regs.sr) ? std::rotl(regs.mf, static_cast<int>(flag_lanes(regs.sr))) : regs.mf;
}

// --- The inputs of the ALU

// The ALU's inputs. The operation decides how they are made from source 1, source 2 and another d register
// (C82PpInstruction::own_input).
struct AluInputs {
    uint32_t a, b, c;
};
constexpr bool uses_flags(unsigned operation) {
    return operation == 0 || operation == 5;
}
constexpr bool uses_mask(unsigned operation) {
    return operation >= 2 && operation <= 4;
}
[[gnu::always_inline]] inline AluInputs alu_inputs(unsigned operation, const C82PpRegisters& regs,
                                                   uint32_t source1, uint32_t source2, uint32_t destination,
                                                   unsigned mask_lanes, bool none_is_all) {
    const uint32_t count = regs.r[d0];
    const auto rotated = [](uint32_t value, uint32_t by) {
        return std::rotl(value, static_cast<int>(by & 31));
    };
    switch (operation) {
        case 0: return {spread_flags(regs), source1, source2};
        case 1: return {source2, rotated(source1, count), destination};
        case 2: return {mask(source2, mask_lanes, none_is_all), source1, destination};
        case 3: return {mask(source2, mask_lanes, none_is_all), rotated(source1, source2), destination};
        case 4: return {mask(count, mask_lanes, none_is_all), rotated(source1, count), source2};
        case 5: return {spread_flags(regs), rotated(source1, count), source2};
        case 6: return {source2, source1, destination};
        default: return {source2, rotated(1, source2), source1};
    }
}

}  // namespace ivra::c82_pp
