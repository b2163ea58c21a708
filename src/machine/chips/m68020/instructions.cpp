#include "machine/chips/m68020/instructions.h"

#include "machine/chips/m68020/bit_fields.h"
#include "machine/chips/m68020/computations.h"
#include "machine/chips/m68020/control.h"
#include "machine/chips/m68020/moves.h"

namespace ivra {

using namespace m68020;

namespace {

constexpr ModeSet ControlOrData = Control | modes({DataRegister});
constexpr ModeSet ControlAlterableOrData = ControlAlterable | modes({DataRegister});

// An instruction for bytes, words and longs.
#define EACH_SIZE(instruction) instruction<uint8_t>, instruction<uint16_t>, instruction<uint32_t>
#define EACH_SIZE_OF(instruction, operation)                                              \
    instruction<uint8_t, operation<uint8_t>>, instruction<uint16_t, operation<uint16_t>>, \
        instruction<uint32_t, operation<uint32_t>>

// What the small letters of a name stand for is told in the disassemblers.
constexpr M68020Instruction table[] = {
    {0xFFFF, 0x003C, "ORI #ib,CCR", 0, {immediate_to_status<write_ccr, bit_or<uint16_t>>}},
    {0xFFFF, 0x007C, "ORI #iw,SR", 0, {privileged<immediate_to_status<write_sr, bit_or<uint16_t>>>}},
    {0xFFFF, 0x023C, "ANDI #ib,CCR", 0, {immediate_to_status<write_ccr, bit_and<uint16_t>>}},
    {0xFFFF, 0x027C, "ANDI #iw,SR", 0, {privileged<immediate_to_status<write_sr, bit_and<uint16_t>>>}},
    {0xFFFF, 0x0A3C, "EORI #ib,CCR", 0, {immediate_to_status<write_ccr, bit_xor<uint16_t>>}},
    {0xFFFF, 0x0A7C, "EORI #iw,SR", 0, {privileged<immediate_to_status<write_sr, bit_xor<uint16_t>>>}},
    {0xFF00, 0x0000, "ORI.z #i,e", DataAlterable, {EACH_SIZE_OF(immediate_to_operand, bit_or)}},
    {0xFF00, 0x0200, "ANDI.z #i,e", DataAlterable, {EACH_SIZE_OF(immediate_to_operand, bit_and)}},
    {0xFF00, 0x0400, "SUBI.z #i,e", DataAlterable, {EACH_SIZE_OF(immediate_to_operand, subtract)}},
    {0xFF00, 0x0600, "ADDI.z #i,e", DataAlterable, {EACH_SIZE_OF(immediate_to_operand, add)}},
    {0xFF00, 0x0A00, "EORI.z #i,e", DataAlterable, {EACH_SIZE_OF(immediate_to_operand, bit_xor)}},
    {0xFF00, 0x0C00, "CMPI.z #i,e", Data & ~modes({Immediate}), {EACH_SIZE(cmpi)}},
    {0xFFC0, 0x0800, "BTST #ib,e", Data & ~modes({Immediate}), {bit_by_immediate<test_bit>}},
    {0xFFC0, 0x0840, "BCHG #ib,e", DataAlterable, {bit_by_immediate<change_bit<flip_bit>>}},
    {0xFFC0, 0x0880, "BCLR #ib,e", DataAlterable, {bit_by_immediate<change_bit<clear_bit>>}},
    {0xFFC0, 0x08C0, "BSET #ib,e", DataAlterable, {bit_by_immediate<change_bit<set_bit>>}},
    {0xF1F8, 0x0108, "MOVEP.W p(Ay),Dx", 0, {movep_from_memory<uint16_t>}},
    {0xF1F8, 0x0148, "MOVEP.L p(Ay),Dx", 0, {movep_from_memory<uint32_t>}},
    {0xF1F8, 0x0188, "MOVEP.W Dx,p(Ay)", 0, {movep_to_memory<uint16_t>}},
    {0xF1F8, 0x01C8, "MOVEP.L Dx,p(Ay)", 0, {movep_to_memory<uint32_t>}},
    {0xF1C0, 0x0100, "BTST Dx,e", Data, {bit_by_register<test_bit>}},
    {0xF1C0, 0x0140, "BCHG Dx,e", DataAlterable, {bit_by_register<change_bit<flip_bit>>}},
    {0xF1C0, 0x0180, "BCLR Dx,e", DataAlterable, {bit_by_register<change_bit<clear_bit>>}},
    {0xF1C0, 0x01C0, "BSET Dx,e", DataAlterable, {bit_by_register<change_bit<set_bit>>}},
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

    {0xF1C0, 0x2040, "MOVEA.L e,Ax", Any, {movea<uint32_t>}},
    {0xF1C0, 0x3040, "MOVEA.W e,Ax", Any, {movea<uint16_t>}},
    {0xF000, 0x1000, "MOVE.B e,d", Data, {move<uint8_t>}, DataAlterable},
    {0xF000, 0x2000, "MOVE.L e,d", Any, {move<uint32_t>}, DataAlterable},
    {0xF000, 0x3000, "MOVE.W e,d", Any, {move<uint16_t>}, DataAlterable},

    {0xFFC0, 0x40C0, "MOVE SR,e", DataAlterable, {privileged<move_from_sr>}},
    {0xFFC0, 0x42C0, "MOVE CCR,e", DataAlterable, {move_from_ccr}},
    {0xFFC0, 0x44C0, "MOVE e,CCR", Data, {move_to_status<write_ccr>}},
    {0xFFC0, 0x46C0, "MOVE e,SR", Data, {privileged<move_to_status<write_sr>>}},
    {0xFF00, 0x4000, "NEGX.z e", DataAlterable, {EACH_SIZE_OF(change, negate_extended)}},
    {0xFF00, 0x4200, "CLR.z e", DataAlterable, {EACH_SIZE(clr)}},
    {0xFF00, 0x4400, "NEG.z e", DataAlterable, {EACH_SIZE_OF(change, negate)}},
    {0xFF00, 0x4600, "NOT.z e", DataAlterable, {EACH_SIZE_OF(change, invert)}},
    {0xFFF8, 0x4808, "LINK.L Ay,#i", 0, {link<uint32_t>}},
    {0xFFF8, 0x4840, "SWAP Dy", 0, {swap}},
    {0xFFF8, 0x4880, "EXT.W Dy", 0, {ext<uint8_t, uint16_t>}},
    {0xFFF8, 0x48C0, "EXT.L Dy", 0, {ext<uint16_t, uint32_t>}},
    {0xFFF8, 0x49C0, "EXTB.L Dy", 0, {ext<uint8_t, uint32_t>}},
    {0xFFC0, 0x4800, "NBCD e", DataAlterable, {change<uint8_t, negate_decimal>}},
    {0xFFC0, 0x4840, "PEA e", Control, {pea}},
    {0xFFF8, 0x48A0, "MOVEM.W l,e", modes({Decrement}), {movem_before<uint16_t>}},
    {0xFFF8, 0x48E0, "MOVEM.L l,e", modes({Decrement}), {movem_before<uint32_t>}},
    {0xFFC0, 0x4880, "MOVEM.W l,e", ControlAlterable, {movem_to_memory<uint16_t>}},
    {0xFFC0, 0x48C0, "MOVEM.L l,e", ControlAlterable, {movem_to_memory<uint32_t>}},
    {0xFFC0, 0x4C80, "MOVEM.W e,l", Control | modes({Increment}), {movem_from_memory<uint16_t>}},
    {0xFFC0, 0x4CC0, "MOVEM.L e,l", Control | modes({Increment}), {movem_from_memory<uint32_t>}},
    {0xFFC0, 0x4C00, "MULU.L e,m|MULS.L e,m", Data, {mul_long}},
    {0xFFC0, 0x4C40, "DIVUg.L e,a|DIVSg.L e,a", Data, {div_long}},
    {0xFFC0, 0x4AC0, "TAS e", DataAlterable, {tas}},
    {0xFF00, 0x4A00, "TST.z e", Any, {EACH_SIZE(tst)}},
    {0xFFF0, 0x4E40, "TRAP #v", 0, {trap}},
    {0xFFF8, 0x4E50, "LINK.W Ay,#i", 0, {link<uint16_t>}},
    {0xFFF8, 0x4E58, "UNLK Ay", 0, {unlk}},
    {0xFFF8, 0x4E60, "MOVE Ay,USP", 0, {privileged<move_to_usp>}},
    {0xFFF8, 0x4E68, "MOVE USP,Ay", 0, {privileged<move_from_usp>}},
    {0xFFFF, 0x4E70, "RESET", 0, {privileged<reset>}},
    {0xFFFF, 0x4E71, "NOP", 0, {nop}},
    {0xFFFF, 0x4E72, "STOP #iw", 0, {privileged<stop>}},
    {0xFFFF, 0x4E73, "RTE", 0, {privileged<rte>}},
    {0xFFFF, 0x4E74, "RTD #iw", 0, {rtd}},
    {0xFFFF, 0x4E75, "RTS", 0, {rts}},
    {0xFFFF, 0x4E76, "TRAPV", 0, {trapv}},
    {0xFFFF, 0x4E77, "RTR", 0, {rtr}},
    {0xFFFF, 0x4E7A, "MOVEC k,r", 0, {privileged<movec>}},
    {0xFFFF, 0x4E7B, "MOVEC r,k", 0, {privileged<movec>}},
    {0xFFC0, 0x4E80, "JSR e", Control, {jsr}},
    {0xFFC0, 0x4EC0, "JMP e", Control, {jmp}},
    {0xF1C0, 0x4100, "CHK.L e,Dx", Data, {chk<uint32_t>}},
    {0xF1C0, 0x4180, "CHK.W e,Dx", Data, {chk<uint16_t>}},
    {0xF1C0, 0x41C0, "LEA e,Ax", Control, {lea}},

    {0xF0F8, 0x50C8, "DBcc Dy,t", 0, {dbcc}},
    {0xF0FF, 0x50FA, "TRAPcc.W #i", 0, {trapcc<1>}},
    {0xF0FF, 0x50FB, "TRAPcc.L #i", 0, {trapcc<2>}},
    {0xF0FF, 0x50FC, "TRAPcc", 0, {trapcc<0>}},
    {0xF0C0, 0x50C0, "Scc e", DataAlterable, {scc}},
    {0xF138, 0x5008, "ADDQ.z #q,Ay", 0, {nullptr, quick_to_address<1>, quick_to_address<1>}},
    {0xF138, 0x5108, "SUBQ.z #q,Ay", 0, {nullptr, quick_to_address<-1>, quick_to_address<-1>}},
    {0xF100, 0x5000, "ADDQ.z #q,e", DataAlterable, {EACH_SIZE_OF(quick_to_operand, add)}},
    {0xF100, 0x5100, "SUBQ.z #q,e", DataAlterable, {EACH_SIZE_OF(quick_to_operand, subtract)}},

    {0xFF00, 0x6000, "BRA b", 0, {bra}},
    {0xFF00, 0x6100, "BSR b", 0, {bsr}},
    {0xF000, 0x6000, "Bcc b", 0, {bcc}},
    {0xF100, 0x7000, "MOVEQ #s,Dx", 0, {moveq}},

    {0xF1C0, 0x80C0, "DIVU.W e,Dx", Data, {div_word<false>}},
    {0xF1C0, 0x81C0, "DIVS.W e,Dx", Data, {div_word<true>}},
    {0xF1F8, 0x8100, "SBCD Dy,Dx", 0, {register_piece<uint8_t, subtract_decimal>}},
    {0xF1F8, 0x8108, "SBCD -(Ay),-(Ax)", 0, {memory_piece<uint8_t, subtract_decimal>}},
    {0xF1F8, 0x8140, "PACK Dy,Dx,#iw", 0, {digits_in_registers<pack_digits>}},
    {0xF1F8, 0x8148, "PACK -(Ay),-(Ax),#iw", 0, {digits_in_memory<pack_digits>}},
    {0xF1F8, 0x8180, "UNPK Dy,Dx,#iw", 0, {digits_in_registers<unpack_digits>}},
    {0xF1F8, 0x8188, "UNPK -(Ay),-(Ax),#iw", 0, {digits_in_memory<unpack_digits>}},
    {0xF100, 0x8000, "OR.z e,Dx", Data, {EACH_SIZE_OF(operand_to_register, bit_or)}},
    {0xF100, 0x8100, "OR.z Dx,e", MemoryAlterable, {EACH_SIZE_OF(register_to_operand, bit_or)}},

    {0xF1C0, 0x90C0, "SUBA.W e,Ax", Any, {operand_to_address<uint16_t, -1>}},
    {0xF1C0, 0x91C0, "SUBA.L e,Ax", Any, {operand_to_address<uint32_t, -1>}},
    {0xF138, 0x9100, "SUBX.z Dy,Dx", 0, {EACH_SIZE_OF(register_piece, subtract_extended)}},
    {0xF138, 0x9108, "SUBX.z -(Ay),-(Ax)", 0, {EACH_SIZE_OF(memory_piece, subtract_extended)}},
    {0xF100, 0x9000, "SUB.z e,Dx", Any, {EACH_SIZE_OF(operand_to_register, subtract)}},
    {0xF100, 0x9100, "SUB.z Dx,e", MemoryAlterable, {EACH_SIZE_OF(register_to_operand, subtract)}},

    {0xF1C0, 0xB0C0, "CMPA.W e,Ax", Any, {cmpa<uint16_t>}},
    {0xF1C0, 0xB1C0, "CMPA.L e,Ax", Any, {cmpa<uint32_t>}},
    {0xF138, 0xB108, "CMPM.z (Ay)+,(Ax)+", 0, {EACH_SIZE(cmpm)}},
    {0xF100, 0xB000, "CMP.z e,Dx", Any, {EACH_SIZE(cmp)}},
    {0xF100, 0xB100, "EOR.z Dx,e", DataAlterable, {EACH_SIZE_OF(register_to_operand, bit_xor)}},

    {0xF1C0, 0xC0C0, "MULU.W e,Dx", Data, {mulu}},
    {0xF1C0, 0xC1C0, "MULS.W e,Dx", Data, {muls}},
    {0xF1F8, 0xC100, "ABCD Dy,Dx", 0, {register_piece<uint8_t, add_decimal>}},
    {0xF1F8, 0xC108, "ABCD -(Ay),-(Ax)", 0, {memory_piece<uint8_t, add_decimal>}},
    {0xF1F8, 0xC140, "EXG Dx,Dy", 0, {exg<0, 0>}},
    {0xF1F8, 0xC148, "EXG Ax,Ay", 0, {exg<8, 8>}},
    {0xF1F8, 0xC188, "EXG Dx,Ay", 0, {exg<0, 8>}},
    {0xF100, 0xC000, "AND.z e,Dx", Data, {EACH_SIZE_OF(operand_to_register, bit_and)}},
    {0xF100, 0xC100, "AND.z Dx,e", MemoryAlterable, {EACH_SIZE_OF(register_to_operand, bit_and)}},

    {0xF1C0, 0xD0C0, "ADDA.W e,Ax", Any, {operand_to_address<uint16_t, 1>}},
    {0xF1C0, 0xD1C0, "ADDA.L e,Ax", Any, {operand_to_address<uint32_t, 1>}},
    {0xF138, 0xD100, "ADDX.z Dy,Dx", 0, {EACH_SIZE_OF(register_piece, add_extended)}},
    {0xF138, 0xD108, "ADDX.z -(Ay),-(Ax)", 0, {EACH_SIZE_OF(memory_piece, add_extended)}},
    {0xF100, 0xD000, "ADD.z e,Dx", Any, {EACH_SIZE_OF(operand_to_register, add)}},
    {0xF100, 0xD100, "ADD.z Dx,e", MemoryAlterable, {EACH_SIZE_OF(register_to_operand, add)}},

    {0xFFC0, 0xE0C0, "ASR e", MemoryAlterable, {shift_memory<asr>}},
    {0xFFC0, 0xE1C0, "ASL e", MemoryAlterable, {shift_memory<asl>}},
    {0xFFC0, 0xE2C0, "LSR e", MemoryAlterable, {shift_memory<lsr>}},
    {0xFFC0, 0xE3C0, "LSL e", MemoryAlterable, {shift_memory<lsl>}},
    {0xFFC0, 0xE4C0, "ROXR e", MemoryAlterable, {shift_memory<roxr>}},
    {0xFFC0, 0xE5C0, "ROXL e", MemoryAlterable, {shift_memory<roxl>}},
    {0xFFC0, 0xE6C0, "ROR e", MemoryAlterable, {shift_memory<ror>}},
    {0xFFC0, 0xE7C0, "ROL e", MemoryAlterable, {shift_memory<rol>}},
    {0xFFC0, 0xE8C0, "BFTST e{f}", ControlOrData, {look_at_bit_field<bftst>}},
    {0xFFC0, 0xE9C0, "BFEXTU e{f},o", ControlOrData, {look_at_bit_field<bfextu>}},
    {0xFFC0, 0xEAC0, "BFCHG e{f}", ControlAlterableOrData, {change_bit_field<bfchg>}},
    {0xFFC0, 0xEBC0, "BFEXTS e{f},o", ControlOrData, {look_at_bit_field<bfexts>}},
    {0xFFC0, 0xECC0, "BFCLR e{f}", ControlAlterableOrData, {change_bit_field<bfclr>}},
    {0xFFC0, 0xEDC0, "BFFFO e{f},o", ControlOrData, {look_at_bit_field<bfffo>}},
    {0xFFC0, 0xEEC0, "BFSET e{f}", ControlAlterableOrData, {change_bit_field<bfset>}},
    {0xFFC0, 0xEFC0, "BFINS o,e{f}", ControlAlterableOrData, {bfins}},
    {0xF118, 0xE000, "ASR.z n,Dy", 0, {EACH_SIZE_OF(shift_register, asr)}},
    {0xF118, 0xE100, "ASL.z n,Dy", 0, {EACH_SIZE_OF(shift_register, asl)}},
    {0xF118, 0xE008, "LSR.z n,Dy", 0, {EACH_SIZE_OF(shift_register, lsr)}},
    {0xF118, 0xE108, "LSL.z n,Dy", 0, {EACH_SIZE_OF(shift_register, lsl)}},
    {0xF118, 0xE010, "ROXR.z n,Dy", 0, {EACH_SIZE_OF(shift_register, roxr)}},
    {0xF118, 0xE110, "ROXL.z n,Dy", 0, {EACH_SIZE_OF(shift_register, roxl)}},
    {0xF118, 0xE018, "ROR.z n,Dy", 0, {EACH_SIZE_OF(shift_register, ror)}},
    {0xF118, 0xE118, "ROL.z n,Dy", 0, {EACH_SIZE_OF(shift_register, rol)}},

    {0xF000, 0xA000, "LINE A", 0, {refuse<vector_line_a>}},
    {0xF000, 0xF000, "LINE F", 0, {refuse<vector_line_f>}},
    {0x0000, 0x0000, "ILLEGAL", 0, {refuse<vector_illegal>}},
};
#undef EACH_SIZE
#undef EACH_SIZE_OF

}  // namespace

const M68020Instruction& m68020_instruction(uint16_t opcode) {
    return m68k::find_instruction(table, opcode);
}

const m68k::Functions<M68020Core>& m68020_functions() {
    static const auto functions = m68k::functions_by_opcode(table);
    return *functions;
}

}  // namespace ivra
