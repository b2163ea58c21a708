/*
 * Turns a 64-bit instruction word into a C82PpInstruction and supplies the functions that carry it
 * out. c82_pp_decode() works out the operands, transfers and ALU settings, then picks an instance
 * of carry_out(), which joins one data unit function with one way of handling the transfers beside
 * it. When it runs, carry_out() tests the condition first, then accesses memory, then runs the
 * data unit, and writes loaded values last. So the data unit doesn't see values loaded by its own
 * instruction, and a memory fault stops the instruction before the data unit runs.
 */
#include "machine/chips/c82/pp/instructions.h"

#include "machine/chips/c82/pp/pp.h"

namespace ivra {

using namespace c82_pp;

namespace {

using Instruction = C82PpInstruction;
using Transfer = C82PpTransfer;
using Word = C82PpWord;

// --- The data unit

using DataUnit = void (*)(C82::Pp&, const Instruction&, bool condition);

void idle(C82::Pp&, const Instruction&, bool) {}

// `operation` and `sums` are template parameters, so each instance only contains the steps that
// its kind of operation needs.
template <unsigned operation, bool sums>
[[gnu::always_inline]] inline void calculate(C82::Pp& pp, const Instruction& i, bool condition) {
    // If the condition fails, the destination, the flags in SR and MF all stay unchanged.
    if (i.needs_condition && !condition) return;
    C82PpRegisters& regs = pp.regs;
    const uint32_t source1 = pp.source1(i, condition);
    // The decoder sets either `source2` or `number` and leaves the other at its default, which
    // adds 0. So one addition serves both forms without a branch.
    const uint32_t source2 = regs.r[i.source2] + i.number;
    const auto [a, b, c] =
        alu_inputs(operation, regs, source1, source2, regs.r[i.own_input], 1, i.none_is_all);
    auto [x, y] = i.alu(a, b, c);
    uint32_t result, flags = 0;
    if constexpr (sums) {
        const bool negative = operation != 7 && source1 >> 31;
        if (i.inverts_by_sign && negative) x ^= ~a;
        // The carry-ins are XORed, not added, so two of them cancel out. For example, `one` with a
        // set `status` gives a carry of 0.
        const bool carry = i.carry.one ^ (i.carry.sign & negative) ^
                           (i.carry.status & bit(regs.sr, status_c)) ^ (i.carry.input_a & (a & 1));
        const uint64_t sum = uint64_t{x} + y + carry;
        result = static_cast<uint32_t>(sum);
        const auto carry_out = static_cast<uint32_t>(sum >> 32);
        // The first XOR recovers the carry into bit 31. There is a signed overflow if it differs
        // from the carry out. For 0x7FFFFFFF + 1, the carry into bit 31 is 1 and the carry out is
        // 0, so V is set.
        flags = carry_out << status_c | ((x ^ y ^ result) >> 31 ^ carry_out) << status_v;
    } else {
        result = x ^ y;
    }
    flags |= (result >> 31) << status_n | uint32_t{result == 0} << status_z;
    // This must come after alu_inputs(), which needs the flags as they were before this step.
    if (uses_flags(operation)) regs.mf = next_flags(regs);
    pp.set_status(i, flags);
    pp.write(i.destination, result);
}

// --- Transfers and moves

enum class Beside { Nothing, Load, Store, Anything };

// The condition replaces the lowest bit of the code: codes 4 and 5 both give 4 if it is false, and
// 5 if it is true.
uint8_t one_of_pair(uint8_t d_register, bool condition) {
    return static_cast<uint8_t>((d_register & ~1u) | condition);
}

// Sizes above 1 move the whole register. With `repeat`, the lowest item is copied to all positions
// and `move.item` is ignored: a byte 0xAB becomes 0xABABABAB. Otherwise the chosen item is
// extended to 32 bits. Its position wraps at 32, so halfword 3 starts at bit 48 % 32 = 16.
uint32_t moved_value(C82::Pp& pp, const Word::Move& move, bool is_part) {
    const uint32_t value = pp.read(place_to_read(move.from));
    if (!is_part || move.size > 1) return value;
    const unsigned width = 8u << move.size;
    const uint32_t repeated = move.size == 0 ? 0x01010101 : 0x00010001;
    if (move.repeat) return bits(value, 0, width) * repeated;
    const uint32_t item = bits(value, move.item * width % 32, width);
    return move.sign ? static_cast<uint32_t>(sign_extend(item, width)) : item;
}

// Writes a loaded value, or an address, to the transfer's register.
void give(C82::Pp& pp, const Transfer& t, uint32_t value) {
    if (t.data == pc_code) return pp.call(value, t.flags_of_jump);
    if (t.data == ipa_code) return pp.jump(value, t.flags_of_jump);
    pp.write(t.data, value);
}

// The second transfer accesses memory before the first one does.
template <DataUnit unit>
void with_anything(C82::Pp& pp, const Instruction& i, const Instruction::Addresses& addresses,
                   bool condition) {
    // Reads the moved register before the transfers and the data unit can change it.
    const uint32_t moved = i.moves ? moved_value(pp, i.parts.move, i.moves_part) : 0;
    // Holds the loaded values and addresses until the data unit has run, since it must still read
    // the old registers.
    std::array<uint32_t, 2> given{};
    for (unsigned n = i.transfer_count; n-- > 0;) {
        const Transfer& t = i.transfers[n];
        if (t.does == Transfer::Does::GiveAddress) {
            // An address is cut to the transfer's size and sign-extended: with size 0, an address
            // ending in 0x80 gives 0xFFFFFF80.
            given[n] = static_cast<uint32_t>(sign_extend(addresses[n], 8u << t.size));
        } else if (t.does == Transfer::Does::Store) {
            const uint8_t data = t.data_is_pair ? one_of_pair(t.data, condition) : t.data;
            pp.store(t, addresses[n], pp.read(data));
        } else {
            given[n] = pp.load(t, addresses[n]);
        }
        // A fault in the second transfer also skips the first one, as the loop counts down.
        if (pp.has_faulted()) return;
    }
    unit(pp, i, condition);
    // If several results go to the same register, the last write stays: the data unit's result is
    // replaced by a transfer's value, and that by the move below.
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        const Transfer& t = i.transfers[n];
        if (t.writes_register() && (condition || !t.needs_condition)) give(pp, t, given[n]);
    }
    if (!i.moves || (i.parts.condition_for_transfer && !condition)) return;
    if (!i.moves_part && i.parts.move.to == command_word) return pp.command_others(moved);
    pp.write(place_to_write(i.parts.move.to), moved);
}

template <DataUnit unit, Beside beside>
void carry_out(C82::Pp& pp, const Instruction& i, const Instruction::Addresses& addresses) {
    // Tested once, before the data unit can change SR, so that all parts of the instruction use
    // the same condition.
    const bool condition = holds(i.condition, pp.regs.sr);
    const Transfer& t = i.transfers[0];
    if constexpr (beside == Beside::Nothing) {
        unit(pp, i, condition);
    } else if constexpr (beside == Beside::Load) {
        const uint32_t value = pp.load(t, addresses[0]);
        if (pp.has_faulted()) return;
        unit(pp, i, condition);
        // No test of the condition is needed here, since decode_beside() returns Anything for a
        // conditional transfer.
        pp.write(t.data, value);
    } else if constexpr (beside == Beside::Store) {
        pp.store(t, addresses[0], pp.read(t.data));
        if (!pp.has_faulted()) unit(pp, i, condition);
    } else {
        with_anything<unit>(pp, i, addresses, condition);
    }
}

template <DataUnit unit>
Instruction::Function function_with(Beside beside) {
    switch (beside) {
        case Beside::Nothing: return carry_out<unit, Beside::Nothing>;
        case Beside::Load: return carry_out<unit, Beside::Load>;
        case Beside::Store: return carry_out<unit, Beside::Store>;
        case Beside::Anything: break;
    }
    return carry_out<unit, Beside::Anything>;
}

// Turns the operation, known only when decoding, into a template argument. The default case stands
// for operation 7.
template <bool sums>
Instruction::Function alu_function(unsigned operation, Beside beside) {
    switch (operation) {
        case 0: return function_with<calculate<0, sums>>(beside);
        case 1: return function_with<calculate<1, sums>>(beside);
        case 2: return function_with<calculate<2, sums>>(beside);
        case 3: return function_with<calculate<3, sums>>(beside);
        case 4: return function_with<calculate<4, sums>>(beside);
        case 5: return function_with<calculate<5, sums>>(beside);
        case 6: return function_with<calculate<6, sums>>(beside);
        default: return function_with<calculate<7, sums>>(beside);
    }
}

// --- Decoding

bool is_d_register(uint8_t code) {
    return code >= d0 && code < general_count;
}

// A base code of 8 or more marks the lower transfer. Only this one can depend on the condition or
// carry flags for a jump, and its index registers start 8 places higher.
Transfer decode_transfer(const Word::Transfer& t, bool is_long, const Word& word) {
    const bool is_lower = t.base >= 8;
    Transfer result;
    result.size = std::min<uint8_t>(t.size, 2);
    if (t.load)
        result.does = t.sign_or_address ? Transfer::Does::LoadSigned : Transfer::Does::Load;
    else if (t.sign_or_address)
        result.does = Transfer::Does::GiveAddress;
    const bool stores = result.does == Transfer::Does::Store;
    result.data = stores ? place_to_read(t.data) : place_to_write(t.data);
    result.needs_condition = is_lower && word.condition_for_transfer;
    result.data_is_pair = stores && result.needs_condition && is_d_register(t.data);

    result.base = t.place == 2 ? dba : t.place == 3 ? pba : place_to_read(t.base);
    if (t.updates_base()) result.updated = place_to_write(t.base);
    // Scaling has no effect on bytes, so for them this bit extends the offset instead, as bit 15
    // of a long one or bit 3 of a short one. A short offset of 5 then becomes 13.
    if (t.has_number())
        result.offset = t.scaled && t.size == 0 ? t.offset | 1u << (is_long ? 15 : 3) : t.offset;
    else
        result.index = static_cast<uint8_t>(x0 + (is_lower ? 8 : 0) + (t.offset & 7));
    // The offset counts items: a scaled offset of 3 words is 3 << 2 = 12 bytes.
    if (t.scaled && (t.size == 1 || t.size == 2)) result.shift = t.size;
    result.subtracts = t.subtracts();
    result.offset_counts = t.offset_counts();
    // These two bits are also part of the offset. They are set for any such load, but give() only
    // uses them if the load goes to pc or IPA.
    if (is_lower && t.load && t.has_number() && !t.scaled) result.flags_of_jump = t.offset & 3;
    return result;
}

// Fills in the transfers and returns the simplest form of carry_out() that can handle them. The
// upper transfer comes first in the array. If only the lower one is there, it takes index 0.
Beside decode_beside(Instruction& i) {
    const C82PpLayout& layout = c82_pp_layouts[i.parts.layout];
    const Word& word = i.parts;
    if (word.upper.is_there())
        i.transfers[i.transfer_count++] =
            decode_transfer(word.upper, layout.upper == C82PpLayout::Long, word);
    if (word.lower.is_there())
        i.transfers[i.transfer_count++] =
            decode_transfer(word.lower, layout.lower == C82PpLayout::Long, word);
    i.transfers[0].goes_second = i.transfer_count == 2;
    i.moves_part = layout.rest == C82PpLayout::PartMove;
    i.moves = i.moves_part || layout.rest == C82PpLayout::Move;
    if (i.moves || i.transfer_count == 2) return Beside::Anything;
    if (i.transfer_count == 0) return Beside::Nothing;
    const Transfer& t = i.transfers[0];
    if (t.does == Transfer::Does::GiveAddress || t.needs_condition || t.flags_of_jump != 0)
        return Beside::Anything;
    return t.does == Transfer::Does::Store ? Beside::Store : Beside::Load;
}

// The kinds of sums, indexed by C82PpWord::sum(): the ALU's function and its carry-in.
struct Sum {
    uint8_t function;
    bool carry;
    enum : uint8_t {
        Plain,
        // If `source1` is negative, the first term's bits are inverted where the ALU's input a is 0. In a
        // shift to the right, this fills the upper bits with copies of the sign.
        BySign,
        // Adds or subtracts, depending on a flag or on the sign of `source1`: see decode_sum().
        AddsOrSubtracts,
    } kind = Plain;
};
// The functions are truth tables of a, b and c. For example, 0x96 is a ^ b ^ c (0xF0 ^ 0xCC ^
// 0xAA). If a flag makes a all ones, b is inverted and the carry-in is 1, which gives c - b. If a
// is 0, the sum is c + b. 0x69 is the inverse, with its carry inverted too, so it does the
// opposite.
constexpr Sum sums[16] = {
    {0xA8, false},
    {0xA9, true},
    {0xA6, false},
    {0xA5, true},
    {0x95, true, Sum::BySign},
    {0x99, true},
    {0x96, false, Sum::AddsOrSubtracts},
    {0x95, true},
    {0x6A, false},
    {0x69, true, Sum::AddsOrSubtracts},
    {0x66, false},
    {0x6A, false, Sum::BySign},
    {0x5A, false},
    {0x59, true},
    {0x56, false},
    {0x60, false},
};

Instruction::Function decode_sum(Instruction& i, Beside beside) {
    const Word& word = i.parts;
    const Sum& sum = sums[word.sum()];
    const unsigned variant = word.variant();
    // For an operation with a mask, the search variants don't search. They only change what a
    // count of 0 means.
    i.none_is_all = is_search(variant) && uses_mask(word.operation);
    const bool searches = is_search(variant) && !i.none_is_all;
    i.alu = AluFunction(sum.function);
    i.carry.one = sum.carry;
    i.inverts_by_sign = sum.kind == Sum::BySign;
    if (sum.kind == Sum::AddsOrSubtracts) {
        // These sums usually calculate c + b or c - b. If the operation uses flags, a flag from MF chooses
        // between them, otherwise the sign of `source1`.
        if (uses_flags(word.operation))
            i.carry.input_a = !searches;  // in a search, input a is the position of a bit, not a flag
        else
            i.inverts_by_sign = i.carry.sign = true;
    }
    if (is_in_lanes(variant)) {
        i.data_unit = Instruction::DataUnit::SumsInLanes;
        return carry_out<sum_in_lanes, Beside::Anything>;
    }
    if (searches) {
        i.data_unit = Instruction::DataUnit::Searches;
        return carry_out<search_bits, Beside::Anything>;
    }
    if (variant >= 4 && variant < 8) i.alu.ignore_c();
    // Replaces the whole carry-in, including what the table and the code above have set. Variant
    // 5, for example, both ignores c and takes its carry from SR.
    if ((variant & 1) && variant < 8) i.carry = {.status = true};
    return alu_function<true>(word.operation, beside);
}

}  // namespace

