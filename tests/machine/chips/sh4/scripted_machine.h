// Runs random programs on two machines, side by side.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <utility>

#include "machine/chips/sh4/random_program.h"

namespace ivra {

// A board that behaves the same each time a program runs. Everything that it does depends only on the
// program's accesses and their times.
class ScriptedMachine : public Sh4Machine {
public:
    explicit ScriptedMachine(Sh4RandomProgram& program) : replaceable_(program.replaceable()) {
        program.load_into(*this);
        core.mark_quiet(device + 0x1000, 0x1000, true);
        core.write(0xFFD00000, 2, 0x0080);  // ICR: each IRL pin is a separate interrupt
        core.write(0xFFD00004, 2, 0xB000);  // IPRA: timer 0
        core.write(0xFFD80008, 4, 300);     // TCOR0
        core.write(0xFFD8000C, 4, 300);     // TCNT0
        core.write(0xFFD80010, 2, 0x0020);  // TCR0: interrupt on underflow
        core.write(0xFFD80004, 1, 1);       // TSTR
        on_read = [this](uint32_t address, uint32_t) {
            return (address + 1) * 0x9E3779B97F4A7C15 ^ core.time() << 20;
        };
        on_write = [this](uint32_t address, uint64_t value) {
            if (address == Sh4RandomProgram::acknowledge) {
                ++interrupts;
                for (unsigned pin = 0; pin < 4; ++pin) core.onchip.set_irl_pin(pin, false);
                core.write(0xFFD80010, 2, 0x0020);
            } else {
                core.onchip.set_irl_pin(value & 3, true);
                // A write to this range must not change code, because mark_quiet() has turned off the core's
                // check for changed code.
                if (address >= device + 0x1000) return;
                store_le<uint16_t>(&memory[replaceable_ - ram], value & 4 ? 0x7101 : 0x0009);
            }
        };
        core.set_hook(Sh4RandomProgram::never_a_slot);
        on_hook = [this] { core.regs.r[2] += 3; };
    }

    unsigned interrupts = 0;

private:
    uint32_t replaceable_;
};

// Runs random programs in two ways, and compares the machines after every slice.
class Sh4Lockstep {
public:
    using Run = std::function<void(Sh4Core& core, int32_t cycles)>;

    Sh4Lockstep(Run run, Run plain_run) : run_(std::move(run)), plain_run_(std::move(plain_run)) {}

    void compare(uint32_t seed, unsigned slices, int32_t longest_slice) {
        SCOPED_TRACE(seed);
        Sh4RandomProgram program(seed);
        auto twin_program = program;
        ScriptedMachine machine(program), plain(twin_program);
        std::string end;
        for (unsigned slice = 0; slice < slices && end.empty(); ++slice) {
            if (slice % 8 == 0) machine.core.regs.pc = plain.core.regs.pc = program.somewhere();
            const uint32_t longest = program.number(4) ? 40 : static_cast<uint32_t>(longest_slice);
            const auto cycles = static_cast<int32_t>(1 + program.number(longest));
            end = fatal_text_of([&] { run_(machine.core, cycles); });
            ASSERT_EQ(end, fatal_text_of([&] { plain_run_(plain.core, cycles); })) << "slice " << slice;
            ASSERT_EQ(machine.accesses, plain.accesses) << "slice " << slice;
            ASSERT_EQ(machine.core.regs, plain.core.regs) << "slice " << slice;
            ASSERT_EQ(machine.core.time(), plain.core.time()) << "slice " << slice;
            ASSERT_TRUE(machine.memory == plain.memory) << "slice " << slice;
            machine.accesses.clear();
            plain.accesses.clear();
            if (machine.core.run_state() == Sh4Core::RunState::Sleeping && program.number(4) == 0) {
                machine.core.set_run_state(Sh4Core::RunState::Running);
                plain.core.set_run_state(Sh4Core::RunState::Running);
            }
        }
        ended += !end.empty();
        interrupts += machine.interrupts;
        translations += machine.core.statistics().regions_translated;
    }

    unsigned ended = 0;
    unsigned interrupts = 0;
    uint64_t translations = 0;

private:
    Run run_, plain_run_;
};

}  // namespace ivra
