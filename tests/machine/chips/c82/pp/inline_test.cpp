/*
 * Compares the inline machine code for PP instructions with the pipeline that interprets them. The
 * fixture wraps one inline form in a callable function, which takes registers and an Outcome and
 * writes both back. The main test gives the same random registers to two boards, runs the pipeline
 * on one and the function on the other, and compares registers, cycles, jump targets and memory. A
 * second test limits the size of common forms.
 */
#include "machine/chips/c82/pp/inline.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/pp/assembler.h"
#include "machine/chips/c82/random_number.h"

namespace ivra {
namespace {

using namespace jit;
using namespace c82_pp;

// The results of an instruction, apart from registers and memory.
struct Outcome {
    // The code counts cycles_left down from 100 for extra cycles only. The instruction's own cycle
    // is not in it, so the time taken is 101 - cycles_left: 1 if nothing is subtracted.
    uint32_t cycles_left = 100, flags = 0, otherwise = 0, target = 0;
};

class PpInlineForms : public testing::Test {
protected:
    using Function = void (*)(C82PpRegisters&, Outcome&);

    // Null if the instruction has no inline form.
    Function write(const C82PpInstruction& i) {
        // The buffer is used again for each form, so a function from an earlier call must not be
        // run after this.
        buffer.reset();
        // The code is made for the processor of `inlined`, so it must be called with that
        // processor's registers.
        C82PpInlineForms e(buffer, inlined.chip, inlined.chip.pp(0));
        const auto of_outcome = [](size_t offset) { return dword[r15 + static_cast<int64_t>(offset)]; };
        Label otherwise, done;
        e.enter();
        e.mov(r15, argument2);
        e.mov(ebp, of_outcome(offsetof(Outcome, cycles_left)));
        e.mov(e.flags, of_outcome(offsetof(Outcome, flags)));
        // The address part comes before `begin`, so `form` doesn't include it. It has already
        // taken effect if the code then goes to `otherwise`.
        e.write_addresses(i);
        const uint8_t* const begin = e.here();
        // A form that write_execute declines may still be a jump. If write_jump_value declines as
        // well, there is no inline form, and `form` keeps its old value.
        jumps = !e.write_execute(i, otherwise);
        if (jumps && !e.write_jump_value(i, otherwise)) return nullptr;
        form = {begin, e.here()};
        // ecx holds the target of a jump. For other instructions the stored value has no meaning,
        // and the test ignores it.
        e.mov(of_outcome(offsetof(Outcome, target)), ecx);
        e.jmp(done);
        // This path leaves `target` at 0, then joins the other one, so cycles and flags are stored
        // in both cases.
        e.bind(otherwise);
        e.mov(of_outcome(offsetof(Outcome, otherwise)), 1);
        e.bind(done);
        e.mov(of_outcome(offsetof(Outcome, cycles_left)), ebp);
        e.mov(of_outcome(offsetof(Outcome, flags)), e.flags);
        e.leave();
        return reinterpret_cast<Function>(const_cast<uint8_t*>(e.finish()));
    }

    CodeBuffer buffer{1 << 16};
    std::span<const uint8_t> form;
    bool jumps = false;
    C82Board plain, inlined;
    std::mt19937_64 random{82};

