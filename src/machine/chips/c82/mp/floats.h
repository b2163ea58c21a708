// The master processor's floating-point instructions. They only work while interrupts are switched on
// (interrupts_on in IE). Otherwise, they cause an exception.
#pragma once

#include <cstdint>

#include "base/bytes.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/soft_float.h"

namespace ivra::c82_mp {

// The interrupts that a floating-point operation can trigger, for example after an overflow.
constexpr uint32_t float_interrupts =
    1 << int_invalid | 1 << int_zero_divisor | 1 << int_overflow | 1 << int_underflow | 1 << int_inexact;
// This bit of FPST is set when an operation triggers an enabled interrupt. Until the program clears the bit,
// every floating-point instruction causes an exception.
constexpr unsigned fpst_unsettled = 20;

// Bits of FPST:
//
//     0 to 16   the last operation: its flags, types and so on
//     17 to 21  the rounding mode, other modes and fpst_unsettled
//     22 to 26  all flags that were set since the program last cleared them
//     27 to 31  the last operation's destination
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
