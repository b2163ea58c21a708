/*
 * Feeds an SDL audio stream frame by frame. play() measures what still waits in the stream, lets
 * rate_control_ decide, and applies the result as speed, silence and samples.
 */
#include "host/sound/sound_stream.h"

#include <algorithm>
#include <vector>

namespace ivra {

void SoundStream::play(std::span<const int16_t> frame) {
    // SDL returns -1 on an error, which counts as an empty queue here. Otherwise these are bytes:
    // 1600 bytes in stereo are 400 pairs.
    const auto queued = static_cast<uint32_t>(std::max(SDL_GetAudioStreamQueued(stream_.get()), 0));
    const auto waiting = static_cast<uint32_t>(queued / sizeof(int16_t) / channels_);
    const double now = static_cast<double>(clock_()) / SDL_NS_PER_SECOND;
    const auto pairs = static_cast<uint32_t>(frame.size()) / channels_;
    const DynamicRateControl::Step step = rate_control_.step(waiting, pairs, now);
    SDL_SetAudioStreamFrequencyRatio(stream_.get(), static_cast<float>(step.speed));
    // The silence must go in before the frame, to rebuild the delay ahead of it.
    if (step.silence != 0) put(std::vector<int16_t>(size_t{step.silence} * channels_));
    if (!step.dropped) put(frame);
}

void SoundStream::put(std::span<const int16_t> samples) {
    SDL_PutAudioStreamData(stream_.get(), samples.data(), static_cast<int>(samples.size_bytes()));
}

void SoundStream::set_paused(bool paused) {
    if (paused)
        SDL_PauseAudioStreamDevice(stream_.get());
    else
        SDL_ResumeAudioStreamDevice(stream_.get());
}

}  // namespace ivra
