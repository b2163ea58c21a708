#include "host/sound/audio_output.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <utility>

#include "platform/c_pointer.h"

namespace ivra {

namespace {

struct Device {
    SDL_AudioDeviceID id;
    std::string name;
};

// SDL can crash if it is asked for a device's name while the device is being removed. So each name is read
// only once.
std::vector<Device> playback_devices() {
    static std::map<SDL_AudioDeviceID, std::string> names;  // SDL never reuses a device's number
    int count = 0;
    const CPointer<SDL_AudioDeviceID[], SDL_free> ids(SDL_GetAudioPlaybackDevices(&count));
    std::vector<Device> devices;
    for (int i = 0; ids && i < count; ++i) {
        auto known = names.find(ids[i]);
        if (known == names.end()) {
            const char* const name = SDL_GetAudioDeviceName(ids[i]);
            if (!name) continue;
            known = names.emplace(ids[i], name).first;
        }
        devices.push_back({known->first, known->second});
    }
    return devices;
}

// False for a removed device. SDL still lists it while a stream plays on it, but cannot open it.
bool is_there(SDL_AudioDeviceID device) {
    const SDL_AudioDeviceID opened = SDL_OpenAudioDevice(device, nullptr);
    SDL_CloseAudioDevice(opened);
    return opened != 0;
}

bool is_listed(SDL_AudioDeviceID device) {
    return std::ranges::count(playback_devices(), device, &Device::id) != 0;
}

void print_found() {
    std::fprintf(stderr, "sound: found a device\n");
}

void print_error() {
    std::fprintf(stderr, "ERROR: sound: %s\n", SDL_GetError());
}

}  // namespace

SoundSystem::SoundSystem() : runs_(SDL_InitSubSystem(SDL_INIT_AUDIO)) {}

SoundSystem::~SoundSystem() {
    if (runs_) SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

std::vector<std::string> audio_device_names() {
    std::vector<std::string> names;
    for (Device& device : playback_devices()) names.push_back(std::move(device.name));
    return names;
}

// --- Opening

std::unique_ptr<AudioOutput> AudioOutput::open(const Choice& choice) {
    if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) {
        print_error();
        return nullptr;
    }
    SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, "1024");
    std::unique_ptr<AudioOutput> output(new AudioOutput(choice));
    if (!output->open_device()) {
        print_error();
        output->wait_for_device();
        // Drops SDL's "device added" events for the devices that were just tried.
        SDL_PumpEvents();
        SDL_FlushEvent(SDL_EVENT_AUDIO_DEVICE_ADDED);
    }
    return output;
}

AudioOutput::AudioOutput(const Choice& choice)
    : choice_(choice), mixer_(choice.mode, choice.optional_level) {}

AudioOutput::~AudioOutput() {
    if (opening_.valid()) SDL_DestroyAudioStream(opening_.get());
    stream_.reset();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

bool AudioOutput::open_chosen_device() {
    return std::ranges::any_of(playback_devices(), [this](const Device& device) {
        return device.name == choice_.device && open_stream(device.id);
    });
}

bool AudioOutput::open_default_device() {
    if (!open_stream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK)) return false;
    if (!choice_.device.empty())
        std::fprintf(stderr, "sound: device '%s' not found, using the system default\n",
                     choice_.device.c_str());
    return true;
}

// If the new stream cannot be opened, the old stream keeps playing.
bool AudioOutput::open_stream(SDL_AudioDeviceID device) {
    const SDL_AudioSpec samples = format();
    return take_stream(SDL_OpenAudioDeviceStream(device, &samples, nullptr, nullptr), device);
}

SDL_AudioSpec AudioOutput::format() const {
    return {SDL_AUDIO_S16LE, static_cast<int>(mixer_.channels()), static_cast<int>(choice_.rate)};
}

bool AudioOutput::take_stream(SDL_AudioStream* stream, SDL_AudioDeviceID device) {
    if (!stream) return false;
    stream_.emplace(stream, mixer_.channels(), choice_.rate);
    playing_on_ = device;
    stream_->set_gain(gain());
    stream_->set_paused(paused_);
    server_.reset();
    return true;
}

// --- Playing

