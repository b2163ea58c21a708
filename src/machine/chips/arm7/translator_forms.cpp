// The translator's inline forms of the most common instructions.
#include <array>
#include <bit>

#include "machine/chips/arm7/control.h"
#include "machine/chips/arm7/translator_code.h"

namespace ivra {

using namespace jit;
using namespace arm7;

using Cycles = Arm7CodeWriter::Cycles;

// The ARM7's flags stay in R14D, at the bit positions of KeptFlags.
static constexpr Gp32 flags = r14d;

// The host address of the RAM. check_address() leaves an offset in EAX, and 32-bit writes clear
// the upper half of RAX, so `ram + rax` is a valid address.
static constexpr Gp64 ram = r13;

// --- Operands

Mem<32> Arm7CodeWriter::reg(uint32_t number) {
    return dword[rbx + int64_t{number} * 4];
}

// Translated code does not update R15, but its value is known when the code is written.
Arm7CodeWriter::Value Arm7CodeWriter::value_of(uint32_t number, uint32_t r15_value) const {
    // Callers pass the R15 that the instruction would see: its own address + 8 for operands, or +
    // 12 where R15 is stored to memory.
    if (number == 15) return {r15_value};
    return {{}, reg(number)};
}

// Returns the second operand. The operand must not be shifted by a register's value. If `carry` is not null,
// sets `*carry` to the operand's effect on the C flag.
Arm7CodeWriter::Value Arm7CodeWriter::second_operand(Carry* carry) {
    if (!bit(word_, 25)) return shifted_register(carry);
    const uint32_t number = immediate(word_);
    // A rotated immediate copies its bit 31 into C; an unrotated one leaves C alone. For example,
    // the low bits 0x102 rotate 2 right by 2, which gives 0x80000000 and Carry::Set.
    if (carry) *carry = bits(word_, 8, 4) == 0 ? Carry::Kept : bit(number, 31) ? Carry::Set : Carry::Clear;
    return {number};
}

// The result is either the unshifted register itself or ECX. EAX stays untouched, and EDX is only
// overwritten if the caller wants the carry. transfer() and write_logic() rely on this.
Arm7CodeWriter::Value Arm7CodeWriter::shifted_register(Carry* carry) {
    const auto kind = static_cast<arm7::Shift>(bits(word_, 5, 2));
    const uint32_t amount = bits(word_, 7, 5);
    const Value value = value_of(arm7::reg(word_, 0), pc_ + 8);
    if (carry) *carry = Carry::InEdx;
    const auto take_carry = [&] {
        if (carry) setcc(Cond::Carry, edx);
    };
    if (kind == arm7::Shift::Lsl && amount == 0) {
        if (carry) *carry = Carry::Kept;
        return value;
    }
    mov(ecx, value);
    if (amount != 0) {
        constexpr std::array host{jit::Shift::Shl, jit::Shift::Shr, jit::Shift::Sar, jit::Shift::Ror};
        shift(host[static_cast<size_t>(kind)], ecx, amount);
        // Must directly follow the shift, because the host's carry flag now holds the last bit
        // shifted out.
        take_carry();
    } else if (kind == arm7::Shift::Ror) {  // rotates through C
        // Puts C into the host's carry flag, so that RCR moves it into bit 31 and moves bit 0 out
        // into the carry. With C set, 2 becomes 0x80000001 and the new carry is 0.
        bt(flags, KeptFlags::c_bit);
        rcr(ecx, 1);
        take_carry();
    } else {  // shifts by 32
        // An amount of 0 means 32 for LSR and ASR. The host only uses the low five bits of a shift
        // count, so the carry comes from bit 31 and the result is built separately: 32 copies of
        // the sign for ASR, 0 for LSR.
        bt(ecx, 31);
        take_carry();
        if (kind == arm7::Shift::Asr)
            sar(ecx, 31);
        else
            mov(ecx, 0);
    }
    return {{}, ecx};
}

// --- Data processing

Cycles Arm7CodeWriter::write_data(Operation operation, bool writes) {
    const uint32_t d = arm7::reg(word_, 12), n = arm7::reg(word_, 16);
    const bool sets_flags = bit(word_, 20), by_register = !bit(word_, 25) && bit(word_, 4);
    // Shifts by a register, and R15 as the destination of a comparison or of an instruction that
    // sets flags, are left to the table's function. No code has been written yet at this point.
    if (by_register || (d == 15 && (sets_flags || !writes))) return {};

    // This and the test for subtractions below depend on the order of the enumerators in
    // Operation: logic up to Mvn, subtractions from Sub on.
    const bool is_logic = operation <= Operation::Mvn;
    Carry carry = Carry::Kept;
    const Value operand = second_operand(is_logic && sets_flags ? &carry : nullptr);
    const Value first = value_of(n, pc_ + 8);
    if (is_logic)
        write_logic(operation, first, operand);
    else
        write_sum(operation, first, operand);
    // A result for R15 is a jump. jump_to_ecx() receives the 3 cycles, so 0 is returned.
    if (d == 15) {
        mov(ecx, eax);
        jump_to_ecx(3);
        return 0;
    }
    // MOV does not change the host's flags, so they still describe the result when they are kept
    // below.
    if (writes) mov(reg(d), eax);
    if (sets_flags && is_logic)
        keep_logic_flags(carry);
    else if (sets_flags)
        keep_sum_flags(operation >= Operation::Sub);
    return 1;
}

// Puts the result into EAX, and N and Z into the host's flags.
void Arm7CodeWriter::write_logic(Operation operation, const Value& n, Value operand) {
    // Bic is And with an inverted operand, and Mvn is Mov with one. A constant is inverted while
    // the code is written; other operands are inverted in ECX, which leaves the register file and
    // the carry in EDX intact.
    const bool inverts = operation == Operation::Bic || operation == Operation::Mvn;
    if (inverts && operand.number) {
        operand.number = ~*operand.number;
    } else if (inverts) {
        mov(ecx, operand);
        not_(ecx);
        operand.place = ecx;
    }
    if (operation == Operation::Mov || operation == Operation::Mvn) {
        mov(eax, operand);
        // MOV sets no host flags, so N and Z need a separate test.
        if (bit(word_, 20)) test(eax, eax);
        return;
    }
    mov(eax, n);
    alu(operation == Operation::Eor   ? Alu::Xor
        : operation == Operation::Orr ? Alu::Or
                                      : Alu::And,
        eax, operand);
}

// Puts the result into EAX. After subtractions, the host's carry flag is the opposite of the ARM7's.
void Arm7CodeWriter::write_sum(Operation operation, const Value& n, const Value& operand) {
    const bool reversed = operation == Operation::Rsb || operation == Operation::Rsc;
    mov(eax, reversed ? operand : n);
    const Value& other = reversed ? n : operand;
    switch (operation) {
        case Operation::Add: return alu(Alu::Add, eax, other);
        case Operation::Sub:
        case Operation::Rsb: return alu(Alu::Sub, eax, other);
        case Operation::Adc: bt(flags, KeptFlags::c_bit); return alu(Alu::Adc, eax, other);
        default:
            // The ARM7's C means "no borrow", but the host's carry means "borrow", so it is
            // inverted before SBB. 5 - 3 gives 2 if C is set, and 1 if it is clear.
            bt(flags, KeptFlags::c_bit);
            cmc();
            return alu(Alu::Sbb, eax, other);
    }
}

void Arm7CodeWriter::keep_sum_flags(bool subtracts) {
    // 5 - 3 leaves the host's carry clear, but the ARM7 sets C. CMC changes no other flag.
    if (subtracts) cmc();
    KeptFlags::keep(*this, flags);
}

// Takes N and Z from the host's flags, C from `carry`, and leaves V as it was. LAHF comes first
// because the following instructions change the host's flags. It overwrites part of EAX, so the
// result must already be stored.
void Arm7CodeWriter::keep_logic_flags(Carry carry) {
    lahf();
    and_(eax, KeptFlags::n | KeptFlags::z);
    and_(flags, carry == Carry::Kept ? KeptFlags::c | KeptFlags::v : KeptFlags::v);
    or_(flags, eax);
    if (carry == Carry::Set) or_(flags, KeptFlags::c);
    if (carry == Carry::InEdx) {
        shl(edx, KeptFlags::c_bit);
        or_(flags, edx);
    }
}

template <bool accumulates>
Cycles Arm7CodeWriter::multiply() {
    const uint32_t d = arm7::reg(word_, 16), m = arm7::reg(word_, 0), s = arm7::reg(word_, 8),
                   n = arm7::reg(word_, 12);
    if (d == 15 || m == 15 || s == 15 || (accumulates && n == 15)) return {};
    // Multipliers outside the range -0x100 to 0xFF take one to three more cycles than this function returns.
    // EBP contains the cycles left, so subtract the additional cycles there.
    mov(eax, reg(s));
    // XOR with the sign turns a negative multiplier into its complement, and the highest set bit
    // divided by 8 is the number of additional cycles. 0xFF and -0x100 give 0, 0x100 gives 1, and
    // 0x12345678 gives 3. The OR is needed because BSR has no defined result for 0.
    mov(ecx, eax);
    sar(ecx, 31);
    xor_(ecx, eax);
    or_(ecx, 1);
    bsr(ecx, ecx);
    shr(ecx, 3);
    sub(ebp, ecx);
    imul(eax, reg(m));
    if (accumulates) add(eax, reg(n));
    mov(reg(d), eax);
    if (bit(word_, 20)) {
        test(eax, eax);
        keep_logic_flags(Carry::Kept);
    }
    return accumulates ? 3 : 2;
}

// --- Memory

// Turns the address in EAX into an offset in RAM. If the address is outside RAM or unaligned, the function
// from the instruction table is called instead.
void Arm7CodeWriter::check_address(uint32_t alignment_bits) {
    // One test covers both conditions, which requires `ram_limit_` to be a power of two. Callers
    // must not change any ARM7 register before this point, because the table's function executes
    // the whole instruction again from its start.
    test(eax, ~(ram_limit_ - 1) | alignment_bits);
    jcc(Cond::NotZero, slow_call());
    // RAM smaller than the limit repeats. With 0x80000 bytes, the address 0x80004 becomes 4.
    if (ram_.size() < ram_limit_) and_(eax, static_cast<uint32_t>(ram_.size()) - 1);
}

template <int size, bool loads, bool is_signed>
Cycles Arm7CodeWriter::transfer() {
    const uint32_t d = arm7::reg(word_, 12), n = arm7::reg(word_, 16);
    if (loads && d == 15) {
        ends_ = true;
        return {};
    }
    const bool is_small = !bit(word_, 26), up = bit(word_, 23), before = bit(word_, 24);
    // Post-indexed transfers update the base whether or not bit 21 is set.
    const bool updates_base = (!before || bit(word_, 21)) && n != 15;
    Value offset;
    if (is_small)
        offset = bit(word_, 22) ? Value{small_number(word_)} : value_of(arm7::reg(word_, 0), pc_ + 8);
    else
        offset = bit(word_, 25) ? shifted_register(nullptr) : Value{word_ & 0xFFF};

    mov(eax, value_of(n, pc_ + 8));
    // EAX is the address to access, and EDX the new base. With base 0x1000 and offset 4, a
    // pre-indexed transfer accesses 0x1004, a post-indexed one 0x1000; both can leave 0x1004 in
    // the base.
    const Gp32 new_base = before ? eax : edx;
    if (!before) mov(edx, eax);
    // Only a constant 0 is skipped. For a register, `number` is empty and therefore also differs
    // from 0.
    if (offset.number != 0u) alu(up ? Alu::Add : Alu::Sub, new_base, offset);
    if (before && updates_base) mov(edx, eax);
    check_address(size / 8 - 1);
    const Address place = ram + rax;
    if constexpr (loads) {
        // The base is written before the loaded value, so that the loaded value wins if both are
        // the same register.
        if (updates_base) mov(reg(n), edx);
        if constexpr (size == 32)
            mov(ecx, dword[place]);
        else if constexpr (is_signed)
            movsx(ecx, MemAt<size>()[place]);
        else
            movzx(ecx, MemAt<size>()[place]);
        mov(reg(d), ecx);
        return 3;
    } else {
        // Read before the base is updated, so that storing the base register stores its old value.
        mov(ecx, value_of(d, pc_ + 12));
        if (updates_base) mov(reg(n), edx);
        mov(MemAt<size>()[place], Gp<size>(ecx));
        return 2;
    }
}

template <bool loads>
Cycles Arm7CodeWriter::transfer_block() {
    const uint32_t list = word_ & 0xFFFF, n = arm7::reg(word_, 16);
    const auto count = static_cast<uint32_t>(std::popcount(list)), bytes = count * 4;
    const bool up = bit(word_, 23), before = bit(word_, 24), updates_base = bit(word_, 21),
               jumps = bit(list, 15);
    if (bit(word_, 22) || n == 15 || list == 0 || (updates_base && bit(list, n))) {
        // A load of R15 ends the block even if the table's function executes it.
        ends_ = loads && jumps;
        return {};
    }
    mov(eax, reg(n));
    // Registers are transferred upwards from the lowest address, whatever the direction. For three
    // registers and base 0x1000, that is 0x1000 (up, after), 0x1004 (up, before), 0xFF8 (down,
    // after) or 0xFF4 (down, before).
    const int lowest = (up ? 0 : -static_cast<int>(bytes)) + (up == before ? 4 : 0);
    if (lowest != 0) add(eax, lowest);
    check_address(3);
    // check_address() only covered the first word. The last one must lie within the RAM too.
    cmp(eax, static_cast<uint32_t>(ram_.size()) - bytes);
    jcc(Cond::Above, slow_call());
    // Can precede the copying, because a base that is updated is never in the list here.
    if (updates_base) alu(up ? Alu::Add : Alu::Sub, reg(n), bytes);
    add(rax, ram);

    int64_t at = 0;
    for (uint32_t number = 0; number < 15; ++number) {
        if (!bit(list, number)) continue;
        // Two neighbouring registers are copied with one 64-bit move. For R0, R1 and R3, the first
        // move copies R0 and R1, and the second copies R3 at offset 8. R15 is handled after the
        // loop.
        const bool two = number < 14 && bit(list, number + 1);
        const Address place = rax + at, own = rbx + int64_t{number} * 4;
        if (two) {
            mov(rcx, loads ? qword[place] : qword[own]);
            mov(loads ? qword[own] : qword[place], rcx);
        } else {
            mov(ecx, loads ? dword[place] : dword[own]);
            mov(loads ? dword[own] : dword[place], ecx);
        }
        number += two;
        at += two ? 8 : 4;
    }
    if (!loads) {
        if (jumps) mov(dword[rax + at], pc_ + 12);
        return count + 1;
    }
    if (!jumps) return count + 2;
    // R15 has the highest number, so its word is the last one, where `at` now points.
    mov(ecx, dword[rax + at]);
    jump_to_ecx(count + 4);
    return 0;
}

// --- Jumps

template <bool calls>
Cycles Arm7CodeWriter::branch() {
    const uint32_t target = pc_ + 8 + branch_distance(word_);
    if (calls) mov(reg(14), pc_ + 4);
    // The cycles are counted here, before the jump leaves the block, so the function returns 0.
    count_cycles(3, target);
    jump_to(target);
    ends_ = true;
    return 0;
}

Cycles Arm7CodeWriter::branch_to_register() {
    mov(ecx, value_of(arm7::reg(word_, 0), pc_ + 8));
    jump_to_ecx(3);
    return 0;
}

// Writes no inline code. It only ends the block after the call of the table's function.
Cycles Arm7CodeWriter::trap() {
    ends_ = true;
    return {};
}

// --- The table

std::span<const Arm7InlineForm> arm7_inline_forms() {
    using W = Arm7CodeWriter;
    using O = W::Operation;
    // The comparisons reuse the forms of And, Eor, Sub and Add, with `writes` false so that the
    // result is dropped.
    static constexpr Arm7InlineForm forms[] = {
        {data<mov>, &W::process<O::Mov, true>},
        {data<add>, &W::process<O::Add, true>},
        {data<sub>, &W::process<O::Sub, true>},
        {data<and_>, &W::process<O::And, true>},
        {data<orr>, &W::process<O::Orr, true>},
        {data<eor>, &W::process<O::Eor, true>},
        {data<bic>, &W::process<O::Bic, true>},
        {data<mvn>, &W::process<O::Mvn, true>},
        {data<adc>, &W::process<O::Adc, true>},
        {data<sbc>, &W::process<O::Sbc, true>},
        {data<rsb>, &W::process<O::Rsb, true>},
        {data<rsc>, &W::process<O::Rsc, true>},
        {arm7::test<and_>, &W::process<O::And, false>},
        {arm7::test<eor>, &W::process<O::Eor, false>},
        {arm7::test<sub>, &W::process<O::Sub, false>},
        {arm7::test<add>, &W::process<O::Add, false>},
        {only<arm7::multiply<false>>, &W::multiply<false>},
        {only<arm7::multiply<true>>, &W::multiply<true>},
        {arm7::transfer<load<load_word>>, &W::transfer<32, true>},
        {arm7::transfer<store<uint32_t>>, &W::transfer<32, false>},
        {arm7::transfer<load<load_byte>>, &W::transfer<8, true>},
        {arm7::transfer<store<uint8_t>>, &W::transfer<8, false>},
        {only<transfer_small<load<load_half>>>, &W::transfer<16, true>},
        {only<transfer_small<load<load_signed_half>>>, &W::transfer<16, true, true>},
        {only<transfer_small<load<load_signed_byte>>>, &W::transfer<8, true, true>},
        {only<transfer_small<store<uint16_t>>>, &W::transfer<16, false>},
        {only<load_block>, &W::transfer_block<true>},
        {only<store_block>, &W::transfer_block<false>},
        {only<arm7::b>, &W::branch<false>},
        {only<arm7::bl>, &W::branch<true>},
        {only<arm7::bx>, &W::branch_to_register},
        {only<swi>, &W::trap},
        {only<udf>, &W::trap},
    };
    return forms;
}

}  // namespace ivra
