#include "machine/chips/sh4/translator/code.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "machine/chips/sh4/integer.h"

namespace ivra {

using namespace jit;

namespace {

const Sh4Instruction& row_of(const Sh4Op& op) {
    return sh4_instructions()[op.row];
}

std::vector<const Sh4InlineForm*> sort_forms() {
    std::vector<const Sh4InlineForm*> sorted;
    for (const Sh4Instruction& row : sh4_instructions()) {
        sorted.push_back(nullptr);
        for (const auto& forms :
             {sh4_integer_forms(), sh4_memory_forms(), sh4_branch_forms(), sh4_fpu_forms()}) {
            for (const Sh4InlineForm& form : forms) {
                if (form.row == row.execute) sorted.back() = &form;
            }
        }
    }
    return sorted;
}

const Sh4InlineForm* form_of(const Sh4Op& op) {
    static const auto sorted = sort_forms();
    return sorted[op.row];
}

// Returns the value of T for which a conditional branch is taken. Empty for other instructions.
std::optional<bool> taken_with(const Sh4Op& op) {
    const auto execute = row_of(op).execute;
    if (execute == sh4::branch_if<true> || execute == sh4::slotted_branch_if<true>) return true;
    if (execute == sh4::branch_if<false> || execute == sh4::slotted_branch_if<false>) return false;
    return {};
}

constexpr uint64_t general_registers = 0xFFFF;

// Loops begin at this offset in a 64-byte cache line. In measurements, this was the fastest offset for loops
// of 40 to 90 bytes.
constexpr uint32_t place_of_loops = 16;

}  // namespace

bool sh4_slot_runs_first(const Sh4Op& slot) {
    const Sh4InlineForm* form = form_of(slot);
    return form && form->keeps_t;
}

Sh4CodeWriter::Sh4CodeWriter(const Sh4Core& core, CodeBuffer& buffer, Sh4SharedCode& shared,
                             const Sh4Region& region, uint32_t region_number)
    : Sh4Emitter(buffer, core),
      buffer_(buffer),
      shared_(shared),
      region_(region),
      region_number_(region_number),
      region_mode_(sh4_mode(core.regs.fpscr)),
      labels_(region.runs.size()),
      first_exit_(shared.exits.size()) {}

bool Sh4CodeWriter::write() {
    skip_to(0);
    for (const Sh4Region::Run& run : region_.runs) write_run(run);
    write_slow_paths();
    write_exits();
    for (auto& [number, closed] : doors_) {
        bind(closed);
        mov(eax, number);
        jmp(shared_.open_door);
    }
    return finish() != nullptr;
}

const uint8_t* Sh4CodeWriter::write_door() {
    const auto number = static_cast<uint32_t>(shared_.doors.size());
    if (number == Sh4Lookups::most_doors) return nullptr;
    const uint8_t* code = here();
    doors_.emplace_back(number, Label());
    pass_door(number, *shared_.generation, doors_.back().second);
    return code;
}

// Writes NOPs up to an offset in a 64-byte cache line. Processors fetch code in whole lines, so a short loop
// can run up to a third slower if it begins at an unfavourable offset.
void Sh4CodeWriter::skip_to(uint32_t place_in_line) {
    constexpr uint32_t line = 64;
    uint32_t gap = (place_in_line - static_cast<uint32_t>(reinterpret_cast<uintptr_t>(here()))) % line;
    for (; gap >= 8; gap -= 8) nop(rax + rcx * 1 + INT32_MAX);
    for (; gap >= 3; gap -= 3) nop(rax);
    for (; gap >= 1; gap -= 1) encode_alone(0x90);
}

void Sh4CodeWriter::write_run(const Sh4Region::Run& run) {
    run_ = std::span(region_.ops).subspan(run.first_op, run.length);
    const bool has_door = run.entered_from_outside && !std::exchange(falls_into_next_, false);
    const uint8_t* door = has_door ? write_door() : nullptr;
    if (door) shared_.doors.push_back({run.start, door, here()});
    bind(labels_[runs_.size()]);
    runs_.push_back({here(), door});
    sources_.push_back({run.start, 2 * run.length});

    const std::optional<bool> t_of_rounds = t_of_next_round(run);
    if (!t_of_rounds) return write_round(run, {});
    Label next_round;
    next_round_ = &next_round;
    next_round_follows_ = true;
    write_round(run, {});
    next_round_follows_ = false;
    skip_to(place_of_loops);
    bind(next_round);
    write_round(run, *t_of_rounds);
    next_round_ = nullptr;
}

void Sh4CodeWriter::write_round(const Sh4Region::Run& run, Sh4TNow t) {
    t_now_ = t;
    pc_ = run.start;
    paid_ = run.cycles;
    mode_ = region_mode_;
    sub(cycles_left, paid_);
    add_exit(jcc(Cond::Less, here()), {.pc = pc_, .paid = paid_, .t = t_now_});

    for (in_run_ = 0; in_run_ < run_.size(); ++in_run_) {
        const Sh4Op& op = run_[in_run_];
        write_op(op, pc_ + 2);
        if (sh4_is_branch(row_of(op).kind)) return;
        pc_ += 2;
        --paid_;
    }
    go_on_at(pc_);
}

void Sh4CodeWriter::write_op(const Sh4Op& op, uint32_t next) {
    next_ = next;
    const Sh4InlineForm* form = form_of(op);
    if (!form) return call_instruction(op);
    if (can_wait_for_branch(op)) {
        waiting_ = &op;
        return;
    }
    const Sh4Effects& effects = row_of(op).effects;
    const bool is_branch = sh4_is_branch(row_of(op).kind);
    if (effects.reads & sh4::reg_t && !is_branch) put_in_place(std::exchange(t_now_, {}));
    decide_branch(branch_decided_by(op));
    const size_t first_slow_path = slow_paths_.size();
    form->write(*this, op);
    if (is_branch) return;
    if (effects.writes & sh4::reg_t && !t_in_flags()) t_now_ = {};
    for (size_t i = first_slow_path; i < slow_paths_.size(); ++i)
        shared_.calls[slow_paths_[i].call].resume = here();
}

// --- Calls of the interpreter's functions, and memory

uint32_t Sh4CodeWriter::add_call(const Sh4Op& op) {
    shared_.calls.push_back({op, pc_, next_, paid_, region_number_, nullptr});
    return static_cast<uint32_t>(shared_.calls.size() - 1);
}

void Sh4CodeWriter::call_instruction(const Sh4Op& op) {
    put_in_place(std::exchange(t_now_, {}));
    write_call(add_call(op), waiting_);
}

// Writes a call of one of the interpreter's functions. `waiting` is a comparison that was postponed until its
// branch, or null. The comparison also runs before the call, because the interpreter may take over afterwards
// and needs T in memory.
void Sh4CodeWriter::write_call(uint32_t call, const Sh4Op* waiting) {
    const bool changes_n = waiting && sh4_effects(*waiting, core_.regs.fpscr).writes & general_registers;
    // Some comparisons, such as DT, also change Rn. Restore Rn after the call, because the comparison runs
    // again.
    if (changes_n) move(old_rn, r(waiting->n));
    if (waiting) {
        decide_branch({});
        form_of(*waiting)->write(*this, *waiting);
    }
    mov(eax, call);
    jmp(shared_.call_instruction);
    shared_.calls[call].resume = here();
    if (changes_n) move(r(waiting->n), old_rn);
}

Sh4CodeWriter::SlowPath& Sh4CodeWriter::add_slow_path(const Sh4Op& op) {
    SlowPath& slow_path = slow_paths_.emplace_back();
    slow_path.mode = mode_;
    slow_path.waiting = waiting_;
    slow_path.t = t_now_;
    slow_path.call = add_call(op);
    return slow_path;
}

void Sh4CodeWriter::call_instruction_if(Cond cond, const Sh4Op& op) {
    jcc(cond, slow_path_ ? slow_path_->instruction : add_slow_path(op).instruction);
}

// Returns the host address for an access to main memory. Also writes a jump to the slow path, which handles
// all other accesses. The jump is taken if the host's flags meet the condition `other`. So first write code
// that tests the address and sets these flags.
Address Sh4CodeWriter::place_in_main_memory(const Sh4Op& op, GuestAddress address, Cond other) {
    SlowPath& slow_path = add_slow_path(op);
    slow_path.accesses_memory = true;
    jcc(other, slow_path.other_memory);
    return main_memory + Gp64(address.base) + address.displacement;
}

// If base + displacement exceeds 4 GiB, the program's address wraps around to a low address, but the host
// address does not. Such accesses must take the slow path.
Address Sh4CodeWriter::readable(const Sh4Op& op, GuestAddress address, uint32_t bytes) {
    if (slow_path_) return place_in_other_memory(address, bytes, offsetof(Sh4Lookups, read));
    const auto [start, size] = shared_.main_memory;
    const auto outside = static_cast<int32_t>(~(size - 1) | (bytes - 1));
    const auto to_start = static_cast<uint32_t>(address.displacement) - start;
    const Address from_start = Gp64(address.base) + static_cast<int32_t>(to_start);
    if (to_start == 0) {
        test(address.base, outside);
    } else if (static_cast<int32_t>(start) >= 0) {
        // Test all 64 bits, so that a sum above 4 GiB is found.
        lea(rax, from_start);
        test(rax, outside);
    } else {
        // Main memory is above 2 GiB, so 32 bits are enough: a sum above 4 GiB becomes a low address, which
        // is outside main memory.
        lea(eax, from_start);
        test(eax, outside);
    }
    return place_in_main_memory(op, address, Cond::NotZero);
}

Address Sh4CodeWriter::writable(const Sh4Op& op, GuestAddress address, uint32_t bytes) {
    if (slow_path_) return place_in_other_memory(address, bytes, offsetof(Sh4Lookups, write));
    if (address.displacement == 0)
        mov(eax, address.base);
    else if (address.displacement < 0)
        lea(eax, Gp64(address.base) + address.displacement);
    else  // a sum above 4 GiB selects the last entry of `closed`, which leads to the slow path
        lea(rax, Gp64(address.base) + address.displacement);
    shr(rax, 12);
    if (bytes == 1) {
        cmp(byte[rax + lookups], 0);
    } else {
        movzx(eax, byte[lookups + rax]);
        or_(eax, address.base);
        test(al, bytes - 1);
    }
    return place_in_main_memory(op, address, Cond::NotZero);
}

Address Sh4CodeWriter::place_in_other_memory(GuestAddress address, uint32_t bytes, size_t table) {
    lea(ecx, Gp64(address.base) + address.displacement);
    if (bytes > 1) {
        test(cl, bytes - 1);
        jcc(Cond::NotZero, slow_path_->instruction);
    }
    mov(eax, ecx);
    shr(eax, 12);
    mov(rax, qword[lookups + rax * 8 + static_cast<int64_t>(table)]);
    test(rax, rax);
    jcc(Cond::Zero, slow_path_->instruction);
    return rax + rcx;
}

void Sh4CodeWriter::push(const Sh4Op& op, Mem<32> from) {
    lea(rax, writable(op, at(op.n, -4), 4));
    mov(ecx, from);
    mov(dword[rax], ecx);
    sub(r(op.n), 4);
}
void Sh4CodeWriter::pop(const Sh4Op& op, Mem<32> to) {
    move(to, dword[readable(op, at(op.n), 4)]);
    add(r(op.n), 4);
}

// Writes the code for everything that the inline code does not handle:
//   - Loads and stores outside main memory look up the host address in Sh4Lookups.
//   - In all other cases, for example for devices, the interpreter's function is called.
void Sh4CodeWriter::write_slow_paths() {
    for (SlowPath& slow_path : slow_paths_) {
        const uint8_t* const resume = shared_.calls[slow_path.call].resume;
        if (slow_path.accesses_memory) {
            bind(slow_path.other_memory);
            slow_path_ = &slow_path;
            mode_ = slow_path.mode;
            const Sh4Op op = shared_.calls[slow_path.call].op;
            form_of(op)->write(*this, op);
            jmp(resume);
        }
        bind(slow_path.instruction);
        put_in_place(slow_path.t);
        write_call(slow_path.call, slow_path.waiting);
        jmp(resume);
    }
}

// --- Constants

template <class T>
std::optional<uint32_t> Sh4CodeWriter::literal(uint32_t address) {
    const uint8_t* memory = core_.memory_at(address);
    if (!memory) return {};
    sources_.push_back({address, sizeof(T)});
    return static_cast<uint32_t>(int32_t{load_le<T>(memory)});
}
template std::optional<uint32_t> Sh4CodeWriter::literal<int16_t>(uint32_t);
template std::optional<uint32_t> Sh4CodeWriter::literal<int32_t>(uint32_t);

std::optional<uint32_t> Sh4CodeWriter::constant_in(unsigned n) {
    for (size_t i = in_run_; i-- > 0;) {
        const Sh4Op& op = run_[i];
        if (!(sh4_effects(op, core_.regs.fpscr).writes & 1ull << n)) continue;
        if (row_of(op).execute == sh4::on_n_and_imm<sh4::copy>) return op.imm;
        if (row_of(op).execute == sh4::load_at_imm<int32_t>) return literal<int32_t>(op.imm);
        return {};
    }
    return {};
}

// --- T

bool Sh4CodeWriter::keeps_t(const Sh4Op& op) const {
    const bool loads_literal = row_of(op).kind == Sh4Kind::PcRelative;
    return sh4_slot_runs_first(op) || (loads_literal && core_.memory_at(op.imm));
}

// True if `op` sets T and can be postponed until just before the conditional branch that tests T.
bool Sh4CodeWriter::can_wait_for_branch(const Sh4Op& op) const {
    const auto [reads, writes] = sh4_effects(op, core_.regs.fpscr);
    const uint64_t n = 1ull << op.n;
    if (!(writes & sh4::reg_t) || writes & ~(sh4::reg_t | n) || reads & ~general_registers) return false;
    for (size_t i = in_run_ + 1; i < run_.size(); ++i) {
        if (taken_with(run_[i])) return true;
        if (!can_swap(op, run_[i])) return false;
    }
    return false;
}

bool Sh4CodeWriter::can_swap(const Sh4Op& op, const Sh4Op& other) const {
    const auto [reads, writes] = sh4_effects(op, core_.regs.fpscr);
    const auto [other_reads, other_writes] = sh4_effects(other, core_.regs.fpscr);
    return !(other_writes & (reads | writes)) && !(other_reads & writes);
}

// Finds out whether the comparison's branch can test the host's flags instead of T in memory. If so, returns
// the value of T with which the branch jumps: true for BT, false for BF. Empty if T must be stored in memory,
// for example because another instruction changes the flags first.
std::optional<bool> Sh4CodeWriter::branch_decided_by(const Sh4Op& comparison) const {
    const Sh4Effects& effects = row_of(comparison).effects;
    if (!(effects.writes & sh4::reg_t) || effects.reads & sh4::reg_t) return {};
    for (size_t i = in_run_ + 1; i < run_.size(); ++i) {
        if (const auto t = taken_with(run_[i])) return t;
        if (!keeps_t(run_[i])) return {};
    }
    return {};
}

// Call this before writing an instruction that sets T. `t_when_taken` has the same meaning as the result of
// branch_decided_by().
void Sh4CodeWriter::decide_branch(std::optional<bool> t_when_taken) {
    branch_takes_flags_ = t_when_taken.has_value();
    // Store T in advance for a taken branch. If the branch isn't taken, branch_if() corrects T.
    if (t_when_taken && !next_round_) mov(t(), *t_when_taken);
}

// If a run is a loop, returns the value of T that makes its branch jump back to the start. Empty for any
// other run.
std::optional<bool> Sh4CodeWriter::t_of_next_round(const Sh4Region::Run& run) const {
    const auto branch =
        std::ranges::find_if(run_, [](const Sh4Op& op) { return taken_with(op).has_value(); });
    if (branch == run_.end() || branch->imm != run.start) return {};
    const bool has_slot = branch + 1 != run_.end();
    if (has_slot && row_of(branch[1]).effects.writes & (sh4::reg_t | sh4::reg_fpscr)) return {};
    return taken_with(*branch);
}

void Sh4CodeWriter::put_in_place(Sh4TNow t_before) {
    if (const auto value = t_before.known()) mov(t(), *value);
}

void Sh4CodeWriter::set_t(Cond cond) {
    t_now_ = branch_takes_flags_ ? Sh4TNow(cond) : Sh4TNow();
    if (!branch_takes_flags_) setcc(cond, t());
}

// --- From run to run

void Sh4CodeWriter::add_exit(JumpSite jump, Sh4Exit exit) {
    exit.jump = jump;
    shared_.exits.push_back(exit);
}

void Sh4CodeWriter::write_exits() {
    for (size_t i = first_exit_; i < shared_.exits.size(); ++i) {
        buffer_.send_jump(shared_.exits[i].jump, here());
        put_in_place(shared_.exits[i].t);
        mov(eax, i);
        jmp(shared_.leave);
    }
}

Label* Sh4CodeWriter::label_of(uint32_t pc) {
    const Sh4Region::Run* run = region_.run_at(pc);
    if (next_round_ && run == &region_.runs[runs_.size() - 1]) return next_round_;
    const bool same_mode = mode_ == region_mode_;
    return run && same_mode ? &labels_[static_cast<size_t>(run - region_.runs.data())] : nullptr;
}

void Sh4CodeWriter::jump_to(uint32_t pc) {
    if (Label* label = label_of(pc)) return jmp(*label);
    add_exit(jmp(here()), {.pc = pc, .can_link = true});
}

void Sh4CodeWriter::jump_if(Cond cond, uint32_t pc) {
    if (Label* label = label_of(pc)) return jcc(cond, *label);
    add_exit(jcc(cond, here()), {.pc = pc, .can_link = true});
}

void Sh4CodeWriter::go_on_at(uint32_t pc) {
    const size_t next_run = runs_.size();
    falls_into_next_ =
        !next_round_follows_ && next_run < labels_.size() && label_of(pc) == &labels_[next_run];
    if (!falls_into_next_) jump_to(pc);
}

void Sh4CodeWriter::go_on_at_eax() {
    using Door = Sh4Lookups::Door;
    static_assert(sizeof(Door) == 16);
    constexpr uint32_t mask = 2 * (Sh4Lookups::doors_in_reach - 1);
    const size_t doors = offsetof(Sh4Lookups, doors) + mode_ * sizeof(Sh4Lookups::doors[0]);
    const Address door = lookups + rcx * 8 + static_cast<int64_t>(doors);
    Label missing;
    mov(ecx, eax);
    and_(ecx, mask);
    cmp(qword[door + offsetof(Door, pc)], rax);
    jcc(Cond::NotEqual, missing, Reach::Short);
    jmp(qword[door + offsetof(Door, code)]);
    bind(missing);
    mov(place(core_.regs.pc), eax);
    mov(eax, Sh4SharedCode::computed_exit);
    jmp(shared_.leave);
}

void Sh4CodeWriter::write_slot(const Sh4Op& branch, uint32_t target) {
    ++in_run_;
    pc_ += 2;
    --paid_;
    write_op((&branch)[1], target);
}

void Sh4CodeWriter::branch_if(bool t_when_taken, const Sh4Op& branch, const Sh4Op* slot) {
    uint32_t next = pc_ + 2;
    const auto write_waiting = [&] {
        if (!waiting_) return;
        decide_branch(t_when_taken);
        const Sh4Op& op = *std::exchange(waiting_, nullptr);
        form_of(op)->write(*this, op);
    };
    if (slot && sh4_slot_runs_first(*slot)) {
        if (waiting_ && !can_swap(*waiting_, *slot)) write_waiting();
        write_slot(branch, next);
        next += 2;
        slot = nullptr;
    }
    write_waiting();
    const Sh4TNow t_now = std::exchange(t_now_, {});
    const auto t_in_flags = t_now.in_flags();
    if (!t_in_flags) {
        put_in_place(t_now);
        cmp(t(), 0);
    }
    const Cond t_set = t_in_flags.value_or(Cond::NotEqual);
    const Cond taken = t_when_taken ? t_set : !t_set;
    if (slot) {
        Label not_taken;
        jcc(!taken, not_taken);
        sub(cycles_left, 1);
        ++paid_;
        if (next_round_ && t_in_flags) t_now_ = t_when_taken;
        write_slot(branch, branch.imm);
        jump_to(branch.imm);
        t_now_ = {};
        mode_ = region_mode_;
        bind(not_taken);
    } else {
        jump_if(taken, branch.imm);
    }
    if (t_in_flags) mov(t(), !t_when_taken);
    go_on_at(next);
}

}  // namespace ivra
