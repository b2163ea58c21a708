/*
 * Runs looping programs and checks translated code in two ways. The first test gives two boards,
 * which differ in one shortcut, the same random operands, and expects equal registers after each
 * round and equal memory at the end. The second test calls the translators of the MP and a PP
 * directly, writes over part of both programs, and measures before and after how much of the time
 * was spent in translated code.
 */
#include "machine/chips/c82/mp/translator.h"

#include <gtest/gtest.h>

#include <bit>
#include <random>

#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/pp/assembler.h"
#include "machine/chips/c82/pp/translator.h"

namespace ivra {
namespace {

// Many of the results are rounded, cancelled out, huge or tiny. Translated code must still get them right.
TEST(MasterProcessorsHostCode, CalculatesAsItsTable) {
    constexpr uint32_t start = C82Board::memory_address;
    std::mt19937 random(82);
    // Half of the numbers take their exponent from the table, the others one from 120 to 135, so
    // that operands are often close enough to round or cancel. If bit 5 is clear, the fraction is
    // 0, and exponents 0 and 255 then give zero and infinity. With a fraction other than 0, they
    // give subnormal numbers and NaNs.
    const auto single = [&]() -> uint32_t {
        const uint32_t any = random(), fraction = any & (any % 3 == 0 ? 0x7FFFFF : 0x700007);
        constexpr uint32_t exponents[] = {0, 0, 1, 2, 60, 64, 126, 127, 128, 150, 190, 253, 254, 255};
        const uint32_t exponent = any & 64 ? exponents[random() % std::size(exponents)] : 120 + random() % 16;
        return (any & 0x80000000) | exponent << 23 | (any & 32 ? fraction : 0);
    };
    for (const char* const instruction : {
             "fadd.sss r4, r2, r3",
             "fsub.sss r4, r2, r3",
             "fmpy.sss r4, r2, r3",
             "fdiv.sss r4, r2, r3",
             "fmpy.sss r4, r2, r0",
             "fcvt.si0 r4, r2",
             "fcvt.si1 r4, r2",
             "fcvt.is0 r4, r2",
             "vsub.ss r2, r3",
             "vmpy.ss r2, r3 || ld0 r3",
             "vcvt.sd r2, a1",
             "vcvt.sd r2, r4 || ld1d r6",
             "vmac.a r2, r3, a2 || st r3",
             "vmac.az r2, r3, a2 || std r4",
             "vmsu.a r2, r3, a3 || ld0 r8",
             "vmsu.dz r4, r2, r3, a0",
             "vmac.d r4, r2, r3, a1",
             "vmac.s r4, r2, r3, a1",
         }) {
        C82Board plain, fast;
        // The boards differ only in the second shortcut, so any difference in their results comes
        // from it.
        plain.chip.set_shortcuts({false, false, false});
        fast.chip.set_shortcuts({false, true, false});
        for (C82Board* const board : {&plain, &fast}) {
            // The branch leads back to the instruction, so each call of run() below continues the
            // loop. Its address is written out and has to agree with `start`.
            board->start(start, {instruction, "bsr.a r0, 0x40000000"});
            board->chip.mp().regs.ie = 1;
        }
        for (unsigned n = 0; n < 20'000; ++n) {
            // In one of eight cases, y is x or -x, so that sums and differences cancel out:
            // 0x3F800000 is paired with itself or with 0xBF800000.
            const uint32_t x = single(), y = random() % 8 ? single() : x ^ random() % 2 << 31;
            // In a quarter of the cases, the accumulator contains the product or its negative, so that the
            // sum can be 0. In all other cases, the accumulator's upper 32 bits are random.
            const double product = double{std::bit_cast<float>(x)} * std::bit_cast<float>(y);
            // Only the upper half is changed. The lower 32 bits remain those of the product.
            const uint64_t sum = random() % 4 ? std::bit_cast<uint64_t>(product) ^ uint64_t { random() } << 32
                                              : std::bit_cast<uint64_t>(random() % 2 ? -product : product);
            for (C82Board* const board : {&plain, &fast}) {
                C82MpRegisters& regs = board->chip.mp().regs;
                regs.r[2] = x, regs.r[3] = y;
                regs.accumulator.fill(sum);
                // There are 64 places, 8 bytes apart and well behind the program, so stores don't
                // change the instructions. Round 65 uses start + 0x1008.
                regs.in0p = regs.in1p = regs.outp = start + 0x1000 + n % 64 * 8;
                board->run(3);
            }
            ASSERT_EQ(fast.chip.mp().regs, plain.chip.mp().regs)
                << instruction << std::hex << ' ' << x << ' ' << y << ' ' << sum;
        }
        // The registers are compared after each round, but memory only here, so this sees the
        // final contents of the 64 places that the rounds share.
        EXPECT_EQ(fast.memory, plain.memory) << instruction;
    }
}

// A game loads new programs over old ones.
TEST(HostCode, IsMadeAnewForAChangedProgram) {
    constexpr uint32_t start = C82Board::memory_address, pp_start = start + 0x1000;
    C82Board board;
    board.chip.set_shortcuts({false, false, false});
    board.start(start, {"addu r1, 1, r1", "addu r2, 2, r2", "bsr.a r0, 0x40000000"});
    c82_programs::assemble_pp(board.chip, pp_start,
                              {"add d1, d1, 1", "add d2, d2, 2", "jump 0x40001000", "nop", "nop"});
    C82::Mp& mp = board.chip.mp();
    C82::Pp& pp = board.chip.pp(0);
    pp.start(pp_start);
    C82MpTranslator mp_translator(board.chip);
    C82PpTranslator pp_translator(pp);
    if (!mp_translator || !pp_translator) GTEST_SKIP() << "there is no executable memory";

    // How many of 10,000 cycles ran in translated code.
    const auto translated = [](auto& processor, auto run_translated) {
        uint64_t cycles = 0;
        // Only the time that passes within run_translated() counts. If it returns false, the
        // processor itself runs for one more cycle, uncounted, so that the loop moves on even
        // where there is no translated code to run.
        for (const uint64_t end = processor.time() + 10'000; processor.time() < end;) {
            const uint64_t began = processor.time();
            const bool ran = run_translated(end);
            cycles += processor.time() - began;
            if (!ran) processor.run_until(processor.time() + 1);
        }
        return cycles;
    };
    const auto of_mp = [&] {
        return translated(mp, [&](uint64_t end) { return mp_translator.run_until(end); });
    };
    const auto of_pp = [&] {
        return translated(pp, [&](uint64_t end) {
            const bool ran = pp_translator.run(end);
            // This comes before translated() reads the PP's time or lets the PP run by itself.
            pp_translator.catch_up();
            return ran;
        });
    };
    // The limit leaves about 1000 cycles for code that runs untranslated, such as before a
    // translation exists.
    EXPECT_GT(of_mp(), 9000u);
    EXPECT_GT(of_pp(), 9000u);
    // Only the first instruction of each program is replaced. The branches behind them stay, so
    // both programs still loop, and translated code must cover as much of the time as before.
    board.assemble(start, {"addu r3, 3, r3"});
    c82_programs::assemble_pp(board.chip, pp_start, {"add d3, d3, 3"});
    EXPECT_GT(of_mp(), 9000u);
    EXPECT_GT(of_pp(), 9000u);
}

}  // namespace
}  // namespace ivra
