// Lets a player kick a ball by pulling a stick back and then pushing it forward. The pull decides how strong
// the kick is. The push decides what the sensors at the sides of the ball measure.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::gaelco3d {

class StickKick {
public:
    static constexpr uint8_t rest = 128;

    // The values of the cabinet's three sensors. The first value is the strength of a kick. The second is
    // greater than the third if the player kicks to the left, and smaller for a kick to the right. The
    // sensors report a kick for a few frames.
    using Sensors = std::array<uint8_t, 3>;

    // Call this once per frame with the stick's position. `side` goes from -1 (left) to 1 (right), and `back`
    // from -1 (pushed forward) to 1 (pulled towards the player).
    const Sensors& step(float side, float back);

private:
    Sensors kick();

    Sensors sensors_ = {rest, rest, rest};
    float pull_ = 0;                  // how far the stick was recently pulled back
    float push_ = 0, push_side_ = 0;  // where the stick was farthest forward in this push
    uint32_t push_frames_ = 0, hold_frames_ = 0, still_frames_ = 0;
    bool kicked_ = false;  // the stick is still forward after a kick
};

}  // namespace ivra::gaelco3d
