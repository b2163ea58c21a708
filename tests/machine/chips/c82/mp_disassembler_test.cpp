/*
 * Compares the disassembler's text with two sources. The vectors check names, registers and
 * punctuation of thousands of instructions, with every number masked. The table in the second test
 * then checks how numbers are written, character by character.
 */
#include "machine/chips/c82/mp_disassembler.h"

#include <regex>

#include "tools/step_comparison.h"
#include "tools/step_tests_c82.h"

namespace ivra {
namespace {

// The vectors name their instructions. They write numbers in several ways, and control registers sometimes as
// one.
TEST(C82MpDisassembler, NamesInstructionsAsTheVectorsDo) {
    const std::filesystem::path folder = IVRA_SOURCE_DIR "/../shared/step-tests/c82";
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    // The word boundary keeps the digits of names such as r3, so a wrong register still fails.
    // "sub r3, -16384, r7" becomes "sub r3, #, r7".
    const std::regex number("(##)?-?\\b(0x[0-9A-Fa-f]+|\\d+)\\b");
    unsigned compared = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (!entry.path().filename().string().starts_with("mp-")) continue;
        for (const c82_steps::Case& c : c82_steps::read_cases(entry.path())) {
            const auto pc = static_cast<uint32_t>(c.before.values.at("pc"));
            uint32_t words[2]{};
            // The byte at the lowest address becomes the highest: 12 34 56 78 gives 0x12345678. A
            // word without any bytes in the vector stays 0.
            for (uint32_t i = 0; i < 8; ++i) {
                const auto byte = c.before.memory.find(pc + i);
                if (byte != c.before.memory.end()) words[i / 4] = words[i / 4] << 8 | byte->second;
            }
            // Masking cannot make a register's number equal to a name such as itag8, so these
            // cases are left out.
            const bool by_number = c.text.find("cr") != c.text.npos && c.text.find("##") != c.text.npos;
            if (c.text == "nop" || c.text.starts_with(".word") || by_number) continue;
            const std::string text = c82_mp_disassemble(words[0], words[1], pc);
            EXPECT_EQ(std::regex_replace(text, number, "#"), std::regex_replace(c.text, number, "#"))
                << c.name;
            ++compared;
        }
    }
    // Fails if the folder exists but holds too few usable cases.
    EXPECT_GT(compared, 4500u);
}

TEST(C82MpDisassembler, WritesNumbers) {
    struct Case {
        uint32_t word, next;
        const char* text;
    };
    for (const Case& c : {
             Case{0x19ED4000, 0, "sub r3, -16384, r7"},
             {0xBDFB5000, 32767, "sub r23, 32767, r23"},
             {0x150B8D35, 0, "or r2, 0xd35, r20"},
             {0x8020293D, 0, "bsr r16, 0x4000a4f4"},
             {0x3C791000, 0x2040, "bbz 24, r17, 0x40008100"},
             {0x0003020F, 0, "brcr itag15"},
             {0xF370B000, 0x208, "swcr r30, itag8, r13"},
             {0x00000000, 0, ".word 0x0"},
         }) {
        // Branch offsets count words from the instruction's address: 0x2040 * 4 + 0x40000000 is
        // 0x40008100. Short numbers are the low 15 bits, with a sign in `sub`: 0x4000 is -16384.
        EXPECT_EQ(c82_mp_disassemble(c.word, c.next, 0x40000000), c.text);
    }
}

}  // namespace
}  // namespace ivra
