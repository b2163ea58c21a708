// Compares translated code with the interpreter.
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

#include <algorithm>
#include <cerrno>
#include <functional>
#include <random>
#include <thread>

#include "machine/chips/sh4/scripted_machine.h"
#include "machine/chips/sh4/translator/code.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram;

// If an inline form's function is missing from the instruction table, the form is never used. This only makes
// programs slower, so nobody would notice it without this test.
TEST(Sh4Translator, InlineFormsFindTheirRows) {
    for (const auto& forms : {sh4_integer_forms(), sh4_memory_forms(), sh4_branch_forms(), sh4_fpu_forms()}) {
        for (const Sh4InlineForm& form : forms) {
            const auto row = std::ranges::find(sh4_instructions(), form.row, &Sh4Instruction::execute);
            EXPECT_NE(row, sh4_instructions().end()) << "form " << &form - forms.data();
        }
    }
}

// Runs every instruction in a loop of its own, with new register values for every round.
TEST(Sh4Translator, AgreesWithTheInterpreterOnEveryInstruction) {
    constexpr uint32_t sr_varied = sh4::sr_rb | sh4::sr_bl | sh4::sr_m | sh4::sr_q | sh4::sr_imask;
    constexpr int32_t cycles_a_round = 8, cycles_to_be_translated = 200;
    std::mt19937 random(1);
    Sh4Machine machine, plain;
    machine.core.set_translation(true);
    uint32_t at = ram;
    for (const Sh4Instruction& row : sh4_instructions()) {
        const std::string_view name = row.name;
        const bool ends_program = name == "TRAPA #imm" || name == "INVALID" || name.ends_with(",FPSCR");
        if (sh4_is_branch(row.kind) || ends_program || name == "SLEEP") continue;
        SCOPED_TRACE(name);
        const bool single_only = name.starts_with("FLDI") || name.starts_with("FMAC") || name == "FSCHG";
        const bool accesses = (row.effects.reads | row.effects.writes) & sh4::reg_memory;
        for (int i = 0; i < 12; ++i, at += 10) {
            const auto word = static_cast<uint16_t>(row.value | (random() & ~row.mask));
            if (&sh4_instructions()[sh4_decode(word, at).row] != &row) continue;
            for (Sh4Machine* each : {&machine, &plain}) {
                if (i % 2) {
                    each->put(at, {word, 0xAFFD, 0x0009});  // BRA; NOP
                } else {
                    each->put(at, {word, 0x4810, 0x8BFC, 0xAFFB, 0x0009});  // DT R8; BF; BRA; NOP
                }
            }
            Sh4Registers regs{};
            regs.fpscr = i % 3 == 1 ? sh4::fpscr_sz : i % 3 == 2 && !single_only ? sh4::fpscr_pr : 0;
            for (int round = 0; round < 20; ++round) {
                const auto value = [&]() -> uint32_t {
                    return accesses ? ram + 0x8000 + 8 * (random() % 0x1000) : random();
                };
                std::ranges::generate(regs.r, value);
                if (accesses) regs.r[0] = 8 * (random() % 0x100);
                for (uint32_t* reg : {&regs.gbr, &regs.mach, &regs.macl, &regs.fpul}) *reg = value();
                std::ranges::generate(regs.fr, std::ref(random));
                std::ranges::generate(regs.xf, std::ref(random));
                regs.sr = (random() & sr_varied) | sh4::sr_md;
                regs.t = random() & 1;
                regs.pc = at;
                machine.core.regs = plain.core.regs = regs;
                const int32_t cycles = round == 0 ? cycles_to_be_translated : cycles_a_round;
                machine.core.run(cycles);
                plain.core.run(cycles);
                ASSERT_EQ(machine.core.regs, plain.core.regs) << std::hex << word << " round " << round;
            }
            ASSERT_TRUE(machine.memory == plain.memory) << std::hex << word;
        }
    }
    EXPECT_GT(machine.core.statistics().regions_translated, 1500u);
}

TEST(Sh4Translator, AgreesWithTheInterpreterOnRandomPrograms) {
    Sh4Lockstep lockstep(
        [](Sh4Core& core, int32_t cycles) {
            core.set_translation(true);
            core.set_idle_skip(core.regs.pc % 4 == 0);
            core.run(cycles);
        },
        [](Sh4Core& core, int32_t cycles) { core.run(cycles); });
    for (uint32_t seed = 1; seed <= 20; ++seed) lockstep.compare(seed, 1000, 5000);
    EXPECT_LT(lockstep.ended, 3u);
    EXPECT_GT(lockstep.interrupts, 1000u);
    EXPECT_GT(lockstep.translations, 200u);
}

