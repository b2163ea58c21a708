// Runs a separate PulseAudio server, so that a test can add and remove devices. A device's name is also its
// description.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <string>

#include "base/temporary_folder.h"

namespace ivra {

class SoundServer {
public:
    SoundServer() {
        const std::string folder = "'" + folder_.path() + "'";
        setenv("PULSE_SERVER", ("unix:" + (folder_ / "native")).c_str(), 1);
        // The server also has a microphone. PulseAudio numbers microphones and outputs separately, so a
        // microphone and an output can have the same number. SDL must not confuse them.
        server_ = popen(("env XDG_RUNTIME_DIR=" + folder + " HOME=" + folder +
                         " pulseaudio -n --exit-idle-time=60 --use-pid-file=no --log-level=info" +
                         " -L 'module-native-protocol-unix auth-anonymous=1 socket=" + (folder_ / "native") +
                         "' -L module-null-source 2>&1 | grep --line-buffered 'startup complete'")
                            .c_str(),
                        "r");
        is_there_ = std::fgetc(server_) != EOF;
    }
    ~SoundServer() {
        if (is_there_) ask("pactl exit");
        pclose(server_);
        unsetenv("PULSE_SERVER");
    }
    bool is_there() const { return is_there_; }

    // Returns the device's number, which remove() needs.
    std::string add(const std::string& name) {
        return ask("pactl load-module module-null-sink sink_name=" + name +
                   " sink_properties=device.description=" + name);
    }
    void remove(const std::string& number) { ask("pactl unload-module " + number); }
    void choose(const std::string& name) { ask("pactl set-default-sink " + name); }
    void suspend(const std::string& name) { ask("pactl suspend-sink " + name + " 1"); }

    // The names of all devices that are playing sound.
    std::string playing() {
        std::string names, number, name;
        for (std::istringstream lines(ask("pactl list short sinks")); lines >> number >> name;) {
            for (std::istringstream inputs(ask("pactl list short sink-inputs | cut -f 2")); inputs;) {
                std::string played_on;
                if (inputs >> played_on && played_on == number) names += name;
            }
            lines.ignore(1000, '\n');
        }
        return names;
    }

    // The speakers that the sound's channels are meant for, such as "front-left,front-right".
    std::string speakers() { return ask("pactl list sink-inputs | sed -n 's/.*Channel Map: //p'"); }

private:
    static std::string ask(const std::string& command) {
        std::FILE* const answer = popen((command + " 2>/dev/null").c_str(), "r");
        std::string text;
        for (int c; (c = std::fgetc(answer)) != EOF;) text += static_cast<char>(c);
        pclose(answer);
        return text;
    }
    const TemporaryFolder folder_;
    std::FILE* server_;
    bool is_there_ = false;
};

}  // namespace ivra
