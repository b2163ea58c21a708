// The inline forms of the data unit. The translator already knows the ALU's function, and often some of the
// inputs. So a few host instructions are usually enough.
#include <bit>
#include <cstddef>
#include <ranges>

#include "machine/chips/c82/pp/inline.h"
#include "machine/chips/c82/pp/pp.h"

namespace ivra {

using namespace jit;
using namespace c82_pp;

using DataUnit = C82PpInstruction::DataUnit;

// --- Functions of the ALU's inputs

// The truth tables of three simple functions. The first returns a, the second returns b, and the third
// returns c.
static constexpr uint8_t columns[] = {0xF0, 0xCC, 0xAA};
static constexpr uint8_t never = 0, ever = 0xFF;

static constexpr uint8_t inverted(uint8_t truth) {
    return static_cast<uint8_t>(~truth);
}

// Simplifies a truth table if one of the inputs is constant. `is_1` tells whether this input is always 1 or
// always 0.
static constexpr uint8_t with_constant_input(uint8_t truth, unsigned input, bool is_1) {
    const unsigned distance = 4u >> input;
    const unsigned half = truth & (is_1 ? columns[input] : ~columns[input]);
    return static_cast<uint8_t>(half | (is_1 ? half >> distance : half << distance));
}

// The truth tables of x and y, the two terms that the ALU adds. For a Boolean operation, x is the result and
// y is always 0.
struct Terms {
    uint8_t x, y;

