// The processor that Ivra runs on.
#pragma once

namespace ivra {

// True if the processor has SSE4.2, POPCNT and the older extensions that the whole program is compiled for.
bool processor_has_x86_64_v2();

}  // namespace ivra
