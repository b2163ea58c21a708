// Translates a block of the master processor's program into x86-64 code.
//
// Instructions without an inline form call their function in the instruction table.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>

#include "jit/block_lookup_cache.h"
#include "jit/emitter.h"
#include "jit/translator.h"
#include "machine/chips/c82/mp/arithmetic.h"
#include "machine/chips/c82/mp/instructions.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/soft_float.h"

namespace ivra {

// The addresses of the next two instructions. An address is empty if it is only known when the program runs.
// R14 then contains the address.
struct C82MpPlace {
    std::optional<uint32_t> pc, next_pc;
    bool in_slot = false;

    static C82MpPlace at(uint32_t pc) { return {pc, pc + 4}; }
    static constexpr C82MpPlace of(uint64_t key) {
        return {static_cast<uint32_t>(key) & ~3u, static_cast<uint32_t>(key >> 32), (key & 1) != 0};
    }
    uint64_t key() const { return uint64_t{*next_pc} << 32 | *pc | (in_slot ? 1 : 0); }
    bool is_known() const { return next_pc.has_value(); }
};

// What translated code works on, apart from the registers.
struct C82MpFrame {
    static constexpr uint64_t no_place = 2;

    int32_t cycles_left = 0;
    uint64_t end = 0;                   // when the run ends
    uint64_t changed_place = no_place;  // the place whose words have changed since they were translated
    C82::Mp* mp = nullptr;
    jit::BlockLookupCache<uint64_t, no_place, 4, 1024> lookup_cache;
};

// Code that is written once, and used by all blocks.
struct C82MpSharedCode {
    const uint8_t* memory = nullptr;  // host address of the board's memory, where most of the program is
    const uint8_t* leave = nullptr;   // leaves translated code; pc and next_pc are already stored
    const uint8_t* leave_called = nullptr;  // like `leave`, but cycles_left is already stored, too
    const uint8_t* jump = nullptr;          // jumps to the address in R14
};

class C82MpCodeWriter : public jit::X64Emitter {
public:
    using RunInstruction = int32_t (*)(C82MpFrame&, C82MpFunction, uint32_t word, uint32_t operand,
                                       uint32_t address, int32_t cycles_left);
    using Links = jit::Translator<uint64_t>::Links;
    // Flags in the lowest bits of RunInstruction's `address`.
    static constexpr uint32_t slot_bit = 1, long_bit = 2;

    C82MpCodeWriter(jit::CodeBuffer& buffer, C82& chip, const C82MpSharedCode& shared)
        : X64Emitter(buffer), chip_(chip), shared_(shared) {}

    void write_entry();  // writes the function C82MpTranslator::enter_, which starts translated code
    void write_leave();
    void write_leave_called();
    void write_jump();
    void write_exit(const C82MpPlace& place);
    void write_block(const C82MpPlace& begin, RunInstruction run_instruction, Links& links);

    // --- The inline forms. These functions return false if the current instruction has no inline form.
    template <uint32_t table>
    bool logic();
    template <bool subtracts, bool may_overflow>
    bool add();
    template <bool leftmost>
    bool find_one();
    template <c82_mp::Outside outside, c82_mp::ShiftMask kind, bool empty_unmoved = false>
    bool shift();
    template <bool annuls, bool when>
    bool branch_on_bit();
    template <bool annuls>
    bool branch_on_sign();
    template <bool annuls, bool absolute>
    bool call();
    template <class T, bool modifies>
    bool load();
    template <class T, bool modifies>
    bool store();
    template <bool modifies>
    bool address();
    bool call_without_exceptions();  // calls the instruction's function, which can't raise an exception
    bool calculate();
    bool calculate_vector();

private:
    // These host registers have the same meaning in all translated code. So does RBX, which points to the
    // C82MpRegisters.
    static constexpr jit::Gp64 frame = jit::r15, memory = jit::r13;
    static constexpr jit::Gp32 cycles_left = jit::ebp, jump_target = jit::r14d;

    struct Exit {
        jit::Label label;
        C82MpPlace place;
        std::optional<uint64_t> changed;
    };
    // Where a branch goes if it is taken.
    struct Side {
        jit::Label label;
        C82MpPlace place;
        uint32_t cycles;
    };
    struct SlowCall {
        jit::Label begin, back;
        C82MpFunction function;
        uint32_t word;
        jit::Value operand;
        uint32_t address;
        C82MpPlace following;
        bool is_needed = false;
    };

    // --- translator_code.cpp
    void write_run(C82MpPlace place);
    void write_instruction(std::optional<uint32_t> immediate);
    std::optional<uint32_t> read_word(uint32_t address);
    void compare_word(uint32_t address, uint32_t word, jit::Label& differs);
    void count_cycles(uint32_t cycles, const C82MpPlace& next);
    jit::Label& exit_to(const C82MpPlace& place, std::optional<uint64_t> changed = {});
    void jump_to(const C82MpPlace& place);
    void keep_place(const C82MpPlace& place);
    // Code that calls the instruction's function in the instruction table. Inline forms jump here if they
    // can't handle the operands.
    jit::Label& slow_call();
    void write_call(SlowCall& call);

    // --- translator_forms.cpp
    static jit::Mem<32> reg(uint32_t number);
    static jit::Value value_of(uint32_t number);
    void keep(jit::Gp32 value);  // writes the value to the instruction's destination
    void branch(bool annuls, uint32_t to, std::optional<jit::Cond> taken);
    template <bool modifies>
    void make_address(unsigned size);
    jit::Address find_memory(unsigned size, bool writes);
    template <class T>
    void load_register(jit::Address place);
    template <class T>
    void store_register(jit::Address place);

    // --- translator_floats.cpp
    void exclude_exceptions();
    bool convert();
    bool calculate_alone(bool accesses_memory);
    void calculate_singles(uint32_t operation, const jit::Value& a, const jit::Value& b,
                           uint32_t destination);
    void widen(jit::Mem<64> destination, uint32_t number);
    void accumulate(bool subtracts, jit::Mem<64> sum);
    void keep_double(jit::Mem<64> destination, uint32_t number);
    void keep_truncated_single(uint32_t number);
    void load_single(jit::Xmm to, const jit::Value& from);
    void expect_size(int least, int limit);
    void load_status();
    void keep_status(SoftFloat::Type type, uint32_t destination,
                     SoftFloat::Rounding rounding = SoftFloat::Nearest);

    C82& chip_;
    const C82MpSharedCode& shared_;
    RunInstruction run_instruction_ = nullptr;
    Links* links_ = nullptr;

    uint32_t instructions_ = 0;  // number of instructions written so far
    C82MpPlace place_;           // the place of the instruction being written
    // If the program later changes the instruction that is being translated, translation starts again at this
    // place, a C82MpPlace::key(). It is usually the place of the instruction itself. For the delay slot of a
    // jump whose target is in a register, it is the place of the jump.
    uint64_t last_entry_ = 0;
    uint32_t word_ = 0;
    jit::Value operand_;
    uint32_t cycles_ = 0;
    C82MpPlace next_;  // what runs after the instruction being written
    std::deque<Exit> exits_;
    std::deque<Side> sides_;
    std::deque<SlowCall> slow_calls_;
};

// An instruction that has an inline form. `function` is the same as in the instruction table. `write` writes
// the inline form.
struct C82MpInlineForm {
    C82MpFunction function;
    bool (C82MpCodeWriter::*write)();
};
std::span<const C82MpInlineForm> c82_mp_inline_forms();

}  // namespace ivra
