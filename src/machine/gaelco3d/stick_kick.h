// A kick at a ball, made with a stick: the longer it is pulled back the wider it goes, and how far it was
// pushed before gives it its strength.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::gaelco3d {

class StickKick {
public:
    static constexpr uint8_t rest = 128;

    // Strength and both sides of the ball, as the cabinet's sensors tell them for some frames.
    using Sensors = std::array<uint8_t, 3>;

    // Once a frame, with the stick's axes from -1 to 1. It is pulled back where `forward` is negative.
    const Sensors& step(float side, float forward);

private:
    Sensors kick();

    Sensors sensors_ = {rest, rest, rest};
    float pull_side_ = 0, pull_depth_ = 0;  // at the deepest point
    float push_ = 0;                        // the farthest of late
    uint32_t pull_frames_ = 0, hold_frames_ = 0, still_frames_ = 0;
    bool kicked_ = false;  // and the stick has not come back yet
};

}  // namespace ivra::gaelco3d
