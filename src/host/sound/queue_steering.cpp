#include "host/sound/queue_steering.h"

#include <algorithm>

namespace ivra {

QueueSteering::Step QueueSteering::step(uint32_t waiting, uint32_t pairs) {
    constexpr double empty = 1;  // ms
    Step step{};
    if (in_ms(waiting) < empty) {
        const uint32_t usual = rate_ * usual_delay / 1000;
        step.silence = usual - std::min(usual, waiting + pairs);
        waiting += step.silence;
    }
    step.dropped = in_ms(waiting + pairs) > longest_delay;
    if (!step.dropped) steer(in_ms(waiting + pairs / 2));
    step.speed = speed_;
    return step;
}

// What is always the same, such as a slow game, becomes part of the pace, so that the usual delay comes back.
void QueueSteering::steer(double delay) {
    constexpr double shortest = 55, longest = 90;  // ms, as far as clocks alone lead
    constexpr double slowest = 0.4, fastest = 1.1;

    delay_ += (delay - delay_) / 8;
    const double unheard = (delay_ - usual_delay) * 0.0002;
    const double heard = (delay_ - std::clamp(delay_, shortest, longest)) * 0.01;
    pace_ = std::clamp(pace_ + unheard / 256 + heard / 64, slowest, fastest);
    speed_ = std::clamp(pace_ + unheard + heard, slowest, fastest);
}

}  // namespace ivra
