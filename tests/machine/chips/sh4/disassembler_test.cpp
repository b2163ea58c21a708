// Compares the text of every instruction word with objdump's.
#include "machine/chips/sh4/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "base/bytes.h"
#include "base/shell.h"

namespace ivra {
namespace {

// Converts Ivra's text to objdump's spelling.
std::string as_objdump_writes(std::string text) {
    // "fmov.s fr1,fr2" becomes "fmov fr1,fr2", as the erased two characters are the suffix.
    if (text.starts_with("fmov.s")) text.erase(4, 2);
    if (text.starts_with("bf/s") || text.starts_with("bt/s")) text[2] = '.';
    return text;
}

// Lets objdump disassemble a file with all 65536 words in order, then disassembles each word again
// while reading the output line by line. The test is skipped where objdump is missing.
TEST(Sh4Disassembler, AgreesWithObjdumpOnEveryWord) {
    if (std::system("sh4-linux-gnu-objdump --version > /dev/null 2>&1") != 0)
        GTEST_SKIP() << "sh4-linux-gnu-objdump is not installed";

    std::vector<uint8_t> words(0x20000);
    // Each word lies at twice its value, so an address in the output identifies the word: 0x2468
    // holds 0x1234.
    for (uint32_t word = 0; word < 0x10000; ++word) store_le<uint16_t>(&words[2 * word], word);
    const TemporaryFolder folder;
    const std::string file =
        folder.write("words", {reinterpret_cast<const char*>(words.data()), words.size()});

    // -z keeps objdump from skipping runs of zeros, which would lose word 0, and -EL matches
    // store_le().
    const std::string command =
        "sh4-linux-gnu-objdump -D -z -b binary -m sh4 -EL --no-show-raw-insn " + shell_word(file);
    std::FILE* objdump = popen(command.c_str(), "r");
    ASSERT_NE(objdump, nullptr);
    uint32_t compared = 0, wrong = 0;
    for (char line[256]; std::fgets(line, sizeof line, objdump);) {
        std::string expected = line;
        const size_t colon = expected.find(":\t");
        // Headings and empty lines have no colon followed by a tab.
        if (colon == std::string::npos) continue;
        const uint32_t address = static_cast<uint32_t>(std::stoul(expected, nullptr, 16));
        // Cuts off objdump's remark after "!"; the blanks left before it go two lines below.
        expected = expected.substr(colon + 2, expected.find_first_of("!\n") - colon - 2);
        std::ranges::replace(expected, '\t', ' ');
        expected.erase(expected.find_last_not_of(' ') + 1);

        const auto word = static_cast<uint16_t>(address / 2);
        // FCNVSD and FCNVDS ignore the lowest bit of the register number. objdump refuses odd numbers.
        const bool odd_pair = (word & 0xF1EF) == 0xF1AD;
        const bool loads_sgr = (word & 0xF0FF) == 0x403A || (word & 0xF0FF) == 0x4036;  // SH-4A only
        if (expected.starts_with(".word") || loads_sgr) expected = "invalid";
        // The address matters for operands relative to the PC, which both sides print as absolute
        // addresses.
        const std::string text = as_objdump_writes(sh4_disassemble(word, address));
        // Counts each mismatch but prints only the first 20.
        if (!odd_pair && text != expected && ++wrong <= 20) ADD_FAILURE() << text << " is " << expected;
        ++compared;
    }
    EXPECT_EQ(pclose(objdump), 0);
    // Without this count, output that broke off early would pass as agreement.
    EXPECT_EQ(compared, 0x10000u);
    EXPECT_EQ(wrong, 0u);
}

}  // namespace
}  // namespace ivra
