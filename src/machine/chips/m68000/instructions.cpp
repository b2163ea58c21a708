#include "machine/chips/m68000/instructions.h"

#include "machine/chips/m68000/computations.h"
#include "machine/chips/m68000/control.h"
#include "machine/chips/m68000/moves.h"

namespace ivra {

using namespace m68000;

namespace {

// The first rows are only for the 68000. m68k/disassembly.h explains the small letters in names.
constexpr M68000Instruction table[] = {
    {0xFFC0, 0x40C0, "MOVE SR,e", DataAlterable, {move_from_sr}},
    {0xFFF8, 0x4E50, "LINK.W Ay,#i", 0, {link}},
    {0xF1C0, 0x4180, "CHK.W e,Dx", Data, {chk}},

#include "machine/chips/m68k/instruction_rows.inc"
};

}  // namespace

const M68000Instruction& m68000_instruction(uint16_t opcode) {
    return find_instruction(table, opcode);
}

const Functions<M68000Core>& m68000_functions() {
    static const auto functions = functions_by_opcode(table);
    return *functions;
}

}  // namespace ivra
