// Frames that the boards of linked cabinets send each other, over any kind of cable.
#pragma once

#include <cstdint>
#include <vector>

namespace ivra {

struct NetFrame {
    static constexpr uint32_t most_bytes = 0x10000;

    std::vector<uint8_t> bytes;
    // The times when the frame's first and last bits leave the board. They are in units of 100 ns, on that
    // board's clock.
    uint64_t start = 0, end = 0;
};

// Carries a board's frames to the next cabinet. Never blocks; a frame may be lost.
class NetLink {
public:
    virtual ~NetLink() = default;
    virtual void send(NetFrame frame) = 0;
};

// Receives what the previous cabinet sends. The link calls these functions on its own thread.
class NetArrivals {
public:
    virtual ~NetArrivals() = default;
    virtual void begin_connection() {}  // called before the first frame of a new connection
    virtual void arrive(NetFrame frame) = 0;
};

}  // namespace ivra
