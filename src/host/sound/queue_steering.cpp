#include "host/sound/queue_steering.h"

#include <algorithm>

namespace ivra {

QueueSteering::Step QueueSteering::step(uint32_t waiting, uint32_t pairs) {
    constexpr double empty = 1, room = longest_delay - usual_delay;  // ms
    constexpr double frames_averaged = 32, most_change = 0.01;

    Step step{};
    if (in_ms(waiting) < empty) {
        step.silence = rate_ * usual_delay / 1000 - waiting;
        waiting += step.silence;
        delay_ = usual_delay;
    }
    delay_ += (in_ms(waiting) - delay_) / frames_averaged;
    step.dropped = in_ms(waiting + pairs) > longest_delay;
    step.speed = 1 + most_change * std::clamp((delay_ - usual_delay) / room, -1.0, 1.0);
    return step;
}

}  // namespace ivra
