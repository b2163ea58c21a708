// The end of a link cable at which the previous cabinet comes in. It may start again at any time: the newest
// cabinet that says its hello is the one that is listened to.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "machine/link/connection_news.h"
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
    bool has_same_number() const { return same_number_; }  // as this cabinet
    bool loops_back() const { return loops_back_; }        // this cabinet is its own next one
    bool runs_another_game() const { return clock_() < other_game_until_.load(); }
    void run(const std::atomic<bool>& stop);  // on a thread of its own

private:
    struct Connection {
        Descriptor socket;
        LinkTime hello_due;
        ConnectionNews news;
        IncomingMessages messages = {};
        bool has_same_number = false;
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
    std::atomic<bool> connected_ = false, same_number_ = false, loops_back_ = false;
    std::atomic<LinkTime> other_game_until_{};
    std::vector<uint8_t> received_;
};

}  // namespace ivra
