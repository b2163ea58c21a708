#include <gtest/gtest.h>

#include <random>

#include "base/state.h"
#include "machine/chips/adsp2115/adsp2115_machine.h"

namespace ivra {
namespace {

using namespace adsp2115;

// The idle loop of a sound program: two numbers in memory say whether a buffer has to be filled, and a third
// number says whether there is a command.
struct SoundLoop {
    uint32_t address, fill, command;  // addresses of the loop and of the two routines that it calls
    uint32_t numbers;                 // address of the first number
    uint32_t program[8];
};
constexpr SoundLoop sound_loops[] = {
    {67,
     0x143,
     0x04B,
     0x3804,
     {0x838040, 0x838054, 0x22E00F, 0x1C1435, 0x8380C0, 0x22780F, 0x1C04B1, 0x18043F}},
    {68,
     0x13D,
     0x04C,
     0x3805,
     {0x838050, 0x838064, 0x22E00F, 0x1C13D5, 0x8380D0, 0x22780F, 0x1C04C1, 0x18044F}},
};

// A board that runs a small sound program with the given idle loop.
class SoundMachine : public Adsp2115Machine {
public:
    SoundMachine(const SoundLoop& loop, bool skips) : numbers_(&core.data[loop.numbers - 0x3800]) {
        const uint32_t count = loop.numbers << 4, command = count + (8 << 4);
        put(0x000, {0x18000F | loop.address << 4});  // jump loop
        put(0x004, {
                       0x0C0030,            // ena sec_reg
                       0x820000,            // ax0 = dm(0x2000)
                       0x900000 | command,  // dm(command) = ax0
                       0x0A001F,            // rti
                   });
        put(0x010, {
                       0x0C0030,          // ena sec_reg
                       0x800004 | count,  // ay0 = dm(count)
                       0x22200F,          // ar = ay0 + 1
                       0x90000A | count,  // dm(count) = ar
                       0x0A001F,          // rti
                   });
        std::ranges::copy(loop.program, &core.program[loop.address]);
        const auto clear = [&](uint32_t routine, uint32_t number, uint32_t port) {
            put(static_cast<uint16_t>(routine), {
                                                    0x400000,              // ax0 = 0
                                                    0x900000 | number,     // dm(number) = ax0
                                                    0x900000 | port << 4,  // dm(port) = ax0
                                                    0x0A000F,              // rts
                                                });
        };
        clear(loop.fill, count, 0x2001);
        clear(loop.command, command, 0x2002);
        numbers_[1] = 5;
        core.regs.icntl = 0x07;
        core.regs.status.imask = 0x24;
        if (skips) core.idle_address = static_cast<uint16_t>(loop.address);
    }

    bool idle() override {
        ++visits;
        return numbers_[1] > numbers_[0] && numbers_[8] == 0;
    }
    int visits = 0;

private:
    uint16_t* numbers_;
};

TEST(Adsp2115Run, SkipsAWaitingLoopWithoutATrace) {
    std::mt19937 random(1);
    for (const SoundLoop& loop : sound_loops) {
        SoundMachine skipping(loop, true), plain(loop, false);
        for (int turn = 0; turn < 2000; ++turn) {
            const unsigned count = random() % 500, event = random() % 8;
            for (SoundMachine* machine : {&skipping, &plain}) {
                machine->device = static_cast<uint16_t>(turn % 3);
                if (event == 0) machine->core.pulse_interrupt(Adsp2115Interrupt::Irq2);
                if (event < 4) machine->core.pulse_interrupt(Adsp2115Interrupt::Port1Transmit);
                machine->core.run(count);
            }
            ASSERT_EQ(state_of(skipping.core), state_of(plain.core)) << turn;
            ASSERT_EQ(skipping.accesses, plain.accesses);
        }
        EXPECT_NE(plain.accesses.find("w 2001"), std::string::npos);
        EXPECT_NE(plain.accesses.find("w 2002"), std::string::npos);

        skipping.core.run(1000);
        skipping.visits = 0;
        skipping.core.run(1'000'000);
        EXPECT_GT(skipping.visits, 0);
        EXPECT_LT(skipping.visits, 10);
    }
}

TEST(Adsp2115Run, TakesOneCycleForEveryInstruction) {
    Adsp2115Machine machine;
    machine.core.run(0);
    EXPECT_EQ(machine.core.regs.pc, 0);
    machine.core.run(7);
    EXPECT_EQ(machine.core.cycles(), 7u);
    EXPECT_EQ(machine.core.regs.pc, 7);
}

TEST(Adsp2115Run, EndsWhereTheBoardSays) {
    struct Ending : Adsp2115Machine {
        using Adsp2115Machine::Adsp2115Machine;
        void autobuffer(unsigned, uint16_t) override { core.end_run(); }
    };
    Ending machine{0, 0x3C000B};  // nop, tx1 = 0
    machine.core.run(100);
    EXPECT_EQ(machine.core.cycles(), 2u);
    EXPECT_EQ(machine.core.regs.pc, 2);
    machine.core.run(98);
    EXPECT_EQ(machine.core.cycles(), 100u);
}

TEST(Adsp2115Run, FetchesFromTheBoardOutsideTheChip) {
    Adsp2115Machine machine{0x1BFFFF};  // jump 0x3fff
    machine.core.run(3);
    EXPECT_EQ(machine.accesses, "pr 3fff 0\n");
    EXPECT_EQ(machine.core.regs.pc, 0x3FFF);
}

}  // namespace
}  // namespace ivra
