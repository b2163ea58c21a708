// The processor that Ivra runs on.
#pragma once

namespace ivra {

// The level that the whole program is compiled for: SSE4.2, POPCNT and what came before them.
bool processor_has_x86_64_v2();

}  // namespace ivra
