// Slices, interrupts, sleep and the hook; and the run loop against its plain twin.
#include <gtest/gtest.h>

#include "machine/chips/sh4/random_program.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram;
constexpr uint16_t nop = 0x0009, add_1_to_r1 = 0x7101, bra_to_itself = 0xAFFE;

TEST(Sh4Run, SliceEndsAtTheFirstBoundary) {
    Sh4Machine machine;
    machine.put(ram, {add_1_to_r1, 0xAFFD, add_1_to_r1});  // three cycles a round, two of them one step
    auto& core = machine.core;
    EXPECT_EQ(core.run(0), 0u);
    EXPECT_EQ(core.run(2), 2u);  // the slot is run beyond the end
    EXPECT_EQ(core.regs.r[1], 2u);
    EXPECT_EQ(core.regs.pc, ram);
    EXPECT_EQ(core.time(), 2u);
    EXPECT_EQ(core.run(1), 1u);  // and is taken off here
    EXPECT_EQ(core.regs.r[1], 2u);
    EXPECT_EQ(core.run(1), 1u);
    EXPECT_EQ(core.regs.r[1], 3u);
    EXPECT_EQ(core.run(30000), 30000u);
    EXPECT_EQ(core.regs.r[1], 20003u);
}

TEST(Sh4Run, HeldCoreLetsTimePass) {
    Sh4Machine machine({.master = false});
    EXPECT_EQ(machine.core.run(1000), 1000u);
    EXPECT_EQ(machine.core.time(), 1000u);
    EXPECT_EQ(machine.core.regs.pc, ram);
    machine.put(ram, {add_1_to_r1});
    machine.core.set_run_state(Sh4Core::RunState::Running);
    machine.core.run(1);
    EXPECT_EQ(machine.core.regs.r[1], 1u);
}

TEST(Sh4Run, InterruptsAreTakenBetweenSteps) {
    constexpr uint16_t store_r1_at_r9 = 0x2912;
    for (const uint32_t imask : {13u, 12u}) {
        Sh4Machine machine;
        auto& core = machine.core;
        core.write(0xFFD00000, 2, 0x0080);
        machine.put(ram, {add_1_to_r1, store_r1_at_r9, add_1_to_r1, add_1_to_r1, bra_to_itself, nop});
        machine.put(ram + 0x8600, {bra_to_itself, nop});
        machine.on_write = [&](uint32_t, uint64_t) { core.onchip.set_irl_pin(0, true); };
        core.regs.r[9] = Sh4Machine::device;
        core.set_status(sh4::sr_md | imask << 4 | 1);
        core.run(100);
        const bool taken = imask < 13;
        EXPECT_EQ(taken ? core.regs.bank[1] : core.regs.r[1], taken ? 1u : 3u);
        EXPECT_EQ(core.regs.pc, taken ? ram + 0x8600 : ram + 8);
        if (!taken) continue;
        EXPECT_EQ(core.regs.spc, ram + 4);
        EXPECT_EQ(core.regs.ssr, sh4::sr_md | 0xC1);
        EXPECT_EQ(core.regs.status(), sh4::sr_md | sh4::sr_rb | sh4::sr_bl | 0xC1);
        EXPECT_EQ(core.regs.sgr, core.regs.r[15]);
        EXPECT_EQ(core.read(0xFF000028, 4), 0x240u);
    }
}

TEST(Sh4Run, OnlyAnAcceptableInterruptEndsSleep) {
    Sh4Machine machine;
    auto& core = machine.core;
    core.write(0xFFD00000, 2, 0x0080);
    machine.put(ram, {0x001B, add_1_to_r1});  // SLEEP
    machine.put(ram + 0x8600, {add_1_to_r1, bra_to_itself, nop});
    core.set_status(sh4::sr_md | 0xA0);
    EXPECT_EQ(core.run(1000), 1000u);
    core.onchip.set_irl_pin(1, true);  // priority 10
    core.run(1000);
    EXPECT_EQ(core.run_state(), Sh4Core::RunState::Sleeping);
    core.onchip.set_irl_pin(0, true);  // priority 13
    core.run(1);
    EXPECT_EQ(core.run_state(), Sh4Core::RunState::Running);
    EXPECT_EQ(core.regs.spc, ram + 2);
    EXPECT_EQ(core.regs.r[1], 1u);
}

TEST(Sh4Run, TimerWakesASleeperOnTime) {
    Sh4Machine machine;
    auto& core = machine.core;
    machine.put(ram, {0x001B, nop});
    machine.put(ram + 0x8600, {0x2912, bra_to_itself, nop});
    core.regs.r[9] = Sh4Machine::device;
    core.write(0xFFD00004, 2, 0xF000);  // IPRA
    core.write(0xFFD80010, 2, 0x0020);  // TCR0: underflows interrupt
    core.write(0xFFD8000C, 4, 9);
    core.write(0xFFD80004, 1, 1);
    const uint32_t period = core.onchip.timer_period(0);
    core.run(100000);
    ASSERT_EQ(machine.accesses.size(), 1u);
    EXPECT_EQ(machine.accesses[0].time, 10 * period);
}

