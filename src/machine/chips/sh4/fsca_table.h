// The sines and cosines that FSCA returns, bit for bit as on the processor.
#pragma once

#include <array>

namespace ivra {

struct Sh4SineCosine {
    float sine;
    float cosine;
};
using Sh4FscaTable = std::array<Sh4SineCosine, 0x10000>;  // indexed by the angle; a full turn is 65536

// The table is made on the first call.
const Sh4FscaTable& sh4_fsca_table();

}  // namespace ivra
