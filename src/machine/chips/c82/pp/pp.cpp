#include "machine/chips/c82/pp/pp.h"

#include <bit>
#include <cstdio>
#include <type_traits>

#include "base/log.h"
#include "base/state.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/translator.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

using namespace c82_pp;

namespace {

constexpr uint8_t reset_vector = 14;

// Offsets in a processor's parameter memory.
constexpr uint32_t fault_address = 0xF8, vectors = 0x180, stack_after_reset = 0xFF0;

// Bits of a command word of the MP, and of INTFLG.
constexpr unsigned command_interrupt = 14, command_message = 13;
constexpr uint32_t command_release = 1 << 29, command_halt = 1 << 30, command_reset = 1u << 31;
constexpr unsigned int_command = 14, int_message = 20;
constexpr uint64_t reset_delay = 4;

}  // namespace

C82::Pp::Pp(C82& chip, unsigned number) : chip_(chip), number_(number) {
    start(0);
}
C82::Pp::~Pp() = default;

void C82::Pp::set_translation(bool on) {
    if (on == (translator_ != nullptr)) return;
    catch_up();
    translator_ = on ? jit::translator_for<C82PpTranslator>(*this) : nullptr;
}

void C82::Pp::program_moved() {
    idle_skip_.wake();
    catch_up();
    if (translator_) translator_->drop_all();
}

// INTEN, INTFLG and LCTL keep their values.
void C82::Pp::reset() {
    idle_skip_.wake();
    regs = {.inten = regs.inten, .intflg = regs.intflg, .lctl = regs.lctl};
    start(0);
    time_ = chip_.time();
    halt();
}

void C82::Pp::start(uint32_t pc) {
    idle_skip_.wake();
    catch_up();
    regs.r[dba] = number_ << 12;
    regs.r[pba] = 0x01000000 | number_ << 12;
    regs.pc = pc;
    stages_.fill({&sequence_steps[0]});
    sequence_ = {};
    stops_ = 0;
}

void C82::Pp::begin_run() {
    find_loop_ends();
    idle_skip_.begin_run();
}
void C82::Pp::end_run() {
    catch_up();
    idle_skip_.end_run();
}
// Brings pc, SR's flags and the pipeline up to date. Translated code doesn't always do that.
void C82::Pp::catch_up() {
    if (translator_) translator_->catch_up();
}

void C82::Pp::run_until(uint64_t time) {
    find_loop_ends();
    take_turn(time);
    catch_up();
}

void C82::Pp::take_turn(uint64_t time) {
    if (idle_skip_.wait_until(time)) return;
    if (stops_ == 0 && idle_skip_.looks_now()) {
        catch_up();
        if (idle_skip_.look_until(time)) return;
    }
    while (time_ < time) {
        if (stops_ == 0) [[likely]] {
            if (!translator_ || !translator_->run(time)) step();
        } else if (!(stops_ & waits_for_reset)) {
            time_ = time;
        } else if (time_ < reset_due_) {
            time_ = std::min(reset_due_, time);
        } else {
            halt();
        }
    }
}

// --- A cycle

[[gnu::always_inline]] inline void C82::Pp::step() {
    if (!addressing_->instruction->is_legal) return stop_at_illegal();
    cycle_.written = cycle_.waits = 0;
    cycle_.jumps = false;
    fetching_->pc = regs.pc;
    fetching_->addresses = {};
    bool advances = true;
    if (sequence_goes_on() || (sequence_.kind == Sequence::None && interrupt_is_due())) [[unlikely]]
        advances = begin_sequence_step();
    else if (!fetch())
        return;
    const Next next = advances ? next_of(regs.pc) : Next{regs.pc};
    if (!carry_out()) return;
    move_pc(next);
    time_ += 1 + cycle_.waits;
    Stage* const done = executing_;
    executing_ = addressing_;
    addressing_ = fetching_;
    fetching_ = done;
}

// Runs the address stage and the execute stage. False if an instruction accessed an address without memory.
bool C82::Pp::carry_out() {
    const Bases bases = make_addresses();
    const C82PpInstruction& executing = *executing_->instruction;
    executing.function(*this, executing, executing_->addresses);
    if (has_faulted()) return false;
    move_bases(bases);
    return true;
}

void C82::Pp::stop_at_illegal() {
    stops_ |= met_illegal;
    chip_.mp().interrupt(c82_mp::int_pp_illegal);
    log_once_printf(stderr, "PP%u: illegal instruction %016llX at 0x%08X\n", number_,
                    static_cast<unsigned long long>(addressing_->instruction->word), addressing_->pc & ~7u);
}

