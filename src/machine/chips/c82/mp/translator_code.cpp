#include "machine/chips/c82/mp/translator_code.h"

#include <algorithm>
#include <cstddef>

#include "base/bytes.h"

namespace ivra {

using namespace jit;
using namespace c82_mp;

static constexpr uint32_t longest_block = 64;

static constexpr int64_t pc_at = offsetof(C82MpRegisters, pc), next_pc_at = offsetof(C82MpRegisters, next_pc),
                         slot_follows_at = offsetof(C82MpRegisters, slot_follows);
static_assert(next_pc_at == pc_at + 4);  // keep_place() writes pc and next_pc with one MOV

// --- Shared code

void C82MpCodeWriter::write_entry() {
    enter();
    mov(frame, argument3);
    mov(memory, shared_.memory);
    mov(cycles_left, dword[frame + offsetof(C82MpFrame, cycles_left)]);
    jmp(argument2);
}

void C82MpCodeWriter::write_leave() {
    mov(dword[frame + offsetof(C82MpFrame, cycles_left)], cycles_left);
    leave();
}

void C82MpCodeWriter::write_leave_called() {
    leave();
}

void C82MpCodeWriter::write_jump() {
    keep_place({});
    test(cycles_left, cycles_left);
    jcc(Cond::LessEqual, shared_.leave);
    shl(rax, 32);
    or_(rax, Gp64(jump_target));
    decltype(C82MpFrame::lookup_cache)::write_jump(*this, rax, frame, offsetof(C82MpFrame, lookup_cache),
                                                   shared_.leave);
}

void C82MpCodeWriter::write_exit(const C82MpPlace& place) {
    keep_place(place);
    jmp(shared_.leave);
}

// --- A block

void C82MpCodeWriter::write_block(const C82MpPlace& begin, RunInstruction run_instruction, Links& links) {
    run_instruction_ = run_instruction;
    links_ = &links;
    write_run(begin);
    for (size_t i = 0; i < sides_.size(); ++i) {
        Side& side = sides_[i];
        bind(side.label);
        count_cycles(side.cycles, side.place);
        if (side.place.in_slot)
            write_run(side.place);
        else
            jump_to(side.place);
    }
    for (SlowCall& call : slow_calls_)
        if (call.is_needed) write_call(call);
    for (Exit& exit : exits_) {
        bind(exit.label);
        if (exit.changed) {
            mov(rax, *exit.changed);
            mov(qword[frame + offsetof(C82MpFrame, changed_place)], rax);
        }
        write_exit(exit.place);
    }
}

// Writes code for one instruction after another, up to a jump or to an instruction that has code already.
void C82MpCodeWriter::write_run(C82MpPlace place) {
    std::optional<uint32_t> following = place.pc;
    while (place.pc && place.pc == following) {
        if (place.is_known()) {
            if (instructions_ == longest_block || links_->code_at(place.key())) break;
            last_entry_ = place.key();
            links_->enter_at(last_entry_, here());
        }
        const auto word = read_word(*place.pc);
        const bool is_long = word && form_of(*word) == Form::Long;
        const auto immediate = is_long && place.is_known() ? read_word(*place.next_pc) : std::nullopt;
        if (!word || (is_long && !immediate)) return jmp(exit_to(place));  // the interpreter takes over

        Label& differs = exit_to(place, last_entry_);
        compare_word(*place.pc, *word, differs);
        if (is_long) compare_word(*place.next_pc, *immediate, differs);
        ++instructions_;
        place_ = place;
        word_ = *word;
        cycles_ = is_long ? 2 : 1;
        if (is_long)
            next_ = C82MpPlace::at(*place.next_pc + 4);
        else
            next_ = place.is_known() ? C82MpPlace::at(*place.next_pc) : C82MpPlace{};
        following = *place.pc + 4 * cycles_;
        write_instruction(immediate);
        place = next_;
    }
    jump_to(place);
}

void C82MpCodeWriter::write_instruction(std::optional<uint32_t> immediate) {
    const Form form = form_of(word_);
    const C82MpCode& code = c82_mp_codes[static_cast<size_t>(form)][opcode_of(word_)];
    operand_ = form == Form::Short      ? Value{code.small_operand(word_)}
               : form == Form::Register ? value_of(word_ & 31)
                                        : Value{immediate};
    const uint32_t address = *place_.pc | (place_.in_slot ? slot_bit : 0) | (immediate ? long_bit : 0);
    slow_calls_.push_back({{}, {}, code.function, word_, operand_, address, next_});
    const auto forms = c82_mp_inline_forms();
    const auto form_here = std::ranges::find(forms, code.function, &C82MpInlineForm::function);
    if (form_here != forms.end() && (this->*form_here->write)())
        count_cycles(cycles_, next_);
    else
        jmp(slow_call());
    bind(slow_calls_.back().back);
}

std::optional<uint32_t> C82MpCodeWriter::read_word(uint32_t address) {
    const uint8_t* const word = chip_.readable_at(address, C82::code_reach);
    return word ? std::optional(load_be<uint32_t>(word)) : std::nullopt;
}

void C82MpCodeWriter::compare_word(uint32_t address, uint32_t word, Label& differs) {
    const uint8_t* const host = chip_.readable_at(address, C82::code_reach);
    const auto* const registers = reinterpret_cast<const uint8_t*>(&chip_.mp().regs);
    const uint32_t expected = swap_bytes(word);
    if (fits<int32_t>(host - shared_.memory)) {
        cmp(dword[memory + (host - shared_.memory)], expected);
    } else if (fits<int32_t>(host - registers)) {
        cmp(dword[rbx + (host - registers)], expected);
    } else {
        mov(rax, host);
        cmp(dword[rax], expected);
    }
    jcc(Cond::NotEqual, differs);
}

// --- Ways out

// Writes code that subtracts an instruction's cycles, and stops translated code if no cycles remain. If the
// next address is unknown, C82MpSharedCode::jump checks the remaining cycles instead.
void C82MpCodeWriter::count_cycles(uint32_t cycles, const C82MpPlace& next) {
    sub(cycles_left, cycles);
    if (next.pc) jcc(Cond::LessEqual, exit_to(next));
}

Label& C82MpCodeWriter::exit_to(const C82MpPlace& place, std::optional<uint64_t> changed) {
    exits_.push_back({{}, place, changed});
    return exits_.back().label;
}

void C82MpCodeWriter::jump_to(const C82MpPlace& place) {
    if (!place.pc) return (void)jmp(shared_.jump);
    // Translated code stops if `pc` is known, but `next_pc` is not. This happens if the delay slot of a jump
    // contains another jump, and the address of that jump is in a register.
    if (!place.is_known()) return jmp(exit_to(place));
    if (const uint8_t* const code = links_->code_at(place.key())) return (void)jmp(code);
    jmp(exit_to(place));
    links_->send_later(place.key(), last_jump());
}

void C82MpCodeWriter::keep_place(const C82MpPlace& place) {
    if (place.is_known()) {
        mov(rax, uint64_t{*place.next_pc} << 32 | *place.pc);
        mov(qword[rbx + pc_at], rax);
    } else if (place.pc) {
        mov(dword[rbx + pc_at], *place.pc);
        mov(dword[rbx + next_pc_at], jump_target);
    } else {
        mov(dword[rbx + pc_at], jump_target);
        lea(eax, Gp64(jump_target) + 4);
        mov(dword[rbx + next_pc_at], eax);
    }
    if (place.in_slot) mov(byte[rbx + slot_follows_at], 1);
}

Label& C82MpCodeWriter::slow_call() {
    slow_calls_.back().is_needed = true;
    return slow_calls_.back().begin;
}

void C82MpCodeWriter::write_call(SlowCall& call) {
    bind(call.begin);
    mov(Gp32(argument4), call.operand);
    keep_place(call.following);
    mov(argument1, frame);
    mov(argument2, reinterpret_cast<const void*>(call.function));
    mov(Gp32(argument3), call.word);
    mov(Gp32(argument5), call.address);
    mov(Gp32(argument6), cycles_left);
    X64Emitter::call(run_instruction_);
    mov(cycles_left, eax);
    test(eax, eax);
    jcc(Cond::LessEqual, shared_.leave_called);
    jmp(call.back);
}

}  // namespace ivra
