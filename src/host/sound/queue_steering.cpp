#include "host/sound/queue_steering.h"

#include <algorithm>

namespace ivra {

// Some devices take a tenth of a second at once, whatever they tell. More has to wait for them.
void QueueSteering::see_what_was_taken(uint32_t waiting, double now) {
    constexpr double usual = 16, longest = 250;  // ms
    constexpr double forgotten = 0.9995;         // from frame to frame
    const double taken = in_ms(queued_ - std::min(waiting, queued_));
    const double at_once = taken - (now - queued_at_) * 1000;
    more_taken_ = std::clamp(at_once - usual, more_taken_ * forgotten, longest);
}

QueueSteering::Step QueueSteering::step(uint32_t waiting, uint32_t pairs, double now) {
    constexpr double empty = 1;  // ms
    see_what_was_taken(waiting, now);
    Step step{};
    if (in_ms(waiting) < empty) {
        const auto usual = static_cast<uint32_t>(rate_ * (usual_delay + more_taken_) / 1000);
        step.silence = usual - std::min(usual, waiting + pairs);
        waiting += step.silence;
    }
    step.dropped = in_ms(waiting + pairs) > longest_delay + more_taken_;
    if (!step.dropped) steer(in_ms(waiting + pairs / 2) - more_taken_ / 2);
    step.speed = speed_;
    queued_ = waiting + (step.dropped ? 0 : pairs);
    queued_at_ = now;
    return step;
}

// What is always the same, such as a slow game, becomes part of the pace, so that the usual delay comes back.
void QueueSteering::steer(double delay) {
    constexpr double shortest = 55, longest = 90;  // ms, as far as clocks alone lead
    constexpr double slowest = 0.4, fastest = 1.1;

    delay_ += (delay - delay_) / (8 + more_taken_);
    const double unheard = (delay_ - usual_delay) * 0.0002;
    const double heard = (delay_ - std::clamp(delay_, shortest, longest)) * 0.01;
    pace_ = std::clamp(pace_ + unheard / 256 + heard / 64, slowest, fastest);
    speed_ = std::clamp(pace_ + unheard + heard, slowest, fastest);
}

}  // namespace ivra
