// The master processor's floating-point instructions.
#pragma once

#include <cstdint>

#include "base/bytes.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/soft_float.h"

namespace ivra::c82_mp {

// The interrupts of the floating-point unit. Even if none of them is enabled, an operation causes an
// exception in two cases: interrupts are switched off altogether, or bit fpst_unsettled of FPST is set.
constexpr uint32_t float_interrupts =
    1 << int_invalid | 1 << int_zero_divisor | 1 << int_overflow | 1 << int_underflow | 1 << int_inexact;
constexpr unsigned fpst_unsettled = 20;

// FPST contains the rounding mode, the last operation with its flags, and all flags that were set since
// the program last cleared them.
constexpr unsigned fpst_rounding = 17, fpst_raised = 22;
constexpr uint32_t fpst_kept = 0x07FE0000;  // bits that an operation leaves unchanged
constexpr uint32_t last_operation(uint32_t word, SoftFloat::Rounding rounding, SoftFloat::Type type,
                                  uint32_t destination) {
    const uint32_t vector = bit(word, 17) ? 0 : 8;
    return uint32_t{rounding} << 7 | uint32_t{type} << 9 | (bits(word, 13, 3) | vector) << 13 |
           destination << 27;
}

// The values are the opcode's lowest bits.
enum ScalarOperation { Add, Subtract, Multiply, Divide, Convert, Compare, SquareRoot = 7 };
template <ScalarOperation operation>
void scalar_operation(C82::Mp& mp, uint32_t word, uint32_t operand);

// A vector instruction can load or store while it calculates, and can use an accumulator.
enum VectorOperation {
    VectorAdd,
    VectorSubtract,
    VectorMultiply,
    SubtractSum,  // subtracts an accumulator from the operand
    VectorConvert,
    ConvertWhole,
    MultiplyAdd,
    MultiplySubtract,
};
template <VectorOperation operation>
void vector_operation(C82::Mp& mp, uint32_t word, uint32_t operand);

}  // namespace ivra::c82_mp
