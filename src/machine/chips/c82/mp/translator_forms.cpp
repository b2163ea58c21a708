// The inline forms of the master processor's translator, for the most common instructions.
#include <array>
#include <bit>

#include "machine/chips/c82/memory_code.h"
#include "machine/chips/c82/mp/control.h"
#include "machine/chips/c82/mp/floats.h"
#include "machine/chips/c82/mp/moves.h"
#include "machine/chips/c82/mp/translator_code.h"

namespace ivra {

using namespace jit;
using namespace c82_mp;

// --- Operands

Mem<32> C82MpCodeWriter::reg(uint32_t number) {
    // While translated code runs, RBX points to C82MpRegisters, which begins with the general
    // registers at four bytes each. Register 5, for example, is the dword at RBX + 20.
    return dword[rbx + int64_t{number} * 4];
}

// r0 comes back as the constant 0 and not as a place in memory, so callers can leave out work
// while they translate.
Value C82MpCodeWriter::value_of(uint32_t number) {
    if (number == 0) return {0};
    return {{}, reg(number)};
}

// A result for r0 writes no code, so its slot in memory keeps its value. branch_on_bit() and
// others read that slot directly and need it to hold 0.
void C82MpCodeWriter::keep(Gp32 value) {
    if (const uint32_t d = field_d(word_); d != 0) mov(reg(d), value);
}

// Calls the instruction's own function. The function comes from the last entry of slow_calls_, so
// that entry must belong to the current instruction. Nothing is checked after the call, so this
// only suits cases that can't raise an exception. It returns true so that the table can also list
// it as a form.
bool C82MpCodeWriter::call_without_exceptions() {
    mov(argument1, qword[frame + offsetof(C82MpFrame, mp)]);
    mov(Gp32(argument2), word_);
    mov(Gp32(argument3), operand_);
    X64Emitter::call(slow_calls_.back().function);
    return true;
}

// --- Logic and arithmetic

// `table` is the truth table of c82_mp::logic(). Each table in use is an AND, OR or XOR. In some of them, an
// input or the result is inverted.
template <uint32_t table>
bool C82MpCodeWriter::logic() {
    // The two inputs are a, the register n, and b, the operand. Where both would be inverted, one
    // inversion of the result does the same: logic<8> is ~a & ~b, written as ~(a | b), and
    // logic<14> is ~a | ~b, written as ~(a & b).
    constexpr bool a_inverted = table == 2 || table == 11, b_inverted = table == 4 || table == 13;
    constexpr bool inverted = table == 8 || table == 9 || table == 14;
    constexpr Alu op = table == 6 || table == 9                                 ? Alu::Xor
                       : table == 7 || table == 8 || table == 11 || table == 13 ? Alu::Or
                                                                                : Alu::And;
    const uint32_t n = field_n(word_);
    Value b = operand_;
    // A constant is inverted during translation. This changes the copy, so operand_ stays right
    // for a slow call.
    if (b_inverted && b.number) b.number = ~*b.number;
    // The other branch still handles r0 for an AND, and for an inverted r0: logic<11> then
    // computes ~0 | b, which has all bits set.
    if (n == 0 && !a_inverted && op != Alu::And) {  // r0 is 0, so the result only depends on b
        mov(eax, b);
        if (b_inverted && !b.number) not_(eax);
    } else {
        // The operand may be a guest register in memory, which must not change, so its inverse is
        // made in ECX. EAX is not free for this, because it receives the other input before b is
        // used.
        if (b_inverted && !b.number) {
            mov(ecx, b);
            not_(ecx);
            b.place = ecx;
        }
        mov(eax, value_of(n));
        if (a_inverted) not_(eax);
        alu(op, eax, b);
    }
    if (inverted) not_(eax);
    keep(eax);
    return true;
}

// The operand is the left side, so a subtraction computes operand - n. Where overflow matters, the
// jump comes before keep(): for 0x7FFFFFFF + 1, the slow call finds the destination untouched and
// can do the whole instruction again.
template <bool subtracts, bool may_overflow>
bool C82MpCodeWriter::add() {
    mov(eax, operand_);
    alu(subtracts ? Alu::Sub : Alu::Add, eax, value_of(field_n(word_)));
    if (!may_overflow) jcc(Cond::Overflow, slow_call());
    keep(eax);
    return true;
}

// The result counts from the top bit, and is 32 if there is no one. For 0x00010000 the scan gives
// 16, and 16 ^ 31 is 15.
template <bool leftmost>
bool C82MpCodeWriter::find_one() {
    mov(eax, value_of(field_n(word_)));
    // The scan leaves no usable index for 0 but sets the zero flag. Then 63 is taken instead, and
    // the final XOR turns it into 63 ^ 31 = 32. Nothing between the scan and the conditional move
    // may change the flags.
    mov(ecx, 32 ^ 31);
    if (leftmost)
        bsr(eax, eax);
    else
        bsf(eax, eax);
    cmovcc(Cond::Zero, eax, ecx);
    xor_(eax, 31);
    keep(eax);
    return true;
}

template <Outside outside, ShiftMask kind, bool empty_unmoved>
bool C82MpCodeWriter::shift() {
    // Only the short form is sure to have a constant operand, from which the rotation and the mask
    // can be worked out during translation. In the other forms the amount may be in a register, so
    // the function is called.
    if (form_of(word_) != Form::Short) return call_without_exceptions();
    const auto [amount, mask] = rotation<kind, empty_unmoved>(word_, *operand_.number, word_ >> 5 & 31);
    mov(eax, value_of(field_n(word_)));
    if (amount != 0) rol(eax, amount);
    if (mask != ~0u) and_(eax, mask);
    if (outside == Outside::Old) {
        mov(ecx, value_of(field_d(word_)));
        and_(ecx, ~mask);
        or_(eax, ecx);
    }
    // Example with mask 0xF: if EAX is 0xA, ECX becomes 0x14, then 0x10, and adding 0xFFFFFFF0
    // wraps to 0. Inverted and masked, that is 0xFFFFFFF0, so the result is 0xFFFFFFFA. If EAX is
    // 5, the sum stays 0xFFFFFFF0, its inverse has no bits outside the mask, and the result is 5.
    if (outside == Outside::Sign) {  // shift() in arithmetic.h explains this sum
        lea(ecx, rax * 2);
        and_(ecx, ~mask);
        alu(Alu::Add, ecx, ~mask);
        not_(ecx);
        and_(ecx, ~mask);
        or_(eax, ecx);
    }
    keep(eax);
    return true;
}

// --- Branches

// If `taken` is empty, the branch is always taken.
void C82MpCodeWriter::branch(bool annuls, uint32_t to, std::optional<Cond> taken) {
    // Without annulment, the instruction in the slot runs first on both ways, and only then do
    // they part. With annulment, the slot is skipped at the cost of a cycle. That cycle is added
    // before cycles_ is copied into the side, so both ways count it.
    const C82MpPlace behind = annuls ? C82MpPlace::at(to) : C82MpPlace{next_.pc, to, true};
    if (annuls)
        ++cycles_;
    else
        next_.in_slot = true;
    if (!taken) {
        next_ = behind;
    } else {
        // The taken way is only noted here, with its place and cycles, while translation goes on
        // behind the branch. The jump uses the flags of the caller's comparison, so no code that
        // changes flags may be written before it.
        sides_.push_back({{}, behind, cycles_});
        jcc(*taken, sides_.back().label);
    }
}

template <bool annuls, bool when>
bool C82MpCodeWriter::branch_on_bit() {
    // Both refusals come before any code is written, because the target and the slot must be known
    // during translation.
    if (!operand_.number || !next_.pc) return false;
    // Bit numbers count from the top: field d = 0 tests bit 31, and d = 31 tests bit 0.
    test(reg(field_n(word_)), 1u << (31 - field_d(word_)));
    // The distance is in words from the branch itself. A negative one works by wrapping:
    // 0xFFFFFFFE times 4 is 0xFFFFFFF8, which goes back 8 bytes.
    branch(annuls, *place_.pc + 4 * *operand_.number, when ? Cond::NotZero : Cond::Zero);
    return true;
}

template <bool annuls>
bool C82MpCodeWriter::branch_on_sign() {
    if (!operand_.number || !next_.pc) return false;
    // The index is a set of accepted outcomes: 1 is greater, 2 equal and 4 less. So 3 is greater
    // or equal, and 5 is not equal. Index 7 accepts everything, which branch() expects as an empty
    // condition. Index 0 is empty too, but means never, and must not reach branch().
    constexpr std::array<std::optional<Cond>, 8> conditions{std::nullopt,       Cond::Greater, Cond::Equal,
                                                            Cond::GreaterEqual, Cond::Less,    Cond::NotEqual,
                                                            Cond::LessEqual,    std::nullopt};
    const uint32_t to = *place_.pc + 4 * *operand_.number, when = word_ >> 27 & 7;
    const Mem<32> value = reg(field_n(word_));
    // The upper two bits of field d choose how much of the register is compared. The host is
    // little-endian, so the register's low byte or halfword is at the register's own address.
    switch (word_ >> 30) {
        case 0: cmp(byte[value.address], 0); break;
        case 1: cmp(word[value.address], 0); break;
        default: cmp(value, 0);
    }
    // A branch that is never taken still has its slot, or loses the cycle for annulling it, just
    // as in branch().
    if (when != 0)
        branch(annuls, to, conditions[when]);
    else if (annuls)
        ++cycles_;
    else
        next_.in_slot = true;
    return true;
}

template <bool annuls, bool absolute>
bool C82MpCodeWriter::call() {
    if (!next_.pc) return false;
    // A relative call has no base register, so its field n is ignored.
    const uint32_t d = field_d(word_), n = absolute ? field_n(word_) : 0;
    const uint32_t length = form_of(word_) == Form::Long ? 8 : 4;
    const auto keep_return = [&] {
        // The return address lies behind the instruction, which is 8 bytes in the long form, and
        // also behind the slot if that runs. A short call at 0x1000 with a slot returns to 0x1008.
        if (d != 0) mov(reg(d), *place_.pc + length + (annuls ? 0 : 4));
    };
    if (operand_.number && n == 0) {
        keep_return();
        branch(annuls, absolute ? *operand_.number & ~3u : *place_.pc + 4 * *operand_.number, {});
        return true;
    }
    if (!absolute) return false;
    // The target is computed before the return address is kept, because d may be the same register
    // as n or the operand's.
    mov(jump_target, value_of(n));
    alu(Alu::Add, jump_target, operand_);
    and_(jump_target, ~3u);
    keep_return();
    if (annuls) {
        ++cycles_;
        // An empty place means that the target is only known at run time, in jump_target. With a
        // slot, only the place after the slot is unknown.
        next_ = {};
    } else {
        next_ = {next_.pc, {}, true};
    }
    return true;
}

// --- Memory

// Writes code that turns the emulated address in EAX into a host address. Returns the registers that will
// contain the host address. If the memory can't be accessed directly, the code jumps to slow_call().
Address C82MpCodeWriter::find_memory(unsigned size, bool writes) {
    if (writes) {
        // In user mode, some of the RAM is write-protected. The instruction table's function checks that.
        cmp(byte[rbx + offsetof(C82MpRegisters, user)], 0);
        jcc(Cond::NotZero, slow_call());
    }
    write_c82_memory_place(*this, chip_, eax,
                           {.size = static_cast<uint8_t>(size), .writes = writes, .reach = C82::mp_reach},
                           slow_call());
    // Both registers must stay unchanged until the access. This is why store_register() fetches
    // its value through RCX, and why a modified address waits in ESI.
    return rdx + rax;
}

template <bool modifies>
void C82MpCodeWriter::make_address(unsigned size) {
    const uint32_t n = field_n(word_);
    Value offset = operand_;
    // Outside the short form, bit 11 scales the offset by the size of the value: with size 3, an
    // offset of 5 becomes 40 bytes. Only a copy is scaled, so a slow call still gets the original
    // operand.
    if (form_of(word_) != Form::Short && bit(word_, 11) && size != 0) {
        if (offset.number) {
            offset.number = *offset.number << size;
        } else {
            mov(ecx, offset);
            shl(ecx, size);
            offset.place = ecx;
        }
    }
    mov(eax, value_of(n));
    // An offset that is not a constant also compares unequal to 0 here, so only a constant 0 is
    // left out.
    if (offset.number != 0u) alu(Alu::Add, eax, offset);
    // find_memory() uses up EAX, so the address for the base register is saved first.
    if (modifies) mov(esi, eax);
}

template <bool modifies>
bool C82MpCodeWriter::address() {
    // No memory is accessed, so all that can remain is the new value of the base register. Size 0
    // means that the offset is not scaled.
    if (modifies && field_n(word_) != 0) {
        make_address<true>(0);
        mov(reg(field_n(word_)), esi);
    }
    return true;
}

// Loads a value from big-endian memory into the instruction's destination. A 64-bit value goes to a pair of
// registers.
template <class T>
void C82MpCodeWriter::load_register(Address place) {
    if constexpr (sizeof(T) == 8) {
        mov(rax, qword[place]);
        bswap(rax);
        // The word at the lower address goes to the odd register: bytes 00 11 22 33 44 55 66 77
        // put 0x44556677 in the even one and 0x00112233 in the odd one. This doesn't go through
        // keep(), so callers must rule out the pair with r0.
        mov(qword[reg(field_d(word_) & ~1u).address], rax);
        return;
    } else if constexpr (sizeof(T) == 4) {
        mov(eax, dword[place]);
        bswap(eax);
    } else if constexpr (sizeof(T) == 2) {
        movzx(eax, word[place]);
        // Rotating by 8 swaps the two bytes and leaves the zeros above them. Bytes FF FE are read
        // as 0xFEFF, become 0xFFFE, and extend to -2 if signed.
        rol(ax, 8);
        if (std::is_signed_v<T>) movsx(eax, ax);
    } else if constexpr (std::is_signed_v<T>) {
        movsx(eax, byte[place]);
    } else {
        movzx(eax, byte[place]);
    }
    keep(eax);
}

template <class T>
void C82MpCodeWriter::store_register(Address place) {
    const uint32_t d = field_d(word_);
    if constexpr (sizeof(T) == 8) {
        mov(rcx, qword[reg(d & ~1u).address]);
        bswap(rcx);
        mov(qword[place], rcx);
        return;
    }
    mov(ecx, reg(d));
    if constexpr (sizeof(T) == 4) {
        bswap(ecx);
        mov(dword[place], ecx);
    } else if constexpr (sizeof(T) == 2) {
        rol(cx, 8);
        mov(word[place], cx);
    } else {
        mov(byte[place], cl);
    }
}
// Explicit instantiation lets other source files link to these versions, although the templates
// are defined here.
template void C82MpCodeWriter::load_register<uint32_t>(Address);
template void C82MpCodeWriter::load_register<uint64_t>(Address);
template void C82MpCodeWriter::store_register<uint32_t>(Address);
template void C82MpCodeWriter::store_register<uint64_t>(Address);

template <class T, bool modifies>
bool C82MpCodeWriter::load() {
    constexpr unsigned size = std::countr_zero(sizeof(T));
    const uint32_t n = field_n(word_);
    // The pair would contain r0, which must not be written.
    if (sizeof(T) == 8 && field_d(word_) < 2) return false;
    make_address<modifies>(size);
    const Address place = find_memory(size, false);
    // The base changes only after find_memory(), so a slow call still sees the old one. It changes
    // before the load, so if d and n are the same register, the loaded value wins.
    if (modifies && n != 0) mov(reg(n), esi);
    load_register<T>(place);
    return true;
}

template <class T, bool modifies>
bool C82MpCodeWriter::store() {
    constexpr unsigned size = std::countr_zero(sizeof(T));
    const uint32_t n = field_n(word_);
    make_address<modifies>(size);
    store_register<T>(find_memory(size, true));
    // Here the base changes last: if d and n are the same register, the old value is stored.
    if (modifies && n != 0) mov(reg(n), esi);
    return true;
}

// --- The table

std::span<const C82MpInlineForm> c82_mp_inline_forms() {
    using W = C82MpCodeWriter;
    constexpr auto zero = Outside::Zero, old = Outside::Old, sign = Outside::Sign;
    constexpr auto end = ShiftMask::End, moved = ShiftMask::Moved, kept = ShiftMask::Kept;
    // Each entry pairs an instruction's function with the member that writes its code, so the
    // template arguments on both sides must agree. One member can serve several functions if it
    // reads the operation from the word, as calculate() does. The array is static because the
    // returned span refers to it.
    static constexpr C82MpInlineForm forms[] = {
        {c82_mp::logic<1>, &W::logic<1>},
        {c82_mp::logic<2>, &W::logic<2>},
        {c82_mp::logic<4>, &W::logic<4>},
        {c82_mp::logic<6>, &W::logic<6>},
        {c82_mp::logic<7>, &W::logic<7>},
        {c82_mp::logic<8>, &W::logic<8>},
        {c82_mp::logic<9>, &W::logic<9>},
        {c82_mp::logic<11>, &W::logic<11>},
        {c82_mp::logic<13>, &W::logic<13>},
        {c82_mp::logic<14>, &W::logic<14>},
        {c82_mp::add<false, false>, &W::add<false, false>},
        {c82_mp::add<false, true>, &W::add<false, true>},
        {c82_mp::add<true, false>, &W::add<true, false>},
        {c82_mp::add<true, true>, &W::add<true, true>},
        {c82_mp::compare, &W::call_without_exceptions},
        {leftmost_one, &W::find_one<true>},
        {rightmost_one, &W::find_one<false>},
        {c82_mp::shift<zero, end>, &W::shift<zero, end>},
        {c82_mp::shift<old, end>, &W::shift<old, end>},
        {c82_mp::shift<sign, end>, &W::shift<sign, end>},
        {c82_mp::shift<zero, moved>, &W::shift<zero, moved>},
        {c82_mp::shift<old, moved, true>, &W::shift<old, moved, true>},
        {c82_mp::shift<sign, moved>, &W::shift<sign, moved>},
        {c82_mp::shift<zero, kept>, &W::shift<zero, kept>},
        {c82_mp::shift<old, kept>, &W::shift<old, kept>},
        {scalar_operation<Add>, &W::calculate},
        {scalar_operation<Subtract>, &W::calculate},
        {scalar_operation<Multiply>, &W::calculate},
        {scalar_operation<Divide>, &W::calculate},
        {scalar_operation<Convert>, &W::calculate},
        {scalar_operation<c82_mp::Compare>, &W::calculate},
        {scalar_operation<SquareRoot>, &W::calculate},
        {vector_operation<VectorAdd>, &W::calculate_vector},
        {vector_operation<VectorSubtract>, &W::calculate_vector},
        {vector_operation<VectorMultiply>, &W::calculate_vector},
        {vector_operation<SubtractSum>, &W::calculate_vector},
        {vector_operation<VectorConvert>, &W::calculate_vector},
        {vector_operation<ConvertWhole>, &W::calculate_vector},
        {vector_operation<MultiplyAdd>, &W::calculate_vector},
        {vector_operation<MultiplySubtract>, &W::calculate_vector},
        {c82_mp::branch_on_bit<false, false>, &W::branch_on_bit<false, false>},
        {c82_mp::branch_on_bit<false, true>, &W::branch_on_bit<false, true>},
        {c82_mp::branch_on_bit<true, false>, &W::branch_on_bit<true, false>},
        {c82_mp::branch_on_bit<true, true>, &W::branch_on_bit<true, true>},
        {c82_mp::branch_on_sign<false>, &W::branch_on_sign<false>},
        {c82_mp::branch_on_sign<true>, &W::branch_on_sign<true>},
        {c82_mp::call<false, false>, &W::call<false, false>},
        {c82_mp::call<true, false>, &W::call<true, false>},
        {c82_mp::call<false, true>, &W::call<false, true>},
        {c82_mp::call<true, true>, &W::call<true, true>},
        {c82_mp::address<false>, &W::address<false>},
        {c82_mp::address<true>, &W::address<true>},
        {c82_mp::load<int8_t, false>, &W::load<int8_t, false>},
        {c82_mp::load<int8_t, true>, &W::load<int8_t, true>},
        {c82_mp::load<uint8_t, false>, &W::load<uint8_t, false>},
        {c82_mp::load<uint8_t, true>, &W::load<uint8_t, true>},
        {c82_mp::load<int16_t, false>, &W::load<int16_t, false>},
        {c82_mp::load<int16_t, true>, &W::load<int16_t, true>},
        {c82_mp::load<uint16_t, false>, &W::load<uint16_t, false>},
        {c82_mp::load<uint16_t, true>, &W::load<uint16_t, true>},
        {c82_mp::load<uint32_t, false>, &W::load<uint32_t, false>},
        {c82_mp::load<uint32_t, true>, &W::load<uint32_t, true>},
        {c82_mp::load<uint64_t, false>, &W::load<uint64_t, false>},
        {c82_mp::load<uint64_t, true>, &W::load<uint64_t, true>},
        {c82_mp::store<uint8_t, false>, &W::store<uint8_t, false>},
        {c82_mp::store<uint8_t, true>, &W::store<uint8_t, true>},
        {c82_mp::store<uint16_t, false>, &W::store<uint16_t, false>},
        {c82_mp::store<uint16_t, true>, &W::store<uint16_t, true>},
        {c82_mp::store<uint32_t, false>, &W::store<uint32_t, false>},
        {c82_mp::store<uint32_t, true>, &W::store<uint32_t, true>},
        {c82_mp::store<uint64_t, false>, &W::store<uint64_t, false>},
        {c82_mp::store<uint64_t, true>, &W::store<uint64_t, true>},
    };
    return forms;
}

}  // namespace ivra
