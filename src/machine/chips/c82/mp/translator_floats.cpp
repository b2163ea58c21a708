// Inline forms of the master processor's floating-point instructions. Most inline forms can only handle
// singles. For everything else, the code calls the instruction's function in the instruction table.
#include <cstddef>

#include "machine/chips/c82/mp/floats.h"
#include "machine/chips/c82/mp/translator_code.h"
#include "machine/chips/c82/soft_float.h"

namespace ivra {

using namespace jit;
using namespace c82_mp;

static constexpr Mem<32> ie = dword[rbx + offsetof(C82MpRegisters, ie)],
                         fpst = dword[rbx + offsetof(C82MpRegisters, fpst)];

// Returns the bits of 2^exponent, shifted to the left by one. To compare a number's absolute value with
// 2^exponent, shift the number's bits to the left by one, too. The shift drops the sign.
static constexpr uint32_t power_of_2(int exponent) {
    return static_cast<uint32_t>(exponent + 127) << 24;
}
static constexpr uint64_t double_power_of_2(int exponent) {
    return static_cast<uint64_t>(exponent + 1023) << 53;
}

// Jumps to slow_call() if the operation may raise an exception.
void C82MpCodeWriter::exclude_exceptions() {
    mov(eax, ie);
    and_(eax, float_interrupts | interrupts_on);
    cmp(eax, interrupts_on);
    jcc(Cond::NotEqual, slow_call());
    test(fpst, 1u << fpst_unsettled);
    jcc(Cond::NotZero, slow_call());
}

bool C82MpCodeWriter::calculate() {
    exclude_exceptions();
    const uint32_t operation = bits(word_, 13, 3), types = bits(word_, 5, 6);
    if (operation == Convert) return convert() || call_without_exceptions();
    if (operation > Divide || types != 0) return call_without_exceptions();
    calculate_singles(operation, operand_, value_of(field_n(word_)), field_d(word_));
    return true;
}

// Converts between singles and signed integers. False if there is no inline form.
bool C82MpCodeWriter::convert() {
    constexpr Gp32 whole = esi;
    const auto from = static_cast<SoftFloat::Type>(bits(word_, 5, 2)),
               to = static_cast<SoftFloat::Type>(bits(word_, 9, 2));
    const auto rounding = static_cast<SoftFloat::Rounding>(bits(word_, 7, 2));
    const uint32_t d = field_d(word_);
    if (from == SoftFloat::Single && to == SoftFloat::Signed && rounding <= SoftFloat::TowardZero) {
        load_single(xmm0, operand_);
        cmp(eax, power_of_2(31) - 1);
        jcc(Cond::AboveEqual, slow_call());
        if (rounding == SoftFloat::Nearest)
            cvtss2si(whole, xmm0);
        else
            cvttss2si(whole, xmm0);
        cvtsi2ss(xmm1, whole);
        ucomiss(xmm1, xmm0);
        setcc(Cond::NotEqual, ecx);
        if (d != 0) mov(reg(d), whole);
    } else if (from == SoftFloat::Signed && to == SoftFloat::Single && rounding == SoftFloat::Nearest) {
        mov(whole, operand_);
        cvtsi2ss(xmm0, whole);
        cvttss2si(eax, xmm0);
        cmp(eax, whole);
        setcc(Cond::NotEqual, ecx);
        if (d != 0) movd(GpOrMem<32>(reg(d)), xmm0);
    } else {
        return false;
    }
    mov(edx, fpst);
    keep_status(to, d, rounding);
    return true;
}

// Writes a vector instruction, including its load or store if it has one.
bool C82MpCodeWriter::calculate_vector() {
    const bool loads = bit(word_, 10), second = bit(word_, 6), is_wide = bit(word_, 9);
    const uint32_t d = field_d(word_);
    exclude_exceptions();
    if (!loads && !second) return calculate_alone(false) || call_without_exceptions();

    const Mem<32> pointer = dword[rbx + static_cast<int64_t>(!loads   ? offsetof(C82MpRegisters, outp)
                                                             : second ? offsetof(C82MpRegisters, in1p)
                                                                      : offsetof(C82MpRegisters, in0p))];
    constexpr Gp64 place = r8;
    const unsigned size = is_wide ? 3 : 2;
    mov(eax, pointer);
    test(eax, (1u << size) - 1);
    jcc(Cond::NotZero, slow_call());
    lea(place, find_memory(size, !loads));
    if ((loads && d < (is_wide ? 2 : 1)) || !calculate_alone(true)) return call_without_exceptions();

    alu(Alu::Add, pointer, 1u << size);
    if (loads)
        is_wide ? load_register<uint64_t>(place) : load_register<uint32_t>(place);
    else
        is_wide ? store_register<uint64_t>(place) : store_register<uint32_t>(place);
    return true;
}

// Writes a vector instruction without its load or store. False if there is no inline form.
bool C82MpCodeWriter::calculate_alone(bool accesses_memory) {
    const uint32_t operation = bits(word_, 13, 3), d = field_d(word_), n = field_n(word_);
    if (bit(word_, 5)) return false;  // the operand is a double
    if (operation <= VectorMultiply) {
        if (bit(word_, 7)) return false;
        const bool subtracts = operation == VectorSubtract;  // subtracts the operand from the register
        const Value x = operand_, y = value_of(n);
        calculate_singles(operation, subtracts ? y : x, subtracts ? x : y, n);
        return true;
    }
    // A double goes to a pair of registers, or to an accumulator if the instruction names no pair.
    const size_t number = bits(word_, 16, 1) << 1 | bits(word_, 11, 1);
    const Mem<64> accumulator =
        qword[rbx + static_cast<int64_t>(offsetof(C82MpRegisters, accumulator) + 8 * number)];
    const auto pair_or_accumulator = [&](uint32_t pair) {
        return pair != 0 ? qword[reg(pair & ~1u).address] : accumulator;
    };
    if (operation == VectorConvert) {
        if (bits(word_, 7, 2) != SoftFloat::Double || n == 1) return false;
        widen(pair_or_accumulator(n), n);
        return true;
    }
    const uint32_t pair = !accesses_memory && bit(word_, 9) ? d : 0;
    if (operation < MultiplyAdd || pair == 1) return false;
    accumulate(operation == MultiplySubtract, accumulator);
    if (!accesses_memory && !bit(word_, 7) && !bit(word_, 9))
        keep_truncated_single(d);
    else
        keep_double(pair_or_accumulator(pair), pair);
    return true;
}

// Jumps to slow_call() if the single is a denormal number.
void C82MpCodeWriter::load_single(Xmm to, const Value& from) {
    mov(eax, from);
    movd(to, GpOrMem<32>(eax));
    lea(eax, Address(rax * 2) - 1);
    cmp(eax, power_of_2(-126) - 1);
    jcc(Cond::Below, slow_call());
}

// Loads FPST into EDX. Jumps to slow_call() if the rounding mode isn't "to nearest".
void C82MpCodeWriter::load_status() {
    mov(edx, fpst);
    test(edx, 3u << fpst_rounding);
    jcc(Cond::NotZero, slow_call());
}

// Updates FPST, whose old value is in EDX. ECX is 1 for an inexact result.
void C82MpCodeWriter::keep_status(SoftFloat::Type type, uint32_t destination, SoftFloat::Rounding rounding) {
    neg(ecx);
    and_(ecx, SoftFloat::inexact | SoftFloat::inexact << fpst_raised);
    and_(edx, fpst_kept);
    or_(edx, ecx);
    or_(edx, last_operation(word_, rounding, type, destination));
    mov(fpst, edx);
}

// The host's result may be wrong if it is tiny or huge. The code then jumps to slow_call().
void C82MpCodeWriter::calculate_singles(uint32_t operation, const Value& a, const Value& b,
                                        uint32_t destination) {
    constexpr Xmm x = xmm0, y = xmm1, result = xmm2, other = xmm3;
    constexpr Gp32 is_inexact = ecx, result_bits = esi;
    load_status();
    load_single(x, a);
    load_single(y, b);

    movaps(result, x);
    mov(is_inexact, 0);
    if (operation <= Subtract) {
        // The result is exact if the inverse operations give the operands again. For x + y, these are
        // result - x and result - y. For x - y, they are x - result and result + y.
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
        // A double can hold any product of singles exactly.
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
    if (destination != 0) mov(reg(destination), result_bits);
    keep_status(SoftFloat::Single, destination);
}

void C82MpCodeWriter::widen(Mem<64> destination, uint32_t number) {
    load_status();
    load_single(xmm0, operand_);
    cmp(eax, power_of_2(128) - 1);
    jcc(Cond::AboveEqual, slow_call());
    cvtss2sd(xmm0, xmm0);
    movq(destination, xmm0);
    mov(ecx, 0);
    keep_status(SoftFloat::Double, number);
}

// Writes code that calculates sum + x * y, or sum - x * y if `subtracts` is true. x and y are the
// instruction's operands, which are singles. The result goes to RSI as a double. ECX is 1 if the result is
// inexact.
void C82MpCodeWriter::accumulate(bool subtracts, Mem<64> sum) {
    constexpr Xmm x = xmm0, y = xmm1, result = xmm2, other = xmm3;
    constexpr Gp64 limit = rdi;
    load_status();
    load_single(x, operand_);
    load_single(y, value_of(field_n(word_)));
    cvtss2sd(x, x);
    cvtss2sd(y, y);
    mulsd(x, y);
    if (bit(word_, 8)) {  // calculates with 0 instead of the accumulator
        xorps(y, y);
    } else {
        mov(rax, sum);
        movq(y, rax);
        lea(rax, Address(rax * 2) - 1);
        mov(limit, double_power_of_2(-1022) - 1);
        cmp(rax, limit);
        jcc(Cond::Below, slow_call());
    }

    movaps(result, y);
    alu_sd(subtracts ? FloatAlu::Sub : FloatAlu::Add, result, x);
    // `x` now contains the product, and `y` the number that it is added to or subtracted from. The result is
    // exact if both of these are true:
    //
    //     for y + x  result - y == x and result - x == y
    //     for y - x  y - result == x and result + x == y
    movaps(other, subtracts ? y : result);
    subsd(other, subtracts ? result : y);
    ucomisd(other, x);
    setcc(Cond::NotEqual, ecx);
    movaps(other, result);
    alu_sd(subtracts ? FloatAlu::Add : FloatAlu::Sub, other, x);
    ucomisd(other, y);
    setcc(Cond::NotEqual, eax);
    or_(ecx, eax);
    movq(rsi, result);
}

// Jumps to slow_call() if the result in RSI is too small or too large: its absolute value must be at least
// 2^least, and less than 2^limit.
void C82MpCodeWriter::expect_size(int least, int limit) {
    lea(rax, Address(rsi * 2));
    mov(rdi, double_power_of_2(least));
    sub(rax, rdi);
    mov(rdi, double_power_of_2(limit) - double_power_of_2(least));
    cmp(rax, rdi);
    jcc(Cond::AboveEqual, slow_call());
}

void C82MpCodeWriter::keep_double(Mem<64> destination, uint32_t number) {
    Label is_zero;
    lea(rax, Address(rsi * 2));
    test(rax, rax);
    jcc(Cond::Zero, is_zero, Reach::Short);
    expect_size(-1020, 1022);
    bind(is_zero);
    mov(destination, rsi);
    keep_status(SoftFloat::Double, number);
}

// Writes the result to a register in single precision, rounded toward zero.
void C82MpCodeWriter::keep_truncated_single(uint32_t number) {
    constexpr uint32_t cut_off = (1 << 29) - 1;
    expect_size(-124, 126);
    test(esi, cut_off);
    setcc(Cond::NotZero, eax);
    cmp(ecx, eax);
    // If the double in RSI was rounded away from 0, cutting off its lowest bits can give a wrong single. For
    // example, 1 - 2^-60 has become 1, but the correct single is 1 - 2^-24. This can only happen if the
    // double is inexact and all the bits to cut off are 0. The interpreter's function handles such results.
    jcc(Cond::Above, slow_call());
    mov(ecx, eax);
    and_(rsi, -int64_t{cut_off} - 1);
    movq(xmm0, rsi);
    cvtsd2ss(xmm0, xmm0);
    if (number != 0) movd(GpOrMem<32>(reg(number)), xmm0);
    keep_status(SoftFloat::Single, number, SoftFloat::TowardZero);
}

}  // namespace ivra
