// Assembles the text from the disassembler, and checks that the result disassembles to the same text.
#include "machine/chips/tlcs90/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/shell.h"

namespace ivra {
namespace {

// Each instruction gets a slot of this size, so slot i starts at address 8 * i. The longest entry
// has six bytes: a prefix, two address bytes, an opcode and two operand bytes.
constexpr size_t bytes_each = 8;
constexpr uint8_t gap = 0xEE;  // fills the bytes that an instruction leaves free

// Every opcode after every prefix.
std::vector<uint8_t> every_instruction() {
    // There are 225 first bytes without further opcodes and 31 prefixes with 256 opcodes each.
    // That makes 8161 slots or 65288 bytes, which still fits in 16-bit addresses.
    std::vector<uint8_t> code;
    const auto add = [&](const std::vector<uint8_t>& bytes) {
        const size_t end = code.size() + bytes_each;
        code.insert(code.end(), bytes.begin(), bytes.end());
        // These bytes serve as operands for opcodes that take some. The resize then fills the slot
        // with zeros.
        code.insert(code.end(), {0x21, 0x43});
        code.resize(end);
    };
    for (unsigned first = 0; first < 256; ++first) {
        // These first bytes are opcodes themselves. With 0x65 and the two bytes from add, they
        // have three operand bytes to draw on.
        if (first < 0xE0 || first == 0xFF) {
            add({static_cast<uint8_t>(first), 0x65});
            continue;
        }
        std::vector<uint8_t> prefix{static_cast<uint8_t>(first)};
        const bool indexed = first >= 0xF0 && first < 0xF8;
        // Some prefixes have their own operand before the opcode. From 0xF0 to 0xF7 it is a
        // displacement, which 0xF3 and 0xF7 lack because they add A to HL. Below 0xF0, those that
        // end in binary 11 take an address.
        if (indexed ? (first & 3) != 3 : first < 0xF0 && (first & 3) == 3) prefix.push_back(0x85);
        // These two take a full address, low byte first, here 0x1285. The prefixes 0xE7 and 0xEF
        // take just the low byte of an address in the last page.
        if (first == 0xE3 || first == 0xEB) prefix.push_back(0x12);
        for (unsigned opcode = 0; opcode < 256; ++opcode) {
            prefix.push_back(static_cast<uint8_t>(opcode));
            add(prefix);
            prefix.pop_back();
        }
    }
    return code;
}

// Adapts an instruction's text to the assembler. The assembler has other names for some instructions, and
// needs a label in relative addresses.
std::string for_assembler(std::string text) {
    // Replaces the first match and leaves the text alone if there is none.
    const auto replace = [&](std::string_view ours, std::string_view theirs) {
        if (const size_t at = text.find(ours); at != text.npos) text.replace(at, ours.size(), theirs);
    };
    replace("af'", "af");
    replace("calr", "callr");
    replace("djnz b,", "djnz ");
    // The label start is at address 0, so adding it does not change the target. The names are
    // those after the replacements above, hence "callr".
    for (const char* name : {"jr ", "djnz ", "callr ", "ldar "})
        if (text.starts_with(name)) replace("0x", "start+0x");
    return text;
}

// True if the assembler silently writes wrong bytes for this instruction.
bool assembler_fails_at(const std::string& text) {
    // This expects the disassembler's own text, before for_assembler changes it. A name without
    // operands has no blank, and substr then takes the whole text.
    const size_t blank = text.find(' '), parenthesis = text.find('(');
    const std::string name = text.substr(0, blank);
    const bool absolute = text.find("(0x") != text.npos, last_page = text.find("(0xff") != text.npos;
    if (name == "tset") return absolute;
    if (name == "bit" || name == "res" || name == "set" || name == "ldw") return absolute && !last_page;
    // True if something stands between the name and the parenthesis, as in "jp nz,(hl)" or "jp 5
    // (ix)". It is false for "jp (hl)" and "jp 0x1234".
    if (name == "jp" || name == "call") return parenthesis != text.npos && parenthesis != blank + 1;
    return false;
}

class Assembler {
public:
    // Returns the code of all lines. Clears the lines that the assembler does not know.
    std::vector<uint8_t> assemble(std::vector<std::string>& lines) {
        // Refused lines become empty but stay in the vector, so the other instructions keep their
        // slots. The second run must then succeed in full. The caller sees the cleared lines and
        // can skip them.
        for (const size_t refused : run(lines)) lines[refused] = "";
        EXPECT_EQ(run(lines), std::set<size_t>{});
        EXPECT_TRUE(
            run_in(folder_, "sdldz80 -i code.ihx code.rel && sdobjcopy -I ihex -O binary --gap-fill " +
                                std::to_string(gap) + " code.ihx code.bin"));
        // The option --gap-fill covers the holes between instructions. This initial value covers
        // what follows the end of the file, so empty slots there look the same.
        std::vector<uint8_t> code(lines.size() * bytes_each, gap);
        std::ifstream(folder_ / "code.bin", std::ios::binary)
            .read(reinterpret_cast<char*>(code.data()), static_cast<std::streamsize>(code.size()));
        return code;
    }

private:
    // Returns the numbers of the lines that the assembler refuses.
    std::set<size_t> run(const std::vector<std::string>& lines) {
        std::ofstream source(folder_ / "code.s");
        source << ".area CODE (ABS)\nstart:\n";
        for (size_t i = 0; i < lines.size(); ++i)
            source << ".org " << i * bytes_each << "\n" << lines[i] << "\n";
        // Closing writes out the buffered text before the assembler reads the file.
        source.close();
        // The exit status is ignored, because refused lines are an expected result. They are read
        // from the messages instead.
        run_in(folder_, "sdastlcs90 -o code.s 2> errors");
        std::set<size_t> refused;
        std::ifstream errors(folder_ / "errors");
        for (std::string error; std::getline(errors, error);)
            refused.insert(std::stoul(error.substr(error.find(':') + 1)) / 2 - 2);
        return refused;
    }

