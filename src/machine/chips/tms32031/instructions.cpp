#include "machine/chips/tms32031/instructions.h"

#include <algorithm>

#include "machine/chips/tms32031/control.h"
#include "machine/chips/tms32031/moves.h"

namespace ivra {

using namespace tms32031;

namespace {

// Returns the same function for all forms of an instruction.
template <Tms32031Function function>
constexpr Tms32031Function only(uint32_t) {
    return function;
}

// If the operand is not in memory, the instruction does nothing.
template <Tms32031Function (*function)(uint32_t word)>
constexpr Tms32031Function from_memory_only(uint32_t word) {
    const uint32_t source = bits(word, 21, 2);
    return source == 1 || source == 2 ? function(word) : nothing;
}

// In a name, lower-case letters stand for operands:
//
//   s  the source, a signed number
//   u  the source, an unsigned number
//   f  the source, a floating-point number
//   a  the first source, if there are two
//   b  the second source
//   d  the destination
//   t  the target of a branch, as an address
//   e  the target of a branch, as a register or a distance
//   l  the counter of a branch
//   v  the number of a trap
//   c  the condition of a load
//   k  the condition of a branch, call, trap or return
//   g  the D in the name of a delayed branch
//   w  the whole word
//
// In two parallel instructions:
//
//   x  the indirect address in bits 8 to 15
//   y  the indirect address in bits 0 to 7
//   h  the register at bit 16
//   i  the register at bit 22
//   j  the register at bit 19
//   m  the first factor
//   n  the second factor
//   q  the register for the product
//   o  the first term
//   p  the second term
//   r  the register for the sum or difference
constexpr Tms32031Instruction table[] = {
    {0xFF800000, 0x00000000, "ABSF f,d", two_operands<absf>},
    {0xFF800000, 0x00800000, "ABSI s,d", two_operands<absi>},
    {0xFF800000, 0x01000000, "ADDC s,d", two_operands<addc>},
    {0xFF800000, 0x01800000, "ADDF f,d", two_operands<addf>},
    {0xFF800000, 0x02000000, "ADDI s,d", two_operands<addi>},
    {0xFF800000, 0x02800000, "AND u,d", two_operands<and_, Source::Unsigned>},
    {0xFF800000, 0x03000000, "ANDN u,d", two_operands<andn, Source::Unsigned>},
    {0xFF800000, 0x03800000, "ASH s,d", two_operands<ash>},
    {0xFF800000, 0x04000000, "CMPF f,d", two_operands<cmpf>},
    {0xFF800000, 0x04800000, "CMPI s,d", two_operands<cmpi>},
    {0xFF800000, 0x05000000, "FIX f,d", two_operands<fix>},
    {0xFF800000, 0x05800000, "FLOAT s,d", two_operands<float_>},
    {0xFF800000, 0x06000000, "IDLE", only<idle>},
    {0xFF800000, 0x06800000, "LDE f,d", two_operands<lde>},
    {0xFF800000, 0x07000000, "LDF f,d", two_operands<ldf>},
    {0xFF800000, 0x07800000, "LDFI f,d", from_memory_only<two_operands<ldf>>},
    {0xFF800000, 0x08000000, "LDI s,d", two_operands<ldi>},
    {0xFF800000, 0x08800000, "LDII s,d", from_memory_only<two_operands<ldi>>},
    {0xFF800000, 0x09000000, "LDM f,d", two_operands<ldm>},
    {0xFF800000, 0x09800000, "LSH s,d", two_operands<lsh>},
    {0xFF800000, 0x0A000000, "MPYF f,d", two_operands<mpyf>},
    {0xFF800000, 0x0A800000, "MPYI s,d", two_operands<mpyi>},
    {0xFF800000, 0x0B000000, "NEGB s,d", two_operands<negb>},
    {0xFF800000, 0x0B800000, "NEGF f,d", two_operands<negf>},
    {0xFF800000, 0x0C000000, "NEGI s,d", two_operands<negi>},
    {0xFFE00000, 0x0CC00000, "NOP s", with_address<touch>},
    {0xFF800000, 0x0C800000, "NOP", only<nothing>},
    {0xFF800000, 0x0D000000, "NORM f,d", two_operands<norm>},
    {0xFF800000, 0x0D800000, "NOT u,d", two_operands<not_, Source::Unsigned>},
    {0xFFE00000, 0x0E200000, "POP d", only<pop<ldi>>},
    {0xFFE00000, 0x0EA00000, "POPF d", only<pop<ldf>>},
    {0xFFE00000, 0x0F200000, "PUSH d", only<push<uint32_t>>},
    {0xFFE00000, 0x0FA00000, "PUSHF d", only<push<TmsFloat>>},
    {0xFF800000, 0x10000000, "OR u,d", two_operands<or_, Source::Unsigned>},
    {0xFF800001, 0x10800000, "MAXSPEED", only<set_power>},
    {0xFF800001, 0x10800001, "LOPOWER", only<set_power>},
    {0xFF800000, 0x11000000, "RND f,d", two_operands<rnd>},
    {0xFFE00000, 0x11E00000, "ROL d", only<on_destination<rol>>},
    {0xFFE00000, 0x12600000, "ROLC d", only<on_destination<rolc>>},
    {0xFFE00000, 0x12E00000, "ROR d", only<on_destination<ror>>},
    {0xFFE00000, 0x13600000, "RORC d", only<on_destination<rorc>>},
    {0xFF800000, 0x13800000, "RPTS u", with_source<uint32_t, rpts, Source::Unsigned>},
    {0xFF800000, 0x14000000, "STF d,f", with_address<store<TmsFloat>>},
    {0xFF800000, 0x14800000, "STFI d,f", with_address<store<TmsFloat>>},
    {0xFF800000, 0x15000000, "STI d,s", with_address<store<uint32_t>>},
    {0xFF800000, 0x15800000, "STII d,s", with_address<store<uint32_t>>},
    {0xFF800000, 0x16000000, "SIGI", only<nothing>},
    {0xFF800000, 0x16800000, "SUBB s,d", two_operands<subb>},
    {0xFF800000, 0x17000000, "SUBC s,d", two_operands<subc>},
    {0xFF800000, 0x17800000, "SUBF f,d", two_operands<subf>},
    {0xFF800000, 0x18000000, "SUBI s,d", two_operands<subi>},
    {0xFF800000, 0x18800000, "SUBRB s,d", two_operands<subrb>},
    {0xFF800000, 0x19000000, "SUBRF f,d", two_operands<subrf>},
    {0xFF800000, 0x19800000, "SUBRI s,d", two_operands<subri>},
    {0xFF800000, 0x1A000000, "TSTB u,d", two_operands<tstb, Source::Unsigned>},
    {0xFF800000, 0x1A800000, "XOR u,d", two_operands<xor_, Source::Unsigned>},
    {0xFF800000, 0x1B000000, "IACK s", with_address<iack>},

    {0xFF800000, 0x20000000, "ADDC3 b,a,d", three_operands<addc>},
    {0xFF800000, 0x20800000, "ADDF3 b,a,d", three_operands<addf>},
    {0xFF800000, 0x21000000, "ADDI3 b,a,d", three_operands<addi>},
    {0xFF800000, 0x21800000, "AND3 b,a,d", three_operands<and_>},
    {0xFF800000, 0x22000000, "ANDN3 b,a,d", three_operands<andn>},
    {0xFF800000, 0x22800000, "ASH3 b,a,d", three_operands<ash>},
    {0xFF800000, 0x23000000, "CMPF3 b,a", three_operands<cmpf>},
    {0xFF800000, 0x23800000, "CMPI3 b,a", three_operands<cmpi>},
    {0xFF800000, 0x24000000, "LSH3 b,a,d", three_operands<lsh>},
    {0xFF800000, 0x24800000, "MPYF3 b,a,d", three_operands<mpyf>},
    {0xFF800000, 0x25000000, "MPYI3 b,a,d", three_operands<mpyi>},
    {0xFF800000, 0x25800000, "OR3 b,a,d", three_operands<or_>},
    {0xFF800000, 0x26000000, "SUBB3 b,a,d", three_operands<subb>},
    {0xFF800000, 0x26800000, "SUBF3 b,a,d", three_operands<subf>},
    {0xFF800000, 0x27000000, "SUBI3 b,a,d", three_operands<subi>},
    {0xFF800000, 0x27800000, "TSTB3 b,a", three_operands<tstb>},
    {0xFF800000, 0x28000000, "XOR3 b,a,d", three_operands<xor_>},

    {0xF0000000, 0x40000000, "LDFc f,d", ldfcond},
    {0xF0000000, 0x50000000, "LDIc s,d", ldicond},

    {0xFF000000, 0x60000000, "BR t", only<br>},
    {0xFF000000, 0x61000000, "BRD t", only<brd>},
    {0xFF000000, 0x62000000, "CALL t", only<call_address>},
    {0xFF000000, 0x64000000, "RPTB t", only<rptb>},
    {0xFC000000, 0x68000000, "Bkg e", only<bcond>},
    {0xFC000000, 0x6C000000, "DBkg l,e", only<dbcond>},
    {0xFFE00000, 0x70000000, "CALLk e", only<callcond>},
    {0xFFE00000, 0x72000000, "CALLk e", only<callcond>},
    {0xFFE00000, 0x74000000, "TRAPk v", only<trapcond>},
    {0xFFE00000, 0x78000000, "RETIk", only<reticond>},
    {0xFFE00000, 0x78800000, "RETSk", only<retscond>},

    {0xCC000000, 0x80000000, "MPYF3 n,m,q || ADDF3 p,o,r", multiply_with<mpyf, addf>},
    {0xCC000000, 0x84000000, "MPYF3 n,m,q || SUBF3 p,o,r", multiply_with<mpyf, subf>},
    {0xCC000000, 0x88000000, "MPYI3 n,m,q || ADDI3 p,o,r", multiply_with<mpyi, addi>},
    {0xCC000000, 0x8C000000, "MPYI3 n,m,q || SUBI3 p,o,r", multiply_with<mpyi, subi>},

    {0xFE000000, 0xC0000000, "STF i,y || STF h,x", only<store_two<TmsFloat>>},
    {0xFE000000, 0xC2000000, "STI i,y || STI h,x", only<store_two<uint32_t>>},
    {0xFE000000, 0xC4000000, "LDF y,i || LDF x,j", only<load_two<TmsFloat>>},
    {0xFE000000, 0xC6000000, "LDI y,i || LDI x,j", only<load_two<uint32_t>>},
    {0xFE000000, 0xC8000000, "ABSF y,i || STF h,x", only<compute_and_store<absf>>},
    {0xFE000000, 0xCA000000, "ABSI y,i || STI h,x", only<compute_and_store<absi>>},
    {0xFE000000, 0xCC000000, "ADDF3 y,j,i || STF h,x", only<compute_and_store<addf>>},
    {0xFE000000, 0xCE000000, "ADDI3 y,j,i || STI h,x", only<compute_and_store<addi>>},
    {0xFE000000, 0xD0000000, "AND3 y,j,i || STI h,x", only<compute_and_store<and_>>},
    {0xFE000000, 0xD2000000, "ASH3 j,y,i || STI h,x", only<compute_and_store<ash>>},
    {0xFE000000, 0xD4000000, "FIX y,i || STI h,x", only<compute_and_store<fix>>},
    {0xFE000000, 0xD6000000, "FLOAT y,i || STF h,x", only<compute_and_store<float_>>},
    {0xFE000000, 0xD8000000, "LDF y,i || STF h,x", only<compute_and_store<copy<TmsFloat>>>},
    {0xFE000000, 0xDA000000, "LDI y,i || STI h,x", only<compute_and_store<copy<uint32_t>>>},
    {0xFE000000, 0xDC000000, "LSH3 j,y,i || STI h,x", only<compute_and_store<lsh>>},
    {0xFE000000, 0xDE000000, "MPYF3 y,j,i || STF h,x", only<compute_and_store<mpyf>>},
    {0xFE000000, 0xE0000000, "MPYI3 y,j,i || STI h,x", only<compute_and_store<mpyi>>},
    {0xFE000000, 0xE2000000, "NEGF y,i || STF h,x", only<compute_and_store<negf>>},
    {0xFE000000, 0xE4000000, "NEGI y,i || STI h,x", only<compute_and_store<negi>>},
    {0xFE000000, 0xE6000000, "NOT y,i || STI h,x", only<compute_and_store<not_>>},
    {0xFE000000, 0xE8000000, "OR3 y,j,i || STI h,x", only<compute_and_store<or_>>},
    {0xFE000000, 0xEA000000, "SUBF3 j,y,i || STF h,x", only<compute_and_store<subf>>},
    {0xFE000000, 0xEC000000, "SUBI3 j,y,i || STI h,x", only<compute_and_store<subi>>},
    {0xFE000000, 0xEE000000, "XOR3 y,j,i || STI h,x", only<compute_and_store<xor_>>},

    {0x00000000, 0x00000000, ".WORD w", only<nothing>},
};

// These bits of an instruction select the function that executes it.
constexpr uint32_t number_bits = 0xFFE00000;

constexpr auto functions = [] {
    std::array<Tms32031Function, 2048> made{};
    for (uint32_t number = 0; number < made.size(); ++number) {
        const uint32_t word = number << 21;
        const Tms32031Instruction* row = table;
        while ((word ^ row->value) & row->mask & number_bits) ++row;
        made[number] = row->function_of(word);
    }
    return made;
}();

}  // namespace

const std::array<Tms32031Function, 2048> tms32031_functions = functions;

const Tms32031Instruction& tms32031_instruction(uint32_t word) {
    return *std::ranges::find_if(table, [&](const Tms32031Instruction& instruction) {
        return (word & instruction.mask) == instruction.value;
    });
}

}  // namespace ivra
