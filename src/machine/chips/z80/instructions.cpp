/*
 * Looks up each opcode in a table and runs the function in its row. The tables are expanded at
 * compile time into 256 row pointers per group, so finding a row is one array access. A prefix is
 * a row like the others: its function fetches the next opcode and goes through `run` again, so DD
 * CB passes through `index_prefix` and then `bit_group`. For DD and FD, the row's `hl` decides
 * whether HL is exchanged with the index register or an address is put in WZ and `displaced` is
 * set, which tells the instruction functions to use that address instead of HL.
 */
#include "machine/chips/z80/instructions.h"

#include <array>

#include "machine/chips/z80/arithmetic.h"
#include "machine/chips/z80/control.h"
#include "machine/chips/z80/moves.h"
#include "machine/chips/z80/z80.h"

namespace ivra {

using namespace z80;

namespace {

// Declared ahead because the base table points to these functions, while they in turn need the
// finished tables.
void bit_group(Z80Core& z80, uint8_t);
void extended_group(Z80Core& z80, uint8_t);
void index_prefix(Z80Core& z80, uint8_t prefix);

// --- The tables. In a name, lower-case letters stand for operands:
//
//   d, s   the registers in bits 3 to 5 (d) and 0 to 2 (s)
//   pp     the register pair in bits 4 and 5
//   cc, b  a condition (cc), and a bit's number (b)
//   n, nn  a byte (n), and a word (nn)
//   e, t   the target of a relative jump (e), and of RST (t)
//   m      an interrupt mode

using enum Z80Hl;
using Regs = Z80Registers;

// The first matching row wins, so special cases must stand above general ones. 0x76 is HALT, but
// 0x76 & 0xC7 = 0x46 also fits "LD d,(HL)", and 0x76 & 0xF8 = 0x70 fits "LD (HL),s". The `hl`
// column must follow what the chip does, not the name: "JP (HL)" is Register since it jumps to HL
// itself and has no displacement, and "EX DE,HL" is Unused since a prefix leaves it alone.
constexpr Z80Instruction base_table[] = {
    {0xFF, 0x00, "NOP", 4, Unused, nop},
    {0xFF, 0x76, "HALT", 4, Unused, halt},
    {0xC7, 0x46, "LD d,(HL)", 7, Memory, load_register<at_hl>},
    {0xF8, 0x70, "LD (HL),s", 7, Memory, store_at_hl},
    {0xC0, 0x40, "LD d,s", 4, Register, load_register<source>},
    {0xFF, 0x36, "LD (HL),n", 10, Memory, store_immediate_at_hl},
    {0xC7, 0x06, "LD d,n", 7, Register, load_register<immediate>},
    {0xFF, 0x0A, "LD A,(BC)", 7, Unused, load_a_at<&Regs::bc>},
    {0xFF, 0x1A, "LD A,(DE)", 7, Unused, load_a_at<&Regs::de>},
    {0xFF, 0x3A, "LD A,(nn)", 13, Unused, load_a},
    {0xFF, 0x02, "LD (BC),A", 7, Unused, store_a_at<&Regs::bc>},
    {0xFF, 0x12, "LD (DE),A", 7, Unused, store_a_at<&Regs::de>},
    {0xFF, 0x32, "LD (nn),A", 13, Unused, store_a},
    {0xCF, 0x01, "LD pp,nn", 10, Register, load_pair},
    {0xFF, 0x2A, "LD HL,(nn)", 16, Register, load_pair_at},
    {0xFF, 0x22, "LD (nn),HL", 16, Register, store_pair_at},
    {0xFF, 0xF9, "LD SP,HL", 6, Register, load_sp},
    {0xFF, 0xC5, "PUSH BC", 11, Unused, push_pair<&Regs::bc>},
    {0xFF, 0xD5, "PUSH DE", 11, Unused, push_pair<&Regs::de>},
    {0xFF, 0xE5, "PUSH HL", 11, Register, push_pair<&Regs::hl>},
    {0xFF, 0xF5, "PUSH AF", 11, Unused, push_pair<&Regs::af>},
    {0xFF, 0xC1, "POP BC", 10, Unused, pop_pair<&Regs::bc>},
    {0xFF, 0xD1, "POP DE", 10, Unused, pop_pair<&Regs::de>},
    {0xFF, 0xE1, "POP HL", 10, Register, pop_pair<&Regs::hl>},
    {0xFF, 0xF1, "POP AF", 10, Unused, pop_pair<&Regs::af>},
    {0xFF, 0x08, "EX AF,AF'", 4, Unused, exchange_af},
    {0xFF, 0xEB, "EX DE,HL", 4, Unused, exchange_de_hl},
    {0xFF, 0xD9, "EXX", 4, Unused, exchange_sets},
    {0xFF, 0xE3, "EX (SP),HL", 19, Register, exchange_stack_hl},
    {0xFF, 0xDB, "IN A,(n)", 11, Unused, in_a},
    {0xFF, 0xD3, "OUT (n),A", 11, Unused, out_a},

    {0xFF, 0x86, "ADD A,(HL)", 7, Memory, with_a<add, at_hl>},
    {0xFF, 0x8E, "ADC A,(HL)", 7, Memory, with_a<adc, at_hl>},
    {0xFF, 0x96, "SUB (HL)", 7, Memory, with_a<sub, at_hl>},
    {0xFF, 0x9E, "SBC A,(HL)", 7, Memory, with_a<sbc, at_hl>},
    {0xFF, 0xA6, "AND (HL)", 7, Memory, with_a<and_, at_hl>},
    {0xFF, 0xAE, "XOR (HL)", 7, Memory, with_a<xor_, at_hl>},
    {0xFF, 0xB6, "OR (HL)", 7, Memory, with_a<or_, at_hl>},
    {0xFF, 0xBE, "CP (HL)", 7, Memory, with_a<cp, at_hl>},
    {0xF8, 0x80, "ADD A,s", 4, Register, with_a<add, source>},
    {0xF8, 0x88, "ADC A,s", 4, Register, with_a<adc, source>},
    {0xF8, 0x90, "SUB s", 4, Register, with_a<sub, source>},
    {0xF8, 0x98, "SBC A,s", 4, Register, with_a<sbc, source>},
    {0xF8, 0xA0, "AND s", 4, Register, with_a<and_, source>},
    {0xF8, 0xA8, "XOR s", 4, Register, with_a<xor_, source>},
    {0xF8, 0xB0, "OR s", 4, Register, with_a<or_, source>},
    {0xF8, 0xB8, "CP s", 4, Register, with_a<cp, source>},
    {0xFF, 0xC6, "ADD A,n", 7, Unused, with_a<add, immediate>},
    {0xFF, 0xCE, "ADC A,n", 7, Unused, with_a<adc, immediate>},
    {0xFF, 0xD6, "SUB n", 7, Unused, with_a<sub, immediate>},
    {0xFF, 0xDE, "SBC A,n", 7, Unused, with_a<sbc, immediate>},
    {0xFF, 0xE6, "AND n", 7, Unused, with_a<and_, immediate>},
    {0xFF, 0xEE, "XOR n", 7, Unused, with_a<xor_, immediate>},
    {0xFF, 0xF6, "OR n", 7, Unused, with_a<or_, immediate>},
    {0xFF, 0xFE, "CP n", 7, Unused, with_a<cp, immediate>},
    {0xFF, 0x34, "INC (HL)", 11, Memory, change_at_hl<inc>},
    {0xFF, 0x35, "DEC (HL)", 11, Memory, change_at_hl<dec>},
    {0xC7, 0x04, "INC d", 4, Register, change_register<inc, 3>},
    {0xC7, 0x05, "DEC d", 4, Register, change_register<dec, 3>},
    {0xFF, 0x07, "RLCA", 4, Unused, rotate_a<rlc>},
    {0xFF, 0x0F, "RRCA", 4, Unused, rotate_a<rrc>},
    {0xFF, 0x17, "RLA", 4, Unused, rotate_a<rl>},
    {0xFF, 0x1F, "RRA", 4, Unused, rotate_a<rr>},
    {0xFF, 0x27, "DAA", 4, Unused, daa},
    {0xFF, 0x2F, "CPL", 4, Unused, cpl},
    {0xFF, 0x37, "SCF", 4, Unused, scf},
    {0xFF, 0x3F, "CCF", 4, Unused, ccf},
    {0xCF, 0x09, "ADD HL,pp", 11, Register, add_hl},
    {0xCF, 0x03, "INC pp", 6, Register, change_pair<1>},
    {0xCF, 0x0B, "DEC pp", 6, Register, change_pair<-1>},

    {0xFF, 0xC3, "JP nn", 10, Unused, jp},
    {0xC7, 0xC2, "JP cc,nn", 10, Unused, jp_condition},
    {0xFF, 0xE9, "JP (HL)", 4, Register, jp_hl},
    {0xFF, 0x18, "JR e", 12, Unused, jr},
    {0xE7, 0x20, "JR cc,e", 7, Unused, jr_condition},
    {0xFF, 0x10, "DJNZ e", 8, Unused, djnz},
    {0xFF, 0xCD, "CALL nn", 17, Unused, call},
    {0xC7, 0xC4, "CALL cc,nn", 10, Unused, call_condition},
    {0xC7, 0xC7, "RST t", 11, Unused, rst},
    {0xFF, 0xC9, "RET", 10, Unused, ret},
    {0xC7, 0xC0, "RET cc", 5, Unused, ret_condition},
    {0xFF, 0xF3, "DI", 4, Unused, di},
    {0xFF, 0xFB, "EI", 4, Unused, ei},

    // 0 cycles, since the functions for prefixes add the time themselves.
    {0xFF, 0xCB, "", 0, Memory, bit_group},
    {0xFF, 0xED, "", 0, Unused, extended_group},
    {0xDF, 0xDD, "", 0, Unused, index_prefix},
};

// The rows for (HL) come first, because the rows for "s" match them too: 0x46 fits both "BIT
// b,(HL)" and "BIT b,s". The cycles include the 4 for the CB prefix, whose own row in the base
// table has 0.
constexpr Z80Instruction bit_table[] = {
    {0xFF, 0x06, "RLC (HL)", 15, Memory, change_bits_at_hl<rlc>},
    {0xFF, 0x0E, "RRC (HL)", 15, Memory, change_bits_at_hl<rrc>},
    {0xFF, 0x16, "RL (HL)", 15, Memory, change_bits_at_hl<rl>},
    {0xFF, 0x1E, "RR (HL)", 15, Memory, change_bits_at_hl<rr>},
    {0xFF, 0x26, "SLA (HL)", 15, Memory, change_bits_at_hl<sla>},
    {0xFF, 0x2E, "SRA (HL)", 15, Memory, change_bits_at_hl<sra>},
    {0xFF, 0x36, "SLL (HL)", 15, Memory, change_bits_at_hl<sll>},
    {0xFF, 0x3E, "SRL (HL)", 15, Memory, change_bits_at_hl<srl>},
    {0xC7, 0x46, "BIT b,(HL)", 12, Memory, bit_at_hl},
    {0xC7, 0x86, "RES b,(HL)", 15, Memory, change_bits_at_hl<res>},
    {0xC7, 0xC6, "SET b,(HL)", 15, Memory, change_bits_at_hl<set>},
    {0xF8, 0x00, "RLC s", 8, Unused, change_register<rlc, 0>},
    {0xF8, 0x08, "RRC s", 8, Unused, change_register<rrc, 0>},
    {0xF8, 0x10, "RL s", 8, Unused, change_register<rl, 0>},
    {0xF8, 0x18, "RR s", 8, Unused, change_register<rr, 0>},
    {0xF8, 0x20, "SLA s", 8, Unused, change_register<sla, 0>},
    {0xF8, 0x28, "SRA s", 8, Unused, change_register<sra, 0>},
    {0xF8, 0x30, "SLL s", 8, Unused, change_register<sll, 0>},
    {0xF8, 0x38, "SRL s", 8, Unused, change_register<srl, 0>},
    {0xC0, 0x40, "BIT b,s", 8, Unused, bit_register},
    {0xC0, 0x80, "RES b,s", 8, Unused, change_register<res, 0>},
    {0xC0, 0xC0, "SET b,s", 8, Unused, change_register<set, 0>},
};

// "IN F,(C)" and "OUT (C),0" must precede the general IN and OUT rows: their bits 3 to 5 hold 6,
// and `Z80Registers::byte(6)` is F, so `in_register` would overwrite the flags with the input.
// RETI precedes RETN because 0x4D & 0xC7 = 0x45. The last row has mask 0 and matches everything,
// so it must stay last; it turns the remaining opcodes into an 8-cycle NOP.
constexpr Z80Instruction extended_table[] = {
    {0xFF, 0x70, "IN F,(C)", 12, Unused, in_flags},
    {0xFF, 0x71, "OUT (C),0", 12, Unused, out_zero},
    {0xC7, 0x40, "IN d,(C)", 12, Unused, in_register},
    {0xC7, 0x41, "OUT (C),d", 12, Unused, out_register},
    {0xCF, 0x42, "SBC HL,pp", 15, Unused, carry_hl<subtract_bytes>},
    {0xCF, 0x4A, "ADC HL,pp", 15, Unused, carry_hl<add_bytes>},
    {0xCF, 0x43, "LD (nn),pp", 20, Unused, store_pair_at},
    {0xCF, 0x4B, "LD pp,(nn)", 20, Unused, load_pair_at},
    {0xC7, 0x44, "NEG", 8, Unused, neg},
    {0xFF, 0x4D, "RETI", 14, Unused, retn},
    {0xC7, 0x45, "RETN", 14, Unused, retn},
    {0xC7, 0x46, "IM m", 8, Unused, im},
    {0xFF, 0x47, "LD I,A", 9, Unused, load_from_a<&Regs::i>},
    {0xFF, 0x4F, "LD R,A", 9, Unused, load_from_a<&Regs::r>},
    {0xFF, 0x57, "LD A,I", 9, Unused, load_a_with_iff2<&Regs::i>},
    {0xFF, 0x5F, "LD A,R", 9, Unused, load_a_with_iff2<&Regs::r>},
    {0xFF, 0x67, "RRD", 18, Unused, rotate_digits<false>},
    {0xFF, 0x6F, "RLD", 18, Unused, rotate_digits<true>},
    {0xFF, 0xA0, "LDI", 16, Unused, block_load},
    {0xFF, 0xA8, "LDD", 16, Unused, block_load},
    {0xFF, 0xB0, "LDIR", 16, Unused, block_load},
    {0xFF, 0xB8, "LDDR", 16, Unused, block_load},
    {0xFF, 0xA1, "CPI", 16, Unused, block_compare},
    {0xFF, 0xA9, "CPD", 16, Unused, block_compare},
    {0xFF, 0xB1, "CPIR", 16, Unused, block_compare},
    {0xFF, 0xB9, "CPDR", 16, Unused, block_compare},
    {0xFF, 0xA2, "INI", 16, Unused, block_in},
    {0xFF, 0xAA, "IND", 16, Unused, block_in},
    {0xFF, 0xB2, "INIR", 16, Unused, block_in},
    {0xFF, 0xBA, "INDR", 16, Unused, block_in},
    {0xFF, 0xA3, "OUTI", 16, Unused, block_out},
    {0xFF, 0xAB, "OUTD", 16, Unused, block_out},
    {0xFF, 0xB3, "OTIR", 16, Unused, block_out},
    {0xFF, 0xBB, "OTDR", 16, Unused, block_out},
    {0x00, 0x00, "NOP", 8, Unused, nop},
};

// Finds the first matching row for each opcode.
template <size_t rows>
constexpr std::array<const Z80Instruction*, 256> sort_opcodes(const Z80Instruction (&table)[rows]) {
    std::array<const Z80Instruction*, 256> sorted{};
    for (unsigned opcode = 0; opcode < 256; ++opcode) {
        // The search has no end check, so each table must cover all 256 opcodes. As the result is
        // constexpr, a gap makes the search read past the table, which stops the build instead of
        // failing at run time.
        const Z80Instruction* row = table;
        while ((opcode & row->mask) != row->value) ++row;
        sorted[opcode] = row;
    }
    return sorted;
}
// The order must be that of `Z80Group`, whose values are used as indexes. The entries point into
// the tables above.
constexpr std::array<const Z80Instruction*, 256> groups[] = {
    sort_opcodes(base_table), sort_opcodes(bit_table), sort_opcodes(extended_table)};

// The row's cycles are added before the function runs, so the function only corrects them: a
// repeating LDIR adds 5 to its 16, for 21.
void run(Z80Core& z80, const Z80Instruction& instruction, uint8_t opcode) {
    z80.spend(instruction.cycles);
    instruction.execute(z80, opcode);
}

// --- Prefixes

void extended_group(Z80Core& z80, uint8_t) {
    // This is a second opcode fetch, so R goes up once more, as it did for the prefix.
    const uint8_t opcode = z80.fetch_opcode();
    run(z80, z80_instruction(Z80Group::Extended, opcode), opcode);
}

// After a plain CB, the next byte is an opcode fetch and counts in R. After DD CB or FD CB,
// `index_prefix` has already read the displacement and set WZ, and the opcode is read as an
// ordinary byte that leaves R alone.
void bit_group(Z80Core& z80, uint8_t) {
    if (!z80.displaced) {
        const uint8_t opcode = z80.fetch_opcode();
        run(z80, z80_instruction(Z80Group::Bits, opcode), opcode);
        return;
    }
    // With the prefixes DD CB and FD CB, the displacement comes before the opcode.
    const uint8_t opcode = z80.fetch_byte();
    // RLC (IX+d) thus takes 4 + 8 - 4 + 15 = 23 cycles. The total can't drop below 0 here, since
    // `index_prefix` has already spent 12.
    z80.spend(-4);  // the chip reads the opcode while it computes the address
    // With these prefixes, all instructions use the byte at IX+d or IY+d, so look up the table row for (HL).
    run(z80, z80_instruction(Z80Group::Bits, (opcode & 0xF8) | 6), opcode);
}

// If several prefixes follow each other, only the last one counts.
void index_prefix(Z80Core& z80, uint8_t prefix) {
    // Each prefix takes 4 cycles, so a chain that spends more than this has gone through all 65536
    // addresses. Without the limit, the loop below might never end.
    constexpr uint32_t cycles_of_whole_memory = 4 * 0x10000;
    Z80Registers& regs = z80.regs;
    z80.spend(4);
    uint8_t opcode = z80.fetch_opcode();
    // The whole chain runs within one step, so no interrupt is accepted between a prefix and its
    // instruction. Each extra prefix costs 4 cycles and one count of R.
    while (is_index_prefix(opcode)) {
        if (z80.spent() > cycles_of_whole_memory) return;  // memory contains nothing but prefixes
        // DD FD 21 therefore loads IY, not IX.
        prefix = opcode;
        z80.spend(4);
        opcode = z80.fetch_opcode();
    }

    uint16_t& index = prefix == 0xDD ? regs.ix : regs.iy;
    const Z80Instruction& instruction = z80_instruction(Z80Group::Base, opcode);
    switch (instruction.hl) {
        case Unused: run(z80, instruction, opcode); break;
        case Register:
            // With the values exchanged, functions written for HL, H and L work on the index
            // register unchanged. With IX = 0x1234 and B = 0x9A, DD 60 (LD H,B) leaves IX = 0x9A34
            // and HL as it was. The second swap is needed to put both back.
            std::swap(regs.hl, index);
            run(z80, instruction, opcode);
            std::swap(regs.hl, index);
            break;
        case Memory:
            // The displacement is signed and the sum wraps at 16 bits: IX = 0x0002 with 0xFB (-5)
            // gives 0xFFFD. It must be fetched before the instruction runs, because in LD (IX+d),n
            // it precedes n.
            regs.wz = index + static_cast<int8_t>(z80.fetch_byte());
            // LD A,(IX+d) takes 4 + 8 + 7 = 19 cycles.
            z80.spend(8);
            // HL isn't exchanged here, so LD H,(IX+d) loads the real H.
            z80.displaced = true;
            run(z80, instruction, opcode);
            // If this stayed set, later instructions would use WZ in place of HL, and a plain CB
            // would be taken for DD CB.
            z80.displaced = false;
            break;
    }
}

}  // namespace

// Prefix bytes have rows in the base group too, with an empty name and 0 cycles.
const Z80Instruction& z80_instruction(Z80Group group, uint8_t opcode) {
    return *groups[static_cast<size_t>(group)][opcode];
}

// For a prefix, the remaining bytes are fetched from PC.
void Z80Core::execute(uint8_t opcode) {
    run(*this, z80_instruction(Z80Group::Base, opcode), opcode);
}

}  // namespace ivra