inline bool C82::Pp::fetch() {
    const uint32_t address = regs.pc & ~7u;
    uint64_t word;
    if (address >= board_address) {
        word = chip_.read<uint64_t>(address, time_);
    } else if (const uint8_t* const ram = chip_.ram_at(address, code_reach)) {
        word = load_be<uint64_t>(ram);
    } else {
        fault(address, false);
        return false;
    }
    const C82PpInstruction& usual = places_of(address)[0];
    fetching_->instruction = usual.word == word ? &usual : decode(address, word);
    return true;
}

const C82PpInstruction* C82::Pp::decode(uint32_t address, uint64_t word) {
    Places& places = places_of(address);
    for (const C82PpInstruction& place : places) {
        if (place.word == word) return &place;
    }
    C82PpInstruction* free = nullptr;  // the first empty place, or else the first that isn't needed
    for (C82PpInstruction& place : places) {
        const bool is_needed = &place == addressing_->instruction || &place == executing_->instruction;
        if (!is_needed && (!free || (place.word == 0 && free->word != 0))) free = &place;
    }
    *free = c82_pp_decode(word);
    return free;
}

inline C82::Pp::Bases C82::Pp::make_addresses() {
    Bases moved;
    const C82PpInstruction& i = *addressing_->instruction;
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        const C82PpTransfer& transfer = i.transfers[n];
        moved[n] = transfer.moved_base(regs);
        addressing_->addresses[n] = transfer.offset_counts ? moved[n] : regs.r[transfer.base];
    }
    return moved;
}

// Updates the base registers of transfers, except for a register that the executing instruction has just
// written.
inline void C82::Pp::move_bases(const Bases& moved) {
    const C82PpInstruction& i = *addressing_->instruction;
    for (unsigned n = 0; n < i.transfer_count; ++n) {
        const uint8_t updated = i.transfers[n].updated;
        if (!(cycle_.written >> updated & 1)) set(updated, moved[n]);
    }
}

uint32_t C82::Pp::target_pc() const {
    const uint32_t kept = flags_of_pc & ~cycle_.target_flags;
    return (regs.pc & kept) | (cycle_.target & ~(kept | 4));
}

// A jump leaves the loops' counters alone.
inline void C82::Pp::move_pc(const Next& next) {
    uint32_t pc = next.pc;
    if (cycle_.jumps) {
        pc = target_pc();
    } else if (next.counts) {
        for (unsigned n = 0; n < next.counters.size(); ++n) {
            if (!bit(cycle_.written, first_counter + n)) regs.lc[n] = next.counters[n];
        }
    }
    regs.pc = fetching_->instruction->switched(pc);
}

// --- Loops

// Updates loop_ends_. Call this whenever LCTL or the end of a loop has changed.
void C82::Pp::find_loop_ends() {
    loop_ends_ = 0;
    for (unsigned n = 0; n < regs.le.size(); ++n) {
        if (regs.lctl >> 4 * n & 8) loop_ends_ |= uint64_t{1} << regs.le[n] / 8 % 64;
    }
}

inline C82::Pp::Next C82::Pp::next_of(uint32_t pc) const {
    return loop_ends_ >> pc / 8 % 64 & 1 ? next_in_loops(pc) : Next{pc_after(pc)};
}

// Finds the instruction that runs after the last instruction of a loop. If the loop has rounds left, this is
// the first instruction of the loop. Otherwise, it is the next instruction in memory. If several loops end
// here, the loop with the highest number is checked first.
C82::Pp::Next C82::Pp::next_in_loops(uint32_t pc) const {
    Next next{pc_after(pc), true, regs.lc};
    for (unsigned n = 3; n-- > 0 && !(pc & no_loop_ends);) {
        const uint32_t control = regs.lctl >> 4 * n;
        if (!(control & 8) || ((regs.le[n] ^ pc) & ~7u) != 0) continue;
        const uint32_t number = (control & 7) - 1;
        if (number >= regs.lc.size() || next.counters[number]-- != 0) {
            next.pc = (regs.ls[n] & ~7u) | (pc & flags_of_pc);
            return next;
        }
        next.counters[number] = regs.lr[number];
    }
    return next;
}

// --- Interrupts and resets

