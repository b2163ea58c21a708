// The registers and stacks of an ADSP-2115.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <utility>

#include "base/bytes.h"

namespace ivra {

namespace adsp2115 {
// The numbers of the data registers in instructions.
enum Register : unsigned {
    reg_ax0,
    reg_ax1,
    reg_mx0,
    reg_mx1,
    reg_ay0,
    reg_ay1,
    reg_my0,
    reg_my1,
    reg_si,
    reg_se,
    reg_ar,
    reg_mr0,
    reg_mr1,
    reg_mr2,
    reg_sr0,
    reg_sr1,
};

// The numbers of the registers in group 3.
enum SpecialRegister : unsigned {
    reg_astat,
    reg_mstat,
    reg_sstat,
    reg_imask,
    reg_icntl,
    reg_cntr,
    reg_sb,
    reg_px,
    reg_rx0,
    reg_tx0,
    reg_rx1,
    reg_tx1,
    reg_ifc,
    reg_owrcntr,
    reg_unused,
    reg_pc_stack,
};

// Flags in ASTAT.
inline constexpr uint8_t flag_az = 1 << 0, flag_an = 1 << 1, flag_av = 1 << 2, flag_ac = 1 << 3;
inline constexpr uint8_t flag_as = 1 << 4;  // the sign of ABS's operand
inline constexpr uint8_t flag_aq = 1 << 5;  // the sign of a quotient
inline constexpr uint8_t flag_mv = 1 << 6;  // MR holds more than 32 bits
inline constexpr uint8_t flag_ss = 1 << 7;  // the sign of EXP's operand

// Modes in MSTAT.
inline constexpr uint8_t mode_second_bank = 1 << 0;
inline constexpr uint8_t mode_reverse_bits = 1 << 1;  // for addresses from the first generator
inline constexpr uint8_t mode_keep_av = 1 << 2;
inline constexpr uint8_t mode_saturate_ar = 1 << 3;
inline constexpr uint8_t mode_integers = 1 << 4;  // factors are integers, not fractions

inline constexpr int32_t address_bits = 0x3FFF;
}  // namespace adsp2115

// The registers that exist twice. A program can switch between the two sets.
struct Adsp2115Bank {
    std::array<uint16_t, 16> r;  // indexed by adsp2115::Register; SE and MR2 have 8 bits, sign-extended
    uint16_t af, mf;
    int8_t sb;

    void set(unsigned number, uint16_t value) {
        using namespace adsp2115;
        if (number == reg_se || number == reg_mr2) value = static_cast<uint16_t>(static_cast<int8_t>(value));
        if (number == reg_mr1) r[reg_mr2] = value >> 15 ? 0xFFFF : 0;
        r[number] = value;
    }
    int64_t mr() const {
        using namespace adsp2115;
        return int64_t{static_cast<int16_t>(r[reg_mr2])} << 32 | uint32_t{r[reg_mr1]} << 16 | r[reg_mr0];
    }
    void set_mr(int64_t value) {
        using namespace adsp2115;
        r[reg_mr0] = static_cast<uint16_t>(value);
        r[reg_mr1] = static_cast<uint16_t>(value >> 16);
        r[reg_mr2] = static_cast<uint16_t>(static_cast<int8_t>(value >> 32));
    }
    uint32_t sr() const { return uint32_t{r[adsp2115::reg_sr1]} << 16 | r[adsp2115::reg_sr0]; }
    void set_sr(uint32_t value) {
        r[adsp2115::reg_sr0] = static_cast<uint16_t>(value);
        r[adsp2115::reg_sr1] = static_cast<uint16_t>(value >> 16);
    }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 48 bytes
        v(r, af, mf, sb);
        v.gap(11);
    }
    bool operator==(const Adsp2115Bank&) const = default;
};

// If the stack is full, push() drops the new value. If the stack is empty, pop() returns the lowest entry
// again.
template <class T, size_t size>
struct Adsp2115Stack {
    std::array<T, size> entries;
    uint8_t depth;
    bool overflowed;  // since the last reset

    const T& top() const { return entries[depth == 0 ? 0 : depth - 1]; }
    void push(const T& value) {
        if (depth == size)
            overflowed = true;
        else
            entries[depth++] = value;
    }
    const T& pop() {
        if (depth != 0) --depth;
        return entries[depth];
    }
    void clear() {
        depth = 0;
        overflowed = false;
    }
    unsigned status() const { return (depth == 0 ? 1 : 0) | (overflowed ? 2 : 0); }

