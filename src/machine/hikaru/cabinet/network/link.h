// A Hikaru's optional network board and its cable. In a ring, the cable leads to the next cabinet, and the
// board runs on its own thread. In a loop, the cable leads back to the board itself, and the board keeps in
// step with the SH-4s.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "base/state_file.h"
#include "machine/board.h"
#include "machine/hikaru/cabinet/network/runner.h"
#include "machine/link/net_cable.h"
#include "options/net_link_settings.h"

namespace ivra::hikaru {

// A cable from the board to itself.
class NetLoop : public NetLink {
public:
    explicit NetLoop(NetBoard837_13404& board) : board_(board) {}
    void send(NetFrame frame) override { board_.deliver(std::move(frame), delay); }

private:
    static constexpr uint64_t delay = 100;

    NetBoard837_13404& board_;
};

struct NetworkLinkSetup {
    std::string game;
    uint32_t cabinets = 0;  // the number of cabinets in the ring
    NetLinkSettings settings = {};
    uint32_t sh4_clock = 200'000'000;  // Hz
    bool skips_idle_loops = true;
};

class NetworkLink {
public:
    // Prints an error line if the link cannot be opened. The cabinet then has no network board.
    explicit NetworkLink(const NetworkLinkSetup& setup);
    ~NetworkLink();

    bool has_board() const { return board_ != nullptr; }
    bool is_ring() const { return runner_ != nullptr; }
    LinkStatus status() const;

    // --- For the main board
    void pass(uint32_t sh4_cycles);  // the board catches up when it is next accessed
    void catch_up() const { hold_board(); }

    // --- Call these only if has_board() is true
    void reset();
    uint32_t read(uint32_t offset, unsigned size);
    void write(uint32_t offset, unsigned size, uint32_t value);
    NetBoard837_13404::Counters counters() const;
    std::vector<uint8_t> board_state() const;

    // --- States
    // Saves or loads the network board. If this cabinet has no network board, nothing is saved, and a network
    // board in the loaded state is ignored. Do not call this for a board in a ring.
    bool list_state(StateFile& state);
    template <class Visitor>
    void visit_state(Visitor& v);  // 197,288 bytes; only call this if has_board() is true

private:
    std::unique_lock<std::mutex> hold_board() const;
    void join_ring(const NetworkLinkSetup& setup, const HostPort& next);

    const uint32_t sh4_clock_;
    uint64_t time_ = 0;       // in cycles of the board
    uint64_t time_rest_ = 0;  // the remainder of the conversion from the SH-4s' clock
    bool failed_ = false;

    std::unique_ptr<NetBoard837_13404> board_;
    std::unique_ptr<NetLoop> loop_;
    std::unique_ptr<NetBoardRunner> runner_;
    std::unique_ptr<NetCable> cable_;
};

template <class Visitor>
void NetworkLink::visit_state(Visitor& v) {
    constexpr uint64_t longest_instruction = 1000;
    uint64_t ahead = board_->time() - time_;
    v(*board_);
    v.range(time_rest_, 0u, sh4_clock_ - 1);
    v.range(ahead, 0u, longest_instruction);
    if (v.keeps()) time_ = board_->time() - ahead;
}

}  // namespace ivra::hikaru
