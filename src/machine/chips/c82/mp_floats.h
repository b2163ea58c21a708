// The master processor's floating-point instructions.
#pragma once

#include <cstdint>

#include "machine/chips/c82/mp.h"

namespace ivra::c82_mp {

void scalar_operation(C82::Mp& mp, uint32_t word, uint32_t operand);

// These can load or store at the same time, and have accumulators.
void vector_operation(C82::Mp& mp, uint32_t word, uint32_t operand);

}  // namespace ivra::c82_mp
