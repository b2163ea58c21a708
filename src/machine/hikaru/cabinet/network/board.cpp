// The network board's time, interrupts and frames.
#include "machine/hikaru/cabinet/network/board.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace ivra::hikaru {

void NetBoard837_13404::reset() {
    running_ = false;
    ram_ = {};
    banks_ = {};
    bank_ = 0;
    comm_registers_ = {};
    host_registers_ = {};
    mailboxes_ = {};
    control_ = 0;
    receive_address_ = receive_limit_ = send_address_ = send_length_ = 0;
    armed_ = false;
    send_end_ = never;
    timer_delay_ = 0;
    timer_fired_ = false;
    // The time goes on through a reset, so the timer begins a new period at the current time
    // instead of 0.
    timer_base_ = time();
    timer_event_ = time() + timer_period;
    arrivals_.clear();
    waiting_.clear();
    pending_ = 0;
    update_level();
}

// Called when the 68000 comes out of reset.
void NetBoard837_13404::start() {
    waiting_.clear();
    const uint64_t now = time();
    core_.reset();
    // The core's cycles are the board's clock, so they are set to the time from before the core's
    // reset.
    core_.cycles = now;
    timer_delay_ = 0;
    timer_fired_ = false;
    timer_base_ = now;
    timer_event_ = now + timer_period;
    // Drops all earlier requests and starts the program with a timer interrupt pending.
    pending_ = Timer;
    update_level();
}

// --- Time

uint64_t NetBoard837_13404::next_event() const {
    // The first arrival is the earliest because deliver() keeps the list in order of time.
    const uint64_t arrival = arrivals_.empty() ? never : arrivals_.front().time;
    return std::min({timer_event_, send_end_, arrival});
}

void NetBoard837_13404::run(uint64_t until) {
    busy_ = false;
    while (time() < until) {
        // Stops at the next event, so that each event is handled close to its time, even if
        // `until` is far away.
        run_processor(until);
        take_arrivals();
        if (time() >= timer_event_) fire_timer();
        if (time() >= send_end_) {
            send_end_ = never;
            request(Sent);
        }
    }
    drop_old_frames();
}

// Runs the 68000 until the next event or `until`, whichever comes first.
void NetBoard837_13404::run_processor(uint64_t until) {
    // Worked out again for each instruction, since an instruction can start a send or move the
    // timer and so bring the next event forward.
    const auto end = [&] { return std::min(until, next_event()); };
    if (!running_) {
        // Without a program, the clock jumps to the next event. max() keeps it from going back if
        // that event is already due.
        core_.cycles = std::max(time(), end());
        return;
    }
    while (time() < end()) {
        if (skips_waiting_) {
            core_.cycles += idle_loop_finder_.skip(core_.regs, time(), end,
                                                   [&](uint16_t address) { return ram_[address]; });
        }
        core_.step();
    }
}

// --- Interrupts

void NetBoard837_13404::request(Interrupt interrupt) {
    pending_ |= interrupt;
    update_level();
}

void NetBoard837_13404::withdraw(Interrupt interrupt) {
    pending_ &= ~interrupt;
    update_level();
}

void NetBoard837_13404::update_level() {
    // The highest requested bit gives the level. With Mailbox and Timer pending, the bits are
    // 0x24, so the level is 5.
    core_.set_level(pending_ ? static_cast<uint8_t>(std::bit_width(pending_) - 1) : 0);
    idle_loop_finder_.disturb();
}

// --- The timer. In each period, it fires after a delay that the program has set.

void NetBoard837_13404::schedule_timer() {
    const uint64_t delay = (timer_delay_ & 0x7FFF) * 5u;
    // Takes the start of the current period and adds the delay. If 200,000 cycles have passed
    // since the base, the period began at 163,840. A delay of 1000 units then gives 168,840, which
    // is over, so the timer fires one period later, at 332,680. The result is always 1 to
    // `timer_period` cycles ahead, as visit_state() demands.
    timer_event_ = time() - (time() - timer_base_) % timer_period + delay;
    if (timer_event_ <= time()) timer_event_ += timer_period;
}

