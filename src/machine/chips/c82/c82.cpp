#include "machine/chips/c82/c82.h"

#include <algorithm>

#include "base/state.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/pp.h"
#include "machine/chips/c82/tc.h"

namespace ivra {

namespace {

constexpr uint64_t longest_slice = 16;

// The addresses of the RAM's eight blocks of 4 KB. Depending on its C82::Reach, an access can reach the first
// six blocks, the first seven or all of them.
constexpr uint32_t ram_blocks[] = {
    0x00000000, 0x00001000,  // data of PP0 and of PP1
    0x00008000, 0x00009000,  // more data of PP0 and of PP1
    0x01000000, 0x01001000,  // parameters of PP0 and of PP1
    0x01010000,              // parameters of the MP
    0x01810000               // only for the MP
};

}  // namespace

C82::C82(C82Bus& bus)
    : bus_(bus),
      mp_(std::make_unique<Mp>(*this)),
      tc_(std::make_unique<Tc>(*this)),
      pp_{std::make_unique<Pp>(*this, 0), std::make_unique<Pp>(*this, 1)} {
    blocks_.fill(ram_.size());
    uint16_t begin = 0;
    for (const uint32_t address : ram_blocks) {
        blocks_[address >> 12] = begin;
        begin += 0x1000;
    }
    set_shortcuts({});
    reset();
}

C82::~C82() = default;

void C82::map_ram(uint32_t address, std::span<uint8_t> bytes) {
    map_rom(address, bytes);
    for (size_t at = 0; at < bytes.size(); at += 0x100000) pages_[(address + at) >> 20].writable = &bytes[at];
}

void C82::map_rom(uint32_t address, std::span<const uint8_t> bytes) {
    for (size_t at = 0; at < bytes.size(); at += 0x100000)
        pages_[(address + at) >> 20] = {&bytes[at], nullptr};
    mp_->program_moved();
    for (const auto& pp : pp_) pp->program_moved();
}

void C82::reset() {
    ram_ = {};
    mp_->reset();
    tc_->reset();
    for (const auto& pp : pp_) pp->reset();
}

void C82::run_until(uint64_t time) {
    // Since the last run, the board may have received new inputs, or asked for a packet.
    change_board();
    tc_->run_until(time_);
    mp_->idle_skip().begin_run();
    for (const auto& pp : pp_) pp->begin_run();
    while (time_ < time) {
        if (time_ >= next_board_change_) next_board_change_ = change_board().advance(time_);
        slice_end_ = end_of_slice(time);
        mp_->run_until(slice_end_);
        for (const auto& pp : pp_) pp->take_turn(slice_end_);
        time_ = slice_end_;
        if (tc_->next_event() <= time_) change_board().advance(time_);
        tc_->run_until(time_);
    }
    mp_->idle_skip().end_run();
    for (const auto& pp : pp_) pp->end_run();
    bus_.advance(time_);
}

// Returns the end of the next slice. The slice is longer than usual if all processors are waiting or stopped.
uint64_t C82::end_of_slice(uint64_t latest) {
    const uint64_t end =
        std::min({latest, next_board_change_, tc_->next_event(), mp_->next_timer_interrupt()});
    const auto is_quiet = [](const auto& pp) { return pp->is_stopped() || pp->idle_skip().waits(); };
    uint64_t cycles = longest_slice;
    if (end > time_ + longest_slice && mp_->idle_skip().waits() && std::ranges::all_of(pp_, is_quiet)) {
        uint64_t quiet = mp_->idle_skip().waits_until();
        for (const auto& pp : pp_) {
            if (!pp->is_stopped()) quiet = std::min(quiet, pp->idle_skip().waits_until());
        }
        if (quiet > time_ + longest_slice) cycles = (quiet - time_) / longest_slice * longest_slice;
    }
    return std::clamp(end, time_ + 1, time_ + cycles);
}

C82Bus& C82::change_board() {
    mp_->idle_skip().report_skipped_reads();
    for (const auto& pp : pp_) pp->idle_skip().report_skipped_reads();
    ++board_changes_;
    next_board_change_ = 0;
    return bus_;
}

void C82::set_shortcuts(Shortcuts shortcuts) {
    mp_->idle_skip().switch_on(shortcuts.waiting);
    for (const auto& pp : pp_) pp->idle_skip().switch_on(shortcuts.waiting);
    mp_->set_translation(shortcuts.mp_translated);
    for (const auto& pp : pp_) pp->set_translation(shortcuts.pps_translated);
}

void C82::begin_frame() {
    mp_->interrupt(c82_mp::int_frame);
}

void C82::request_xpt(unsigned number) {
    tc_->request_xpt(number);
}

bool C82::xpt_requested() const {
    return tc_->xpt_requested();
}

template <class Visitor>
void C82::visit_state(Visitor& v) {
    v(ram_, time_);
    if (v.keeps()) slice_end_ = time_;
    v(*mp_, *tc_, *pp_[0], *pp_[1]);
}
template void C82::visit_state(StateWriter&);
template void C82::visit_state(StateReader&);

}  // namespace ivra
