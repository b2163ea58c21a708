// The data unit's rarer operations: sums in lanes, searches for bits, products, and ALU operations that are
// controlled by register D0.
#include <bit>

#include "machine/chips/c82/pp/pp.h"

namespace ivra::c82_pp {

namespace {

using Instruction = C82PpInstruction;

constexpr unsigned no_bit_found = 32;

// Finds a bit, and returns how many bits are to the left of it. The variant decides which bit to look for:
//
//     variant 2  the leftmost 1
//     variant 3  the rightmost 1
//     variant 6  the leftmost bit that differs from bit 31
//     variant 7  the rightmost bit that differs from bit 0
uint32_t search(uint32_t value, unsigned variant) {
    const bool from_left = !(variant & 1);
    if (variant >= 4 && (from_left ? value >> 31 : value & 1)) value = ~value;
    if (value == 0) return no_bit_found;
    return static_cast<uint32_t>(from_left ? std::countl_zero(value) : 31 - std::countr_zero(value));
}

// Returns the new MF after numbers were added in lanes. Each lane gives a new flag:
//
//     variants 8 and 9    the new flags replace the lowest flags in MF
//     variants 10 and 11  MF moves to the left, and the new flags follow on the right
//     variants 12 and 13  the new flags replace the whole MF
//     variant 14          `mf` stays unchanged
uint32_t with_lane_flags(const C82PpRegisters& regs, uint32_t mf, unsigned variant, const LaneSum& sum,
                         uint32_t half_sum, unsigned lanes) {
    uint32_t flags = sum.carries;
    if (variant & 1) {
        const uint32_t which = bits(regs.sr, 7, 2);
        flags = which == 0   ? sum.zeros
                : which == 1 ? sum.signs
                             : sum.carries ^ gather(half_sum >> (lane_width(lanes) - 1), lanes);
    }
    switch (variant / 2) {
        case 4: return (mf & ~0u << lanes) | flags;
        case 5: return mf << lanes | flags;
        case 6: return flags;
        default: return mf;
    }
}

// After a search, V is set if no bit was found.
uint32_t search_status(const LaneSum& sum, uint32_t place) {
    return (sum.sr & ~(1u << status_v)) | uint32_t{place == no_bit_found} << status_v;
}

}  // namespace

void sum_in_lanes(C82::Pp& pp, const Instruction& i, bool condition) {
    if (i.needs_condition && !condition) return;
    C82PpRegisters& regs = pp.regs;
    const unsigned operation = i.parts.operation, variant = i.parts.variant();
    const unsigned lanes = lanes_of(regs.sr & 7);
    const uint32_t source1 = pp.source1(i, condition);
    const AluInputs in =
        alu_inputs(operation, regs, source1, regs.r[i.source2] + i.number, regs.r[i.own_input], lanes, false);
    const bool negative = operation != 7 && source1 >> 31;
    AluFunction::Terms terms = i.alu(in.a, in.b, in.c);
    if (i.inverts_by_sign && negative) terms.without_c ^= ~in.a;
    uint32_t carries = i.carry.one ^ (i.carry.sign & negative) ? ~0u : 0;
    if (i.carry.input_a) carries ^= gather(in.a, lanes);
    const LaneSum sum = add_lanes(terms.without_c, terms.change, carries, lanes);

    const bool rotates = uses_flags(operation) && (variant <= 9 || variant == 14);
    regs.mf = with_lane_flags(regs, rotates ? next_flags(regs) : regs.mf, variant, sum,
                              terms.without_c ^ terms.change, lanes);
    pp.set_status(i, sum.sr);
    pp.write(i.destination, sum.value);
}

void search_bits(C82::Pp& pp, const Instruction& i, bool condition) {
    if (i.needs_condition && !condition) return;
    const C82PpRegisters& regs = pp.regs;
    const unsigned operation = i.parts.operation;
    const uint32_t source1 = pp.source1(i, condition);
    const uint32_t place = search(operation == 7 ? 1 : source1, i.parts.variant());
    const AluInputs in =
        alu_inputs(operation, regs, source1, regs.r[i.source2] + i.number, regs.r[i.own_input], 1, false);
    const bool negative = operation != 7 && source1 >> 31;
    AluFunction::Terms terms = i.alu(place, in.b, in.c);
    if (i.inverts_by_sign && negative) terms.without_c ^= ~place;
    const uint32_t carries = i.carry.one ^ (i.carry.sign & negative) ? ~0u : 0;
    const LaneSum sum = add_lanes(terms.without_c, terms.change, carries, 4);
    pp.set_status(i, search_status(sum, place));
    pp.write(i.destination, sum.value);
}

// --- Multiplications

namespace {

// Multiplies the lower 16 bits of `a` and `b`.
uint32_t product(uint32_t a, uint32_t b, bool is_unsigned) {
    if (is_unsigned) return (a & 0xFFFF) * (b & 0xFFFF);
    return static_cast<uint32_t>(sign_extend(a, 16) * sign_extend(b, 16));
}

// Writes the result and the product. If both go to the same register, only the product is written.
void give_both(C82::Pp& pp, const Instruction& i, uint32_t product, uint32_t result, uint32_t flags) {
    const unsigned product_place = d0 + i.parts.product;
    pp.write(product_place, product);
    if (i.destination == product_place) return;
    pp.set_status(i, flags);
    pp.write(i.destination, result);
}

// The fields of D0, which control the ALU and the multiplier.
struct Directions {
    uint32_t word;

