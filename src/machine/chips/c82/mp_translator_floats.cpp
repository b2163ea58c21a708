// Inline forms of the master processor's floating point. What is not about singles is a call.
#include <cstddef>

#include "machine/chips/c82/mp_floats.h"
#include "machine/chips/c82/mp_integers.h"
#include "machine/chips/c82/mp_translator_code.h"
#include "machine/chips/c82/soft_float.h"

namespace ivra {

using namespace jit;
using namespace c82_mp;

static constexpr Mem<32> ie = dword[rbx + offsetof(C82MpRegisters, ie)],
                         fpst = dword[rbx + offsetof(C82MpRegisters, fpst)];

void C82MpCodeWriter::exclude_exceptions() {
    mov(eax, ie);
    and_(eax, float_interrupts | interrupts_on);
    cmp(eax, interrupts_on);
    jcc(Cond::NotEqual, slow_call());
}

// Without exceptions, floats are quiet, too.
bool C82MpCodeWriter::calculate() {
    exclude_exceptions();
    const uint32_t operation = bits(word_, 13, 3), types = bits(word_, 5, 6);
    if (operation <= Divide && types == 0) {
        calculate_singles(operation);
        return true;
    }
    test(fpst, 1u << fpst_unsettled);
    jcc(Cond::NotZero, slow_call());
    return call_quietly();
}

// Such an instruction may load or store, too. It is quiet where that needs no bus.
bool C82MpCodeWriter::calculate_vector() {
    exclude_exceptions();
    test(fpst, 1u << fpst_unsettled);
    jcc(Cond::NotZero, slow_call());
    const bool loads = bit(word_, 10), second = bit(word_, 6);
    if (loads || second) {
        const size_t pointer = !loads   ? offsetof(C82MpRegisters, outp)
                               : second ? offsetof(C82MpRegisters, in1p)
                                        : offsetof(C82MpRegisters, in0p);
        const unsigned size = bit(word_, 9) ? 3 : 2;
        mov(eax, dword[rbx + static_cast<int64_t>(pointer)]);
        test(eax, (1u << size) - 1);
        jcc(Cond::NotZero, slow_call());
        find_memory(size, !loads);
    }
    return call_quietly();
}

// A single without its sign, moved up by one bit.
static constexpr uint32_t power_of_2(int exponent) {
    return static_cast<uint32_t>(exponent + 127) << 24;
}

// Denormals are left to the row's function.
void C82MpCodeWriter::load_single(Xmm to, const Value& from) {
    mov(eax, from);
    movd(to, GpOrMem<32>(eax));
    lea(eax, Address(rax * 2) - 1);
    cmp(eax, power_of_2(-126) - 1);
    jcc(Cond::Below, slow_call());
}

// So are tiny and huge results: where the host's is right, and which flags there are, is certain for all
// others.
void C82MpCodeWriter::calculate_singles(uint32_t operation) {
    constexpr Xmm x = xmm0, y = xmm1, result = xmm2, other = xmm3;
    constexpr Gp32 is_inexact = ecx, result_bits = esi;
    mov(edx, fpst);
    test(edx, 3u << fpst_rounding | 1u << fpst_unsettled);
    jcc(Cond::NotZero, slow_call());
    load_single(x, operand_);
    load_single(y, value_of(field_n(word_)));

    movaps(result, x);
    mov(is_inexact, 0);
    if (operation <= Subtract) {
        // An exact sum less one operand is the other one.
        const bool adds = operation == Add;
        alu_ss(adds ? FloatAlu::Add : FloatAlu::Sub, result, y);
        movaps(other, adds ? result : x);
        subss(other, adds ? x : result);
        ucomiss(other, y);
        setcc(Cond::NotEqual, is_inexact);
        movaps(other, result);
        alu_ss(adds ? FloatAlu::Sub : FloatAlu::Add, other, y);
        ucomiss(other, x);
    } else {
        // A double holds any product of singles.
        const bool multiplies = operation == Multiply;
        alu_ss(multiplies ? FloatAlu::Mul : FloatAlu::Div, result, y);
        cvtss2sd(other, multiplies ? x : result);
        cvtss2sd(y, y);
        mulsd(other, y);
        cvtss2sd(x, multiplies ? result : x);
        ucomisd(other, x);
    }
    setcc(Cond::NotEqual, eax);
    or_(is_inexact, eax);

    Label is_zero;
    movd(GpOrMem<32>(result_bits), result);
    lea(eax, rsi * 2);
    if (operation != Divide) {
        or_(eax, is_inexact);
        jcc(Cond::Zero, is_zero, Reach::Short);
    }
    sub(eax, power_of_2(-124));
    cmp(eax, power_of_2(126) - power_of_2(-124));
    jcc(Cond::AboveEqual, slow_call());
    bind(is_zero);
    keep(result_bits);

    neg(is_inexact);
    and_(is_inexact, SoftFloat::inexact | SoftFloat::inexact << fpst_raised);
    and_(edx, fpst_kept);
    or_(edx, is_inexact);
    or_(edx, last_operation(word_, field_d(word_)));
    mov(fpst, edx);
}

}  // namespace ivra
