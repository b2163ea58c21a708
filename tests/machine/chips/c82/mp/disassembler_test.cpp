/*
 * Checks the MP's disassembler against test vectors, and the assembler against the disassembler.
 * Each vector's memory yields an instruction and the word after it, whose text is then compared
 * with the vector's text or assembled again. The comparison with the vectors ignores how numbers
 * are written, so a separate table checks complete lines. The table and a short idle loop need no
 * vectors.
 */
#include "machine/chips/c82/mp/disassembler.h"

#include <cctype>
#include <map>

#include "machine/chips/c82/mp/assembler.h"
#include "tools/step_tests/c82.h"
#include "tools/step_tests/comparison.h"

namespace ivra {
namespace {

using c82_steps::Case;

// An instruction from the test vectors, with the word after it.
struct Sample {
    uint32_t word, next, address;
    std::string text() const { return c82_mp_disassemble(word, next, address); }
};
Sample sample_of(const Case& c) {
    const auto pc = static_cast<uint32_t>(c.before.values.at("pc"));
    // Bytes are joined with the highest first: 15 11 00 00 becomes 0x15110000. A word without
    // bytes in the vector's memory stays 0.
    uint32_t words[2]{};
    for (uint32_t i = 0; i < 8; ++i) {
        const auto byte = c.before.memory.find(pc + i);
        if (byte != c.before.memory.end()) words[i / 4] = words[i / 4] << 8 | byte->second;
    }
    return {words[0], words[1], pc};
}

template <class Function>
void for_each_sample(Function function) {
    const std::filesystem::path folder = step_test_folder("c82");
    // This returns from the helper, not from the test that called it. What follows the call still
    // runs, such as the check of the idle loop.
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    unsigned count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (!entry.path().filename().string().starts_with("mp-")) continue;
        for (const Case& c : c82_steps::read_cases(entry.path())) {
            if (c.text == "nop" || c.text.starts_with(".word")) continue;
            function(c, sample_of(c));
            ++count;
        }
    }
    // Keeps the tests from passing when the folder exists but holds few vectors or none.
    EXPECT_GT(count, 4500u);
}

// The test vectors write numbers in several ways: 18, -18, ##18, 0x12.
std::string without_numbers(const std::string& text) {
    std::string rest;
    // Digits within a word belong to a name and stay. Thus "sub r3, -16384, r7" becomes "sub r3,
    // #, r7".
    bool in_word = false;
    for (size_t i = 0; i < text.size(); ++i) {
        if (!in_word && (std::isdigit(text[i]) || text[i] == '-' || text[i] == '#')) {
            while (i + 1 < text.size() &&
                   (std::isalnum(text[i + 1]) || text[i + 1] == '-' || text[i + 1] == '#'))
                ++i;
            rest += '#';
        } else {
            in_word = std::isalnum(text[i]) || text[i] == '.';
            rest += text[i];
        }
    }
    return rest;
}

// Leaves out test vectors that have a number in place of a control register.
TEST(C82MpDisassembler, NamesInstructionsAsTheVectorsDo) {
    for_each_sample([&](const Case& c, const Sample& sample) {
        if (c.text.find("cr") != c.text.npos && c.text.find("##") != c.text.npos) return;
        EXPECT_EQ(without_numbers(sample.text()), without_numbers(c.text)) << c.name;
    });
}

TEST(C82MpAssembler, ReadsWhatTheDisassemblerWrites) {
    std::map<std::string, int> tried;
    for_each_sample([&](const Case& c, const Sample& sample) {
        const std::string text = sample.text();
        // Tries three samples for each mnemonic, because the assembler searches through opcodes
        // and operand values for each text.
        if (tried[text.substr(0, text.find(' '))]++ > 2) return;
        const std::vector<uint32_t> words = C82MpAssembler::assemble(text, sample.address);
        // Compares texts, not words, since several encodings can have the same text. For an
        // instruction of one word, back() is that word again.
        EXPECT_EQ(c82_mp_disassemble(words[0], words.back(), sample.address), text) << c.name;
    });
    // A game's idle loop, which waits for a value in memory.
    constexpr uint32_t waiting[] = {0x1D510000, 0x90E68004, 0x1032E01E, 0xF838A003,
                                    0xF7AC8001, 0x15110000, 0x90A6FFFA};
    for (const uint32_t word : waiting) {
        const std::string text = c82_mp_disassemble(word, 0, 0x4003F348);
        // Here the very same word must come back. Both calls get the same address, because branch
        // targets are written as absolute addresses.
        EXPECT_EQ(C82MpAssembler::assemble(text, 0x4003F348), std::vector<uint32_t>{word}) << text;
    }
    EXPECT_THROW(C82MpAssembler::assemble("add r1, r2", 0), std::runtime_error);
}

TEST(C82MpDisassembler, WritesNumbers) {
    struct Line {
        uint32_t word, next;
        const char* text;
    };
    // -16384 is the lowest number that fits into the 15 bits of a short instruction, while 32767
    // needs a second word. The target of bsr is 0x40000000 + 4 * 0x293D = 0x4000A4F4.
    for (const Line& c : {
             Line{0x19ED4000, 0, "sub r3, -16384, r7"},
             {0xBDFB5000, 32767, "sub r23, 32767, r23"},
             {0x150B8D35, 0, "or r2, 0xd35, r20"},
             {0x8020293D, 0, "bsr r16, 0x4000a4f4"},
             {0x3C791000, 0x2040, "bbz 24, r17, 0x40008100"},
             {0x0003020F, 0, "brcr itag15"},
             {0xF370B000, 0x208, "swcr r30, itag8, r13"},
             {0x00000000, 0, ".word 0x0"},
         }) {
        EXPECT_EQ(c82_mp_disassemble(c.word, c.next, 0x40000000), c.text);
    }
}

}  // namespace
}  // namespace ivra
