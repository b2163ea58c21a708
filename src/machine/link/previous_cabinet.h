// The end of a link cable at which the previous cabinet comes in. It may start again at any time: the newest
// cabinet that says its hello is the one that is listened to.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>
#include <vector>

#include "machine/link/messages.h"
#include "platform/sockets.h"

namespace ivra {

class PreviousCabinet {
public:
    PreviousCabinet(NetArrivals& arrivals, Hello own_hello, ReachableFrom reach, uint16_t port);

    bool is_open() const { return bool{listener_}; }  // the port was free
    bool is_connected() const { return connected_; }
    void run(const std::atomic<bool>& stop);  // on a thread of its own

private:
    using Clock = std::chrono::steady_clock;
    struct Connection {
        Descriptor socket;
        Clock::time_point hello_due;
        IncomingMessages messages = {};
    };

    void wait() const;
    void accept();
    void greet();
    bool is_welcome(const Hello& hello) const;
    void take_frames();
    bool receive(Connection& from);

    NetArrivals& arrivals_;
    const Hello own_hello_;
    const Descriptor listener_;
    std::vector<Connection> callers_;  // who has not said hello yet
    std::optional<Connection> cabinet_;
    std::atomic<bool> connected_ = false;
    std::vector<uint8_t> received_;
};

}  // namespace ivra
