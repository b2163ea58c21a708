/*
 * Runs the network board on a thread of its own, in step with this computer's steady clock. The
 * cable's calls only queue arrivals under lock_ and wake the thread. The thread takes the whole
 * queue, then holds the board while it delivers the frames on the board's clock and runs the board
 * up to the present. After that it sleeps until the next event, the longest pause, a new arrival
 * or stop().
 */
#include "machine/hikaru/cabinet/network_runner.h"

#include <algorithm>
#include <utility>

namespace ivra::hikaru {

namespace {

using namespace std::chrono_literals;

// Between two runs of the board: while its program exchanges something with the SH-4s, and otherwise.
constexpr auto busy_wait = 100us, quiet_wait = 250us;

}  // namespace

// --- The previous cabinet's clock

uint64_t SenderClock::begin_of(uint64_t start, uint64_t arrived) {
    const auto offset = static_cast<int64_t>(arrived - start);
    offsets_.push_back(offset);
    if (offsets_.size() > most_offsets) offsets_.pop_front();

    // Sorts a copy, because the queue must keep the order of arrival to drop its oldest offset.
    std::vector<int64_t> sorted(offsets_.begin(), offsets_.end());
    std::ranges::sort(sorted);
    // How much later than the fastest frame one came. Any two numbers may be in a stranger's frames.
    const auto lateness = [&](int64_t of) {
        return static_cast<uint64_t>(of) - static_cast<uint64_t>(sorted[0]);
    };
    const uint64_t allowance = std::min(lateness(sorted[sorted.size() * 9 / 10]), longest_delay);
    // With an allowance of 300, the fastest frame waits 300 cycles and one that is 100 late waits
    // 200, so both keep their distance as sent. One that is 400 late does not wait.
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
    // lock_ is free again by now, as the thread needs it to see stopping_. A second call, such as
    // the destructor's, finds nothing to join.
    if (thread_.joinable()) thread_.join();
}

void NetBoardRunner::add(Arrival arrival) {
    {
        const std::lock_guard hold(lock_);
        // A full queue drops new frames, but never the start of a connection, which has to reset
        // the sender's clock.
        if (arrivals_.size() >= most_arrivals && !arrival.begins_connection) return;
        arrivals_.push_back(std::move(arrival));
    }
    wake_.notify_one();
}

void NetBoardRunner::run() {
    std::unique_lock hold(lock_);
    while (!stopping_) {
        std::vector<Arrival> arrived = std::exchange(arrivals_, {});
        // Lets add() queue frames without waiting for the board to run.
        hold.unlock();
        Clock::time_point next;
        {
            const auto hold_board_now = hold_board();
            for (Arrival& arrival : arrived) deliver(arrival);
            next = run_board();
        }
        hold.lock();
        // The condition is also tested before sleeping, so an arrival queued while lock_ was free
        // is handled at once.
        wake_.wait_until(hold, next, [&] { return stopping_ || !arrivals_.empty(); });
    }
}

void NetBoardRunner::deliver(Arrival& arrival) {
    if (arrival.begins_connection) {
        // Offsets measured on the old connection say nothing about the new sender's clock.
        sender_clock_ = {};
        return;
    }
    NetFrame& frame = arrival.frame;
    // If a frame ends before it starts, the unsigned difference wraps to a huge number, and the
    // wire time is taken instead.
    const uint64_t duration =
        std::min(frame.end - frame.start, NetBoard837_13404::wire_time(frame.bytes.size()));
    // The board may already have run past the translated time. At 5200, a frame due at 5000 gets
    // 5200.
    frame.end = std::max(sender_clock_.begin_of(frame.start, board_time(arrival.time)), board_.time());
    board_.deliver(frame, duration);
}

// The caller must hold the board. The pause ends early if the board's next event comes sooner.
NetBoardRunner::Clock::time_point NetBoardRunner::run_board() {
    board_.run(board_time(Clock::now()));
    const auto wait = Clock::now() + (board_.is_busy() ? busy_wait : quiet_wait);
    return std::min(wait, host_time(board_.next_event()));
}

// --- Two clocks

uint64_t NetBoardRunner::board_time(Clock::time_point time) const {
    return start_time_ + static_cast<uint64_t>(std::chrono::duration_cast<BoardTime>(time - start_).count());
}

NetBoardRunner::Clock::time_point NetBoardRunner::host_time(uint64_t time) const {
    // The inverse of board_time(). The signed cast turns a time before start_time_ into a moment
    // before start_, not one in the far future.
    return start_ + BoardTime(static_cast<int64_t>(time - start_time_));
}

}  // namespace ivra::hikaru
