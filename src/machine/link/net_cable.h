// A cabinet's place in a ring of linked ones, each of them an Ivra, on this computer or on others. What is
// sent goes to the next cabinet; what the previous one sent arrives.
//
//     auto cable = NetCable::open(arrivals, {.game = game.name, .cabinets = game.link_cabinets, ...});
//     if (cable) cable->send(frame);
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <thread>
#include <utility>

#include "machine/board.h"
#include "machine/link/next_cabinet.h"
#include "machine/link/previous_cabinet.h"

namespace ivra {

struct CableSetup {
    std::string game;                    // all cabinets run the same
    uint32_t cabinets = 0;               // that it links
    uint8_t cabinet = 0;                 // this one's number; 0: it has none
    uint16_t port = standard_link_port;  // where the previous cabinet comes in
    HostPort next{};
    LinkClock clock = std::chrono::steady_clock::now;

    // Nobody else is let in where the previous cabinet can only be on this computer.
    ReachableFrom reachable_from() const;
};

class NetCable : public NetLink {
public:
    // None, after an error line, when the port is taken.
    static std::unique_ptr<NetCable> open(NetArrivals& arrivals, const CableSetup& setup);
    ~NetCable() override;  // after it nothing arrives any more

    void send(NetFrame frame) override { next_.send(std::move(frame)); }
    LinkStatus status() const;

private:
    NetCable(NetArrivals& arrivals, const CableSetup& setup);

    std::atomic<bool> stop_ = false;
    NextCabinet next_;
    PreviousCabinet previous_;
    std::thread receiver_, sender_;
};

}  // namespace ivra
