// The inline forms of the FPU's instructions. Code is translated separately for each setting of FPSCR.PR and
// SZ, so the translated code does not test these bits.
#include "machine/chips/sh4/fpu.h"
#include "machine/chips/sh4/fpu_arithmetic.h"
#include "machine/chips/sh4/fsca_table.h"
#include "machine/chips/sh4/translator/code.h"

namespace ivra {

using namespace jit;
using W = Sh4CodeWriter;
using Regs = Sh4Registers;

namespace {

// --- Operands

// If the FPU is disabled, calls the interpreter's function, which ends Ivra with an error.
void check_fpu_enabled(W& w, const Sh4Op& op) {
    // TEST overwrites the host's flags, so a form that calls this function must not be marked
    // keeps_t in the table below.
    w.test(w.control(&Regs::sr), sh4::sr_fd);
    w.call_instruction_if(Cond::NotZero, op);
}

// The even register holds the upper half of DRn.
void get_double(W& w, Xmm to, unsigned n) {
    // The odd register goes into bits 0 to 31 and, through 0x10, the even one into bits 32 to 63.
    // For 1.0 in DR2, FR3 holds 0 and FR2 holds 0x3FF00000.
    w.move_float(to, w.fr(n | 1));
    w.insertps(to, w.fr(n & ~1u), 0x10);
}

// Loads DRn into XMM0 and DRm into XMM1.
void get_doubles(W& w, const Sh4Op& op) {
    get_double(w, xmm0, op.n);
    get_double(w, xmm1, op.m);
}

// Destroys `from`: once the lower half is stored, PSHUFD brings the upper half to the front,
// because a float move takes only the lowest 32 bits.
void set_double(W& w, unsigned n, Xmm from) {
    w.move_float(w.fr(n | 1), from);
    w.pshufd(from, from, 1);
    w.move_float(w.fr(n & ~1u), from);
}

// Returns the operand `n` of an FMOV. If SZ is set, FMOV moves pairs of registers. `half` selects the first
// or second register of the pair, and an odd `n` stands for a pair in the other bank.
XmmOrMem<32> moved(const W& w, unsigned n, unsigned half) {
    // With SZ clear, an odd `n` is an ordinary register of the current bank. With SZ set, `n` = 3
    // and `half` = 1 give XF3, while `n` = 2 and `half` = 1 give FR3.
    if (!w.moves_pairs()) return w.fr(n);
    if (n & 1) return w.xf((n & ~1u) + half);
    return w.fr(n + half);
}
int move_size(const W& w) {
    return w.moves_pairs() ? 8 : 4;
}

// --- Moves

void lds_fpul(W& w, const Sh4Op& op) {
    check_fpu_enabled(w, op);
    w.move(w.control(&Regs::fpul), w.r(op.n));
}
void ldsl_fpul(W& w, const Sh4Op& op) {
    check_fpu_enabled(w, op);
    w.pop(op, w.control(&Regs::fpul));
}
template <uint32_t Regs::*reg>
void sts(W& w, const Sh4Op& op) {
    check_fpu_enabled(w, op);
    w.move(w.r(op.n), w.control(reg));
}
template <uint32_t Regs::*reg>
void stsl(W& w, const Sh4Op& op) {
    check_fpu_enabled(w, op);
    w.push(op, w.control(reg));
}
void fsts(W& w, const Sh4Op& op) {
    w.move_float(w.fr(op.n), w.control(&Regs::fpul));
}
void flds(W& w, const Sh4Op& op) {
    w.move_float(w.control(&Regs::fpul), w.fr(op.n));
}

// Two pairs are either the same or share no register, so writing the first half cannot overwrite
// the second half of the source.
void fmov(W& w, const Sh4Op& op) {
    w.move_float(moved(w, op.n, 0), moved(w, op.m, 0));
    if (w.moves_pairs()) w.move_float(moved(w, op.n, 1), moved(w, op.m, 1));
}

// The word at the lower address belongs in the first register of the pair, which is the upper half
// of a double. Two 32-bit moves keep this order; a single 64-bit load would give a host double
// with its halves exchanged.
void load(W& w, const Sh4Op& op, W::GuestAddress address) {
    const Address memory = w.readable(op, address, move_size(w));
    w.move_float(moved(w, op.n, 0), dword[memory]);
    if (w.moves_pairs()) w.move_float(moved(w, op.n, 1), dword[memory + 4]);
}
void store(W& w, const Sh4Op& op, W::GuestAddress address) {
    const Address memory = w.writable(op, address, move_size(w));
    w.move_float(dword[memory], moved(w, op.m, 0));
    if (w.moves_pairs()) w.move_float(dword[memory + 4], moved(w, op.m, 1));
}

void fmov_load(W& w, const Sh4Op& op) {
    load(w, op, w.at(op.m));
}
void fmov_load_inc(W& w, const Sh4Op& op) {
    load(w, op, w.at(op.m));
    // Rm may only change after both halves are loaded, since the host address is no longer valid
    // once the register in `address` changes.
    w.add(w.r(op.m), move_size(w));
}
void fmov_load_r0(W& w, const Sh4Op& op) {
    load(w, op, w.at_sum(0, op.m));
}
void fmov_store(W& w, const Sh4Op& op) {
    store(w, op, w.at(op.n));
}
void fmov_store_dec(W& w, const Sh4Op& op) {
    // The decrement is first only part of the address. Rn itself must keep its old value until the
    // store is done, because the interpreter may have to run the whole instruction instead. With
    // SZ set and Rn = 0x1000, the words go to 0xFF8 and 0xFFC, and then Rn becomes 0xFF8.
    store(w, op, w.at(op.n, -move_size(w)));
    w.sub(w.r(op.n), move_size(w));
}
void fmov_store_r0(W& w, const Sh4Op& op) {
    store(w, op, w.at_sum(0, op.n));
}

// --- One register

// Inverts SZ. The program continues in code that is translated for the new setting.
void fschg(W& w, const Sh4Op& op) {
    if (w.double_precision()) return w.call_instruction(op);
    w.xor_(w.control(&Regs::fpscr), sh4::fpscr_sz);
    // The XOR above takes effect when the translated code runs, but this call changes the writer's
    // own mode during translation. Both are needed: without this one, later moves in the run would
    // still be written for the old size.
    w.switch_pairs();
}

// Flipping the bit is not enough, because translated code finds each bank at a fixed place. The
// contents are therefore exchanged as well, with XMM1 keeping the old XF value while FR overwrites
// it. The loop runs during translation and writes sixteen exchanges.
void frchg(W& w, const Sh4Op&) {
    w.xor_(w.control(&Regs::fpscr), sh4::fpscr_fr);
    for (unsigned n = 0; n < 16; ++n) {
        w.movss(xmm1, w.xf(n));
        w.move_float(w.xf(n), w.fr(n));
        w.move_float(w.fr(n), xmm1);
    }
}

void float_fpul(W& w, const Sh4Op& op) {
    // The conversions below replace only the lower part of XMM0. Clearing it first frees them from
    // waiting for whatever last wrote the register.
    w.xorps(xmm0, xmm0);
    if (w.double_precision()) {
        w.cvtsi2sd(xmm0, w.control(&Regs::fpul));
        set_double(w, op.n, xmm0);
    } else {
        w.cvtsi2ss(xmm0, w.control(&Regs::fpul));
        w.move_float(w.fr(op.n), xmm0);
    }
}

void ftrc(W& w, const Sh4Op& op) {
    if (w.double_precision()) {
        get_double(w, xmm0, op.n);
        w.cvttsd2si(eax, xmm0);
    } else {
        w.cvttss2si(eax, w.fr(op.n));
    }
    w.mov(w.control(&Regs::fpul), eax);
}

// Sets the four floats in XMM0 to -0, which has only the sign bit set.
void set_signs(W& w) {
    // Comparing a register with itself gives all ones, and the shift leaves 0x80000000 in each
    // float. Neither step changes the host's flags, which FNEG and FABS rely on.
    w.pcmpeqd(xmm0, xmm0);
    w.pslld(xmm0, 31);
}

// With PR set, an even `n` names the upper half of DRn, where the sign is, so the same code also
// negates a double.
void fneg(W& w, const Sh4Op& op) {
    set_signs(w);
    w.xorps(xmm0, w.float_value(op.n, xmm1));
    w.move_float(w.fr(op.n), xmm0);
}
void fabs(W& w, const Sh4Op& op) {
    set_signs(w);
    // ANDNPS inverts its first operand, so the mask becomes 0x7FFFFFFF and clears the sign:
    // 0xC0000000 (-2) becomes 0x40000000 (2).
    w.andnps(xmm0, w.float_value(op.n, xmm1));
    w.move_float(w.fr(op.n), xmm0);
}

// `value` is the float's bit pattern, for example 0x3F800000 for 1.0.
template <uint32_t value>
void fldi(W& w, const Sh4Op& op) {
    if (w.double_precision()) return w.call_instruction(op);
    w.mov(eax, value);
    w.movd(xmm0, eax);
    w.move_float(w.fr(op.n), xmm0);
}

void fsqrt(W& w, const Sh4Op& op) {
    check_fpu_enabled(w, op);
    if (w.double_precision()) {
        get_double(w, xmm0, op.n);
        w.sqrtsd(xmm0, xmm0);
        set_double(w, op.n, xmm0);
    } else {
        w.sqrtss(xmm0, w.fr(op.n));
        w.move_float(w.fr(op.n), xmm0);
    }
}

void fsrra(W& w, const Sh4Op& op) {
    if (w.double_precision()) return;
    Label negative;
    w.xorps(xmm0, xmm0);
    // The operands are reversed, so Above means 0 > FRn. It is false for -0 and for NaN, which
    // both go on to the square root. For 4.0, the root is 2 and the division gives 0.5.
    w.ucomiss(xmm0, w.fr(op.n));
    w.jcc(Cond::Above, negative, Reach::Short);
    w.sqrtss(xmm0, w.fr(op.n));
    w.mov(eax, std::bit_cast<uint32_t>(1.0f));
    w.movd(xmm1, eax);
    w.divss(xmm1, xmm0);
    w.move_float(w.fr(op.n), xmm1);
    w.bind(negative);
}

void fcnvsd(W& w, const Sh4Op& op) {
    w.movss(xmm0, w.control(&Regs::fpul));
    w.cvtss2sd(xmm0, xmm0);
    set_double(w, op.n, xmm0);
}
void fcnvds(W& w, const Sh4Op& op) {
    get_double(w, xmm0, op.n);
    w.cvtsd2ss(xmm0, xmm0);
    w.movss(w.control(&Regs::fpul), xmm0);
}

// --- Two registers

template <FloatAlu operation>
void calculate(W& w, const Sh4Op& op) {
    if (w.double_precision()) {
        get_doubles(w, op);
        w.alu_sd(operation, xmm0, xmm1);
        set_double(w, op.n, xmm0);
    } else {
        const Xmm n = w.float_value(op.n, xmm0);
        w.alu_ss(operation, n, w.fr(op.m));
        w.move_float(w.fr(op.n), n);
    }
}

void fcmp_gt(W& w, const Sh4Op& op) {
    if (w.double_precision()) {
        get_doubles(w, op);
        w.ucomisd(xmm0, xmm1);
    } else {
        w.ucomiss(w.float_value(op.n, xmm0), w.fr(op.m));
    }
    // If either operand is NaN, the comparison sets both the carry and the zero flag. Above needs
    // both clear, so T becomes 0.
    w.set_t(Cond::Above);
}

// UCOMISS would set the zero flag for equal operands and for NaN alike, so one condition could not
// tell them apart. The compare instructions used here give a mask instead: all ones if equal, zero
// if not or if NaN.
void fcmp_eq(W& w, const Sh4Op& op) {
    if (w.double_precision()) {
        get_doubles(w, op);
        w.cmpsd(xmm0, xmm1, Compare::Equal);
    } else {
        // CMPSS overwrites its first operand with the mask, so it works on a copy of FRn.
        w.move_float(xmm0, w.fr(op.n));
        w.cmpss(xmm0, w.fr(op.m), Compare::Equal);
    }
    // The lower 32 bits are enough for doubles too, since all bits of the mask are the same.
    w.movd(eax, xmm0);
    w.test(eax, eax);
    w.set_t(Cond::NotZero);
}

// --- Sums of products. The order of operands and additions must match fpu_arithmetic.cpp.

void fmac(W& w, const Sh4Op& op) {
    if (w.double_precision() || !sh4::use_fma) return w.call_instruction(op);
    const Xmm sum = w.float_value(op.n, xmm0);
    // Adds FR0 * FRm to FRn and rounds only once. With FR0 = 2, FRm = 3 and FRn = 1, the sum is 7.
    w.vfmadd231ss(sum, w.float_value(0, xmm1), w.fr(op.m));
    w.move_float(w.fr(op.n), sum);
}

void fipr(W& w, const Sh4Op& op) {
    if (w.double_precision() || !sh4::use_fma) return w.call_instruction(op);
    check_fpu_enabled(w, op);
    // The sum starts at -0 because adding -0 changes no value. Starting at +0 would turn a sum of
    // negative zeros into +0.
    set_signs(w);
    // Each step rounds, so a different order could change the last bits of the result.
    for (const unsigned i : sh4::order_of_products) {
        w.vfmadd231ss(xmm0, w.float_value(op.n + i, xmm1), w.fr(op.m + i));
    }
    w.move_float(w.fr(op.n + 3u), xmm0);
}

void ftrv(W& w, const Sh4Op& op) {
    if (w.double_precision() || !sh4::use_fma) return w.call_instruction(op);
    check_fpu_enabled(w, op);
    set_signs(w);
    for (const unsigned i : sh4::order_of_products) {
        w.move_float(xmm1, w.fr(op.n + i));
        w.pshufd(xmm1, xmm1, 0);
        // Multiplies one element of the vector by four consecutive XF registers, starting at XF0,
        // XF4, XF8 or XF12, and adds the products to four sums at once. These registers must lie
        // next to each other in memory.
        w.vfmadd231ps(xmm0, xmm1, xmmword[w.xf(4 * i).address]);
    }
    // The results replace the vector only now, because every round of the loop above still reads
    // one of its elements.
    for (unsigned i = 0; i < 4; ++i) {
        w.move_float(w.fr(op.n + i), xmm0);
        w.pshufd(xmm0, xmm0, 0x39);  // moves the next float to the front
    }
}

void fsca(W& w, const Sh4Op& op) {
    if (w.double_precision()) return;
    static_assert(sizeof(Sh4SineCosine) == 8 && offsetof(Sh4SineCosine, cosine) == 4);
    // The table's address becomes part of the translated code, so the table must stay in place as
    // long as that code can run.
    w.mov(rax, sh4_fsca_table().data());
    // Only the lower 16 bits of FPUL select the entry, so the index cannot exceed 65535. FPUL =
    // 0x14000 selects entry 0x4000, at byte offset 0x20000.
    w.movzx(ecx, word[w.control(&Regs::fpul).address]);
    w.move_float(w.fr(op.n), dword[rax + rcx * 8]);
    w.move_float(w.fr(op.n + 1u), dword[rax + rcx * 8 + 4]);
}

}  // namespace

std::span<const Sh4InlineForm> sh4_fpu_forms() {
    constexpr bool keeps_t = true;
    // A form may be marked keeps_t only if its code leaves the host's flags alone for every
    // setting of PR and SZ. FRCHG, for example, is unmarked because its XOR changes them. The
    // array is static because the returned span only refers to it.
    static constexpr Sh4InlineForm forms[] = {
        {sh4::lds_fpul, lds_fpul},
        {sh4::ldsl_fpul, ldsl_fpul},
        {sh4::sts_fpul, sts<&Regs::fpul>},
        {sh4::stsl_fpul, stsl<&Regs::fpul>},
        {sh4::sts_fpscr, sts<&Regs::fpscr>},
        {sh4::stsl_fpscr, stsl<&Regs::fpscr>},
        {sh4::fsts, fsts, keeps_t},
        {sh4::flds, flds, keeps_t},
        {sh4::fmov, fmov, keeps_t},
        {sh4::fmov_load, fmov_load},
        {sh4::fmov_load_inc, fmov_load_inc},
        {sh4::fmov_load_r0, fmov_load_r0},
        {sh4::fmov_store, fmov_store},
        {sh4::fmov_store_dec, fmov_store_dec},
        {sh4::fmov_store_r0, fmov_store_r0},
        {sh4::fschg, fschg},
        {sh4::frchg, frchg},
        {sh4::float_fpul, float_fpul, keeps_t},
        {sh4::ftrc, ftrc, keeps_t},
        {sh4::fneg, fneg, keeps_t},
        {sh4::fabs, fabs, keeps_t},
        {sh4::fldi0, fldi<0>},
        {sh4::fldi1, fldi<std::bit_cast<uint32_t>(1.0f)>},
        {sh4::fsqrt, fsqrt},
        {sh4::fsrra, fsrra},
        {sh4::fcnvsd, fcnvsd, keeps_t},
        {sh4::fcnvds, fcnvds, keeps_t},
        {sh4::fadd, calculate<FloatAlu::Add>, keeps_t},
        {sh4::fsub, calculate<FloatAlu::Sub>, keeps_t},
        {sh4::fmul, calculate<FloatAlu::Mul>, keeps_t},
        {sh4::fdiv, calculate<FloatAlu::Div>, keeps_t},
        {sh4::fcmp_gt, fcmp_gt},
        {sh4::fcmp_eq, fcmp_eq},
        {sh4::fmac, fmac},
        {sh4::fipr, fipr},
        {sh4::ftrv, ftrv},
        {sh4::fsca, fsca, keeps_t},
    };
    return forms;
}

}  // namespace ivra
