// Checks that skipping idle loops makes no difference. Each program also runs on a core that skips nothing.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "machine/chips/sh4/sh4_assembly.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram, device = Sh4Machine::device;
constexpr uint32_t flags = ram + 0x10000, variables = ram + 0x11000, stack = ram + 0x12000;
constexpr uint32_t tcor0 = 0xFFD80008, tcnt0 = 0xFFD8000C, tcr0 = 0xFFD80010, tstr = 0xFFD80004;
constexpr uint16_t nop = 0x0009, rts = 0x000B;

// R8 points to flags that the test sets, R9 to TCNT0, R10 to a device, R14 to variables.
void prepare(Sh4Core& core, uint32_t timer_top) {
    core.write(tcor0, 4, timer_top);
    core.write(tcnt0, 4, timer_top);
    core.write(tstr, 1, 1);
    core.regs.r[8] = flags;
    core.regs.r[9] = tcnt0;
    core.regs.r[10] = device;
    core.regs.r[13] = timer_top;
    core.regs.r[14] = variables;
    core.regs.r[15] = stack;
    core.regs.fpscr = 0x00040001;
}

struct Loop {
    const char* name;
    uint32_t timer_top;
    uint32_t limit;  // a number for R12, and also for FR2 as a float
    bool skipped;
    std::string program;  // the loop; the test adds the code that runs after it
};
const Loop loops[] = {
    {"an interrupt", 0, 0, true, "bra loop; nop"},
    {"a flag", 0, 0, true, "mov.l @r8,r1; tst r1,r1; bt loop"},
    {"a flag, in calls that use one place on the stack", 0, 0, true,
     "bsr 0xc; nop; bsr 0x8; nop; bra 0xe; nop; "
     "sts.l pr,@-r15; mov.l @r8,r1; lds.l @r15+,pr; rts; nop; tst r1,r1; bt loop"},
    {"a flag, in 200 instructions", 0, 0, true,
     repeat("mov.l @r8,r1; add #1,r1; ", 98) + "mov.l @r8,r1; tst r1,r1; bf 0x6; bra loop; nop"},
    {"a delay", 0, 0, true, "mov #1,r5; shll16 r5; dt r5; bf 0xfffffffe"},
    {"a count up to zero", 0, 0, true,
     "mov #1,r5; shll16 r5; neg r5,r5; add #3,r5; cmp/pz r5; bf 0xfffffffc"},
    {"a flag, with short delays", 0, 0, true,
     "mov #100,r5; dt r5; bf 0xfffffffe; mov.l @r8,r1; tst r1,r1; bt loop"},
    {"a limit of a timer that starts again", 2000, 6, true, "mov.l @r9,r1; cmp/hs r12,r1; bt loop"},
    {"a span of time", 0xFFFFFFFF, 400, true,
     "mov.l @r9,r1; mov r13,r2; sub r1,r2; shlr2 r2; cmp/hs r12,r2; bf loop"},
    {"a span in seconds", 90000, 1234, true,
     "mov.l @r9,r1; lds r1,fpul; float fpul,fr1; fmul fr3,fr1; fcmp/gt fr2,fr1; bt loop"},
    {"a span in variables", 0xFFFFFFFF, 700, true,
     "mov.l @r9,r1; mov.l r1,@r14; mov.l @r14,r2; mov r13,r3; sub r2,r3; "
     "mov.l r3,@(4,r14); mov.l @(4,r14),r1; cmp/hi r12,r1; bf loop"},
    {"a signed limit between two signs", 0x80000400, 0x7FFFFFC0, true,
     "mov.l @r9,r1; cmp/gt r12,r1; bf loop"},
    {"the timer's low bits, shifted up", 90000, 0xFDFFFFFF, true,
     "mov.l @r9,r1; shll8 r1; shll8 r1; shll2 r1; shll2 r1; cmp/hi r12,r1; bf loop"},
    {"the timer's last bits", 90000, 2, false,
     "mov.l @r9,r1; mov r1,r2; shlr2 r2; shll2 r2; sub r2,r1; cmp/hi r12,r1; bf loop"},
    {"one count", 2000, 1000, false, "mov.l @r9,r1; cmp/eq r12,r1; bf loop"},
    {"a jump of the time", 90000, 1000, false,
     "mov.l @r9,r1; mov r3,r2; sub r1,r2; mov r1,r3; cmp/hs r12,r2; bf loop"},
    {"a jump of the time in memory", 90000, 1000, false,
     "mov.l @r9,r1; mov.l @(4,r14),r2; mov.l r1,@(4,r14); sub r1,r2; mov #0,r1; cmp/hs r12,r2; bf loop"},
    {"the timer's last byte in memory", 90000, 100, false,
     "mov.l @r9,r1; mov.b r1,@r14; mov.b @r14,r2; cmp/gt r12,r2; bf loop"},
    {"a count of its own", 0, 0, false, "add #1,r7; mov r7,r1; shlr8 r1; tst r1,r1; bt loop"},
    {"a count in memory", 0, 0, false,
     "mov.l @r14,r1; add #1,r1; mov.l r1,@r14; shlr8 r1; tst r1,r1; mov #0,r1; bt loop"},
};