    // i.alu() calculates all bits at once. Here, each of the lowest eight bits is used for a different
    // combination of a, b and c. So the results are truth tables.
    explicit Terms(const C82PpInstruction& i) {
        const auto [without_c, change] = i.alu(columns[0], columns[1], columns[2]);
        x = static_cast<uint8_t>(i.parts.sums ? without_c : without_c ^ change);
        y = static_cast<uint8_t>(i.parts.sums ? change : never);
    }
    bool depend_on(unsigned input) const {
        return with_constant_input(x, input, false) != with_constant_input(x, input, true) ||
               with_constant_input(y, input, false) != with_constant_input(y, input, true);
    }
};
static bool looks_at_a(const C82PpInstruction& i) {
    return i.inverts_by_sign || i.carry.input_a;
}

std::optional<Value> C82PpInlineForms::plain(Truth f) const {
    if (f == never) return Value{0};
    if (f == ever) return Value{~0u};
    for (const Input input : {A, B, C}) {
        const Value& value = inputs_[input];
        if (f == columns[input]) return value;
        if (f == inverted(columns[input]) && value.number) return Value{~*value.number};
    }
    return {};
}

C82PpInlineForms::Split C82PpInlineForms::split(Truth f, Input by) const {
    Split s{by, with_constant_input(f, by, false), with_constant_input(f, by, true)};
    if (s.if_0 == s.if_1) return s;
    const auto loaded = [this](Truth part) { return plain(part) ? 1 : length(part); };
    const unsigned inversion = inputs_[by].number ? 0 : 1;
    if (s.if_0 == never)
        s.length = loaded(s.if_1) + 1;
    else if (s.if_1 == ever || s.if_1 == inverted(s.if_0))
        s.length = loaded(s.if_0) + 1;
    else if (s.if_1 == never)
        s.length = loaded(s.if_0) + 1 + inversion;
    else if (s.if_0 == ever)
        s.length = loaded(inversion ? inverted(s.if_1) : s.if_1) + 1 + inversion;
    else
        s.length = loaded(s.if_0 ^ s.if_1) + 2 + (plain(s.if_0) ? 0 : length(s.if_0));
    return s;
}

C82PpInlineForms::Split C82PpInlineForms::best_split(Truth f) const {
    Split best;
    for (const Input by : {A, B, C}) {
        const Split one = split(f, by);
        if (one.length < best.length) best = one;
    }
    return best;
}

unsigned C82PpInlineForms::length(Truth f) const {
    return best_split(f).length;
}

// Writes code that calculates a function of the ALU's inputs. The result goes to `to`. Overwrites ECX. If
// plain() returns a value, the code is only a MOV. Otherwise, it also sets the host's flags to match the
// result.
void C82PpInlineForms::write_function(Truth f, Gp32 to) {
    if (const auto value = plain(f)) return mov(to, *value);
    const auto [by, if_0, if_1, length] = best_split(f);
    const Value& value = inputs_[by];
    const auto join = [&](Truth part, Alu op, const Value& with) {
        write_function(part, to);
        alu(op, to, with);
    };
    if (if_0 == never) return join(if_1, Alu::And, value);
    if (if_1 == ever) return join(if_0, Alu::Or, value);
    if (if_1 == inverted(if_0)) return join(if_0, Alu::Xor, value);
    if (if_1 == never) {
        if (value.number) return join(if_0, Alu::And, {~*value.number});
        join(if_0, Alu::Or, value);
        return alu(Alu::Xor, to, value);
    }
    if (if_0 == ever) {
        if (value.number) return join(if_1, Alu::Or, {~*value.number});
        join(inverted(if_1), Alu::And, value);
        return xor_(to, ~0u);
    }
    const Value otherwise = value_of_function(if_0, ecx);
    join(if_0 ^ if_1, Alu::And, value);
    alu(Alu::Xor, to, otherwise);
}

Value C82PpInlineForms::value_of_function(Truth f, Gp32 otherwise_in) {
    if (const auto value = plain(f)) return *value;
    write_function(f, otherwise_in);
    return {{}, otherwise_in};
}

// --- Inputs

Value C82PpInlineForms::mask(const Value& count, bool none_is_all) {
    if (count.number) return {c82_pp::mask(*count.number, 1, none_is_all)};
    mov(ecx, count);
    mov(r8d, ~0u);
    if (none_is_all) {
        neg(ecx);
        shr(r8d, cl);
    } else {
        shl(r8d, cl);
        not_(r8d);
    }
    return {{}, r8d};
}

Value C82PpInlineForms::rotated(const Value& value, const Value& count) {
    if (value.number && count.number) return {std::rotl(*value.number, static_cast<int>(*count.number & 31))};
    if (value.number == 0 || (count.number && *count.number % 32 == 0)) return value;
    if (!count.number) mov(ecx, count);
    mov(r9d, value);
    if (count.number)
        rol(r9d, *count.number & 31);
    else
        rol(r9d, cl);
    return {{}, r9d};
}

Value C82PpInlineForms::source1(const C82PpInstruction& i) {
    if (!i.source1_is_pair) return value_of(i.source1);
    const unsigned if_not = i.source1 & ~1u, if_so = i.source1 | 1u;
    if (i.needs_condition || i.condition == 0) return value_of(if_so);
    const Cond holds = test_condition(i.condition);
    mov(esi, reg(if_not));
    cmovcc(holds, esi, reg(if_so));
    return {{}, esi};
}

Value C82PpInlineForms::input(Input which, const C82PpInstruction& i) {
    const unsigned operation = i.parts.operation;
    const Value source2 = i.source2 == zero ? Value{i.number} : value_of(i.source2);
    const Value count = operation == 3 ? source2 : value_of(d0);
    switch (which) {
        case Count: return count;
        case A:
            if (uses_flags(operation)) return {{}, r8d};
            return uses_mask(operation) ? mask(operation == 4 ? count : source2, i.none_is_all) : source2;
        case B:
            if (operation == 7) return rotated({1}, source2);
            return operation == 0 || operation == 2 || operation == 6 ? source1_ : rotated(source1_, count);
        case C: break;
    }
    if (operation == 7) return source1_;
    return operation == 0 || operation == 4 || operation == 5 ? source2 : value_of(i.own_input);
}

// --- Operations

bool C82PpInlineForms::has_data_unit_form(const C82PpInstruction& i) {
    if (i.data_unit == DataUnit::Idle) return true;
    const bool is_called = i.data_unit == DataUnit::SumsInLanes || i.data_unit == DataUnit::Searches ||
                           i.data_unit == DataUnit::FollowsD0;
    return is_kept(i.source1) && (is_called ? i.destination <= nowhere : can_give(i.destination));
}

void C82PpInlineForms::write_data_unit(const C82PpInstruction& i) {
    if (i.data_unit == DataUnit::Idle) return;
    Label done;
    if (i.needs_condition && i.condition != 0) jcc(!test_condition(i.condition), done);
    switch (i.data_unit) {
        case DataUnit::Idle: break;
        case DataUnit::Calculates: write_calculation(i); break;
        case DataUnit::SumsInLanes: write_call<sum_in_lanes>(i); break;
        case DataUnit::Searches: write_call<search_bits>(i); break;
        case DataUnit::MultipliesAndAdds: write_multiplication(i); break;
        case DataUnit::FollowsD0:
            if (i.parts.operation >= 12)
                write_multiplication(i);
            else if (i.parts.operation == 10)
                write_division_step(i);
            else
                write_call<multiply_by_d0>(i);
    }
    align_sp(i.destination);
    bind(done);
}

// Calls the interpreter's function, for operations that are rare or long.
template <void (*operation)(C82::Pp&, const C82PpInstruction&, bool)>
void C82PpInlineForms::write_call(const C82PpInstruction& i) {
    const auto run = +[](C82::Pp& pp, const C82PpInstruction& instruction, uint32_t kept) {
        uint32_t& sr = pp.regs.sr;
        sr = with_kept_flags(sr, kept);
        operation(pp, instruction, holds(instruction.condition, sr));
        return kept_flags(sr);
    };
    constexpr Gp64 kept_over_it[] = {rdi, r10, r11, r11};  // r11 twice, which keeps the stack aligned
    for (const Gp64 kept : kept_over_it) push(kept);
    mov(argument1, &pp_);
    mov(argument2, &i);
    mov(Gp32(argument3), flags);
    call(run);
    mov(flags, eax);
    for (const Gp64 kept : kept_over_it | std::views::reverse) pop(kept);
}

// Some operations use the flags in MF as input A. For these operations, writes code that loads the flags into
// R8D. If MF rotates, the code jumps to `otherwise`, since only the interpreter can rotate MF.
void C82PpInlineForms::take_flags(const C82PpInstruction& i, Label& otherwise) {
    if (i.data_unit != DataUnit::Calculates || !uses_flags(i.parts.operation)) return;
    test(dword[rbx + static_cast<int64_t>(offsetof(C82PpRegisters, sr))], 1 << 6);
    jcc(Cond::NotZero, otherwise);
    if (!Terms(i).depend_on(A) && !looks_at_a(i)) return;
    mov(argument1, rbx);
    call(+[](const C82PpRegisters& regs) { return spread_flags(regs); });
    mov(r8d, eax);
}

void C82PpInlineForms::write_calculation(const C82PpInstruction& i) {
    Terms terms(i);
    auto& [x, y] = terms;
    source1_ = source1(i);
    if (y == never && write_shift(i, x)) return give_result(i);
    for (const Input which : {C, A, B}) {
        if (!terms.depend_on(which) && !(which == A && looks_at_a(i))) continue;
        inputs_[which] = input(which, i);
        const auto number = inputs_[which].number;
        if (number == 0u || number == ~0u) {
            x = with_constant_input(x, which, number != 0u);
            y = with_constant_input(y, which, number != 0u);
        }
    }

    if (i.parts.sums) {
        write_sum(i, x, y);
    } else {
        write_function(x, eax);
        if (plain(x)) test(eax, eax);
    }
    give_result(i);
}

// The ALU shifts a number by rotating it and masking the result. This function writes a single x86-64 shift
// instead. If that is impossible, writes nothing and returns false.
bool C82PpInlineForms::write_shift(const C82PpInstruction& i, Truth f) {
    const bool left = f == (columns[B] & ~columns[A]) && !i.none_is_all && !i.inverts_by_sign;
    const bool right = f == (columns[B] & columns[A]);
    const bool has_carry = i.carry.one || i.carry.sign || i.carry.status || i.carry.input_a;
    if ((i.parts.operation != 3 && i.parts.operation != 4) || has_carry || !(left || right)) return false;
    const Value count = input(Count, i);
    // To shift to the right by n bits, the ALU rotates to the left by 32 - n bits, which is `count`. So a
    // `count` of 0 is a shift by 32 bits, which x86-64 doesn't have.
    if (right && !i.none_is_all && (!count.number || *count.number % 32 == 0)) return false;

    const Shift op = left ? Shift::Shl : i.inverts_by_sign ? Shift::Sar : Shift::Shr;
    mov(eax, source1_);
    if (count.number) {
        shift(op, eax, (left ? *count.number : 0 - *count.number) & 31);
    } else {
        mov(ecx, count);
        if (right) neg(ecx);
        shift(op, eax, cl);
    }
    test(eax, eax);
    return true;
}

// Writes code that puts the sum of x, y and the carry-in into EAX. The code also sets the host's flags, which
// give_result() then copies to SR.
void C82PpInlineForms::write_sum(const C82PpInstruction& i, Truth x, Truth y) {
    const bool by_sign = i.parts.operation != 7;
    const bool carry_varies = (i.carry.sign && by_sign) || i.carry.status || i.carry.input_a;
    if (i.inverts_by_sign && by_sign) {
        write_function(x, eax);
        const Value& a = inputs_[A];
        mov(ecx, source1_);
        sar(ecx, 31);
        if (a.number) {
            and_(ecx, ~*a.number);
        } else {
            or_(ecx, a.place);
            xor_(ecx, a.place);
        }
        xor_(eax, ecx);
    } else if (!carry_varies && i.carry.one) {
        // y + x + 1 = y - ~x
        const Value subtracted = value_of_function(inverted(x), edx);
        write_function(y, eax);
        alu(Alu::Sub, eax, subtracted);
        return cmc();
    } else {
        if (const auto value = plain(x); !plain(y) || (value && value->number)) std::swap(x, y);
        write_function(x, eax);
    }
    if (!carry_varies && !i.carry.one && y == never) return test(eax, eax);
    const Value other = value_of_function(y, edx);
    if (!carry_varies && !i.carry.one) return alu(Alu::Add, eax, other);
    set_carry(i);
    alu(Alu::Adc, eax, other);
}

void C82PpInlineForms::set_carry(const C82PpInstruction& i) {
    const auto take = [this](const Value& value, int number) {
        mov(ecx, value);
        bt(ecx, number);
    };
    if (i.carry.status)
        bt(flags, KeptFlags::c_bit);
    else if (i.carry.input_a)
        take(inputs_[A], 0);
    else if (i.carry.sign && i.parts.operation != 7)
        take(source1_, 31);
    else
        return stc();
    if (i.carry.one) cmc();
}

void C82PpInlineForms::write_multiplication(const C82PpInstruction& i) {
    const unsigned operation = i.parts.operation;
    const bool shifts = i.data_unit == DataUnit::FollowsD0, subtracts = operation & 1;
    const bool is_unsigned = operation & (shifts ? 2 : 4);
    const unsigned product = d0 + i.parts.product;
    Value source = source1(i);
    if (shifts && i.destination != product) {
        mov(ecx, reg(d0));
        neg(ecx);
        mov(edx, source);
        shift(is_unsigned ? Shift::Shr : Shift::Sar, edx, cl);
        source = {{}, edx};
    }
    const auto factor = [&](Gp32 to, unsigned number) {
        const Mem<16> lower_half{reg(d0 + number).address};
        is_unsigned ? movzx(to, lower_half) : movsx(to, lower_half);
    };
    factor(r8d, i.parts.factor1);
    factor(r9d, i.parts.factor2);
    imul(r8d, r9d);
    if (i.destination == product) return mov(reg(product), r8d);
    mov(eax, value_of(i.source2));
    alu(subtracts ? Alu::Sub : Alu::Add, eax, source);
    if (subtracts) cmc();
    mov(reg(product), r8d);
    give_result(i);
}

void C82PpInlineForms::write_division_step(const C82PpInstruction& i) {
    const Mem<32> mf = reg(mf_code);
    mov(edx, source1(i));
    mov(ecx, mf);
    add(ecx, ecx);
    adc(edx, edx);
    setcc(Cond::Carry, r8d);
    mov(eax, value_of(i.source2));
    add(eax, edx);
    mov(reg(d0 + i.parts.product), edx);
    give(i, i.destination, eax);
    KeptFlags::keep(*this, edx);
    // The new digit of the quotient goes to MF and to the flag N.
    bt(edx, KeptFlags::c_bit);
    setcc(Cond::Carry, eax);
    or_(eax, r8d);
    or_(ecx, eax);
    mov(mf, ecx);
    shl(eax, 15);
    and_(edx, ~KeptFlags::n);
    or_(edx, eax);
    set_status(i.status_written, edx);
}

// Writes EAX to the destination, and the host's flags to SR.
void C82PpInlineForms::give_result(const C82PpInstruction& i) {
    give(i, i.destination, eax);
    KeptFlags::keep(*this, i.status_written == status_flags ? flags : ecx);
    if (i.status_written != status_flags) set_status(i.status_written, ecx);
}

void C82PpInlineForms::set_status(uint32_t written, Gp32 kept) {
    const uint32_t mask = kept_flags(written);
    if (mask == 0) return;
    if (mask == kept_flags(status_flags)) return mov(flags, kept);
    and_(kept, mask);
    and_(flags, ~mask);
    or_(flags, kept);
}

}  // namespace ivra
