/*
 * Joins the two halves of the link and gives each its own thread: one listens for the previous
 * cabinet, the other connects to the next. The threads start only once the port is known to be
 * open, and the destructor stops and joins them before the halves are destroyed.
 */
#include "machine/link/net_cable.h"

#include <cstdio>

namespace ivra {

namespace {

Hello hello_of(const CableSetup& setup) {
    // Cut to the length that fits in a message, so that it still equals the name that a cabinet
    // with the same game sends.
    return {.game = setup.game.substr(0, Hello::longest_name), .cabinet = setup.cabinet};
}

}  // namespace

ReachableFrom CableSetup::reachable_from() const {
    const bool next_is_here = next.address == "127.0.0.1" || next.address == "localhost";
    const bool is_alone = next.port == port;
    // With two cabinets, a local next one means that both are here. With three or more, the others
    // may be elsewhere, unless this cabinet is its own next one.
    return next_is_here && (is_alone || cabinets == 2) ? ReachableFrom::ThisComputer : ReachableFrom::Network;
}

std::unique_ptr<NetCable> NetCable::open(NetArrivals& arrivals, const CableSetup& setup) {
    std::unique_ptr<NetCable> cable(new NetCable(arrivals, setup));
    if (!cable->previous_.is_open()) {
        std::fprintf(stderr, "ERROR: network board: port %u cannot be opened\n", setup.port);
        return nullptr;
    }
    std::printf("network board: the previous cabinet comes in on port %u, the next is %s:%u\n", setup.port,
                setup.next.address.c_str(), setup.next.port);
    cable->receiver_ = std::thread([&link = *cable] { link.previous_.run(link.stop_); });
    cable->sender_ = std::thread([&link = *cable] { link.next_.run(link.stop_); });
    return cable;
}

NetCable::NetCable(NetArrivals& arrivals, const CableSetup& setup)
    : next_(hello_of(setup), setup.next, setup.clock),
      previous_(arrivals, hello_of(setup), socket_listen(setup.reachable_from(), setup.port), next_,
                setup.clock) {}

NetCable::~NetCable() {
    // Must be set before the wake-up call, so that the woken thread sees it.
    stop_ = true;
    next_.wake();
    for (std::thread* thread : {&receiver_, &sender_}) {
        // The threads were never started if the port could not be opened.
        if (thread->joinable()) thread->join();
    }
}

LinkStatus NetCable::status() const {
    return {.wanted = true,
            .open = !previous_.loops_back(),
            .previous_connected = previous_.is_connected(),
            .previous_runs_another_game = previous_.runs_another_game(),
            .previous_is_contested = previous_.is_contested(),
            .shared_number = previous_.shared_number(),
            .next_connected = next_.is_connected()};
}

}  // namespace ivra
