/*
 * Runs single instruction words, and one short program, on a simulated machine and compares
 * registers, status and memory with results worked out in the test. Most tests set registers, call
 * run_one() and read the registers back. Arithmetic is checked with random operands against wider
 * integers, and addressing, parallel instructions and memory against tables of cases. A machine
 * keeps its registers and memory between calls of run_one(), so a test that reuses one must set
 * again whatever the previous instruction changed.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>

#include "machine/chips/tms32031/floats.h"
#include "machine/chips/tms32031/tms32031_machine.h"

namespace ivra {
namespace {

using namespace tms32031;

// The seven arithmetic flags fill the lowest bits without gaps, so counting from 0 to this value
// visits every combination.
constexpr uint32_t all_flags = 0x7F;

// Runs one instruction that takes one cycle.
void run_one(Tms32031Machine& machine, uint32_t word) {
    // Sets the program counter back each time, so that each call overwrites and runs the same
    // address. A failed ASSERT returns only from this function, and the calling test goes on.
    machine.core.regs.pc = Tms32031Machine::program_address;
    machine.put(Tms32031Machine::program_address, {word});
    ASSERT_EQ(machine.run(1), 1u);
}

// Takes a third of the words from the edges of the integer and float ranges, because purely random
// words would hardly ever overflow by one or give zero.
uint32_t some_word(std::mt19937& random) {
    constexpr uint32_t edges[] = {0,          1,          0x7FFFFFFF, 0x80000000,
                                  0x80000001, 0xFFFFFFFF, 0x007FFFFF, 0xFF800000};
    return random() % 3 ? random() : edges[random() % std::size(edges)];
}

// --- Integers

// Calculates with 64 bits to find out which flags to expect. V must be set if the signed result does not fit
// into 32 bits, and C if the unsigned result does not fit.
TEST(Tms32031Instructions, SumsAndDifferences) {
    // In `exact`, `a` is R0, the destination, and `b` is R1, the source. The same function is
    // called with sign-extended and with zero-extended operands, so it must not depend on their
    // sign.
    struct Case {
        uint32_t word;
        int64_t (*exact)(int64_t a, int64_t b, int64_t carry);
    };
    constexpr Case cases[] = {
        {0x02000001, [](int64_t a, int64_t b, int64_t) { return a + b; }},        // addi r1,r0
        {0x01000001, [](int64_t a, int64_t b, int64_t c) { return a + b + c; }},  // addc r1,r0
        {0x18000001, [](int64_t a, int64_t b, int64_t) { return a - b; }},        // subi r1,r0
        {0x16800001, [](int64_t a, int64_t b, int64_t c) { return a - b - c; }},  // subb r1,r0
        {0x19800001, [](int64_t a, int64_t b, int64_t) { return b - a; }},        // subri r1,r0
        {0x18800001, [](int64_t a, int64_t b, int64_t c) { return b - a - c; }},  // subrb r1,r0
        {0x0C000001, [](int64_t, int64_t b, int64_t) { return -b; }},             // negi r1,r0
        {0x0B000001, [](int64_t, int64_t b, int64_t c) { return -b - c; }},       // negb r1,r0
    };
    Tms32031Machine machine;
    std::mt19937 random(1);
    for (const Case& c : cases) {
        for (int round = 0; round < 5000; ++round) {
            const uint32_t a = some_word(random), b = some_word(random);
            // Random old flags show whether an instruction clears what it should clear and keeps
            // what it should keep.
            const uint32_t status = random() & (all_flags | status_saturate);
            machine.r(0) = a;
            machine.r(1) = b;
            machine.r(reg_st) = status;
            run_one(machine, c.word);

            // The masked flag is used directly as the number 0 or 1, which works because C is the
            // lowest bit of the status.
            const int64_t exact = c.exact(static_cast<int32_t>(a), static_cast<int32_t>(b), status & flag_c);
            // A borrow makes this negative, and a negative number doesn't fit into 32 unsigned
            // bits either. 0 - 1 gives -1, which differs from 0xFFFFFFFF, so C is expected.
            const int64_t unsigned_exact = c.exact(a, b, status & flag_c);
            const auto low = static_cast<uint32_t>(exact);
            // 0x7FFFFFFF + 1 gives 2^31, but its low word reads as -2^31, so the two differ.
            const bool overflow = exact != static_cast<int32_t>(low);
            uint32_t value = low;
            // Saturation replaces only the value. Z and N below still come from the low word, so
            // 0x7FFFFFFF + 1 leaves 0x7FFFFFFF in R0 with N set.
            if (overflow && status & status_saturate) value = exact < 0 ? 0x80000000 : 0x7FFFFFFF;
            // LV and LUF are latched: these instructions may set LV but clear neither. V, C, Z, N
            // and UF start at zero here and are worked out anew.
            uint32_t flags = status & (flag_lv | flag_luf | status_saturate);
            if (overflow) flags |= flag_v | flag_lv;
            if (unsigned_exact != static_cast<uint32_t>(unsigned_exact)) flags |= flag_c;
            if (low == 0) flags |= flag_z;
            if (low >> 31) flags |= flag_n;
            ASSERT_EQ(machine.r(0), value) << std::hex << c.word << " " << a << " " << b;
            ASSERT_EQ(machine.r(reg_st), flags) << std::hex << c.word << " " << a << " " << b;
        }
    }
}

TEST(Tms32031Instructions, ProductsOf24Bits) {
    Tms32031Machine machine;
    std::mt19937 random(2);
    for (int round = 0; round < 20'000; ++round) {
        // Shifting by up to 19 bits makes some factors small. Otherwise nearly every product would
        // overflow.
        const uint32_t a = some_word(random) >> random() % 20, b = some_word(random) >> random() % 20;
        const uint32_t status = random() & (flag_c | status_saturate);
        machine.r(0) = a;
        machine.r(1) = b;
        machine.r(reg_st) = status;
        run_one(machine, 0x0A800001);  // mpyi r1,r0
        // Only the low 24 bits of each factor count, as a signed number. Shifting left by 8 and
        // dividing by 256 extends the sign: 0x00FFFFFF becomes 0xFFFFFF00, which is -256, and then
        // -1.
        const int64_t exact =
            int64_t{static_cast<int32_t>(a << 8) / 256} * (static_cast<int32_t>(b << 8) / 256);
        const auto low = static_cast<uint32_t>(exact);
        const bool overflow = exact != static_cast<int32_t>(low);
        const uint32_t limit = exact < 0 ? 0x80000000 : 0x7FFFFFFF;
        ASSERT_EQ(machine.r(0), overflow && status & status_saturate ? limit : low);
        // The old status is kept whole here, so C must survive a multiplication.
        ASSERT_EQ(machine.r(reg_st), status | (overflow ? flag_v | flag_lv : 0) | (low == 0 ? flag_z : 0) |
                                         (low >> 31 ? flag_n : 0));
    }
}

TEST(Tms32031Instructions, ShiftsLikeAWiderNumber) {
    Tms32031Machine machine;
    std::mt19937 random(3);
    for (int round = 0; round < 20'000; ++round) {
        const uint32_t a = some_word(random), count_word = random();
        // Only the low seven bits of the count matter, as a signed number from -64 to 63. For
        // 0x7F, the shift gives 0xFE, which is -2, and halving it gives -1.
        const int count = static_cast<int8_t>(count_word << 1) / 2;
        for (const bool arithmetic : {true, false}) {
            machine.r(0) = a;
            machine.r(1) = count_word;
            // Starting with every flag set shows that a shift clears V and UF. V is expected clear
            // even when ASH moves significant bits out on the left.
            machine.r(reg_st) = all_flags;
            run_one(machine, arithmetic ? 0x03800001 : 0x09800001);  // ash r1,r0; lsh r1,r0
            // The number is in the upper half, so the lower half catches the bits that are shifted out.
            const __int128 number = arithmetic ? __int128{static_cast<int32_t>(a)} : __int128{a};
            const __int128 wide = count < 0 ? number << 64 >> -count : number << count << 64;
            const auto value = static_cast<uint32_t>(wide >> 64);
            // Carry is the last bit shifted out. To the right that is bit 63, just below the
            // result, and to the left bit 96, just above it. Shifting 1 right by one puts it in
            // bit 63, and shifting 0x80000000 left by one puts it in bit 96. A count of zero
            // clears the carry.
            const bool carry = count != 0 && (wide >> (count < 0 ? 63 : 96) & 1);
            ASSERT_EQ(machine.r(0), value) << std::hex << a << std::dec << " by " << count;
            ASSERT_EQ(machine.r(reg_st), flag_lv | flag_luf | (carry ? flag_c : 0) |
                                             (value == 0 ? flag_z : 0) | (value >> 31 ? flag_n : 0))
                << std::hex << a << std::dec << " by " << count;
        }
    }
}

TEST(Tms32031Instructions, OneRegister) {
    struct Case {
        // `before` goes into R0 and R1, and `after` is expected in the register that the
        // instruction word names as its destination.
        uint32_t word, before, status, after, status_after;
    };
    constexpr uint32_t latched = flag_lv | flag_luf;
    for (const Case& c : {
             // The absolute value of 0x80000000 doesn't fit. Without saturation the word stays as
             // it is, and N is expected clear although its top bit is set.
             Case{0x00800001, 0x80000000, 0, 0x80000000, flag_v | flag_lv},  // absi r1,r0
             {0x00800001, 0x80000000, status_saturate, 0x7FFFFFFF, status_saturate | flag_v | flag_lv},
             {0x00800001, 0xFFFFFFFE, all_flags, 2, latched | flag_c},
             {0x00800001, 0, all_flags, 0, latched | flag_c | flag_z},
             {0x0D800001, 0xFFFFFFFF, all_flags, 0, latched | flag_c | flag_z},           // not r1,r0
             {0x08000001, 0x80000000, all_flags, 0x80000000, latched | flag_c | flag_n},  // ldi r1,r0
             {0x11E10001, 0x80000000, 0, 1, flag_c},                                      // rol r1
             {0x12610001, 0x80000000, flag_v, 0, flag_c | flag_z},                        // rolc r1
             {0x12610001, 0x40000000, flag_c, 0x80000001, flag_n},
             {0x12E1FFFF, 1, 0, 0x80000000, flag_c | flag_n},  // ror r1
             {0x1361FFFF, 1, 0, 0, flag_c | flag_z},           // rorc r1
             {0x1361FFFF, 2, flag_c, 0x80000001, flag_n},
             {0x0261FFFF, 1, 0, 0, flag_c | flag_z},           // addi -1,r1
             {0x02E1FFF0, 0xFFFFFFFF, 0, 0xFFF0, 0},           // and 0xfff0,r1
             {0x1A61FFF0, 0x8000000F, 0, 0x8000000F, flag_z},  // tstb 0xfff0,r1
             {0x04E1FFFF, 0, flag_lv, 0, flag_c | flag_lv},    // cmpi -1,r1
         }) {
        Tms32031Machine machine;
        // Some of the words read R1 and write R0, others work on R1 alone. Filling both registers
        // serves both kinds.
        machine.r(0) = machine.r(1) = c.before;
        machine.r(reg_st) = c.status;
        run_one(machine, c.word);
        // Bits 16 to 20 name the destination. TSTB and CMPI write nothing, so for them this checks
        // that the register keeps its value.
        const unsigned destination = c.word >> 16 & 31;
        EXPECT_EQ(machine.r(destination), c.after) << std::hex << c.word;
        EXPECT_EQ(machine.r(reg_st), c.status_after) << std::hex << c.word;
    }
}

TEST(Tms32031Instructions, OnlyR0ToR7ComeWithFlags) {
    Tms32031Machine machine;
    machine.r(reg_st) = all_flags;
    machine.r(reg_ar0) = 0xFFFFFFFF;
    // The sum wraps to 0 with a carry. If flags were updated for AR0, then V, N and UF would be
    // cleared and the check of the status below would fail.
    run_one(machine, 0x02680001);  // addi 1,ar0
    EXPECT_EQ(machine.r(reg_ar0), 0u);
    machine.core.regs.set_real(0, TmsFloat::from_word(ieee_to_tms(-2.5f)));
    run_one(machine, 0x050B0000);  // fix r0,ar3
    EXPECT_EQ(machine.r(reg_ar0 + 3), 0xFFFFFFFDu);
    EXPECT_EQ(machine.r(reg_st), all_flags);
    // TSTB has no result to store, so it sets the flags even when its operand is an auxiliary
    // register.
    run_one(machine, 0x1A68FFF0);  // tstb 0xfff0,ar0
    EXPECT_EQ(machine.r(reg_st), flag_c | flag_lv | flag_luf | flag_z);
    machine.r(5) = 0x10;
    // Here the status register is the destination, so the loaded value replaces all the flags.
    run_one(machine, 0x08150005);  // ldi r5,st
    EXPECT_EQ(machine.r(reg_st), 0x10u);
}

// SUBC computes a quotient of 16 bits in 16 steps.
TEST(Tms32031Instructions, SubcDivides) {
    std::mt19937 random(4);
    for (int round = 0; round < 1000; ++round) {
        // The divisor is first moved up by 15 bits. RPTS 15 then runs SUBC 16 times, once for each
        // bit of the quotient.
        Tms32031Machine machine{0x09E1000F,   // lsh 15,r1
                                0x13FB000F,   // rpts 15
                                0x17000001};  // subc r1,r0
        // Both numbers fit into 16 bits, and the added 1 keeps the divisor from being zero.
        const uint32_t dividend = random() % 0x10000, divisor = random() % 0xFFFF + 1;
        machine.r(0) = dividend;
        machine.r(1) = divisor;
        // One cycle for LSH, four for RPTS and 16 for the repeated SUBC.
        machine.run(1 + 4 + 16);
        // The remainder ends up in the upper half and the quotient in the lower half, so 7 / 2
        // leaves 0x00010003.
        ASSERT_EQ(machine.r(0), dividend % divisor << 16 | dividend / divisor);
    }
}

// --- Conditions

TEST(Tms32031Instructions, ConditionsAfterAComparison) {
    Tms32031Machine machine;
    std::mt19937 random(5);
    for (int round = 0; round < 2000; ++round) {
        // Every eighth round compares equal numbers, which random words would hardly ever give.
        const uint32_t a = some_word(random), b = round % 8 ? some_word(random) : a;
        // The signed conditions follow the wrapped difference, not the true order. For 0x80000000
        // and 1 it is 0x7FFFFFFF, so "greater" holds although -2^31 is less than 1.
        const auto difference = static_cast<int32_t>(a - b);
        // The index is the number of the condition. Conditions 1 to 4 compare `a` and `b` as
        // unsigned numbers, and 7 to 10 use the sign of the difference.
        const bool holds[] = {true,           a<b, a <= b, a> b,
                              a >= b,         a == b,
                              a != b,         difference<0, difference <= 0, difference> 0,
                              difference >= 0};
        machine.r(0) = a;
        machine.r(1) = b;
        run_one(machine, 0x04800001);  // cmpi r1,r0
        // One comparison serves all the conditions, so this also fails if a conditional load
        // changes the flags.
        for (uint32_t condition = 0; condition < std::size(holds); ++condition) {
            machine.r(2) = 0;
            // The condition sits in the instruction from bit 23 upwards. R2 was cleared before, so
            // it ends up as 1 if the condition holds and 0 if not.
            run_one(machine, 0x50620001 | condition << 23);  // ldiu 1,r2 and so on
            ASSERT_EQ(machine.r(2), holds[condition]) << std::hex << condition << " " << a << " " << b;
        }
    }
}

TEST(Tms32031Instructions, ConditionsOfSingleFlags) {
    // The flags that conditions 11 to 20 test. With `true`, a condition holds if any of its flags is set.
    // With `false`, it holds if none of them is set.
    constexpr std::pair<uint32_t, bool> asked[] = {
        {0, true},        {flag_v, false}, {flag_v, true},    {flag_uf, false}, {flag_uf, true},
        {flag_lv, false}, {flag_lv, true}, {flag_luf, false}, {flag_luf, true}, {flag_z | flag_uf, true}};
    Tms32031Machine machine;
    for (uint32_t condition = 11; condition < 32; ++condition) {
        for (uint32_t status = 0; status <= all_flags; ++status) {
            machine.r(reg_st) = status;
            machine.r(2) = 0;
            run_one(machine, 0x50620001 | condition << 23);
            // No flag is asked for above condition 20. Testing no flags gives false, which never
            // equals `true`, so R2 must stay 0. The first entry of the table works the same way
            // for condition 11.
            const auto [flags, set] = condition <= 20 ? asked[condition - 11] : std::pair(0u, true);
            ASSERT_EQ(machine.r(2), ((status & flags) != 0) == set) << condition << " " << status;
        }
    }
}

// --- Operands

TEST(Tms32031Instructions, Addresses) {
    struct Case {
        // `address` is the value expected in R0. As each word of RAM holds its own address, it is
        // also the place that was read.
        uint32_t word, ar, address, ar_after;
    };
    constexpr uint32_t ram = Tms32031Machine::ram;
    Tms32031Machine machine;
    for (uint32_t address = ram; address < ram + 0x100; ++address) machine.core.write(address, address);
    machine.r(reg_ir0) = 8;
    machine.r(reg_ir1) = 2;
    // With a block size of 5, a circular buffer starts at a multiple of 8, here ram + 0x10 to ram
    // + 0x14. Stepping from 0x13 by 3 gives 0x16, which wraps to 0x11. Stepping back by 4 gives
    // 0x0F, which wraps to 0x14.
    machine.r(reg_bk) = 5;
    // Only the low eight bits select the page, so 0x80 and the offset 0x9805 give the address
    // 0x809805.
    machine.r(reg_dp) = 0xFFFFFF80;
    // The mode with `b` adds with the carry running towards lower bits. Adding 8 to 0x1D clears
    // bit 3, then bit 2, and sets bit 1, which gives 0x13. In the case with 0xFF000000, only 24
    // bits address memory, but AR0 counts with all 32.
    for (const Case& c : {
             Case{0x08400005, ram, ram + 5, ram},               // ldi *+ar0(5),r0
             {0x08400805, ram + 9, ram + 4, ram + 9},           // ldi *-ar0(5),r0
             {0x08401005, ram, ram + 5, ram + 5},               // ldi *++ar0(5),r0
             {0x08401805, ram + 9, ram + 4, ram + 4},           // ldi *--ar0(5),r0
             {0x08402005, ram, ram, ram + 5},                   // ldi *ar0++(5),r0
             {0x08402805, ram + 9, ram + 9, ram + 4},           // ldi *ar0--(5),r0
             {0x08403001, ram + 0x13, ram + 0x13, ram + 0x14},  // ldi *ar0++(1)%,r0
             {0x08403003, ram + 0x13, ram + 0x13, ram + 0x11},  // ldi *ar0++(3)%,r0
             {0x08403803, ram + 0x13, ram + 0x13, ram + 0x10},  // ldi *ar0--(3)%,r0
             {0x08403804, ram + 0x13, ram + 0x13, ram + 0x14},  // ldi *ar0--(4)%,r0
             {0x08404000, ram, ram + 8, ram},                   // ldi *+ar0(ir0),r0
             {0x08409800, ram + 9, ram + 7, ram + 7},           // ldi *--ar0(ir1),r0
             {0x0840B000, ram + 0x13, ram + 0x13, ram + 0x10},  // ldi *ar0++(ir1)%,r0
             {0x0840C000, ram + 3, ram + 3, ram + 3},           // ldi *ar0,r0
             {0x0840C800, ram + 0x13, ram + 0x13, ram + 0x1B},  // ldi *ar0++(ir0)b,r0
             {0x0840C800, ram + 0x1D, ram + 0x1D, ram + 0x13},
             {0x08402001, 0xFF000000 + ram, ram, 0xFF000001 + ram},
             {0x08209805, 0, ram + 5, 0},                          // ldi @0x9805,r0
             {0x0840D000, ram, Tms32031Machine::handler(0), ram},  // undefined mode
         }) {
        machine.r(reg_ar0) = c.ar;
        run_one(machine, c.word);
        EXPECT_EQ(machine.r(0), c.address) << std::hex << c.word;
        EXPECT_EQ(machine.r(reg_ar0), c.ar_after) << std::hex << c.word;
    }
}

// R0 to R3, then AR0 and AR1 (as offsets into RAM), then the first two words of RAM.
using Snapshot = std::array<double, 8>;

// Runs one instruction from a fixed start and returns the state as plain numbers, so that the same
// table can describe integer and float instructions.
Snapshot snapshot_after(uint32_t word, bool floats) {
    // The registers and words of RAM that serve as operands hold different numbers, so mixed up
    // operands show in the result.
    constexpr Snapshot start{2, 3, 5, 7, 0, 1, 20, 30};
    constexpr uint32_t ram = Tms32031Machine::ram;
    const auto encoded = [&](double value) {
        return floats ? ieee_to_tms(static_cast<float>(value)) : static_cast<uint32_t>(value);
    };
    const auto decoded = [&](uint32_t value) -> double {
        return floats ? tms_to_ieee(value) : static_cast<int32_t>(value);
    };
    Tms32031Machine machine;
    for (unsigned n = 0; n < 4; ++n) {
        // A float needs both parts of the register. Writing through r() would leave the exponent
        // as it was.
        if (floats)
            machine.core.regs.set_real(n, TmsFloat::from_word(encoded(start[n])));
        else
            machine.r(n) = encoded(start[n]);
    }
    machine.r(reg_ar0) = ram;
    machine.r(reg_ar0 + 1) = ram + 1;
    machine.core.write(ram, encoded(start[6]));
    machine.core.write(ram + 1, encoded(start[7]));
    run_one(machine, word);

    Snapshot end;
    for (unsigned n = 0; n < 4; ++n)
        end[n] = decoded(floats ? machine.core.regs.real(n).word() : machine.r(n));
    for (unsigned n = 0; n < 2; ++n) {
        // The cast makes the offset signed, so an AR0 that has stepped below RAM reads as -1.
        end[4 + n] = static_cast<int32_t>(machine.r(reg_ar0 + n) - ram);
        end[6 + n] = decoded(machine.core.read(ram + n));
    }
    return end;
}

TEST(Tms32031Instructions, OperandsInSeveralPlaces) {
    struct Case {
        uint32_t word;
        bool floats;
        Snapshot after;
    };
    // Both halves of a parallel instruction read their operands before either writes. In
    // 0x87DA2021 the product uses the old R3, 20 * 7 = 140, while the difference 5 - 30 = -25
    // replaces it. In 0xDA412020 the old R1, 3, is stored while 20 is loaded into R1.
    for (const Case& c : {
             // The first source is subtracted from the second, so this gives 2 - 3 = -1.
             Case{0x27020001, false, {2, 3, -1, 7, 0, 1, 20, 30}},  // subi3 r1,r0,r2
             {0x27222000, false, {2, 3, 18, 7, 1, 1, 20, 30}},      // subi3 r0,*ar0++(1),r2
             {0x27420021, false, {2, 3, -28, 7, 0, 2, 20, 30}},     // subi3 *ar1++(1),r0,r2
             // If both operands change the same register, the first operand's change stays.
             {0x276220C1, false, {2, 3, -10, 7, 1, 1, 20, 30}},  // subi3 *ar1,*ar0++(1),r2
             {0x21622820, false, {2, 3, 40, 7, -1, 1, 20, 30}},  // addi3 *ar0++(1),*ar0--(1),r2
             {0x2162C020, false, {2, 3, 40, 7, 1, 1, 20, 30}},   // addi3 *ar0++(1),*ar0,r2

             {0x841A2120, true, {600, 3, 2, 7, 1, 2, 20, 30}},    // mpyf3 *ar0++,*ar1++,r0 || subf3 r2,r3,r2
             {0x851A2021, true, {140, 3, 25, 7, 1, 2, 20, 30}},   // mpyf3 *ar0++,r3,r0 || subf3 r2,*ar1++,r2
             {0x861AC1C0, true, {35, 3, 10, 7, 0, 1, 20, 30}},    // mpyf3 r2,r3,r0 || subf3 *ar0,*ar1,r2
             {0x87DA2021, true, {2, 140, 5, -25, 1, 2, 20, 30}},  // mpyf3 *ar0++,r3,r1 || subf3 *ar1++,r2,r3
             {0x8A1AC1C0, false, {35, 3, 50, 7, 0, 1, 20, 30}},   // mpyi3 r2,r3,r0 || addi3 *ar0,*ar1,r2
             {0x8D1AC0C1, false, {140, 3, 25, 7, 0, 1, 20, 30}},  // mpyi3 *ar0,r3,r0 || subi3 r2,*ar1,r2

             {0xC408C1C0, true, {20, 30, 5, 7, 0, 1, 20, 30}},   // ldf *ar0,r0 || ldf *ar1,r1
             {0xC608C1C0, false, {20, 30, 5, 7, 0, 1, 20, 30}},  // ldi *ar0,r0 || ldi *ar1,r1
             {0xC001C1C0, true, {2, 3, 5, 7, 0, 1, 2, 3}},       // stf r0,*ar0 || stf r1,*ar1
             {0xC2012820, false, {2, 3, 5, 7, -1, 1, 2, 30}},    // sti r0,*ar0++(1) || sti r1,*ar0--(1)
             {0xDA412020, false, {2, 20, 5, 7, 1, 1, 3, 30}},    // ldi *ar0++(1),r1 || sti r1,*ar0++(1)
             {0xEC8AC1C0, false, {2, 3, 17, 7, 0, 1, 20, 5}},    // subi3 r1,*ar0,r2 || sti r2,*ar1
             {0xEA8AC1C0, true, {2, 3, 17, 7, 0, 1, 20, 5}},     // subf3 r1,*ar0,r2 || stf r2,*ar1
             {0xD28AC1C0, false, {2, 3, 160, 7, 0, 1, 20, 5}},   // ash3 r1,*ar0,r2 || sti r2,*ar1
         })
        EXPECT_EQ(snapshot_after(c.word, c.floats), c.after) << std::hex << c.word;
}

TEST(Tms32031Instructions, FlagsOfAProductAndASum) {
    Tms32031Machine machine;
    machine.r(reg_ar0) = machine.r(reg_ar0 + 1) = Tms32031Machine::ram;
    machine.core.write(Tms32031Machine::ram, 0x40000000);
    // V and LV start clear so that only the overflow can set them, and the others start set to
    // show which ones are cleared.
    machine.r(reg_st) = all_flags & ~(flag_v | flag_lv);
    run_one(machine, 0x8A1AC1C0);  // mpyi3 r2,r3,r0 || addi3 *ar0,*ar1,r2: 0 * 0, and a sum too large
    // The sum is 0x80000000 and the product 0, yet neither N nor Z is expected. C is set only
    // because it was set before.
    EXPECT_EQ(machine.r(reg_st), flag_c | flag_luf | flag_v | flag_lv);
    run_one(machine, 0x8A1AC1C0);
    EXPECT_EQ(machine.r(reg_st), flag_c | flag_luf | flag_v | flag_lv);

    // A product that overflows, and a sum that doesn't.
    machine.core.write(Tms32031Machine::ram, ieee_to_tms(0x1p120f));
    // These are 2.0 and 1.0, so the sum is 3.0, stored as 1.5 * 2^1.
    machine.core.regs.set_real(2, {0, 1});
    machine.core.regs.set_real(3, {0, 0});
    machine.r(reg_st) = 0;
    run_one(machine, 0x801AC1C0);  // mpyf3 *ar0,*ar1,r0 || addf3 r2,r3,r2
    EXPECT_EQ(machine.core.regs.real(0), (TmsFloat{0x7FFFFFFF, 127}));
    EXPECT_EQ(machine.core.regs.real(2), (TmsFloat{0x40000000, 1}));
    // The sum leaves V clear, so only the latched LV still tells that the product overflowed.
    EXPECT_EQ(machine.r(reg_st), flag_lv);
}

TEST(Tms32031Instructions, NumbersInAnInstruction) {
    Tms32031Machine machine;
    // The 16 bits hold an exponent of four bits, a sign and 11 bits of fraction. 0xF800 has
    // exponent -1 and the significand -2, which is -1. Exponent -8 means zero only in 0x8000, as
    // 0x8001 is a number with the lowest fraction bit set.
    for (const auto& [half, value] :
         std::initializer_list<std::pair<uint32_t, TmsFloat>>{{0x0400, {0x40000000, 0}},   // 1.5
                                                              {0xF800, {0x80000000, -1}},  // -1
                                                              {0x8000, {0, -128}},         // 0
                                                              {0x8001, {0x00100000, -8}}}) {
        run_one(machine, 0x07600000 | half);  // ldf
        EXPECT_EQ(machine.core.regs.real(0), value) << half;
        EXPECT_EQ(machine.r(reg_st) & flag_z, value.is_zero() ? flag_z : 0);
    }
}

// Writing an integer to R0 to R7 doesn't change the exponent. LDE changes only the exponent. LDM changes only
// the mantissa.
TEST(Tms32031Instructions, HalvesOfANumber) {
    // Each step continues with the R0 that the previous one left, so the order of these
    // instructions matters.
    Tms32031Machine machine;
    machine.core.regs.set_real(0, {0x12345678, 5});
    run_one(machine, 0x08600003);  // ldi 3,r0
    EXPECT_EQ(machine.core.regs.real(0), (TmsFloat{3, 5}));
    machine.core.regs.set_real(1, {0x40000000, -7});
    run_one(machine, 0x06800001);  // lde r1,r0
    EXPECT_EQ(machine.core.regs.real(0), (TmsFloat{3, -7}));
    run_one(machine, 0x09600400);  // ldm 1.5,r0
    EXPECT_EQ(machine.core.regs.real(0), (TmsFloat{0x40000000, -7}));
}

TEST(Tms32031Instructions, TheStackGrowsUpwards) {
    Tms32031Machine machine;
    machine.core.regs.set_real(0, {0x40000000, 2});
    // PUSH stores the mantissa as an integer and PUSHF stores the float packed into one word, so
    // the same register leaves two different words.
    run_one(machine, 0x0F200000);  // push r0
    run_one(machine, 0x0FA00000);  // pushf r0
    // SP is raised before a word is stored, so it points at the last word pushed, and the word at
    // `stack` itself stays unused.
    EXPECT_EQ(machine.r(reg_sp), Tms32031Machine::stack + 2);
    EXPECT_EQ(machine.core.read(Tms32031Machine::stack + 1), 0x40000000u);
    EXPECT_EQ(machine.core.read(Tms32031Machine::stack + 2), 0x02400000u);
    // The words come off in reverse order, the float first. It returns unchanged because the low
    // eight bits of its mantissa, which the packed word has no room for, are zero.
    run_one(machine, 0x0EA10000);  // popf r1
    run_one(machine, 0x0E220000);  // pop r2
    EXPECT_EQ(machine.core.regs.real(1), machine.core.regs.real(0));
    EXPECT_EQ(machine.r(2), 0x40000000u);
    EXPECT_EQ(machine.r(reg_sp), Tms32031Machine::stack);
}

// --- Memory

TEST(Tms32031Memory, OnTheChipInTheRomAndOnTheBoard) {
    Tms32031Machine machine;
    // This is the value that reads outside the chip's own memory return, which makes them easy to
    // recognize.
    machine.device = 0x55;
    EXPECT_EQ(machine.core.read(0x000005), Tms32031Machine::handler(5));
    // Only 24 address bits count, so this reads 0x000FFF, the last word before the board begins at
    // 0x1000.
    EXPECT_EQ(machine.core.read(0xFF000FFF), 0u);
    machine.put(0x404FFF, {0x1234});
    EXPECT_EQ(machine.core.read(0x404FFF), 0x1234u);
    // Not every bit written here can be read back: 0xFFFF returns as 0x1FFE.
    machine.core.write(0x808064, 0xFFFF);
    EXPECT_EQ(machine.core.read(0x808064), 0x1FFEu);
    machine.core.write(0x808030, 1);
    EXPECT_EQ(machine.core.read(0x808030), 0u);
    machine.core.write(0x809FFF, 7);
    EXPECT_EQ(machine.core.read(0x809FFF), 7u);
    // So far nothing has reached the board. put() fills memory without leaving an entry, and
    // neither do reads of the ROM or the program.
    EXPECT_EQ(machine.accesses, "");

    // Writes by the processor to the ROM or the program do go out to the board, and the log shows
    // addresses cut to 24 bits.
    machine.core.write(0x000005, 1);
    machine.core.write(0x404FFF, 2);
    machine.core.write(0x01C00000, 3);
    // These addresses lie just outside the ranges that answered above, on either side of the RAM
    // and just past the ROM, the program and the registers on the chip.
    for (const uint32_t address : {0x1000u, 0x405000u, 0x8080FFu + 1, 0x8097FFu, 0x80A000u})
        EXPECT_EQ(machine.core.read(address), 0x55u);
    EXPECT_EQ(machine.accesses,
              "w 5 1\nw 404fff 2\nw c00000 3\n"
              "r 1000 55\nr 405000 55\nr 808100 55\nr 8097ff 55\nr 80a000 55\n");

    // The log only grows, so it is cleared before the next instruction is checked.
    machine.accesses.clear();
    run_one(machine, 0x1B209000);  // iack @0x9000
    EXPECT_EQ(machine.accesses, "e 9000 0\nr 9000 55\n");
}

TEST(Tms32031Memory, IsNotReadForAFloatThatIsNotWanted) {
    // With Z set, "not equal" fails. LDF then skips the read, but LDI still reads and only drops
    // the value. That matters for devices that react to being read.
    for (const auto& [word, accesses] : {std::pair{0x43402001u, ""},       // ldfne *ar0++(1),r0
                                         {0x42C02001u, "r 9000 55\n"},     // ldfeq
                                         {0x53402001u, "r 9000 55\n"}}) {  // ldine
        Tms32031Machine machine;
        machine.device = 0x55;
        machine.r(reg_ar0) = 0x9000;
        machine.r(reg_st) = flag_z;
        run_one(machine, word);
        EXPECT_EQ(machine.accesses, accesses) << std::hex << word;
        // The address register moves on even if the condition fails and memory isn't read.
        EXPECT_EQ(machine.r(reg_ar0), 0x9001u) << std::hex << word;
    }
}

}  // namespace
}  // namespace ivra
