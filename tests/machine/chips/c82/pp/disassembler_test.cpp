/*
 * Checks the C82 PP disassembler and assembler against each other and against recorded texts and
 * words. For each vector, the text is assembled and the word in memory is disassembled, and both
 * paths must meet in the same text. Two smaller tests use fixed words and texts, so that a mistake
 * shared by both directions still shows.
 */
#include "machine/chips/c82/pp/disassembler.h"

#include "machine/chips/c82/pp/assembler.h"
#include "tools/step_tests/c82.h"
#include "tools/step_tests/comparison.h"

namespace ivra {
namespace {

// Joins the bytes with the lowest address first, so the byte at pc ends up in bits 63 to 56.
uint64_t word_at_start(const c82_steps::Case& c) {
    uint64_t word = 0;
    const auto pc = static_cast<uint32_t>(c.before.values.at("pc"));
    for (uint32_t i = 0; i < 8; ++i) word = word << 8 | c.before.memory.at(pc + i);
    return word;
}

// The test vectors sometimes write "udba" for dba, and "updba" for pba. The address is the same.
TEST(C82PpDisassembler, AgreesWithTheVectors) {
    const std::filesystem::path folder = step_test_folder("c82");
    if (!std::filesystem::exists(folder)) GTEST_SKIP() << folder << " is not there";
    unsigned count = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::string file = entry.path().filename().string();
        if (!file.starts_with("pp-") || file == "pp-program.txt") continue;
        for (const c82_steps::Case& c : c82_steps::read_cases(entry.path())) {
            if (c.text.starts_with(".word")) continue;
            std::string text = c.text;
            // Erases the character after the bracket, so "[udba" becomes "[dba".
            if (const size_t at = text.find("[udba"); at != text.npos) text.erase(at + 1, 1);
            // Here four characters, "[upd", give way to "[p", which leaves "[pba".
            if (const size_t at = text.find("[updba"); at != text.npos) text.replace(at, 4, "[p");
            const std::string written = c82_pp_disassemble(word_at_start(c));
            const uint64_t word = C82PpAssembler::assemble(text);
            // Texts are compared instead of words, so another encoding that reads the same is
            // accepted.
            EXPECT_EQ(c82_pp_disassemble(word), written) << c.name << ": " << c.text;
            EXPECT_EQ(c82_pp_disassemble(C82PpAssembler::assemble(written)), written) << c.name;
            ++count;
        }
    }
    // Without this, a folder with no matching files would pass with nothing compared.
    EXPECT_GT(count, 4500u);
}

TEST(C82PpAssembler, GivesTheWordsOfAGame) {
    // These words must come back bit for bit, which is stricter than comparing texts.
    for (const uint64_t word : {
             0xF441CE80001041C0, 0x97811BCB40000320, 0x8800000000104100, 0x88000051DF920022,
             0x9829000000104100, 0x97811BCA40000320, 0x992818405FFFFFFE, 0x88000051B1120000,
             0xF441250000104100, 0x97801BCB40000A00, 0x9780184000000094, 0x978018C000000090,
             0x88000051D1120000, 0x8800000000134B40, 0x9829110000104100, 0x97811BC6400002A0,
             0x9780184000001010, 0x8800005251120000, 0x982A138000104100, 0xBB024E8000104100,
             0xF82A310000104100, 0x97811BCA4004C080,
         }) {
        const std::string text = c82_pp_disassemble(word);
        EXPECT_EQ(C82PpAssembler::assemble(text), word) << text;
    }
}

TEST(C82PpDisassembler, WritesWhatIsMeant) {
    struct Line {
        uint64_t word;
        const char* text;
    };
    for (const Line& c : {
             Line{0x8800000000104100, "nop"},
             {0x8800010000104100, "ei"},
             {0xFA81208000104100, "add d1, d1, 1"},
             {0x97811BC600000420, "jump 0x420 || if ge"},
             {0x0123456789ABCDEF, ".word 0x0123456789abcdef"},
         }) {
        EXPECT_EQ(c82_pp_disassemble(c.word), c.text);
    }
    // Each of these must be refused. "add d1, d2", for example, lacks the third operand that add
    // has elsewhere.
    for (const char* const text : {"add a0, d1, 2 || ld.w d3, [a0] + 4 || ld.w d4, [a8] + 4", "add d1, d2",
                                   "nop || ld.w d1, [a0 + x8]", "set d1, 5 || mv d1, d2"}) {
        EXPECT_THROW(C82PpAssembler::assemble(text), std::runtime_error) << text;
    }
}

}  // namespace
}  // namespace ivra