void AudioOutput::play(std::span<const int16_t> main, std::span<const int16_t> optional) {
    played_since_look_ += main.size() / 2;
    if (played_since_look_ >= choice_.rate) look_at_devices();
    if (!stream_) return;
    if (const auto mixed = mixer_.mix(main, optional); !mixed.empty()) stream_->play(mixed);
}

// --- Devices that are added and removed

void AudioOutput::look_at_devices() {
    played_since_look_ = 0;
    if (stream_) follow_choice();
    if (stream_ && is_silenced()) wait_for_device();
    take_opened();
    if (!opening_.valid() && !stream_ && server_ && server_->is_answered()) restart_system();
}

// Plays on the chosen device whenever it is plugged in, and on the system's default device otherwise. SDL
// does not do this by itself: a stream on a removed device stays silent, even after the device is plugged in
// again.
void AudioOutput::follow_choice() {
    const bool on_default = playing_on_ == SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK;
    if (choice_.device.empty() || (!on_default && is_there(playing_on_))) return;
    if (!open_chosen_device() && !on_default) open_default_device();
}

// True if the stream's device was removed and SDL has not switched to another device yet. Until then, SDL
// still lists the removed device.
bool AudioOutput::is_silenced() const {
    const bool on_default = playing_on_ == SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK;
    return std::ranges::any_of(removed_, [&](SDL_AudioDeviceID device) {
        return (on_default || device == playing_on_) && is_listed(device);
    });
}

void AudioOutput::wait_for_device() {
    stream_.reset();
    server_.emplace();
    std::fprintf(stderr, "sound: no device, waiting for one\n");
}

// Restarts SDL's sound, because SDL does not reconnect to a sound server that has restarted. The default
// device is opened on another thread, since this can take some seconds. follow_choice() later switches to the
// player's choice.
void AudioOutput::restart_system() {
    server_.reset();
    removed_.clear();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) {
        server_.emplace();  // the server has stopped again, so wait for it again
        return;
    }
    opening_ = std::async(std::launch::async, [samples = format()] {
        return SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &samples, nullptr, nullptr);
    });
}

// Takes the stream that the thread has opened, if the thread is done. If the thread failed, this function
// tries again, since a device may have been added by now.
void AudioOutput::take_opened() {
    if (!opening_.valid() || opening_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    if (take_stream(opening_.get(), SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK) || open_device()) print_found();
}

void AudioOutput::device_added(SDL_AudioDeviceID device) {
    take_opened();
    if (opening_.valid() || stream_) return;
    // As long as SDL lists a removed device, SDL's default may still be that silent device. So don't open the
    // default then.
    const bool has_default = std::ranges::none_of(removed_, is_listed);
    if (open_chosen_device() || (has_default && open_default_device()) || open_stream(device)) print_found();
}

void AudioOutput::device_removed(SDL_AudioDeviceID device) {
    removed_.push_back(device);
    played_since_look_ = 0;  // gives the system a moment to choose another device
}

// --- The player's settings

void AudioOutput::set_volume(int32_t percent) {
    volume_ = static_cast<float>(std::clamp(percent, 0, 100)) / 100;
    if (stream_) stream_->set_gain(gain());
}

void AudioOutput::set_audible(bool audible) {
    audible_ = audible;
    if (stream_) stream_->set_gain(gain());
}

void AudioOutput::set_paused(bool paused) {
    paused_ = paused;
    if (stream_) stream_->set_paused(paused);
}

void AudioOutput::set_device(const std::string& name) {
    if (name == choice_.device) return;
    const std::string before = std::exchange(choice_.device, name);
    if (open_device()) return;
    print_error();
    choice_.device = before;
}

bool AudioOutput::set_mode(SoundMode mode, double optional_level) {
    if ((mode == SoundMode::Quad) != (choice_.mode == SoundMode::Quad)) return false;
    choice_.mode = mode;
    choice_.optional_level = optional_level;
    mixer_.set_mode(mode, optional_level);
    return true;
}

void AudioOutput::set_woofer(double cutoff) {
    if (std::exchange(woofer_cutoff_, cutoff) == cutoff) return;
    mixer_.set_woofer({cutoff, static_cast<double>(choice_.rate)});
}

}  // namespace ivra
