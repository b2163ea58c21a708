#include "machine/chips/arm7/instructions.h"

#include <algorithm>
#include <array>

#include "machine/chips/arm7/control.h"

namespace ivra {

using namespace arm7;

namespace {

// What the lower-case letters in a name stand for:
//
//     d  register at bit 12             l  list of registers
//     n  register at bit 16             i  order of a block transfer: "ia", "db" and so on
//     m  register at bit 0              w  "!" if the base register is updated
//     r  register at bit 8              e  target of a branch
//     o  second operand                 p  status register
//     a  address for LDR and the like   c  comment in a SWI
//     h  address for LDRH and the like  u  the whole word
//     s  "s" if the flags are set       t  "t" for an access in user mode
constexpr Arm7Instruction table[] = {
    {0x0FFFFFF0, 0x012FFF10, "BX m", only<bx>},
    {0x0FBF0FFF, 0x010F0000, "MRS d, p", only<mrs>},
    {0x0FB0FFF0, 0x0120F000, "MSR p, m", only<msr<Form::Lsl>>},
    {0x0FB0F000, 0x0320F000, "MSR p, o", only<msr<Form::Immediate>>},
    {0x0FF00FF0, 0x01000090, "SWP d, m, [n]", only<swap<uint32_t>>},
    {0x0FF00FF0, 0x01400090, "SWPB d, m, [n]", only<swap<uint8_t>>},

    {0x0FE000F0, 0x00000090, "MULs n, m, r", only<multiply<false>>},
    {0x0FE000F0, 0x00200090, "MLAs n, m, r, d", only<multiply<true>>},
    {0x0FE000F0, 0x00800090, "UMULLs d, n, m, r", only<multiply_long<uint64_t, false>>},
    {0x0FE000F0, 0x00A00090, "UMLALs d, n, m, r", only<multiply_long<uint64_t, true>>},
    {0x0FE000F0, 0x00C00090, "SMULLs d, n, m, r", only<multiply_long<int64_t, false>>},
    {0x0FE000F0, 0x00E00090, "SMLALs d, n, m, r", only<multiply_long<int64_t, true>>},

    {0x0E1000F0, 0x000000B0, "STRH d, h", only<transfer_small<store<uint16_t>>>},
    {0x0E1000F0, 0x001000B0, "LDRH d, h", only<transfer_small<load<load_half>>>},
    {0x0E1000F0, 0x001000D0, "LDRSB d, h", only<transfer_small<load<load_signed_byte>>>},
    {0x0E1000F0, 0x001000F0, "LDRSH d, h", only<transfer_small<load<load_signed_half>>>},

    // These words look like data processing, but are undefined.
    {0x0E000090, 0x00000090, "UDF u", only<udf>},
    {0x0D900000, 0x01000000, "UDF u", only<udf>},

    {0x0DE00000, 0x00000000, "ANDs d, n, o", data<and_>},
    {0x0DE00000, 0x00200000, "EORs d, n, o", data<eor>},
    {0x0DE00000, 0x00400000, "SUBs d, n, o", data<sub>},
    {0x0DE00000, 0x00600000, "RSBs d, n, o", data<rsb>},
    {0x0DE00000, 0x00800000, "ADDs d, n, o", data<add>},
    {0x0DE00000, 0x00A00000, "ADCs d, n, o", data<adc>},
    {0x0DE00000, 0x00C00000, "SBCs d, n, o", data<sbc>},
    {0x0DE00000, 0x00E00000, "RSCs d, n, o", data<rsc>},
    {0x0DE00000, 0x01000000, "TST n, o", test<and_>},
    {0x0DE00000, 0x01200000, "TEQ n, o", test<eor>},
    {0x0DE00000, 0x01400000, "CMP n, o", test<sub>},
    {0x0DE00000, 0x01600000, "CMN n, o", test<add>},
    {0x0DE00000, 0x01800000, "ORRs d, n, o", data<orr>},
    {0x0DE00000, 0x01A00000, "MOVs d, o", data<mov>},
    {0x0DE00000, 0x01C00000, "BICs d, n, o", data<bic>},
    {0x0DE00000, 0x01E00000, "MVNs d, o", data<mvn>},

    {0x0E000010, 0x06000010, "UDF u", only<udf>},
    {0x0C500000, 0x04000000, "STRt d, a", transfer<store<uint32_t>>},
    {0x0C500000, 0x04100000, "LDRt d, a", transfer<load<load_word>>},
    {0x0C500000, 0x04400000, "STRBt d, a", transfer<store<uint8_t>>},
    {0x0C500000, 0x04500000, "LDRBt d, a", transfer<load<load_byte>>},
    {0x0E100000, 0x08000000, "STMi nw, l", only<store_block>},
    {0x0E100000, 0x08100000, "LDMi nw, l", only<load_block>},

    {0x0F000000, 0x0A000000, "B e", only<b>},
    {0x0F000000, 0x0B000000, "BL e", only<bl>},
    {0x0F000000, 0x0F000000, "SWI c", only<swi>},
    {0x00000000, 0x00000000, "UDF u", only<udf>},
};

// Searches the table for the whole word. This is only needed for a few instructions, such as BX: the bits in
// arm7_function_number() are not enough to recognise them.
uint32_t search(Arm7Core& arm, uint32_t word) {
    return arm7_instruction(word).function_of(word)(arm, word);
}

constexpr uint32_t number_bits = 0x0FF000F0;

constexpr auto functions = [] {
    std::array<Arm7Function, 4096> made{};
    for (uint32_t number = 0; number < made.size(); ++number) {
        const uint32_t word = (number & 0xFF0) << 16 | (number & 0xF) << 4;
        const Arm7Instruction* row = table;
        while ((word ^ row->value) & row->mask & number_bits) ++row;
        made[number] = row->mask & ~number_bits ? search : row->function_of(word);
    }
    return made;
}();

}  // namespace

const std::array<Arm7Function, 4096> arm7_functions = functions;

const Arm7Instruction& arm7_instruction(uint32_t word) {
    return *std::ranges::find_if(table, [&](const Arm7Instruction& instruction) {
        return (word & instruction.mask) == instruction.value;
    });
}

}  // namespace ivra
