#include "machine/chips/sh4/idle/round.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <utility>

#include "base/bytes.h"
#include "machine/chips/sh4/integer.h"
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

constexpr uint64_t single_registers = reg_bank - 1;

uint32_t word(const Sh4Registers& regs, int number) {
    return reinterpret_cast<const uint32_t*>(&regs)[number];
}

void for_each_single(uint64_t set, auto function) {
    for (uint64_t rest = set & single_registers; rest != 0; rest &= rest - 1)
        function(std::countr_zero(rest));
}

bool differ(uint64_t set, const Sh4Registers& a, const Sh4Registers& b) {
    bool found = (set & reg_bank && a.bank != b.bank) || (set & reg_xf && a.xf != b.xf);
    for_each_single(set, [&](int number) { found |= word(a, number) != word(b, number); });
    return found;
}

// True if an instruction's result only rises or only falls while an operand changes from `from` to `to`.
// False if the result may wrap around.
bool moves_steadily(uint32_t from, uint32_t to, bool is_float, uint32_t most_change) {
    const auto a = static_cast<int32_t>(from), b = static_cast<int32_t>(to);
    const auto is_nan = [](int32_t bits) { return std::isnan(std::bit_cast<float>(bits)); };
    if ((a ^ b) < 0 || most_change == 0 || (is_float && (is_nan(a) || is_nan(b)))) return false;
    return std::abs(int64_t{b} - a) * most_change <= std::numeric_limits<int32_t>::max();
}

}  // namespace

// --- Recording

void Sh4IdleRound::begin(const Sh4Registers& regs, uint64_t time) {
    start_ = regs;
    start_time_ = time;
    step_count_ = 0;
    operands_.clear();
    accesses_.clear();
    timer_pc_.reset();
    read_first_ = counted_ = calculated_ = 0;
}

const Sh4Op& Sh4IdleRound::add_instruction(uint16_t code, uint32_t pc, const Sh4Registers& regs) {
    Step& step = steps_[step_count_++];
    step.pc = pc;
    step.op = sh4_decode(code, pc);
    step.effects = sh4_effects(step.op, regs.fpscr);
    for_each_single(step.effects.reads, [&](int number) { operands_.push_back(word(regs, number)); });
    const auto execute = sh4_instructions()[step.op.row].execute;
    const bool counts = execute == dt || execute == on_n_and_imm<add>;
    const uint64_t counter = counts ? 1ull << step.op.n : 0;
    read_first_ |= step.effects.reads & ~(counted_ | calculated_);
    counted_ |= counter;
    calculated_ |= step.effects.writes & ~(counter | reg_memory);
    return step.op;
}

void Sh4IdleRound::add_access(Access access) {
    access.finds_old =
        !access.stores && access.memory && std::ranges::none_of(accesses_, [&](const Access& earlier) {
            return earlier.stores && same_place(earlier, access);
        });
    accesses_.push_back(access);
}

void Sh4IdleRound::end_step(uint32_t pc) {
    if (!timer_pc_ && !accesses_.empty() && accesses_.back().timer_period != 0) timer_pc_ = pc;
}

// --- Predicting the next rounds

bool Sh4IdleRound::closes(const Sh4Registers& now) const {
    return !differ(kept() & ~counters(), start_, now) &&
           std::ranges::all_of(accesses_, [](const Access& load) {
               return !load.finds_old || load_le_value(load.memory, load.size) == load.value;
           });
}

int32_t Sh4IdleRound::count_repeats(Sh4Core& core, int32_t length, int32_t most) {
    end_ = core.regs;
    int32_t same = 0, other = most + 1;
    for (int32_t next = most; other - same > 1; next = same + (other - same) / 2)
        (repeats(core, length, next) ? same : other) = next;
    core.regs = end_;
    return same;
}

void Sh4IdleRound::count_on(Sh4Registers& regs, int32_t rounds) const {
    for_each_single(counters(),
                    [&](int n) { regs.r[n] += static_cast<uint32_t>(rounds) * (end_.r[n] - start_.r[n]); });
}

void Sh4IdleRound::begin_later(Sh4Core& core, int32_t length, int32_t rounds) {
    core.regs = start_;
    count_on(core.regs, rounds);
    cycles_later_ = static_cast<uint64_t>(length) * static_cast<uint64_t>(rounds);
    next_access_ = 0;
    moved_loads_ = 0;
    differs_ = false;
}

// True if the next `rounds` rounds take the same branches and access the same addresses as the recorded
// round. False if this is not certain.
//
// It is enough to run the last of these rounds. Suppose that a counter rises from 1 in the recorded round to
// 100 in the last round. If both rounds take the same branches, the rounds with 2 to 99 do so as well. This
// is only certain if no value both rises and falls on the way, so the function checks this, too.
bool Sh4IdleRound::repeats(Sh4Core& core, int32_t length, int32_t rounds) {
    begin_later(core, length, rounds);
    const uint32_t* operand = operands_.data();
    for (const Step& step : steps()) {
        const Sh4Instruction& row = sh4_instructions()[step.op.row];
        const bool copies = (step.effects.reads | step.effects.writes) & reg_memory;
        unsigned moved = 0;
        bool steady = true;
        for_each_single(step.effects.reads, [&](int number) {
            const uint32_t then = *operand++, now = word(core.regs, number);
            if (then == now) return;
            ++moved;
            const bool is_float = (reg_fr0 * 0xFFFF) >> number & 1;
            steady &= moves_steadily(then, now, is_float, copies ? 1 : row.most_change);
        });
        if (!steady) return false;
        core.regs.pc = step.pc;
        row.execute(core, step.op);
        moved += std::exchange(moved_loads_, 0);
        if (differs_ || moved > 1) return false;
        if (moved == 0) continue;
        // If an operand has changed since the recorded round, the instruction must not write to more than one
        // register, because moves_steadily() only covers a single result. T does not count: DT changes Rn and
        // T, but T only depends on the new Rn.
        const uint64_t results = step.effects.writes & ~(reg_memory | reg_t);
        if (results > single_registers || (results & (results - 1)) != 0) return false;
        if (copies && accesses_[next_access_ - 1].size != 4) return false;
    }
    bool turns = false;  // true if a counter has changed its sign
    for_each_single(counters(), [&](int n) { turns |= (core.regs.r[n] ^ end_.r[n]) >> 31; });
    return !turns && !differ(kept() & ~counters(), core.regs, end_);
}

uint64_t Sh4IdleRound::load_later(uint32_t address) {
    const Access& load = accesses_[next_access_++];
    uint64_t value = load.value;
    differs_ |= address != load.address;
    if (load.timer_period != 0) {
        const uint64_t counts =
            (load.time + cycles_later_) / load.timer_period - load.time / load.timer_period;
        differs_ |= counts > value;  // the timer has underflowed
        value -= counts;
    }
    for (const Access& store : std::span(accesses_).first(next_access_ - 1)) {
        if (!store.stores || !overlap(store, load)) continue;
        if (same_place(store, load))
            value = store.later_value;
        else
            differs_ |= store.later_value != store.value || value != load.value;
    }
    moved_loads_ += value != load.value;
    return value;
}

void Sh4IdleRound::store_later(uint32_t address, uint64_t value) {
    Access& store = accesses_[next_access_++];
    differs_ |= address != store.address;
    store.later_value = value;
    if (value == store.value) return;
    // The value has changed since the recorded round. This makes a difference if the loop loads it again in
    // its next round.
    differs_ |= std::ranges::any_of(
        accesses_, [&](const Access& load) { return load.finds_old && overlap(load, store); });
}

}  // namespace ivra
