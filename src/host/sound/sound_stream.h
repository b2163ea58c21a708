// A running game's samples on their way to an audio device.
#pragma once

#include <SDL3/SDL_audio.h>

#include <cstdint>
#include <memory>
#include <span>

#include "host/sound/queue_steering.h"

namespace ivra {

class SoundStream {
public:
    // Takes the stream over. It is given 16-bit samples, so many pairs or fours a second.
    SoundStream(SDL_AudioStream* stream, uint32_t channels, uint32_t rate)
        : stream_(stream, SDL_DestroyAudioStream), channels_(channels), steering_(rate) {}

    void play(std::span<const int16_t> frame);
    void set_gain(float gain) { SDL_SetAudioStreamGain(stream_.get(), gain); }
    void set_paused(bool paused);

private:
    void put(std::span<const int16_t> samples);

    std::unique_ptr<SDL_AudioStream, decltype(&SDL_DestroyAudioStream)> stream_;
    uint32_t channels_;
    QueueSteering steering_;
};

}  // namespace ivra
