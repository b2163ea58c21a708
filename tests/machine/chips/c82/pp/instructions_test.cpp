/*
 * Checks PP instructions against short C++ models of what they compute. Each table entry holds a
 * text, its encoded word and a model that works on a copy of the registers. The test puts the word
 * into a small endless loop, fills the registers with random numbers, runs one pass and compares
 * the registers with the copy. All of this happens twice, interpreted and translated.
 */
#include "machine/chips/c82/pp/instructions.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "machine/chips/c82/c82_board.h"
#include "machine/chips/c82/random_number.h"

namespace ivra {
namespace {

constexpr uint32_t flag_n = 1u << 31, flag_c = 1 << 30, flag_v = 1 << 29, flag_z = 1 << 28;  // in sr

// The sums of the numbers in each lane of two words.
struct LaneSums {
    unsigned lanes;
    uint32_t value = 0;
    // The lowest lane has bit 0. In `negatives`, a 1 means that the exact sum of signed numbers is below 0.
    uint32_t carries = 0, zeros = 0, signs = 0, negatives = 0;

    // Adds lane by lane, with no carry into the next lane. With four lanes, 0x80 + 0x80 is 256:
    // the sum is 0, with a carry and a zero, and the sign is clear, yet the exact sum is -256, so
    // `negatives` is set.
    LaneSums(uint32_t x, uint32_t y, unsigned lane_count = 1) : lanes(lane_count) {
        const unsigned width = 32 / lanes;
        // With one lane the limit is 2^32, which is why the sums need 64 bits.
        const int64_t limit = int64_t{1} << width;
        for (unsigned lane = 0; lane < lanes; ++lane) {
            const int64_t a = x >> lane * width & (limit - 1), b = y >> lane * width & (limit - 1);
            const int64_t sum = (a + b) % limit;
            // A number in the upper half of the range stands for itself minus the limit, so 0xFF
            // in an 8-bit lane counts as -1.
            const int64_t exact = a + b - (a >= limit / 2 ? limit : 0) - (b >= limit / 2 ? limit : 0);
            value |= static_cast<uint32_t>(sum << lane * width);
            carries |= uint32_t{a + b >= limit} << lane;
            zeros |= uint32_t{sum == 0} << lane;
            signs |= uint32_t{sum >= limit / 2} << lane;
            negatives |= uint32_t{exact < 0} << lane;
        }
    }
    // With one lane these are the usual flags: 0x7FFFFFFF + 1 sets n, and also v, since the exact
    // sum isn't negative. With several lanes, n means that all sums are zero and v that all lanes
    // carry, while z and c need just one such lane.
    uint32_t status() const {
        const uint32_t all = (1 << lanes) - 1;
        const bool several = lanes > 1;
        return ((several ? zeros == all : signs != 0) ? flag_n : 0) | (carries != 0 ? flag_c : 0) |
               ((several ? carries == all : signs != negatives) ? flag_v : 0) | (zeros != 0 ? flag_z : 0);
    }
};

// The registers that the instructions below use.
struct Registers {
    // The members below refer into this object, so it must outlive them, and even const methods
    // change it.
    C82PpRegisters& regs;
    uint32_t* const d = &regs.r[c82_pp::d0];
    uint32_t &a1 = regs.r[1], &x2 = regs.r[c82_pp::x0 + 2], &sr = regs.sr, &mf = regs.mf;

