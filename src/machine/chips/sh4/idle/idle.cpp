#include <algorithm>
#include <limits>

#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

constexpr uint64_t never = std::numeric_limits<int64_t>::max();
// Cycles until the core looks for an idle loop again.
constexpr uint32_t shortest_pause = 1 << 13, longest_pause = 1 << 23;
constexpr int32_t worthwhile = 320;  // skipping fewer cycles is not worth the search
constexpr unsigned most_doubts = 8;  // the search gives up after this many signs that the program is busy

std::optional<unsigned> timer_at(uint32_t address) {
    const uint32_t area = address >> 24;
    return area == 0xFF || area == 0x1F ? tcnt.channel_at(address & 0xFFFFFF) : std::nullopt;
}

}  // namespace

void Sh4Core::set_idle_skip(bool on) {
    idle_skip_ = on;
    idle_loop_.round = 0;
    look_soon();
}

void Sh4Core::look_soon() {
    next_look_ = idle_skip_ ? time() : never;
}

// Makes the core search for an idle loop a little sooner. Called when the program reads from a device,
// because it is slow to emulate a loop that waits for a device.
void Sh4Core::look_earlier() {
    constexpr uint64_t cycles = 100;
    next_look_ = std::max(next_look_, cycles) - cycles;
}

void Sh4Core::skip_cycles(int32_t cycles) {
    budget_ -= cycles;
    statistics_.cycles_skipped += static_cast<uint64_t>(cycles);
    statistics_.instructions_run -= static_cast<uint64_t>(cycles);
}

// Called when a slice begins.
void Sh4Core::look_at_known_idle_loop() {
    if (run_state_ != RunState::Running || onchip.interrupt_due()) return;
    if (is_in_idle_loop()) {
        skip_rounds(idle_loop_.round, (budget_ - 1) / idle_loop_.round);
        next_look_ = slice_end_ + shortest_pause;
    } else if (idle_skip_ && idle_places_.has(regs.pc)) {
        next_look_ = time();
    }
}

// Looks for an idle loop. The longer a program is busy, the less often this is called.
void Sh4Core::look_for_idle_loop() {
    if (budget_ < worthwhile) {
        next_look_ = slice_end_;
        return;
    }
    const uint32_t pc = regs.pc;
    const bool whole_slice = budget_ == slice_;
    const bool known = idle_places_.has(pc);
    if (skip_idle_loop()) {
        // If this loop is new, search again soon. For a known loop, this is unnecessary, because the core
        // checks for known loops whenever a slice begins.
        if (!known) look_pause_ = shortest_pause;
        round_.for_each_pc([this](uint32_t at) { idle_places_.add(at); });
    } else if (budget_ <= 0 && !whole_slice) {
        next_look_ = slice_end_;  // too little of the slice was left to find a loop
        return;
    } else {
        look_pause_ = std::clamp(2 * look_pause_, shortest_pause, longest_pause);
        idle_places_.doubt(pc);
    }
    next_look_ = time() + look_pause_;
}

// Interprets the program until it has completed one round of a loop. Skips the next rounds if they would do
// the same. Returns false if there was nothing to skip.
bool Sh4Core::skip_idle_loop() {
    unsigned doubts = 0;
    uint32_t home = begin_round();
    while (doubts < most_doubts && record_until(home)) {
        const int32_t length = round_.length(time());
        if (round_.timer_pc().value_or(home) != home) {
            // Let each round begin with the instruction that reads the timer. Otherwise, a register could
            // contain the timer's previous count when a round begins. This count is different in every round,
            // so the program would seem to be busy.
            if (!record_until(*round_.timer_pc())) return false;
            home = begin_round();
        } else if (!round_.closes(regs)) {
            // Some values have changed, so the program may be busy. But if PR has also changed, this is only
            // another call of the same subroutine, and the round is not over yet.
            doubts += regs.pr == round_.start().pr;
        } else if (round_.changes_nothing()) {
            skip_rounds(length, (budget_ - 1) / length);
            enter_idle_loop(length);
            return true;
        } else if (const int32_t repeats = count_repeats(length); repeats * length > worthwhile) {
            round_.count_on(regs, repeats - 1);  // the program still runs the last of these rounds
            skip_rounds(length, repeats - 1);
            return true;
        } else if (repeats == 0) {
            ++doubts;
        } else {
            // This is a delay loop that is too short to skip. But it may be part of a longer idle loop, so
            // run to the end of the delay and continue the search there.
            doubts += most_doubts / 2;
            if (!record_for((repeats + 1) * length)) return false;
            home = begin_round();
        }
    }
    return false;
}

