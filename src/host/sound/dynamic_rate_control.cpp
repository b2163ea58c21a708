#include "host/sound/dynamic_rate_control.h"

#include <algorithm>
#include <numeric>

namespace ivra {

DynamicRateControl::Step DynamicRateControl::step(uint32_t waiting, uint32_t pairs, double now) {
    constexpr double empty = 1;  // ms
    const double frame = in_ms(pairs);
    const bool ran_dry = in_ms(waiting) < empty;
    double since = (now - queued_at_) * 1000;
    if (!ran_dry && since * speed_ > in_ms(queued_)) since = frame;  // the device was paused

    see_what_was_taken(waiting, since);
    std::shift_left(frame_times_.begin(), frame_times_.end(), 1);
    frame_times_.back() = since;
    Step step{};
    if (ran_dry) {
        const auto usual = static_cast<uint32_t>(rate_ * (usual_delay + more_taken_) / 1000);
        step.silence = usual - std::min(usual, waiting + pairs);
        waiting += step.silence;
        estimated_delay_ = delay_ = usual_delay;
    }
    step.dropped = in_ms(waiting + pairs) > longest_delay + more_taken_;
    if (!step.dropped) {
        if (!ran_dry) update_delay(frame, in_ms(waiting + pairs / 2) - more_taken_ / 2, since);
        set_speed(newest_pace(frame));
    }
    step.speed = speed_;
    queued_ = waiting + (step.dropped ? 0 : pairs);
    queued_at_ = now;
    return step;
}

// Some devices take up to 100 ms of sound at once, even if they report smaller blocks. They need a longer
// queue.
void DynamicRateControl::see_what_was_taken(uint32_t waiting, double since) {
    // Devices take sound in blocks, so they may take more than they play between two steps. Up to 16 ms more
    // are usual. more_taken_ only counts what exceeds these 16 ms.
    constexpr double usual = 16, longest = 250;
    constexpr double forgotten = 0.9995;  // more_taken_ falls by at most 0.05 % per frame
    const double taken = in_ms(queued_ - std::min(waiting, queued_));
    more_taken_ = std::clamp(taken - since - usual, more_taken_ * forgotten, longest);
}

// Updates the estimated delay from the amounts of sound that were added and played. The queue's measured
// length jumps whenever the device takes a block, so it has only a small influence.
void DynamicRateControl::update_delay(double added, double waiting, double since) {
    estimated_delay_ += added - since * speed_;
    estimated_delay_ += (waiting - estimated_delay_) / (8 + more_taken_);
    delay_ += (estimated_delay_ - delay_) / 3;
}

// Returns the game's speed over the last frames. The longest frame is left out, because the queue is long
// enough to bridge a single stall.
double DynamicRateControl::newest_pace(double frame) const {
    const double longest = std::ranges::max(frame_times_);
    const double time = std::accumulate(frame_times_.begin(), frame_times_.end(), -longest);
    return frame * (frame_times_.size() - 1) / std::max(time, frame);
}

// Plays faster if the delay is longer than usual_delay, and slower if it is shorter. pace_ slowly learns how
// much the game's clock differs from the device's clock. Without pace_, the delay would always stay too long
// or too short.
void DynamicRateControl::set_speed(double newest_pace) {
    // Delays outside this range are corrected faster, even if that can be heard.
    constexpr double shortest = 55, longest = 100;  // ms
    constexpr double slowest = 0.4, fastest = 1.1;
    // The clocks of the game and the device never differ by 10 %. So a game below this speed is slow because
    // this computer can't keep up.
    constexpr double too_slow = 0.9;

    const double unheard = (delay_ - usual_delay) * 0.0002;
    const double heard = (delay_ - std::clamp(delay_, shortest, longest)) * 0.01;
    const bool keeps_up = newest_pace >= too_slow;
    if (keeps_up) pace_ = std::clamp(pace_ + unheard / 256 + heard / 64, slowest, fastest);
    speed_ = std::clamp((keeps_up ? pace_ : newest_pace) + unheard + heard, slowest, fastest);
}

}  // namespace ivra
