#include "machine/chips/arm7/idle.h"

#include <algorithm>

#include "machine/chips/arm7/arm7.h"

namespace ivra {

uint32_t Arm7Idle::begin_run(uint32_t cycles) {
    if (cycles == 0) return 0;
    uint32_t spent = 0;
    if (round_cycles_ != 0 && is_as_before()) {
        ++runs_waited_;
    } else {
        // The search for an idle loop was worthwhile if the program stayed in the loop for this many runs.
        constexpr uint32_t worthwhile = 4;
        if (round_cycles_ != 0 && runs_waited_ < worthwhile) look_again_later();
        round_cycles_ = 0;
        if (pause_ != 0) {
            --pause_;
            return 0;
        }
        spent = look_for_round(cycles);
        if (round_cycles_ == 0) {
            look_again_later();
            return spent;
        }
        if (spent >= cycles) return spent;
    }
    const uint32_t rounds = (cycles - 1 - spent) / round_cycles_;
    arm_.instructions += rounds * round_instructions_;
    return spent + rounds * round_cycles_;
}

void Arm7Idle::end_run() {
    if (round_cycles_ == 0) return;
    before_ = arm_.regs;
    for (Place& place : places_) place.value = value_at(place.address, place.bytes);
}

// Delays the next search for an idle loop. Each failure makes the delay longer: 0, 1, 2, 4 runs and so on.
void Arm7Idle::look_again_later() {
    constexpr uint32_t longest = 1024;
    pause_ = next_pause_;
    next_pause_ = std::clamp(2 * next_pause_, 1u, longest);
}

// Runs single steps until the program has completed a round. Gives up after half of the run's cycles, because
// skipping the rest would no longer save much time.
uint32_t Arm7Idle::look_for_round(uint32_t cycles) {
    const uint32_t mode = arm_.regs.mode();
    if (mode == arm7::fiq || mode == arm7::irq) return 0;
    uint32_t spent = 0, round_began = 0;
    uint64_t instructions_before = arm_.instructions;
    begin_round();
    arm_.watcher = this;
    while (spent < cycles / 2 && !does_more_) {
        spent += arm_.step();
        if (arm_.regs.r[15] != before_.r[15] || does_more_) continue;
        if (is_as_before()) {
            round_cycles_ = spent - round_began;
            round_instructions_ = arm_.instructions - instructions_before;
            runs_waited_ = next_pause_ = 0;
            break;
        }
        begin_round();
        round_began = spent;
        instructions_before = arm_.instructions;
    }
    arm_.watcher = nullptr;
    return spent;
}

void Arm7Idle::begin_round() {
    before_ = arm_.regs;
    places_.clear();
    does_more_ = false;
}

bool Arm7Idle::is_as_before() const {
    return arm_.regs == before_ && std::ranges::all_of(places_, [this](const Place& place) {
               return value_at(place.address, place.bytes) == place.value;
           });
}

uint32_t Arm7Idle::value_at(uint32_t address, unsigned bytes) const {
    const uint64_t value = address < arm_.ram_limit()
                               ? load_le_value(&arm_.ram()[address % arm_.ram().size()], bytes)
                               : arm_.peek_device(address, bytes);
    return static_cast<uint32_t>(value & ~uint64_t{0} >> (64 - bytes * 8));
}

// --- What the ARM7 does in a round

void Arm7Idle::touch(uint32_t address, unsigned bytes, uint32_t value) {
    constexpr size_t most_places = 64;
    const auto known = std::ranges::find_if(
        places_, [&](const Place& place) { return place.address == address && place.bytes == bytes; });
    if (known == places_.end())
        places_.push_back({address, bytes, value});
    else
        does_more_ |= address >= arm_.ram_limit() && known->value != value;
    does_more_ |= places_.size() > most_places;
}

void Arm7Idle::fetched(uint32_t address, uint32_t word, bool) {
    touch(address, 4, word);
}

void Arm7Idle::read(uint32_t address, unsigned bytes, uint32_t value) {
    touch(address, bytes, value);
}

void Arm7Idle::writes(uint32_t address, unsigned bytes, uint32_t) {
    does_more_ |= address >= arm_.ram_limit();
    if (!does_more_) touch(address, bytes, value_at(address, bytes));
}

}  // namespace ivra
