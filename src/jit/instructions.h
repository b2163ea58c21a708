// The x86-64 instructions that translators write, with the operands in the order of Intel's manuals.
#pragma once

#include <concepts>
#include <type_traits>

#include "jit/encoder.h"

namespace ivra::jit {

// Translates each instruction into an opcode and operands for X64Encoder, which appends the bytes.
// Overloads choose the form by operand type: one register goes into the ModRM field, and the other
// operand, a register or memory, into the rest. any_size() and sized() adapt the opcode to the
// operand width. Arithmetic goes through alu(), shifts go through shift(), and instructions that
// can write their result just to a register often use into_register(). When the buffer is full,
// the encoder drops instructions and remembers this, so callers need no check after each one.
class X64Instructions : public X64Encoder {
public:
    // Integer instructions. `to` and `from` are registers or memory, and `from` can also be a signed or
    // unsigned constant. In a 64-bit instruction, the constant must fit into 32 signed bits. Only a mov to a
    // register accepts every 64-bit constant.
    template <int Bits>
    void mov(Gp<Bits> to, std::type_identity_t<GpOrMem<Bits>> from) {
        encode(any_size(Bits, 0x8A), to, from);
    }
    template <int Bits>
    void mov(GpOrMem<Bits> to, Gp<Bits> from) {
        // The direction is reversed here: the ModRM field holds the source, so the destination may
        // be memory.
        encode(any_size(Bits, 0x88), from, to);
    }
    // Template deduction ignores conversions, so a Mem argument would not match the GpOrMem
    // overload by itself.
    template <int Bits>
    void mov(Mem<Bits> to, Gp<Bits> from) {
        mov(GpOrMem(to), from);
    }
    void mov(auto to, std::integral auto value) {
        encode(any_size(to.bits, 0xC6), 0, GpOrMem(to), constant(to.bits, value));
    }
    // Shorter than the general form, which needs a ModRM byte. Like every 32-bit write to a
    // register, it clears the upper half of the 64-bit register. It leaves the flags alone, even
    // for 0.
    void mov(Gp32 to, std::integral auto value) { encode_in_opcode(0xB8, to, constant(32, value)); }
    void mov(GpOrMem<32> to, std::integral auto value) {
        if (!to.in_memory) return mov(Gp32(to.number), value);
        mov(Mem<32>{to.address}, value);
    }
    // The length depends on the value. For RAX, 1 takes 5 bytes, -1 takes 7 bytes with sign
    // extension, and 1 << 40 takes 10 bytes.
    void mov(Gp64 to, std::integral auto value) { mov_constant(to, static_cast<int64_t>(value)); }
    // The address becomes part of the code, so the object must stay where it is for as long as the
    // code can run.
    template <class T>
    void mov(Gp64 to, T* pointer) {
        mov_constant(to, reinterpret_cast<intptr_t>(pointer));
    }
    // Tests whether a number is present, not whether it is zero. A known 0 is therefore still
    // written as a constant.
    void mov(Gp32 to, const Value& from) { from.number ? mov(to, *from.number) : mov(to, from.place); }
    template <int Bits>
    void movzx(Gp<Bits> to, auto from) {
        // There is no form for 32 bits, because a 32-bit mov already clears the upper half.
        static_assert(from.bits <= 16 && from.bits < Bits);
        encode(sized(Bits, from.bits == 8 ? 0x0FB6 : 0x0FB7), to, GpOrMem(from));
    }
    template <int Bits>
    void movsx(Gp<Bits> to, auto from) {
        static_assert(from.bits < Bits);
        // The opcode tells the width of the source, and sized() sets that of the result. Opcode 63
        // extends 32 bits to 64.
        encode(sized(Bits, from.bits == 8 ? 0x0FBE : from.bits == 16 ? 0x0FBF : 0x63), to, GpOrMem(from));
    }
    // Computes the address without accessing memory. The flags stay as they are, so this can add
    // numbers between a comparison and its jump.
    template <int Bits>
    void lea(Gp<Bits> to, Address address) {
        encode(sized(Bits, 0x8D), to, GpOrMem(Mem<Bits>{address}));
    }
    // These work on 64 bits without REX.W. For example, push(r12) becomes 41 54.
    void push(Gp64 from) { encode_in_opcode(0x50, from); }
    void pop(Gp64 to) { encode_in_opcode(0x58, to); }

