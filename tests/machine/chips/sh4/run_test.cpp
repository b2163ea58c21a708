// Slices, interrupts, sleep and the hook; and the run loop against its plain twin.
#include <gtest/gtest.h>

#include "machine/chips/sh4/random_program.h"

namespace ivra {
namespace {

constexpr uint32_t ram = Sh4Machine::ram;
constexpr uint16_t nop = 0x0009, add_1_to_r1 = 0x7101, bra_to_itself = 0xAFFE;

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

private:
    uint32_t replaceable_;
};

TEST(Sh4Run, AgreesWithSingleStepsOnRandomPrograms) {
    unsigned ended = 0;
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
    }
    EXPECT_LT(ended, 3u);
}

}  // namespace
}  // namespace ivra
