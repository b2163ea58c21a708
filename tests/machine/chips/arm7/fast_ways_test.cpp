// Checks that translated code and the skipping of idle loops have the same results as single steps.
#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <random>

#include "machine/chips/arm7/arm7_machine.h"
#include "machine/chips/arm7/disassembler.h"
#include "machine/chips/arm7/random_instructions.h"

namespace ivra {
namespace {

constexpr uint32_t code = 0x1000, instructions = 96, data = 0x2000;

// A loop of random instructions, some of which jump to others or overwrite them.
std::vector<uint32_t> random_program(std::mt19937& random) {
    static const std::vector<Arm7Pattern> patterns = arm7_patterns();
    std::vector<uint32_t> words;
    while (words.size() < instructions) {
        const uint32_t place = static_cast<uint32_t>(words.size());
        const uint32_t condition = random() % 3 ? 0xE0000000 : static_cast<uint32_t>(random() % 15) << 28;
        switch (random() % 16) {
            case 0: {  // b, bl to a random instruction
                const uint32_t distance = static_cast<uint32_t>(random() % instructions) - place - 2;
                words.push_back(condition | 0x0A000000 | (random() % 4 == 0 ? 1 << 24 : 0) |
                                (distance & 0xFFFFFF));
                break;
            }
            case 1: words.push_back(condition | 0x058A0000 | (random() % 8) << 12 | random() % 0x180); break;
            case 2: words.push_back(condition | (random() % 2 ? 0x01A0F00E : 0x012FFF1E)); break;  // return
            case 3: words.push_back(static_cast<uint32_t>(random())); break;
            default: words.push_back(arm7_random_word(patterns[random() % patterns.size()], random));
        }
    }
    words.push_back(0xEA000000 | ((0u - instructions - 2) & 0xFFFFFF));
    return words;
}

void start(Arm7Machine& machine, const std::vector<uint32_t>& program, uint32_t seed) {
    std::mt19937 random(seed);
    for (uint32_t address = 0; address < machine.ram.size(); address += 4)
        machine.put(address, {address < 0x20 ? 0xE1B0F00E : static_cast<uint32_t>(random())});
    for (uint32_t i = 0; i < program.size(); ++i) machine.put(code + 4 * i, {program[i]});
    for (uint32_t& value : machine.core.regs.r) value = static_cast<uint32_t>(random());
    machine.core.regs.r[8] = data;
    machine.core.regs.r[9] = 0x40;
    machine.core.regs.r[10] = code;  // for stores into the program
    machine.core.regs.r[13] = 0x3000;
    machine.core.regs.r[14] = code;
    machine.core.regs.jump(code);
}

TEST(Arm7FastWays, RandomProgramsRunAsStepByStep) {
    std::mt19937 random(5);
    for (uint32_t seed = 0; seed < 300; ++seed) {
        const std::vector<uint32_t> program = random_program(random);
        Arm7Machine fast, plain;
        plain.core.decoded = false;
        fast.core.set_translation(true);
        const bool skips = seed % 2;  // skipping idle loops also skips some of the program's reads
        fast.core.set_idle_skip(skips);
        for (Arm7Machine* machine : {&fast, &plain}) start(*machine, program, seed);
        for (uint32_t run = 0; run < 200; ++run) {
            const auto cycles = static_cast<uint32_t>(random() % 512);
            const bool line = random() % 16 == 0;
            for (Arm7Machine* machine : {&fast, &plain}) {
                machine->accesses.clear();
                machine->core.set_irq(line);
            }
            ASSERT_EQ(fast.core.run(cycles), plain.core.run(cycles)) << seed << " " << run;
            ASSERT_EQ(fast.core.regs, plain.core.regs) << seed << " " << run;
            ASSERT_TRUE(skips || fast.accesses == plain.accesses) << seed << " " << run;
            ASSERT_EQ(fast.ram, plain.ram) << seed << " " << run;
            ASSERT_EQ(fast.core.instructions, plain.core.instructions);
        }
    }
}

// Polls a device and a byte in RAM for changes, and counts interrupts. The polling functions use the stack.
constexpr std::initializer_list<uint32_t> waiting_program = {
    0xEA000009,                                   //       b start
    0,          0,          0,          0, 0, 0,  //
    0xE2855001, 0xE3A09000, 0xE5879000,           // fiq:  add r5, r5, #1; mov r9, #0; str r9, [r7]
    0xE25EF004,                                   //       subs pc, lr, #4
    0xE3A07502, 0xE3A08A02, 0xE3A0DA03,  // start: mov r7, #0x800000; mov r8, #0x2000; mov sp, #0x3000
    0xE321F01F,                          //       msr cpsr_c, #0x1f
    0xEB000005, 0xE1500004, 0x0AFFFFFC,  // wait: bl poll; cmp r0, r4; beq wait
    0xE1A04000, 0xE2866001, 0xE5886004,  //       mov r4, r0; add r6, r6, #1; str r6, [r8, #4]
    0xEAFFFFF8,                          //       b wait
    0xE92D4006, 0xE5971004, 0xE5D82000,  // poll: push {r1, r2, lr}; ldr r1, [r7, #4]; ldrb r2, [r8]
    0xE0810002, 0xEB000000, 0xE8BD8006,  //       add r0, r1, r2; bl nothing; pop {r1, r2, pc}
    0xE92D4001, 0xE8BD8001,              // nothing: push {r0, lr}; pop {r0, pc}
};

TEST(Arm7FastWays, WaitingEndsWithWhateverOthersDoBetweenTwoRuns) {
    const std::vector<std::function<void(Arm7Machine&, uint32_t)>> changes = {
        [](Arm7Machine& machine, uint32_t value) { machine.device = value; },
        [](Arm7Machine& machine, uint32_t value) { store_le<uint32_t>(&machine.ram[0x2000], value % 3); },
        [](Arm7Machine& machine, uint32_t value) { store_le<uint32_t>(&machine.ram[0x2FF4], value); },
        [](Arm7Machine& machine, uint32_t value) { store_le<uint32_t>(&machine.ram[0x2FEC], value); },
        [](Arm7Machine& machine, uint32_t) { machine.core.set_fiq(true); },
        [](Arm7Machine& machine, uint32_t value) { machine.core.regs.r[4] = value; },
        [](Arm7Machine& machine, uint32_t) { machine.ram[0x66] ^= 0xC0; },  // swaps ADD and SUB in `poll`
    };
    for (const bool translates : {false, true}) {
        std::mt19937 random(9);
        Arm7Machine fast, plain;
        plain.core.decoded = false;
        fast.core.set_translation(translates);
        fast.core.set_idle_skip(true);
        for (Arm7Machine* machine : {&fast, &plain}) {
            machine->put(0, waiting_program);
            machine->core.regs.jump(0);
        }
        for (uint32_t run = 0; run < 20000; ++run) {
            const uint32_t cycles = 512 - static_cast<uint32_t>(random() % 8), value = random() % 1000;
            if (const size_t change = random() % 64; change < changes.size())
                for (Arm7Machine* machine : {&fast, &plain}) changes[change](*machine, value);
            ASSERT_EQ(fast.core.run(cycles), plain.core.run(cycles)) << run;
            ASSERT_EQ(fast.core.regs, plain.core.regs) << run;
            ASSERT_EQ(std::memcmp(&fast.ram[0x2000], &plain.ram[0x2000], 0x1000), 0) << run;
        }
        EXPECT_EQ(fast.core.instructions, plain.core.instructions);
        EXPECT_LT(fast.accesses.size() * 5, plain.accesses.size()) << "it does not skip";
    }
}

// A machine whose device can remap the RAM or end the run, depending on the value that the program stores.
struct MovingMachine : Arm7Machine {
    using Arm7Machine::Arm7Machine;
    void write32(uint32_t, uint32_t value) override {
        if (value % 5 == 0) core.map_ram(std::span(ram).first(value % 2 ? 0x10000 : 0x8000), 0x100000);
        if (value % 7 == 0) core.end_run();
    }
};

TEST(Arm7FastWays, StoresToDevicesEndRunsAndDropTranslations) {
    const auto program = {
        0xE2811001u,  // again: add r1, r1, #1
        0xE5871000u,  //        str r1, [r7]
        0xE7932101u,  //        ldr r2, [r3, r1, lsl #2]
        0xE0844002u,  //        add r4, r4, r2
        0xEAFFFFFAu,  //        b again
    };
    MovingMachine fast(program), plain(program);
    plain.core.decoded = false;
    fast.core.set_translation(true);
    for (Arm7Machine* machine : {&fast, &plain}) {
        for (uint32_t at = 0x2000; at < 0x10000; at += 4) machine->put(at, {at});
        machine->core.regs.r[7] = 0x800000;
        machine->core.regs.r[3] = 0xA000;
    }
    for (uint32_t run = 0; run < 2000; ++run) {
        ASSERT_EQ(fast.core.run(100), plain.core.run(100)) << run;
        ASSERT_EQ(fast.core.regs, plain.core.regs) << run;
    }
}

// The program jumps to thousands of instructions, many times each. This produces more translated code than
// fits in the buffer.
TEST(Arm7FastWays, TranslationsBeginAnewWhenThereIsNoMoreRoom) {
    constexpr uint32_t first = 0x1100, last = 0xF000, row = 33 * 4;
    const auto program = {
        0xE3A06011u,  //        mov r6, #17
        0xE3A01C11u,  // round: mov r1, #0x1100
        0xE2811004u,  // next:  add r1, r1, #4
        0xE1510005u,  //        cmp r1, r5
        0x31A0F001u,  //        movlo pc, r1
        0xE2566001u,  //        subs r6, r6, #1
        0x1AFFFFF9u,  //        bne round
        0xEAFFFFFEu,  // end:   b end
    };
    Arm7Machine fast(program), plain(program);
    fast.core.set_translation(true);
    for (Arm7Machine* machine : {&fast, &plain}) {
        machine->core.regs.r[5] = last;
        for (uint32_t at = first; at < last + row; at += 4) {
            const bool goes_back = (at - first) % row == row - 4;
            const uint32_t distance = (0x1008 - at - 8) / 4 & 0xFFFFFF;
            machine->put(at, {goes_back ? 0xEA000000 | distance : 0xE0922001 | at / 4 % 32 << 7});
        }
        machine->core.run(20'000'000);
    }
    EXPECT_EQ(plain.core.regs.pc(), 0x101Cu);
    EXPECT_EQ(fast.core.regs, plain.core.regs);
    EXPECT_EQ(fast.core.instructions, plain.core.instructions);
}

}  // namespace
}  // namespace ivra
