// Programs for a Z80, made by the assembler of binutils.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace ivra {

inline bool has_z80_assembler() {
    return std::system("command -v z80-unknown-coff-as z80-unknown-coff-ld > /dev/null") == 0;
}

// The program as it lies from address 0 on; nothing when it cannot be assembled.
inline std::vector<uint8_t> assemble_z80(const std::string& source) {
    const std::string folder = testing::TempDir() + "ivra-z80-" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/program.s") << source << '\n';
    const int result = std::system(("cd " + folder +
                                    " && z80-unknown-coff-as -o program.o program.s"
                                    " && z80-unknown-coff-ld --oformat binary -Ttext 0 -o program program.o")
                                       .c_str());
    std::ifstream file(folder + "/program", std::ios::binary);
    std::vector<uint8_t> code{std::istreambuf_iterator(file), {}};
    std::filesystem::remove_all(folder);
    return result == 0 ? code : std::vector<uint8_t>();
}

}  // namespace ivra
