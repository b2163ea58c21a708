/*
 * Defines which 68020 instruction an opcode stands for. A row of the constant table holds a mask,
 * the opcode bits that must remain after masking, a name, the permitted addressing modes, and
 * either one function or one for each operand size. The lookup of a single row gives the
 * disassembler its name, while the other accessor turns the same rows into functions arranged by
 * opcode, so names and behaviour come from one source. The rows shared with other processors are
 * pasted into the table by an #include, so the functions they name must be visible here, through
 * the headers and the using-directive above the table.
 */
#include "machine/chips/m68020/instructions.h"

#include "machine/chips/m68020/bit_fields.h"
#include "machine/chips/m68020/computations.h"
#include "machine/chips/m68020/control.h"
#include "machine/chips/m68020/moves.h"

namespace ivra {

using namespace m68020;

namespace {

// A 68000 cannot use CMPI with these modes, so they have a row of their own.
constexpr ModeSet PcRelative = modes({PcDisplaced, PcIndexed});
// For bit fields that are only read. (An)+ and -(An) are left out because a field has no operand
// size by which the register could move.
constexpr ModeSet ControlOrData = Control | modes({DataRegister});
// For bit fields that are written back, which rules out PC-relative operands. BFTST accepts those,
// for example, but BFCHG does not.
constexpr ModeSet ControlAlterableOrData = ControlAlterable | modes({DataRegister});

// The first rows are only for the 68020. m68k/disassembly.h and disassembler.cpp explain the small letters in
// names.
constexpr M68020Instruction table[] = {
    {0xFF00, 0x0C00, "CMPI.z #i,e", PcRelative, {cmpi<uint8_t>, cmpi<uint16_t>, cmpi<uint32_t>}},
    {0xFFFF, 0x0CFC, "CAS2.W j", 0, {cas2<uint16_t>}},
    {0xFFFF, 0x0EFC, "CAS2.L j", 0, {cas2<uint32_t>}},
    {0xFFC0, 0x0AC0, "CAS.B h,u,e", MemoryAlterable, {cas<uint8_t>}},
    {0xFFC0, 0x0CC0, "CAS.W h,u,e", MemoryAlterable, {cas<uint16_t>}},
    {0xFFC0, 0x0EC0, "CAS.L h,u,e", MemoryAlterable, {cas<uint32_t>}},
    {0xFFC0, 0x00C0, "CMP2.B e,r|CHK2.B e,r", Control, {compare_with_bounds<uint8_t>}},
    {0xFFC0, 0x02C0, "CMP2.W e,r|CHK2.W e,r", Control, {compare_with_bounds<uint16_t>}},
    {0xFFC0, 0x04C0, "CMP2.L e,r|CHK2.L e,r", Control, {compare_with_bounds<uint32_t>}},
    {0xFF00,
     0x0E00,
     "MOVES.z e,r|MOVES.z r,e",
     MemoryAlterable,
     {privileged<moves<uint8_t>>, privileged<moves<uint16_t>>, privileged<moves<uint32_t>>}},

    {0xFFC0, 0x40C0, "MOVE SR,e", DataAlterable, {privileged<move_from_sr>}},
    {0xFFC0, 0x42C0, "MOVE CCR,e", DataAlterable, {move_from_ccr}},
    {0xFFF8, 0x4808, "LINK.L Ay,#i", 0, {link<uint32_t>}},
    {0xFFF8, 0x49C0, "EXTB.L Dy", 0, {ext<uint8_t, uint32_t>}},
    {0xFFC0, 0x4C00, "MULU.L e,m|MULS.L e,m", Data, {mul_long}},
    {0xFFC0, 0x4C40, "DIVUg.L e,a|DIVSg.L e,a", Data, {div_long}},
    {0xFF00, 0x4A00, "TST.z e", Any & ~DataAlterable, {tst<uint8_t>, tst<uint16_t>, tst<uint32_t>}},
    {0xFFF8, 0x4E50, "LINK.W Ay,#i", 0, {link<uint16_t>}},
    {0xFFFF, 0x4E74, "RTD #iw", 0, {rtd}},
    {0xFFFF, 0x4E7A, "MOVEC k,r", 0, {privileged<movec>}},
    {0xFFFF, 0x4E7B, "MOVEC r,k", 0, {privileged<movec>}},
    {0xF1C0, 0x4100, "CHK.L e,Dx", Data, {chk<uint32_t>}},
    {0xF1C0, 0x4180, "CHK.W e,Dx", Data, {chk<uint16_t>}},

    {0xF0FF, 0x50FA, "TRAPcc.W #i", 0, {trapcc<1>}},
    {0xF0FF, 0x50FB, "TRAPcc.L #i", 0, {trapcc<2>}},
    {0xF0FF, 0x50FC, "TRAPcc", 0, {trapcc<0>}},

    {0xF1F8, 0x8140, "PACK Dy,Dx,#iw", 0, {digits_in_registers<pack_digits>}},
    {0xF1F8, 0x8148, "PACK -(Ay),-(Ax),#iw", 0, {digits_in_memory<pack_digits>}},
    {0xF1F8, 0x8180, "UNPK Dy,Dx,#iw", 0, {digits_in_registers<unpack_digits>}},
    {0xF1F8, 0x8188, "UNPK -(Ay),-(Ax),#iw", 0, {digits_in_memory<unpack_digits>}},

    {0xFFC0, 0xE8C0, "BFTST e{f}", ControlOrData, {look_at_bit_field<bftst>}},
    {0xFFC0, 0xE9C0, "BFEXTU e{f},o", ControlOrData, {look_at_bit_field<bfextu>}},
    {0xFFC0, 0xEAC0, "BFCHG e{f}", ControlAlterableOrData, {change_bit_field<bfchg>}},
    {0xFFC0, 0xEBC0, "BFEXTS e{f},o", ControlOrData, {look_at_bit_field<bfexts>}},
    {0xFFC0, 0xECC0, "BFCLR e{f}", ControlAlterableOrData, {change_bit_field<bfclr>}},
    {0xFFC0, 0xEDC0, "BFFFO e{f},o", ControlOrData, {look_at_bit_field<bfffo>}},
    {0xFFC0, 0xEEC0, "BFSET e{f}", ControlAlterableOrData, {change_bit_field<bfset>}},
    {0xFFC0, 0xEFC0, "BFINS o,e{f}", ControlAlterableOrData, {bfins}},

#include "machine/chips/m68k/instruction_rows.inc"
};

}  // namespace

const M68020Instruction& m68020_instruction(uint16_t opcode) {
    return find_instruction(table, opcode);
}

const Functions<M68020Core>& m68020_functions() {
    // Built during the first call and then kept until the program ends, so later calls are cheap
    // and the returned reference stays valid.
    static const auto functions = functions_by_opcode(table);
    return *functions;
}

}  // namespace ivra
