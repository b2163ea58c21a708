// A running game's sound on the player's speakers.
//
//     const auto sound = AudioOutput::open({.mode = SoundMode::Mix, .device = "Headphones"});
//     if (sound) sound->play(board.sound_samples(0), board.sound_samples(1));  // once per frame
//
// While the chosen device is unplugged, the system's default device is used. If there is no device at all,
// the sound starts when a device is plugged in.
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

// Starts SDL's sound, so that the menu can list the devices while no game is running.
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
        double optional_level = 0;  // level of the optional board in the mix, in dB
        std::string device = {};    // empty: the system's choice
        uint32_t rate = 44100;      // in Hz
    };
    // Prints an error line and returns null if this computer has no sound system.
    static std::unique_ptr<AudioOutput> open(const Choice& choice);
    AudioOutput(const AudioOutput&) = delete;
    ~AudioOutput();

    bool has_device() const { return stream_.has_value(); }
    // Call these when SDL reports that a device was added or removed. If there was no device, the sound
    // continues on the new device.
    void device_added(SDL_AudioDeviceID device);
    void device_removed(SDL_AudioDeviceID device);

    // Plays a frame's samples of the main and the optional board, in interleaved stereo.
    void play(std::span<const int16_t> main, std::span<const int16_t> optional);

    void set_volume(int32_t percent);
    void set_audible(bool audible);  // false: muted, but not paused
    void set_paused(bool paused);    // false: the sound continues where it stopped
    void set_device(const std::string& name);
    // Returns false if the new mode needs a different number of channels. In this case, nothing has changed,
    // and you must open a new AudioOutput.
    bool set_mode(SoundMode mode, double optional_level);
    SoundMode mode() const { return choice_.mode; }
    void set_woofer(double cutoff);  // call this if the optional board drives a woofer; `cutoff` in Hz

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
    std::optional<double> woofer_cutoff_;  // empty: there is no woofer
    SoundMixer mixer_;
    std::optional<SoundStream> stream_;  // empty: there is no device
    SDL_AudioDeviceID playing_on_ = 0;
    std::vector<SDL_AudioDeviceID> removed_;
    // While the sound waits for a device, this checks whether a sound server has started. Otherwise empty.
    std::optional<SoundServerProbe> server_;
    std::future<SDL_AudioStream*> opening_;
    size_t played_since_look_ = 0;  // counts pairs of samples; look_at_devices() resets it to 0
    float volume_ = 1;
    bool audible_ = true;
    bool paused_ = false;
};

}  // namespace ivra
