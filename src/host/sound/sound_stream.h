// Sends a running game's samples to an audio device.
#pragma once

#include <SDL3/SDL_audio.h>
#include <SDL3/SDL_timer.h>

#include <cstdint>
#include <functional>
#include <span>

#include "host/sound/dynamic_rate_control.h"
#include "platform/c_pointer.h"

namespace ivra {

class SoundStream {
public:
    using Clock = std::function<uint64_t()>;  // ns

    // Takes ownership of `stream`, which must accept 16-bit samples. `rate` is in samples per second, for
    // each channel.
    SoundStream(SDL_AudioStream* stream, uint32_t channels, uint32_t rate, Clock clock = SDL_GetTicksNS)
        : stream_(stream), channels_(channels), clock_(std::move(clock)), rate_control_(rate) {}

    void play(std::span<const int16_t> frame);
    void set_gain(float gain) { SDL_SetAudioStreamGain(stream_.get(), gain); }
    void set_paused(bool paused);

private:
    void put(std::span<const int16_t> samples);

    CPointer<SDL_AudioStream, SDL_DestroyAudioStream> stream_;
    uint32_t channels_;
    Clock clock_;
    DynamicRateControl rate_control_;
};

}  // namespace ivra
