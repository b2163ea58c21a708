#include "machine/chips/arm7/translator_code.h"

#include <algorithm>
#include <cstddef>

namespace ivra {

using namespace jit;
using namespace arm7;

// In translated code, RBX points to the ARM7's registers. The constants below name other host registers.
static constexpr Gp64 frame = r15, ram = r13;
static constexpr Gp32 cycles_left = ebp, flags = r14d, instructions = r12d;

static Mem<32> in_frame(size_t offset) {
    return dword[frame + static_cast<int64_t>(offset)];
}
static constexpr int64_t r15_at = offsetof(Arm7Registers, r) + 15 * 4;

// --- Shared code

void Arm7CodeWriter::write_entry() {
    enter();
    mov(frame, argument3);
    mov(ram, ram_.data());
    mov(cycles_left, in_frame(offsetof(Arm7Frame, cycles_left)));
    mov(flags, in_frame(offsetof(Arm7Frame, flags)));
    mov(instructions, 0);
    jmp(argument2);
}

void Arm7CodeWriter::write_leave() {
    mov(in_frame(offsetof(Arm7Frame, cycles_left)), cycles_left);
    mov(in_frame(offsetof(Arm7Frame, flags)), flags);
    mov(in_frame(offsetof(Arm7Frame, instructions)), instructions);
    leave();
}

void Arm7CodeWriter::write_jump(const Arm7SharedCode& shared) {
    decltype(Arm7Frame::lookup_cache)::write_jump(*this, ecx, frame, offsetof(Arm7Frame, lookup_cache),
                                                  shared.leave);
}

void Arm7CodeWriter::write_exit(uint32_t pc, const Arm7SharedCode& shared) {
    mov(dword[rbx + r15_at], pc + 4);
    jmp(shared.leave);
}

// --- A block

void Arm7CodeWriter::write_block(uint32_t start, const Arm7SharedCode& shared, RunInstruction run_instruction,
                                 Links& links) {
    constexpr uint32_t most_bytes = 32 * 4;
    shared_ = &shared;
    run_instruction_ = run_instruction;
    links_ = &links;
    start_ = start;
    bind(begin_);
    const auto in_ram = [this](uint32_t pc) { return pc & (static_cast<uint32_t>(ram_.size()) - 1); };
    for (pc_ = start; !ends_; pc_ += 4) {
        if (pc_ - start == most_bytes || (pc_ != start && in_ram(pc_) == 0)) {
            jump_to(pc_);
            break;
        }
        word_ = load_le<uint32_t>(&ram_[in_ram(pc_)]);
        cmp(dword[ram + in_ram(pc_)], word_);
        jcc(Cond::NotEqual, exit_to(pc_, true));
        write_instruction();
    }
    for (SlowCall& call : slow_calls_)
        if (call.is_needed) write_call(call);
    write_exits();
}

void Arm7CodeWriter::write_instruction() {
    constexpr uint32_t always = 14, never = 15;
    const uint32_t condition = word_ >> 28, next = pc_ + 4;
    if (condition == never) return count_cycles(1, next);
    Label passed_over;
    if (condition == always) {
        ++counted_;
    } else {
        write_condition(passed_over);
        inc(instructions);
    }

    const Arm7Instruction& row = arm7_instruction(word_);
    slow_calls_.push_back({{}, {}, row.function_of(word_), word_, pc_, counted_});
    const auto forms = arm7_inline_forms();
    const auto form = std::ranges::find(forms, row.function_of, &Arm7InlineForm::function_of);
    const Cycles cycles = form != forms.end() ? (this->*form->write)() : Cycles();
    if (!cycles) jmp(slow_call());

    // An instruction whose condition does not hold takes one cycle.
    if (condition != always) {
        if (cycles.value_or(0) > 1) sub(cycles_left, *cycles - 1);
        bind(passed_over);
        count_cycles(1, next);
        ends_ = false;
    } else if (cycles.value_or(0) != 0) {
        count_cycles(*cycles, next);
    }
    bind(slow_calls_.back().back);
    if (ends_ && !cycles) jump_to(next);  // only reached if the instruction jumps to `next`
}

void Arm7CodeWriter::write_condition(Label& fails) {
    // One test for each pair of opposite conditions, such as EQ and NE.
    using Test = KeptFlags::Test;
    constexpr Test tests[] = {Test::Zero,   Test::Carry, Test::Negative, Test::Overflow,
                              Test::Higher, Test::Less,  Test::LessEqual};
    const uint32_t pair = word_ >> 29;
    // Most tests check for the first condition of a pair, such as EQ in EQ/NE. But the tests for GE/LT and
    // GT/LE check for the second condition.
    const bool is_opposite = pair >= 5;
    const Cond cond = KeptFlags::test(*this, flags, tests[pair]);
    jcc(bit(word_, 28) == is_opposite ? !cond : cond, fails);
}

void Arm7CodeWriter::count_cycles(uint32_t cycles, uint32_t next) {
    sub(cycles_left, cycles);
    jcc(Cond::LessEqual, exit_to(next));
}

// --- Ways out

Label& Arm7CodeWriter::exit_to(uint32_t next, bool changed) {
    exits_.push_back({{}, next, counted_, changed});
    return exits_.back().label;
}

// Writes the jump to `pc`. Call this after subtracting the instruction's cycles.
void Arm7CodeWriter::jump_to(uint32_t pc) {
    if (counted_ != 0) add(instructions, counted_);
    if (pc == start_) return jmp(begin_);
    if (const uint8_t* code = links_->code_at(pc)) {
        jmp(code);
        return;
    }
    mov(dword[rbx + r15_at], pc + 4);
    links_->send_later(pc, jmp(shared_->leave));
}

void Arm7CodeWriter::jump_to_ecx(uint32_t cycles) {
    and_(ecx, ~3u);
    lea(eax, rcx + 4);
    mov(dword[rbx + r15_at], eax);
    if (counted_ != 0) add(instructions, counted_);
    sub(cycles_left, cycles);
    jcc(Cond::LessEqual, shared_->leave);
    jmp(shared_->jump);
    ends_ = true;
}

Label& Arm7CodeWriter::slow_call() {
    slow_calls_.back().is_needed = true;
    return slow_calls_.back().begin;
}

// The function expects the instruction's address + 8 in R15. After the call, R15 must be the next
// instruction's address + 4. This is the same number, so R15 doesn't have to be set again.
void Arm7CodeWriter::write_call(SlowCall& call) {
    bind(call.begin);
    mov(dword[rbx + r15_at], call.pc + 8);
    mov(in_frame(offsetof(Arm7Frame, flags)), flags);
    mov(argument1, frame);
    mov(argument2, reinterpret_cast<const void*>(call.function));
    mov(Gp32(argument3), call.word);
    this->call(run_instruction_);
    mov(flags, in_frame(offsetof(Arm7Frame, flags)));
    Label leaves;
    sub(cycles_left, eax);
    jcc(Cond::LessEqual, leaves, Reach::Short);
    shr(rax, 32);
    jcc(Cond::Zero, call.back);
    bind(leaves);
    if (call.counted != 0) add(instructions, call.counted);
    jmp(shared_->leave);
}

void Arm7CodeWriter::write_exits() {
    for (Exit& exit : exits_) {
        bind(exit.label);
        mov(dword[rbx + r15_at], exit.next + 4);
        if (exit.changed) mov(in_frame(offsetof(Arm7Frame, changed_block)), start_);
        if (exit.counted != 0) add(instructions, exit.counted);
        jmp(shared_->leave);
    }
}

}  // namespace ivra
