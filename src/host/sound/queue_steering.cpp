#include "host/sound/queue_steering.h"

#include <algorithm>

namespace ivra {

QueueSteering::Step QueueSteering::step(uint32_t waiting, uint32_t pairs) {
    constexpr double empty = 1;  // ms
    constexpr double frames_averaged = 16;

    Step step{};
    if (in_ms(waiting) < empty) {
        const uint32_t usual = rate_ * usual_delay / 1000;
        step.silence = usual - std::min(usual, waiting + pairs / 2);
        waiting += step.silence;
        delay_ = usual_delay;
    }
    delay_ += (in_ms(waiting + pairs / 2) - delay_) / frames_averaged;
    step.dropped = in_ms(waiting + pairs) > longest_delay;
    step.speed = speed();
    return step;
}

double QueueSteering::speed() const {
    constexpr double near = 18;                                      // ms, as far as clocks alone lead
    constexpr double change_a_ms = 0.0002, far_change_a_ms = 0.005;  // the latter is heard
    const double longer = delay_ - usual_delay;
    return 1 + longer * change_a_ms + (longer - std::clamp(longer, -near, near)) * far_change_a_ms;
}

}  // namespace ivra