TEST(Sh4Run, StopEndsWithTheSlice) {
    Sh4Machine machine;
    auto& core = machine.core;
    machine.put(ram, {0x2912, bra_to_itself, nop});
    core.regs.r[9] = Sh4Machine::device;
    machine.on_write = [&](uint32_t, uint64_t) { core.stop(); };
    core.write(0xFFD80010, 2, 0x0020);
    core.write(0xFFD8000C, 4, 99);
    core.write(0xFFD80004, 1, 1);
    const uint32_t to_underflow = 100 * core.onchip.timer_period(0);
    EXPECT_EQ(core.run(1000000), to_underflow);
    EXPECT_EQ(core.run(1000), 1000u);
}

TEST(Sh4Run, HookIsCalledAtEveryArrival) {
    Sh4Machine machine;
    auto& core = machine.core;
    machine.put(ram, {nop, nop, add_1_to_r1, 0xAFFB, nop});  // five cycles a round
    unsigned calls = 0;
    machine.on_hook = [&] {
        EXPECT_EQ(core.regs.pc, ram + 4);
        EXPECT_EQ(core.regs.r[1], calls++);
    };
    core.run(10);  // decoded before there is a hook
    core.regs.r[1] = 0;
    core.set_hook(ram + 4);
    core.run(50);
    EXPECT_EQ(calls, 10u);
    core.set_hook({});
    core.run(50);
    EXPECT_EQ(calls, 10u);
}

// A board whose answers, interrupts and changes of code follow from what the program does and when.
class ScriptedMachine : public Sh4Machine {
public:
    explicit ScriptedMachine(Sh4RandomProgram& program) : replaceable_(program.replaceable()) {
        program.load_into(*this);
        core.mark_quiet(device + 0x1000, 0x1000, true);
        core.write(0xFFD00000, 2, 0x0080);  // ICR: the IRL pins are interrupts of their own
        core.write(0xFFD00004, 2, 0xB000);  // IPRA: timer 0
        core.write(0xFFD80008, 4, 300);     // TCOR0
        core.write(0xFFD8000C, 4, 300);     // TCNT0
        core.write(0xFFD80010, 2, 0x0020);  // TCR0: underflows interrupt
        core.write(0xFFD80004, 1, 1);       // TSTR
        on_read = [this](uint32_t address, uint32_t) {
            return (address + 1) * 0x9E3779B97F4A7C15 ^ core.time() << 20;
        };
        on_write = [this](uint32_t address, uint64_t value) {
            if (address == Sh4RandomProgram::acknowledge) {
                ++interrupts;
                for (unsigned pin = 0; pin < 4; ++pin) core.onchip.set_irl_pin(pin, false);
                core.write(0xFFD80010, 2, 0x0020);
            } else if (address < device + 0x1000) {
                core.onchip.set_irl_pin(value & 3, true);
                store_le<uint16_t>(&memory[replaceable_ - ram], value & 4 ? add_1_to_r1 : nop);
            }
        };
        core.set_hook(Sh4RandomProgram::never_a_slot);
        on_hook = [this] { core.regs.r[2] += 3; };
    }

    unsigned interrupts = 0;

private:
    uint32_t replaceable_;
};

TEST(Sh4Run, AgreesWithSingleStepsOnRandomPrograms) {
    unsigned ended = 0, interrupts = 0;
    for (uint32_t seed = 1; seed <= 30; ++seed) {
        SCOPED_TRACE(seed);
        Sh4RandomProgram program(seed);
        auto twin_program = program;
        ScriptedMachine fast(program), plain(twin_program);
        for (unsigned slice = 0; slice < 500; ++slice) {
            if (slice % 8 == 0) fast.core.regs.pc = plain.core.regs.pc = program.somewhere();
            const auto cycles = static_cast<int32_t>(1 + program.number(program.number(4) ? 40 : 1000));
            const std::string end = fatal_text_of([&] { fast.core.run(cycles); });
            const std::string twin_end = fatal_text_of([&] {
                for (int32_t i = 0; i < cycles; ++i) plain.core.step();
            });
            ASSERT_EQ(end, twin_end) << "slice " << slice;
            ASSERT_EQ(fast.accesses, plain.accesses) << "slice " << slice;
            ASSERT_EQ(fast.core.regs, plain.core.regs) << "slice " << slice;
            ASSERT_EQ(fast.core.time(), plain.core.time()) << "slice " << slice;
            ASSERT_TRUE(fast.memory == plain.memory) << "slice " << slice;
            if (!end.empty()) {
                ++ended;
                break;
            }
            fast.accesses.clear();
            plain.accesses.clear();
            if (fast.core.run_state() == Sh4Core::RunState::Sleeping && program.number(4) == 0) {
                fast.core.set_run_state(Sh4Core::RunState::Running);
                plain.core.set_run_state(Sh4Core::RunState::Running);
            }
        }
        interrupts += fast.interrupts;
    }
    EXPECT_LT(ended, 3u);
    EXPECT_GT(interrupts, 1000u);
}

}  // namespace
}  // namespace ivra
