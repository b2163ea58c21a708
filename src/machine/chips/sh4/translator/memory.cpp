// The inline forms of loads and stores of general and control registers.
#include <iterator>
#include <vector>

#include "machine/chips/sh4/integer.h"
#include "machine/chips/sh4/translator/code.h"

namespace ivra {

using namespace jit;
using W = Sh4CodeWriter;
using Regs = Sh4Registers;

namespace {

// Bytes and words are sign-extended, so 0x80 is loaded as 0xFFFFFF80. The target is a parameter
// rather than op.n, because the GBR form loads R0.
template <class T>
void load(W& w, const Sh4Op& op, unsigned n, W::GuestAddress address) {
    const Address memory = w.readable(op, address, sizeof(T));
    if constexpr (sizeof(T) == 4) {
        w.move(w.r(n), dword[memory]);
    } else {
        const Gp32 to = w.home(n, eax);
        w.movsx(to, Mem<8 * sizeof(T)>{memory});
        w.move(w.r(n), to);
    }
}

template <class T>
void store(W& w, const Sh4Op& op, unsigned m, W::GuestAddress address) {
    constexpr int bits = 8 * sizeof(T);
    Address memory = w.writable(op, address, sizeof(T));
    // A value that lives in memory is loaded into ecx, which the address may be using. LEA first
    // moves the whole address to rax, so that ecx is free. A value in a host register needs no
    // load and can skip this.
    if (!w.in_host_register(m)) {
        w.lea(rax, memory);
        memory = rax;
    }
    w.mov(Mem<bits>{memory}, Gp<bits>(w.value(m, ecx)));
}

// --- Addressing modes

template <class T>
void load_at_m(W& w, const Sh4Op& op) {
    load<T>(w, op, op.n, w.at(op.m));
}
template <class T>
void load_at_m_inc(W& w, const Sh4Op& op) {
    load_at_m<T>(w, op);
    // If both operands are the same register, the loaded value wins and the increment is dropped.
    if (op.n != op.m) w.add(w.r(op.m), sizeof(T));
}
template <class T>
void load_at_r0_m(W& w, const Sh4Op& op) {
    load<T>(w, op, op.n, w.at_sum(0, op.m));
}
template <class T>
void load_at_m_disp(W& w, const Sh4Op& op) {
    // op.imm is passed on unscaled, so it has to be an offset in bytes already.
    load<T>(w, op, op.n, w.at(op.m, op.imm));
}
template <class T>
void load_at_gbr(W& w, const Sh4Op& op) {
    w.mov(ecx, w.control(&Regs::gbr));
    load<T>(w, op, 0, {ecx, static_cast<int32_t>(op.imm)});
}
// If literal() can supply the value now, the load becomes a MOV of a constant. Otherwise the
// instruction is called instead of inlined.
template <class T>
void load_at_imm(W& w, const Sh4Op& op) {
    if (const auto constant = w.literal<T>(op.imm)) return w.mov(w.r(op.n), *constant);
    w.call_instruction(op);
}

template <class T>
void store_at_n(W& w, const Sh4Op& op) {
    store<T>(w, op, op.m, w.at(op.n));
}
template <class T>
void store_at_n_dec(W& w, const Sh4Op& op) {
    // Stores below the old address and lowers the register afterwards: with R[n] = 0x1000 and four
    // bytes, the value goes to 0x0FFC. If n and m are the same register, its old value is
    // therefore stored. The size is made an int before the negation, as sizeof is unsigned.
    store<T>(w, op, op.m, w.at(op.n, -int{sizeof(T)}));
    w.sub(w.r(op.n), sizeof(T));
}
template <class T>
void store_at_r0_n(W& w, const Sh4Op& op) {
    store<T>(w, op, op.m, w.at_sum(0, op.n));
}
template <class T>
void store_r0_at_m(W& w, const Sh4Op& op) {
    store<T>(w, op, 0, w.at(op.m, op.imm));
}
template <class T>
void store_at_n_disp(W& w, const Sh4Op& op) {
    store<T>(w, op, op.m, w.at(op.n, op.imm));
}
template <class T>
void store_at_gbr(W& w, const Sh4Op& op) {
    // The base is in ecx, which store() also wants for R0 if R0 has no host register. Its LEA
    // resolves that.
    w.mov(ecx, w.control(&Regs::gbr));
    store<T>(w, op, 0, {ecx, static_cast<int32_t>(op.imm)});
}
// Emits just the store of R0, and nothing for the cache.
void movca(W& w, const Sh4Op& op) {
    store<uint32_t>(w, op, 0, w.at(op.n));
}

// --- Control registers on the stack

template <uint32_t Regs::*reg>
void pop_control(W& w, const Sh4Op& op) {
    w.pop(op, w.control(reg));
}
template <uint32_t Regs::*reg>
void push_control(W& w, const Sh4Op& op) {
    w.push(op, w.control(reg));
}

// --- Multiply and accumulate

template <class T>
void mac(W& w, const Sh4Op& op) {
    // With a single pointer, the second operand lies after the first. The code below reads both
    // addresses before it advances either, so it would read the same operand twice.
    if (op.n == op.m) return w.call_instruction(op);
    constexpr int bits = 8 * sizeof(T);
    // The sum below is a plain 64-bit addition without saturation, so the instruction is called
    // when S is set.
    w.test(w.control(&Regs::sr), sh4::sr_s);
    w.call_instruction_if(Cond::NotZero, op);
    const Address n = w.readable(op, w.at(op.n), sizeof(T));
    w.movsx(rax, Mem<bits>{n});
    // Keeps the first operand, because rax is needed for the second.
    w.mov(W::factor, rax);
    const Address m = w.readable(op, w.at(op.m), sizeof(T));
    w.movsx(rax, Mem<bits>{m});
    w.imul(rax, W::factor);
    // Splits the product into halves before the addition, since SHR would destroy the carry
    // between ADD and ADC. With MACH = 0, MACL = 0xFFFFFFFF and a product of 1, MACL becomes 0 and
    // its carry makes MACH 1.
    w.mov(rcx, rax);
    w.shr(rcx, 32);
    w.add(w.control(&Regs::macl), eax);
    w.adc(w.control(&Regs::mach), ecx);
    w.add(w.r(op.n), sizeof(T));
    w.add(w.r(op.m), sizeof(T));
}

// --- The table

template <class T>
constexpr Sh4InlineForm loads[] = {
    {sh4::load_at_m<T>, load_at_m<T>},       {sh4::load_at_m_inc<T>, load_at_m_inc<T>},
    {sh4::load_at_r0_m<T>, load_at_r0_m<T>}, {sh4::load_at_m_disp<T>, load_at_m_disp<T>},
    {sh4::load_at_gbr<T>, load_at_gbr<T>},
};
// The types are unsigned here and signed in the loads, to match the functions in the first column.
// A store only writes the low bits, so the sign makes no difference to the emitted code.
template <class T>
constexpr Sh4InlineForm stores[] = {
    {sh4::store_at_n<T>, store_at_n<T>},
    {sh4::store_at_n_dec<T>, store_at_n_dec<T>},
    {sh4::store_at_r0_n<T>, store_at_r0_n<T>},
    {sh4::store_at_gbr<T>, store_at_gbr<T>},
};
constexpr Sh4InlineForm others[] = {
    {sh4::load_at_imm<int16_t>, load_at_imm<int16_t>},
    {sh4::load_at_imm<int32_t>, load_at_imm<int32_t>},
    {sh4::store_r0_at_m<uint8_t>, store_r0_at_m<uint8_t>},
    {sh4::store_r0_at_m<uint16_t>, store_r0_at_m<uint16_t>},
    {sh4::store_at_n_disp<uint32_t>, store_at_n_disp<uint32_t>},
    {sh4::movca, movca},
    {sh4::mac_l, mac<int32_t>},
    {sh4::mac_w, mac<int16_t>},
    {sh4::pop_control<&Regs::gbr>, pop_control<&Regs::gbr>},
    {sh4::pop_control<&Regs::mach>, pop_control<&Regs::mach>},
    {sh4::pop_control<&Regs::macl>, pop_control<&Regs::macl>},
    {sh4::pop_control<&Regs::pr>, pop_control<&Regs::pr>},
    {sh4::push_control<&Regs::gbr>, push_control<&Regs::gbr>},
    {sh4::push_control<&Regs::mach>, push_control<&Regs::mach>},
    {sh4::push_control<&Regs::macl>, push_control<&Regs::macl>},
    {sh4::push_control<&Regs::pr>, push_control<&Regs::pr>},
};

}  // namespace

// Joins the tables once, on the first call. The vector isn't changed afterwards, so the spans stay
// valid. No form here is marked keeps_t, as opposed to some of the integer forms.
std::span<const Sh4InlineForm> sh4_memory_forms() {
    static const std::vector<Sh4InlineForm> forms = [] {
        std::vector<Sh4InlineForm> all(std::begin(others), std::end(others));
        const auto add = [&all](const auto& some) {
            all.insert(all.end(), std::begin(some), std::end(some));
        };
        add(loads<int8_t>), add(loads<int16_t>), add(loads<int32_t>);
        add(stores<uint8_t>), add(stores<uint16_t>), add(stores<uint32_t>);
        return all;
    }();
    return forms;
}

}  // namespace ivra
