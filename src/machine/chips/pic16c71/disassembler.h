// Disassembles instructions for traces and tests, for example as "addwf 0x20,w".
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

std::string pic16c71_disassemble(uint16_t word);

}  // namespace ivra
