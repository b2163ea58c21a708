// Turns the movement of a stick, pulled back and then pushed forward, into a kick at a ball. The farther the
// pull, the stronger the kick; the farther the push, the wider the kick.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::gaelco3d {

class StickKick {
public:
    static constexpr uint8_t rest = 128;

    // The values of the cabinet's three sensors. The first one measures a kick's strength, and each of the
    // others measures one side of the ball. They report a kick for some frames.
    using Sensors = std::array<uint8_t, 3>;

    // Call this once a frame, with the stick's position from -1 to 1: `side` is 1 at the right, and `back` is
    // 1 when the stick is pulled towards the player.
    const Sensors& step(float side, float back);

private:
    Sensors kick();

    Sensors sensors_ = {rest, rest, rest};
    float pull_ = 0;                  // the farthest recent pull
    float push_ = 0, push_side_ = 0;  // the farthest point of this push
    uint32_t push_frames_ = 0, hold_frames_ = 0, still_frames_ = 0;
    bool kicked_ = false;  // the stick has not returned since the last kick
};

}  // namespace ivra::gaelco3d
