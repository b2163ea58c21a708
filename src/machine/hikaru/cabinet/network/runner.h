// Runs a network board in a ring of cabinets. The board has its own thread, and its speed follows this
// computer's clock. Frames from the previous cabinet are delivered when they would have arrived over a real
// cable.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

#include "machine/hikaru/cabinet/network/board.h"

namespace ivra::hikaru {

// Converts times from the clock of the previous cabinet in the ring to this board's clock. The offset between
// the two clocks is estimated from the frames that arrived fastest.
class SenderClock {
public:
    static constexpr uint64_t longest_delay = 2000;

    // Returns a frame's start time on this board's clock. Some frames take longer than others on the way. To
    // even this out, fast frames are delayed by up to `longest_delay` cycles.
    uint64_t begin_of(uint64_t start, uint64_t arrived);

private:
    static constexpr size_t most_offsets = 128;

    std::deque<int64_t> offsets_;  // the offsets of the newest frames
};

class NetBoardRunner : public NetArrivals {
public:
    explicit NetBoardRunner(NetBoard837_13404& board);
    ~NetBoardRunner() override { stop(); }

    void start() {
        thread_ = std::thread([this] { run(); });
    }
    void stop();  // the thread cannot be started again

    // Keeps other threads off the board while the lock is held, so release it soon. A thread that is already
    // waiting gets the board next.
    [[nodiscard]] std::unique_lock<std::mutex> hold_board();

    void begin_connection() override { add({.begins_connection = true}); }
    void arrive(NetFrame frame) override { add({.frame = std::move(frame)}); }

private:
    using Clock = std::chrono::steady_clock;
    using BoardTime = std::chrono::duration<int64_t, std::ratio<1, NetBoard837_13404::clock>>;

    struct Arrival {
        bool begins_connection = false;
        NetFrame frame = {};
        Clock::time_point time = Clock::now();
    };
    static constexpr size_t most_arrivals = 1024;

    void add(Arrival arrival);
    void run();
    void translate_times(Arrival& arrival);  // from the sender's clock to the board's clock
    void deliver(NetFrame frame);
    Clock::time_point run_board(std::vector<Arrival> arrived);  // returns when to run it again
    uint64_t board_time(Clock::time_point time) const;
    Clock::time_point host_time(uint64_t time) const;

    NetBoard837_13404& board_;
    std::mutex board_queue_, board_lock_;
    SenderClock sender_clock_;
    const Clock::time_point start_ = Clock::now();
    const uint64_t start_time_;  // the board's time at start_

    std::mutex lock_;  // guards the next three members
    std::condition_variable wake_;
    std::vector<Arrival> arrivals_;
    bool stopping_ = false;

    std::thread thread_;
};

}  // namespace ivra::hikaru
