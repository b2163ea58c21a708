// Writes a block of ARM7 code as x86-64 code.
//
// The code of each instruction first checks that the instruction's word in RAM has not changed. At the end,
// it checks whether there are any cycles left. Instructions without an inline form call the instruction
// table's function.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <optional>

#include "jit/block_lookup_cache.h"
#include "jit/emitter.h"
#include "jit/kept_flags.h"
#include "jit/translator.h"
#include "machine/chips/arm7/arm7.h"
#include "machine/chips/arm7/instructions.h"

namespace ivra {

// The data that translated code uses, apart from the ARM7's registers.
struct Arm7Frame {
    static constexpr uint32_t no_block = 1;  // never the address of an instruction

    int32_t cycles_left = 0;
    uint32_t flags = 0;                 // the ARM7's flags in the host's format
    uint32_t instructions = 0;          // the number executed
    uint32_t changed_block = no_block;  // a block whose code in RAM has changed
    Arm7Core* arm = nullptr;
    jit::BlockLookupCache<uint32_t, no_block, 4, 1024> lookup_cache;
};

// Code that is written once and used by all blocks.
struct Arm7SharedCode {
    // Leaves translated code. The ARM7's R15 must be up to date when a block jumps here.
    const uint8_t* leave = nullptr;
    // Jumps to the translation of the address in ECX. If the lookup cache has no translation, jumps to
    // `leave`.
    const uint8_t* jump = nullptr;
};

class Arm7CodeWriter : public jit::X64Emitter {
public:
    using RunInstruction = uint64_t (*)(Arm7Frame&, Arm7Function, uint32_t word);
    using Links = jit::Translator<uint32_t>::Links;

    Arm7CodeWriter(jit::CodeBuffer& buffer, std::span<const uint8_t> ram, uint32_t ram_limit)
        : X64Emitter(buffer), ram_(ram), ram_limit_(ram_limit) {}

    void write_entry();  // void entry(registers, code, frame)
    void write_leave();
    void write_jump(const Arm7SharedCode& shared);
    // Writes code that returns to the interpreter at `pc`.
    void write_exit(uint32_t pc, const Arm7SharedCode& shared);

    // Writes the block that starts at an address in RAM.
    void write_block(uint32_t start, const Arm7SharedCode& shared, RunInstruction run_instruction,
                     Links& links);

    // --- The inline forms of instructions. Each function returns the instruction's cycles, or an empty value
    // if the block has to call the function from the instruction table instead.
    using Cycles = std::optional<uint32_t>;
    enum class Operation : uint8_t { And, Eor, Orr, Bic, Mov, Mvn, Add, Adc, Sub, Sbc, Rsb, Rsc };
    template <Operation operation, bool writes>
    Cycles process() {
        return write_data(operation, writes);
    }
    template <int bits, bool loads, bool is_signed = false>
    Cycles transfer();
    template <bool loads>
    Cycles transfer_block();
    template <bool accumulates>
    Cycles multiply();
    template <bool calls>
    Cycles branch();
    Cycles branch_to_register();
    Cycles trap();

private:
    using Value = jit::Value;
    enum class Carry : uint8_t { Kept, Clear, Set, InEdx };
    // An exit from the block, before the instruction at `next`.
    struct Exit {
        jit::Label label;
        uint32_t next;
        uint32_t counted;
        bool changed = false;  // true if the block exits here because the word at `next` has changed
    };
    struct SlowCall {
        jit::Label begin, back;
        Arm7Function function;
        uint32_t word, pc, counted;
        bool is_needed = false;
    };

    // --- translator_code.cpp
    void write_instruction();
    void write_condition(jit::Label& fails);
    void count_cycles(uint32_t cycles, uint32_t next);
    jit::Label& exit_to(uint32_t next, bool changed = false);
    void jump_to(uint32_t pc);
    void jump_to_ecx(uint32_t cycles);
    jit::Label& slow_call();  // where an inline form jumps if it cannot handle the operands
    void write_call(SlowCall& call);
    void write_exits();

    // --- translator_forms.cpp
    static jit::Mem<32> reg(uint32_t number);
    Value value_of(uint32_t number, uint32_t r15) const;
    Value second_operand(Carry* carry);
    Value shifted_register(Carry* carry);
    Cycles write_data(Operation operation, bool writes);
    void write_sum(Operation operation, const Value& n, const Value& operand);
    void write_logic(Operation operation, const Value& n, Value operand);
    void keep_sum_flags(bool subtracts);
    void keep_logic_flags(Carry carry);
    void check_address(uint32_t alignment_bits);

    std::span<const uint8_t> ram_;
    uint32_t ram_limit_;
    const Arm7SharedCode* shared_ = nullptr;
    RunInstruction run_instruction_ = nullptr;
    Links* links_ = nullptr;

    uint32_t start_ = 0, pc_ = 0, word_ = 0;
    uint32_t counted_ = 0;  // unconditional instructions in the block so far
    bool ends_ = false;     // the block ends with this instruction
    jit::Label begin_;
    std::deque<Exit> exits_;
    std::deque<SlowCall> slow_calls_;
};

// An instruction that has an inline form. `function_of` is the same as in the instruction table. `write`
// writes the inline form.
struct Arm7InlineForm {
    Arm7Function (*function_of)(uint32_t word);
    Arm7CodeWriter::Cycles (Arm7CodeWriter::*write)();
};
std::span<const Arm7InlineForm> arm7_inline_forms();

}  // namespace ivra
