// Links this cabinet into a ring of cabinets. Each cabinet runs in its own Ivra, on this computer or another
// computer. Frames go to the next cabinet and arrive from the previous one.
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
    std::string game;                    // all cabinets must run this game
    uint32_t cabinets = 0;               // how many cabinets are in the ring
    uint8_t cabinet = 0;                 // this cabinet's number; 0: none
    uint16_t port = standard_link_port;  // where the previous cabinet connects
    HostPort next{};
    LinkClock clock = std::chrono::steady_clock::now;

    // Who can connect to the port. ThisComputer if the whole ring is certainly on this computer, otherwise
    // Network.
    ReachableFrom reachable_from() const;
};

class NetCable : public NetLink {
public:
    // Prints an error line and returns null if the port is taken.
    static std::unique_ptr<NetCable> open(NetArrivals& arrivals, const CableSetup& setup);
    ~NetCable() override;  // no frame arrives after this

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
