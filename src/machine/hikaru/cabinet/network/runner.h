// Runs the network board of a cabinet in a ring, on a thread of its own. The other cabinets' clocks are not
// this one's, so the board goes by the host's clock, and what comes from the previous cabinet is put where it
// would have come on a real cable.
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

// Finds out how far another board's clock is from this one's, by the frames that took the shortest way.
class SenderClock {
public:
    static constexpr uint64_t longest_delay = 2000;

    // When a frame begins here that began at `start` there and has arrived. Up to `longest_delay` later, so
    // that the times between frames stay as they were sent.
    uint64_t begin_of(uint64_t start, uint64_t arrived);

private:
    static constexpr size_t most_offsets = 128;

    std::deque<int64_t> offsets_;  // of the newest frames
};

class NetBoardRunner : public NetArrivals {
public:
    explicit NetBoardRunner(NetBoard837_13404& board);
    ~NetBoardRunner() override { stop(); }

    void start() {
        thread_ = std::thread([this] { run(); });
    }
    void stop();  // for good

    // While this is held the board is nobody else's. Never for long: who waits next gets it next.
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
    void translate_times(Arrival& arrival);  // from the sender's clock
    void deliver(NetFrame frame);
    Clock::time_point run_board(std::vector<Arrival> arrived);  // tells when it is to run again
    uint64_t board_time(Clock::time_point time) const;
    Clock::time_point host_time(uint64_t time) const;

    NetBoard837_13404& board_;
    std::mutex board_queue_, board_lock_;
    SenderClock sender_clock_;
    const Clock::time_point start_ = Clock::now();
    const uint64_t start_time_;  // of the board

    std::mutex lock_;  // guards what follows
    std::condition_variable wake_;
    std::vector<Arrival> arrivals_;
    bool stopping_ = false;

    std::thread thread_;
};

}  // namespace ivra::hikaru
