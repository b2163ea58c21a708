// Checks that an assembler turns the text of every instruction back into that instruction.
#include "machine/chips/m68020/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/shell.h"

namespace ivra {
namespace {

constexpr size_t bytes_each = 32;

// Every opcode, followed by copies of `word`.
std::vector<uint8_t> every_instruction(uint16_t word) {
    std::vector<uint8_t> code(0x10000 * bytes_each);
    for (size_t at = 0; at < code.size(); at += 2) store_be<uint16_t>(&code[at], word);
    for (uint32_t opcode = 0; opcode < 0x10000; ++opcode)
        store_be<uint16_t>(&code[opcode * bytes_each], static_cast<uint16_t>(opcode));
    return code;
}

std::string text_at(std::span<const uint8_t> code, size_t at) {
    return m68020_disassemble(code.subspan(at), static_cast<uint32_t>(at)).text;
}

// True if the assembler turns `text` back into this opcode. False if it chooses another opcode, such as ADDI
// for "ADD #1,D0".
bool can_be_written(uint16_t opcode, const std::string& text) {
    const bool long_branch = (opcode & 0xF0FF) == 0x60FF, btst_immediate = (opcode & 0xF1FF) == 0x013C;
    const bool unknown_register = text.starts_with("movec") && text.find("0x") != text.npos;
    const bool has_twin = opcode >= 0x8000 && opcode < 0xE000 && (opcode & 0x013F) == 0x003C;
    const bool no_instruction = text.starts_with("line") || text == "illegal";
    return !has_twin && !long_branch && !btst_immediate && !unknown_register && !no_instruction;
}

// Writes the targets of branches and PC-relative operands as "start+0x1234". Without the label `start`, the
// assembler would treat them as absolute addresses.
std::string source_of(std::string text) {
    const auto make_relative = [&](size_t end) { text.insert(text.rfind("0x", end), "start+"); };
    const size_t base = text.find(",pc"), operands = text.find(' ');
    if (base != text.npos) make_relative(base);
    if (text.starts_with("db") || (text.starts_with("b") && operands == 3)) make_relative(text.npos);
    return text;
}

TEST(M68020Disassembler, AssemblesToTheSame) {
    if (std::system("m68k-linux-gnu-as --version > /dev/null 2>&1") != 0)
        GTEST_SKIP() << "m68k-linux-gnu-as is not installed";
    const TemporaryFolder folder;
    const std::string assemble =
        "m68k-linux-gnu-as -m68020 --register-prefix-optional source.s -o object"
        " && m68k-linux-gnu-objcopy -O binary -j .text object code";

    // Tests every opcode with each of these words after it. In an indexed address, the words select the
    // short, the full and the memory-indirect form.
    for (const uint16_t word : {0x1234, 0x2D36, 0x1D22, 0x9BA1, 0x0170, 0x0801}) {
        const std::vector<uint8_t> code = every_instruction(word);
        std::ofstream source(folder / "source.s");
        source << "start:\n";
        for (size_t at = 0; at < code.size(); at += bytes_each)
            if (const std::string text = text_at(code, at);
                can_be_written(static_cast<uint16_t>(at / bytes_each), text))
                source << " .org " << at << "\n " << source_of(text) << "\n";
        source.close();
        EXPECT_TRUE(run_in(folder, assemble));
        std::ifstream file(folder / "code", std::ios::binary);
        const std::vector<uint8_t> assembled(std::istreambuf_iterator<char>(file), {});
        for (size_t at = 0; at < assembled.size(); at += bytes_each) {
            const std::string text = text_at(code, at);
            if (can_be_written(static_cast<uint16_t>(at / bytes_each), text)) {
                EXPECT_EQ(text_at(assembled, at), text);
            }
        }
    }
}

}  // namespace
}  // namespace ivra
