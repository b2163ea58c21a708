// Instructions as text, for traces and tests: "ar = ax0 - ay0, ax0 = dm(i0, m1)".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string adsp2115_disassemble(uint32_t word);

}  // namespace ivra
