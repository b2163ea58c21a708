#include "host/sound/queue_steering.h"

#include <algorithm>

namespace ivra {

QueueSteering::Step QueueSteering::step(uint32_t waiting, uint32_t pairs) {
    constexpr double empty = 1;  // ms
    Step step{};
    if (in_ms(waiting) < empty) {
        const uint32_t usual = rate_ * usual_delay / 1000;
        step.silence = usual - std::min(usual, waiting + pairs / 2);
        waiting += step.silence;
    }
    step.dropped = in_ms(waiting + pairs) > longest_delay;
    if (!step.dropped) steer(in_ms(waiting + pairs / 2));
    step.speed = speed_;
    return step;
}

void QueueSteering::steer(double delay) {
    constexpr double frames_averaged = 8, frames_to_learn = 64;
    constexpr double shortest = 55, longest = 90;              // ms, as far as clocks alone lead
    constexpr double change_a_ms = 0.0002, far_change = 0.01;  // the latter is heard
    constexpr double slowest = 0.4, fastest = 1.1;

    delay_ += (delay - delay_) / frames_averaged;
    const double far = (delay_ - std::clamp(delay_, shortest, longest)) * far_change;
    pace_ = std::clamp(pace_ + far / frames_to_learn, slowest, fastest);
    speed_ = std::clamp(pace_ + (delay_ - usual_delay) * change_a_ms + far, slowest, fastest);
}

}  // namespace ivra
