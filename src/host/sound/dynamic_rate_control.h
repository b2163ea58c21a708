// Keeps the length of the audio device's queue steady, although the game and the device have different
// clocks. To do this, the sound is played a little faster or slower, usually by too little to hear. If this
// computer is too slow for a game, the sound slows down with the game, so that there are no gaps.
//
// Sound is measured in pairs. A pair is one sample for each channel.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class DynamicRateControl {
public:
    explicit DynamicRateControl(uint32_t rate) : rate_(rate) {}

    struct Step {
        uint32_t silence;  // queue this many silent pairs first, because the device had nothing left to play
        bool dropped;      // don't queue the frame's samples, because the device is far behind
        double speed;      // the playback speed; 1 is normal
    };
    // Call this before you queue a frame's sound. `pairs` is the length of that sound, and `waiting` is the
    // length of the queue. `now` is in seconds.
    Step step(uint32_t waiting, uint32_t pairs, double now);

    static constexpr uint32_t usual_delay = 75, longest_delay = 150;  // ms

private:
    double in_ms(uint32_t pairs) const { return pairs * 1000.0 / rate_; }
    // `since`: ms since the last step.
    void see_what_was_taken(uint32_t waiting, double since);
    void update_delay(double added, double waiting, double since);
    double newest_pace(double frame) const;
    void set_speed(double newest_pace);

    uint32_t rate_;                         // pairs a second
    uint32_t queued_ = 0;                   // pairs in the queue after the last step
    double queued_at_ = 0;                  // time of the last step, in seconds
    std::array<double, 12> frame_times_{};  // in ms, the newest last
    // The device takes sound in blocks. `more_taken_` says by how many ms these blocks are longer than usual.
    double more_taken_ = 0;
    double estimated_delay_ = usual_delay;  // time from queueing a sample to playing it, in ms
    double delay_ = usual_delay;            // `estimated_delay_`, smoothed
    double pace_ = 1;  // speed of the game's clock, divided by the speed of the device's clock
    double speed_ = 1;
};

}  // namespace ivra
