#include <gtest/gtest.h>

#include "machine/chips/arm7/arm7_machine.h"

namespace ivra {
namespace {

TEST(Arm7Trace, WritesALineForEveryFetchAccessAndNotice) {
    Arm7Machine machine{
        0xE5D10400,  // ldrb r0, [r1, #0x400]
        0xE1040095,  // swp r0, r5, [r4]
        0x05D10400,  // ldrbeq r0, [r1, #0x400]
        0xE321F015,  // msr cpsr_c, #0x15
        0xE321F033,  // msr cpsr_c, #0x33
        0xE12FFF14,  // bx r4
    };
    machine.put(0x2000, {0x11223344});
    machine.device = 0x7F;
    machine.core.regs.r[1] = 0x800000;
    machine.core.regs.r[4] = 0x2003;
    machine.core.regs.r[5] = 0xEE010F10;  // mcr
    char* text = nullptr;
    size_t length = 0;
    machine.core.trace = open_memstream(&text, &length);
    machine.core.run(16);
    std::fclose(machine.core.trace);
    machine.core.trace = nullptr;
    EXPECT_EQ(std::string(text, length),
              "arm7 00001000 f 00001000 4 e5d10400\n"
              "arm7 00001000 r 00800400 1 7f\n"
              "arm7 00001004 f 00001004 4 e1040095\n"
              "arm7 00001004 r 00002000 4 11223344\n"
              "arm7 00001004 w 00002000 4 ee010f10\n"
              "arm7 00001008 f 00001008 4 05d10400\n"
              "arm7 0000100c f 0000100c 4 e321f015\n"
              "arm7 0000100c # illegal mode 00000015\n"
              "arm7 0000100c # illegal mode 00000015\n"
              "arm7 00001010 f 00001010 4 e321f033\n"
              "arm7 00001010 # thumb state refused 00000033\n"
              "arm7 00001010 # illegal mode 00000015\n"
              "arm7 00001010 # illegal mode 00000015\n"
              "arm7 00001014 f 00001014 4 e12fff14\n"
              "arm7 00001014 # thumb entry refused 00002003\n"
              "arm7 00002000 f 00002000 4 ee010f10\n"
              "arm7 00002000 # undefined ee010f10\n");
    free(text);
}

}  // namespace
}  // namespace ivra
