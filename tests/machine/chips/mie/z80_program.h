// Assembles Z80 programs with binutils.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "base/shell.h"

namespace ivra {

inline bool has_z80_assembler() {
    return is_installed("z80-unknown-coff-as") && is_installed("z80-unknown-coff-ld");
}

// Returns the program's machine code, which starts at address 0. Empty if `source` can't be assembled.
inline std::vector<uint8_t> assemble_z80(const std::string& source) {
    const TemporaryFolder folder;
    folder.write("program.s", source + '\n');
    const bool assembled = run_in(folder,
                                  "z80-unknown-coff-as -o program.o program.s"
                                  " && z80-unknown-coff-ld --oformat binary -Ttext 0 -o program program.o");
    std::ifstream file(folder / "program", std::ios::binary);
    std::vector<uint8_t> code{std::istreambuf_iterator(file), {}};
    return assembled ? code : std::vector<uint8_t>();
}

}  // namespace ivra
