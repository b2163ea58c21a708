/*
 * Turns the stick's path over several frames into three sensor bytes. step() remembers the
 * farthest pull, waits until a push has lasted three frames, and then lets kick() compute the
 * bytes from the pull and the push's farthest point. The result is held for three frames before
 * the sensors return to rest.
 */
#include "machine/gaelco3d/stick_kick.h"

#include <algorithm>
#include <cmath>

namespace ivra::gaelco3d {

const StickKick::Sensors& StickKick::step(float side, float back) {
    constexpr uint32_t frames_until_forgotten = 20, frames_of_a_push = 3, frames_of_a_kick = 3;
    const float forward = -back;
    pull_ = std::max(pull_, back);
    still_frames_ = std::hypot(side, back) < 0.2F ? still_frames_ + 1 : 0;
    if (still_frames_ >= frames_until_forgotten) pull_ = 0;

    if (hold_frames_ != 0) {
        if (--hold_frames_ == 0) sensors_ = {rest, rest, rest};
        return sensors_;
    }
    if (kicked_) {
        // The stick must come back to 0.2, below the 0.3 that starts a push, so trembling around
        // 0.3 can't kick twice.
        kicked_ = forward > 0.2F;
        return sensors_;
    }
    if (forward <= 0.3F) {
        push_ = 0;
        push_frames_ = 0;
        return sensors_;
    }
    if (forward >= push_) {
        push_ = forward;
        push_side_ = side;
    }
    if (++push_frames_ < frames_of_a_push) return sensors_;

    sensors_ = kick();
    kicked_ = true;
    hold_frames_ = frames_of_a_kick;
    push_frames_ = 0;
    push_ = pull_ = 0;
    return sensors_;
}

StickKick::Sensors StickKick::kick() {
    constexpr float strongest = 120, least_spread = 21;
    const float width = std::clamp((std::hypot(push_side_, push_) - 0.3F) / 0.7F, 0.0F, 1.0F);
    // Each side adds at most 127 / 1.2, about 105.8, so these bytes don't exceed 233.
    const float spread = (width * width * width * (127 - least_spread) + least_spread) / 1.2F /
                         std::sqrt(2 * (push_side_ * push_side_ + 1));
    return {static_cast<uint8_t>(std::min(255.0F, std::trunc(pull_ * strongest) + rest)),
            static_cast<uint8_t>((1 - push_side_) * spread + 128),
            static_cast<uint8_t>((1 + push_side_) * spread + 128)};
}

}  // namespace ivra::gaelco3d
