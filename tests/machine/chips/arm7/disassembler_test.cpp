// An assembler must turn the disassembler's text back into the same words.
#include "machine/chips/arm7/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <random>
#include <vector>

#include "base/shell.h"
#include "machine/chips/arm7/random_instructions.h"

namespace ivra {
namespace {

// Branches reach back at most 32 MiB, or 0x02000000. The linker's -Ttext below must name the same
// address, or the branches would be assembled with other distances.
constexpr uint32_t code_address = 0x04000000;  // so high that no branch leads below address 0

// Adds patterns for instructions such as branches and swi to those of arm7_patterns, then makes 50
// words from each. In a pattern, the first number holds the fixed bits and the second the bits
// that may vary. The fixed seed gives the same words in each run.
std::vector<uint32_t> all_instructions() {
    std::vector<Arm7Pattern> patterns = arm7_patterns();
    patterns.insert(patterns.end(), {
                                        {0x012FFF10, 0x00000007},  // bx
                                        {0x014F0000, 0x00007000},  // mrs
                                        {0x0128F000, 0x00470007},  // msr
                                        {0x06080000, 0x00F07FE7},  // ldr, str and the like
                                        {0x07080000, 0x00F07FE7},  //
                                        {0x08080001, 0x01D0F0FE},  // ldm, stm of user registers
                                        {0x0A000000, 0x01FFFFFF},  // b, bl
                                        {0x0F000000, 0x00FFFFFF},  // swi
                                    });
    std::mt19937 random(3);
    std::vector<uint32_t> words;
    for (const Arm7Pattern& pattern : patterns)
        for (unsigned i = 0; i < 50; ++i) words.push_back(arm7_random_word(pattern, random));
    return words;
}

TEST(Arm7Disassembler, AnAssemblerUnderstandsIt) {
    if (std::system("arm-linux-gnueabi-as --version > /dev/null 2>&1") != 0)
        GTEST_SKIP() << "arm-linux-gnueabi-as is not installed";

    const std::vector<uint32_t> words = all_instructions();
    const TemporaryFolder folder;
    std::ofstream source(folder / "text.s");
    source << ".syntax unified\n.arch armv4t\n";
    // Each word is disassembled for the address where the linker will place it, four bytes after
    // the one before, because the text of a branch depends on its address.
    for (size_t i = 0; i < words.size(); ++i)
        source << arm7_disassemble(words[i], code_address + static_cast<uint32_t>(i) * 4) << "\n";
    // The text must be completely in the file before the assembler reads it.
    source.close();
    ASSERT_TRUE(run_in(folder,
                       "arm-linux-gnueabi-as -o text.o text.s"
                       " && arm-linux-gnueabi-ld -e 0 -Ttext 0x4000000 -o text.elf text.o"
                       " && arm-linux-gnueabi-objcopy -O binary text.elf text.bin"));
    // Starts as zeros, so words missing from a short output file show up as differences below.
    std::vector<uint32_t> assembled(words.size());
    std::ifstream(folder / "text.bin", std::ios::binary)
        .read(reinterpret_cast<char*>(assembled.data()), static_cast<std::streamsize>(words.size() * 4));
    for (size_t i = 0; i < words.size(); ++i)
        EXPECT_EQ(assembled[i], words[i]) << std::hex << words[i] << " " << arm7_disassemble(words[i], 0);
}

}  // namespace
}  // namespace ivra
