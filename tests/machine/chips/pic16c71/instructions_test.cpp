/*
 * Checks single instructions of the PIC16C71 core: what they leave in the registers and how many
 * cycles they take. The tests put a few instruction words into a Pic16c71Machine, set registers
 * directly, run a counted number of steps and compare the result. Most go through a table and
 * build a new machine for each row, so that nothing carries over from one row to the next. The
 * rest of the program memory is zero, which is NOP.
 */
#include <gtest/gtest.h>

#include "machine/chips/pic16c71/pic16c71_machine.h"

namespace ivra {
namespace {

// Bits 3 and 4 of STATUS keep their values whatever is written. If the instruction itself affects
// a flag, its result doesn't reach C, DC and Z: they are set by the operation or stay as they
// were. For example, 0x1F + 0x08 = 0x27 gives only bit 5; bits 3 and 4 stay, and the carry out of
// the low digit sets DC, which makes 0x3A.
TEST(Pic16c71Instructions, WhatStatusTakes) {
    struct Case {
        uint16_t word;
        const char* text;
        uint8_t before, w, after;
    };
    for (const Case& c : {Case{0x0083, "movwf status", 0x18, 0xE7, 0xFF},
                          {0x0083, "movwf status", 0xFF, 0x00, 0x18},
                          {0x0E83, "swapf status,f", 0x1A, 0x00, 0xB9},
                          {0x0183, "clrf status", 0xFB, 0x00, 0x1F},
                          {0x0703, "addwf status,w", 0x18, 0xF8, 0x1B},
                          {0x0783, "addwf status,f", 0x18, 0xF8, 0x1B},
                          {0x0783, "addwf status,f", 0x1F, 0x08, 0x3A},
                          {0x0D83, "rlf status,f", 0x9E, 0x00, 0x3F},
                          {0x0C83, "rrf status,f", 0x5E, 0x00, 0x3E},
                          {0x0883, "movf status,f", 0x1F, 0x00, 0x1B}}) {
        Pic16c71Machine machine{c.word};
        machine.core.regs.status = c.before;
        machine.core.regs.w = c.w;
        machine.steps(1);
        EXPECT_EQ(machine.core.regs.status, c.after) << c.text;
    }
}

// Anything that changes the program counter other than by one takes a second cycle, including a
// skip. PCL reads as the address of the next instruction, so addwf pcl,f computes 0x11 + 0x55 =
// 0x66, and PCLATH supplies the upper bits. The results stay within the machine's 0x200 words, so
// goto 0x7ff ends at 0x1FF.
TEST(Pic16c71Instructions, WhatJumpsTakeTwoCycles) {
    struct Case {
        uint16_t word;
        const char* text;
        uint16_t pc;
        uint64_t cycles;
    };
    for (const Case& c : {Case{0x0000, "nop", 0x11, 1},
                          {0x3B12, "nothing", 0x11, 1},
                          {0x0062, "nothing", 0x11, 1},
                          {0x0BA0, "decfsz 0x20,f", 0x12, 2},
                          {0x0FA0, "incfsz 0x20,f", 0x11, 1},
                          {0x1820, "btfsc 0x20,0", 0x11, 1},
                          {0x1C20, "btfss 0x20,0", 0x12, 2},
                          {0x2FFF, "goto 0x7ff", 0x1FF, 2},
                          {0x2123, "call 0x123", 0x123, 2},
                          {0x0082, "movwf pcl", 0x155, 2},
                          {0x0782, "addwf pcl,f", 0x166, 2},
                          {0x0702, "addwf pcl,w", 0x11, 1},
                          {0x0008, "return", 0x1AB, 2},
                          {0x3407, "retlw 7", 0x1AB, 2}}) {
        Pic16c71Machine machine;
        machine.put(0x10, {c.word});
        Pic16c71Registers& regs = machine.core.regs;
        // With 1 in the register, decfsz reaches zero and skips, while incfsz doesn't. Bit 0 is
        // set, so btfss skips and btfsc doesn't.
        machine.file(0x20) = 1;
        regs.pc = 0x10;
        regs.pclath = 0x1F;
        regs.w = 0x55;
        // The stack position of a new core is 0, so a return without a call wraps around to the
        // last place.
        regs.stack[7] = 0x1AB;
        EXPECT_EQ(machine.steps(1), c.cycles) << c.text;
        EXPECT_EQ(regs.pc, c.pc) << c.text;
    }
}

// The calls at 0x00, 0x10 and so on to 0x80 push 0x01, 0x11 up to 0x81. The stack has eight
// places, so 0x81 replaces 0x01. Eight returns then lead from 0x81 down to 0x11, and the ninth
// wraps around to 0x81 again.
TEST(Pic16c71Instructions, TheNinthCallTakesTheOldestPlace) {
    Pic16c71Machine machine;
    for (uint16_t call = 0; call < 9; ++call)
        machine.put(16 * call, {static_cast<uint16_t>(0x2010 + 16 * call)});
    machine.put(0x90, {0x0008});
    for (const uint16_t address : {0x81, 0x71, 0x61, 0x51, 0x41, 0x31, 0x21, 0x11})
        machine.put(address, {0x0008});
    machine.steps(9);
    EXPECT_EQ(machine.core.regs.pc, 0x90);
    machine.steps(8);
    EXPECT_EQ(machine.core.regs.pc, 0x11);
    machine.steps(1);
    EXPECT_EQ(machine.core.regs.pc, 0x81);
}

TEST(Pic16c71Instructions, RegistersKeepTheBitsThatTheyHave) {
    struct Case {
        uint8_t address;  // bit 7 is the bank
        uint8_t read;     // the value read back after writing 0xFF
    };
    for (const Case& c :
         {Case{0x00, 0x00}, {0x01, 0xFF}, {0x81, 0xFF}, {0x04, 0xFF}, {0x84, 0xFF}, {0x05, 0x00},
          {0x85, 0x1F},     {0x06, 0xA5}, {0x86, 0xFF}, {0x07, 0x00}, {0x87, 0x03}, {0x08, 0xFF},
          {0x88, 0x03},     {0x09, 0xFF}, {0x89, 0xFF}, {0x0A, 0x1F}, {0x8A, 0x1F}, {0x0C, 0xFF},
          {0xAF, 0xFF},     {0x30, 0x00}, {0x7F, 0x00}, {0xFF, 0x00}}) {
        const uint16_t f = c.address & 0x7F;
        // movwf f, then movf f,w. An instruction holds only seven address bits; bit 5 of STATUS
        // supplies the bank.
        Pic16c71Machine machine{static_cast<uint16_t>(0x0080 | f), static_cast<uint16_t>(0x0800 | f)};
        // All pins of port B are inputs at first, so reading it gives these levels and not the
        // 0xFF that was written.
        machine.core.set_port_b(0xA5);
        machine.core.regs.w = 0xFF;
        if (c.address & 0x80) machine.core.regs.status |= 0x20;
        machine.steps(2);
        EXPECT_EQ(machine.core.regs.w, c.read) << int{c.address};
    }
}

TEST(Pic16c71Instructions, FsrReachesBothBanks) {
    using Ports = std::array<uint8_t, 4>;  // port A, port B, TRISA, TRISB
    struct Case {
        uint8_t fsr;
        Ports ports;
    };
    for (const Case& c : {Case{0x05, {0x0A, 0x00, 0x1F, 0xFF}},
                          {0x06, {0x00, 0x4A, 0x1F, 0xFF}},
                          {0x85, {0x00, 0x00, 0x0A, 0xFF}},
                          {0x86, {0x00, 0x00, 0x1F, 0x4A}}}) {
        // The bank in STATUS doesn't count.
        for (const uint8_t bank : {0x00, 0x20}) {
            Pic16c71Machine machine{0x0080};  // movwf indf
            Pic16c71Registers& regs = machine.core.regs;
            regs.status |= bank;
            regs.fsr = c.fsr;
            regs.w = 0x4A;
            machine.steps(1);
            // The extra parentheses keep the macro from splitting its arguments at the commas in
            // the braces.
            EXPECT_EQ((Ports{regs.port_a, regs.port_b, regs.tris_a, regs.tris_b}), c.ports) << int{c.fsr};
        }
    }
}

TEST(Pic16c71Instructions, PortsMixInputsAndOutputs) {
    Pic16c71Machine machine{0x0806, 0x0805};  // movf portb,w; movf porta,w
    Pic16c71Registers& regs = machine.core.regs;
    regs.tris_b = 0xF0;
    regs.port_b = 0x3C;
    machine.core.set_port_b(0xA5);
    // The upper four pins are inputs and give 0xA0 from the levels; the lower four are outputs and
    // give 0x0C from the latch.
    EXPECT_EQ(machine.core.port_b(), 0xAC);
    machine.steps(1);
    EXPECT_EQ(regs.w, 0xAC);

    regs.port_a = 0x1F;
    // ADCON1 chooses which of the lower four pins are analog, and those read as 0 even when they
    // are outputs. In the last row all are digital, but pins 0 and 4 are inputs with a low level,
    // so 0x1F becomes 0x0E.
    for (const auto& [adcon1, tris, read] :
         {std::array{0, 0x00, 0x10}, {1, 0x00, 0x10}, {2, 0x00, 0x1C}, {3, 0x00, 0x1F}, {3, 0x11, 0x0E}}) {
        regs.adcon1 = static_cast<uint8_t>(adcon1);
        regs.tris_a = static_cast<uint8_t>(tris);
        // Goes back to movf porta,w for each row.
        regs.pc = 1;
        machine.steps(1);
        EXPECT_EQ(regs.w, read) << adcon1;
    }
}

}  // namespace
}  // namespace ivra