uint32_t Sh4Core::begin_round() {
    round_.begin(regs, time());
    return regs.pc;
}

int32_t Sh4Core::count_repeats(int32_t length) {
    watching_ = Watching::LaterRound;
    const int32_t rounds = round_.count_repeats(*this, length, std::max(budget_ - 1, 0) / length);
    watching_ = Watching::Nothing;
    return rounds;
}

void Sh4Core::skip_rounds(int32_t length, int32_t rounds) {
    if (rounds > 0) skip_cycles(rounds * length);
}

// --- From slice to slice

void Sh4Core::enter_idle_loop(int32_t round) {
    idle_loop_.round = round;
    idle_loop_.generation = generation_;
    idle_loop_.places.clear();
    for (const Sh4IdleRound::Access& access : round_.accesses())
        idle_loop_.places.push_back({access.address, access.size, access.memory ? 0 : access.value});
    std::ranges::sort(idle_loop_.places);
    const auto repeated = std::ranges::unique(idle_loop_.places);
    idle_loop_.places.erase(repeated.begin(), repeated.end());
}

// Called when a slice ends. The program may be in the middle of a round.
void Sh4Core::leave_idle_loop() {
    if (idle_loop_.round == 0) return;
    idle_loop_.regs = regs;
    for (Sh4IdleLoop::Place& place : idle_loop_.places) {
        if (const uint8_t* memory = memory_at(place.address)) place.value = load_le_value(memory, place.size);
    }
}

bool Sh4Core::is_in_idle_loop() {
    if (idle_loop_.round == 0) return false;
    const bool as_it_was = idle_loop_.generation == generation_ && idle_loop_.regs == regs &&
                           std::ranges::all_of(idle_loop_.places, [this](const Sh4IdleLoop::Place& place) {
                               return try_read(place.address, place.size) == place.value;
                           });
    if (!as_it_was) idle_loop_.round = 0;
    return as_it_was;
}

// --- Rounds

// Records steps until PC is `end`. False if the recording has to stop earlier, for example because the
// program writes to a device.
bool Sh4Core::record_until(uint32_t end) {
    do {
        if (!record_step()) return false;
    } while (regs.pc != end);
    return true;
}

bool Sh4Core::record_for(int32_t cycles) {
    round_.begin(regs, time());
    while (round_.length(time()) < cycles) {
        if (!record_step()) return false;
    }
    return true;
}

bool Sh4Core::record_step() {
    const uint32_t pc = regs.pc;
    const auto in_memory = [&](uint32_t at) { return memory_at(at) && at % 2 == 0; };
    const auto add = [&](uint32_t at) -> const Sh4Op& {
        return round_.add_instruction(load_le<uint16_t>(memory_at(at)), at, regs);
    };
    if (budget_ <= 0 || round_.full() || (pc & 0x1FFFFFFF) == hook_ || !in_memory(pc)) return false;
    watching_ = Watching::Round;
    const Sh4Op& op = add(pc);
    const Sh4Flow flow = sh4_instructions()[op.row].execute(*this, op);
    const bool has_slot = flow == Sh4Flow::SlotJump && memory_at(pc + 2);
    finish_step(pc, flow, has_slot ? &add(pc + 2) : nullptr);
    watching_ = Watching::Nothing;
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
        const bool waits = timer ? timer_idle_skip_ : page(address).repeatable;
        // Most accesses to devices set attention_. Clear it again unless there is a real reason to stop.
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
