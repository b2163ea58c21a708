/*
 * Executes the floating-point instructions in a fixed sequence: begin checks that the unit may
 * run, unit_of builds a fresh SoftFloat from the modes in FPST and IE, the calculation collects
 * its flags in that unit, and report moves them to FPST and decides whether the result may be
 * written. Calculations try quick_floats first where it offers the operation, and fall back on the
 * exact SoftFloat. Vector instructions can also take part in a running sum in an accumulator, and
 * end with an optional load or store.
 */
#include "machine/chips/c82/mp/floats.h"

#include <bit>
#include <cmath>

#include "machine/chips/c82/mp/arithmetic.h"
#include "machine/chips/c82/quick_floats.h"
#include "machine/chips/c82/soft_float.h"

namespace ivra::c82_mp {

namespace {

using Operand = SoftFloat::Operand;
using Type = SoftFloat::Type;

// While bit 19 is 0, denormals are flushed to zero. Bit 21 makes raise take the exception within
// the instruction that caused it. Otherwise, that instruction only leaves the interrupt pending.
constexpr unsigned fpst_keep_denormals = 19, fpst_at_once = 21;

// Returns true if the floating-point unit is ready. Otherwise, takes an exception. This happens if the unit
// is switched off, or if the program has not dealt with an earlier exception.
bool begin(Mp& mp) {
    if ((mp.regs.ie & interrupts_on) && !bit(mp.regs.fpst, fpst_unsettled)) return true;
    mp.take_exception(exception_floats_off);
    return false;
}

// The interrupt enables in IE are part of the calculation's input: they select how the unit treats
// tiny and overflowing results, not just what happens afterwards. A new unit for each instruction
// also keeps old flags from leaking into the next one.
SoftFloat unit_of(const Mp& mp) {
    return {
        .rounding = static_cast<SoftFloat::Rounding>(bits(mp.regs.fpst, fpst_rounding, 2)),
        .flush = !bit(mp.regs.fpst, fpst_keep_denormals),
        .keep_tiny = bit(mp.regs.ie, int_inexact),
        .wrap_overflow = bit(mp.regs.ie, int_overflow),
        .wrap_underflow = bit(mp.regs.ie, int_underflow),
    };
}

// Triggers the enabled interrupts for the flags that an operation has set. Returns false if the result must
// not be written.
bool raise(Mp& mp, const SoftFloat& unit) {
    uint32_t raised = 0;
    // The order follows the bits of unit.flags: bit 0 is inexact and bit 4 is invalid. The loop
    // moves each flag to the position of its interrupt in IE and INTPEN.
    constexpr unsigned interrupts[] = {int_inexact, int_underflow, int_overflow, int_zero_divisor,
                                       int_invalid};
    for (unsigned i = 0; i < std::size(interrupts); ++i)
        raised |= uint32_t{bit(unit.flags, i)} << interrupts[i];
    raised &= mp.regs.ie;
    if (raised == 0) return true;
    mp.regs.intpen |= raised;
    mp.regs.fpst |= 1u << fpst_unsettled;
    // If several interrupts are raised together, the exception is taken for the one with the
    // lowest number. The others stay pending in INTPEN.
    if (bit(mp.regs.fpst, fpst_at_once)) mp.take_exception(static_cast<unsigned>(std::countr_zero(raised)));
    // Overflow, underflow and inexact still have a usable result, which the caller writes even
    // after the exception was taken. A zero divisor has none, and an invalid operation has one
    // only if the unit has limited it.
    return !bit(raised, int_zero_divisor) && (!bit(raised, int_invalid) || unit.limited);
}

// Updates FPST after an operation. Returns false if the result must not be written.
inline bool report(Mp& mp, const SoftFloat& unit, uint32_t word, uint32_t destination, Type type) {
    // The flags go to two places. Bits 0 to 4 describe this operation alone, while bits 22 to 26
    // collect, because fpst_kept preserves them. After an inexact operation, bits 0 and 22 are
    // set; an exact one that follows clears bit 0 but leaves bit 22.
    mp.regs.fpst = (mp.regs.fpst & fpst_kept) | unit.flags | uint32_t{unit.product_too_large} << 5 |
                   uint32_t{unit.exponent_extension} << 11 | unit.flags << fpst_raised |
                   last_operation(word, unit.rounding, type, destination);
    return !(mp.regs.ie & float_interrupts) || raise(mp, unit);
}

// A double takes a register pair. If its destination is 0 or 1, the result is dropped without an
// error.
void write(Mp& mp, uint32_t destination, Type type, uint64_t result) {
    if (type != SoftFloat::Double)
        mp.set(destination, static_cast<uint32_t>(result));
    else if (destination > 1)
        mp.set_pair(destination, result);
}

Operand register_operand(const Mp& mp, uint32_t number, Type type) {
    return {type == SoftFloat::Double ? mp.pair(number) : mp.regs.r[number], type};
}

// --- Comparisons

double value_of(Operand x, bool flush) {
    if (x.type == SoftFloat::Signed) return static_cast<int32_t>(x.bits);
    if (x.type == SoftFloat::Unsigned) return static_cast<uint32_t>(x.bits);
    const double value = quick_floats::as_double(x);
    // The limit has to depend on the type: a denormal single such as 0x1p-127 is a normal number
    // once it is a double. A NaN passes through, because the comparison with the limit is false
    // for it.
    const double smallest = x.type == SoftFloat::Single ? 0x1p-126 : 0x1p-1022;
    return flush && std::abs(value) < smallest ? 0 : value;
}
// A NaN is quiet if the highest bit of its fraction is set: 0x7FC00000 is quiet, 0x7F800001 is
// signalling. Integers are never NaNs, so their bits aren't looked at.
bool is_signalling(Operand x) {
    return std::isnan(value_of(x, false)) && !(x.bits >> (x.type == SoftFloat::Single ? 22 : 51) & 1);
}

// Bits of the result:
//
//     20 to 25  x == y, x != y, x > y, x <= y, x < y and x >= y
//     26        x is outside the range from 0 to y
//     27        0 < x < y
//     28        0 <= x <= y
//     29        the opposite of bit 27
//     30        x or y is a NaN, and all other bits are 0
//     31        neither x nor y is a NaN
//
// Bits 26 to 29 are 0 if y is negative.
uint64_t compare(SoftFloat& unit, Operand x, Operand y) {
    const double a = value_of(x, unit.flush), b = value_of(y, unit.flush);
    if (std::isnan(a) || std::isnan(b)) {
        // A quiet NaN gives the unordered result without a flag. Only a signalling one counts as
        // an invalid operation.
        if (is_signalling(x) || is_signalling(y)) unit.flags |= SoftFloat::invalid;
        return 0x40000000;
    }
    const uint32_t conditions = (a == b ? 1 : 2) | order(a, b) << 2;
    if (b < 0) return 0x80000000 | conditions << 20;
    // Example: for x = 0 and y = 5, x is in the closed range (4) but not in the open one (8), so
    // bits 28 and 29 are set. With x != y, x <= y and x < y, the result is 0xB1A00000.
    const uint32_t place = (0 <= a && a <= b ? 4 : 1) | (0 < a && a < b ? 2 : 8);
    return 0x80000000 | place << 26 | conditions << 20;
}

// --- The memory access of a vector instruction

void access_memory(Mp& mp, uint32_t word) {
    const bool loads = bit(word, 10), second = bit(word, 6), is_double = bit(word, 9);
    if (!loads && !second) return;
    // This is a reference, so the addition below moves the register itself. The access uses the
    // address from before the step, and the pointer moves on even if a load returns no value. In
    // that case, register d keeps its old value.
    uint32_t& pointer = !loads ? mp.regs.outp : second ? mp.regs.in1p : mp.regs.in0p;
    const uint32_t address = pointer, d = field_d(word);
    pointer += is_double ? 8 : 4;
    if (!loads)
        return is_double ? mp.store<uint64_t>(address, mp.pair(d), d)
                         : mp.store<uint32_t>(address, mp.regs.r[d], d);
    if (is_double) {
        if (const auto value = mp.load<uint64_t>(address, d)) mp.set_pair(d, *value);
    } else {
        if (const auto value = mp.load<uint32_t>(address, d)) mp.set(d, *value);
    }
}

// --- Operations

// Returns the quick result if it is certain to be right. Otherwise, calls `exactly`.
template <class Exactly>
uint64_t quick_or(quick_floats::Quick quick, Exactly exactly) {
    return quick.is_sure ? quick.bits : exactly();
}

// Convert and SquareRoot ignore y, and Compare ignores the type. Callers pass a constant
// operation, so the switch can disappear when this is inlined.
inline uint64_t calculate(SoftFloat& unit, uint32_t operation, Operand x, Operand y, Type type) {
    switch (operation) {
        case Add:
            return quick_or(quick_floats::add(unit, x, y, type, false), [&] { return unit.add(x, y, type); });
        case Subtract:
            return quick_or(quick_floats::add(unit, x, y, type, true),
                            [&] { return unit.subtract(x, y, type); });
        case Multiply:
            return quick_or(quick_floats::multiply(unit, x, y, type),
                            [&] { return unit.multiply(x, y, type); });
        case Divide:
            return quick_or(quick_floats::divide(unit, x, y, type), [&] { return unit.divide(x, y, type); });
        case Convert:
            return quick_or(quick_floats::convert(unit, x, type), [&] { return unit.convert(x, type); });
        case Compare: return compare(unit, x, y);
        default: return unit.square_root(x, type);
    }
}

// The destination and the type of a vector instruction's result.
struct Target {
    Type type;
    bool is_accumulator;
    uint32_t number;  // number of the register, if the result doesn't go to an accumulator
};
template <VectorOperation operation>
Target target_of(uint32_t word) {
    if (operation >= MultiplyAdd) {
        // The result goes to the register in field d, or to an accumulator. If the instruction also loads or
        // stores, it needs field d for that, so the result always goes to an accumulator.
        const bool accesses_memory = bit(word, 6) || bit(word, 10), in_pair = bit(word, 9);
        if (!bit(word, 7) && !accesses_memory && !in_pair) return {SoftFloat::Single, false, field_d(word)};
        // The sum goes to register pair d only if bit 9 is set, field d isn't 0 and there is no
        // memory access. With bit 9 set and d = 6, for example, it goes to pair 6; with d = 0, to
        // the accumulator.
        if (accesses_memory || !in_pair || field_d(word) == 0) return {SoftFloat::Double, true, 0};
        return {SoftFloat::Double, false, field_d(word)};
    }
    // Here the destination is field n. A double with n = 0 means the accumulator, but only for the
    // two operations below. For VectorAdd it stays register 0, and write then drops it.
    const auto type = static_cast<Type>(bits(word, 7, operation == VectorConvert ? 2 : 1));
    const bool may_accumulate = operation == SubtractSum || operation == VectorConvert;
    return {type, type == SoftFloat::Double && may_accumulate && field_n(word) == 0, field_n(word)};
}

// For Convert, y holds a rounding mode instead of a type.
struct Types {
    Type x, y, result;
};
template <ScalarOperation operation>
[[gnu::always_inline]] inline void calculate_scalar(Mp& mp, uint32_t word, uint32_t operand,
                                                    const Types& types) {
    // An operand inside the instruction has only 32 bits, so it can't be a double. If the type
    // says double, it is read as a single and widened by the calculation.
    const Operand x = form_of(word) == Form::Register
                          ? register_operand(mp, word & 31, types.x)
                          : Operand{operand, types.x == SoftFloat::Double ? SoftFloat::Single : types.x};
    SoftFloat unit = unit_of(mp);
    if (operation == Convert) unit.rounding = static_cast<SoftFloat::Rounding>(types.y);
    const uint64_t result =
        calculate(unit, operation, x, register_operand(mp, field_n(word), types.y), types.result);
    // A comparison always yields a 32-bit word. Writing it as Signed keeps it in one register,
    // even if the instruction's result type is double.
    if (report(mp, unit, word, field_d(word), types.result))
        write(mp, field_d(word), operation == Compare ? SoftFloat::Signed : types.result, result);
}

Operand vector_operand(const Mp& mp, uint32_t word, uint32_t operand, Type type) {
    return form_of(word) == Form::Register ? register_operand(mp, word & 31, type) : Operand{operand, type};
}

template <VectorOperation operation>
[[gnu::always_inline]] inline uint64_t calculate_vector(SoftFloat& unit, Operand x, Operand y, Type type) {
    // Subtraction swaps the operands: it yields n - s, whereas the scalar instruction yields s -
    // n. With s = 2 and n = 5, the result is 3.
    switch (operation) {
        case VectorAdd: return calculate(unit, Add, x, y, type);
        case VectorSubtract: return calculate(unit, Subtract, y, x, type);
        case VectorMultiply: return calculate(unit, Multiply, x, y, type);
        default: return unit.convert(x, type);
    }
}

template <VectorOperation operation>
[[gnu::always_inline]] inline uint64_t accumulate(SoftFloat& unit, uint32_t x, uint32_t y, uint64_t sum,
                                                  Type type) {
    using How = SoftFloat::Accumulate;
    // SubtractFrom takes the sum away from the product. SubtractSum relies on this with a factor
    // of 1.
    constexpr How how = operation == MultiplyAdd        ? How::Add
                        : operation == MultiplySubtract ? How::Subtract
                                                        : How::SubtractFrom;
    return quick_or(quick_floats::accumulate(unit, x, y, sum, how, type),
                    [&] { return unit.accumulate(x, y, sum, how, type); });
}

}  // namespace

template <ScalarOperation operation>
void scalar_operation(Mp& mp, uint32_t word, uint32_t operand) {
    if (!begin(mp)) return;
    constexpr Types singles{SoftFloat::Single, SoftFloat::Single, SoftFloat::Single};
    // Constant types let the compiler build a copy of the calculation without branches on them.
    if (bits(word, 5, 6) == 0)  // singles, as in most programs
        calculate_scalar<operation>(mp, word, operand, singles);
    else
        calculate_scalar<operation>(mp, word, operand,
                                    {static_cast<Type>(bits(word, 5, 2)), static_cast<Type>(bits(word, 7, 2)),
                                     static_cast<Type>(bits(word, 9, 2))});
}
// The templates are defined in this file but used by the instruction table, so each operation
// needs an instantiation here. Without it, the program doesn't link.
template void scalar_operation<Add>(Mp&, uint32_t, uint32_t);
template void scalar_operation<Subtract>(Mp&, uint32_t, uint32_t);
template void scalar_operation<Multiply>(Mp&, uint32_t, uint32_t);
template void scalar_operation<Divide>(Mp&, uint32_t, uint32_t);
template void scalar_operation<Convert>(Mp&, uint32_t, uint32_t);
template void scalar_operation<Compare>(Mp&, uint32_t, uint32_t);
template void scalar_operation<SquareRoot>(Mp&, uint32_t, uint32_t);

template <VectorOperation operation>
void vector_operation(Mp& mp, uint32_t word, uint32_t operand) {
    if (!begin(mp)) return;
    const Target target = target_of<operation>(word);
    SoftFloat unit = unit_of(mp);
    uint64_t& accumulator = mp.regs.accumulator[bits(word, 16, 1) << 1 | bits(word, 11, 1)];
    // ConvertWhole reads integers, so its type bit chooses between signed (2) and unsigned (3)
    // instead of single and double.
    const auto x_type = static_cast<Type>(bits(word, 5, 1) | (operation == ConvertWhole ? 2 : 0));
    const Operand x = vector_operand(mp, word, operand, x_type);
    const bool is_single = target.type == SoftFloat::Single;
    uint64_t result;
    if constexpr (operation == SubtractSum || operation >= MultiplyAdd) {
        constexpr uint32_t one = 0x3F800000;
        const uint32_t a = static_cast<uint32_t>(x.bits),
                       b = operation == SubtractSum ? one : mp.regs.r[field_n(word)];
        // Bit 8 starts a new sum without clearing the accumulator first. For MultiplyAdd with 2, 3
        // and an accumulator of 10, the result is 16, or 6 if bit 8 is set. For SubtractSum with 5
        // and an accumulator of 2, it is 5 * 1 - 2 = 3.
        const uint64_t sum = bit(word, 8) ? 0 : accumulator;
        result = is_single ? accumulate<operation>(unit, a, b, sum, SoftFloat::Single)
                           : accumulate<operation>(unit, a, b, sum, SoftFloat::Double);
    } else if (is_single && x_type == SoftFloat::Single) {
        result =
            calculate_vector<operation>(unit, {x.bits, SoftFloat::Single},
                                        {mp.regs.r[field_n(word)], SoftFloat::Single}, SoftFloat::Single);
    } else {
        result = calculate_vector<operation>(unit, x, register_operand(mp, field_n(word), target.type),
                                             target.type);
    }
    // FPST has no number for an accumulator, so 0 is reported as the destination.
    if (report(mp, unit, word, target.is_accumulator ? 0 : target.number, target.type)) {
        if (target.is_accumulator)
            accumulator = result;
        else
            write(mp, target.number, target.type, result);
    }
    // This also runs if the result was held back. It has to come after the operands are read, so
    // that a load doesn't change this calculation. A store sees a register that the calculation
    // has just written, and a load into that register replaces the result.
    access_memory(mp, word);
}
template void vector_operation<VectorAdd>(Mp&, uint32_t, uint32_t);
template void vector_operation<VectorSubtract>(Mp&, uint32_t, uint32_t);
template void vector_operation<VectorMultiply>(Mp&, uint32_t, uint32_t);
template void vector_operation<SubtractSum>(Mp&, uint32_t, uint32_t);
template void vector_operation<VectorConvert>(Mp&, uint32_t, uint32_t);
template void vector_operation<ConvertWhole>(Mp&, uint32_t, uint32_t);
template void vector_operation<MultiplyAdd>(Mp&, uint32_t, uint32_t);
template void vector_operation<MultiplySubtract>(Mp&, uint32_t, uint32_t);

}  // namespace ivra::c82_mp
