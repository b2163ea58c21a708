/*
 * Runs single MP instructions with random operands, first interpreted and then translated, and
 * compares all registers with what a C++ function calculates from the same operands. The
 * instruction under test is followed by a branch back to it, so each round just changes the
 * registers and runs the board a little further. Loads read from an area filled beforehand, which
 * makes their results predictable.
 */
#include "machine/chips/c82/mp/instructions.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cmath>
#include <random>
#include <string>
#include <vector>

#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/random_number.h"

namespace ivra {
namespace {

using Registers = std::array<uint32_t, 32>;

struct Instruction {
    const char* text;
    uint32_t word;                           // written out, since the assembler uses Ivra's own table
    uint32_t (*result)(const Registers& r);  // goes to r1
};

// One instruction for each kind of operation. r2 and r3 contain random numbers, r4 an address, and r5 an
// index. Each word in memory contains its own address.
constexpr Instruction instructions[] = {
    {"bool4 r1, r3, r2", 0x08B28003, [](const Registers& r) { return r[2] & ~r[3]; }},
    {"subu r1, -5, r2", 0x08ADFFFB, [](const Registers& r) { return -5 - r[2]; }},
    {"rot5r r1, r3, 0, r2", 0x08B1A403,
     [](const Registers& r) { return static_cast<uint32_t>(static_cast<int32_t>(r[2]) >> r[3] % 32); }},
    {"ld.w r1, [r4 + r5 *]", 0x09344805, [](const Registers& r) { return (r[4] + 4 * r[5]) & ~3u; }},
    {"fcmp.ss r1, r2, r3", 0x08FEA002,
     [](const Registers& r) -> uint32_t {
         const auto x = std::bit_cast<float>(r[2]), y = std::bit_cast<float>(r[3]);
         // If one of the numbers is a NaN, they have no order, and no other bit is set.
         if (std::isnan(x) || std::isnan(y)) return 1 << 30;
         // Bits 20 to 29. The last four say whether x is between 0 and y, with or without these two.
         const bool has_range = y >= 0, is_in = 0 <= x && x <= y, is_inside = 0 < x && x < y;
         // For x = 1 and y = 2, bits 21, 23, 24, 27 and 28 are set, which gives 0x99A00000
         // together with bit 31. If y is negative, the last four are all 0.
         const bool bits[] = {x == y,
                              x != y,
                              x > y,
                              x <= y,
                              x < y,
                              x >= y,
                              has_range && !is_in,
                              has_range && is_inside,
                              has_range && is_in,
                              has_range && !is_inside};
         uint32_t result = 1u << 31;
         for (size_t i = 0; i < std::size(bits); ++i) result |= uint32_t{bits[i]} << (20 + i);
         return result;
     }},
};

TEST(MpInstructions, AgreeWithPlainCpp) {
    constexpr uint32_t start = C82Board::memory_address, data = start + 0x80000, reach = 0x8000;
    std::mt19937_64 random(82);
    for (const bool translated : {false, true}) {
        C82Board board;
        board.chip.set_shortcuts({false, translated, false});
        board.assemble(start + 4, {"bsr.a r0, 0x40000000"});
        // r4 lies less than `reach` after `data`, and 4 * r5 goes from -0x8000 to 0x7FFC. So the
        // sums stay within the filled words, from data - reach up to data + 2 * reach.
        for (uint32_t address = data - reach; address < data + 2 * reach; address += 4)
            board.put(address, {address});
        C82MpRegisters& regs = board.chip.mp().regs;
        regs.ie = 1;  // switches floating point on
        for (const Instruction& i : instructions) {
            SCOPED_TRACE(std::string(i.text) + (translated ? ", translated" : ", interpreted"));
            EXPECT_EQ(C82MpAssembler::assemble(i.text, start), std::vector{i.word});
            // All instructions use the same address. What was translated for the previous one must
            // not run in place of the new one.
            board.put(start, {i.word});
            board.chip.mp().jump(start);
            for (unsigned n = 0; n < 5000; ++n) {
                regs.r[2] = c82_random_number(random);
                // Two random numbers are rarely equal, so about one round in eight copies r2 to
                // test equality.
                regs.r[3] = random() % 8 ? c82_random_number(random) : regs.r[2];
                regs.r[4] = data + static_cast<uint32_t>(random() % reach);
                regs.r[5] = static_cast<uint32_t>(random() % (reach / 2)) - reach / 4;
                // Copied before the run, so that a change to a register other than r1 is found
                // too.
                Registers expected = regs.r;
                expected[1] = i.result(regs.r);
                board.run(3);
                ASSERT_EQ(regs.r, expected);
            }
        }
    }
}

}  // namespace
}  // namespace ivra
