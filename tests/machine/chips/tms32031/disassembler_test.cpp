/*
 * Checks the text that the disassembler gives for instruction words, first against a listing in
 * the source tree and then for branches at a fixed address.
 */
#include "machine/chips/tms32031/disassembler.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

namespace ivra {
namespace {

TEST(Tms32031Disassembler, WritesWhatAnAssemblerRead) {
    std::ifstream source(IVRA_SOURCE_DIR "/tests/machine/chips/tms32031/every_instruction.s");
    unsigned compared = 0;
    for (std::string line; std::getline(source, line);) {
        // Each line that doesn't start with a semicolon must have its word in hex after one,
        // because stoul throws if it finds no digits.
        const size_t comment = line.find(';');
        if (comment == 0) continue;
        std::istringstream statement(line.substr(0, comment));
        std::string text, part;
        while (statement >> part) text += (text.empty() ? "" : " ") + part;
        EXPECT_EQ(tms32031_disassemble(std::stoul(line.substr(comment + 1), nullptr, 16), 0), text);
        ++compared;
    }
    // If the listing can't be opened, the loop compares nothing, and only this check fails.
    EXPECT_GT(compared, 100u);
}

TEST(Tms32031Disassembler, BranchesShowTheirTarget) {
    struct Case {
        uint32_t word;
        const char* text;
    };
    // A plain branch counts from the next word, 0x400011 + 1 + 0x10 = 0x400022. A delayed one
    // counts from two words further on, 0x400011 + 3 + 0x10 = 0x400024.
    for (const Case& c : {Case{0x6A050010, "beq 0x400022"},
                          {0x6A250010, "beqd 0x400024"},
                          {0x68050009, "beq ar1"},
                          {0x6E46FFFE, "dbne ar1,0x400010"},
                          {0x6C660003, "dbned ar1,r3"},
                          {0x70000001, "callu r1"},
                          {0x72090100, "callgt 0x400112"},
                          {0x10800001, "lopower"},
                          {0x10800000, "maxspeed"},
                          {0x66123456, ".word 0x66123456"}})
        EXPECT_EQ(tms32031_disassemble(c.word, 0x400011), c.text);
}

}  // namespace
}  // namespace ivra