// Puts the next step of an interrupt or a reset into the pipeline instead of an instruction. Returns true if
// pc advances as usual.
bool C82::Pp::begin_sequence_step() {
    if (sequence_.kind == Sequence::None) {
        const int first = std::countr_zero(regs.intflg & regs.inten & ~1u);
        sequence_ = {Sequence::Interrupt, 0, static_cast<uint8_t>(first), {}};
    }
    const unsigned step = sequence_.begun++;
    fetching_->instruction = &sequence_steps[1 + step];
    if (sequence_.kind == Sequence::Reset || step > 2) return false;
    if (step == 0) fetching_->pc |= no_loop_ends;
    // The interrupt saves the addresses of the next three instructions, so that the handler can return to
    // them.
    const bool advances = step < 2;
    sequence_.saved[2 - step] = advances ? regs.pc | no_loop_ends : regs.pc & ~no_loop_ends;
    return advances;
}

// The steps of an interrupt or a reset:
//
//     0 and 1  push a saved word
//     2        pushes the third saved word, and jumps to the handler
//     3        pushes SR (only for an interrupt), and updates the stack pointer
//     4        ends the sequence
void C82::Pp::run_sequence_step(Pp& pp, const C82PpInstruction& i, const C82PpInstruction::Addresses&) {
    constexpr C82PpTransfer word{.size = 2};
    const Sequence& sequence = pp.sequence_;
    const uint32_t parameters = pp.regs.r[pba];
    const bool resets = sequence.kind == Sequence::Reset;
    const uint32_t stack = resets ? parameters + stack_after_reset + 16 : pp.regs.r[sp];
    const unsigned step = i.number;
    const uint32_t place = stack - 4 * (step + 1);
    switch (step) {
        case 0:
        case 1: return pp.store(word, place, sequence.saved[step]);
        case 2:
            pp.store(word, place, sequence.saved[step]);
            return pp.jump(pp.load(word, parameters + vectors + 4 * sequence.vector), flags_of_pc);
        case 3:
            if (!resets) pp.store(word, place, pp.regs.sr);
            if (!pp.has_faulted()) pp.set(sp, place);
            return;
        case 4: pp.sequence_ = {}; return;
    }
}

constinit const C82::Pp::SequenceSteps C82::Pp::sequence_steps = [] {
    SequenceSteps steps;
    for (uint32_t n = 0; n < steps.size(); ++n) {
        steps[n].word = n;
        steps[n].is_legal = true;
        steps[n].number = n - 1;
        steps[n].function = run_sequence_step;
    }
    return steps;
}();

// Prepares the steps of a reset. They run when the MP releases the processor.
void C82::Pp::halt() {
    const uint32_t flags = regs.pc & flags_of_pc;
    sequence_ = {Sequence::Reset, 0, reset_vector, {regs.r[sp] * 2 | flags, addressing_->pc, executing_->pc}};
    addressing_->instruction = executing_->instruction = &sequence_steps[0];
    regs.comm = 0;
    regs.lctl &= ~loops_on;
    stops_ = halted;
    data_fault_ = false;
    chip_.tc().drop(requester());
}

// Completes a reset whose time is over, which halts the processor. Usually, take_turn() does this, but
// errors() and command() can't wait for it.
void C82::Pp::end_reset(uint64_t time) {
    if ((stops_ & waits_for_reset) && time >= reset_due_) halt();
}

void C82::Pp::command(uint32_t word, uint64_t time) {
    idle_skip_.wake();
    catch_up();
    end_reset(time);
    if (word & command_reset) {
        stops_ = (stops_ & ~halted) | waits_for_reset;
        reset_due_ = time + reset_delay;
    } else if (word & command_release) {
        if ((stops_ & (halted | waits_for_reset)) == halted) {
            stops_ &= ~halted;
            time_ = std::max(time_, time);
        }
    } else if (word & command_halt) {
        stops_ |= halted;
    }
    if (bit(word, command_interrupt)) interrupt(int_command);
    if (bit(word, command_message)) interrupt(int_message);
}

uint32_t C82::Pp::errors(uint64_t time) {
    end_reset(time);
    return uint32_t{(stops_ & halted) != 0} << 16 | uint32_t{(stops_ & met_illegal) != 0} << 8 |
           uint32_t{data_fault_};
}

// --- Waiting

C82::Pp::Kept C82::Pp::keep() const {
    const auto kept = [](const Stage& stage) {
        return Kept::Stage{stage.instruction->word, stage.pc, stage.addresses};
    };
    Kept all{regs, kept(*addressing_), kept(*executing_)};
    all.regs.r[nowhere] = 0;  // this register is never read
    return all;
}

// Decodes the pipeline's instructions again. This only works for real instructions, not for the steps of
// interrupts and resets. But a processor that waits in a loop has no such steps in its pipeline.
void C82::Pp::take(const Kept& kept) {
    regs = kept.regs;
    find_loop_ends();
    *addressing_ = {decode(kept.addressing.pc, kept.addressing.word), kept.addressing.pc,
                    kept.addressing.addresses};
    *executing_ = {decode(kept.executing.pc, kept.executing.word), kept.executing.pc,
                   kept.executing.addresses};
}

