#include "machine/chips/adsp2115/instructions.h"

#include "machine/chips/adsp2115/moves.h"
#include "machine/chips/adsp2115/shifter.h"

namespace ivra {

using namespace adsp2115;

namespace {

using enum Factors;
using enum Memory;
using enum Result;

// Operations of the multiplier and the arithmetic unit, indexed by bits 13 to 17 of an instruction. In their
// names, x and y stand for the operands, m for MR or MF, and a for AR or AF.
constexpr Adsp2115Computation computations[] = {
    {"NOP", nothing},
    {"m = x * y (RND)", multiply<Product, SignedSigned, true>},
    {"m = MR + x * y (RND)", multiply<Sum, SignedSigned, true>},
    {"m = MR - x * y (RND)", multiply<Difference, SignedSigned, true>},
    {"m = x * y (SS)", multiply<Product, SignedSigned>},
    {"m = x * y (SU)", multiply<Product, SignedUnsigned>},
    {"m = x * y (US)", multiply<Product, UnsignedSigned>},
    {"m = x * y (UU)", multiply<Product, UnsignedUnsigned>},
    {"m = MR + x * y (SS)", multiply<Sum, SignedSigned>},
    {"m = MR + x * y (SU)", multiply<Sum, SignedUnsigned>},
    {"m = MR + x * y (US)", multiply<Sum, UnsignedSigned>},
    {"m = MR + x * y (UU)", multiply<Sum, UnsignedUnsigned>},
    {"m = MR - x * y (SS)", multiply<Difference, SignedSigned>},
    {"m = MR - x * y (SU)", multiply<Difference, SignedUnsigned>},
    {"m = MR - x * y (US)", multiply<Difference, UnsignedSigned>},
    {"m = MR - x * y (UU)", multiply<Difference, UnsignedUnsigned>},

    {"a = y", arithmetic<pass_y>},
    {"a = y + 1", arithmetic<increment_y>},
    {"a = x + y + C", arithmetic<add>},
    {"a = x + y", arithmetic<add_without_carry>},
    {"a = NOT y", arithmetic<not_y>},
    {"a = -y", arithmetic<negate_y>},
    {"a = x - y + C - 1", arithmetic<subtract_with_carry>},
    {"a = x - y", arithmetic<subtract>},
    {"a = y - 1", arithmetic<decrement_y>},
    {"a = y - x", arithmetic<subtract_from_y>},
    {"a = y - x + C - 1", arithmetic<subtract_from_y_with_carry>},
    {"a = NOT x", arithmetic<not_x>},
    {"a = x AND y", arithmetic<and_>},
    {"a = x OR y", arithmetic<or_>},
    {"a = x XOR y", arithmetic<xor_>},
    {"a = ABS x", absolute},
};

// Operations of the shifter, indexed by bits 11 to 14 of an instruction. In the disassembly, the operand
// replaces the letter s: "sr = lshift si (hi)". If the instruction contains the shift count, the count
// follows the operand: "sr = lshift si by 5 (hi)".
constexpr Adsp2115Shift shifts[] = {
    {"SR = LSHIFT s (HI)", shift_into_sr<lshift_high>},
    {"SR = SR OR LSHIFT s (HI)", shift_into_sr<lshift_high, true>},
    {"SR = LSHIFT s (LO)", shift_into_sr<lshift_low>},
    {"SR = SR OR LSHIFT s (LO)", shift_into_sr<lshift_low, true>},
    {"SR = ASHIFT s (HI)", shift_into_sr<ashift_high>},
    {"SR = SR OR ASHIFT s (HI)", shift_into_sr<ashift_high, true>},
    {"SR = ASHIFT s (LO)", shift_into_sr<ashift_low>},
    {"SR = SR OR ASHIFT s (LO)", shift_into_sr<ashift_low, true>},
    {"SR = NORM s (HI)", shift_into_sr<norm_high>},
    {"SR = SR OR NORM s (HI)", shift_into_sr<norm_high, true>},
    {"SR = NORM s (LO)", shift_into_sr<norm_low>},
    {"SR = SR OR NORM s (LO)", shift_into_sr<norm_low, true>},
    {"SE = EXP s (HI)", exp_high},
    {"SE = EXP s (HIX)", exp_high_extended},
    {"SE = EXP s (LO)", exp_low},
    {"SB = EXPADJ s", expadj},
};

void compute(Adsp2115& dsp, uint32_t word) {
    adsp2115_computation(word).execute(dsp, word);
}
void shift_by(Adsp2115& dsp, uint32_t word, uint32_t count) {
    const uint16_t value = dsp.regs.bank.r[x_register(word, reg_si, reg_si)];
    adsp2115_shift(word).execute(dsp.regs, value, static_cast<int8_t>(count));
}
void shift(Adsp2115& dsp, uint32_t word) {
    shift_by(dsp, word, dsp.regs.bank.r[reg_se]);
}
void shift_immediate(Adsp2115& dsp, uint32_t word) {
    shift_by(dsp, word, word);
}

// What the small letters in a name stand for:
//
//     o        computation or shift              i     address from the first generator
//     c        condition, such as "if eq"        j, k  address from the second generator
//     l        condition that ends a loop        t, f  address in the instruction
//     p, q     data registers at bits 4 and 0    n, w  number
//     r, z     data registers of two loads       b     changes to pins
//     d, e, g  registers of any group            u     changes to modes
//     h        I register                        v     changes to stacks
constexpr Adsp2115Instruction table[] = {
    {0xFF8000, 0x020000, "cb", change_pins},
    {0xFF8000, 0x028000, "IDLE", idle},
    {0xFF0003, 0x030000, "IF NOT FLAG_IN JUMP f", jump_on_flag_in},
    {0xFF0003, 0x030001, "IF NOT FLAG_IN CALL f", jump_on_flag_in},
    {0xFF0003, 0x030002, "IF FLAG_IN JUMP f", jump_on_flag_in},
    {0xFF0003, 0x030003, "IF FLAG_IN CALL f", jump_on_flag_in},
    {0xFF0000, 0x040000, "v", push_and_pop},
    {0xFF0000, 0x050000, "IF MV SAT MR", saturate_mr},
    {0xFF0000, 0x060000, "DIVS y, x", divide_signs},
    {0xFF0000, 0x070000, "DIVQ x", divide},
    {0xFF0010, 0x090000, "MODIFY (i)", modify},
    {0xFF0010, 0x090010, "MODIFY (j)", modify},
    {0xFF0010, 0x0A0000, "cRTS", return_from},
    {0xFF0010, 0x0A0010, "cRTI", return_from},
    {0xFF0010, 0x0B0000, "cJUMP (h)", jump_indirect},
    {0xFF0010, 0x0B0010, "cCALL (h)", jump_indirect},
    {0xFF0000, 0x0C0000, "u", switch_modes},
    {0xFF0000, 0x0D0000, "d = e", move},
    {0xFF0000, 0x0E0000, "co", conditional<shift>},
    {0xFF6000, 0x0F6000, "NOP", nothing},  // EXP and EXPADJ have no form with a count
    {0xFF0000, 0x0F0000, "o", shift_immediate},
    {0xFF0000, 0x100000, "o, p = q", with_move<shift>},
    {0xFF8000, 0x110000, "o, p = PM(j)", with_load<shift, Program>},
    {0xFF8000, 0x118000, "PM(j) = p, o", with_store<shift, Program>},
    {0xFF8000, 0x120000, "o, p = DM(i)", with_load<shift, Data1>},
    {0xFF8000, 0x128000, "DM(i) = p, o", with_store<shift, Data1>},
    {0xFF8000, 0x130000, "o, p = DM(j)", with_load<shift, Data2>},
    {0xFF8000, 0x138000, "DM(j) = p, o", with_store<shift, Data2>},
    {0xFC0000, 0x140000, "DO t UNTIL l", begin_loop},
    {0xFC0000, 0x180000, "cJUMP t", jump},
    {0xFC0000, 0x1C0000, "cCALL t", call},
    {0xF80000, 0x200000, "co", conditional<compute>},
    {0xF80000, 0x280000, "o, p = q", with_move<compute>},
    {0xF00000, 0x300000, "g = n", load_immediate},
    {0xF00000, 0x400000, "q = w", load_wide_immediate},
    {0xF80000, 0x500000, "o, p = PM(j)", with_load<compute, Program>},
    {0xF80000, 0x580000, "PM(j) = p, o", with_store<compute, Program>},
    {0xF80000, 0x600000, "o, p = DM(i)", with_load<compute, Data1>},
    {0xF80000, 0x680000, "DM(i) = p, o", with_store<compute, Data1>},
    {0xF80000, 0x700000, "o, p = DM(j)", with_load<compute, Data2>},
    {0xF80000, 0x780000, "DM(j) = p, o", with_store<compute, Data2>},
    {0xF00000, 0x800000, "g = DM(t)", load_direct},
    {0xF00000, 0x900000, "DM(t) = g", store_direct},
    {0xF00000, 0xA00000, "DM(i) = w", store_immediate<Data1>},
    {0xF00000, 0xB00000, "DM(j) = w", store_immediate<Data2>},
    {0xC00000, 0xC00000, "o, r = DM(i), z = PM(k)", with_two_loads<compute>},
    {0x000000, 0x000000, "NOP", nothing},
};

constexpr const Adsp2115Instruction& find(uint32_t word, uint32_t bits_that_count) {
    const Adsp2115Instruction* row = table;
    while ((word ^ row->value) & row->mask & bits_that_count) ++row;
    return *row;
}

// The function depends only on the upper 11 bits of an instruction.
constexpr auto functions = [] {
    std::array<Adsp2115Function, 2048> made{};
    for (uint32_t number = 0; number < made.size(); ++number)
        made[number] = find(number << 13, 0xFFE000).execute;
    return made;
}();

}  // namespace

const std::array<Adsp2115Function, 2048> adsp2115_functions = functions;

const Adsp2115Instruction& adsp2115_instruction(uint32_t word) {
    return find(word, 0xFFFFFF);
}
const Adsp2115Computation& adsp2115_computation(uint32_t word) {
    return computations[bits(word, 13, 5)];
}
const Adsp2115Shift& adsp2115_shift(uint32_t word) {
    return shifts[bits(word, 11, 4)];
}

}  // namespace ivra