    static constexpr uint32_t places[] = {0,          0x1000,     0x8000,     0x9000,     0x01000000,
                                          0x01001000, 0x01010000, 0x01810000, 0x40000000, 0x40001000};
    uint32_t number() { return c82_random_number(random); }
    uint32_t address() {
        return places[random() % std::size(places)] + static_cast<uint32_t>(random() % 0x1000);
    }
    void fill(C82PpRegisters& regs) {
        for (uint8_t place = 0; place < general_count; ++place) {
            // Skips places whose writes are redirected to another place.
            if (place_to_write(place) != place) continue;
            regs.r[place] = place < x0 ? address() : number();
            // Three of four index registers get a value below 64, so that many indexed addresses
            // stay near their base.
            if (place >= x0 && place < d0 && random() % 4 != 0) regs.r[place] %= 64;
        }
        regs.r[c82_pp::sp] &= ~3u;
        regs.mf = number(), regs.iprs = number();
        for (auto* const values : {&regs.lc, &regs.lr, &regs.ls, &regs.le})
            for (uint32_t& value : *values) value = number();
        regs.sr = number() & 0xF00001FF;
    }
};

// Runs random instructions in one processor's pipeline and as inline code on another processor. The results
// must be the same.
TEST_F(PpInlineForms, DoWhatTheInstructionsDo) {
    if (!buffer) GTEST_SKIP() << "no executable memory";
    constexpr uint32_t program = C82Board::memory_address + 0x80000;
    const uint64_t nop = C82PpAssembler::assemble("nop");
    plain.chip.set_shortcuts({false, false, false});
    C82::Pp& pp = plain.chip.pp(0);
    unsigned compared = 0;
    for (unsigned n = 0; n < 300'000; ++n) {
        uint64_t word = random();
        // A quarter of the words start with the bits 011, and the others have bit 63 set.
        word = random() % 4 == 0 ? (word >> 3) | uint64_t{3} << 61 : word | uint64_t{1} << 63;
        const C82PpInstruction i = c82_pp_decode(word);
        const Function function = write(i);
        if (!function) continue;
        // The word is followed by three nops, so that nothing else changes the registers while it
        // passes through the pipeline.
        for (const uint32_t offset : {0, 8, 16, 24})
            store_be<uint64_t>(plain.at(program + offset), offset ? nop : word);
        for (unsigned times = 0; times < 2; ++times) {
            pp.start(program);
            // Registers are filled after the first cycle and before the second, in which the
            // pipeline computes addresses. The third cycle executes the word.
            pp.run_until(pp.time() + 1);
            fill(pp.regs);
            C82PpRegisters& regs = inlined.chip.pp(0).regs = pp.regs;
            const C82PpRegisters before = regs;
            Outcome outcome;
            outcome.flags = C82PpInlineForms::kept_flags(regs.sr);
            function(regs, outcome);
            regs.sr = C82PpInlineForms::with_kept_flags(regs.sr, outcome.flags);

            pp.run_until(pp.time() + 1);
            const uint64_t begin = pp.time();
            // If the inline code gave up, it has done no more than the addresses, so the pipeline
            // stops at the same point for the comparison.
            if (!outcome.otherwise) pp.run_until(begin + 1);
            const C82PpRegisters& expected = pp.regs;
            // What is in `nowhere` is not a result, so it is made equal before the registers are
            // compared.
            regs.r[nowhere] = expected.r[nowhere];
            if (jumps) regs.iprs = expected.iprs;
            const auto message = [&] {
                std::string text = c82_pp_disassemble(word) + (outcome.otherwise ? " (otherwise)" : "");
                for (unsigned place = 0; place < regs.r.size(); ++place)
                    text += format_text("\n%2u: %08x %08x %08x", place, before.r[place], expected.r[place],
                                        regs.r[place]);
                return text + format_text("\nsr %08x %08x %08x, cycles %u %u", before.sr, expected.sr,
                                          regs.sr, unsigned(pp.time() - begin), 101 - outcome.cycles_left);
            };
            ASSERT_TRUE(regs.r == expected.r && regs.sr == expected.sr && regs.mf == expected.mf &&
                        regs.iprs == expected.iprs && regs.lc == expected.lc && regs.lr == expected.lr)
                << message();
            if (outcome.otherwise) {
                ASSERT_EQ(outcome.cycles_left, 100u) << message();
                continue;
            }
            ASSERT_EQ(101 - outcome.cycles_left, pp.time() - begin) << message();
            // The target and pc may differ in the lowest three bits, which don't belong to the
            // address of an 8-byte instruction.
            ASSERT_TRUE(!jumps || (outcome.target ^ expected.pc) < 8) << message();
            ASSERT_TRUE(std::ranges::equal(inlined.chip.ram(), plain.chip.ram())) << message();
            ++compared;
        }
    }
    EXPECT_GT(compared, 100'000u);
    // The test wrote its programs to `plain` alone. Copying these 32 bytes leaves only stores by
    // instructions as possible differences.
    std::copy_n(plain.at(program), 32, inlined.at(program));
    EXPECT_EQ(plain.memory, inlined.memory);
}

// The code for the most common operations is short: three instructions for the result, and three for the
// flags.
TEST_F(PpInlineForms, AreShort) {
    if (!buffer) GTEST_SKIP() << "no executable memory";
    for (const char* const text :
         {"add d1, d2, d3", "sub d1, d2, d3", "and d1, d2, d3", "or d1, d2, d3", "xor d1, d2, d3",
          "add d1, d2, 5", "sub d1, d2, 5", "add d1, d2, 0", "shl d1, d2, 5", "shr d1, d2, 5",
          "shl d1, d2, d3", "set d1, 0x12345678"}) {
        ASSERT_TRUE(write(c82_pp_decode(C82PpAssembler::assemble(text)))) << text;
        // The 30 bytes cover the result and the flags, but not the code around them that loads and
        // stores the Outcome.
        EXPECT_LE(form.size(), 30u) << text;
    }
}

}  // namespace
}  // namespace ivra
