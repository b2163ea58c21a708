// A fake sound device: SDL's disk driver writes the sound into a pipe, and a thread reads the pipe.
#pragma once

#include <SDL3/SDL_hints.h>
#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <mutex>
#include <vector>

#include "base/temporary_folder.h"

namespace ivra {

class DiskDevice {
public:
    using Four = std::array<int16_t, 4>;

    DiskDevice() {
        mkfifo(path_.c_str(), 0600);
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
        SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, path_.c_str(), SDL_HINT_OVERRIDE);
        reader_ = std::async(std::launch::async, [this] { read(); });
    }
    ~DiskDevice() {
        // Ends read() even if SDL has never opened the pipe.
        std::fclose(std::fopen(path_.c_str(), "r+"));
        reader_.wait();
        for (const char* hint : {SDL_HINT_AUDIO_DRIVER, SDL_HINT_AUDIO_DISK_OUTPUT_FILE}) SDL_ResetHint(hint);
    }
    DiskDevice(const DiskDevice&) = delete;
    DiskDevice& operator=(const DiskDevice&) = delete;

    // Four samples, taken shortly after the silence at the start.
    Four sound() { return sound_.get_future().get(); }

    // True if the loudest of the latest samples is about this loud.
    bool plays(int loudness) {
        const std::lock_guard hold(lock_);
        int loudest = 0;
        for (const Four& four : latest_)
            for (const int16_t sample : four) loudest = std::max(loudest, std::abs(sample));
        return std::abs(loudest - loudness) <= loudness / 8;
    }

private:
    void read() {
        std::FILE* const played = std::fopen(path_.c_str(), "r");
        int until_told = 100;
        size_t place = 0;
        for (Four four; std::fread(&four, sizeof four, 1, played) == 1;) {
            if (four != Four{} && until_told != 0 && --until_told == 0) sound_.set_value(four);
            const std::lock_guard hold(lock_);
            latest_[place++ % latest_.size()] = four;
        }
        std::fclose(played);
    }

    const TemporaryFolder folder_;
    const std::string path_ = folder_ / "played";
    std::promise<Four> sound_;
    std::mutex lock_;                                     // protects `latest_`
    std::vector<Four> latest_ = std::vector<Four>(5512);  // a quarter of a second in stereo
    std::future<void> reader_;
};

}  // namespace ivra
