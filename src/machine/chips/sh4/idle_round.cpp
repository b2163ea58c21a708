/*
 * Records one round of a loop and works out how many following rounds would go the same way.
 * Instructions and memory accesses are appended in the order they happen. count_alike() then
 * checks that memory and registers are back where the round began and, if a timer is read, reruns
 * the recorded steps on the core as if some cycles had passed. During a rerun, load_later() and
 * store_later() answer from accesses_ by position, so the steps must run in recorded order. The
 * core's registers are scratch space meanwhile and are put back at the end.
 */
#include "machine/chips/sh4/idle_round.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <utility>

#include "base/bytes.h"
#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

using Access = Sh4IdleRound::Access;

bool overlap(const Access& a, const Access& b) {
    return a.memory < b.memory + b.size && b.memory < a.memory + a.size;
}
bool same_place(const Access& a, const Access& b) {
    return a.memory == b.memory && a.size == b.size;
}

// Bits 0 to 45, the ones that word() can use as an index. The bits above stand for whole banks or
// memory.
constexpr uint64_t single_registers = reg_bank - 1;

uint32_t word(const Sh4Registers& regs, int number) {
    return reinterpret_cast<const uint32_t*>(&regs)[number];
}

bool differ(uint64_t set, const Sh4Registers& a, const Sh4Registers& b) {
    if ((set & reg_bank && a.bank != b.bank) || (set & reg_xf && a.xf != b.xf)) return true;
    for (uint64_t rest = set & single_registers; rest != 0; rest &= rest - 1) {
        const int number = std::countr_zero(rest);
        if (word(a, number) != word(b, number)) return true;
    }
    return false;
}

// Whether the result moves in one direction too while an operand does, and does not go round.
bool moves_steadily(uint32_t from, uint32_t to, bool is_float, uint32_t stretch) {
    const auto a = static_cast<int32_t>(from), b = static_cast<int32_t>(to);
    const auto is_nan = [](int32_t bits) { return std::isnan(std::bit_cast<float>(bits)); };
    // While the sign stays the same, integers and floats both keep the order of their bits or
    // exactly reverse it. NaN has no order.
    if ((a ^ b) < 0 || stretch == 0 || (is_float && (is_nan(a) || is_nan(b)))) return false;
    // With a stretch of 4, a change of 0x1FFFFFFF passes, but 0x20000000 gives 2^31 and fails. The
    // product needs 64 bits.
    return std::abs(int64_t{b} - a) * stretch <= std::numeric_limits<int32_t>::max();
}

}  // namespace

// --- Recording

void Sh4IdleRound::begin(const Sh4Registers& regs) {
    start_ = regs;
    step_count_ = 0;
    accesses_.clear();
    timer_pc_.reset();
}

const Sh4Op& Sh4IdleRound::add_instruction(uint16_t word, uint32_t pc) {
    Step& step = steps_[step_count_++];
    step.pc = pc;
    return step.op = sh4_decode(word, pc);
}

void Sh4IdleRound::end_step(uint32_t pc) {
    if (!timer_pc_ && !accesses_.empty() && accesses_.back().timer_period != 0) timer_pc_ = pc;
}

// --- The rounds after it

int32_t Sh4IdleRound::count_alike(Sh4Core& core, int32_t length, int32_t most) {
    if (!memory_is_settled()) return 0;
    // Without a timer, equal registers and settled memory make every further round identical, so
    // no rerun is needed.
    if (!timer_pc_) return core.regs == start_ ? most : 0;

    end_ = core.regs;
    int32_t alike = 0;
    if (registers_are_settled(core)) {
        int32_t other = most + 1;
        // Binary search: `alike` has passed and `other` counts as failed. With most = 100, a pass
        // at 100 ends it at once; a failure leads to 50 next.
        for (int32_t next = most; other - alike > 1; next = alike + (other - alike) / 2) {
            const uint64_t cycles = static_cast<uint64_t>(next) * static_cast<uint64_t>(length);
            (goes_alike(core, cycles) ? alike : other) = next;
        }
    }
    core.regs = end_;
    return alike;
}

// Whether the next round finds in memory what this one did, where it does not store first.
bool Sh4IdleRound::memory_is_settled() {
    for (size_t i = 0; i < accesses_.size(); ++i) {
        Access& load = accesses_[i];
        if (load.stores || !load.memory) continue;
        const auto earlier = std::span(accesses_).first(i);
        // A load that follows a store to the same place gets the round's own value, so old memory
        // does not matter to it.
        load.finds_old = std::ranges::none_of(
            earlier, [&](const Access& access) { return access.stores && same_place(access, load); });
        if (load.finds_old && load_le_value(load.memory, load.size) != load.value) return false;
    }
    return true;
}

