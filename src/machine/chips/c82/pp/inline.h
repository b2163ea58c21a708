// Writes host code for single instructions of a parallel processor. The translator joins this code into
// blocks.
//
//     RBX         points to the C82PpRegisters, which hold all registers
//     R14D        SR's flags (jit/kept_flags.h)
//     EBP         the cycles that are left
//     R12D, R13D  the addresses of the transfers in the execute stage
//
// Each instruction's code may overwrite all caller-saved registers.
#pragma once

#include <cstdint>
#include <optional>

#include "jit/emitter.h"
#include "jit/kept_flags.h"
#include "machine/chips/c82/pp/instructions.h"

namespace ivra {

class C82PpInlineForms : public jit::X64Emitter {
public:
    C82PpInlineForms(jit::CodeBuffer& buffer, C82& chip, C82::Pp& pp)
        : X64Emitter(buffer), chip_(chip), pp_(pp) {}

    static constexpr jit::Gp32 flags = jit::r14d;
    static constexpr uint32_t kept_flags(uint32_t sr) {
        using Kept = jit::KeptFlags;
        return (sr >> 16 & Kept::n) | (sr >> 14 & Kept::z) | (sr >> 22 & Kept::c) | (sr >> 29 & Kept::v);
    }
    static constexpr uint32_t with_kept_flags(uint32_t sr, uint32_t kept) {
        using Kept = jit::KeptFlags;
        return (sr & ~c82_pp::status_flags) | (kept & Kept::n) << 16 | (kept & Kept::z) << 14 |
               (kept & Kept::c) << 22 | (kept & Kept::v) << 29;
    }

    // Writes code for the execute stage. Returns false if there is no inline form. `i` must outlive the code.
    //
    // The code subtracts waiting times from EBP. If only the interpreter can handle the operands, the code
    // changes nothing and jumps to `otherwise`.
    bool write_execute(const C82PpInstruction& i, jit::Label& otherwise);
    // Like write_execute(), but for an instruction with an unconditional jump. The code puts the jump's
    // target into ECX. The caller has to write the code that sets IPRS and pc, including pc's flags.
    bool write_jump_value(const C82PpInstruction& i, jit::Label& otherwise);
    // Writes the address stage, which calculates addresses and updates base registers.
    void write_addresses(const C82PpInstruction& i);
    // True if `executing` writes to a register that `addressing` uses for an address. The address depends on
    // the register's old value, so the code of write_execute() must not run first.
    static bool disturbs_addresses(const C82PpInstruction& executing, const C82PpInstruction& addressing);

    // Writes code that tests `condition`. After this code, a jcc() with the returned Cond jumps if
    // `condition` holds. Condition 0 always holds, and must not be passed here. The code overwrites EAX.
    jit::Cond test_condition(unsigned condition, jit::Gp32 by_flags = flags);

private:
    using Value = jit::Value;
    enum Input : uint8_t {
        A,
        B,
        C,
        Count
    };  // the ALU's inputs A to C, and the count for masks and rotations
    // The truth table of a function of A, B and C. Bit 4a + 2b + c is the result for the inputs a, b and c.
    using Truth = uint8_t;
    // A function in the form `by ? if_1 : if_0`, where `if_1` and `if_0` are simpler functions. For example,
    // A ^ B is the same as A ? ~B : B.
    struct Split {
        Input by = A;
        Truth if_0 = 0, if_1 = 0;
        unsigned length = ~0u;  // number of host instructions for this form
    };

    // --- inline.cpp
    static jit::Mem<32> reg(unsigned place);
    static Value value_of(unsigned place);
    static bool is_kept(unsigned place);  // true if C82PpRegisters always holds the register's value
    static bool can_give(unsigned place);
    void give(const C82PpInstruction& i, unsigned place, jit::Gp32 from);
    void give_sr(const C82PpInstruction& i, jit::Gp32 from);
    void align_sp(unsigned place);
    static bool has_execute_form(const C82PpInstruction& i);
    void carry_out(const C82PpInstruction& i, jit::Label& otherwise);
    jit::Value base_of(const C82PpTransfer& t) const;
    std::optional<uint32_t> known_address(const C82PpTransfer& t) const;
    void find_places(const C82PpInstruction& i, jit::Label& otherwise);
    void transfer(const C82PpInstruction& i, unsigned number);
    void load_moved(const C82PpInstruction& i);

    // --- inline_alu.cpp
    static bool has_data_unit_form(const C82PpInstruction& i);
    void take_flags(const C82PpInstruction& i, jit::Label& otherwise);
    void write_data_unit(const C82PpInstruction& i);
    template <void (*operation)(C82::Pp&, const C82PpInstruction&, bool condition)>
    void write_call(const C82PpInstruction& i);
    void write_calculation(const C82PpInstruction& i);
    void write_multiplication(const C82PpInstruction& i);
    void write_division_step(const C82PpInstruction& i);
    Value source1(const C82PpInstruction& i);
    Value input(Input which, const C82PpInstruction& i);
    Value mask(const Value& count, bool none_is_all);
    Value rotated(const Value& value, const Value& count);
    bool write_shift(const C82PpInstruction& i, Truth f);
    void write_sum(const C82PpInstruction& i, Truth x, Truth y);
    void set_carry(const C82PpInstruction& i);
    void give_result(const C82PpInstruction& i);
    void set_status(uint32_t written, jit::Gp32 kept);

    std::optional<Value> plain(Truth f) const;
    Split split(Truth f, Input by) const;
    Split best_split(Truth f) const;
    unsigned length(Truth f) const;
    void write_function(Truth f, jit::Gp32 to);
    Value value_of_function(Truth f, jit::Gp32 otherwise_in);

    C82& chip_;
    C82::Pp& pp_;
    Value source1_, inputs_[3];
};

}  // namespace ivra
