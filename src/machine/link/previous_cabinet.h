// The end of a link cable at which the previous cabinet comes in. It may start again at any time: the newest
// cabinet that says its hello is the one that is listened to.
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

    bool is_open() const { return bool{listener_}; }  // the port was free
    bool is_connected() const { return connected_; }
    uint8_t shared_number() const { return shared_number_; }  // this cabinet's, too; 0: it has its own
    bool are_two() const { return are_two_; }                 // cabinets, which push each other out
    bool loops_back() const { return loops_back_; }           // this cabinet is its own next one
    bool runs_another_game() const { return clock_() < other_game_until_.load(); }
    void run(const std::atomic<bool>& stop);  // on a thread of its own

private:
    struct Connection {
        Descriptor socket;
        LinkTime hello_due;
        IncomingMessages messages = {};
        uint8_t shared_number = 0;
        std::optional<ConnectionLogger> logger = {};  // once it is linked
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
    std::vector<Connection> callers_;  // who has not said hello yet
    std::optional<Connection> cabinet_;
    std::optional<Connection> itself_;  // this one, when it loops back; heard while no other is there
    unsigned short_visits_ = 0;         // one after the other, each ended by the next
    std::atomic<bool> connected_ = false, are_two_ = false, loops_back_ = false;
    std::atomic<uint8_t> shared_number_ = 0;
    std::atomic<LinkTime> other_game_until_{};
    std::vector<uint8_t> received_;
};

}  // namespace ivra
