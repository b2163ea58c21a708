/*
 * Lets the core trace three instructions into memory and compares the text, in which every line
 * begins with the address of the instruction that made the access.
 */
#include <gtest/gtest.h>

#include "machine/chips/z80/z80_machine.h"

namespace ivra {
namespace {

TEST(Z80Trace, WritesALineForEveryAccess) {
    Z80Machine machine{0x34, 0xDB, 0x12, 0xD3, 0x34};  // INC (HL); IN A,(0x12); OUT (0x34),A
    machine.core.regs.hl = 0x4000;
    machine.port_value = 0xAB;
    char* text = nullptr;
    size_t length = 0;
    machine.core.trace = open_memstream(&text, &length);
    machine.steps(3);
    // The stream has to be closed before the comparison, because open_memstream() updates text and
    // length only on a flush or close.
    std::fclose(machine.core.trace);
    machine.core.trace = nullptr;
    EXPECT_EQ(std::string(text, length),
              "z80 8000 r 8000 1 34\n"
              "z80 8000 r 4000 1 00\n"
              "z80 8000 w 4000 1 01\n"
              "z80 8001 r 8001 1 db\n"
              "z80 8001 r 8002 1 12\n"
              "z80 8001 i 0012 1 ab\n"
              "z80 8003 r 8003 1 d3\n"
              "z80 8003 r 8004 1 34\n"
              "z80 8003 o ab34 1 ab\n");
    free(text);
}

}  // namespace
}  // namespace ivra