    unsigned variant() const { return word >> 28; }
    bool sums() const { return bit(word, 27); }
    uint32_t function() const { return bits(word, 19, 8); }
    bool carry() const { return bit(word, 18); }
    bool carry_by_sign() const { return bit(word, 17); }
    bool inverts_by_sign() const { return bit(word, 16); }
    bool whole_mask() const { return bit(word, 15); }
    bool carry_from_input() const { return bit(word, 14); }
    bool uses_flags() const { return bit(word, 13); }
    bool saturates() const { return bit(word, 12) && bit(word, 15); }

    unsigned product_shift() const { return bits(word, 8, 2); }
    bool two_products() const { return bit(word, 7); }
    bool rounds() const { return bit(word, 6); }
    bool limits_product() const { return bit(word, 5) && !bit(word, 9); }
    uint32_t count() const { return bits(word, 0, 5); }
};

uint32_t directed_product(Directions d, uint32_t a, uint32_t b, bool is_unsigned) {
    uint32_t result;
    if (d.two_products()) {
        const auto of_bytes = [&](unsigned n) {
            const uint32_t factor =
                is_unsigned ? bits(b, 8 * n, 8) : static_cast<uint32_t>(sign_extend(b >> 8 * n, 8));
            return (bits(a, 8 * n, 8) * factor) & 0xFFFF;
        };
        result = of_bytes(0) | of_bytes(1) << 16;
    } else {
        result = product(a, b, is_unsigned);
    }
    result <<= d.product_shift();
    // The largest signed product is -0x8000 times -0x8000. If `limits` is true, this product is reduced by 1.
    const uint32_t too_large = 0x40000000u << d.product_shift();
    const bool limits = d.limits_product() && !d.two_products() && !is_unsigned;
    if (!d.rounds()) return limits && result == too_large ? result - 1 : result;
    uint32_t upper = ((result >> 16) + bit(result, 15)) & 0xFFFF;
    if (limits && upper == too_large >> 16) --upper;
    return upper << 16 | a >> 16;
}

// The ALU, controlled by D0. A call returns the result, the flags for SR and the new MF.
struct DirectedAlu {
    const C82PpRegisters& regs;
    Directions d;
    bool inverted;  // D0's function is inverted

    enum class InputA { Mask, Flags, Register };

