// An assembler as the witness: it must make the same words of our text.
#include "machine/chips/arm7/disassembler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <regex>
#include <vector>

namespace ivra {
namespace {

constexpr uint32_t code_address = 0x04000000;  // no branch goes below 0

// Words of every instruction, with random operands that an assembler allows.
std::vector<uint32_t> all_instructions() {
    struct Pattern {
        uint32_t word;
        uint32_t random;  // bits that may be anything
    };
    std::vector<Pattern> patterns{
        {0x012FFF10, 0x00000007},  // bx
        {0x010F0000, 0x00407000},  // mrs
        {0x0129F000, 0x00460007},  // msr
        {0x0328F081, 0x00470F7E},  //
        {0x01080090, 0x00407007},  // swp
        {0x00080790, 0x00130007},  // mul
        {0x00280790, 0x00137007},  // mla
        {0x00884790, 0x00733003},  // long ones
        {0x000800B0, 0x00807007},  // halfwords: register behind the base
        {0x011800B0, 0x00A07047},  // register before
        {0x015800B0, 0x00A07F4F},  // number
        {0x04080000, 0x00F07FFF},  // ldr, str and their kind: number behind the base
        {0x05080000, 0x00F07FFF},  // number before
        {0x06080000, 0x00F07FE7},  // shifted register behind
        {0x07080000, 0x00F07FE7},  // before
        {0x08080001, 0x01D0F0FE},  // ldm, stm
        {0x0A000000, 0x01FFFFFF},  // b, bl
        {0x0F000000, 0x00FFFFFF},  // swi
    };
    for (uint32_t operation = 0; operation < 16; ++operation) {
        const bool tests = operation >= 8 && operation < 12, moves = operation == 13 || operation == 15;
        const uint32_t word = operation << 21 | (tests ? 1 << 20 : 0);
        const uint32_t registers = (tests ? 0 : 0x00107000) | (moves ? 0 : 0x000F0000);
        patterns.push_back({word, registers | 0xFEF});                        // shifted by a constant
        patterns.push_back({word | 0x10, (registers & 0x00177000) | 0x767});  // by a register
        patterns.push_back({word | 0x02000081, registers | 0xF7E});  // number, written in one way only
    }
    std::mt19937 random(3);
    std::vector<uint32_t> words;
    for (const Pattern& pattern : patterns)
        for (unsigned i = 0; i < 50; ++i)
            words.push_back(pattern.word | (static_cast<uint32_t>(random()) & pattern.random) |
                            static_cast<uint32_t>(random() % 15) << 28);
    return words;
}

TEST(Arm7Disassembler, AnAssemblerUnderstandsIt) {
    const std::string tools = "arm-linux-gnueabi-";
    if (std::system((tools + "as --version > /dev/null 2>&1").c_str()) != 0)
        GTEST_SKIP() << tools << "as is not installed";

    const std::vector<uint32_t> words = all_instructions();
    const std::string file = testing::TempDir() + "ivra-arm7-" + std::to_string(getpid());
    std::ofstream source(file + ".s");
    source << ".syntax unified\n.arch armv4t\n";
    for (size_t i = 0; i < words.size(); ++i)
        source << arm7_disassemble(words[i], code_address + static_cast<uint32_t>(i) * 4) << "\n";
    source.close();
    for (const std::string command : {"as -o FILE.o FILE.s", "ld -e 0 -Ttext 0x4000000 -o FILE.elf FILE.o",
                                      "objcopy -O binary FILE.elf FILE.bin"})
        ASSERT_EQ(std::system((tools + std::regex_replace(command, std::regex("FILE"), file)).c_str()), 0);
    std::vector<uint32_t> assembled(words.size());
    std::ifstream(file + ".bin", std::ios::binary)
        .read(reinterpret_cast<char*>(assembled.data()), static_cast<std::streamsize>(words.size() * 4));
    for (size_t i = 0; i < words.size(); ++i)
        EXPECT_EQ(assembled[i], words[i]) << std::hex << words[i] << " " << arm7_disassemble(words[i], 0);
    for (const char* ending : {".s", ".o", ".elf", ".bin"}) std::remove((file + ending).c_str());
}

}  // namespace
}  // namespace ivra
