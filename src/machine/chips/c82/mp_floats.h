// The master processor's floating-point instructions.
#pragma once

#include <cstdint>

#include "machine/chips/c82/mp.h"

namespace ivra::c82_mp {

// With one of these interrupts let through, or this bit of FPST set, an operation may become an exception.
constexpr uint32_t float_interrupts =
    1 << int_invalid | 1 << int_zero_divisor | 1 << int_overflow | 1 << int_underflow | 1 << int_inexact;
constexpr unsigned fpst_unsettled = 20;

// By the lowest bits of the opcode.
enum ScalarOperation { Add, Subtract, Multiply, Divide, Convert, Compare, SquareRoot = 7 };
template <ScalarOperation operation>
void scalar_operation(C82::Mp& mp, uint32_t word, uint32_t operand);

// These can load or store at the same time, and have accumulators.
void vector_operation(C82::Mp& mp, uint32_t word, uint32_t operand);

}  // namespace ivra::c82_mp
