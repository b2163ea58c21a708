#include "machine/chips/c82/idle_skip.h"

#include <bit>
#include <cstring>

namespace ivra {

namespace {

uint64_t load_memory(const uint8_t* at) {
    uint64_t value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

}  // namespace

// --- While the round is recorded

void C82Round::begin(uint64_t time) {
    began_ = time;
    length_ = place_ = 0;
    is_spoiled_ = false;
    code_.clear();
    copies_.clear();
    memory_.clear();
    answers_.clear();
    timer_reads_ = 0;
}

void C82Round::begin_instruction(uint64_t time) {
    starts_[length_++] = static_cast<uint32_t>(time - began_);
}

// Records what the processor has read. The memory can change before the whole round is recorded. There is no
// need to look for such changes here, because reads_the_same() finds them before the loop is skipped.
void C82Round::read(uint32_t address, unsigned bytes, uint64_t value) {
    const uint32_t first = address & 7;
    const uint8_t* const at = chip_.readable_at(address, C82::mp_reach);
    if (!at && address < C82::board_address) return spoil();
    if (!at) {
        answers_.push_back({address, static_cast<uint8_t>(bytes), static_cast<uint8_t>(length_ - 1), value});
        return;
    }
    const uint64_t mask = ~uint64_t{0} >> (64 - 8 * bytes) << 8 * first;
    const uint64_t now = load_memory(at - first);
    if (!memory_.empty() && memory_.back().at == at - first && memory_.back().value == now)
        memory_.back().mask |= mask;
    else
        memory_.push_back({at - first, mask, now});
}

void C82Round::read_code(uint32_t address, unsigned bytes) {
    const uint8_t* const at = chip_.readable_at(address, C82::code_reach);
    if (!at) return spoil();
    for (const Code& code : code_) {
        if (at < code.at || at + bytes > code.at + code.bytes) continue;
        if (std::memcmp(at, &copies_[code.copy + (at - code.at)], bytes) != 0) spoil();
        return;
    }
    if (code_.empty() || at != code_.back().at + code_.back().bytes)
        code_.push_back({at, 0, static_cast<uint32_t>(copies_.size())});
    code_.back().bytes += bytes;
    copies_.insert(copies_.end(), at, at + bytes);
}

void C82Round::end(uint64_t time) {
    starts_[length_] = static_cast<uint32_t>(time - began_);
    began_ = time;
    board_changes_ = 0;
}

// --- While the round is skipped

// True if the round would read the same values again. The board is only read again if it may have changed
// since the last call.
bool C82Round::reads_the_same() {
    uint64_t differences = 0;
    for (const Memory& memory : memory_) differences |= (load_memory(memory.at) ^ memory.value) & memory.mask;
    if (differences != 0) return false;
    for (const Code& code : code_) {
        if (std::memcmp(code.at, &copies_[code.copy], code.bytes) != 0) return false;
    }
    if (answers_.empty() || board_changes_ == chip_.board_changes()) return true;
    for (const Answer& answer : answers_) {
        if (chip_.read_again(answer.address, answer.bytes, 0) != answer.value) return false;
    }
    board_changes_ = chip_.board_changes();
    return true;
}

void C82Round::go_on(uint64_t until) {
    if (until <= time()) return;
    const unsigned before = place_;
    const uint32_t period = starts_[length_];
    uint64_t rounds = 0, left = until - began_;
    if (left >= period) {
        rounds = left / period;
        left %= period;
        place_ = 0;
    }
    while (starts_[place_] < left) ++place_;
    if (place_ == length_) {
        place_ = 0;
        ++rounds;
    }
    began_ += rounds * period;
    for (const Answer& answer : answers_) {
        const uint64_t times = rounds + (place_ > answer.place) - (before > answer.place);
        if (times != 0) chip_.read_again(answer.address, answer.bytes, times);
    }
}

uint64_t C82Round::last_timer_read() const {
    const uint64_t this_time = timer_reads_ & ((uint64_t{1} << place_) - 1);
    const uint64_t reads = this_time != 0 ? this_time : timer_reads_;
    const uint64_t began = this_time != 0 ? began_ : began_ - starts_[length_];
    return began + starts_[63 - static_cast<unsigned>(std::countl_zero(reads))];
}

}  // namespace ivra
