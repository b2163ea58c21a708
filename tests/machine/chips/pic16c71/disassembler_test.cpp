// Disassembles every word, and checks that an assembler turns the text back into the word.
#include "machine/chips/pic16c71/disassembler.h"

#include <gtest/gtest.h>

#include "machine/chips/pic16c71/assembler.h"

namespace ivra {
namespace {

TEST(Pic16c71Disassembler, WritesWhatAnAssemblerReads) {
    if (!is_installed("gpasm")) GTEST_SKIP() << "gpasm is not installed";

    // Assemble for a PIC16F877, which has the same instructions as the PIC16C71 but more memory. Its memory
    // has room for half of all possible instruction words.
    constexpr uint16_t half = 0x2000;
    unsigned same = 0;
    for (const uint16_t start : {uint16_t{0}, half}) {
        std::string source;
        for (uint16_t i = 0; i < half; ++i) source += " " + pic16c71_disassemble(start + i) + "\n";
        const AssembledProgram program(source, "p16f877", half);
        ASSERT_TRUE(program.assembled);
        for (uint16_t i = 0; i < half; ++i) {
            const uint16_t found = program.words[i];
            EXPECT_EQ(pic16c71_disassemble(found), pic16c71_disassemble(start + i)) << std::hex << start + i;
            same += found == start + i;
        }
    }
    // NOP, CLRW, MOVLW, RETLW, SUBLW and ADDLW may come back as different words, since some of their bits
    // have no effect.
    EXPECT_EQ(same, 2 * half - (123 + 256) - 127 - 2 * 768 - 2 * 256);
}

}  // namespace
}  // namespace ivra
