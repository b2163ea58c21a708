// Compares the text of every opcode with the output of objdump. This also checks which opcodes exist.
#include "machine/chips/m68000/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "base/bytes.h"
#include "base/shell.h"

namespace ivra {
namespace {

constexpr size_t bytes_each = 16;

// Every opcode, followed by four words for operands. The three NOPs after them make sure that objdump begins
// a new instruction at the next opcode.
std::vector<uint8_t> every_instruction() {
    std::vector<uint8_t> code(0x10000 * bytes_each);
    for (unsigned opcode = 0; opcode < 0x10000; ++opcode) {
        const std::array<unsigned, 8> words{opcode, 5, 5, 5, 5, 0x4E71, 0x4E71, 0x4E71};
        for (size_t i = 0; i < words.size(); ++i)
            store_be<uint16_t>(&code[opcode * bytes_each + 2 * i], static_cast<uint16_t>(words[i]));
    }
    return code;
}

// Turns "%a0@(18,%d1:w)" into "(18,a0,d1.w)".
std::string motorola_operand(const std::string& operand) {
    const size_t at = operand.find('@');
    if (at == operand.npos) return operand;
    const std::string base = operand.substr(0, at), rest = operand.substr(at + 1);
    if (rest.empty()) return "(" + base + ")";
    if (rest == "+") return "(" + base + ")+";
    if (rest == "-") return "-(" + base + ")";
    const size_t end = rest.find_first_of(",)");
    return rest.substr(0, end) + "," + base + rest.substr(end);
}

std::string motorola(const std::string& text) {
    std::string result, operand;
    for (size_t i = 0, depth = 0; i <= text.size(); ++i) {
        const char c = i < text.size() ? text[i] : ',';
        if ((c == ',' && depth == 0) || c == ' ') {
            result += motorola_operand(operand) + (i < text.size() ? std::string{c} : "");
            operand.clear();
            continue;
        }
        if (c == '(') ++depth;
        if (c == ')') --depth;
        if (c == '%' && (text.compare(i, 3, "%sp") == 0 || text.compare(i, 3, "%fp") == 0)) {
            operand += text[i + 1] == 's' ? "a7" : "a6";
            i += 2;
        } else if (c != '%') {
            operand += c == ':' ? '.' : c;
        }
    }
    return result;
}

// Writes all numbers in decimal, and removes the size after absolute addresses.
std::string plain_numbers(const std::string& text) {
    std::string result;
    for (size_t i = 0; i < text.size();) {
        const bool begins = std::isdigit(text[i]) && (i == 0 || !std::isalpha(text[i - 1]));
        if (!begins) {
            result += text[i++];
            continue;
        }
        char* end;
        result += std::to_string(static_cast<int32_t>(std::strtoul(&text[i], &end, 0)));
        i = end - text.data();
        if (text.compare(i, 2, ".w") == 0 || text.compare(i, 2, ".l") == 0) i += 2;
    }
    return result;
}

// True if both texts mean the same instruction, such as "add.w d0,d1" and "addw d0,d1". `ours` may lack the
// size if the instruction exists in only one size.
bool same(const std::string& ours, const std::string& theirs) {
    const std::string name = ours.substr(0, ours.find(' ')), operands = ours.substr(name.size());
    std::string their_name = theirs.substr(0, theirs.find(' '));
    if (theirs.substr(their_name.size()) != operands) return false;
    const size_t dot = name.find('.');
    if (dot != name.npos) return their_name == name.substr(0, dot) + name.substr(dot + 1);
    if (their_name.size() == name.size() + 1) their_name.pop_back();
    return their_name == name;
}

TEST(M68000Disassembler, AgreesWithObjdump) {
    const std::string objdump = "m68k-linux-gnu-objdump";
    if (std::system((objdump + " --version > /dev/null 2>&1").c_str()) != 0)
        GTEST_SKIP() << objdump << " is not installed";

    const std::vector<uint8_t> code = every_instruction();
    const TemporaryFolder folder;
    const std::string file = folder.write("code", {reinterpret_cast<const char*>(code.data()), code.size()});
    std::FILE* output = popen(
        (objdump + " -D -z -b binary -m m68k:68000 --no-show-raw-insn " + shell_word(file)).c_str(), "r");
    ASSERT_NE(output, nullptr);
    unsigned compared = 0, different = 0;
    for (char line[256]; std::fgets(line, sizeof line, output);) {
        const std::string text = line;
        const size_t colon = text.find(":\t");
        if (colon == text.npos) continue;
        const size_t address = std::stoul(text, nullptr, 16);
        if (address % bytes_each != 0) continue;
        ++compared;
        const std::string theirs =
            plain_numbers(motorola(text.substr(colon + 2, text.find('\n') - colon - 2)));
        const auto ours = plain_numbers(
            m68000_disassemble(std::span(code).subspan(address, bytes_each), static_cast<uint32_t>(address))
                .text);
        // Objdump also knows coprocessor instructions, SUBQ.B with an address register, and an instruction of
        // a later processor.
        const size_t opcode = address / bytes_each;
        const bool beyond_68000 = opcode >= 0xF000 || (opcode & 0xF1F8) == 0x5108 || opcode == 0x4AFD;
        const bool unknown = ours == "illegal" || ours.starts_with("line ");
        if (theirs.starts_with(".short") || beyond_68000 ? unknown : same(ours, theirs)) continue;
        if (++different <= 20) ADD_FAILURE() << std::hex << opcode << ": " << ours << ", not " << theirs;
    }
    EXPECT_EQ(pclose(output), 0);
    EXPECT_EQ(compared, 0x10000u);
    EXPECT_EQ(different, 0u);
}

}  // namespace
}  // namespace ivra