// An illegal word returns early with a null `function`, so callers must check `is_legal` before
// they call it.
C82PpInstruction c82_pp_decode(uint64_t code) {
    Instruction i;
    i.word = code;
    i.parts = c82_pp_take_apart(code);
    const Word& word = i.parts;
    if (word.unit == Word::Unit::Illegal) return i;
    i.is_legal = true;
    // A word with a long number has no transfers. It always depends on its condition, as set
    // below.
    const Beside beside = word.has_long_number() ? Beside::Nothing : decode_beside(i);

    i.condition = word.condition;
    i.needs_condition = word.condition_for_result || word.has_long_number();
    i.status_kept = uint32_t{word.kept_flags} << 28;
    if (word.is_idle()) {
        i.switches_interrupts = word.source2 == 2 || word.source2 == 3;
        i.enables_interrupts = word.source2 == 2;
        // For an idle data unit, `source2` selects the action: 0 does nothing, 2 is EI and 3 is
        // DI. Other values are illegal, although `function` is still set.
        i.is_legal = word.source2 == 0 || i.switches_interrupts;
        i.function = function_with<idle>(beside);
        return i;
    }

    i.source1 = place_to_read(word.source1);
    i.source1_is_pair = word.condition_for_source && is_d_register(word.source1);
    if (word.unit == Word::Unit::Multiply || word.source2_is == Word::Source2::Register)
        i.source2 = static_cast<uint8_t>(d0 + word.source2);
    else
        i.number = word.source2;
    i.destination = place_to_write(word.destination);
    i.own_input = d0 | (word.destination & 7);
    i.data_unit = Instruction::DataUnit::Calculates;
    // If the result goes to SR or causes a jump, `status_written` stays 0, so the result sets no
    // flags.
    if (i.destination != sr_code && !is_jump(i.destination)) i.status_written = status_flags & ~i.status_kept;

    if (word.unit == Word::Unit::Multiply) {
        // True if bits 1 and 3 of the operation are clear, as in 0, 1, 4 and 5. The others go to
        // multiply_by_d0().
        const bool plain = (word.operation & 10) == 0;
        i.data_unit = plain ? Instruction::DataUnit::MultipliesAndAdds : Instruction::DataUnit::FollowsD0;
        i.function = plain ? carry_out<multiply_and_add, Beside::Anything>
                           : carry_out<multiply_by_d0, Beside::Anything>;
    } else if (!word.sums) {
        i.alu = AluFunction(word.function);
        i.function = alu_function<false>(word.operation, beside);
    } else {
        i.function = decode_sum(i, beside);
    }
    return i;
}

}  // namespace ivra
