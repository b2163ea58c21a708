/*
 * Decodes SH-4 instruction words, tells which registers and memory each instruction uses, and runs
 * them. All of this rests on one table: find_rows() expands it into an index by instruction word,
 * sh4_decode() turns a word into an Sh4Op with a row number and ready operands, and sh4_effects()
 * and the interpreter go from that row to the effects and the function. interpret() runs a decoded
 * block and step_instruction() a single instruction from memory. Both leave PC, the budget and
 * delay slots to finish_step() when an instruction does not simply continue with the next one.
 */
#include "machine/chips/sh4/instruction.h"

#include <algorithm>
#include <array>
#include <utility>

#include "machine/chips/sh4/fpu.h"
#include "machine/chips/sh4/integer.h"

namespace ivra {

using namespace sh4;

namespace {

// --- The table

using enum Sh4Form;
using enum Sh4Kind;

// The names in capitals are bits for the table's sets of reads and writes. R0 is bit 0, for
// instructions that use R0 without encoding it. T has its own bit apart from SR, so an instruction
// that touches all of SR lists both.
constexpr uint64_t R0 = 1, T = reg_t, PR = reg_pr, GBR = reg_gbr, VBR = reg_vbr, DBR = reg_dbr;
constexpr uint64_t MACH = reg_mach, MACL = reg_macl, MAC = MACH | MACL;
constexpr uint64_t SPC = reg_spc, SSR = reg_ssr, SGR = reg_sgr, SR = reg_sr;
constexpr uint64_t FPUL = reg_fpul, FPSCR = reg_fpscr, FR0 = reg_fr0, XF = reg_xf;
// Banks and Fpu are for instructions that may swap register banks. Banks covers R0 to R7 and their
// counterparts in the other bank. In Fpu, 0xFFFF * FR0 sets bits 30 to 45, which are FR0 to FR15.
constexpr uint64_t Rb = reg_bank, Banks = Rb | 0xFF, Fpu = FPSCR | XF | 0xFFFF * FR0;
constexpr uint64_t Mem = reg_memory;

// These stand for an instruction's operands until sh4_effects() replaces them with the actual registers.
constexpr uint64_t Rn = 1ull << 49, Rm = 1ull << 50, FRn = 1ull << 51, DRn = 1ull << 52;
// A vector is four consecutive registers, so each of these two bits becomes four bits in
// place_operands().
constexpr uint64_t FVn = 1ull << 53, FVm = 1ull << 54;
constexpr uint64_t Pn = 1ull << 55, Pm = 1ull << 56;  // FRn and FRm, or DRn and DRm when PR is set
constexpr uint64_t Sn = 1ull << 57, Sm = 1ull << 58;  // FRn and FRm, or DR or XD pairs when SZ is set

// The names in small letters are pointers to members of Sh4Registers. They serve as template
// arguments below, so that load_control, store_control, push_control and pop_control each work for
// several registers. Do not confuse `pr`, the member, with `PR`, the bit in a set.
constexpr Control pr = &Sh4Registers::pr, gbr = &Sh4Registers::gbr, vbr = &Sh4Registers::vbr;
constexpr Control dbr = &Sh4Registers::dbr, mach = &Sh4Registers::mach, macl = &Sh4Registers::macl;
constexpr Control spc = &Sh4Registers::spc, ssr = &Sh4Registers::ssr, sgr = &Sh4Registers::sgr;

// Each row gives mask, value, name, form, kind, {reads, writes}, function and, if not 0,
// most_change. For example, 0x6103 & 0xF00F is 0x6003, so it is MOV R0,R1. INVALID must stay last,
// because its empty mask matches every word and would hide the rows after it. Row numbers must fit
// in a uint8_t, and the switch in execute() must cover them all. ADD Rm,Rn has a most_change of 2
// because n and m may be the same register: ADD R1,R1 rises by 2 when R1 rises by 1.
constexpr std::array table = std::to_array<Sh4Instruction>({
    {0xF00F, 0x6003, "MOV Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<copy>, 1},
    {0xF00F, 0x2000, "MOV.B Rm,@Rn", NM, Ordinary, {Rn | Rm, Mem}, store_at_n<uint8_t>},
    {0xF00F, 0x2001, "MOV.W Rm,@Rn", NM, Ordinary, {Rn | Rm, Mem}, store_at_n<uint16_t>},
    {0xF00F, 0x2002, "MOV.L Rm,@Rn", NM, Ordinary, {Rn | Rm, Mem}, store_at_n<uint32_t>},
    {0xF00F, 0x6000, "MOV.B @Rm,Rn", NM, Ordinary, {Rm | Mem, Rn}, load_at_m<int8_t>},
    {0xF00F, 0x6001, "MOV.W @Rm,Rn", NM, Ordinary, {Rm | Mem, Rn}, load_at_m<int16_t>},
    {0xF00F, 0x6002, "MOV.L @Rm,Rn", NM, Ordinary, {Rm | Mem, Rn}, load_at_m<int32_t>},
    {0xF00F, 0x2004, "MOV.B Rm,@-Rn", NM, Ordinary, {Rn | Rm, Rn | Mem}, store_at_n_dec<uint8_t>},
    {0xF00F, 0x2005, "MOV.W Rm,@-Rn", NM, Ordinary, {Rn | Rm, Rn | Mem}, store_at_n_dec<uint16_t>},
    {0xF00F, 0x2006, "MOV.L Rm,@-Rn", NM, Ordinary, {Rn | Rm, Rn | Mem}, store_at_n_dec<uint32_t>},
    {0xF00F, 0x6004, "MOV.B @Rm+,Rn", NM, Ordinary, {Rm | Mem, Rn | Rm}, load_at_m_inc<int8_t>},
    {0xF00F, 0x6005, "MOV.W @Rm+,Rn", NM, Ordinary, {Rm | Mem, Rn | Rm}, load_at_m_inc<int16_t>},
    {0xF00F, 0x6006, "MOV.L @Rm+,Rn", NM, Ordinary, {Rm | Mem, Rn | Rm}, load_at_m_inc<int32_t>},
    {0xF00F, 0x0004, "MOV.B Rm,@(R0,Rn)", NM, Ordinary, {Rn | Rm | R0, Mem}, store_at_r0_n<uint8_t>},
    {0xF00F, 0x0005, "MOV.W Rm,@(R0,Rn)", NM, Ordinary, {Rn | Rm | R0, Mem}, store_at_r0_n<uint16_t>},
    {0xF00F, 0x0006, "MOV.L Rm,@(R0,Rn)", NM, Ordinary, {Rn | Rm | R0, Mem}, store_at_r0_n<uint32_t>},
    {0xF00F, 0x000C, "MOV.B @(R0,Rm),Rn", NM, Ordinary, {Rm | R0 | Mem, Rn}, load_at_r0_m<int8_t>},
    {0xF00F, 0x000D, "MOV.W @(R0,Rm),Rn", NM, Ordinary, {Rm | R0 | Mem, Rn}, load_at_r0_m<int16_t>},
    {0xF00F, 0x000E, "MOV.L @(R0,Rm),Rn", NM, Ordinary, {Rm | R0 | Mem, Rn}, load_at_r0_m<int32_t>},
    {0xF000, 0xE000, "MOV #imm,Rn", NImm, Ordinary, {0, Rn}, on_n_and_imm<copy>},
    {0xF000, 0x9000, "MOV.W @(disp,PC),Rn", NPcDisp2, PcRelative, {Mem, Rn}, load_at_imm<int16_t>},
    {0xF000, 0xD000, "MOV.L @(disp,PC),Rn", NPcDisp4, PcRelative, {Mem, Rn}, load_at_imm<int32_t>},
    {0xFF00, 0xC400, "MOV.B @(disp,GBR),R0", GbrDisp1, Ordinary, {GBR | Mem, R0}, load_at_gbr<int8_t>},
    {0xFF00, 0xC500, "MOV.W @(disp,GBR),R0", GbrDisp2, Ordinary, {GBR | Mem, R0}, load_at_gbr<int16_t>},
    {0xFF00, 0xC600, "MOV.L @(disp,GBR),R0", GbrDisp4, Ordinary, {GBR | Mem, R0}, load_at_gbr<int32_t>},
    {0xFF00, 0xC000, "MOV.B R0,@(disp,GBR)", GbrDisp1, Ordinary, {GBR | R0, Mem}, store_at_gbr<uint8_t>},
    {0xFF00, 0xC100, "MOV.W R0,@(disp,GBR)", GbrDisp2, Ordinary, {GBR | R0, Mem}, store_at_gbr<uint16_t>},
    {0xFF00, 0xC200, "MOV.L R0,@(disp,GBR)", GbrDisp4, Ordinary, {GBR | R0, Mem}, store_at_gbr<uint32_t>},
    {0xFF00, 0x8000, "MOV.B R0,@(disp,Rn)", MDisp1, Ordinary, {Rm | R0, Mem}, store_r0_at_m<uint8_t>},
    {0xFF00, 0x8100, "MOV.W R0,@(disp,Rn)", MDisp2, Ordinary, {Rm | R0, Mem}, store_r0_at_m<uint16_t>},
    {0xF000, 0x1000, "MOV.L Rm,@(disp,Rn)", NMDisp4, Ordinary, {Rn | Rm, Mem}, store_at_n_disp<uint32_t>},
    {0xFF00, 0x8400, "MOV.B @(disp,Rm),R0", MDisp1, Ordinary, {Rm | Mem, R0}, load_at_m_disp<int8_t>},
    {0xFF00, 0x8500, "MOV.W @(disp,Rm),R0", MDisp2, Ordinary, {Rm | Mem, R0}, load_at_m_disp<int16_t>},
    {0xF000, 0x5000, "MOV.L @(disp,Rm),Rn", NMDisp4, Ordinary, {Rm | Mem, Rn}, load_at_m_disp<int32_t>},
    {0xFF00, 0xC700, "MOVA @(disp,PC),R0", PcDisp4, PcRelative, {0, R0}, on_n_and_imm<copy>},
    {0xF0FF, 0x0029, "MOVT Rn", N, Ordinary, {T, Rn}, movt},
    {0xF00F, 0x6008, "SWAP.B Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<swap_b>},
    {0xF00F, 0x6009, "SWAP.W Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<swap_w>},
    {0xF00F, 0x200D, "XTRCT Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<xtrct>},
    {0xF00F, 0x300C, "ADD Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<add>, 2},
    {0xF000, 0x7000, "ADD #imm,Rn", NImm, Ordinary, {Rn, Rn}, on_n_and_imm<add>, 1},
    {0xF00F, 0x300E, "ADDC Rm,Rn", NM, Ordinary, {Rn | Rm | T, Rn | T}, addc},
    {0xF00F, 0x300F, "ADDV Rm,Rn", NM, Ordinary, {Rn | Rm, Rn | T}, addv},
    {0xFF00, 0x8800, "CMP/EQ #imm,R0", SignedImm, Ordinary, {R0, T}, compare_imm<eq>},
    {0xF00F, 0x3000, "CMP/EQ Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<eq>},
    {0xF00F, 0x3002, "CMP/HS Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<hs>, 1},
    {0xF00F, 0x3003, "CMP/GE Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<ge>, 1},
    {0xF00F, 0x3006, "CMP/HI Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<hi>, 1},
    {0xF00F, 0x3007, "CMP/GT Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<gt>, 1},
    {0xF0FF, 0x4011, "CMP/PZ Rn", N, Ordinary, {Rn, T}, cmp_pz, 1},
    {0xF0FF, 0x4015, "CMP/PL Rn", N, Ordinary, {Rn, T}, cmp_pl, 1},
    {0xF00F, 0x200C, "CMP/STR Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<same_byte>},
    {0xF00F, 0x3004, "DIV1 Rm,Rn", NM, Ordinary, {Rn | Rm | SR | T, Rn | SR | T}, div1},
    {0xF00F, 0x2007, "DIV0S Rm,Rn", NM, Ordinary, {Rn | Rm | SR, SR | T}, div0s},
    {0xFFFF, 0x0019, "DIV0U", None, Ordinary, {SR, SR | T}, div0u},
    {0xF00F, 0x300D, "DMULS.L Rm,Rn", NM, Ordinary, {Rn | Rm, MAC}, dmuls},
    {0xF00F, 0x3005, "DMULU.L Rm,Rn", NM, Ordinary, {Rn | Rm, MAC}, dmulu},
    {0xF0FF, 0x4010, "DT Rn", N, Ordinary, {Rn, Rn | T}, dt, 1},
    {0xF00F, 0x600E, "EXTS.B Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<exts_b>},
    {0xF00F, 0x600F, "EXTS.W Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<exts_w>},
    {0xF00F, 0x600C, "EXTU.B Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<extu_b>},
    {0xF00F, 0x600D, "EXTU.W Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<extu_w>},
    {0xF00F, 0x000F, "MAC.L @Rm+,@Rn+", NM, Ordinary, {Rn | Rm | MAC | SR | Mem, Rn | Rm | MAC}, mac_l},
    {0xF00F, 0x400F, "MAC.W @Rm+,@Rn+", NM, Ordinary, {Rn | Rm | MAC | SR | Mem, Rn | Rm | MAC}, mac_w},
    {0xF00F, 0x0007, "MUL.L Rm,Rn", NM, Ordinary, {Rn | Rm, MACL}, mul_l},
    {0xF00F, 0x200F, "MULS.W Rm,Rn", NM, Ordinary, {Rn | Rm, MACL}, muls_w},
    {0xF00F, 0x200E, "MULU.W Rm,Rn", NM, Ordinary, {Rn | Rm, MACL}, mulu_w},
    {0xF00F, 0x600B, "NEG Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<neg>, 1},
    {0xF00F, 0x600A, "NEGC Rm,Rn", NM, Ordinary, {Rm | T, Rn | T}, negc},
    {0xF00F, 0x3008, "SUB Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<sub>, 1},
    {0xF00F, 0x300A, "SUBC Rm,Rn", NM, Ordinary, {Rn | Rm | T, Rn | T}, subc},
    {0xF00F, 0x300B, "SUBV Rm,Rn", NM, Ordinary, {Rn | Rm, Rn | T}, subv},
    {0xF00F, 0x2009, "AND Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<and_>},
    {0xFF00, 0xC900, "AND #imm,R0", Imm, Ordinary, {R0, R0}, on_n_and_imm<and_>},
    {0xFF00, 0xCD00, "AND.B #imm,@(R0,GBR)", Imm, Ordinary, {R0 | GBR | Mem, Mem}, change_byte<and_>},
    {0xF00F, 0x6007, "NOT Rm,Rn", NM, Ordinary, {Rm, Rn}, on_n_and_m<not_>, 1},
    {0xF00F, 0x200B, "OR Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<or_>},
    {0xFF00, 0xCB00, "OR #imm,R0", Imm, Ordinary, {R0, R0}, on_n_and_imm<or_>},
    {0xFF00, 0xCF00, "OR.B #imm,@(R0,GBR)", Imm, Ordinary, {R0 | GBR | Mem, Mem}, change_byte<or_>},
    {0xF0FF, 0x401B, "TAS.B @Rn", N, Ordinary, {Rn | Mem, T | Mem}, tas_b},
    {0xF00F, 0x2008, "TST Rm,Rn", NM, Ordinary, {Rn | Rm, T}, compare<no_common_bits>},
    {0xFF00, 0xC800, "TST #imm,R0", Imm, Ordinary, {R0, T}, compare_imm<no_common_bits>},
    {0xFF00, 0xCC00, "TST.B #imm,@(R0,GBR)", Imm, Ordinary, {R0 | GBR | Mem, T}, tst_b},
    {0xF00F, 0x200A, "XOR Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<xor_>},
    {0xFF00, 0xCA00, "XOR #imm,R0", Imm, Ordinary, {R0, R0}, on_n_and_imm<xor_>},
    {0xFF00, 0xCE00, "XOR.B #imm,@(R0,GBR)", Imm, Ordinary, {R0 | GBR | Mem, Mem}, change_byte<xor_>},
    {0xF0FF, 0x4004, "ROTL Rn", N, Ordinary, {Rn, Rn | T}, rotl},
    {0xF0FF, 0x4005, "ROTR Rn", N, Ordinary, {Rn, Rn | T}, rotr},
    {0xF0FF, 0x4024, "ROTCL Rn", N, Ordinary, {Rn | T, Rn | T}, rotcl},
    {0xF0FF, 0x4025, "ROTCR Rn", N, Ordinary, {Rn | T, Rn | T}, rotcr},
    {0xF0FF, 0x4020, "SHAL Rn", N, Ordinary, {Rn, Rn | T}, shll},
    {0xF0FF, 0x4021, "SHAR Rn", N, Ordinary, {Rn, Rn | T}, shar},
    {0xF0FF, 0x4000, "SHLL Rn", N, Ordinary, {Rn, Rn | T}, shll},
    {0xF0FF, 0x4001, "SHLR Rn", N, Ordinary, {Rn, Rn | T}, shlr},
    {0xF0FF, 0x4008, "SHLL2 Rn", N, Ordinary, {Rn, Rn}, on_n<shift_left<2>>, 4},
    {0xF0FF, 0x4009, "SHLR2 Rn", N, Ordinary, {Rn, Rn}, on_n<shift_right<2>>, 1},
    {0xF0FF, 0x4018, "SHLL8 Rn", N, Ordinary, {Rn, Rn}, on_n<shift_left<8>>, 0x100},
    {0xF0FF, 0x4019, "SHLR8 Rn", N, Ordinary, {Rn, Rn}, on_n<shift_right<8>>, 1},
    {0xF0FF, 0x4028, "SHLL16 Rn", N, Ordinary, {Rn, Rn}, on_n<shift_left<16>>, 0x10000},
    {0xF0FF, 0x4029, "SHLR16 Rn", N, Ordinary, {Rn, Rn}, on_n<shift_right<16>>, 1},
    {0xF00F, 0x400C, "SHAD Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<shad>},
    {0xF00F, 0x400D, "SHLD Rm,Rn", NM, Ordinary, {Rn | Rm, Rn}, on_n_and_m<shld>},
    {0xFF00, 0x8B00, "BF label", Target8, Branch, {T, 0}, branch_if<false>},
    {0xFF00, 0x8F00, "BF/S label", Target8, SlottedBranch, {T, 0}, slotted_branch_if<false>},
    {0xFF00, 0x8900, "BT label", Target8, Branch, {T, 0}, branch_if<true>},
    {0xFF00, 0x8D00, "BT/S label", Target8, SlottedBranch, {T, 0}, slotted_branch_if<true>},
    {0xF000, 0xA000, "BRA label", Target12, Jump, {0, 0}, bra},
    {0xF0FF, 0x0023, "BRAF Rn", N, Jump, {Rn, 0}, braf},
    {0xF000, 0xB000, "BSR label", Target12, Jump, {0, PR}, bsr},
    {0xF0FF, 0x0003, "BSRF Rn", N, Jump, {Rn, PR}, bsrf},
    {0xF0FF, 0x402B, "JMP @Rn", N, Jump, {Rn, 0}, jmp},
    {0xF0FF, 0x400B, "JSR @Rn", N, Jump, {Rn, PR}, jsr},
    {0xFFFF, 0x000B, "RTS", None, Jump, {PR, 0}, rts},
    {0xFFFF, 0x002B, "RTE", None, Jump, {SPC | SSR | SR | Banks, SR | T | Banks}, rte},
    {0xFFFF, 0x0008, "CLRT", None, Ordinary, {0, T}, set_t<0>},
    {0xFFFF, 0x0018, "SETT", None, Ordinary, {0, T}, set_t<1>},
    {0xFFFF, 0x0048, "CLRS", None, Ordinary, {SR, SR}, set_s<false>},
    {0xFFFF, 0x0058, "SETS", None, Ordinary, {SR, SR}, set_s<true>},
    {0xFFFF, 0x0028, "CLRMAC", None, Ordinary, {0, MAC}, clrmac},
    {0xFFFF, 0x0009, "NOP", None, Ordinary, {0, 0}, nop},
    {0xFFFF, 0x001B, "SLEEP", None, EndsBlock, {0, 0}, sleep},
    {0xFF00, 0xC300, "TRAPA #imm", Imm, EndsBlock, {0, 0}, trapa},
    {0xF0FF, 0x400E, "LDC Rm,SR", N, EndsBlock, {Rn | SR | Banks, SR | T | Banks}, ldc_sr},
    {0xF0FF, 0x401E, "LDC Rm,GBR", N, Ordinary, {Rn, GBR}, load_control<gbr>},
    {0xF0FF, 0x402E, "LDC Rm,VBR", N, Ordinary, {Rn, VBR}, load_control<vbr>},
    {0xF0FF, 0x403E, "LDC Rm,SSR", N, Ordinary, {Rn | SR, SSR}, privileged<load_control<ssr>>},
    {0xF0FF, 0x404E, "LDC Rm,SPC", N, Ordinary, {Rn | SR, SPC}, privileged<load_control<spc>>},
    {0xF0FF, 0x40FA, "LDC Rm,DBR", N, Ordinary, {Rn | SR, DBR}, privileged<load_control<dbr>>},
    {0xF08F, 0x408E, "LDC Rm,Rn_BANK", NBank, Ordinary, {Rn | SR, Rb}, privileged<load_bank>},
    {0xF0FF, 0x4007, "LDC.L @Rm+,SR", N, EndsBlock, {Rn | SR | Banks | Mem, Rn | SR | T | Banks}, ldcl_sr},
    {0xF0FF, 0x4017, "LDC.L @Rm+,GBR", N, Ordinary, {Rn | Mem, Rn | GBR}, pop_control<gbr>},
    {0xF0FF, 0x4027, "LDC.L @Rm+,VBR", N, Ordinary, {Rn | Mem, Rn | VBR}, pop_control<vbr>},
    {0xF0FF, 0x4037, "LDC.L @Rm+,SSR", N, Ordinary, {Rn | Mem | SR, Rn | SSR}, privileged<pop_control<ssr>>},
    {0xF0FF, 0x4047, "LDC.L @Rm+,SPC", N, Ordinary, {Rn | Mem | SR, Rn | SPC}, privileged<pop_control<spc>>},
    {0xF0FF, 0x40F6, "LDC.L @Rm+,DBR", N, Ordinary, {Rn | Mem | SR, Rn | DBR}, privileged<pop_control<dbr>>},
    {0xF08F, 0x4087, "LDC.L @Rm+,Rn_BANK", NBank, Ordinary, {Rn | SR | Mem, Rn | Rb}, privileged<pop_bank>},
    {0xF0FF, 0x400A, "LDS Rm,MACH", N, Ordinary, {Rn, MACH}, load_control<mach>},
    {0xF0FF, 0x401A, "LDS Rm,MACL", N, Ordinary, {Rn, MACL}, load_control<macl>},
    {0xF0FF, 0x402A, "LDS Rm,PR", N, Ordinary, {Rn, PR}, load_control<pr>},
    {0xF0FF, 0x4006, "LDS.L @Rm+,MACH", N, Ordinary, {Rn | Mem, Rn | MACH}, pop_control<mach>},
    {0xF0FF, 0x4016, "LDS.L @Rm+,MACL", N, Ordinary, {Rn | Mem, Rn | MACL}, pop_control<macl>},
    {0xF0FF, 0x4026, "LDS.L @Rm+,PR", N, Ordinary, {Rn | Mem, Rn | PR}, pop_control<pr>},
    {0xF0FF, 0x0002, "STC SR,Rn", N, Ordinary, {SR | T, Rn}, stc_sr},
    {0xF0FF, 0x0012, "STC GBR,Rn", N, Ordinary, {GBR, Rn}, store_control<gbr>},
    {0xF0FF, 0x0022, "STC VBR,Rn", N, Ordinary, {VBR, Rn}, store_control<vbr>},
    {0xF0FF, 0x0032, "STC SSR,Rn", N, Ordinary, {SSR | SR, Rn}, privileged<store_control<ssr>>},
    {0xF0FF, 0x0042, "STC SPC,Rn", N, Ordinary, {SPC | SR, Rn}, privileged<store_control<spc>>},
    {0xF0FF, 0x003A, "STC SGR,Rn", N, Ordinary, {SGR | SR, Rn}, privileged<store_control<sgr>>},
    {0xF0FF, 0x00FA, "STC DBR,Rn", N, Ordinary, {DBR | SR, Rn}, privileged<store_control<dbr>>},
    {0xF08F, 0x0082, "STC Rm_BANK,Rn", NBank, Ordinary, {Rb | SR, Rn}, privileged<store_bank>},
    {0xF0FF, 0x4003, "STC.L SR,@-Rn", N, Ordinary, {Rn | SR | T, Rn | Mem}, stcl_sr},
    {0xF0FF, 0x4013, "STC.L GBR,@-Rn", N, Ordinary, {Rn | GBR, Rn | Mem}, push_control<gbr>},
    {0xF0FF, 0x4023, "STC.L VBR,@-Rn", N, Ordinary, {Rn | VBR, Rn | Mem}, push_control<vbr>},
    {0xF0FF, 0x4033, "STC.L SSR,@-Rn", N, Ordinary, {Rn | SSR | SR, Rn | Mem}, privileged<push_control<ssr>>},
    {0xF0FF, 0x4043, "STC.L SPC,@-Rn", N, Ordinary, {Rn | SPC | SR, Rn | Mem}, privileged<push_control<spc>>},
    {0xF0FF, 0x4032, "STC.L SGR,@-Rn", N, Ordinary, {Rn | SGR | SR, Rn | Mem}, privileged<push_control<sgr>>},
    {0xF0FF, 0x40F2, "STC.L DBR,@-Rn", N, Ordinary, {Rn | DBR | SR, Rn | Mem}, privileged<push_control<dbr>>},
    {0xF08F, 0x4083, "STC.L Rm_BANK,@-Rn", NBank, Ordinary, {Rn | Rb | SR, Rn | Mem}, privileged<push_bank>},
    {0xF0FF, 0x000A, "STS MACH,Rn", N, Ordinary, {MACH, Rn}, store_control<mach>},
    {0xF0FF, 0x001A, "STS MACL,Rn", N, Ordinary, {MACL, Rn}, store_control<macl>},
    {0xF0FF, 0x002A, "STS PR,Rn", N, Ordinary, {PR, Rn}, store_control<pr>},
    {0xF0FF, 0x4002, "STS.L MACH,@-Rn", N, Ordinary, {Rn | MACH, Rn | Mem}, push_control<mach>},
    {0xF0FF, 0x4012, "STS.L MACL,@-Rn", N, Ordinary, {Rn | MACL, Rn | Mem}, push_control<macl>},
    {0xF0FF, 0x4022, "STS.L PR,@-Rn", N, Ordinary, {Rn | PR, Rn | Mem}, push_control<pr>},
    {0xFFFF, 0x0038, "LDTLB", None, Ordinary, {0, 0}, nop},
    {0xF0FF, 0x0083, "PREF @Rn", N, Ordinary, {0, 0}, nop},
    {0xF0FF, 0x0093, "OCBI @Rn", N, Ordinary, {0, 0}, nop},
    {0xF0FF, 0x00A3, "OCBP @Rn", N, Ordinary, {0, 0}, nop},
    {0xF0FF, 0x00B3, "OCBWB @Rn", N, Ordinary, {0, 0}, nop},
    {0xF0FF, 0x00C3, "MOVCA.L R0,@Rn", N, Ordinary, {Rn | R0, Mem}, movca},
    {0xF0FF, 0x405A, "LDS Rm,FPUL", N, Ordinary, {Rn | SR, FPUL}, lds_fpul, 1},
    {0xF0FF, 0x406A, "LDS Rm,FPSCR", N, EndsBlock, {Rn | SR | Fpu, Fpu}, lds_fpscr},
    {0xF0FF, 0x4056, "LDS.L @Rm+,FPUL", N, Ordinary, {Rn | SR | Mem, Rn | FPUL}, ldsl_fpul},
    {0xF0FF, 0x4066, "LDS.L @Rm+,FPSCR", N, EndsBlock, {Rn | SR | Fpu | Mem, Rn | Fpu}, ldsl_fpscr},
    {0xF0FF, 0x005A, "STS FPUL,Rn", N, Ordinary, {FPUL | SR, Rn}, sts_fpul, 1},
    {0xF0FF, 0x006A, "STS FPSCR,Rn", N, Ordinary, {FPSCR | SR, Rn}, sts_fpscr},
    {0xF0FF, 0x4052, "STS.L FPUL,@-Rn", N, Ordinary, {Rn | FPUL | SR, Rn | Mem}, stsl_fpul},
    {0xF0FF, 0x4062, "STS.L FPSCR,@-Rn", N, Ordinary, {Rn | FPSCR | SR, Rn | Mem}, stsl_fpscr},
    {0xFFFF, 0xF3FD, "FSCHG", None, Ordinary, {FPSCR, FPSCR}, fschg},
    {0xFFFF, 0xFBFD, "FRCHG", None, Ordinary, {Fpu, Fpu}, frchg},
    {0xF0FF, 0xF00D, "FSTS FPUL,FRn", N, Ordinary, {FPUL, FRn}, fsts, 1},
    {0xF0FF, 0xF01D, "FLDS FRm,FPUL", N, Ordinary, {FRn, FPUL}, flds, 1},
    {0xF0FF, 0xF02D, "FLOAT FPUL,FRn", N, Ordinary, {FPUL | FPSCR, Pn}, float_fpul, 1},
    {0xF0FF, 0xF03D, "FTRC FRm,FPUL", N, Ordinary, {Pn | FPSCR, FPUL}, ftrc, 1},
    {0xF0FF, 0xF04D, "FNEG FRn", N, Ordinary, {FRn, FRn}, fneg, 1},
    {0xF0FF, 0xF05D, "FABS FRn", N, Ordinary, {FRn, FRn}, fabs},
    {0xF0FF, 0xF06D, "FSQRT FRn", N, Ordinary, {Pn | FPSCR | SR, Pn}, fsqrt},
    {0xF0FF, 0xF07D, "FSRRA FRn", N, Ordinary, {FRn | FPSCR, FRn}, fsrra},
    {0xF0FF, 0xF08D, "FLDI0 FRn", N, Ordinary, {FPSCR, FRn}, fldi0},
    {0xF0FF, 0xF09D, "FLDI1 FRn", N, Ordinary, {FPSCR, FRn}, fldi1},
    {0xF0FF, 0xF0AD, "FCNVSD FPUL,DRn", N, Ordinary, {FPUL, DRn}, fcnvsd},
    {0xF0FF, 0xF0BD, "FCNVDS DRm,FPUL", N, Ordinary, {DRn, FPUL}, fcnvds},
    {0xF0FF, 0xF0ED, "FIPR FVm,FVn", FvNFvM, Ordinary, {FVn | FVm | FPSCR | SR, FVn}, fipr},
    {0xF1FF, 0xF0FD, "FSCA FPUL,DRn", DrN, Ordinary, {FPUL | DRn | FPSCR, DRn}, fsca},
    {0xF3FF, 0xF1FD, "FTRV XMTRX,FVn", FvN, Ordinary, {FVn | XF | FPSCR | SR, FVn}, ftrv},
    {0xF00F, 0xF000, "FADD FRm,FRn", NM, Ordinary, {Pn | Pm | FPSCR, Pn}, fadd, 1},
    {0xF00F, 0xF001, "FSUB FRm,FRn", NM, Ordinary, {Pn | Pm | FPSCR, Pn}, fsub, 1},
    {0xF00F, 0xF002, "FMUL FRm,FRn", NM, Ordinary, {Pn | Pm | FPSCR, Pn}, fmul, 1},
    {0xF00F, 0xF003, "FDIV FRm,FRn", NM, Ordinary, {Pn | Pm | FPSCR, Pn}, fdiv, 1},
    {0xF00F, 0xF004, "FCMP/EQ FRm,FRn", NM, Ordinary, {Pn | Pm | FPSCR, T}, fcmp_eq},
    {0xF00F, 0xF005, "FCMP/GT FRm,FRn", NM, Ordinary, {Pn | Pm | FPSCR, T}, fcmp_gt, 1},
    {0xF00F, 0xF006, "FMOV.S @(R0,Rm),FRn", NM, Ordinary, {Rm | R0 | FPSCR | Mem, Sn}, fmov_load_r0},
    {0xF00F, 0xF007, "FMOV.S FRm,@(R0,Rn)", NM, Ordinary, {Rn | R0 | Sm | FPSCR, Mem}, fmov_store_r0},
    {0xF00F, 0xF008, "FMOV.S @Rm,FRn", NM, Ordinary, {Rm | FPSCR | Mem, Sn}, fmov_load},
    {0xF00F, 0xF009, "FMOV.S @Rm+,FRn", NM, Ordinary, {Rm | FPSCR | Mem, Rm | Sn}, fmov_load_inc},
    {0xF00F, 0xF00A, "FMOV.S FRm,@Rn", NM, Ordinary, {Rn | Sm | FPSCR, Mem}, fmov_store},
    {0xF00F, 0xF00B, "FMOV.S FRm,@-Rn", NM, Ordinary, {Rn | Sm | FPSCR, Rn | Mem}, fmov_store_dec},
    {0xF00F, 0xF00C, "FMOV FRm,FRn", NM, Ordinary, {Sm | FPSCR, Sn}, fmov, 1},
    {0xF00F, 0xF00E, "FMAC FR0,FRm,FRn", NM, Ordinary, {FR0 | Pn | Pm | FPSCR, Pn}, fmac},
    {0x0000, 0x0000, "INVALID", None, EndsBlock, {0, 0}, invalid},
});

// Returns the table row of every instruction word.
std::array<uint8_t, 0x10000> find_rows() {
    // Left uninitialized, because the loop below fills every element.
    std::array<uint8_t, 0x10000> rows;
    // The counter is wider than an instruction word. A uint16_t would wrap from 0xFFFF to 0 and
    // never reach the size of 0x10000.
    for (uint32_t word = 0; word < rows.size(); ++word) {
        // The search needs no bounds check: the last row has mask 0 and value 0, so it matches any
        // word that no earlier row has matched.
        uint8_t row = 0;
        while ((word & table[row].mask) != table[row].value) ++row;
        rows[word] = row;
    }
    return rows;
}

}  // namespace

// The span refers to a constant with static storage, so it stays valid for the whole run.
// Sh4Op::row is an index into it.
std::span<const Sh4Instruction> sh4_instructions() {
    return table;
}

// --- Decoding

Sh4Op sh4_decode(uint16_t word, uint32_t address) {
    // Built by the first call and kept, so that decoding costs one lookup instead of a search
    // through the table.
    static const std::array<uint8_t, 0x10000> row_of_word = find_rows();
    const uint8_t row = row_of_word[word];
    // Bits 8 to 11 hold n and bits 4 to 7 hold m. For example, 0x312C has n = 1 and m = 2, which
    // makes it ADD R2,R1. Forms that pack these bits differently are sorted out in the switch.
    const uint8_t n = word >> 8 & 15;
    const uint8_t m = word >> 4 & 15;
    const uint32_t byte = word & 0xFF;
    const uint32_t nibble = word & 15;
    // PC-relative operands count from two instructions after this one, so `address` must be where
    // the word really lies, also for an instruction in a delay slot.
    const uint32_t next = address + 4;
    // Takes the registers first, although imm is the first member of Sh4Op.
    const auto op = [row](uint8_t n_, uint8_t m_, uint32_t imm) { return Sh4Op{imm, n_, m_, row}; };
    switch (table[row].form) {
        case None: return op(0, 0, 0);
        case N: return op(n, 0, 0);
        case NM: return op(n, m, 0);
        // The byte is signed: 0xFF becomes 0xFFFFFFFF, and adding that to a register subtracts 1,
        // because unsigned addition wraps around.
        case NImm: return op(n, 0, static_cast<uint32_t>(sign_extend(byte, 8)));
        // The byte is not sign-extended here. n stays 0, which lets AND #imm,R0 share on_n_and_imm
        // with instructions that name Rn: register 0 is then the operand.
        case Imm:
        case GbrDisp1: return op(0, 0, byte);
        // CMP/EQ #imm,R0 compares with a signed byte, so 0xFF stands for -1 here, but for 255 in
        // the Imm form.
        case SignedImm: return op(0, 0, static_cast<uint32_t>(sign_extend(byte, 8)));
        // In this form and the next, the address register lies in bits 4 to 7. It is therefore m,
        // and the table lists Rm, even for stores whose name says Rn.
        case MDisp1: return op(0, m, nibble);
        case MDisp2: return op(0, m, nibble * 2);
        // The displacement counts longs, so it is scaled to bytes here. A nibble of 3 gives 12,
        // and the largest displacement is 60.
        case NMDisp4: return op(n, m, nibble * 4);
        case GbrDisp2: return op(0, 0, byte * 2);
        case GbrDisp4: return op(0, 0, byte * 4);
        // Words need no further alignment, because instruction addresses are even. The long forms
        // below do need it.
        case NPcDisp2: return op(n, 0, next + byte * 2);
        // Rounds down to a multiple of 4 before adding. At address 0x1002, `next` is 0x1006, so a
        // byte of 2 gives 0x1004 + 8 = 0x100C. Without the rounding, every second instruction
        // would point between two longs.
        case NPcDisp4: return op(n, 0, (next & ~3u) + byte * 4);
        // The same address as for MOV.L, but MOVA puts the address itself into R0. That is why its
        // row uses on_n_and_imm<copy> with n = 0.
        case PcDisp4: return op(0, 0, (next & ~3u) + byte * 4);
        // The displacement counts instructions of 2 bytes. At address 0x1000, a byte of 0xFE means
        // -2, so the target is 0x1004 - 4 = 0x1000, a branch to itself. The unsigned arithmetic
        // wraps, which makes negative displacements work.
        case Target8: return op(0, 0, next + 2 * static_cast<uint32_t>(sign_extend(byte, 8)));
        // The same with 12 bits, which reaches from 4096 bytes before `next` to 4094 bytes after
        // it.
        case Target12: return op(0, 0, next + 2 * static_cast<uint32_t>(sign_extend(word & 0xFFF, 12)));
        // Only eight registers are banked. Bit 7 of the word belongs to the opcode in these rows,
        // as the mask 0xF08F shows, so it has to be removed from m.
        case NBank: return op(n, m & 7, 0);
        // Two vectors share one field: its upper two bits select FVn and its lower two bits FVm.
        // For 0xF6ED the field is 6, which gives n = 4 and m = 8, or FIPR FV8,FV4. Both numbers
        // are those of a vector's first register.
        case FvNFvM: return op(n & 12, (n & 3) * 4, 0);
        // The lower two bits of the field belong to the opcode. Clearing them leaves 0, 4, 8 or
        // 12, the first register of a vector.
        case FvN: return op(n & 12, 0, 0);
        // Bit 8 of the word belongs to the opcode here, so n is made even, as the first register
        // of a pair.
        case DrN: return op(n & 14, 0, 0);
    }
    // The switch has a case for every Sh4Form. Reaching this point is undefined behavior, so a new
    // form needs its own case above.
    __builtin_unreachable();
}

// --- Effects

namespace {

// Turns a set from the table into a set of actual registers by replacing each placeholder with the
// bits it stands for. If two operands are the same register, their bits merge: ADD R3,R3 reads a
// set with just R3 in it.
uint64_t place_operands(uint64_t set, const Sh4Op& op, uint32_t fpscr) {
    const auto single = [](uint8_t number) { return FR0 << number; };
    // Two neighboring bits, starting at an even number: both 4 and 5 give FR4 and FR5.
    const auto pair = [](uint8_t number) { return 3 * FR0 << (number & 14); };
    const auto by_precision = [&](uint8_t number) {
        return fpscr & fpscr_pr ? pair(number) : single(number);
    };
    // With SZ set, an FMOV operand is a pair, and an odd number means a pair in the other bank.
    // Sets have a single bit for that whole bank, so 4 gives FR4 and FR5, but 5 gives XF.
    const auto by_size = [&](uint8_t number) {
        if (!(fpscr & fpscr_sz)) return single(number);
        return number & 1 ? XF : pair(number);
    };
    // Rn is the lowest placeholder. Rn - 1 therefore masks bits 0 to 48, which are the real
    // registers, both banks and memory, and these pass through unchanged. A new placeholder must
    // lie above them.
    uint64_t placed = set & (Rn - 1);
    if (set & Rn) placed |= 1ull << op.n;
    if (set & Rm) placed |= 1ull << op.m;
    if (set & FRn) placed |= single(op.n);
    if (set & DRn) placed |= pair(op.n);
    // This relies on sh4_decode() having made n a multiple of 4. With n = 12, the four bits end at
    // FR15, just below reg_bank.
    if (set & FVn) placed |= 15 * FR0 << op.n;
    if (set & FVm) placed |= 15 * FR0 << op.m;
    if (set & Pn) placed |= by_precision(op.n);
    if (set & Pm) placed |= by_precision(op.m);
    if (set & Sn) placed |= by_size(op.n);
    if (set & Sm) placed |= by_size(op.m);
    return placed;
}

}  // namespace

// Pass the FPSCR value from before the instruction runs. For FMOV FR2,FR4, the write is FR4 if SZ
// is clear, but FR4 and FR5 if it is set.
Sh4Effects sh4_effects(const Sh4Op& op, uint32_t fpscr) {
    const Sh4Effects& roles = table[op.row].effects;
    const uint64_t writes = place_operands(roles.writes, op, fpscr);
    // reg_bank and reg_xf each stand for a whole bank. After a write to a single register, the bank's other
    // registers still have their old values. The result depends on these values, so the write also counts as
    // a read.
    return {place_operands(roles.reads, op, fpscr) | (writes & (reg_bank | reg_xf)), writes};
}

// --- Running

namespace {

// This switch lets the compiler inline short instructions. It is 1.6 times as fast as calling a function for
// each instruction.
[[gnu::always_inline]] inline Sh4Flow execute(Sh4Core& core, const Sh4Op& op) {
    // The cases are the row numbers of the table, so this does the same as table[op.row].execute.
    switch (op.row) {
// Inside a case the row is a constant and the table is constexpr, so the compiler knows which
// function is called and can inline it.
#define ROW(n) \
    case n:    \
        return table[n].execute(core, op);
// Appends a digit to the argument: TEN_ROWS(13) makes the cases 130 to 139.
#define TEN_ROWS(n) \
    ROW(n##0) ROW(n##1) ROW(n##2) ROW(n##3) ROW(n##4) ROW(n##5) ROW(n##6) ROW(n##7) ROW(n##8) ROW(n##9)
        // The empty argument makes the cases 0 to 9. An argument of 0 would produce 08 and 09,
        // which are not valid octal constants.
        TEN_ROWS()
        TEN_ROWS(1)
        TEN_ROWS(2)
        TEN_ROWS(3)
        TEN_ROWS(4)
        TEN_ROWS(5)
        TEN_ROWS(6)
        TEN_ROWS(7)
        TEN_ROWS(8)
        TEN_ROWS(9)
        TEN_ROWS(10)
        TEN_ROWS(11)
        TEN_ROWS(12)
        TEN_ROWS(13)
        TEN_ROWS(14)
        TEN_ROWS(15)
        TEN_ROWS(16)
        TEN_ROWS(17)
        TEN_ROWS(18)
        TEN_ROWS(19)
        TEN_ROWS(20)
#undef TEN_ROWS
#undef ROW
    }
    // sh4_decode() only returns rows of the table, and the switch covers all of them. An Sh4Op
    // from elsewhere must keep to this range.
    __builtin_unreachable();
}
// Without this check, a row added to the table would compile without a case and run into the
// unreachable end of the switch.
static_assert(table.size() == 210, "the switch above needs a case for every row: TEN_ROWS, or ROW for a few");

}  // namespace

// Runs a block from its start until it ends, the budget is used up, or an instruction returns
// something other than Next. The block must have at least one instruction and budget_ must be at
// least 1, because the loop runs an instruction before it compares `left` with `end`. PC and the
// budget are kept in local variables and written back before each instruction.
[[gnu::flatten]] void Sh4Core::interpret(const Sh4Block& block) {
    const Sh4Op* op = block.ops;
    uint32_t pc = block.start;
    int32_t left = budget_;
    // One comparison per instruction covers both limits. With a budget of 100 and 8 instructions,
    // `end` is 92 and the whole block runs. With a budget of 5, `end` is 0 and the loop stops
    // after five instructions.
    const int32_t end = std::max(left - static_cast<int32_t>(block.count), 0);
    do {
        // The instruction finds its own address in PC. A taken branch replaces it with the target,
        // which finish_step() then expects there.
        regs.pc = pc;
        // Makes the current budget visible to the instruction. If it changes budget_ and returns
        // Next, the change is lost, because `left` overwrites it. With any other flow,
        // finish_step() goes on from the changed value.
        budget_ = left;
        const Sh4Flow flow = execute(*this, *op);
        // op + 1 is read only for a SlotJump. A block must therefore contain the decoded delay
        // slot of each slotted branch in it.
        if (flow != Sh4Flow::Next) [[unlikely]]
            return finish_step(pc, flow, op + 1);
        ++op;
        pc += 2;
        --left;
    } while (left != end);
    // The loop ended without a jump, so PC is set to the first instruction that has not run,
    // either after the block or within it.
    regs.pc = pc;
    budget_ = left;
}

// Runs one instruction at the current PC, together with its delay slot if it takes a slotted
// branch. It does not check the budget first.
void Sh4Core::step_instruction() {
    const uint32_t pc = regs.pc;
    const Sh4Op op = sh4_decode(fetch(pc), pc);
    const Sh4Flow flow = table[op.row].execute(*this, op);
    // Called for every flow, even Next, because PC and the budget have not been moved on yet. The
    // null slot makes finish_step() fetch and decode a delay slot itself.
    finish_step(pc, flow, nullptr);
}

// Call this after the instruction at `pc` has returned `flow`. Updates PC and budget_, and runs the delay
// slot of a taken branch. `slot` is null if the delay slot isn't decoded yet.
[[gnu::noinline]] void Sh4Core::finish_step(uint32_t pc, Sh4Flow flow, const Sh4Op* slot) {
    // Every instruction costs 1, and a delay slot costs 1 more below. A branch is not separated
    // from its slot, so a budget of 1 can end at -1.
    --budget_;
    // PC already holds the target, so it must not be touched.
    if (flow == Sh4Flow::Jump) return;
    // Moves PC on to the following instruction and keeps the old value, which matters only for a
    // SlotJump. For Next and Stop it is dropped, so a function that sets PC itself must return one
    // of the jump flows.
    const uint32_t target = std::exchange(regs.pc, pc + 2);
    if (flow != Sh4Flow::SlotJump) return;

    const Sh4Op op = slot ? *slot : sh4_decode(fetch(pc + 2), pc + 2);
    // PC is now the address of the slot. The mask removes the top three bits, which select a
    // region of the SH-4 address space, so that the same location matches through different
    // regions. hook_ can only match if it has these bits clear.
    if (!sh4_allowed_in_slot(table[op.row].kind) || (regs.pc & 0x1FFFFFFF) == hook_) {
        // Moves PC back to the branch, which is also the address passed to fatal().
        regs.pc = pc;
        fatal("instruction not allowed in a delay slot", pc);
    }
    // The returned flow is not needed: branches have been ruled out above, and interpret() leaves
    // the block after this call in any case.
    table[op.row].execute(*this, op);
    --budget_;
    // This comes last, because the slot has to run with its own address in PC. The target was
    // fixed before the slot ran, so a slot that changes R1 does not affect a JMP @R1 before it.
    regs.pc = target;
}

}  // namespace ivra
