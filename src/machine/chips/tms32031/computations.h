// Instructions that compute. integers.h and floats.h define the operations, and the templates in this file
// find the operands and store the result. An operation without a result only sets flags.
#pragma once

#include <cstdint>
#include <type_traits>

#include "machine/chips/tms32031/floats.h"
#include "machine/chips/tms32031/operands.h"

namespace ivra::tms32031 {

template <class Operation>
struct Shape;
template <class R, class T>
struct Shape<R (*)(uint32_t&, T)> {
    using Result = R;
    using Operand = T;
    static constexpr bool unary = true;
};
template <class R, class T>
struct Shape<R (*)(uint32_t&, T, T)> {
    using Result = R;
    using Operand = T;
    static constexpr bool unary = false;
};
template <auto operation>
using OperandOf = typename Shape<decltype(operation)>::Operand;
template <auto operation>
using ResultOf = typename Shape<decltype(operation)>::Result;
template <auto operation>
inline constexpr bool is_unary = Shape<decltype(operation)>::unary;

template <auto operation, class... Operands>
void compute(Tms32031& dsp, uint32_t destination, Operands... operands) {
    uint32_t status = dsp.regs.status();
    if constexpr (std::is_void_v<ResultOf<operation>>) {
        operation(status, operands...);
        dsp.regs.status() = status;
    } else {
        const auto value = operation(status, operands...);
        put_result(dsp, destination, value, status);
    }
}

// --- A source s and a destination d, as in "ABSI s,d" (d = |s|) and "ADDI s,d" (d = d + s)

template <auto operation>
void compute_with(Tms32031& dsp, uint32_t word, OperandOf<operation> source) {
    const uint32_t destination = bits(word, 16, 5);
    if constexpr (is_unary<operation>)
        compute<operation>(dsp, destination, source);
    else
        compute<operation>(dsp, destination, from_register<OperandOf<operation>>(dsp.regs, destination),
                           source);
}
template <auto operation, Source immediate = Source::Signed>
constexpr Tms32031Function two_operands(uint32_t word) {
    return with_source<OperandOf<operation>, compute_with<operation>, immediate>(word);
}

template <auto operation>
void on_destination(Tms32031& dsp, uint32_t word) {
    compute_with<operation>(dsp, word, dsp.regs.r[bits(word, 16, 5)]);
}

// --- Two operands, each from a register or from memory, and a destination

template <auto operation, bool a_in_memory, bool b_in_memory>
[[gnu::flatten]] void compute_three(Tms32031& dsp, uint32_t word) {
    using T = OperandOf<operation>;
    const uint32_t a_field = bits(word, 8, 8), b_field = bits(word, 0, 8);
    T a, b;
    if constexpr (a_in_memory && b_in_memory) {
        const Addresses addresses = two_indirect(dsp.regs, a_field, b_field);
        a = from_memory<T>(dsp, addresses.first);
        b = from_memory<T>(dsp, addresses.second);
    } else {
        // Registers are read last, since the indirect address of the other operand may change them.
        if constexpr (a_in_memory) a = from_memory<T>(dsp, indirect(dsp.regs, a_field, 1));
        if constexpr (b_in_memory) b = from_memory<T>(dsp, indirect(dsp.regs, b_field, 1));
        if constexpr (!a_in_memory) a = from_register<T>(dsp.regs, a_field);
        if constexpr (!b_in_memory) b = from_register<T>(dsp.regs, b_field);
    }
    compute<operation>(dsp, bits(word, 16, 5), a, b);
}
template <auto operation>
constexpr Tms32031Function three_operands(uint32_t word) {
    constexpr Tms32031Function forms[] = {
        compute_three<operation, false, false>, compute_three<operation, true, false>,
        compute_three<operation, false, true>, compute_three<operation, true, true>};
    return forms[bits(word, 21, 2)];
}

// --- Two parallel instructions in one word

// A computation and a store to memory. The store uses the register's value from before the computation.
template <auto operation>
[[gnu::flatten]] void compute_and_store(Tms32031& dsp, uint32_t word) {
    using T = OperandOf<operation>;
    const uint32_t stored = stored_word<ResultOf<operation>>(dsp.regs, bits(word, 16, 3));
    const uint32_t destination = bits(word, 22, 3);
    const Addresses addresses = two_indirect(dsp.regs, bits(word, 0, 8), bits(word, 8, 8));
    const T a = from_memory<T>(dsp, addresses.first);
    if constexpr (is_unary<operation>)
        compute<operation>(dsp, destination, a);
    else
        compute<operation>(dsp, destination, a, from_register<T>(dsp.regs, bits(word, 19, 3)));
    dsp.write(addresses.second, stored);
}

// A parallel multiplication and addition has four operands: 0 and 1 are in registers, and 2 and 3 are in
// memory. This says which two are multiplied, and which two are added or subtracted.
struct OperandRoles {
    uint8_t factors[2], terms[2];
};
inline constexpr OperandRoles operand_roles[] = {
    {{2, 3}, {0, 1}}, {{0, 2}, {3, 1}}, {{0, 1}, {2, 3}}, {{0, 2}, {1, 3}}};

template <auto multiply, auto add, unsigned number>
[[gnu::flatten]] void multiply_and_add(Tms32031& dsp, uint32_t word) {
    using T = OperandOf<multiply>;
    constexpr OperandRoles roles = operand_roles[number];
    const Addresses addresses = two_indirect(dsp.regs, bits(word, 8, 8), bits(word, 0, 8));
    const T operands[] = {from_register<T>(dsp.regs, bits(word, 19, 3)),
                          from_register<T>(dsp.regs, bits(word, 16, 3)), from_memory<T>(dsp, addresses.first),
                          from_memory<T>(dsp, addresses.second)};

    const uint32_t old_status = dsp.regs.status();
    uint32_t status = old_status;
    const T product = multiply(status, operands[roles.factors[0]], operands[roles.factors[1]]);
    const uint32_t product_status = status;
    const T sum = add(status, operands[roles.terms[0]], operands[roles.terms[1]]);
    if constexpr (std::is_same_v<T, uint32_t>)  // for integers, only V and LV can be set
        status = (old_status & ~result_flags) | ((status | product_status) & (flag_v | flag_lv));
    put_result(dsp, bits(word, 23, 1), product, status);
    put_result(dsp, 2 + bits(word, 22, 1), sum, status);
}
template <auto multiply, auto add>
constexpr Tms32031Function multiply_with(uint32_t word) {
    constexpr Tms32031Function forms[] = {
        multiply_and_add<multiply, add, 0>, multiply_and_add<multiply, add, 1>,
        multiply_and_add<multiply, add, 2>, multiply_and_add<multiply, add, 3>};
    return forms[bits(word, 24, 2)];
}

}  // namespace ivra::tms32031