    template <int Bits>
    void alu(Alu op, Gp<Bits> to, std::type_identity_t<GpOrMem<Bits>> from) {
        // Each operation has a block of eight opcodes. Operation 5 gives 0x28 + 2 = 0x2A for
        // bytes, and any_size() makes it 0x2B for wider operands.
        encode(any_size(Bits, static_cast<int>(op) * 8 + 2), to, from);
    }
    template <int Bits>
    void alu(Alu op, GpOrMem<Bits> to, Gp<Bits> from) {
        encode(any_size(Bits, static_cast<int>(op) * 8), from, to);
    }
    template <int Bits>
    void alu(Alu op, Mem<Bits> to, Gp<Bits> from) {
        alu(op, GpOrMem(to), from);
    }
    void alu(Alu op, auto to, std::integral auto value) {
        // A constant from -128 to 127 takes one byte, which the processor sign-extends. For 32
        // bits, constant() turns 0xFFFFFFF0 into -16, so this mask is short too, but 200 needs
        // four bytes.
        encode_shortest(any_size(to.bits, 0x80), static_cast<int>(op), GpOrMem(to), constant(to.bits, value));
    }
    void alu(Alu op, Gp32 to, const Value& from) {
        from.number ? alu(op, to, *from.number) : alu(op, to, from.place);
    }
    void add(auto to, auto from) { alu(Alu::Add, to, from); }
    void or_(auto to, auto from) { alu(Alu::Or, to, from); }
    void adc(auto to, auto from) { alu(Alu::Adc, to, from); }
    void sbb(auto to, auto from) { alu(Alu::Sbb, to, from); }
    void and_(auto to, auto from) { alu(Alu::And, to, from); }
    void sub(auto to, auto from) { alu(Alu::Sub, to, from); }
    void xor_(auto to, auto from) { alu(Alu::Xor, to, from); }
    void cmp(auto to, auto from) { alu(Alu::Cmp, to, from); }
    template <int Bits>
    void test(std::type_identity_t<GpOrMem<Bits>> one, Gp<Bits> other) {
        encode(any_size(Bits, 0x84), other, one);
    }
    // Unlike alu(), test has no form with a sign-extended byte, so the constant keeps its full
    // size.
    void test(auto one, std::integral auto mask) {
        encode(any_size(one.bits, 0xF6), 0, GpOrMem(one), constant(one.bits, mask));
    }
    // inc and dec keep the carry flag, while add and sub with 1 would overwrite it.
    void inc(auto to) { encode(any_size(to.bits, 0xFE), 0, GpOrMem(to)); }
    void dec(auto to) { encode(any_size(to.bits, 0xFE), 1, GpOrMem(to)); }
    void not_(auto to) { encode(any_size(to.bits, 0xF6), 2, GpOrMem(to)); }
    void neg(auto to) { encode(any_size(to.bits, 0xF6), 3, GpOrMem(to)); }

    // With one operand, multiplications and divisions work on RDX:RAX, or on AX for bytes.
    void mul(auto by) { encode(any_size(by.bits, 0xF6), 4, GpOrMem(by)); }
    void imul(auto by) { encode(any_size(by.bits, 0xF6), 5, GpOrMem(by)); }
    // The dividend's upper half must be set up first. The processor raises an exception if the
    // divisor is 0 or the quotient does not fit.
    void div(auto by) { encode(any_size(by.bits, 0xF6), 6, GpOrMem(by)); }
    // Keeps just the lower half of the product and leaves RDX alone, unless RDX is the
    // destination.
    void imul(auto to, auto by) { into_register(0x0FAF, to, by); }
    void imul(auto to, auto from, std::integral auto by) {
        encode_shortest(sized(to.bits, 0x69), to, GpOrMem(from), constant(to.bits, by));
    }

    // Shifts by a constant or by CL.
    void shift(Shift op, auto to, std::integral auto count) {
        // The processor uses the count modulo 32, or modulo 64 for 64-bit operands. Shifting a
        // 32-bit register by 32 thus changes nothing.
        encode(any_size(to.bits, 0xC0), static_cast<int>(op), GpOrMem(to), imm8(count));
    }
    void shift(Shift op, auto to, Gp8 count) {
        // The instruction implies CL and has no bits to name another register.
        assert(count == cl);
        encode(any_size(to.bits, 0xD2), static_cast<int>(op), GpOrMem(to));
    }
    void rol(auto to, auto count) { shift(Shift::Rol, to, count); }
    void ror(auto to, auto count) { shift(Shift::Ror, to, count); }
    // rcl and rcr rotate through the carry flag, so the flag must be valid before them.
    void rcl(auto to, auto count) { shift(Shift::Rcl, to, count); }
    void rcr(auto to, auto count) { shift(Shift::Rcr, to, count); }
    void shl(auto to, auto count) { shift(Shift::Shl, to, count); }
    void shr(auto to, auto count) { shift(Shift::Shr, to, count); }
    void sar(auto to, auto count) { shift(Shift::Sar, to, count); }
    // Shifts `to` left and fills the gap with the highest bits of `from`. With 0x12345678,
    // 0x9ABCDEF0 and a count of 8, `to` becomes 0x3456789A.
    template <int Bits>
    void shld(Gp<Bits> to, Gp<Bits> from, std::integral auto count) {
        encode(sized(Bits, 0x0FA4), from, GpOrMem(to), imm8(count));
    }
    template <int Bits>
    void shld(Gp<Bits> to, Gp<Bits> from, Gp8 count) {
        assert(count == cl);
        encode(sized(Bits, 0x0FA5), from, GpOrMem(to));
    }