TEST(Sh4Idle, WaitingEndsWhenItShould) {
    for (const Loop& loop : loops) {
        SCOPED_TRACE(loop.name);
        // After each loop, the program adds 1 to R11, clears the loop's counters, reads the timer and begins
        // again.
        const std::string program =
            loop.program + "; add #1,r11; mov #0,r7; mov.l r7,@r14; mov.l @r9,r13; bra loop; nop";
        Sh4Machine waiting, plain;
        for (Sh4Machine* const machine : {&waiting, &plain}) {
            load_program(*machine, program);
            prepare(machine->core, loop.timer_top);
            machine->core.regs.r[12] = loop.limit;
            machine->core.regs.fr[2] = std::bit_cast<uint32_t>(static_cast<float>(loop.limit));
            machine->core.regs.fr[3] = std::bit_cast<uint32_t>(0.5f);
        }
        for (const int32_t cycles : {1000, 70000, 3, 6305, 6304, 6303, 250000, 100000}) {
            for (Sh4Machine* const machine : {&waiting, &plain}) {
                machine->memory[flags - ram] = cycles == 3;
                machine->core.set_idle_skip(machine == &waiting);  // also makes run() look for a loop at once
                machine->core.run(cycles);
            }
            ASSERT_EQ(waiting.core.regs, plain.core.regs);
            ASSERT_EQ(waiting.core.time(), plain.core.time());
            ASSERT_TRUE(waiting.memory == plain.memory);
        }
        const Sh4Statistics& statistics = waiting.core.statistics();
        EXPECT_EQ(statistics.cycles_skipped > waiting.core.time() / 10, loop.skipped);
        EXPECT_EQ(statistics.cycles_skipped + statistics.instructions_run,
                  plain.core.statistics().instructions_run);
    }
}

TEST(Sh4Idle, DevicesAreReadEveryTimeUnlessTheBoardKnowsBetter) {
    struct {
        bool quiet, repeatable;
    } constexpr cases[] = {{false, false}, {true, false}, {false, true}, {true, true}};
    for (const auto [quiet, repeatable] : cases) {
        Sh4Machine machine;
        load_program(machine, "mov.l @r10,r1; tst r1,r1; bt loop");
        prepare(machine.core, 0);
        machine.core.mark_quiet(device, 0x1000, quiet);
        machine.core.mark_repeatable(device, 0x1000, repeatable);
        machine.core.run(30000);
        EXPECT_EQ(machine.accesses.size() < 1000, repeatable);
        EXPECT_EQ(machine.core.statistics().cycles_skipped > 25000, repeatable);
    }
}

TEST(Sh4Idle, TimersAreForTheTurnAnalysis) {
    Sh4Machine machine;
    load_program(machine, "mov.l @r9,r1; cmp/hs r12,r1; bt loop");
    prepare(machine.core, 0xFFFFFFFF);
    machine.core.set_timer_idle_skip(false);
    machine.core.run(30000);
    EXPECT_EQ(machine.core.statistics().cycles_skipped, 0u);
    machine.core.set_timer_idle_skip(true);
    machine.core.run(300000);
    EXPECT_GT(machine.core.statistics().cycles_skipped, 0u);
}

TEST(Sh4Idle, HookInALoopIsCalledEveryRoundThatTheBoardDoesNotTake) {
    Sh4Machine machine;
    load_program(machine, "nop; nop; bra loop; nop");
    unsigned calls = 0;
    machine.on_hook = [&] {
        if (++calls == 100) machine.core.skip_cycles(2000);
    };
    machine.core.set_hook(ram + 2);
    EXPECT_EQ(machine.core.run(4000), 4000u);
    EXPECT_EQ(calls, 500u);
    EXPECT_EQ(machine.core.statistics().cycles_skipped, 2000u);
    EXPECT_EQ(machine.core.statistics().instructions_run, 2000u);
}

