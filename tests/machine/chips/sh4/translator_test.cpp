// Translated code against the interpreter.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "machine/chips/sh4/scripted_machine.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram;

TEST(Sh4Translator, AgreesWithTheInterpreterOnRandomPrograms) {
    Sh4Lockstep lockstep(
        [](Sh4Core& core, int32_t cycles) {
            core.set_translation(true);
            core.run(cycles);
        },
        [](Sh4Core& core, int32_t cycles) { core.run(cycles); });
    for (uint32_t seed = 1; seed <= 20; ++seed) lockstep.compare(seed, 1000, 5000);
    EXPECT_LT(lockstep.ended, 3u);
    EXPECT_GT(lockstep.interrupts, 1000u);
    EXPECT_GT(lockstep.translations, 200u);
}

// As many different instructions as translated code has no room for.
TEST(Sh4Translator, BeginsAnewWhenItsMemoryIsFull) {
    constexpr uint32_t start = 0x08000000, bytes = 3 << 20;
    Sh4Machine machine;
    std::vector<uint8_t> code(bytes);
    for (uint32_t at = 0; at < bytes; at += 2) {
        const bool jumps_on = at % 512 == 508;
        store_le<uint16_t>(&code[at], jumps_on          ? 0xA000
                                      : at % 512 == 510 ? 0x7101
                                                        : 0x6252);  // BRA; ADD; MOV.L
    }
    store_le<uint32_t>(&code[bytes - 4], 0x7201402B);  // JMP @R0; ADD #1,R2
    machine.core.map(start, code, Sh4Access::ReadOnly);
    machine.core.set_translation(true);
    machine.core.regs.pc = machine.core.regs.r[0] = start;
    machine.core.regs.r[5] = ram;
    machine.core.run(40 * bytes / 2);
    EXPECT_EQ(machine.core.regs.pc, start);
    EXPECT_EQ(machine.core.regs.r[1], 40 * (bytes / 512 - 1));
    EXPECT_GT(machine.core.statistics().drops, 1u);
}

TEST(Sh4Translator, InterpretsWithoutExecutableMemory) {
    Sh4Machine machine;
    machine.put(ram, {0x7101, 0xAFFD, 0x0009});
    rlimit limit;
    getrlimit(RLIMIT_AS, &limit);
    const rlimit no_more = {1, limit.rlim_max};
    setrlimit(RLIMIT_AS, &no_more);
    machine.core.set_translation(true);
    setrlimit(RLIMIT_AS, &limit);
    EXPECT_FALSE(machine.core.translates());
    machine.core.run(3000);
    EXPECT_EQ(machine.core.regs.r[1], 1000u);
}

}  // namespace
}  // namespace ivra