    // Copies the chosen bit to the carry flag. For a register, the bit number counts modulo the
    // width.
    template <int Bits>
    void bt(Gp<Bits> in, Gp<Bits> number) {
        encode(sized(Bits, 0x0FA3), number, GpOrMem(in));
    }
    void bt(auto in, std::integral auto number) {
        encode(sized(in.bits, 0x0FBA), 4, GpOrMem(in), imm8(number));
    }
    // If the source is 0, these set the zero flag and give no usable result. bsr returns the
    // position of the highest set bit, so 0x10 gives 4, not the number of leading zeros.
    void bsf(auto to, auto from) { into_register(0x0FBC, to, from); }
    void bsr(auto to, auto from) { into_register(0x0FBD, to, from); }
    template <int Bits>
    void bswap(Gp<Bits> to) {
        // The result of a 16-bit bswap is undefined.
        static_assert(Bits >= 32);
        encode_in_opcode(sized(Bits, 0x0FC8), to);
    }
    // A source in memory is read even if the condition is false, so its address must be valid in
    // both cases.
    void cmovcc(Cond cond, auto to, auto from) { into_register(0x0F40 + static_cast<int>(cond), to, from); }
    void setcc(Cond cond, GpOrMem<8> to) { encode(0x0F90 + static_cast<int>(cond), 0, to); }
    void setcc(Cond cond, Gp32 to) {  // sets the whole register to 0 or 1
        setcc(cond, Gp8(to));
        // setcc writes one byte, so the rest is cleared afterwards. Clearing the register with xor
        // beforehand would destroy the flags that setcc reads.
        movzx(to, Gp8(to));
    }

    // Copies the sign, zero, parity, auxiliary and carry flags to AH, but not the overflow flag.
    // sahf() takes them back from AH.
    void lahf() { encode_alone(0x9F); }
    void sahf() { encode_alone(0x9E); }
    void cmc() { encode_alone(0xF5); }
    void stc() { encode_alone(0xF9); }
    void ret() { encode_alone(0xC3); }

    // Floating-point numbers.
    void movss(Xmm to, XmmOrMem<32> from) { encode(0xF30F10, to, from); }
    void movss(Mem<32> to, Xmm from) { encode(0xF30F11, from, XmmOrMem(to)); }
    // An operand in memory must be aligned to 16 bytes, or the processor raises an exception. This
    // also holds for the other 128-bit operands here, except that of vfmadd231ps().
    void movaps(Xmm to, XmmOrMem<128> from) { encode(0x0F28, to, from); }
    void movaps(Mem<128> to, Xmm from) { encode(0x0F29, from, XmmOrMem(to)); }
    // Clears the upper 64 bits of `to`.
    void movq(Xmm to, XmmOrMem<64> from) { encode(0xF30F7E, to, from); }
    void movq(Mem<64> to, Xmm from) { encode(0x660FD6, from, XmmOrMem(to)); }
    void movd(Xmm to, GpOrMem<32> from) { encode(0x660F6E, to, from); }
    void movd(GpOrMem<32> to, Xmm from) { encode(0x660F7E, from, to); }
    void movq(Xmm to, Gp64 from) { encode(wide(0x660F6E), to, GpOrMem(from)); }
    void movq(Gp64 to, Xmm from) { encode(wide(0x660F7E), from, GpOrMem(to)); }

    // The prefix F3 selects single precision and F2 double precision. The operation is the last
    // opcode byte.
    void alu_ss(FloatAlu op, Xmm to, XmmOrMem<32> from) { encode(0xF30F00 + static_cast<int>(op), to, from); }
    void alu_sd(FloatAlu op, Xmm to, XmmOrMem<64> from) { encode(0xF20F00 + static_cast<int>(op), to, from); }
    void addss(Xmm to, XmmOrMem<32> from) { alu_ss(FloatAlu::Add, to, from); }
    void addsd(Xmm to, XmmOrMem<64> from) { alu_sd(FloatAlu::Add, to, from); }
    void mulss(Xmm to, XmmOrMem<32> from) { alu_ss(FloatAlu::Mul, to, from); }
    void mulsd(Xmm to, XmmOrMem<64> from) { alu_sd(FloatAlu::Mul, to, from); }
    void subss(Xmm to, XmmOrMem<32> from) { alu_ss(FloatAlu::Sub, to, from); }
    void subsd(Xmm to, XmmOrMem<64> from) { alu_sd(FloatAlu::Sub, to, from); }
    void divss(Xmm to, XmmOrMem<32> from) { alu_ss(FloatAlu::Div, to, from); }
    void divsd(Xmm to, XmmOrMem<64> from) { alu_sd(FloatAlu::Div, to, from); }
    void sqrtss(Xmm to, XmmOrMem<32> from) { encode(0xF30F51, to, from); }
    void sqrtsd(Xmm to, XmmOrMem<64> from) { encode(0xF20F51, to, from); }
    // Inverts `to`, not `from`: the result is ~to & from. The mask of bits to clear therefore
    // belongs in `to`.
    void andnps(Xmm to, XmmOrMem<128> from) { encode(0x0F55, to, from); }
    void xorps(Xmm to, XmmOrMem<128> from) { encode(0x0F57, to, from); }