void Sh4IdleRound::begin_later(Sh4Core& core, uint64_t cycles) {
    core.regs = start_;
    cycles_later_ = cycles;
    next_access_ = 0;
    moved_loads_ = 0;
    astray_ = false;
}

// The same for registers. Runs the round again, to know them before each of its instructions.
bool Sh4IdleRound::registers_are_settled(Sh4Core& core) {
    begin_later(core, 0);
    uint64_t written = 0;
    kept_ = 0;
    for (Step& step : steps()) {
        step.before = core.regs;
        step.effects = sh4_effects(step.op, core.regs.fpscr);
        // This comes before the update of `written`, so that a register which one instruction both
        // reads and writes still counts as kept.
        kept_ |= step.effects.reads & ~written;
        written |= step.effects.writes;
        core.regs.pc = step.pc;
        sh4_instructions()[step.op.row].execute(core, step.op);
    }
    // Registers that the round never writes cannot change, so they need no comparison.
    kept_ &= written;
    return !differ(kept_, start_, end_);
}

// Whether the round that begins some cycles later goes the same way, and every one before it. That is sure
// when whatever differs has moved in one direction.
bool Sh4IdleRound::goes_alike(Sh4Core& core, uint64_t cycles_later) {
    begin_later(core, cycles_later);
    for (const Step& step : steps()) {
        const Sh4Instruction& row = sh4_instructions()[step.op.row];
        const bool copies = (step.effects.reads | step.effects.writes) & reg_memory;
        unsigned moved = 0;
        for (uint64_t rest = step.effects.reads & single_registers; rest != 0; rest &= rest - 1) {
            const int number = std::countr_zero(rest);
            const uint32_t then = word(step.before, number), now = word(core.regs, number);
            if (then == now) continue;
            ++moved;
            const bool is_float = (reg_fr0 * 0xFFFF) >> number & 1;
            if (!moves_steadily(then, now, is_float, copies ? 1 : row.stretch)) return false;
        }
        core.regs.pc = step.pc;
        row.execute(core, step.op);
        moved += std::exchange(moved_loads_, 0);
        // Two moving operands could make the result rise and then fall, even if each moves in one
        // direction.
        if (astray_ || moved > 1) return false;
        if (moved == 0) continue;
        // The result must be one number, and all of it.
        const uint64_t results = step.effects.writes & ~reg_memory;
        if (results > single_registers || (results & (results - 1)) != 0) return false;
        // A narrow copy drops the upper bits: as 0x1FF rises to 0x200, the byte stored falls from
        // 0xFF to 0.
        if (copies && accesses_[next_access_ - 1].size != 4) return false;
    }
    return !differ(kept_, core.regs, end_);
}

uint64_t Sh4IdleRound::load_later(uint32_t address) {
    const Access& load = accesses_[next_access_++];
    uint64_t value = load.value;
    astray_ |= address != load.address;
    if (load.timer_period != 0) {
        // Counts between both readings. With a period of 16, a recorded time of 40 and 100 cycles
        // more, this is 140 / 16 - 40 / 16 = 8 - 2 = 6.
        const uint64_t counts =
            (load.time + cycles_later_) / load.timer_period - load.time / load.timer_period;
        astray_ |= counts > value;  // it has begun again at the top
        value -= counts;
    }
    // Later stores override earlier ones. A store that only partly overlaps is not merged, so it
    // must have written its recorded value.
    for (const Access& store : std::span(accesses_).first(next_access_ - 1)) {
        if (!store.stores || !overlap(store, load)) continue;
        if (same_place(store, load))
            value = store.later_value;
        else
            astray_ |= store.later_value != store.value || value != load.value;
    }
    moved_loads_ += value != load.value;
    return value;
}

void Sh4IdleRound::store_later(uint32_t address, uint64_t value) {
    Access& store = accesses_[next_access_++];
    astray_ |= address != store.address;
    store.later_value = value;
    if (value == store.value) return;
    // A load that comes before the store finds the last round's.
    astray_ |= std::ranges::any_of(
        accesses_, [&](const Access& load) { return load.finds_old && overlap(load, store); });
}

}  // namespace ivra
