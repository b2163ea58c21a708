// A kick at a ball, made with a stick: pulled back and pushed forward. The farther the pull, the stronger the
// kick; the farther the push, the wider the kick.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::gaelco3d {

class StickKick {
public:
    static constexpr uint8_t rest = 128;

    // The cabinet's three sensors, which show a kick for some frames: one for its strength, and one for each
    // side of the ball.
    using Sensors = std::array<uint8_t, 3>;

    // Call this once a frame, with the stick's axes from -1 to 1: to the right, and back towards the player.
    const Sensors& step(float side, float back);

private:
    Sensors kick();

    Sensors sensors_ = {rest, rest, rest};
    float pull_ = 0;                  // the farthest recent pull
    float push_ = 0, push_side_ = 0;  // the farthest point of this push
    uint32_t push_frames_ = 0, hold_frames_ = 0, still_frames_ = 0;
    bool kicked_ = false;  // the stick has not come back since the last kick
};

}  // namespace ivra::gaelco3d
