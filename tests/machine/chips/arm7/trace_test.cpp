/*
 * Runs short programs with a watcher attached to the core and checks what it is told. The first
 * test compares the whole text that Arm7Trace writes, with its notices about refused modes and
 * states. The second has its own watcher, which records whether conditions hold and reads memory
 * during a write.
 */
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
    // The low bits matter twice: swp ignores them and accesses 0x2000, while bx takes bit 0 as a
    // request for thumb state, which is refused, and continues at 0x2000.
    machine.core.regs.r[4] = 0x2003;
    // The swp stores this word at 0x2000, where bx jumps later, so it ends up being executed as an
    // undefined instruction.
    machine.core.regs.r[5] = 0xEE010F10;  // mcr
    char* text = nullptr;
    size_t length = 0;
    std::FILE* const file = open_memstream(&text, &length);
    Arm7Trace trace(machine.core, file);
    machine.core.watcher = &trace;
    machine.core.run(16);
    // open_memstream updates text and length only on a flush or close, so this has to come before
    // they are read.
    std::fclose(file);
    // The ldrbeq has no r line because its condition fails. At 0x1010 the notices name mode 0x15,
    // the one being left.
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

// A watcher is called before each write, so it can still read the old value from memory.
TEST(Arm7Watcher, SeesConditionsAndMemoryBeforeItChanges) {
    struct Recorder : Arm7Watcher {
        explicit Recorder(const Arm7Core& core) : arm(core) {}
        void fetched(uint32_t, uint32_t, bool condition_holds) override {
            run += condition_holds ? 'x' : '-';
        }
        void read(uint32_t, unsigned, uint32_t) override {}
        void writes(uint32_t address, unsigned, uint32_t) override { before = arm.ram()[address]; }
        void notice(const char*, uint32_t) override {}
        const Arm7Core& arm;
        std::string run;
        unsigned before = 0;
    };
    Arm7Machine machine{
        0x05C10000,  // strbeq r0, [r1]
        0x15C10000,  // strbne r0, [r1]
    };
    machine.ram[0x2000] = 0x77;
    machine.core.regs.r[1] = 0x2000;
    Recorder recorder(machine.core);
    machine.core.watcher = &recorder;
    // Z is clear, so only strbne stores. The run ends before a third fetch could add to the
    // string.
    machine.core.run(3);
    EXPECT_EQ(recorder.run, "-x");
    EXPECT_EQ(recorder.before, 0x77u);
    EXPECT_EQ(machine.ram[0x2000], 0);
}

}  // namespace
}  // namespace ivra
