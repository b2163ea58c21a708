#include "machine/hikaru/cabinet/network/runner.h"

#include <algorithm>
#include <utility>

namespace ivra::hikaru {

namespace {

using namespace std::chrono_literals;

// The longest pauses between two runs of the board. While the program exchanges data with the SH-4s, the
// pauses are shorter.
constexpr auto busy_wait = 100us, quiet_wait = 250us;

// The most cycles that the board runs in one step. Between two steps, other threads can access the board.
constexpr uint64_t longest_step = 1000;

}  // namespace

// --- The previous cabinet's clock

uint64_t SenderClock::begin_of(uint64_t start, uint64_t arrived) {
    const auto offset = static_cast<int64_t>(arrived - start);
    offsets_.push_back(offset);
    if (offsets_.size() > most_offsets) offsets_.pop_front();

    std::vector<int64_t> sorted(offsets_.begin(), offsets_.end());
    std::ranges::sort(sorted);
    // How much longer a frame took than the fastest frame. The subtraction is unsigned, because a signed
    // subtraction could overflow if a frame has invalid times.
    const auto lateness = [&](int64_t of) {
        return static_cast<uint64_t>(of) - static_cast<uint64_t>(sorted[0]);
    };
    const uint64_t allowance = std::min(lateness(sorted[sorted.size() * 9 / 10]), longest_delay);
    return arrived + (allowance - std::min(allowance, lateness(offset)));
}

// --- The thread

NetBoardRunner::NetBoardRunner(NetBoard837_13404& board) : board_(board), start_time_(board.time()) {}

void NetBoardRunner::stop() {
    {
        const std::lock_guard hold(lock_);
        stopping_ = true;
    }
    wake_.notify_one();
    if (thread_.joinable()) thread_.join();
}

// Threads take turns, because a waiting thread holds board_queue_. Otherwise, the board's own thread would
// often lock board_lock_ again before the waiting thread wakes up.
std::unique_lock<std::mutex> NetBoardRunner::hold_board() {
    const std::lock_guard next(board_queue_);
    return std::unique_lock(board_lock_);
}

void NetBoardRunner::add(Arrival arrival) {
    {
        const std::lock_guard hold(lock_);
        if (arrivals_.size() >= most_arrivals && !arrival.begins_connection) return;
        arrivals_.push_back(std::move(arrival));
    }
    wake_.notify_one();
}

void NetBoardRunner::run() {
    std::unique_lock hold(lock_);
    while (!stopping_) {
        std::vector<Arrival> arrived = std::exchange(arrivals_, {});
        hold.unlock();
        for (Arrival& arrival : arrived) translate_times(arrival);
        const Clock::time_point next = run_board(std::move(arrived));
        hold.lock();
        wake_.wait_until(hold, next, [&] { return stopping_ || !arrivals_.empty(); });
    }
}

void NetBoardRunner::translate_times(Arrival& arrival) {
    if (arrival.begins_connection) {
        sender_clock_ = {};
        return;
    }
    NetFrame& frame = arrival.frame;
    const uint64_t duration =
        std::min(frame.end - frame.start, NetBoard837_13404::wire_time(frame.bytes.size()));
    frame.start = sender_clock_.begin_of(frame.start, board_time(arrival.time));
    frame.end = frame.start + duration;
}

// Delivers a frame. If its start time has already passed, the frame starts now.
void NetBoardRunner::deliver(NetFrame frame) {
    const uint64_t late = std::max(board_.time(), frame.start) - frame.start;
    board_.deliver(std::move(frame), late);
}

NetBoardRunner::Clock::time_point NetBoardRunner::run_board(std::vector<Arrival> arrived) {
    const auto hold = hold_board();
    for (Arrival& arrival : arrived) {
        if (!arrival.begins_connection) deliver(std::move(arrival.frame));
    }
    const uint64_t now = board_time(Clock::now());
    board_.run(std::min(now, board_.time() + longest_step));
    if (board_.time() < now) return host_time(board_.time());
    const auto wait = Clock::now() + (board_.is_busy() ? busy_wait : quiet_wait);
    return std::min(wait, host_time(board_.next_event()));
}

// --- Conversion between the board's clock and this computer's clock

uint64_t NetBoardRunner::board_time(Clock::time_point time) const {
    return start_time_ + static_cast<uint64_t>(std::chrono::duration_cast<BoardTime>(time - start_).count());
}

NetBoardRunner::Clock::time_point NetBoardRunner::host_time(uint64_t time) const {
    return start_ + BoardTime(static_cast<int64_t>(time - start_time_));
}

}  // namespace ivra::hikaru