void NetBoard837_13404::restart_timer() {
    // If the timer hasn't fired since the last restart, its interrupt is requested now, so no
    // restart goes by without one.
    if (!std::exchange(timer_fired_, false)) request(Timer);
    timer_base_ = time();
    schedule_timer();
}

void NetBoard837_13404::fire_timer() {
    timer_fired_ = true;
    request(Timer);
    schedule_timer();
}

// --- Frames

void NetBoard837_13404::send() {
    NetFrame frame{.bytes = std::vector<uint8_t>(send_length_), .start = time()};
    frame.end = frame.start + wire_time(send_length_);
    uint16_t address = send_address_;
    // The 16-bit address wraps from the end of the bank to its start. The bytes are copied at
    // once, so later writes to the bank don't change the frame.
    for (uint8_t& byte : frame.bytes) byte = banks_[bank_][address++];
    ++counters_.sent;
    // Set even without a link, so the program still gets its Sent interrupt. A frame of 100 bytes
    // takes 816 cycles.
    send_end_ = frame.end;
    if (link) link->send(std::move(frame));
}

void NetBoard837_13404::deliver(NetFrame frame, uint64_t delay) {
    if (arrivals_.size() == most_frames) {
        ++counters_.lost_waiting;
        return;
    }
    const uint64_t earliest = arrivals_.empty() ? 0 : arrivals_.back().time;
    // A frame due at 4800 behind one due at 5000 also arrives at 5000. next_event() and
    // take_arrivals() rely on this order.
    arrivals_.push_back({std::move(frame.bytes), std::max(frame.end + delay, earliest)});
}

void NetBoard837_13404::take_arrivals() {
    const auto under_way =
        std::ranges::find_if(arrivals_, [&](const TimedFrame& frame) { return frame.time > time(); });
    for (auto frame = arrivals_.begin(); frame != under_way; ++frame) {
        // receive() clears `armed_`, so if several frames are due, only the first is delivered and
        // the others wait.
        if (armed_) {
            receive(*frame);
        } else if (!running_) {
            ++counters_.lost_in_reset;
        } else {
            ++counters_.waited;
            waiting_.push_back({std::move(frame->bytes), time()});
        }
    }
    arrivals_.erase(arrivals_.begin(), under_way);
}

// Called when the 68000 is ready for a frame. If frames are already waiting, delivers the oldest frame.
void NetBoard837_13404::arm() {
    armed_ = true;
    // Must come before the delivery, or the program could get a frame that has waited too long.
    drop_old_frames();
    if (waiting_.empty()) return;
    receive(waiting_.front());
    waiting_.erase(waiting_.begin());
}

void NetBoard837_13404::disarm() {
    armed_ = false;
    withdraw(Received);
}

void NetBoard837_13404::receive(const TimedFrame& frame) {
    uint16_t address = receive_address_;
    // A frame longer than the limit is cut off, but still counts as received.
    const size_t count = std::min<size_t>(frame.bytes.size(), receive_limit_);
    for (size_t i = 0; i < count; ++i) banks_[bank_][address++] = frame.bytes[i];
    ++counters_.received;
    armed_ = false;
    request(Received);
}

void NetBoard837_13404::drop_old_frames() {
    const auto kept = std::ranges::find_if(
        waiting_, [&](const TimedFrame& frame) { return time() - frame.time <= longest_wait; });
    counters_.lost_waiting += static_cast<uint64_t>(kept - waiting_.begin());
    waiting_.erase(waiting_.begin(), kept);
}

void NetBoard837_13404::shift_frames(uint64_t by) {
    for (auto* frames : {&arrivals_, &waiting_}) {
        // visit_frames() passes the negated time, which works because unsigned addition wraps
        // around. Frames that are already waiting then have times that are negative when read as
        // signed.
        for (TimedFrame& frame : *frames) frame.time += by;
    }
}

}  // namespace ivra::hikaru