// In a short loop, translated code stores T only when something may read it. This slice ends inside the loop.
TEST(Sh4Translator, SliceThatEndsWithinAShortLoopLeavesTheRightT) {
    Sh4Machine machine;
    machine.core.set_translation(true);
    machine.put(ram, {0x6212, 0x4810, 0x8BFC, 0xAFFB, 0x0009});  // MOV.L @R1,R2; DT R8; BF; BRA; NOP
    machine.core.regs.r[1] = ram;
    machine.core.run(1000);
    EXPECT_EQ(machine.core.statistics().regions_translated, 1u);

    machine.core.regs.pc = ram;
    machine.core.regs.r[1] = Sh4Machine::device;
    machine.core.regs.r[8] = 100;
    machine.core.regs.t = 1;
    machine.on_read = [&](uint32_t, uint32_t) {
        if (machine.core.regs.r[8] == 90) machine.core.end_run();
        return 0;
    };
    machine.core.run(1000);
    EXPECT_EQ(machine.core.regs.pc, ram + 2);
    EXPECT_EQ(machine.core.regs.t, 0u);
}

// Translated code has a faster way to access the memory that holds the stack. This test puts the stack in
// different places, and lets the address R1 + 60 wrap around at 4 GiB.
TEST(Sh4Translator, MemoryAndStackLieAnywhere) {
    for (const uint32_t stack : {0x00001000u, 0x80001000u, 0xA0001000u, ram + 0x1000, ram + 0x80001000}) {
        SCOPED_TRACE(stack);
        Sh4Machine machine, plain;
        std::vector<uint8_t> low_memory(Sh4Machine::ram_size, 1), plain_low_memory = low_memory;
        machine.core.set_translation(true);
        machine.core.map(0, low_memory);
        plain.core.map(0, plain_low_memory);
        for (Sh4Machine* each : {&machine, &plain}) {
            // MOV.L @(60,R1),R2; ADD R2,R3; MOV.L R3,@(60,R1); MOV.L R3,@-R4; ADD #4,R4; ADD #4,R1
            each->put(ram, {0x521F, 0x332C, 0x113F, 0x2436, 0x7404, 0x7104, 0xAFF8, 0x0009});
            each->core.regs.r[15] = stack;
            each->core.regs.r[1] = 0u - 0x400;
            each->core.regs.r[4] = stack - 0x1000;
            each->core.run(5000);
        }
        EXPECT_EQ(machine.core.regs, plain.core.regs);
        EXPECT_EQ(machine.accesses, plain.accesses);
        EXPECT_TRUE(machine.memory == plain.memory && low_memory == plain_low_memory);
    }
}

// The program's translation is larger than the buffer for translated code.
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
    machine.core.map_rom(start, code);
    machine.core.set_translation(true);
    machine.core.regs.pc = machine.core.regs.r[0] = start;
    machine.core.regs.r[5] = ram;
    machine.core.run(40 * bytes / 2);
    EXPECT_EQ(machine.core.regs.pc, start);
    EXPECT_EQ(machine.core.regs.r[1], 40 * (bytes / 512 - 1));
    EXPECT_GT(machine.core.statistics().drops, 1u);
}

// Makes the system refuse executable memory to this thread from now on, as hardened systems do. Everything
// else stays allowed.
void refuse_executable_memory() {
    constexpr auto load = [](uint32_t offset) {
        return sock_filter BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offset);
    };
    constexpr uint32_t number = offsetof(seccomp_data, nr), protection = offsetof(seccomp_data, args[2]);
    sock_filter rules[] = {
        load(number),
        BPF_JUMP(BPF_JMP | BPF_JEQ, SYS_mmap, 0, 3),
        load(protection),
        BPF_JUMP(BPF_JMP | BPF_JSET, PROT_EXEC, 0, 1),
        BPF_STMT(BPF_RET, SECCOMP_RET_ERRNO | EACCES),
        BPF_STMT(BPF_RET, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter = {std::size(rules), rules};
    ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
    ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter), 0);
}

TEST(Sh4Translator, InterpretsWithoutExecutableMemory) {
    std::thread([] {
        Sh4Machine machine;
        machine.put(ram, {0x7101, 0xAFFD, 0x0009});
        refuse_executable_memory();
        machine.core.set_translation(true);
        EXPECT_FALSE(machine.core.translates());
        machine.core.run(3000);
        EXPECT_EQ(machine.core.regs.r[1], 1000u);
    }).join();
}

}  // namespace
}  // namespace ivra