    struct Result {
        uint32_t value, flags, mf;
    };
    Result operator()(InputA kind, uint32_t a, uint32_t source1, uint32_t rotated, uint32_t c) const {
        const unsigned variant = d.variant();
        const bool searches = kind != InputA::Mask && is_search(variant);
        const bool in_lanes = is_in_lanes(variant);
        const unsigned lanes = searches ? 4 : in_lanes ? lanes_of(regs.sr & 7) : 1;
        if (searches)
            a = search(source1, variant);
        else if (kind == InputA::Mask)
            a = mask(a, d.whole_mask() ? 1 : lanes, is_search(variant));
        else if (kind == InputA::Flags)
            a = spread_flags(regs);

        const bool carry_from_status =
            !searches &&
            (variant == 1 || variant == 5 || (kind == InputA::Mask && (variant == 3 || variant == 7)));
        const bool carry_from_input = !carry_from_status && d.carry_from_input() && d.sums();
        const bool negative = d.inverts_by_sign() && source1 >> 31;
        uint32_t function = d.function() ^ (inverted ? 0xFF : 0);
        if (negative && !carry_from_input) function ^= 0x0F;
        uint32_t carries;
        if (carry_from_status)
            carries = bit(regs.sr, status_c) ? ~0u : 0;
        else if (carry_from_input)
            carries = gather(a, lanes) ^ (function & 1 ? ~0u : 0);
        else
            carries = d.carry() ^ inverted ^ (d.carry_by_sign() && negative) ? ~0u : 0;

        AluFunction alu(function);
        if (!searches && variant >= 4 && variant < 8) alu.ignore_c();
        auto [x, y] = alu(a, rotated, c);
        const uint32_t half_sum = x ^ y;
        if (!d.sums()) x = half_sum, y = 0;
        LaneSum sum = add_lanes(x, y, carries, lanes);
        if (searches) return {sum.value, search_status(sum, a), regs.mf};
        if (lanes == 1 && d.saturates() && d.sums() && bit(sum.sr, status_v)) {
            sum.value = sum.carries ? 0x80000000 : 0x7FFFFFFF;
            sum.signs = sum.carries;
            sum.zeros = 0;
            sum.sr = status(sum.signs, sum.carries, true, false);
        }
        const bool rotates = kind == InputA::Flags && (variant < 10 || variant >= 14) && !is_search(variant);
        const uint32_t mf = rotates ? next_flags(regs) : regs.mf;
        return {sum.value, sum.sr, in_lanes ? with_lane_flags(regs, mf, variant, sum, half_sum, lanes) : mf};
    }
};

}  // namespace

void multiply_and_add(C82::Pp& pp, const Instruction& i, bool condition) {
    if (i.needs_condition && !condition) return;
    const uint32_t source1 = pp.source1(i, condition);
    const bool subtracts = i.parts.operation & 1;
    const LaneSum sum = add_lanes(pp.regs.r[i.source2], subtracts ? ~source1 : source1, subtracts, 1);
    const uint32_t value =
        product(pp.regs.r[d0 + i.parts.factor1], pp.regs.r[d0 + i.parts.factor2], i.parts.operation & 4);
    give_both(pp, i, value, sum.value, sum.sr);
}

void multiply_by_d0(C82::Pp& pp, const Instruction& i, bool condition) {
    if (i.needs_condition && !condition) return;
    using InputA = DirectedAlu::InputA;
    C82PpRegisters& regs = pp.regs;
    const unsigned operation = i.parts.operation;
    const uint32_t source1 = pp.source1(i, condition), source2 = regs.r[i.source2];
    const uint32_t factor1 = regs.r[d0 + i.parts.factor1], factor2 = regs.r[d0 + i.parts.factor2];
    const unsigned product_place = d0 + i.parts.product;
    const Directions d{regs.r[d0]};
    const auto rotate = [&](uint32_t count) { return std::rotl(source1, static_cast<int>(count & 31)); };

    if (operation >= 12) {  // adds or subtracts source 1, shifted to the right
        const bool subtracts = operation & 1, is_unsigned = operation & 2;
        const unsigned shift = (32 - d.count()) & 31;
        const uint32_t shifted =
            is_unsigned ? source1 >> shift : static_cast<uint32_t>(static_cast<int32_t>(source1) >> shift);
        const LaneSum sum = add_lanes(source2, subtracts ? ~shifted : shifted, subtracts, 1);
        return give_both(pp, i, product(factor1, factor2, is_unsigned), sum.value, sum.sr);
    }
    if (operation == 10) {  // a step of a division
        const uint32_t shifted = source1 << 1 | regs.mf >> 31;
        const LaneSum sum = add_lanes(source2, shifted, 0, 1);
        const bool digit = sum.carries | source1 >> 31;
        regs.mf = regs.mf << 1 | digit;
        pp.write(product_place, shifted);
        pp.set_status(i, (sum.sr & ~(1u << status_n)) | uint32_t{digit} << status_n);
        return pp.write(i.destination, sum.value);
    }
    const DirectedAlu alu{regs, d, (operation & 3) == 3};
    const InputA kind = operation == 8 ? InputA::Register : d.uses_flags() ? InputA::Flags : InputA::Mask;
    if (operation >= 8) {  // no multiplication: the register for the product gets the rotated `source1`
        const uint32_t rotated = rotate(factor1);
        const DirectedAlu::Result result = alu(kind, factor2, source1, rotated, source2);
        regs.mf = result.mf;
        pp.write(product_place, rotated);
        pp.set_status(i, result.flags);
        return pp.write(i.destination, result.value);
    }
    const DirectedAlu::Result result = alu(kind, d.count(), source1, rotate(d.count()), source2);
    if (i.destination != product_place) regs.mf = result.mf;
    give_both(pp, i, directed_product(d, factor1, factor2, operation & 4), result.value, result.flags);
}

}  // namespace ivra::c82_pp
