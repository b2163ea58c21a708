// Compares the text of every opcode with the output of objdump.
#include "machine/chips/z80/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "base/shell.h"

namespace ivra {
namespace {

// The longest instructions here have 4 bytes, such as DD 36 85 12. At least four NOPs follow, so
// objdump is in step again at the next multiple of 8.
constexpr size_t bytes_each = 8;

// Every opcode with every prefix. Each instruction is padded with NOPs to `bytes_each` bytes.
std::vector<uint8_t> every_instruction() {
    std::vector<uint8_t> code;
    for (const std::vector<uint8_t>& prefix :
         {std::vector<uint8_t>{}, {0xCB}, {0xED}, {0xDD}, {0xFD}, {0xDD, 0xCB, 0xFE}, {0xFD, 0xCB, 0x7F}}) {
        for (unsigned opcode = 0; opcode < 256; ++opcode) {
            const bool is_prefix = opcode == 0xCB || opcode == 0xDD || opcode == 0xED || opcode == 0xFD;
            const size_t end = code.size() + bytes_each;
            code.insert(code.end(), prefix.begin(), prefix.end());
            // After no prefix or a single one, a byte that is itself a prefix becomes 0, so that
            // no longer chain of prefixes arises. After DD CB d and FD CB d, these bytes are
            // ordinary opcodes and stay.
            code.push_back(is_prefix && prefix.size() < 2 ? 0 : static_cast<uint8_t>(opcode));
            // These are the operands: 0x85 serves as a negative displacement (-123) or as the low
            // byte of the word 0x1285. The three-byte prefixes already hold their displacement, -2
            // or 127, in front of the opcode.
            if (prefix.size() < 2) code.insert(code.end(), {0x85, 0x12});
            code.resize(end);
        }
    }
    return code;
}

TEST(Z80Disassembler, AgreesWithObjdump) {
    const std::string objdump = "z80-unknown-coff-objdump";
    if (std::system((objdump + " --version > /dev/null 2>&1").c_str()) != 0)
        GTEST_SKIP() << objdump << " is not installed";

    const std::vector<uint8_t> code = every_instruction();
    const TemporaryFolder folder;
    const std::string file = folder.write("code", {reinterpret_cast<const char*>(code.data()), code.size()});
    // Without -z, objdump would leave out long runs of zero bytes.
    std::FILE* output =
        popen((objdump + " -D -z -b binary -m z80 --no-show-raw-insn " + shell_word(file)).c_str(), "r");
    ASSERT_NE(output, nullptr);
    unsigned compared = 0;
    for (char line[256]; std::fgets(line, sizeof line, output);) {
        std::string expected = line;
        const size_t colon = expected.find(":\t");
        if (colon == std::string::npos) continue;
        const size_t address = std::stoul(expected, nullptr, 16);
        expected = expected.substr(colon + 2, expected.find('\n') - colon - 2);
        // Objdump prints "defb" for duplicate opcodes and for prefixes without effect.
        if (address % bytes_each != 0 || expected.starts_with("defb")) continue;
        if (expected.starts_with("sli")) expected.replace(0, 3, "sll");
        // The code has 7 * 256 * 8 = 14,336 bytes, so each address fits into 16 bits. The
        // disassembler needs it to print the same targets of relative jumps as objdump.
        const auto text =
            z80_disassemble(std::span(code).subspan(address), static_cast<uint16_t>(address)).text;
        EXPECT_EQ(text, expected) << std::hex << address;
        ++compared;
    }
    EXPECT_EQ(pclose(output), 0);
    // There are 7 * 256 = 1792 instructions, less those skipped above. The minimum makes the test
    // fail if objdump's lines can no longer be parsed and nothing is compared.
    EXPECT_GT(compared, 1200u);
}

TEST(Z80Disassembler, PrefixesWithoutEffectBelongToTheInstruction) {
    struct Case {
        std::vector<uint8_t> code;
        std::string text;
    };
    // In the first three cases, the leading prefix leaves the text alone but counts in the length:
    // FD DD 21 34 12 is LD IX with 5 bytes.
    for (const Case& c : {Case{{0xDD, 0xED, 0x6A}, "adc hl,hl"}, Case{{0xFD, 0xEB}, "ex de,hl"},
                          Case{{0xFD, 0xDD, 0x21, 0x34, 0x12}, "ld ix,0x1234"},
                          Case{{0xDD, 0x36, 0x05, 0x67}, "ld (ix+5),0x67"}, Case{{0xED, 0x7C}, "neg"}}) {
        const Z80Text found = z80_disassemble(c.code, 0);
        EXPECT_EQ(found.text, c.text);
        EXPECT_EQ(found.length, c.code.size()) << c.text;
    }
}

}  // namespace
}  // namespace ivra