// --- Memory

void C82::Pp::fault(uint32_t address, bool data) {
    stops_ |= met_fault;
    data_fault_ = data;
    store_be<uint32_t>(chip_.ram_at(regs.r[pba] + fault_address, shared_reach), address);
    chip_.tc().report_fault(24 + number_);
}

uint32_t C82::Pp::load(const C82PpTransfer& transfer, uint32_t address) {
    address = begin_access(transfer, address);
    const bool is_signed = transfer.does == C82PpTransfer::Does::LoadSigned;
    const auto load_as = [&]<class T>(T value) {
        if (address >= board_address) {
            cycle_.waits += read_waits;
            value = chip_.read<T>(address, time_);
        } else if (const uint8_t* const ram = chip_.ram_at(address, shared_reach)) {
            value = load_be<T>(ram);
        } else {
            fault(address, true);
        }
        if (idle_skip_.records()) [[unlikely]]
            idle_skip_.round().read(address, sizeof(T), value);
        return is_signed ? static_cast<uint32_t>(static_cast<std::make_signed_t<T>>(value)) : value;
    };
    switch (transfer.size) {
        case 0: return load_as(uint8_t{});
        case 1: return load_as(uint16_t{});
        default: return load_as(uint32_t{});
    }
}

void C82::Pp::store(const C82PpTransfer& transfer, uint32_t address, uint32_t value) {
    idle_skip_.round().spoil();
    address = begin_access(transfer, address);
    const auto store_as = [&]<class T>(T part) {
        if (address >= board_address) {
            cycle_.waits += write_waits;
            chip_.write<T>(address, part, time_);
        } else if (uint8_t* const ram = chip_.ram_at(address, shared_reach)) {
            store_be<T>(ram, part);
        } else {
            fault(address, true);
        }
    };
    switch (transfer.size) {
        case 0: return store_as(static_cast<uint8_t>(value));
        case 1: return store_as(static_cast<uint16_t>(value));
        default: return store_as(value);
    }
}

// Returns the address, rounded down to a multiple of the transfer's size. Adds a cycle if the transfer has to
// wait for the instruction's other transfer. An access to the processor's own memory never has to wait.
uint32_t C82::Pp::begin_access(const C82PpTransfer& transfer, uint32_t address) {
    if (transfer.goes_second) {
        const uint32_t block = address & ~0xFFFu;
        const bool is_own = block == regs.r[dba] || block == regs.r[dba] + 0x8000 || block == regs.r[pba];
        cycle_.waits += is_own ? 0 : 1;
    }
    return address & ~0u << transfer.size;
}

// --- States

// Times are saved relative to the chip's time. Times in the past no longer matter, and are saved as 0.
template <class Visitor>
void C82::Pp::visit_state(Visitor& v) {
    const uint64_t now = chip_.time();
    if (v.keeps()) idle_skip_.wake();
    const auto visit_time = [&](uint64_t& time) {
        auto ahead = static_cast<uint8_t>(time > now ? time - now : 0);
        v(ahead);
        if (v.keeps()) time = now + ahead;
    };
    v(regs);
    if (v.keeps()) regs.r[dba] = number_ << 12, regs.r[pba] = 0x01000000 | number_ << 12;
    visit_time(time_);
    visit_time(reset_due_);
    visit_time(request_seen_);
    v.range(stops_, 0, halted | met_illegal | met_fault | waits_for_reset);
    v(data_fault_);
    v.range(sequence_.kind, Sequence::None, Sequence::Reset);
    v.range(sequence_.begun, 0, sequence_length);
    v.index(sequence_.vector, 32);
    v(sequence_.saved);
    for (Stage* const stage : {addressing_, executing_}) {
        uint64_t word = stage->instruction->word;
        bool is_step = stage->instruction->is_legal && word < sequence_steps.size();
        v(stage->pc, stage->addresses, word, is_step);
        if (!v.keeps()) continue;
        const bool has_step = is_step && word < sequence_steps.size();
        stage->instruction = has_step ? &sequence_steps[word] : decode(stage->pc, word);
        // Only a damaged state can have an illegal instruction in the execute stage.
        if (stage == executing_ && !stage->instruction->is_legal) stage->instruction = &sequence_steps[0];
    }
}
template void C82::Pp::visit_state(StateWriter&);
template void C82::Pp::visit_state(StateReader&);

}  // namespace ivra
