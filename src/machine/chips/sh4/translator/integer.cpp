// The inline forms of integer instructions that only use registers.
#include <bit>

#include "machine/chips/sh4/integer.h"
#include "machine/chips/sh4/translator/code.h"

namespace ivra {

using namespace jit;
using W = Sh4CodeWriter;
using Regs = Sh4Registers;

namespace {

// Emits no host code at all, so the flags survive and the form can be marked keeps_t.
void nothing(W&, const Sh4Op&) {}

void copy(W& w, const Sh4Op& op) {
    w.move(w.r(op.n), w.r(op.m));
}
void copy_constant(W& w, const Sh4Op& op) {
    w.mov(w.r(op.n), op.imm);
}

// If both sides are in memory, move goes through eax. It only emits MOV, so T can stay in the
// host's flags.
template <uint32_t Regs::*reg>
void load_control(W& w, const Sh4Op& op) {
    w.move(w.control(reg), w.r(op.n));
}
template <uint32_t Regs::*reg>
void store_control(W& w, const Sh4Op& op) {
    w.move(w.r(op.n), w.control(reg));
}

// --- Arithmetic and logic

// LEA adds without changing the host's flags, which may hold T.
void add(W& w, const Sh4Op& op) {
    // ADD overwrites the flags, which is fine as long as they don't hold T.
    if (!w.t_in_flags()) return w.combine(Alu::Add, w.r(op.n), w.r(op.m));
    // LEA needs registers, so an operand that lives in memory is first loaded into eax or ecx. The
    // 64-bit sum is cut to 32 bits, so it wraps like a 32-bit addition, and the upper halves don't
    // matter.
    const Gp32 n = w.value(op.n, eax);
    w.lea(n, Gp64(n) + Gp64(w.value(op.m, ecx)));
    // Emits nothing if R[n] has a host register, because `n` is that register. Otherwise this
    // stores eax.
    w.move(w.r(op.n), n);
}
void add_constant(W& w, const Sh4Op& op) {
    if (!w.t_in_flags()) return w.add(w.r(op.n), op.imm);
    const Gp32 n = w.value(op.n, eax);
    // The displacement of LEA is signed, hence the cast. Adding 0xFFFFFFFF as -1 gives the same 32
    // bits.
    w.lea(n, Gp64(n) + static_cast<int32_t>(op.imm));
    w.move(w.r(op.n), n);
}

template <Alu operation>
void change(W& w, const Sh4Op& op) {
    w.combine(operation, w.r(op.n), w.r(op.m));
}
template <Alu operation>
void change_by_constant(W& w, const Sh4Op& op) {
    w.alu(operation, w.r(op.n), op.imm);
}

// Negates in place after the copy, which also works if both operands are the same register. NEG
// changes the host's flags and NOT doesn't, so only not_ is marked keeps_t in the table.
void neg(W& w, const Sh4Op& op) {
    copy(w, op);
    w.neg(w.r(op.n));
}
void not_(W& w, const Sh4Op& op) {
    copy(w, op);
    w.not_(w.r(op.n));
}

// MOVSX can't write to memory. The result therefore goes to the host register of R[n], or to eax
// if it has none, and the last move stores it in that case. Like MOVZX, it leaves the flags alone.
template <int bits>
void extend_sign(W& w, const Sh4Op& op) {
    const Gp32 to = w.home(op.n, eax);
    w.movsx(to, w.r<bits>(op.m));
    w.move(w.r(op.n), to);
}
template <int bits>
void extend_zero(W& w, const Sh4Op& op) {
    const Gp32 to = w.home(op.n, eax);
    w.movzx(to, w.r<bits>(op.m));
    w.move(w.r(op.n), to);
}

void swap_b(W& w, const Sh4Op& op) {
    copy(w, op);
    // Rotating only the lower 16 bits keeps the upper half: 0x11223344 becomes 0x11224433.
    w.ror(w.r<16>(op.n), 8);
}
void swap_w(W& w, const Sh4Op& op) {
    copy(w, op);
    w.ror(w.r(op.n), 16);
}
// Joins the lower half of R[m] and the upper half of R[n]: with n = 0x11112222 and m = 0x33334444
// the result is 0x44441111. Both are read before R[n] is written, so n and m may be the same
// register.
void xtrct(W& w, const Sh4Op& op) {
    w.mov(eax, w.r(op.n));
    w.mov(ecx, w.r(op.m));
    w.shr(eax, 16);
    w.shl(ecx, 16);
    w.or_(eax, ecx);
    w.mov(w.r(op.n), eax);
}

template <Shift direction, int count>
void shift(W& w, const Sh4Op& op) {
    w.shift(direction, w.r(op.n), count);
}

// A negative count shifts right: -1 by one place, and -32 by 32 places.
template <Shift right>
void shift_by_register(W& w, const Sh4Op& op) {
    Label to_right, done;
    w.mov(ecx, w.r(op.m));
    w.mov(eax, w.r(op.n));
    w.test(ecx, ecx);
    w.jcc(Cond::Sign, to_right, Reach::Short);
    // The host uses only the low five bits of cl, so a count of 32 leaves the value as it is.
    w.shl(eax, cl);
    w.jmp(done, Reach::Short);
    w.bind(to_right);
    // NOT turns a count of -k into k - 1, and the last place is shifted separately. -5 becomes 4
    // places and 1 more, and -32 becomes 31 and 1 more. A single shift couldn't do 32 places,
    // because the host would mask that count to 0.
    w.not_(ecx);
    w.shift(right, eax, cl);
    w.shift(right, eax, 1);
    w.bind(done);
    w.mov(w.r(op.n), eax);
}

// --- T

template <Cond cond>
void compare(W& w, const Sh4Op& op) {
    w.combine(Alu::Cmp, w.r(op.n), w.r(op.m));
    // combine ends with the CMP, so its flags are still intact. The condition decides whether the
    // order is signed: 0xFFFFFFFF is Above 1, but not Greater than 1.
    w.set_t(cond);
}
// Also serves cmp_pz and cmp_pl, which rely on op.imm being 0.
template <Cond cond>
void compare_constant(W& w, const Sh4Op& op) {
    w.cmp(w.r(op.n), op.imm);
    w.set_t(cond);
}
void test(W& w, const Sh4Op& op) {
    w.test(w.r(op.n), w.value(op.m, eax));
    w.set_t(Cond::Zero);
}
void test_constant(W& w, const Sh4Op& op) {
    w.test(w.r(op.n), op.imm);
    w.set_t(Cond::Zero);
}

// Sets T if at least one byte is the same in both registers. The registers are XORed, which turns equal bytes
// into 0. The usual test for a byte of 0 in x is (x - 0x01010101) & ~x & 0x80808080.
void compare_bytes(W& w, const Sh4Op& op) {
    w.mov(eax, w.r(op.n));
    w.combine(Alu::Xor, eax, w.r(op.m));
    // LEA leaves x in eax for the NOT. For x = 0x12003456 it gives 0x10FF3355, the AND with ~x
    // gives 0x00FF0301, and the mask leaves 0x00800000, so T becomes 1.
    w.lea(ecx, rax - 0x01010101);
    w.not_(eax);
    w.and_(eax, ecx);
    w.test(eax, 0x80808080);
    w.set_t(Cond::NotZero);
}

void dt(W& w, const Sh4Op& op) {
    // A register that holds 0 wraps to 0xFFFFFFFF and gives T = 0. T is 1 only when the count goes
    // from 1 to 0.
    w.sub(w.r(op.n), 1);
    w.set_t(Cond::Zero);
}

template <Alu operation>
void change_with_overflow(W& w, const Sh4Op& op) {
    w.combine(operation, w.r(op.n), w.r(op.m));
    w.set_t(Cond::Overflow);
}

// BT copies bit 0 of T to the host's carry. Until the carry is used, only instructions that leave
// it alone may follow, such as MOV.
void t_to_carry(W& w) {
    w.bt(w.control(&Regs::t), 0);
}
template <Alu operation>
void change_with_carry(W& w, const Sh4Op& op) {
    t_to_carry(w);
    // If both registers are in memory, combine puts a MOV before the ADC or SBB, which doesn't
    // disturb the carry. The host's carry after SBB is a borrow, which is what T holds after SUBC.
    w.combine(operation, w.r(op.n), w.r(op.m));
    w.set_t(Cond::Carry);
}
void negc(W& w, const Sh4Op& op) {
    t_to_carry(w);
    // This has to be a MOV, as clearing eax with XOR would also clear the carry. The result is 0 -
    // R[m] - T: with R[m] = 0 and T = 1 it is 0xFFFFFFFF, and T stays 1.
    w.mov(eax, 0);
    w.combine(Alu::Sbb, eax, w.r(op.m));
    w.mov(w.r(op.n), eax);
    w.set_t(Cond::Carry);
}

// After a shift or rotation by one place, the host's carry is the bit that left the register: bit
// 31 to the left, bit 0 to the right.
template <Shift direction>
void shift_into_t(W& w, const Sh4Op& op) {
    w.shift(direction, w.r(op.n), 1);
    w.set_t(Cond::Carry);
}
// RCL and RCR rotate 33 bits, with T as the extra one. RCL turns 0x80000000 with T = 1 into
// 0x00000001, and T is again 1.
template <Shift direction>
void rotate_through_t(W& w, const Sh4Op& op) {
    t_to_carry(w);
    shift_into_t<direction>(w, op);
}

void movt(W& w, const Sh4Op& op) {
    w.move(w.r(op.n), w.control(&Regs::t));
}
template <bool value>
void set_t(W& w, const Sh4Op&) {
    // A register always equals itself, so the value in eax doesn't matter. Equal is then always
    // true and NotEqual always false.
    w.cmp(eax, eax);
    w.set_t(value ? Cond::Equal : Cond::NotEqual);
}

// --- Multiplication

void mul_l(W& w, const Sh4Op& op) {
    w.mov(eax, w.r(op.n));
    // The low 32 bits of a product are the same for signed and unsigned factors. MACH is left as
    // it was.
    w.imul(eax, w.r(op.m));
    w.mov(w.control(&Regs::macl), eax);
}
void muls_w(W& w, const Sh4Op& op) {
    w.movsx(eax, w.r<16>(op.n));
    w.movsx(ecx, w.r<16>(op.m));
    w.imul(eax, ecx);
    w.mov(w.control(&Regs::macl), eax);
}
void mulu_w(W& w, const Sh4Op& op) {
    w.movzx(eax, w.r<16>(op.n));
    w.movzx(ecx, w.r<16>(op.m));
    // A signed IMUL is enough, since only the low 32 bits are kept: 0xFFFF * 0xFFFF gives
    // 0xFFFE0001.
    w.imul(eax, ecx);
    w.mov(w.control(&Regs::macl), eax);
}

// Sets MACH and MACL to the product of RAX and RCX.
void multiply_long(W& w) {
    // The low 64 bits of the product don't depend on the sign, so the caller chooses between
    // signed and unsigned by how it extends the factors. With 0xFFFFFFFF and 2, dmuls sets MACH to
    // 0xFFFFFFFF and dmulu sets it to 1. MACL is 0xFFFFFFFE in both.
    w.imul(rax, rcx);
    w.mov(w.control(&Regs::macl), eax);
    w.shr(rax, 32);
    w.mov(w.control(&Regs::mach), eax);
}
void dmuls(W& w, const Sh4Op& op) {
    w.movsx(rax, w.r(op.n));
    w.movsx(rcx, w.r(op.m));
    multiply_long(w);
}
void dmulu(W& w, const Sh4Op& op) {
    // Writing a 32-bit register clears the upper half of the 64-bit one, so both factors are
    // zero-extended.
    w.mov(eax, w.r(op.n));
    w.mov(ecx, w.r(op.m));
    multiply_long(w);
}
void clrmac(W& w, const Sh4Op&) {
    w.mov(w.control(&Regs::mach), 0);
    w.mov(w.control(&Regs::macl), 0);
}

// --- Division, one bit of the quotient at a time. M is the divisor's sign, and Q is the remainder's sign.

constexpr int q_place = std::countr_zero(sh4::sr_q);

void div0s(W& w, const Sh4Op& op) {
    w.mov(eax, w.r(op.n));
    w.mov(ecx, w.r(op.m));
    w.shr(eax, 31);
    w.shr(ecx, 31);
    // Puts the sign of R[n] in bit 0 and that of R[m] in bit 1, which become Q and M after the
    // shift. A negative dividend and a positive divisor give 1, so Q = 1 and M = 0.
    w.lea(ecx, rax + rcx * 2);
    w.shl(ecx, q_place);
    w.and_(w.control(&Regs::sr), ~(sh4::sr_m | sh4::sr_q));
    w.or_(w.control(&Regs::sr), ecx);
    // T is Q ^ M. It is computed last, because the changes to SR overwrite the host's flags.
    w.mov(eax, w.r(op.n));
    w.combine(Alu::Xor, eax, w.r(op.m));
    w.set_t(Cond::Sign);
}
void div0u(W& w, const Sh4Op& op) {
    w.and_(w.control(&Regs::sr), ~(sh4::sr_m | sh4::sr_q));
    set_t<false>(w, op);
}

// Shifts the remainder left. Then subtracts the divisor if Q and M are equal, and adds it otherwise.
// Subtracting is the same as inverting the remainder, adding the divisor and inverting the sum. A single ADD
// is therefore enough.
void div1(W& w, const Sh4Op& op) {
    t_to_carry(w);
    w.mov(eax, w.r(op.n));
    // Shifts left and brings in T as bit 0. The bit that falls out has to be saved at once, and
    // T's own storage holds it until the end.
    w.adc(eax, eax);
    w.setcc(Cond::Carry, w.t());

    w.mov(ecx, w.control(&Regs::sr));
    w.shr(ecx, q_place);
    w.test(cl, 3);
    // Parity is set if an even number of the two bits is 1, that is if Q and M are equal.
    w.setcc(Cond::Parity, ecx);
    w.neg(ecx);  // all ones if Q and M are equal
    // With 5 - 3, inverting 5 gives 0xFFFFFFFA, adding 3 gives 0xFFFFFFFD, and inverting that
    // gives 2. The addition carries exactly when the subtraction would borrow.
    w.xor_(eax, ecx);
    w.combine(Alu::Add, eax, w.r(op.m));
    // Must directly follow the addition, whose carry it takes. Bit 0 of the sum is the XOR of both
    // carries, and the AND below drops the 2 that arises when both are 1.
    w.adc(w.t(), 0);
    w.xor_(eax, ecx);
    w.mov(w.r(op.n), eax);

    // Q = M ^ carry of the shift ^ carry of the addition. T = 1 if Q and M are equal.
    w.mov(ecx, w.control(&Regs::t));
    w.mov(eax, w.control(&Regs::sr));
    w.and_(ecx, 1);
    w.shl(ecx, q_place);
    w.shr(eax, 1);  // moves M to the position of Q
    w.xor_(eax, ecx);
    w.and_(eax, sh4::sr_q);
    w.and_(w.control(&Regs::sr), ~sh4::sr_q);
    w.or_(w.control(&Regs::sr), eax);
    // The new Q is M ^ ecx, so Q equals M exactly if ecx is 0. This comes after the changes to SR,
    // which overwrite the flags.
    w.test(ecx, ecx);
    w.set_t(Cond::Zero);
}

}  // namespace

// Pairs each instruction's function with the code that emits it inline. keeps_t may only be given
// to a form that leaves the flags alone whenever they hold T. Forms that read T from its storage,
// such as movt and addc, don't have it either. The array is static, so the span stays valid after
// the return.
std::span<const Sh4InlineForm> sh4_integer_forms() {
    constexpr bool keeps_t = true;
    static constexpr Sh4InlineForm forms[] = {
        {sh4::nop, nothing, keeps_t},
        {sh4::on_n_and_m<sh4::copy>, copy, keeps_t},
        {sh4::on_n_and_imm<sh4::copy>, copy_constant, keeps_t},
        {sh4::load_control<&Regs::gbr>, load_control<&Regs::gbr>, keeps_t},
        {sh4::load_control<&Regs::vbr>, load_control<&Regs::vbr>, keeps_t},
        {sh4::load_control<&Regs::mach>, load_control<&Regs::mach>, keeps_t},
        {sh4::load_control<&Regs::macl>, load_control<&Regs::macl>, keeps_t},
        {sh4::load_control<&Regs::pr>, load_control<&Regs::pr>, keeps_t},
        {sh4::store_control<&Regs::gbr>, store_control<&Regs::gbr>, keeps_t},
        {sh4::store_control<&Regs::vbr>, store_control<&Regs::vbr>, keeps_t},
        {sh4::store_control<&Regs::mach>, store_control<&Regs::mach>, keeps_t},
        {sh4::store_control<&Regs::macl>, store_control<&Regs::macl>, keeps_t},
        {sh4::store_control<&Regs::pr>, store_control<&Regs::pr>, keeps_t},

        {sh4::on_n_and_m<sh4::add>, add, keeps_t},
        {sh4::on_n_and_imm<sh4::add>, add_constant, keeps_t},
        {sh4::on_n_and_m<sh4::not_>, not_, keeps_t},
        {sh4::on_n_and_m<sh4::exts_b>, extend_sign<8>, keeps_t},
        {sh4::on_n_and_m<sh4::exts_w>, extend_sign<16>, keeps_t},
        {sh4::on_n_and_m<sh4::extu_b>, extend_zero<8>, keeps_t},
        {sh4::on_n_and_m<sh4::extu_w>, extend_zero<16>, keeps_t},
        {sh4::on_n_and_m<sh4::sub>, change<Alu::Sub>},
        {sh4::on_n_and_m<sh4::and_>, change<Alu::And>},
        {sh4::on_n_and_m<sh4::or_>, change<Alu::Or>},
        {sh4::on_n_and_m<sh4::xor_>, change<Alu::Xor>},
        {sh4::on_n_and_imm<sh4::and_>, change_by_constant<Alu::And>},
        {sh4::on_n_and_imm<sh4::or_>, change_by_constant<Alu::Or>},
        {sh4::on_n_and_imm<sh4::xor_>, change_by_constant<Alu::Xor>},
        {sh4::on_n_and_m<sh4::neg>, neg},
        {sh4::on_n_and_m<sh4::swap_b>, swap_b},
        {sh4::on_n_and_m<sh4::swap_w>, swap_w},
        {sh4::on_n_and_m<sh4::xtrct>, xtrct},
        {sh4::on_n<sh4::shift_left<2>>, shift<Shift::Shl, 2>},
        {sh4::on_n<sh4::shift_left<8>>, shift<Shift::Shl, 8>},
        {sh4::on_n<sh4::shift_left<16>>, shift<Shift::Shl, 16>},
        {sh4::on_n<sh4::shift_right<2>>, shift<Shift::Shr, 2>},
        {sh4::on_n<sh4::shift_right<8>>, shift<Shift::Shr, 8>},
        {sh4::on_n<sh4::shift_right<16>>, shift<Shift::Shr, 16>},
        {sh4::on_n_and_m<sh4::shad>, shift_by_register<Shift::Sar>},
        {sh4::on_n_and_m<sh4::shld>, shift_by_register<Shift::Shr>},

        {sh4::compare<sh4::eq>, compare<Cond::Equal>},
        {sh4::compare<sh4::hs>, compare<Cond::AboveEqual>},
        {sh4::compare<sh4::hi>, compare<Cond::Above>},
        {sh4::compare<sh4::ge>, compare<Cond::GreaterEqual>},
        {sh4::compare<sh4::gt>, compare<Cond::Greater>},
        {sh4::compare_imm<sh4::eq>, compare_constant<Cond::Equal>},
        {sh4::cmp_pz, compare_constant<Cond::GreaterEqual>},
        {sh4::cmp_pl, compare_constant<Cond::Greater>},
        {sh4::compare<sh4::no_common_bits>, test},
        {sh4::compare_imm<sh4::no_common_bits>, test_constant},
        {sh4::compare<sh4::same_byte>, compare_bytes},
        {sh4::dt, dt},
        {sh4::addv, change_with_overflow<Alu::Add>},
        {sh4::subv, change_with_overflow<Alu::Sub>},
        {sh4::addc, change_with_carry<Alu::Adc>},
        {sh4::subc, change_with_carry<Alu::Sbb>},
        {sh4::negc, negc},
        {sh4::shll, shift_into_t<Shift::Shl>},
        {sh4::shlr, shift_into_t<Shift::Shr>},
        {sh4::shar, shift_into_t<Shift::Sar>},
        {sh4::rotl, shift_into_t<Shift::Rol>},
        {sh4::rotr, shift_into_t<Shift::Ror>},
        {sh4::rotcl, rotate_through_t<Shift::Rcl>},
        {sh4::rotcr, rotate_through_t<Shift::Rcr>},
        {sh4::movt, movt},
        {sh4::set_t<0>, set_t<false>},
        {sh4::set_t<1>, set_t<true>},

        {sh4::div0s, div0s},
        {sh4::div0u, div0u},
        {sh4::div1, div1},

        {sh4::mul_l, mul_l},
        {sh4::muls_w, muls_w},
        {sh4::mulu_w, mulu_w},
        {sh4::dmuls, dmuls},
        {sh4::dmulu, dmulu},
        {sh4::clrmac, clrmac},
    };
    return forms;
}

}  // namespace ivra
