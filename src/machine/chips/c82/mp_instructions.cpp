/*
 * Decodes the master processor's instructions by looking up a word's form and opcode in one table.
 * The search goes from top to bottom and takes the first row that matches, so the order of rows
 * matters, and the last row catches whatever the others leave. The same search serves two
 * purposes: c82_mp_instruction() finds the full row for a word, while c82_mp_codes holds the
 * function for each pair of form and opcode, worked out by the compiler. As both come from the
 * same rows, a change to the table reaches both.
 */
#include "machine/chips/c82/mp_instructions.h"

#include <algorithm>
#include <iterator>

#include "machine/chips/c82/mp_floats.h"
#include "machine/chips/c82/mp_integers.h"

namespace ivra {

using namespace c82_mp;

namespace {

// One bit for each form, so that a row can allow several. A form that a row doesn't allow falls
// through to later rows: opcode 8 exists in the short and register forms, but in the long form it
// ends at the last row, as reserved.
constexpr uint8_t in_short = 1, in_register = 2, in_long = 4;
constexpr uint8_t in_two = in_register | in_long, in_all = in_short | in_two;
// The bits of the opcode that a row compares. 0x77 leaves out bit 3, so the row for 96 also takes
// 104, and the row for 103 also takes 111. The last row compares no bits at all.
constexpr uint8_t all_bits = 0x7F, vector_bits = 0x77;
// Gives a name to the last value of a row, which sets small_is_signed. The logic rows leave it
// out, and the loads, branches and additions have it.
constexpr bool is_signed = true;

// These three choose what a shift puts in the bits outside its mask: zeros, the destination's old
// bits, or bits made from the sign.
constexpr auto zero = Outside::Zero;
constexpr auto old = Outside::Old;
constexpr auto sign = Outside::Sign;

// In a name, d and n are the registers at bits 27 and 22, s the operand, e a branch's target, b a bit's
// number, q a condition, c a control register, a an address, r a rotation and its mask. In a mnemonic, p
// stands for the types of floating-point numbers, i for those of a conversion with its rounding, t for a trap
// that can be traced.
constexpr C82MpInstruction table[] = {
    {in_short, all_bits, 0, "ILLOP", illegal},
    {in_two, all_bits, 127, "ILLOP", illegal},
    {in_all, all_bits, 1, "TRAPt s", trap},
    {in_all, all_bits, 2, "CMND s", command},
    {in_all, all_bits, 4, "RDCR d, c", read_control},
    {in_all, all_bits, 5, "SWCR d, c, n", swap_control},
    {in_all, all_bits, 6, "BRCR c", branch_to_control},

    {in_short | in_register, all_bits, 8, "SHIFT.DZ d, r, n", shift<zero, ShiftMask::End>},
    {in_short | in_register, all_bits, 9, "SHIFT.DM d, r, n", shift<old, ShiftMask::End>},
    {in_short | in_register, all_bits, 10, "SHIFT.DS d, r, n", shift<sign, ShiftMask::End>},
    {in_short | in_register, all_bits, 11, "SHIFT.EZ d, r, n", shift<zero, ShiftMask::Moved>},
    {in_short | in_register, all_bits, 12, "SHIFT.EM d, r, n", shift<old, ShiftMask::Moved, true>},
    {in_short | in_register, all_bits, 13, "SHIFT.ES d, r, n", shift<sign, ShiftMask::Moved>},
    {in_short | in_register, all_bits, 14, "SHIFT.IZ d, r, n", shift<zero, ShiftMask::Kept>},
    {in_short | in_register, all_bits, 15, "SHIFT.IM d, r, n", shift<old, ShiftMask::Kept>},

    {in_all, all_bits, 17, "AND d, s, n", logic<1>},
    {in_all, all_bits, 18, "AND.TF d, s, n", logic<2>},  // T: the operand or register as it is, F: inverted
    {in_all, all_bits, 20, "AND.FT d, s, n", logic<4>},
    {in_all, all_bits, 22, "XOR d, s, n", logic<6>},
    {in_all, all_bits, 23, "OR d, s, n", logic<7>},
    {in_all, all_bits, 24, "AND.FF d, s, n", logic<8>},
    {in_all, all_bits, 25, "XNOR d, s, n", logic<9>},
    {in_all, all_bits, 27, "OR.TF d, s, n", logic<11>},
    {in_all, all_bits, 29, "OR.FT d, s, n", logic<13>},
    {in_all, all_bits, 30, "OR.FF d, s, n", logic<14>},

    {in_all, all_bits, 32, "LD.B d, a", load<int8_t, false>, is_signed},
    {in_all, all_bits, 33, "LD.H d, a", load<int16_t, false>, is_signed},
    {in_all, all_bits, 34, "LD d, a", load<uint32_t, false>, is_signed},
    {in_all, all_bits, 35, "LD.D d, a", load<uint64_t, false>, is_signed},
    {in_all, all_bits, 36, "LD.B d, am", load<int8_t, true>, is_signed},
    {in_all, all_bits, 37, "LD.H d, am", load<int16_t, true>, is_signed},
    {in_all, all_bits, 38, "LD d, am", load<uint32_t, true>, is_signed},
    {in_all, all_bits, 39, "LD.D d, am", load<uint64_t, true>, is_signed},
    {in_all, all_bits, 40, "LD.UB d, a", load<uint8_t, false>, is_signed},
    {in_all, all_bits, 41, "LD.UH d, a", load<uint16_t, false>, is_signed},
    {in_all, all_bits, 44, "LD.UB d, am", load<uint8_t, true>, is_signed},
    {in_all, all_bits, 45, "LD.UH d, am", load<uint16_t, true>, is_signed},
    {in_all, all_bits, 48, "ST.B d, a", store<uint8_t, false>, is_signed},
    {in_all, all_bits, 49, "ST.H d, a", store<uint16_t, false>, is_signed},
    {in_all, all_bits, 50, "ST d, a", store<uint32_t, false>, is_signed},
    {in_all, all_bits, 51, "ST.D d, a", store<uint64_t, false>, is_signed},
    {in_all, all_bits, 52, "ST.B d, am", store<uint8_t, true>, is_signed},
    {in_all, all_bits, 53, "ST.H d, am", store<uint16_t, true>, is_signed},
    {in_all, all_bits, 54, "ST d, am", store<uint32_t, true>, is_signed},
    {in_all, all_bits, 55, "ST.D d, am", store<uint64_t, true>, is_signed},
    {in_all, all_bits, 56, "DCACHE a", address<false>, is_signed},
    {in_all, all_bits, 60, "DCACHE am", address<true>, is_signed},

    {in_all, all_bits, 64, "BSR d, e", call<false, false>, is_signed},
    {in_all, all_bits, 65, "BSR.A d, e", call<true, false>, is_signed},
    {in_all, all_bits, 68, "JSR d, s, n", call<false, true>, is_signed},
    {in_all, all_bits, 69, "JSR.A d, s, n", call<true, true>, is_signed},
    {in_all, all_bits, 72, "BBZ b, n, e", branch_on_bit<false, false>, is_signed},
    {in_all, all_bits, 73, "BBZ.A b, n, e", branch_on_bit<true, false>, is_signed},
    {in_all, all_bits, 74, "BBO b, n, e", branch_on_bit<false, true>, is_signed},
    {in_all, all_bits, 75, "BBO.A b, n, e", branch_on_bit<true, true>, is_signed},
    {in_all, all_bits, 76, "BCND q, n, e", branch_on_sign<false>, is_signed},
    {in_all, all_bits, 77, "BCND.A q, n, e", branch_on_sign<true>, is_signed},

    {in_all, all_bits, 80, "CMP d, s, n", compare, is_signed},
    {in_all, all_bits, 88, "ADD d, s, n", add<false, false>, is_signed},
    {in_all, all_bits, 89, "ADDU d, s, n", add<false, true>, is_signed},
    {in_all, all_bits, 90, "SUB d, s, n", add<true, false>, is_signed},
    {in_all, all_bits, 91, "SUBU d, s, n", add<true, true>, is_signed},

    {in_two, vector_bits, 96, "VADD", vector_operation},
    {in_two, vector_bits, 97, "VSUB", vector_operation},
    {in_two, vector_bits, 98, "VMPY", vector_operation},
    {in_two, vector_bits, 99, "VRNDSUB", vector_operation},
    {in_two, vector_bits, 100, "VRND", vector_operation},
    {in_two, vector_bits, 101, "VRNDI", vector_operation},
    {in_two, vector_bits, 102, "VMAC", vector_operation},
    {in_two, vector_bits, 103, "VMSUB", vector_operation},

    {in_two, all_bits, 112, "FADDp d, s, n", scalar_operation},
    {in_two, all_bits, 113, "FSUBp d, s, n", scalar_operation},
    {in_two, all_bits, 114, "FMPYp d, s, n", scalar_operation},
    {in_two, all_bits, 115, "FDIVp d, s, n", scalar_operation},
    {in_two, all_bits, 116, "FRNDi d, s", scalar_operation},
    {in_two, all_bits, 117, "FCMPp d, s, n", scalar_operation},
    {in_two, all_bits, 119, "FSQRTp d, s", scalar_operation},

    {in_two, all_bits, 120, "LMO d, n", leftmost_one},
    {in_two, all_bits, 121, "RMO d, n", rightmost_one},
    {in_two, all_bits, 126, "ESTOP", stop_emulator},
    {in_all, 0, 0, ".WORD w", reserved},
};

// The result of the search is used without a check, so the table must keep a last row that matches
// every form and opcode. A row placed after it would never be found. Opcode 3, for example, has no
// row of its own and gets the last one.
constexpr const C82MpInstruction& row_of(Form form, uint32_t opcode) {
    return *std::ranges::find_if(table, [=](const auto& row) { return row.matches(form, opcode); });
}

}  // namespace

// Searches the table row by row at each call. For just the function, c82_mp_codes needs only two
// array indexes. The returned row is part of the constant table, so the reference stays valid.
const C82MpInstruction& c82_mp_instruction(uint32_t word) {
    return row_of(form_of(word), opcode_of(word));
}

// The compiler fills this in, so it is ready before any code runs, including initializers in other
// source files. It also tries each of the 3 * 128 pairs: if one matched no row, or a form's number
// were not below 3, the program would not compile.
constinit const std::array<std::array<C82MpCode, 128>, 3> c82_mp_codes = [] {
    std::array<std::array<C82MpCode, 128>, 3> codes{};
    for (const Form form : {Form::Short, Form::Register, Form::Long}) {
        for (uint32_t opcode = 0; opcode < 128; ++opcode) {
            const C82MpInstruction& row = row_of(form, opcode);
            // The row's flag is stored as a number, either bit 14 alone or 0. ADD, opcode 88, gets
            // 0x4000, and AND, opcode 17, gets 0.
            codes[static_cast<size_t>(form)][opcode] = {row.function, row.small_is_signed ? 0x4000u : 0};
        }
    }
    return codes;
}();

}  // namespace ivra
