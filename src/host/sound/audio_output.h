// A running game's sound on the player's speakers.
//
//     const auto sound = AudioOutput::open({.mode = SoundMode::Mix, .device = "Headphones"});
//     if (sound) sound->play(board.sound_samples(0), board.sound_samples(1));  // once a frame
//
// It opens the device by its name. While that is away, the system's choice plays. While there is no device at
// all, it waits for one.
#pragma once

#include <SDL3/SDL_audio.h>

#include <cstdint>
#include <future>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/sound/sound_mixer.h"
#include "host/sound/sound_server_probe.h"
#include "host/sound/sound_stream.h"

namespace ivra {

// SDL's sound, for who looks at its devices while nothing plays.
class SoundSystem {
public:
    SoundSystem();
    ~SoundSystem();
    SoundSystem(const SoundSystem&) = delete;
    SoundSystem& operator=(const SoundSystem&) = delete;
    bool runs() const { return runs_; }

private:
    const bool runs_;
};

std::vector<std::string> audio_device_names();  // for the menu to choose from

class AudioOutput {
public:
    struct Choice {
        SoundMode mode = SoundMode::Main;
        double optional_level = 0;  // dB in the mix
        std::string device = {};    // empty: the system's choice
        uint32_t rate = 44100;      // pairs a second
    };
    // Nothing, after an error line, when this computer has no sound system.
    static std::unique_ptr<AudioOutput> open(const Choice& choice);
    AudioOutput(const AudioOutput&) = delete;
    ~AudioOutput();

    bool has_device() const { return stream_.has_value(); }
    // Of SDL's events. Without a device, the one that came plays.
    void device_came(SDL_AudioDeviceID device);
    void device_went(SDL_AudioDeviceID device);

    // What a frame gave on the main and on the optional board, interleaved stereo.
    void play(std::span<const int16_t> main, std::span<const int16_t> optional);

    void set_volume(int32_t percent);
    void set_audible(bool audible);  // silent, the sound goes on
    void set_paused(bool paused);    // it waits, and goes on where it was
    void set_device(const std::string& name);
    // False, with the mode before, when it has another number of channels: that takes a new output.
    bool set_mode(SoundMode mode, double optional_level);
    SoundMode mode() const { return choice_.mode; }
    void set_woofer(double cutoff);  // Hz: the optional board drives one

private:
    explicit AudioOutput(const Choice& choice);
    bool open_device() { return open_chosen_device() || open_default_device(); }
    bool open_chosen_device();
    bool open_default_device();
    bool open_stream(SDL_AudioDeviceID device);
    SDL_AudioSpec format() const;
    bool take_stream(SDL_AudioStream* stream, SDL_AudioDeviceID device);
    void look_at_devices();
    void follow_choice();
    bool is_silenced() const;
    void wait_for_device();
    void restart_system();
    void take_opened();
    float gain() const { return audible_ ? volume_ : 0; }

    Choice choice_;
    std::optional<double> woofer_cutoff_;  // none: there is no woofer
    SoundMixer mixer_;
    std::optional<SoundStream> stream_;  // none: there is no device
    SDL_AudioDeviceID playing_on_ = 0;
    std::vector<SDL_AudioDeviceID> gone_;     // devices that went away
    std::optional<SoundServerProbe> server_;  // while a server may come, and bring devices
    std::future<SDL_AudioStream*> coming_;    // while it is being opened
    size_t played_since_look_ = 0;            // pairs, since the devices were looked through
    float volume_ = 1;
    bool audible_ = true;
    bool paused_ = false;
};

}  // namespace ivra
