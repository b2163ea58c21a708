/*
 * Builds a cabinet's network board and gives the main board one way to reach it, whichever cable
 * is in use. The constructor either closes the board on itself or joins a ring; after a failure no
 * board remains. The main board reports elapsed SH-4 time through pass(), which only adds it up.
 * Each later access goes through hold_board() first, which either locks out the board's thread or
 * runs the board up to that time. Saved states hold the board as two items, which are written,
 * read or skipped together.
 */
#include "machine/hikaru/cabinet/network/link.h"

#include <cstdio>

#include "machine/clocks.h"

namespace ivra::hikaru {

NetworkLink::NetworkLink(const NetworkLinkSetup& setup) : sh4_clock_(setup.sh4_clock) {
    const NetLinkSettings& settings = setup.settings;
    if (settings.board == NetBoardMode::None) return;
    const auto next = parse_host_port(settings.next, settings.port);
    if (!next) {
        std::fprintf(
            stderr,
            "ERROR: network board: the next cabinet '%s' is not an address or address:port: no network "
            "board\n",
            settings.next.c_str());
        return;
    }
    board_ = std::make_unique<NetBoard837_13404>(setup.skips_idle_loops);
    if (settings.board == NetBoardMode::Ring) {
        join_ring(setup, *next);
        return;
    }
    loop_ = std::make_unique<NetLoop>(*board_);
    board_->link = loop_.get();
    std::printf("network board: 837-13404, its ring closed on itself\n");
}

void NetworkLink::join_ring(const NetworkLinkSetup& setup, const HostPort& next) {
    // The cable hands its arrivals to the runner, so the runner must exist first. Its thread
    // starts only once the cable is open.
    runner_ = std::make_unique<NetBoardRunner>(*board_);
    cable_ = NetCable::open(*runner_, {.game = setup.game,
                                       .cabinets = setup.cabinets,
                                       .cabinet = setup.settings.cabinet,
                                       .port = setup.settings.port,
                                       .next = next});
    if (!cable_) {
        // The runner refers to the board, so it goes first. With board_ empty, has_board() is
        // false, and failed_ lets status() tell this case from a cabinet that wants no board.
        runner_.reset();
        board_.reset();
        failed_ = true;
        std::fprintf(stderr, "ERROR: no network board\n");
        return;
    }
    // Set before start(), because from then on the board belongs to its own thread and may send at
    // once.
    board_->link = cable_.get();
    runner_->start();
    std::printf("network board: 837-13404, linked to other cabinets\n");
}

// The board's thread must stop before the cable that it uses is destroyed.
NetworkLink::~NetworkLink() {
    if (runner_) runner_->stop();
}

LinkStatus NetworkLink::status() const {
    if (cable_) return cable_->status();
    return {.wanted = has_board(), .failed = failed_};
}

void NetworkLink::pass(uint32_t sh4_cycles) {
    // The division's remainder stays in time_rest_ for the next call, so many short passes add up
    // to the same time as one long pass.
    time_ += convert_cycles(sh4_cycles, sh4_clock_, NetBoard837_13404::clock, time_rest_);
}

// Call this before accessing the board. In a ring, the board runs on its own thread, which waits while you
// hold the returned lock. Without a ring, this function runs the board up to the SH-4s' time.
std::unique_lock<std::mutex> NetworkLink::hold_board() const {
    if (runner_) return runner_->hold_board();
    if (board_) board_->run(time_);
    return {};
}

void NetworkLink::reset() {
    // Without a ring, this first runs the board up to time_, so the reset takes effect at the
    // present moment and not at the last access.
    const auto hold = hold_board();
    board_->reset();
}

uint32_t NetworkLink::read(uint32_t offset, unsigned size) {
    const auto hold = hold_board();
    return board_->window_read(offset, size);
}

void NetworkLink::write(uint32_t offset, unsigned size, uint32_t value) {
    const auto hold = hold_board();
    board_->window_write(offset, size, value);
}

NetBoard837_13404::Counters NetworkLink::counters() const {
    const auto hold = hold_board();
    return board_->counters();
}

std::vector<uint8_t> NetworkLink::board_state() const {
    const auto hold = hold_board();
    return state_of(*board_);
}

bool NetworkLink::list_state(StateFile& state) {
    constexpr uint32_t state_bytes = 197'288;
    // A state carries no flag for the board. When loading, the size of the next item tells whether
    // it is there, so state_bytes must match what visit_state() lists.
    const bool has_state = state.writes() ? has_board() : state.peek_item_size() == state_bytes;
    // The two skipped items are the board and its frames under way, the same two that the next
    // line lists.
    if (!has_board()) return !has_state || (state.skip_item() && state.skip_item());
    if (has_state) return state.part(*this) && state.part(board_->frames_under_way());
    // Reached only when loading a state without a board into a cabinet that has one.
    if (state.keeps()) {
        std::printf("load state: no network board in it: the board starts again\n");
        reset();
    }
    return true;
}

}  // namespace ivra::hikaru
