#include <algorithm>
#include <limits>

#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

constexpr uint64_t never = std::numeric_limits<int64_t>::max();
constexpr uint32_t shortest_pause = 1 << 13, longest_pause = 1 << 20;  // cycles between two looks
constexpr int32_t worthwhile = 320;                                    // cycles to skip

std::optional<unsigned> timer_at(uint32_t address) {
    const uint32_t area = address >> 24;
    return area == 0xFF || area == 0x1F ? tcnt.channel_at(address & 0xFFFFFF) : std::nullopt;
}

}  // namespace

void Sh4Core::set_idle_skip(bool on) {
    idle_skip_ = on;
    look_soon();
}

void Sh4Core::look_soon() {
    next_look_ = idle_skip_ ? time() : never;
}

void Sh4Core::skip_cycles(int32_t cycles) {
    budget_ -= cycles;
    statistics_.cycles_skipped += static_cast<uint64_t>(cycles);
    statistics_.instructions_run -= static_cast<uint64_t>(cycles);
}

// Called when a slice begins.
void Sh4Core::look_at_known_place() {
    if (idle_skip_ && idle_places_.has(regs.pc) && !onchip.interrupt_due()) next_look_ = time();
}

// Programs that work are looked at more and more seldom.
void Sh4Core::look_for_waiting() {
    if (budget_ < worthwhile) {
        next_look_ = slice_end_;
        return;
    }
    const uint32_t pc = regs.pc;
    if (skip_rounds() >= worthwhile) {
        look_pause_ = shortest_pause;
        round_.for_each_pc([this](uint32_t at) { idle_places_.add(at); });
    } else {
        look_pause_ = std::clamp(2 * look_pause_, shortest_pause, longest_pause);
        idle_places_.doubt(pc);
    }
    next_look_ = time() + look_pause_;
}

// Interprets a round of the loop that the program is in, and takes the cycles of those that would go alike.
int32_t Sh4Core::skip_rounds() {
    const uint32_t pc = regs.pc;
    int32_t length = record_until(pc);
    // What follows from a timer is only settled where it is read.
    const uint32_t timer_pc = round_.timer_pc().value_or(pc);
    if (length != 0 && timer_pc != pc) length = record_until(timer_pc) ? record_until(timer_pc) : 0;
    if (length == 0) return 0;

    watching_ = Watching::LaterRound;
    const int32_t rounds = round_.count_alike(*this, length, budget_ / length);
    watching_ = Watching::Nothing;
    const int32_t skipped = std::max(rounds - 1, 0) * length;  // the last one runs
    skip_cycles(skipped);
    return skipped;
}

// The cycles up to an address; 0 when the program does not get there or does more than compute and wait.
int32_t Sh4Core::record_until(uint32_t end) {
    const int32_t start = budget_;
    round_.begin(regs);
    watching_ = Watching::Round;
    bool waits;
    do {
        waits = record_step();
    } while (waits && regs.pc != end);
    watching_ = Watching::Nothing;
    return waits ? start - budget_ : 0;
}

bool Sh4Core::record_step() {
    const uint32_t pc = regs.pc;
    const auto in_memory = [&](uint32_t at) { return memory_at(at) && at % 2 == 0; };
    if (budget_ <= 0 || round_.full() || (pc & 0x1FFFFFFF) == hook_ || !in_memory(pc)) return false;
    const Sh4Op& op = round_.add_instruction(load_le<uint16_t>(memory_at(pc)), pc);
    const Sh4Instruction& row = sh4_instructions()[op.row];
    const Sh4Op* slot = nullptr;
    if (sh4_has_slot(row.kind)) {
        if (!memory_at(pc + 2)) return false;
        slot = &round_.add_instruction(load_le<uint16_t>(memory_at(pc + 2)), pc + 2);
    }
    finish_step(pc, row.execute(*this, op), slot);
    round_.end_step(pc);
    return !attention_;
}

Sh4Flow Sh4Core::load_watched(uint32_t address, uint32_t size, uint64_t& value) {
    if (watching_ == Watching::LaterRound) {
        value = round_.load_later(address);
        return Sh4Flow::Next;
    }
    const uint64_t now = time();
    const uint8_t* const memory = address % size == 0 ? memory_at(address) : nullptr;
    uint32_t timer_period = 0;
    if (memory) {
        value = load_le_value(memory, size);
    } else {
        watching_ = Watching::Nothing;
        load_slow(address, size, value);
        watching_ = Watching::Round;
        const auto timer = timer_at(address);
        if (timer && onchip.timer_counts(*timer)) timer_period = onchip.timer_period(*timer);
        const bool waits = timer ? turn_analysis_ : page(address).repeatable;
        // Any access of a device asks for a look around; here only what the look would find counts.
        attention_ = !waits || slice_over_ || drop_blocks_ || run_state_ != RunState::Running ||
                     onchip.interrupt_due();
    }
    round_.add_access({address, size, value, memory, false, timer_period, now});
    return Sh4Flow::Next;
}

Sh4Flow Sh4Core::store_watched(uint32_t address, uint32_t size, uint64_t value) {
    if (watching_ == Watching::LaterRound) {
        round_.store_later(address, value);
        return Sh4Flow::Next;
    }
    watching_ = Watching::Nothing;
    store_slow(address, size, value);
    watching_ = Watching::Round;
    const bool in_memory = address % size == 0 && memory_at(address) && page(address).writable;
    attention_ |= !in_memory;
    round_.add_access({address, size, value, memory_at(address), true});
    return Sh4Flow::Next;
}

}  // namespace ivra
