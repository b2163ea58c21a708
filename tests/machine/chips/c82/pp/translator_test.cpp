// Checks that a parallel processor does the same with and without translation, in cases that random programs
// rarely contain.
#include <gtest/gtest.h>

#include <initializer_list>
#include <random>

#include "machine/chips/c82/lockstep.h"
#include "machine/chips/c82/pp/assembler.h"

namespace ivra {
namespace {

using Step = LockstepCase::Step;

constexpr uint32_t program = 0x40000000, handler = program + 0x1000, idle = program + 0x2000;

class PpTranslation : public testing::Test {
protected:
    LockstepCase both;
    C82Lockstep lockstep{{false, false, true}};

    PpTranslation() {
        both.mp_start = idle;
        both.words.push_back({LockstepCase::Word::Mp, idle, 0x00208000});  // bsr.a r0: a branch to itself
        put(idle + 8, {"jump 0x40002008", "nop", "nop"});
        both.pp_start = {program, idle + 8};
    }
    void put(uint32_t address, std::initializer_list<std::string> lines) {
        for (const std::string& line : lines) {
            both.words.push_back({LockstepCase::Word::Pp, address, C82PpAssembler::assemble(line)});
            address += 8;
        }
    }
};

// Runs random loops, which may overlap, share counters or be set up while other loops run.
TEST_F(PpTranslation, ClosesLoops) {
    constexpr uint32_t length = 20;
    const LockstepCase fresh = both;
    for (uint32_t seed = 0; seed < 100; ++seed) {
        std::mt19937 random(seed);
        const auto any = [&](uint32_t count) { return static_cast<unsigned>(random() % count); };
        both = fresh;
        for (uint32_t i = 0; i < length; ++i) {
            const unsigned n = any(3), place = program + 8 * any(length);
            std::string line = format_text("add d%u, d%u, %u", any(7), any(7), any(32));
            switch (any(24)) {
                case 0: line = format_text("set lctl, 0x%x", any(0x1000)); break;
                case 1: line = format_text("set le%u, 0x%x", n, place); break;
                case 2: line = format_text("set ls%u, 0x%x", n, place); break;
                case 3: line = format_text("set lrs%u, %u", n, any(5)); break;
                case 4: line = format_text("set lrse%u, %u", n, any(5)); break;
                case 5: line = format_text("nop || mv lrs%u, x%u", n, any(8)); break;
                case 6: line = format_text("xor d7, d7, 8 || mv le%u, d7", n); break;
                case 7: line = format_text("jump 0x%x || if nz", place); break;
            }
            put(program + 8 * i, {line});
        }
        put(program + 8 * length, {"jump 0x40000000", "add d1, d1, 1", "sub d2, d2, d1"});
        C82PpRegisters& regs = both.pp[0];
        for (unsigned n = 0; n < 3; ++n) {
            regs.ls[n] = program + 8 * any(length);
            regs.le[n] = regs.ls[n] + 8 * any(6);
            regs.lr[n] = regs.lc[n] = regs.r[c82_pp::x0 + n] = any(5);
        }
        regs.r[c82_pp::d0 + 7] = regs.le[0];
        regs.lctl = any(0x1000);
        both.steps.assign(30, {100, Step::Nothing});
        ASSERT_EQ(lockstep.run(both).text, "") << seed;
    }
}

// Interrupts a program with a loop at many different moments. If an interrupt postpones the last instruction
// of the loop, the loop may already have counted this round. It must not count the round again when the
// instruction runs after the handler.
TEST_F(PpTranslation, ComesBackFromInterrupts) {
    constexpr uint32_t vector = 0x01000180 + 4 * 14, interrupt_pp0 = 0x00004001, interrupts_enabled = 2;
    put(program,
        {"set le0, 0x40000038", "set lrs0, 4", "set d1, 0", "set d2, 1", "add d2, d2, d2",
         "sub d3, d3, d3 || if z:r", "add d1, d1, d2", "add d1, d1, 1", "jump 0x40000060", "add d1, d1, 5",
         "add d1, d1, 7", "add d1, d1, 1000", "add d4, d4, d1", "jump 0x40000000", "nop", "nop"});
    put(handler, {"add d7, d7, 1", "set intflg, 0x4000", "nop || ld.w sr, [a14] + 4",
                  "nop || ld.w ipa, [a14] + 7", "nop || ld.w ipa, [a14] + 7", "nop || ld.w ipa, [a14] + 7"});
    both.words.push_back({LockstepCase::Word::Data, vector, handler});
    both.pp[0].inten = 1 << 14;
    both.pp[0].r[c82_pp::sp] = 0x800;
    both.pp_start[0] |= interrupts_enabled;
    for (uint32_t n = 0; n < 2000; ++n) both.steps.push_back({30 + n % 41, Step::Command, 0, interrupt_pp0});
    EXPECT_EQ(lockstep.run(both).text, "");
}

}  // namespace
}  // namespace ivra