    const TemporaryFolder folder_;
};

TEST(Tlcs90Disassembler, AnAssemblerUnderstandsIt) {
    // The shell exits with 127 if it cannot find a command, and system() returns the exit code
    // shifted left by 8 bits. Other codes mean that the program exists, even if it complains about
    // missing arguments.
    if (std::system("sdastlcs90 > /dev/null 2>&1") == 127 << 8) GTEST_SKIP() << "sdastlcs90 is not installed";

    const std::vector<uint8_t> code = every_instruction();
    // The disassembler sees one slot alone. It also gets the slot's address, because the text of
    // relative jumps depends on it.
    const auto text_at = [](const std::vector<uint8_t>& bytes, size_t i) {
        const size_t address = i * bytes_each;
        return tlcs90_disassemble(std::span(bytes).subspan(address, bytes_each),
                                  static_cast<uint16_t>(address));
    };
    std::vector<std::string> lines;
    for (size_t i = 0; i < code.size() / bytes_each; ++i) {
        const std::string text = text_at(code, i).text;
        // An empty line marks a slot without a comparison, but keeps the index equal to the slot
        // number.
        lines.push_back(text.starts_with(".db") || assembler_fails_at(text) ? "" : for_assembler(text));
    }
    const std::vector<uint8_t> assembled = Assembler().assemble(lines);
    unsigned compared = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].empty()) continue;
        const Tlcs90Text ours = text_at(code, i), theirs = text_at(assembled, i);
        // Comparing texts instead of bytes accepts a different encoding of the same instruction.
        EXPECT_EQ(theirs.text, ours.text);
        const auto start = assembled.begin() + static_cast<ptrdiff_t>(i * bytes_each);
        // The first gap byte after the instruction shows how many bytes the assembler wrote. The
        // search starts at the second byte, because 0xEE can also be the first byte of an
        // instruction.
        EXPECT_EQ(std::find(start + 1, start + bytes_each, gap) - start, theirs.length) << ours.text;
        ++compared;
    }
    // Guards against a test that passes because nearly all lines were refused or skipped.
    EXPECT_GT(compared, 2000u);
}

TEST(Tlcs90Disassembler, ReadsWhatTheAssemblerLacks) {
    struct Case {
        std::vector<uint8_t> code;
        std::string text;
    };
    // All cases are read at address 0x8000. A long relative jump counts from the address plus 2,
    // although it has three bytes: 0x8002 + 0xFF00 wraps to 0x7f02. Short addresses get 0xff as
    // their high byte, and displacements are signed, so 0xFE is -2.
    for (const Case& c : {Case{{0x0C}, "rcf"},
                          {{0x1B, 0x00, 0xFF}, "jrl 0x7f02"},
                          {{0xA6}, "slla"},
                          {{0xF1, 0x7F, 0x10}, "rld 127 (iy)"},
                          {{0xE7, 0x12, 0x11}, "rrd (0xff12)"},
                          {{0xE3, 0x34, 0x12, 0x13}, "div hl,(0x1234)"},
                          {{0xE3, 0x34, 0x12, 0x56}, "ex (0x1234),sp"},
                          {{0xE3, 0x34, 0x12, 0xA5}, "sra (0x1234)"},
                          {{0xE3, 0x34, 0x12, 0xB3}, "res 3,(0x1234)"},
                          {{0xE7, 0x12, 0x1F}, "tset 7,(0xff12)"},
                          {{0xF3, 0x15}, "add iy,a (hl)"},
                          {{0xFC, 0x16}, "add sp,ix"},
                          {{0xF3, 0x2F}, "ld f,a (hl)"},
                          {{0xEA, 0x27}, "ld (hl),f"},
                          {{0xEB, 0x34, 0x12, 0x3F, 0x78, 0x56}, "ldw (0x1234),#0x5678"},
                          {{0xF6, 0xFE, 0x3C}, "lda ix,-2 (sp)"},
                          {{0xF7, 0x3E}, "lda sp,a (hl)"},
                          {{0xEA, 0xCE}, "jp nz,(hl)"},
                          {{0xF4, 0x05, 0xC8}, "jp 5 (ix)"},
                          {{0xF7, 0xD1}, "call lt,a (hl)"}}) {
        const Tlcs90Text found = tlcs90_disassemble(c.code, 0x8000);
        EXPECT_EQ(found.text, c.text);
        EXPECT_EQ(found.length, c.code.size()) << c.text;
    }
    // These bytes are not valid instructions. Either an operand does not exist, or the opcode is not allowed
    // after its prefix.
    for (const std::vector<uint8_t>& code : {std::vector<uint8_t>{0x04},
                                             {0x3B},
                                             {0x53},
                                             {0x57},
                                             {0x93},
                                             {0xDF},
                                             {0xE0, 0x17},
                                             {0xE2, 0x4F},
                                             {0xE8, 0x38},
                                             {0xEF, 0x12, 0x3C},
                                             {0xFB, 0x14},
                                             {0xF8, 0x17},
                                             {0xF8, 0x58},
                                             {0xFD, 0xD8},
                                             {0xFE, 0x3B}})
        EXPECT_EQ(tlcs90_disassemble(code, 0).text.substr(0, 3), ".db")
            << int{code[0]} << " " << int{code.back()};
}

}  // namespace
}  // namespace ivra
