#include "machine/gaelco3d/stick_kick.h"

#include <algorithm>
#include <cmath>

namespace ivra::gaelco3d {

const StickKick::Sensors& StickKick::step(float side, float forward) {
    constexpr uint32_t frames_until_forgotten = 20, frames_of_a_pull = 3, frames_of_a_kick = 3;
    push_ = std::max(push_, forward);
    still_frames_ = std::hypot(side, forward) < 0.2F ? still_frames_ + 1 : 0;
    if (still_frames_ >= frames_until_forgotten) push_ = 0;

    if (hold_frames_ != 0) {
        if (--hold_frames_ == 0) sensors_ = {rest, rest, rest};
        return sensors_;
    }
    if (kicked_) {
        kicked_ = forward < -0.2F;
        return sensors_;
    }
    if (forward >= -0.3F) {
        pull_depth_ = 0;
        pull_frames_ = 0;
        return sensors_;
    }
    if (-forward >= pull_depth_) {
        pull_side_ = side;
        pull_depth_ = -forward;
    }
    if (++pull_frames_ < frames_of_a_pull) return sensors_;

    sensors_ = kick();
    kicked_ = true;
    hold_frames_ = frames_of_a_kick;
    pull_frames_ = 0;
    pull_depth_ = push_ = 0;
    return sensors_;
}

StickKick::Sensors StickKick::kick() {
    constexpr float strongest = 120, least_spread = 21;
    const float pull = std::clamp((std::hypot(pull_side_, pull_depth_) - 0.3F) / 0.7F, 0.0F, 1.0F);
    const float spread = (pull * pull * pull * (127 - least_spread) + least_spread) / 1.2F /
                         std::sqrt(2 * (pull_side_ * pull_side_ + 1));
    return {static_cast<uint8_t>(std::min(255.0F, std::trunc(push_ * strongest) + rest)),
            static_cast<uint8_t>((1 - pull_side_) * spread + 128),
            static_cast<uint8_t>((1 + pull_side_) * spread + 128)};
}

}  // namespace ivra::gaelco3d
