// The connection from the previous cabinet. That cabinet may restart at any time, so frames are taken from
// the newest connection that has said hello.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "machine/link/connection_logger.h"
#include "machine/link/messages.h"
#include "machine/link/next_cabinet.h"
#include "platform/sockets.h"

namespace ivra {

class PreviousCabinet {
public:
    PreviousCabinet(NetArrivals& arrivals, Hello own_hello, Descriptor listener, const NextCabinet& next,
                    LinkClock clock);

    bool is_open() const { return bool{listener_}; }  // false if the port was taken
    bool is_connected() const { return connected_; }
    // If the previous cabinet has the same number as this cabinet, returns that number. Otherwise, returns 0.
    uint8_t shared_number() const { return shared_number_; }
    // True while two cabinets connect here and keep replacing each other.
    bool is_contested() const { return is_contested_; }
    bool loops_back() const { return loops_back_; }  // this cabinet is linked to itself
    bool runs_another_game() const { return clock_() < other_game_until_.load(); }
    void run(const std::atomic<bool>& stop);  // call this on a thread of its own

private:
    struct Connection {
        Descriptor socket;
        LinkTime hello_due;
        IncomingMessages messages = {};
        uint8_t shared_number = 0;
        std::optional<ConnectionLogger> logger = {};  // empty until the cabinet is linked
    };

    void wait() const;
    void accept();
    void greet();
    bool is_welcome(const Hello& hello);
    void link(Connection caller);
    void make_room(const Connection& caller);
    void take_frames();
    bool take_frames(Connection& from, bool is_heard);
    bool receive(Connection& from);

    NetArrivals& arrivals_;
    const Hello own_hello_;
    const Descriptor listener_;
    const NextCabinet& next_;
    const LinkClock clock_;
    std::vector<Connection> callers_;  // connections that have not said hello yet
    std::optional<Connection> cabinet_;
    // This cabinet's connection to itself. Empty if the cable is not looped back. Frames from this connection
    // are dropped while another cabinet is connected.
    std::optional<Connection> itself_;
    // How many connections in a row lasted less than two seconds before a newer connection replaced them.
    unsigned short_visits_ = 0;
    std::atomic<bool> connected_ = false, is_contested_ = false, loops_back_ = false;
    std::atomic<uint8_t> shared_number_ = 0;
    std::atomic<LinkTime> other_game_until_{};
    std::vector<uint8_t> received_;
};

}  // namespace ivra
