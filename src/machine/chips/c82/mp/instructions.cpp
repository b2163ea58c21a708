#include "machine/chips/c82/mp/instructions.h"

#include <algorithm>
#include <iterator>

#include "machine/chips/c82/mp/arithmetic.h"
#include "machine/chips/c82/mp/control.h"
#include "machine/chips/c82/mp/floats.h"
#include "machine/chips/c82/mp/moves.h"

namespace ivra {

using namespace c82_mp;

namespace {

constexpr uint8_t in_short = 1, in_register = 2, in_long = 4;
constexpr uint8_t in_two = in_register | in_long, in_all = in_short | in_two;
constexpr uint8_t all_bits = 0x7F, vector_bits = 0x77;
constexpr bool is_signed = true;

constexpr auto zero = Outside::Zero;
constexpr auto old = Outside::Old;
constexpr auto sign = Outside::Sign;

// What the lower-case letters in a name stand for:
//
//     d, n  registers at bits 27 and 22     k  how far to rotate
//     s     operand                         w  width of the mask
//     e     target of a branch              f  "r": to the right, "i": with an inverted mask
//     b     number of a bit                 g  " *" if the offset is scaled
//     q     condition                       p  "s" if the trap saves its address
//     c     control register                t  types of the numbers
//     i     the whole word
//
// In vector instructions:
//
//     l     accumulator
//     o     destination: register n or the accumulator
//     v     register n as the destination; left out if the result goes to the accumulator
//     u     register d as the destination; left out if the result goes to the accumulator
//     x     types of the operand and the result
//     z     type of the result, followed by "z" if the calculation uses 0 instead of the accumulator
//     m     load or store at the same time
constexpr C82MpInstruction table[] = {
    {in_short, all_bits, 0, ".WORD i", illegal},
    {in_two, all_bits, 127, ".WORD i", illegal},
    {in_all, all_bits, 1, "TRAPp s", trap},
    {in_all, all_bits, 2, "CMND s", command},
    {in_all, all_bits, 4, "RDCR d, c", read_control},
    {in_all, all_bits, 5, "SWCR d, c, n", swap_control},
    {in_all, all_bits, 6, "BRCR c", branch_to_control},

    {in_short | in_register, all_bits, 8, "ROT0f d, k, w, n", shift<zero, ShiftMask::End>},
    {in_short | in_register, all_bits, 9, "ROT1f d, k, w, n", shift<old, ShiftMask::End>},
    {in_short | in_register, all_bits, 10, "ROT2f d, k, w, n", shift<sign, ShiftMask::End>},
    {in_short | in_register, all_bits, 11, "ROT3f d, k, w, n", shift<zero, ShiftMask::Moved>},
    {in_short | in_register, all_bits, 12, "ROT4f d, k, w, n", shift<old, ShiftMask::Moved, true>},
    {in_short | in_register, all_bits, 13, "ROT5f d, k, w, n", shift<sign, ShiftMask::Moved>},
    {in_short | in_register, all_bits, 14, "ROT6f d, k, w, n", shift<zero, ShiftMask::Kept>},
    {in_short | in_register, all_bits, 15, "ROT7f d, k, w, n", shift<old, ShiftMask::Kept>},

    {in_all, all_bits, 17, "AND d, s, n", logic<1>},
    {in_all, all_bits, 18, "BOOL2 d, s, n", logic<2>},
    {in_all, all_bits, 20, "BOOL4 d, s, n", logic<4>},
    {in_all, all_bits, 22, "XOR d, s, n", logic<6>},
    {in_all, all_bits, 23, "OR d, s, n", logic<7>},
    {in_all, all_bits, 24, "NOR d, s, n", logic<8>},
    {in_all, all_bits, 25, "XNOR d, s, n", logic<9>},
    {in_all, all_bits, 27, "BOOL11 d, s, n", logic<11>},
    {in_all, all_bits, 29, "BOOL13 d, s, n", logic<13>},
    {in_all, all_bits, 30, "NAND d, s, n", logic<14>},

    {in_all, all_bits, 32, "LD.B d, [n + sg]", load<int8_t, false>, is_signed},
    {in_all, all_bits, 33, "LD.H d, [n + sg]", load<int16_t, false>, is_signed},
    {in_all, all_bits, 34, "LD.W d, [n + sg]", load<uint32_t, false>, is_signed},
    {in_all, all_bits, 35, "LD.D d, [n + sg]", load<uint64_t, false>, is_signed},
    {in_all, all_bits, 36, "LD.B d, [n + sg]!", load<int8_t, true>, is_signed},
    {in_all, all_bits, 37, "LD.H d, [n + sg]!", load<int16_t, true>, is_signed},
    {in_all, all_bits, 38, "LD.W d, [n + sg]!", load<uint32_t, true>, is_signed},
    {in_all, all_bits, 39, "LD.D d, [n + sg]!", load<uint64_t, true>, is_signed},
    {in_all, all_bits, 40, "LDU.B d, [n + sg]", load<uint8_t, false>, is_signed},
    {in_all, all_bits, 41, "LDU.H d, [n + sg]", load<uint16_t, false>, is_signed},
    {in_all, all_bits, 44, "LDU.B d, [n + sg]!", load<uint8_t, true>, is_signed},
    {in_all, all_bits, 45, "LDU.H d, [n + sg]!", load<uint16_t, true>, is_signed},
    {in_all, all_bits, 48, "ST.B d, [n + sg]", store<uint8_t, false>, is_signed},
    {in_all, all_bits, 49, "ST.H d, [n + sg]", store<uint16_t, false>, is_signed},
    {in_all, all_bits, 50, "ST.W d, [n + sg]", store<uint32_t, false>, is_signed},
    {in_all, all_bits, 51, "ST.D d, [n + sg]", store<uint64_t, false>, is_signed},
    {in_all, all_bits, 52, "ST.B d, [n + sg]!", store<uint8_t, true>, is_signed},
    {in_all, all_bits, 53, "ST.H d, [n + sg]!", store<uint16_t, true>, is_signed},
    {in_all, all_bits, 54, "ST.W d, [n + sg]!", store<uint32_t, true>, is_signed},
    {in_all, all_bits, 55, "ST.D d, [n + sg]!", store<uint64_t, true>, is_signed},
    {in_all, all_bits, 56, "ADR.B [n + sg]", address<false>, is_signed},
    {in_all, all_bits, 60, "ADR.B [n + sg]!", address<true>, is_signed},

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

    {in_two, vector_bits, 96, "VADDx s, nm", vector_operation<VectorAdd>},
    {in_two, vector_bits, 97, "VSUBx s, nm", vector_operation<VectorSubtract>},
    {in_two, vector_bits, 98, "VMPYx s, nm", vector_operation<VectorMultiply>},
    {in_two, vector_bits, 99, "VDIFz s, vlm", vector_operation<SubtractSum>},
    {in_two, vector_bits, 100, "VCVTx s, om", vector_operation<VectorConvert>},
    {in_two, vector_bits, 101, "VINTx s, nm", vector_operation<ConvertWhole>},
    {in_two, vector_bits, 102, "VMACz us, n, lm", vector_operation<MultiplyAdd>},
    {in_two, vector_bits, 103, "VMSUz us, n, lm", vector_operation<MultiplySubtract>},

    {in_two, all_bits, 112, "FADDt d, s, n", scalar_operation<Add>},
    {in_two, all_bits, 113, "FSUBt d, s, n", scalar_operation<Subtract>},
    {in_two, all_bits, 114, "FMPYt d, s, n", scalar_operation<Multiply>},
    {in_two, all_bits, 115, "FDIVt d, s, n", scalar_operation<Divide>},
    {in_two, all_bits, 116, "FCVTt d, s", scalar_operation<Convert>},
    {in_two, all_bits, 117, "FCMPt d, s, n", scalar_operation<Compare>},
    {in_two, all_bits, 119, "FSQRTt d, s", scalar_operation<SquareRoot>},

    {in_two, all_bits, 120, "LMO d, n", leftmost_one},
    {in_two, all_bits, 121, "RMO d, n", rightmost_one},
    {in_two, all_bits, 126, "ESTOP", stop_emulator},
    {in_all, 0, 0, ".WORD i", reserved},
};

constexpr const C82MpInstruction& row_of(Form form, uint32_t opcode) {
    return *std::ranges::find_if(table, [=](const auto& row) { return row.matches(form, opcode); });
}

}  // namespace

const C82MpInstruction& c82_mp_instruction(uint32_t word) {
    return row_of(form_of(word), opcode_of(word));
}

constinit const std::array<std::array<C82MpCode, 128>, 3> c82_mp_codes = [] {
    std::array<std::array<C82MpCode, 128>, 3> codes{};
    for (const Form form : {Form::Short, Form::Register, Form::Long}) {
        for (uint32_t opcode = 0; opcode < 128; ++opcode) {
            const C82MpInstruction& row = row_of(form, opcode);
            codes[static_cast<size_t>(form)][opcode] = {row.function, row.small_is_signed ? 0x4000u : 0};
        }
    }
    return codes;
}();

}  // namespace ivra