    template <class Visitor>
    void visit_depth(Visitor& v) {
        v.index(depth, size + 1);
        v(overflowed);
    }
    bool operator==(const Adsp2115Stack&) const = default;
};

struct Adsp2115Registers {
    Adsp2115Bank bank, other_bank;

    // Registers 0 to 3 belong to the first address generator, and registers 4 to 7 to the second. If `l` is
    // not 0, `i` wraps around in a ring buffer of `l` words, which starts at `base`.
    std::array<int32_t, 8> i, m, l, base;

    struct Status {
        uint8_t mstat, imask, astat;

        template <class Visitor>
        void visit_state(Visitor& v) {
            v.index(mstat, 0x80);
            v.index(imask, 0x40);
            v(astat);
            v.gap(1);
        }
        bool operator==(const Status&) const = default;
    };
    Adsp2115Stack<uint32_t, 16> pc_stack;
    Adsp2115Stack<uint32_t, 4> count_stack;
    // For each loop, the low 18 bits of its DO instruction. Bits 0 to 3 are the loop's condition. Bits 4 to
    // 17 are the address of its last instruction.
    Adsp2115Stack<uint32_t, 4> loop_stack;
    Adsp2115Stack<Status, 4> status_stack;

    uint16_t pc;
    uint16_t loop_end;       // last address of the innermost loop
    uint8_t loop_condition;  // the loop continues while this condition is true
    uint16_t cntr;
    Status status;
    uint8_t icntl;
    uint16_t ifc;
    uint8_t px;  // the low 8 bits of words moved between program memory and registers
    bool flag_in;
    uint8_t flags_out;  // the pins FO, FL0, FL1 and FL2 in bits 0 to 3
    bool idle;

    uint8_t lines, latches;  // a bit for each interrupt, as in IMASK

    uint8_t sstat() const {
        return static_cast<uint8_t>(pc_stack.status() | count_stack.status() << 2 |
                                    status_stack.status() << 4 | loop_stack.status() << 6);
    }
    void set_mstat(uint8_t value) {
        if ((value ^ status.mstat) & adsp2115::mode_second_bank) std::swap(bank, other_bank);
        status.mstat = value;
    }

    // Finds the start of the ring buffer that contains the I register's address. For example, a buffer of 5
    // words always starts at a multiple of 8, the next power of two.
    void set_base(unsigned number) {
        base[number] = i[number] & -static_cast<int32_t>(std::bit_ceil(static_cast<uint32_t>(l[number])));
    }
    // Adds an M register to an I register. Returns the address that was in the I register before.
    uint16_t next_address(unsigned i_number, unsigned m_number) {
        const int32_t address = i[i_number], start = base[i_number], length = l[i_number];
        int32_t next = address + m[m_number];
        if (next < start)
            next += length;
        else if (next >= start + length)
            next -= length;
        i[i_number] = next & adsp2115::address_bits;
        return static_cast<uint16_t>(address);
    }

    template <class Visitor>
    void visit_state(Visitor& v);  // 424 bytes
    bool operator==(const Adsp2115Registers&) const = default;
};

template <class Visitor>
void Adsp2115Registers::visit_state(Visitor& v) {
    constexpr size_t address_space = adsp2115::address_bits + 1;
    const auto addresses = [&](auto& values) {
        for (auto& value : values) v.index(value, address_space);
    };
    v(bank, other_bank);
    addresses(i);
    addresses(l);
    addresses(base);
    for (int32_t& step : m) v.range(step, -0x2000, 0x1FFF);
    addresses(pc_stack.entries);
    addresses(count_stack.entries);
    for (uint32_t& loop : loop_stack.entries) v.index(loop, address_space << 4);
    v(status_stack.entries);

    pc_stack.visit_depth(v);
    count_stack.visit_depth(v);
    loop_stack.visit_depth(v);
    status_stack.visit_depth(v);
    v.index(pc, address_space);
    v(loop_end);
    v.index(loop_condition, 16);
    v.index(cntr, address_space);
    v(status, icntl, ifc, px, flag_in, flags_out, idle, lines, latches);
    v.gap(60);
}

}  // namespace ivra