// Writes programs of random loops. Most loops wait for a flag or a timer, and some never end. R0 to R7 and
// the FPU's registers hold data, and R12 and R13 hold limits.
class WaitingProgram {
public:
    static constexpr uint32_t handler = ram + 0x8600;

    explicit WaitingProgram(uint32_t seed) : random_(seed) {
        constexpr uint64_t control = sh4::reg_memory | sh4::reg_pr | sh4::reg_gbr | sh4::reg_vbr |
                                     sh4::reg_dbr | sh4::reg_spc | sh4::reg_ssr | sh4::reg_bank;
        for (const Sh4Instruction& row : sh4_instructions()) {
            const auto [reads, writes] = row.effects;
            if (row.kind != Sh4Kind::Ordinary || (reads | writes) & control || writes & sh4::reg_fpscr)
                continue;
            computing_.push_back(&row);
            if (row.most_change != 0) steady_.push_back(&row);
        }
        for (uint32_t i = 0; i < loop_count; ++i) write_loop(ram + i * loop_size);
        write_handler();
    }

    uint32_t number(uint32_t below) { return random_() % below; }
    uint32_t any_loop() { return ram + number(loop_count) * loop_size; }

    void load_into(Sh4Machine& machine) {
        std::ranges::copy(memory_, machine.memory.begin());
        Sh4Core& core = machine.core;
        core.mark_quiet(device, 0x1000, true);
        const uint32_t top = std::array{0xFFFFFFFFu, 0x80001000u, 3000u}[number(3)];
        prepare(core, top);
        core.write(0xFFD00004, 2, 0x0F00);  // IPRA: timer 1
        core.write(tcr0, 2, number(3));
        core.write(tcr0 + 12, 2, 0x0020 | number(3));
        core.write(tcor0 + 12, 4, 1000 + number(5000));
        core.write(tstr, 1, 3);
        for (unsigned n = 0; n < 8; ++n) core.regs.r[n] = number(0x2000);
        for (uint32_t& fr : core.regs.fr) fr = 0x40000000 + (number(0x1000) << 12);
        core.regs.r[12] = top - number(0x1800);
        core.regs.r[13] = number(3000);
        core.regs.vbr = handler - 0x600;
    }

private:
    static constexpr uint32_t loop_count = 16, loop_size = 0x100, subroutine = 0xE0;

    void put(uint32_t word) {
        store_le<uint16_t>(&memory_[at_ - ram], static_cast<uint16_t>(word));
        at_ += 2;
    }
    void put_branch(uint32_t word, uint32_t target, uint32_t bits) {
        put(word | ((target - at_ - 4) / 2 & ((1 << bits) - 1)));
    }
    uint32_t any_n() { return number(8) << 8; }
    uint32_t any_m() { return number(8) << 4; }
    uint32_t any_limit_as_m() { return (12 + number(2)) << 4; }

    void compute(const std::vector<const Sh4Instruction*>& rows) {
        const Sh4Instruction& row = *rows[number(static_cast<uint32_t>(rows.size()))];
        const bool with_limit = row.form == Sh4Form::NM && row.value < 0xF000 && number(3) == 0;
        const uint32_t m = with_limit ? any_limit_as_m() : any_m();
        put(row.value | ((any_n() | m | number(16)) & ~row.mask));
    }

    void write_part(uint32_t start) {
        switch (number(14)) {
            case 0:
            case 1: return put(0x6092 | any_n());                                 // MOV.L @R9,Rn
            case 2: return put(0x6080 | any_n() | number(3));                     // MOV @R8,Rn
            case 3: return put(0x1E00 | any_m() | number(4));                     // MOV.L Rm,@(disp,R14)
            case 4: return put(0x50E0 | any_n() | number(4));                     // MOV.L @(disp,R14),Rn
            case 5: return put(0x2E00 | any_m() | number(3));                     // MOV Rm,@R14
            case 6: return put(0x60E0 | any_n() | number(3));                     // MOV @R14,Rn
            case 7: return number(4) ? compute(steady_) : put(0x60A2 | any_n());  // MOV.L @R10,Rn
            case 8: put_branch(0xB000, start + subroutine, 12); return put(nop);
            case 9: return compute(computing_);
            default: return compute(steady_);
        }
    }