    unsigned lanes() const { return sr % 8 == 4 ? 4 : sr % 8 == 5 ? 2 : 1; }
    // Puts the sums in d3, and their status in sr. The flags in `kept_flags` stay unchanged.
    void set_d3(const LaneSums& sums, uint32_t kept_flags = 0) const {
        // The lower 28 bits of sr always stay. With flag_c | flag_z the mask is 0x5FFFFFFF, and
        // only n and v are replaced.
        const uint32_t kept = 0x0FFFFFFF | kept_flags;
        d[3] = sums.value;
        sr = (sr & kept) | (sums.status() & ~kept);
    }
};

struct Instruction {
    const char* text;
    uint64_t word;  // written out, since the assembler uses Ivra's own tables
    void (*run)(const Registers& r);
};

// One instruction for each kind of operation.
constexpr Instruction instructions[] = {
    {"sum6.10 d3, d1, 0", 0xEA23200000104100, [](const Registers& r) { r.set_d3(LaneSums(r.d[1], r.d[3])); }},
    {"add d3, d1, d2 || if always/cz", 0xFA8331000A104100,
     [](const Registers& r) { r.set_d3(LaneSums(r.d[1], r.d[2]), flag_c | flag_z); }},
    {"or sr, d1, d2 || if always/cz", 0xF7D131000A144100,
     [](const Registers& r) {
         // c and z stay as they were. The other flags and the lowest nine bits come from the
         // result, and the bits between them become 0.
         r.sr = (r.sr & (flag_c | flag_z)) | ((r.d[1] | r.d[2]) & (flag_n | flag_v | 0x1FF));
     }},
    {"sum6.10.10 d3, d1, 0", 0xEE63200000104100,
     [](const Registers& r) {
         const LaneSums sums(r.d[1], r.d[3], r.lanes());
         // The older bits of mf move up to make room. With four lanes, 0x12345678 and carries of
         // 0101 give 0x23456785.
         r.mf = r.mf << sums.lanes | sums.carries;
         r.set_d3(sums);
     }},
    {"sum6.10.9 d3, d1, 0", 0xEE33200000104100,
     [](const Registers& r) {
         const LaneSums sums(r.d[1], r.d[3], r.lanes());
         const uint32_t flags[] = {sums.zeros, sums.signs, sums.negatives, sums.negatives};
         // Bits 7 and 8 of sr choose the flag. It replaces the lowest bits of mf, one for each
         // lane, and the rest of mf stays in place.
         r.mf = r.mf >> sums.lanes << sums.lanes | flags[r.sr >> 7 & 3];
         r.set_d3(sums);
     }},
    {"mul2 d3, d1, d2, d3, d4, d5", 0x645B8A8000104100,
     [](const Registers& r) {
         const int32_t factor = static_cast<int16_t>(r.d[1]), other = static_cast<int16_t>(r.d[2]);
         // The product may be negative or outgrow a signed number when shifted, so it becomes
         // unsigned first.
         const uint32_t product = static_cast<uint32_t>(factor * other) << (r.d[0] >> 8 & 3);
         const bool rounds = r.d[0] & 0x40;
         // Rounding keeps the upper half of the product and puts the upper half of d1 below it:
         // 0x00018000 becomes 0x00020000 before d1 is added.
         r.d[3] = rounds ? ((product + 0x8000) & 0xFFFF0000) | r.d[1] >> 16 : product;
     }},
    {"nop || lea.w d3, [a1 + x2 *]", 0x88000043D3100002,
     [](const Registers& r) { r.d[3] = r.a1 + 4 * r.x2; }},
    {"nop || lea.w d3, [a1 - x2]!", 0x8800006BC3100002, [](const Registers& r) { r.d[3] = r.a1 -= r.x2; }},
};

TEST(PpInstructions, AgreeWithPlainCpp) {
    constexpr uint32_t start = C82Board::memory_address;
    std::mt19937_64 random(82);
    for (const bool translated : {false, true}) {
        C82Board board;
        board.chip.set_shortcuts({false, false, translated});
        // The two nops still run after the jump, so a pass takes four cycles, and each
        // board.run(4) executes the tested instruction once.
        c82_programs::assemble_pp(board.chip, start + 8, {"jump 0x40000000", "nop", "nop"});
        C82::Pp& pp = board.chip.pp(0);
        C82PpRegisters& regs = pp.regs;
        const Registers r{regs};
        for (const Instruction& i : instructions) {
            SCOPED_TRACE(std::string(i.text) + (translated ? ", translated" : ", interpreted"));
            // Ties the text to the written word, so a wrong entry in the table can't go unnoticed.
            EXPECT_EQ(C82PpAssembler::assemble(i.text), i.word);
            store_be<uint64_t>(board.at(start), i.word);
            pp.start(start);
            for (unsigned round = 0; round < 5000; ++round) {
                for (unsigned n = 0; n < 8; ++n) r.d[n] = c82_random_number(random);
                r.d[0] &= 0x340;  // how to shift and round products
                r.a1 = c82_random_number(random);
                r.x2 = c82_random_number(random);
                r.mf = c82_random_number(random);
                // The lowest three bits choose between one, two and four lanes.
                r.sr = static_cast<uint32_t>((random() & 0xF00001F8) | (4 + random() % 3));
                // The copy must be taken before the board runs, since the model starts from the
                // same registers as the instruction.
                C82PpRegisters expected = regs;
                i.run({expected});
                board.run(4);
                expected.r[c82_pp::nowhere] = regs.r[c82_pp::nowhere];
                ASSERT_EQ(regs.r, expected.r);
                ASSERT_EQ(regs.sr, expected.sr);
                ASSERT_EQ(regs.mf, expected.mf);
            }
        }
    }
}

}  // namespace
}  // namespace ivra
