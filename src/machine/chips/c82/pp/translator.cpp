#include "machine/chips/c82/pp/translator.h"

#include <bit>
#include <initializer_list>
#include <utility>

#include "machine/chips/c82/pp/translator_code.h"

namespace ivra {

using namespace c82_pp;

namespace {

constexpr uint32_t buffer_bytes = 8 << 20;

uint64_t hash_of(std::initializer_list<uint64_t> parts) {
    uint64_t sum = 0;
    for (const uint64_t part : parts) sum = (sum ^ sum >> 32) * 0x9E3779B97F4A7C15 + part;
    return sum ^ sum >> 32;
}

}  // namespace

size_t C82PpPlace::Hash::operator()(const C82PpPlace& place) const {
    return hash_of({reinterpret_cast<uint64_t>(place.executing), reinterpret_cast<uint64_t>(place.addressing),
                    reinterpret_cast<uint64_t>(place.loops), place.executing_pc, place.addressing_pc,
                    place.pc});
}

C82PpTranslator::C82PpTranslator(C82::Pp& pp) : Translator(buffer_bytes), pp_(pp) {
    frame_.translator = this;
}

C82PpTranslator::~C82PpTranslator() {
    give_instructions_back();
}

void C82PpTranslator::write_shared() {
    give_instructions_back();
    instructions_.clear();
    loops_.clear();
    stops_.clear();
    jumps_.clear();
    last_stop_ = nullptr;
    straight_on_ = C82PpPlace::no_pc;
    const auto write = [this](auto part) {
        C82PpCodeWriter writer(*this);
        part(writer);
        return writer.finish();
    };
    using Writer = C82PpCodeWriter;
    enter_ = reinterpret_cast<decltype(enter_)>(write([](Writer& writer) { writer.write_entry(); }));
    for (const auto why : {C82PpFrame::EndOfCode, C82PpFrame::Steps, C82PpFrame::HasChanged})
        shared_.leave[why] = write([why](Writer& writer) { writer.write_leave(why); });
    shared_.cycle = write([](Writer& writer) { writer.write_call_cycle(); });
    shared_.jump = write([](Writer& writer) { writer.write_jump(); });
}

const uint8_t* C82PpTranslator::write_block(const C82PpPlace& begin, Links& links) {
    C82PpCodeWriter writer(*this);
    writer.write_block(begin, links);
    return writer.finish();
}

const uint8_t* C82PpTranslator::write_exit(const C82PpPlace& place) {
    C82PpCodeWriter writer(*this);
    writer.write_exit(place);
    return writer.finish();
}

// --- Running

bool C82PpTranslator::run(uint64_t end) {
    const uint8_t* code = is_ahead_ ? code_ahead() : nullptr;
    if (!code) {
        catch_up();
        begin_run();
        code = find();
        if (!code) return false;
        frame_.flags = C82PpInlineForms::kept_flags(pp_.regs.sr);
        frame_.addresses = std::bit_cast<uint64_t>(pp_.executing_->addresses);
    }
    is_ahead_ = false;
    last_stop_ = nullptr;
    do {
        frame_.end = end;
        frame_.cycles_left = static_cast<int32_t>(end - pp_.time_);
        enter_(&pp_.regs, code, &frame_);
        if (pp_.stops_ != 0) return true;  // run_cycle() has already updated the processor
        C82PpStop& stop = *frame_.stop;
        if (frame_.cycles_left <= 0) {
            pp_.time_ = end + static_cast<uint32_t>(-frame_.cycles_left);
            last_stop_ = &stop;
            is_ahead_ = true;
            return true;
        }
        leave(stop.place);
        if (frame_.why == C82PpFrame::Steps) break;
        if (frame_.why == C82PpFrame::HasChanged) renew(stop.place);
        code = pp_.interrupt_is_due() ? nullptr : code_after(stop);
    } while (code);
    pp_.find_loop_ends();
    straight_on_ = C82PpPlace::no_pc;
    return false;
}

// The code for the place where the last run ended. Null if the next run can't simply continue there.
const uint8_t* C82PpTranslator::code_ahead() const {
    const bool is_interrupted = (last_stop_->place.pc & interrupts_enabled) && pp_.has_interrupts();
    return is_stale() || is_interrupted ? nullptr : last_stop_->code;
}

void C82PpTranslator::catch_up() {
    if (!is_ahead_) return;
    is_ahead_ = false;
    leave(last_stop_->place);
    pp_.find_loop_ends();
}

// Updates the registers and the pipeline, so that the interpreter can continue from `place`.
void C82PpTranslator::leave(const C82PpPlace& place) {
    pp_.time_ = frame_.end - static_cast<uint64_t>(int64_t{frame_.cycles_left});
    pp_.regs.sr = C82PpInlineForms::with_kept_flags(pp_.regs.sr, frame_.flags);
    pp_.regs.pc = place.pc;
    static constexpr uint64_t used[] = {0, ~0u, ~uint64_t{0}};
    const auto set = [](C82::Pp::Stage& stage, const C82PpInstruction* instruction, uint32_t pc,
                        uint64_t addresses) {
        stage.instruction = instruction;  // member by member, which is faster than copying a whole Stage
        stage.pc = pc;
        stage.addresses = std::bit_cast<C82PpInstruction::Addresses>(addresses);
    };
    set(*pp_.addressing_, place.addressing, place.addressing_pc, 0);
    set(*pp_.executing_, place.executing, place.executing_pc,
        frame_.addresses & used[place.executing->transfer_count]);
}

// Lets the interpreter run a cycle. Returns the number of extra cycles for memory accesses, or -1 if an
// instruction accessed an address without memory.
int32_t C82PpTranslator::run_cycle(C82PpFrame* frame, const C82PpStop* at) {
    C82::Pp& pp = frame->translator->pp_;
    frame->translator->leave(at->place);
    pp.cycle_.written = pp.cycle_.waits = 0;
    pp.cycle_.jumps = false;
    const bool went_on = pp.carry_out();
    frame->flags = C82PpInlineForms::kept_flags(pp.regs.sr);
    if (!went_on) return -1;
    frame->addresses = std::bit_cast<uint64_t>(pp.addressing_->addresses);
    frame->jumps = pp.cycle_.jumps;
    if (pp.cycle_.jumps) frame->target = pp.target_pc();
    return static_cast<int32_t>(pp.cycle_.waits);
}

const uint8_t* C82PpTranslator::code_after(C82PpStop& stop) {
    if (!stop.jump) {
        if (!stop.code) stop.code = visit(stop.place);
        return stop.code;
    }
    C82PpJump& jump = *stop.jump;
    const uint32_t pc = jump.stop.place.pc;
    auto& known = jump.lookup_cache.at(pc);
    if (known.place == pc) return known.code;
    const uint8_t* const code = visit(jump.stop.place);
    // Translated code jumps to a cached target without checking for interrupts. So if the jump has enabled
    // interrupts, its target must not be cached.
    if (code && (jump.interrupts_enabled || !(pc & interrupts_enabled))) known = {pc, code};
    return code;
}

// --- Places

const uint8_t* C82PpTranslator::find() {
    C82PpStop* const last = std::exchange(last_stop_, nullptr);
    const uint32_t pc = pp_.regs.pc;
    const bool jumped = pc != straight_on_;
    straight_on_ = pc_after(pc);
    const bool is_disturbed = pp_.sequence_.kind != C82::Pp::Sequence::None || pp_.interrupt_is_due();
    if (!is_disturbed && last && stands_at(last->place)) return code_after(*last);
    if (is_disturbed || (jumped && pp_.has_steps())) {
        straight_on_ = C82PpPlace::no_pc;  // so the next call looks for a block
        return nullptr;
    }
    return jumped && program_at(pc) && came_before() ? visit(place()) : nullptr;
}

// True if the program has been at this address before, with the same instructions in the pipeline. This
// leaves out programs that keep changing themselves. Translating them would be a waste of time.
bool C82PpTranslator::came_before() {
    const uint64_t here = hash_of({pp_.executing_->instruction->word, pp_.addressing_->instruction->word,
                                   pp_.executing_->pc, pp_.addressing_->pc, pp_.regs.pc});
    // Each hash is stored in two elements of `seen_`, in case another hash overwrites an element.
    const bool in_one = std::exchange(seen_[here % seen_.size()], here) == here;
    const bool in_other = std::exchange(seen_[(here >> 32) % seen_.size()], here) == here;
    return in_one || in_other;
}

// True if translated code can go on at `place`, where it stopped. It can't if the interpreter has run since:
// the pipeline then points to the interpreter's own decoded instructions.
bool C82PpTranslator::stands_at(const C82PpPlace& place) const {
    return pp_.executing_->instruction == place.executing &&
           pp_.addressing_->instruction == place.addressing && pp_.regs.pc == place.pc;
}

C82PpPlace C82PpTranslator::place() {
    const C82::Pp::Stage &executing = *pp_.executing_, &addressing = *pp_.addressing_;
    return {&own(executing.instruction->word),
            &own(addressing.instruction->word),
            &own(loops()),
            executing.pc,
            addressing.pc,
            pp_.regs.pc};
}

C82PpLoops C82PpTranslator::loops() const {
    const C82PpRegisters& regs = pp_.regs;
    C82PpLoops loops;
    for (unsigned n = 0; n < 3; ++n) {
        const uint32_t control = regs.lctl & 15u << 4 * n;
        if ((control & loops_on) == 0) continue;
        loops.lctl |= control;
        loops.starts[n] = regs.ls[n] & ~7u;
        loops.ends[n] = regs.le[n] & ~7u;
    }
    return loops;
}

const C82PpInstruction& C82PpTranslator::own(uint64_t word) {
    const auto [known, is_new] = instructions_.try_emplace(word);
    if (is_new) known->second = c82_pp_decode(word);
    return known->second;
}

const uint8_t* C82PpTranslator::program_at(uint32_t pc) {
    return pp_.chip_.readable_at(pc & ~7u, C82::code_reach);
}

// Call this before deleting elements of `instructions_`, since the pipeline may still point to them. Replaces
// these pointers with pointers to the interpreter's decoded instructions.
void C82PpTranslator::give_instructions_back() {
    for (C82::Pp::Stage* const stage : {pp_.addressing_, pp_.executing_}) {
        const C82PpInstruction& i = *stage->instruction;
        if (!C82::Pp::is_step(i)) stage->instruction = pp_.decode(stage->pc, i.word);
    }
}

}  // namespace ivra