    void write_loop(uint32_t start) {
        at_ = start + subroutine;
        put(0x4F22);  // STS.L PR,@-R15
        compute(steady_);
        put(0x4F26);  // LDS.L @R15+,PR
        put(rts);
        compute(steady_);

        at_ = start;
        for (uint32_t i = number(4); i > 0; --i) compute(computing_);
        const uint32_t again = at_;
        for (uint32_t i = 1 + number(number(5) ? 5 : 40); i > 0; --i) write_part(start);
        constexpr uint32_t tests[] = {0x3000, 0x3006, 0x3002, 0x3007, 0x3003, 0x2008};
        if (number(4)) put(tests[number(6)] | any_n() | (number(2) ? any_m() : any_limit_as_m()));
        if (number(8) == 0) put(0x4010 | any_n());  // DT
        const bool has_slot = number(2);
        put_branch((number(2) ? 0x8900 : 0x8B00) | (has_slot ? 0x0400 : 0), again, 8);
        if (has_slot) compute(steady_);
        put_branch(0xA000, ram + (start - ram + loop_size) % (loop_count * loop_size), 12);
        put(nop);
    }

    // Writes the interrupt handler. It clears timer 1's request, and counts its own calls in the word at
    // flags + 16.
    void write_handler() {
        at_ = handler;
        for (const uint16_t word :
             {0xD104, 0x6212, 0x7201, 0x2122, 0xD103, 0xE220, 0x2121, 0x002B, 0x0009, 0})
            put(word);
        for (const uint32_t address : {flags + 16, tcr0 + 12}) {
            put(address);
            put(address >> 16);
        }
    }

    std::mt19937 random_;
    std::vector<const Sh4Instruction*> computing_, steady_;
    std::vector<uint8_t> memory_ = std::vector<uint8_t>(Sh4Machine::ram_size);
    uint32_t at_ = 0;
};

TEST(Sh4Idle, RandomLoopsEndAsWithoutSkipping) {
    struct Way {
        bool translation, idle_skip, timer_idle_skip, device_waits;
        uint64_t skipped = 0;
    };
    std::array ways{Way{false, false, false, false}, Way{false, true, false, false},
                    Way{false, true, true, false},   Way{false, true, true, true},
                    Way{true, false, false, false},  Way{true, true, true, true}};
    for (uint32_t seed = 1; seed <= 5; ++seed) {
        SCOPED_TRACE(seed);
        WaitingProgram program(seed);
        std::array<Sh4Machine, ways.size()> machines;
        for (unsigned i = 0; i < ways.size(); ++i) {
            WaitingProgram(program).load_into(machines[i]);
            machines[i].core.set_translation(ways[i].translation);
            machines[i].core.set_timer_idle_skip(ways[i].timer_idle_skip);
            machines[i].core.mark_repeatable(device, 0x1000, ways[i].device_waits);
        }
        const Sh4Machine& plain = machines[0];
        for (unsigned slice = 0; slice < 500; ++slice) {
            const auto cycles = static_cast<int32_t>(1 + program.number(program.number(3) ? 20000 : 300));
            const auto flag = static_cast<uint8_t>(program.number(2));
            const uint32_t place = (program.number(8) ? flags : variables) - ram + program.number(16);
            const bool looks_at_once = slice == 0 || program.number(4) == 0;
            const uint32_t elsewhere = program.number(3) ? 0 : program.any_loop();
            for (unsigned i = 0; i < ways.size(); ++i) {
                SCOPED_TRACE(testing::Message() << "slice " << slice << ", way " << i);
                Sh4Core& core = machines[i].core;
                if (elsewhere) {
                    core.set_status(sh4::sr_md);
                    core.regs.pc = elsewhere;
                    core.regs.r[15] = stack;
                }
                machines[i].memory[place] = flag;
                machines[i].device_value = flag;
                if (looks_at_once) core.set_idle_skip(ways[i].idle_skip);
                core.run(cycles);
                ASSERT_EQ(core.regs, plain.core.regs);
                ASSERT_EQ(core.time(), plain.core.time());
                ASSERT_TRUE(machines[i].memory == plain.memory);
            }
        }
        for (unsigned i = 0; i < ways.size(); ++i)
            ways[i].skipped += machines[i].core.statistics().cycles_skipped;
    }
    EXPECT_EQ(ways[0].skipped, 0u);
    EXPECT_GT(ways[1].skipped, 1000000u);
    EXPECT_GT(ways[2].skipped, ways[1].skipped);
    EXPECT_GT(ways[3].skipped, ways[2].skipped);
    EXPECT_EQ(ways[4].skipped, 0u);
    EXPECT_GT(ways[5].skipped, ways[1].skipped);
}

}  // namespace
}  // namespace ivra