    // Sets the zero, parity and carry flags. A NaN sets all three, so it looks equal unless the
    // parity flag is tested as well.
    void ucomiss(Xmm to, XmmOrMem<32> from) { encode(0x0F2E, to, from); }
    void ucomisd(Xmm to, XmmOrMem<64> from) { encode(0x660F2E, to, from); }
    // Writes a mask to the lowest number, all ones if the comparison holds and otherwise 0, and
    // leaves the flags alone.
    void cmpss(Xmm to, XmmOrMem<32> from, Compare how) { encode(0xF30FC2, to, from, imm8(how)); }
    void cmpsd(Xmm to, XmmOrMem<64> from, Compare how) { encode(0xF20FC2, to, from, imm8(how)); }

    // Conversions. Functions with "tt" in their name cut off the fraction. All others use the rounding mode
    // in MXCSR.
    void cvtsi2ss(Xmm to, GpOrMem<32> from) { encode(0xF30F2A, to, from); }
    // REX.W makes the source 64 bits wide. The upper numbers in `to` keep their values.
    void cvtsi2ss(Xmm to, GpOrMem<64> from) { encode(wide(0xF30F2A), to, from); }
    void cvtsi2sd(Xmm to, GpOrMem<32> from) { encode(0xF20F2A, to, from); }
    void cvtsi2sd(Xmm to, GpOrMem<64> from) { encode(wide(0xF20F2A), to, from); }
    // A NaN or a result out of range gives the lowest integer, for example 0x80000000 for 32 bits.
    // The same holds for the two conversions below.
    template <int Bits>
    void cvtss2si(Gp<Bits> to, XmmOrMem<32> from) {
        encode(sized(Bits, 0xF30F2D), to, from);
    }
    template <int Bits>
    void cvttss2si(Gp<Bits> to, XmmOrMem<32> from) {
        encode(sized(Bits, 0xF30F2C), to, from);
    }
    template <int Bits>
    void cvttsd2si(Gp<Bits> to, XmmOrMem<64> from) {
        encode(sized(Bits, 0xF20F2C), to, from);
    }
    void cvtss2sd(Xmm to, XmmOrMem<32> from) { encode(0xF30F5A, to, from); }
    void cvtsd2ss(Xmm to, XmmOrMem<64> from) { encode(0xF20F5A, to, from); }

    // Four numbers at once.
    void pshufd(Xmm to, XmmOrMem<128> from, int order) { encode(0x660F70, to, from, imm8(order)); }
    // Bits 4 and 5 of `order` choose the place in `to`, and bits 0 to 3 mark places to clear. For
    // example, 0x10 writes the second number.
    void insertps(Xmm to, XmmOrMem<32> from, int order) { encode(0x660F3A21, to, from, imm8(order)); }
    // Comparing a register with itself sets all its bits. A following pslld() by 31 leaves just
    // the sign bits.
    void pcmpeqd(Xmm to, XmmOrMem<128> from) { encode(0x660F76, to, from); }
    void pslld(Xmm to, int count) { encode(0x660F72, 6, XmmOrMem<128>(to), imm8(count)); }

    // a = b * c + a, rounded once. Use this only if __builtin_cpu_supports("fma") is true.
    void vfmadd231ss(Xmm a, Xmm b, XmmOrMem<32> c) { encode_vex(0x660F38B9, a, b, c); }
    void vfmadd231ps(Xmm a, Xmm b, XmmOrMem<128> c) { encode_vex(0x660F38B8, a, b, c); }

protected:
    using X64Encoder::X64Encoder;

private:
    template <int Bits>
    void into_register(Opcode opcode, Gp<Bits> to, std::type_identity_t<GpOrMem<Bits>> from) {
        // Uses sized() because the lowest opcode bit does not mean a width here. Setting it would
        // turn the cmov opcode 0F 44 into 0F 45, the opposite condition.
        encode(sized(Bits, opcode), to, from);
    }
};

}  // namespace ivra::jit
