// Keeps the queue before the audio device about equally long. The game's frames and the device each follow a
// clock of their own, so the sound is played a little faster or slower, by less than anybody hears. Where
// this computer is too slow for a game, it sounds as slow as it runs, for holes would be worse.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class DynamicRateControl {
public:
    explicit DynamicRateControl(uint32_t rate) : rate_(rate) {}

    struct Step {
        uint32_t silence;  // pairs to be queued first: the device had nothing left to play
        bool dropped;      // the frame's samples are left out, the device being far behind
        double speed;      // at which the queue is played
    };
    // Before a frame of so many pairs is queued, while others still wait. `now` in seconds.
    Step step(uint32_t waiting, uint32_t pairs, double now);

    static constexpr uint32_t usual_delay = 75, longest_delay = 150;  // ms

private:
    double in_ms(uint32_t pairs) const { return pairs * 1000.0 / rate_; }
    // `since`: ms since the step before.
    void see_what_was_taken(uint32_t waiting, double since);
    void count(double added, double waiting, double since);
    double newest_pace(double frame) const;
    void set_speed(double newest_pace);

    uint32_t rate_;                         // pairs a second
    uint32_t queued_ = 0;                   // pairs, after the step before
    double queued_at_ = 0;                  // seconds
    std::array<double, 12> frame_times_{};  // ms, the newest last
    double more_taken_ = 0;                 // ms that the device takes at once beyond what most devices do
    double counted_ = usual_delay;          // ms of a frame's samples, as far as is known
    double delay_ = usual_delay;            // the same, on average
    double pace_ = 1;                       // of the game, as far as it is known to differ from the device's
    double speed_ = 1;
};

}  // namespace ivra
