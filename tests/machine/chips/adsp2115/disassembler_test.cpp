/*
 * Compares the text for single instruction words with the expected wording, one or more words for
 * many of the instruction forms. The exact wording matters, because the assembler finds the word
 * for a source line by disassembling every possible word and looking for equal text.
 */
#include "machine/chips/adsp2115/disassembler.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

TEST(Adsp2115Disassembler, WritesWhatAnInstructionDoes) {
    struct Case {
        uint32_t word;
        const char* text;
    };
    // Several words may share one text, as the nops do. The assembler searches downwards and keeps
    // the last match, so nop becomes 0x000000.
    for (const Case& c : {
             // In a combined instruction, a store is written before the operation and a load after
             // it, which fits the rule that each part uses the old register values.
             Case{0x000000, "nop"},
             {0x0205AF, "reset flag_out, reset fl0, toggle fl1, toggle fl2"},
             {0x028000, "idle"},
             {0x031239, "if not flag_in call 0x2123"},
             {0x04001F, "pop pc, pop loop, pop cntr, pop sts"},
             {0x040000, "nop"},
             {0x050000, "if mv sat mr"},
             {0x060800, "divs ay1, ax0"},
             {0x070300, "divq mr0"},
             {0x090016, "modify (i5, m6)"},
             {0x0A0012, "if gt rti"},
             {0x0B00DF, "call (i7)"},
             {0x0C8C20, "dis sec_reg, ena ar_sat, dis timer"},
             {0x0D0C9A, "tx0 = ar"},
             {0x0E4A01, "if ne sr = sr or norm ar (hi)"},
             {0x0F12FA, "sr = lshift ar by -6 (lo)"},
             {0x0F7000, "nop"},
             {0x1012AE, "sr = lshift ar (lo), ar = sr0"},
             {0x14009E, "do 0x0009 until ce"},
             {0x140031, "do 0x0003 until eq"},
             {0x14100F, "do 0x0100 until forever"},
             {0x1C1435, "if ge call 0x0143"},
             {0x3C0035, "cntr = 0x0003"},
             {0x400050, "ax0 = 0x0005"},
             {0x500001, "ax0 = pm(i4, m5)"},
             {0x6A60AA, "dm(i2, m2) = ar, ar = ax0 + ay0"},
             {0x838040, "ax0 = dm(0x3804)"},
             {0xB12340, "dm(i4, m4) = 0x1234"},
             {0xE90015, "mr = mr + mx0 * my0 (ss), mx0 = dm(i1, m1), my0 = pm(i4, m5)"},
         })
        EXPECT_EQ(adsp2115_disassemble(c.word), c.text) << std::hex << c.word;
}

}  // namespace
}  // namespace ivra
