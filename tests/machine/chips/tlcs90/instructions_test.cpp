/*
 * Runs encoded TLCS-90 instructions on a small test machine and compares registers, flags, memory,
 * program counter and the number of states with expected values. Programs start at 0x8000, where
 * the stack pointer starts too, so pushes go just below the code. Arithmetic and conditions are
 * compared with plain C++ integers over many operands. Most other instructions are rows in tables,
 * which check() runs one by one on a fresh machine. Tests that use a machine repeatedly must set
 * the program counter back before the next round.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>
#include <string>
#include <tuple>
#include <vector>

#include "base/bytes.h"
#include "machine/chips/tlcs90/tlcs90_machine.h"

namespace ivra {
namespace {

using namespace tlcs90;

// The table tests point IX here, and the short operand 0x40 means the same address. Both ways of
// addressing therefore reach the word that Values calls memory.
constexpr uint16_t data = 0xFF40;  // in the last page, which has short addresses

// --- Arithmetic, compared with C++ integers

template <class T>
struct Outcome {
    T result;
    uint8_t flags;
};

// x + y + carry, or x - y - carry.
template <class T>
Outcome<T> expected(T x, T y, int carry, bool subtracts) {
    using Signed = std::make_signed_t<T>;
    // T must be narrower than int, so that the sums below are exact and can be compared with the
    // wrapped result.
    const int sign = subtracts ? -1 : 1;
    // The half carry goes into the highest group of four bits: bit 4 for bytes, and bit 12 for
    // words. The mask is then 0x0F or 0x0FFF.
    const int upper_digit = 8 * sizeof(T) - 4;
    const int low_mask = (1 << upper_digit) - 1;
    const int wide = x + sign * (y + carry);
    const int signed_sum = static_cast<Signed>(x) + sign * (static_cast<Signed>(y) + carry);
    const int low = (x & low_mask) + sign * ((y & low_mask) + carry);
    const T result = static_cast<T>(wide);
    unsigned flags = subtracts ? flag_n : 0;
    if (static_cast<Signed>(result) < 0) flags |= flag_s;
    if (result == 0) flags |= flag_z;
    // A borrow makes the low part negative, and a carry makes it exceed the mask. For bytes, 0x0F
    // + 1 = 0x10 is above 0x0F and sets H.
    if (low < 0 || low > low_mask) flags |= flag_h;
    // The result overflows if wrapping changed the signed value. For bytes, 0x7F + 1 is 128, but
    // the result 0x80 reads as -128.
    if (signed_sum != static_cast<Signed>(result)) flags |= flag_v;
    // Additions and subtractions set X together with C.
    if (wide < 0 || wide > std::numeric_limits<T>::max()) flags |= flag_c | flag_x;
    return {result, static_cast<uint8_t>(flags)};
}

struct Arithmetic {
    // The low three bits of the opcode, which are the same for bytes (0x68 and up) and words (0x78
    // and up). The numbers 4 to 6 are missing from the table because they are AND, XOR and OR,
    // which the Logic test covers.
    uint8_t operation;
    // With keeps_result, the instruction is a comparison: it sets the flags of a subtraction but
    // leaves the register as it was.
    bool subtracts, with_carry, keeps_result;
};
constexpr Arithmetic arithmetic[] = {{0, false, false, false},
                                     {1, false, true, false},
                                     {2, true, false, false},
                                     {3, true, true, false},
                                     {7, true, false, true}};

TEST(Tlcs90Instructions, AddAndSubtractBytes) {
    for (const Arithmetic& a : arithmetic) {
        Tlcs90Machine machine{static_cast<uint8_t>(0x68 | a.operation), 0};  // ADD A,n and so on
        // Covers all operands with both carries. The bits of i hold x, then y, then the carry:
        // 0x10203 means x = 3, y = 2 and carry = 1.
        for (unsigned i = 0; i < 0x20000; ++i) {
            const uint8_t x = i & 0xFF, y = i >> 8 & 0xFF, carry = i >> 16;
            machine.memory[0x8001] = y;
            machine.core.regs.pc = 0x8000;
            machine.core.regs.af = static_cast<uint16_t>(x << 8 | flag_i | carry);
            machine.core.step();
            const auto sum = expected<uint8_t>(x, y, a.with_carry ? carry : 0, a.subtracts);
            const uint8_t result = a.keeps_result ? x : sum.result;
            ASSERT_EQ(machine.core.regs.af, result << 8 | flag_i | sum.flags) << int{a.operation} << " " << i;
        }
    }
}

TEST(Tlcs90Instructions, AddAndSubtractWords) {
    // The fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937 random(1);
    // These lie on both sides of the half carry, the sign change and the wrap to zero. Random
    // words alone would rarely hit them, so about half of the operands come from here.
    const uint16_t edges[] = {0, 1, 0x0FFF, 0x1000, 0x7FFF, 0x8000, 0xFFFF};
    const auto number = [&] { return random() % 2 ? edges[random() % std::size(edges)] : random() & 0xFFFF; };
    for (const Arithmetic& a : arithmetic) {
        Tlcs90Machine machine{static_cast<uint8_t>(0x78 | a.operation), 0, 0};  // ADD HL,nn and so on
        for (unsigned i = 0; i < 20000; ++i) {
            const auto x = static_cast<uint16_t>(number()), y = static_cast<uint16_t>(number());
            const uint8_t carry = random() & 1;
            machine.put(0x8001, {static_cast<uint8_t>(y), static_cast<uint8_t>(y >> 8)});
            machine.core.regs.pc = 0x8000;
            machine.core.regs.hl = x;
            machine.core.regs.f() = carry;
            machine.core.step();
            const auto sum = expected<uint16_t>(x, y, a.with_carry ? carry : 0, a.subtracts);
            ASSERT_EQ(machine.core.regs.hl, a.keeps_result ? x : sum.result) << x << " " << y;
            ASSERT_EQ(machine.core.regs.f(), sum.flags) << int{a.operation} << " " << x << " " << y;
        }
    }
}

TEST(Tlcs90Instructions, DaaCorrectsDecimalSumsAndDifferences) {
    // Packs two decimal digits into a byte, so 47 becomes 0x47.
    const auto decimal = [](int number) { return static_cast<uint8_t>(number / 10 << 4 | number % 10); };
    Tlcs90Machine machine;
    for (int i = 0; i < 20000; ++i) {
        // The decimal digits of i select the case: 14207 means x = 7, y = 42 and carry = 1.
        const int x = i % 100, y = i / 100 % 100, carry = i / 10000;
        for (const bool subtracts : {false, true}) {
            // ADC or SBC with a number, then DAA. DAA must directly follow, because it depends on
            // the flags that the first instruction leaves.
            machine.put(0x8000, {static_cast<uint8_t>(subtracts ? 0x6B : 0x69), decimal(y), 0x0B});
            machine.core.regs.pc = 0x8000;
            machine.core.regs.af = static_cast<uint16_t>(decimal(x) << 8 | carry);
            machine.steps(2);
            const int result = subtracts ? x - y - carry : x + y + carry;
            // Results range from -100 to 199. Adding 100 before the remainder keeps it from being
            // negative: 0 - 1 gives 99, with a carry.
            ASSERT_EQ(machine.core.regs.a(), decimal((result + 100) % 100)) << x << " " << y << " " << carry;
            const bool carries = result < 0 || result > 99;
            ASSERT_EQ(machine.core.regs.f() & flags_cx, carries ? flags_cx : 0) << x << " " << y;
        }
    }
}

// --- Single instructions

// The registers, and the word in memory that IX points to.
struct Values {
    // A table row names just the values that matter, and the others are 0. A register that changes
    // unexpectedly therefore fails the comparison. From bit 7 down, the flags in the low byte of
    // af are S, Z, I, H, X, V, N and C.
    uint16_t af = 0, bc = 0, de = 0, hl = 0, memory = 0;
    bool operator==(const Values&) const = default;
};
struct Case {
    std::string text;
    std::vector<uint8_t> code;
    // The time that the instruction must take, as returned by step().
    uint32_t states;
    Values before, after;
};

// Lets GoogleTest print the values in hexadecimal when a comparison fails.
std::ostream& operator<<(std::ostream& out, const Values& v) {
    char text[64];
    std::snprintf(text, sizeof text, "af %04x bc %04x de %04x hl %04x memory %04x", v.af, v.bc, v.de, v.hl,
                  v.memory);
    return out << text;
}

// Runs one instruction per case. It also expects the program counter to end up right behind the
// code, so jumps and repeating blocks need their own tests.
void check(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
        Tlcs90Machine machine;
        std::ranges::copy(c.code, &machine.memory[0x8000]);
        Tlcs90Registers& regs = machine.core.regs;
        regs.ix = data;
        regs.af = c.before.af, regs.bc = c.before.bc, regs.de = c.before.de, regs.hl = c.before.hl;
        store_le<uint16_t>(&machine.memory[data], c.before.memory);
        EXPECT_EQ(machine.core.step(), c.states) << c.text;
        const Values after{regs.af, regs.bc, regs.de, regs.hl, load_le<uint16_t>(&machine.memory[data])};
        EXPECT_EQ(after, c.after) << c.text;
        EXPECT_EQ(regs.pc, 0x8000 + c.code.size()) << c.text;
    }
}

// Byte results put their parity in V: 0x0C has two ones, so V is set. The word cases expect V to
// be clear, even for a result of 0. In the memory cases, the high byte 0x55 shows that just one
// byte is written.
TEST(Tlcs90Instructions, Logic) {
    check({
        {"and a,n", {0x6C, 0x0F}, 4, {.af = 0x3CFF}, {.af = 0x0C34}},
        {"xor a,n", {0x6D, 0x3C}, 4, {.af = 0x3CFF}, {.af = 0x0064}},
        {"or a,n", {0x6E, 0x80}, 4, {.af = 0x00FF}, {.af = 0x80A0}},
        {"and hl,nn", {0x7C, 0xFF, 0xF0}, 6, {.af = 0x00FF, .hl = 0x8F01}, {.af = 0x00B0, .hl = 0x8001}},
        {"xor hl,nn", {0x7D, 1, 0}, 6, {.af = 0x00DF, .hl = 1}, {.af = 0x0040, .hl = 0}},
        {"or (ix),n", {0xEC, 0x6E, 0x81}, 10, {.memory = 0x5502}, {.af = 0x0080, .memory = 0x5583}},
        {"cp (ix),n", {0xEC, 0x6F, 0x02}, 8, {.memory = 0x5502}, {.af = 0x0042, .memory = 0x5502}},
        {"sub b,n", {0xF8, 0x6A, 0x01}, 6, {}, {.af = 0x009B, .bc = 0xFF00}},
    });
}

// The first row adds a register pair, and S, Z and V stay as they were, although 0x7FFF + 1
// overflows. The same sum with an immediate number sets them from the result, as do the rows with
// a memory operand and with ADC.
TEST(Tlcs90Instructions, AddingAPairOfRegistersKeepsSZAndV) {
    check({
        {"add hl,bc",
         {0xF8, 0x70},
         8,
         {.af = 0x00C6, .bc = 1, .hl = 0x7FFF},
         {.af = 0x00D4, .bc = 1, .hl = 0x8000}},
        {"add hl,nn", {0x70 | 8, 1, 0}, 6, {.af = 0x00C6, .hl = 0x7FFF}, {.af = 0x0094, .hl = 0x8000}},
        {"add hl,(ix)", {0xE4, 0x70}, 8, {.hl = 0xFFFF, .memory = 1}, {.af = 0x0059, .hl = 0, .memory = 1}},
        {"adc hl,bc", {0xF8, 0x71}, 8, {.af = 0x0085, .hl = 1}, {.af = 0x0000, .hl = 2}},
    });
}

// Counting leaves C alone. X tells whether the result is zero, even without a wrap: "dec b" from 1
// to 0 sets it. For the pair BC, X is the one flag that changes, while words in memory also update
// S, Z, H, V and N.
TEST(Tlcs90Instructions, Counting) {
    check({
        {"dec b", {0x88}, 2, {.af = 0x0001, .bc = 0x0100}, {.af = 0x004B}},
        {"inc a", {0x86}, 2, {.af = 0xFF21}, {.af = 0x0079}},
        {"inc a", {0x86}, 2, {.af = 0x7F08}, {.af = 0x8094}},
        {"dec a", {0x8E}, 2, {.af = 0x8000}, {.af = 0x7F16}},
        {"inc bc", {0x90}, 4, {.af = 0x00F7, .bc = 0xFFFF}, {.af = 0x00FF}},
        {"dec bc", {0x98}, 4, {.af = 0x00FF, .bc = 0}, {.af = 0x00F7, .bc = 0xFFFF}},
        {"incw (ix)", {0xE4, 0x97}, 12, {.af = 0x0001, .memory = 0x7FFF}, {.af = 0x0095, .memory = 0x8000}},
        {"decw (ix)", {0xE4, 0x9F}, 12, {.memory = 0x8000}, {.af = 0x0016, .memory = 0x7FFF}},
        {"decw (ix)", {0xE4, 0x9F}, 12, {.memory = 0x0001}, {.af = 0x004A, .memory = 0}},
    });
}

TEST(Tlcs90Instructions, CountingOnlyWithTheExtendedCarry) {
    for (const bool extended : {false, true}) {
        Tlcs90Machine machine{0x07, 0x12, 0x0F, 0x13};  // INCX (0xFF12), DECX (0xFF13)
        // C alone must not be enough to make these instructions count.
        machine.core.regs.f() = extended ? flag_x : flag_c;
        machine.memory[0xFF12] = 0xFF;
        EXPECT_EQ(machine.core.step(), extended ? 10u : 6u);
        EXPECT_EQ(machine.memory[0xFF12], extended ? 0x00 : 0xFF);
        // A skipped instruction leaves the flags alone. Otherwise 0xFF wraps to 0, which gives Z,
        // H and X, or 0x58.
        EXPECT_EQ(machine.core.regs.f(), extended ? 0x58 : flag_c);
        // Counting to zero has left X set, so DECX counts as well. Without X, both instructions
        // are skipped in the shorter time.
        EXPECT_EQ(machine.core.step(), extended ? 10u : 6u);
        EXPECT_EQ(machine.memory[0xFF13], extended ? 0xFF : 0x00);
    }
}

// The bit that falls out goes to both C and X. The short forms for A, such as "rlca", keep S, Z
// and V, while the others set them from the result. RLD and RRD move digits of four bits: with A =
// 0x7A and memory 0x31, RLD moves the 3 into A and the A into memory, which gives 0x73 and 0x1A.
TEST(Tlcs90Instructions, RotationsAndShifts) {
    check({
        {"rlc b", {0xF8, 0xA0}, 4, {.bc = 0x8100}, {.af = 0x000D, .bc = 0x0300}},
        {"rrc b", {0xF8, 0xA1}, 4, {.bc = 0x0100}, {.af = 0x0089, .bc = 0x8000}},
        {"rl b", {0xF8, 0xA2}, 4, {.af = 0x0033, .bc = 0x8000}, {.af = 0x0029, .bc = 0x0100}},
        {"rr b", {0xF8, 0xA3}, 4, {.af = 0x0001}, {.af = 0x0080, .bc = 0x8000}},
        {"sla b", {0xF8, 0xA4}, 4, {.af = 0x0001, .bc = 0x8000}, {.af = 0x004D}},
        {"sra b", {0xF8, 0xA5}, 4, {.bc = 0x8100}, {.af = 0x008D, .bc = 0xC000}},
        {"sll b", {0xF8, 0xA6}, 4, {.af = 0x0001, .bc = 0x4000}, {.af = 0x0080, .bc = 0x8000}},
        {"srl b", {0xF8, 0xA7}, 4, {.bc = 0x8100}, {.af = 0x0009, .bc = 0x4000}},
        {"rlca", {0xA0}, 2, {.af = 0x80D6}, {.af = 0x01CD}},
        {"rra", {0xA3}, 2, {.af = 0x02FF}, {.af = 0x81E4}},
        {"rl (ix)", {0xE4, 0xA2}, 8, {.af = 0x0001, .memory = 0x5501}, {.af = 0x0004, .memory = 0x5503}},
        {"rld (ix)", {0xE4, 0x10}, 12, {.af = 0x7AFF, .memory = 0x5531}, {.af = 0x7321, .memory = 0x551A}},
        {"rrd (ix)", {0xE4, 0x11}, 12, {.af = 0x8A00, .memory = 0x5531}, {.af = 0x8184, .memory = 0x55A3}},
    });
}

// Z is set if the tested bit is 0. TSET reports the bit as it was before setting it, so 0x10 gives
// Z but becomes 0x11. SET and RES leave the flags alone.
TEST(Tlcs90Instructions, SingleBits) {
    check({
        {"bit 7,b", {0xF8, 0xAF}, 4, {.af = 0x0047, .bc = 0x8000}, {.af = 0x0091, .bc = 0x8000}},
        {"bit 6,b", {0xF8, 0xAE}, 4, {.bc = 0x8000}, {.af = 0x0054, .bc = 0x8000}},
        {"tset 0,(ix)", {0xE4, 0x18}, 12, {.memory = 0x5510}, {.af = 0x0054, .memory = 0x5511}},
        {"set 7,(ix)", {0xE4, 0xBF}, 10, {.af = 0x00FF, .memory = 1}, {.af = 0x00FF, .memory = 0x81}},
        {"res 0,(ix)", {0xE4, 0xB0}, 10, {.af = 0x00FF, .memory = 0x81}, {.af = 0x00FF, .memory = 0x80}},
    });
}

// MUL multiplies L and ignores the old H, unless H is the other operand. DIV puts the quotient in
// L and the remainder in H: 1000 / 7 is 142 (0x8E), remainder 6. V reports a quotient above 255,
// as in 0x0203 / 2 = 257, where L keeps the low byte. Dividing by 0 also sets V, moves L to H, and
// puts the inverted H in L: 0x1234 becomes 0x34ED.
TEST(Tlcs90Instructions, MultiplicationAndDivision) {
    check({
        {"mul hl,n", {0x12, 0xFF}, 16, {.af = 0x00FF, .hl = 0x12FF}, {.af = 0x00FF, .hl = 0xFE01}},
        {"mul hl,h", {0xFC, 0x12}, 18, {.hl = 0x0203}, {.hl = 0x0006}},
        {"div hl,n", {0x13, 7}, 16, {.af = 0x00FF, .hl = 1000}, {.af = 0x00FB, .hl = 0x068E}},
        {"div hl,b",
         {0xF8, 0x13},
         18,
         {.bc = 0x0200, .hl = 0x0203},
         {.af = 0x0004, .bc = 0x0200, .hl = 0x0101}},
        {"div hl,0", {0x13, 0}, 16, {.hl = 0x1234}, {.af = 0x0004, .hl = 0x34ED}},
    });
}

// CCF moves the old carry to H, and X follows the new carry. That is why 0x09 and 0x10 turn into
// each other.
TEST(Tlcs90Instructions, AccumulatorAndCarry) {
    check({
        {"cpl", {0x10}, 2, {.af = 0x0FC5}, {.af = 0xF0D7}},
        {"neg", {0x11}, 2, {.af = 0x80FF}, {.af = 0x80AF}},
        {"neg", {0x11}, 2, {.af = 0x009D}, {.af = 0x0042}},
        {"rcf", {0x0C}, 2, {.af = 0x00FF}, {.af = 0x00E4}},
        {"scf", {0x0D}, 2, {.af = 0x00F6}, {.af = 0x00ED}},
        {"ccf", {0x0E}, 2, {.af = 0x0009}, {.af = 0x0010}},
        {"ccf", {0x0E}, 2, {.af = 0x0010}, {.af = 0x0009}},
    });
}

// A displacement in A is signed: 0x80 means -128, so HL is data + 128 to reach the word. The block
// instructions read from 0x8000, which holds their own first byte, 0xFE. They leave V set while BC
// is not yet 0. CPI and CPD do not change C, even if the comparison borrows.
TEST(Tlcs90Instructions, Moves) {
    check({
        {"ld (ix),f", {0xEC, 0x27}, 6, {.af = 0x12FF}, {.af = 0x12FF, .memory = 0x00FF}},
        {"ld f,(ix)", {0xE4, 0x2F}, 6, {.memory = 0x12FF}, {.af = 0x00FF, .memory = 0x12FF}},
        {"ld d,(ix+1)", {0xF0, 1, 0x2A}, 10, {.memory = 0x1234}, {.de = 0x1200, .memory = 0x1234}},
        {"ld (hl+a),e",
         {0xF7, 0x23},
         14,
         {.af = 0x8000, .de = 0x56, .hl = data + 128},
         {.af = 0x8000, .de = 0x56, .hl = data + 128, .memory = 0x56}},
        {"ldw (mn),nn", {0xEB, 0x40, 0xFF, 0x3F, 0x34, 0x12}, 16, {}, {.memory = 0x1234}},
        {"ld hl,bc", {0x40}, 4, {.bc = 0x1234}, {.bc = 0x1234, .hl = 0x1234}},
        {"lda de,ix-2", {0xF4, 0xFE, 0x39}, 10, {}, {.de = data - 2}},
        {"ldar hl", {0x17, 0x00, 0x10}, 8, {}, {.hl = 0x9002}},
        {"ex de,hl", {0x08}, 2, {.de = 1, .hl = 2}, {.de = 2, .hl = 1}},
        {"ex (ix),bc", {0xE4, 0x50}, 14, {.bc = 0x1234, .memory = 0x5678}, {.bc = 0x5678, .memory = 0x1234}},
        {"ex (hl),hl", {0xE2, 0x52}, 14, {.hl = data, .memory = 0x5678}, {.hl = 0x5678, .memory = data}},
        {"ldi",
         {0xFE, 0x58},
         14,
         {.af = 0x00FF, .bc = 2, .de = data, .hl = 0x8000},
         {.af = 0x00ED, .bc = 1, .de = data + 1, .hl = 0x8001, .memory = 0x00FE}},
        {"ldd",
         {0xFE, 0x5A},
         14,
         {.bc = 1, .de = data, .hl = 0x8000},
         {.de = data - 1, .hl = 0x7FFF, .memory = 0x00FE}},
        {"cpi",
         {0xFE, 0x5C},
         14,
         {.af = 0xFE29, .bc = 2, .hl = 0x8000},
         {.af = 0xFE67, .bc = 1, .hl = 0x8001}},
        {"cpd", {0xFE, 0x5E}, 14, {.af = 0x0000, .bc = 1, .hl = 0x8000}, {.af = 0x0012, .hl = 0x7FFF}},
    });

    // EXX swaps BC, DE and HL but not AF, which has its own instruction. The different numbers
    // show where each value went.
    Tlcs90Machine machine{0x0A, 0x09};  // EXX, EX AF,AF'
    Tlcs90Registers& regs = machine.core.regs;
    regs.af = 1, regs.bc = 2, regs.de = 3, regs.hl = 4;
    regs.other_af = 5, regs.other_bc = 6, regs.other_de = 7, regs.other_hl = 8;
    machine.core.step();
    EXPECT_EQ(std::tie(regs.af, regs.bc, regs.de, regs.hl), std::tuple(1, 6, 7, 8));
    machine.core.step();
    EXPECT_EQ(std::tie(regs.af, regs.other_af, regs.other_hl), std::tuple(5, 1, 4));
}

// The operand 0x40 stands for 0xFF40. "ldw (n),nn" takes 14 states here, against 16 for the same
// store with a full address in Moves.
TEST(Tlcs90Instructions, ShortAddressesSaveTime) {
    check({
        {"ld a,(n)", {0x27, 0x40}, 8, {.memory = 0x1234}, {.af = 0x3400, .memory = 0x1234}},
        {"ld (n),a", {0x2F, 0x40}, 8, {.af = 0x5600}, {.af = 0x5600, .memory = 0x0056}},
        {"ld (n),n", {0x37, 0x40, 0x56}, 10, {}, {.memory = 0x0056}},
        {"ldw (n),nn", {0x3F, 0x40, 0x34, 0x12}, 14, {}, {.memory = 0x1234}},
        {"ld hl,(n)", {0x47, 0x40}, 10, {.memory = 0x1234}, {.hl = 0x1234, .memory = 0x1234}},
        {"ld (n),hl", {0x4F, 0x40}, 10, {.hl = 0x1234}, {.hl = 0x1234, .memory = 0x1234}},
        {"or a,(n)", {0x66, 0x40}, 8, {.memory = 0x0080}, {.af = 0x8080, .memory = 0x0080}},
        {"or hl,(n)", {0x76, 0x40}, 10, {.memory = 0x8000}, {.af = 0x0080, .hl = 0x8000, .memory = 0x8000}},
        {"inc (n)", {0x87, 0x40}, 10, {}, {.memory = 0x0001}},
        {"dec (n)", {0x8F, 0x40}, 10, {.memory = 0x0002}, {.af = 0x0002, .memory = 0x0001}},
        {"incw (n)", {0x97, 0x40}, 14, {.memory = 0x00FE}, {.memory = 0x00FF}},
        {"decw (n)", {0x9F, 0x40}, 14, {.memory = 0x0102}, {.af = 0x0002, .memory = 0x0101}},
        {"bit 7,(n)", {0xAF, 0x40}, 8, {}, {.af = 0x0054}},
        {"res 0,(n)", {0xB0, 0x40}, 12, {.memory = 0x0081}, {.memory = 0x0080}},
        {"set 7,(n)", {0xBF, 0x40}, 12, {.memory = 0x0001}, {.memory = 0x0081}},
        {"ld b,(n)", {0xE7, 0x40, 0x28}, 8, {.memory = 0x0012}, {.bc = 0x1200, .memory = 0x0012}},
        {"ld (n),b", {0xEF, 0x40, 0x20}, 8, {.bc = 0x1200}, {.bc = 0x1200, .memory = 0x0012}},
    });
}

TEST(Tlcs90Instructions, TheStackHoldsWordsLowByteFirst) {
    Tlcs90Machine machine{0x56, 0x5C, 0x54, 0x5E};  // PUSH AF, POP IX, PUSH IX, POP AF
    Tlcs90Registers& regs = machine.core.regs;
    regs.af = 0x1234;
    EXPECT_EQ(machine.steps(2), 18u);
    // The machine logs writes in order, so this checks the order of the two bytes as well as their
    // addresses.
    EXPECT_EQ(machine.writes, "7ffe 34\n7fff 12\n");
    EXPECT_EQ(regs.ix, 0x1234);
    // A new value makes sure that POP AF really changes AF, which still holds 0x1234.
    regs.ix = 0xABCD;
    machine.steps(2);
    EXPECT_EQ(regs.af, 0xABCD);
    EXPECT_EQ(regs.sp, 0x8000);
}

TEST(Tlcs90Instructions, BlocksRepeatUntilTheyAreDone) {
    struct Block {
        uint8_t opcode;
        uint16_t bc;
        unsigned steps;
        uint32_t states;
    };
    // A step does one round, which takes 18 states if the block repeats and 14 if it ends: three
    // rounds take 2 * 18 + 14 = 50. A count of 0 means 0x10000 rounds. The last two blocks search
    // for the value in A and stop at a zero byte, the fourth going up or the second going down
    // from data.
    for (const Block& b : {Block{0x59, 1, 1, 14},
                           {0x59, 3, 3, 50},
                           {0x5B, 0, 0x10000, 0xFFFF * 18 + 14},
                           {0x5D, 9, 4, 68},
                           {0x5F, 2, 2, 32}}) {
        Tlcs90Machine machine{0xFE, b.opcode};
        machine.put(data, {1, 2, 3, 0, 5});
        Tlcs90Registers& regs = machine.core.regs;
        regs.bc = b.bc, regs.hl = data, regs.de = data + 0x10;
        if (b.bc == 0) regs.de = regs.hl;  // leaves memory unchanged, including the program
        unsigned steps = 0;
        // The program counter stays on the instruction until the block is done, so the loop ends
        // after the last round.
        uint32_t states = 0;
        while (regs.pc == 0x8000) states += machine.core.step(), ++steps;
        EXPECT_EQ(steps, b.steps) << int{b.opcode};
        EXPECT_EQ(states, b.states) << int{b.opcode};
        // The cast wraps the count, so 0 - 0x10000 gives 0 again.
        EXPECT_EQ(regs.bc, static_cast<uint16_t>(b.bc - steps));
    }
}

// --- Jumps

TEST(Tlcs90Instructions, ConditionsFollowAComparison) {
    Tlcs90Machine machine{0x6F, 0};  // CP A,n
    // Places one short jump for each condition from 0x8100 on, two bytes apart, all with the
    // displacement 0x7E.
    for (unsigned cc = 0; cc < 16; ++cc)
        machine.put(0x8100 + 2 * cc, {static_cast<uint8_t>(0xC0 | cc), 0x7E});
    for (unsigned i = 0; i < 0x10000; ++i) {
        const uint8_t x = i & 0xFF, y = i >> 8;
        const auto sx = static_cast<int8_t>(x), sy = static_cast<int8_t>(y);
        const bool overflow = sx - sy != static_cast<int8_t>(sx - sy);
        // In the order of the condition codes: false, signed less, signed less or equal, unsigned
        // less or equal, overflow, negative, equal, and unsigned less. The codes from 8 on are the
        // opposites, so code 8 always jumps.
        const bool holds[] = {false,  sx < sy, sx <= sy, x <= y, overflow, ((x - y) & 0x80) != 0,
                              x == y, x < y};
        machine.memory[0x8001] = y;
        machine.core.regs.pc = 0x8000;
        machine.core.regs.a() = x;
        machine.core.step();
        for (unsigned cc = 0; cc < 16; ++cc) {
            const bool taken = holds[cc & 7] != (cc >= 8);
            // The address after the jump, from which the displacement counts. The jumps do not
            // change the flags, so one comparison serves all 16 conditions.
            const uint16_t next = 0x8102 + 2 * cc;
            machine.core.regs.pc = next - 2;
            ASSERT_EQ(machine.core.step(), taken ? 8u : 4u) << cc << " " << i;
            ASSERT_EQ(machine.core.regs.pc, taken ? next + 0x7E : next) << cc << " " << i;
        }
    }
}

// The flags start clear, so NZ holds, while Z and C do not. For a jump that is not taken, the
// target is the next instruction. "calr" counts from 0x8002, so 0xFFFE leads back to 0x8000. "call
// (sp+1)" uses the stack pointer from before the push.
TEST(Tlcs90Instructions, JumpsAndCalls) {
    struct Jump {
        std::string text;
        std::vector<uint8_t> code;
        uint32_t states;
        uint16_t target;
        bool calls = false;
    };
    for (const Jump& j : {
             Jump{"jp nn", {0x1A, 0x34, 0x12}, 8, 0x1234},
             {"jrl", {0x1B, 0x00, 0x10}, 10, 0x9002},
             {"call nn", {0x1C, 0x34, 0x12}, 14, 0x1234, true},
             {"calr", {0x1D, 0xFE, 0xFF}, 16, 0x8000, true},
             {"jp nz,nn", {0xEB, 0x34, 0x12, 0xCE}, 12, 0x1234},
             {"jp z,nn", {0xEB, 0x34, 0x12, 0xC6}, 10, 0x8004},
             {"jp (ix+5)", {0xF4, 0x05, 0xC8}, 12, data + 5},
             {"call (sp+1)", {0xF6, 0x01, 0xD8}, 18, 0x8001, true},
             {"call c,(hl+a)", {0xF7, 0xD7}, 14, 0x8002},
             {"djnz b", {0x18, 0x10}, 10, 0x8012},
             {"djnz bc", {0x19, 0x10}, 10, 0x8002},
         }) {
        Tlcs90Machine machine;
        std::ranges::copy(j.code, &machine.memory[0x8000]);
        Tlcs90Registers& regs = machine.core.regs;
        regs.ix = data;
        // This makes B 0 and C 1. "djnz b" wraps B to 0xFF and jumps, while "djnz bc" counts to 0
        // and goes on.
        regs.bc = 1;
        EXPECT_EQ(machine.core.step(), j.states) << j.text;
        EXPECT_EQ(regs.pc, j.target) << j.text;
        EXPECT_EQ(regs.sp, j.calls ? 0x7FFE : 0x8000) << j.text;
        if (j.calls) {
            // The return address is the one after the whole instruction. Popping changes the stack
            // pointer, so this comes after its check.
            EXPECT_EQ(machine.core.pop(), 0x8000 + j.code.size()) << j.text;
        }
    }

    Tlcs90Machine machine{0x1C, 0x00, 0x90};        // CALL 0x9000
    machine.put(0x9000, {0xFE, 0xD6, 0xFE, 0xDE});  // RET Z, RET NZ
    // The call takes 14 states. RET Z does not return and takes 6, then RET NZ returns behind the
    // call and takes 14.
    EXPECT_EQ(machine.steps(3), 14u + 6u + 14u);
    EXPECT_EQ(machine.core.regs.pc, 0x8003);
}

}  // namespace
}  // namespace ivra
