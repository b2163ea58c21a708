// Runs Ivra as a player does, but with separate settings and a separate current folder. Stops Ivra after five
// minutes, so that no test waits for ever.
#pragma once

#include <sys/wait.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <string>
#include <vector>

#include "base/shell.h"
#include "host/screen/window_manager.h"

namespace ivra {

class Program {
public:
    // The text `before` comes right before Ivra in the shell command. It can set environment variables, or
    // run Ivra with another program, such as an emulator for a different processor.
    Program(const TemporaryFolder& here, const std::string& arguments, const std::string& before = "") {
        const std::string folder = shell_word(here.path());
        const std::string command =
            "cd " + folder + " && unset APPIMAGE IVRA_CONFIG IVRA_LOG; echo $$; exec timeout -k 100 300 env" +
            " XDG_CONFIG_HOME=" + folder + " XDG_CACHE_HOME=" + folder + "/cache" +
            " IVRA_STOP_BOX=0 SDL_AUDIO_DRIVER=dummy" + desktop_leaks_ + before + " " +
            shell_word(IVRA_PROGRAM) + " " + arguments +
            " 2>&1 <<.\nleak:libdbus\nleak:libgallium\nleak:libGLX_mesa\n.\n";
        pipe_ = popen(command.c_str(), "r");
        process_ = std::atoi(read_line().c_str());
    }
    ~Program() { end(); }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    // Waits until the program has printed `text`. Returns false if the program ends first.
    bool says(const std::string& text) {
        while (said_.find(text) == std::string::npos) {
            const std::string line = read_line();
            if (line.empty()) return false;
            said_ += line;
        }
        return true;
    }
    void signal(int number) const {
        ASSERT_GT(process_, 0) << "it runs no more, or never did: " << said_;
        kill(process_, number);
    }

    // Waits until the program ends. Returns its exit status, or -1 after a crash.
    int end() {
        if (!pipe_) return status_;
        for (std::string line; !(line = read_line()).empty();) said_ += line;
        const int status = pclose(pipe_);
        pipe_ = nullptr;
        process_ = 0;
        return status_ = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    const std::string& said() const { return said_; }  // all lines read so far, errors included

private:
    std::string read_line() {
        std::string line;
        for (int c; (c = std::fgetc(pipe_)) != EOF;) {
            line += static_cast<char>(c);
            if (c == '\n') break;
        }
        return line;
    }

    // Hides memory leaks in the libraries that SDL uses to draw and to talk to the desktop.
    static constexpr const char* desktop_leaks_ =
        " LSAN_OPTIONS=suppressions=/dev/stdin:print_suppressions=0 ";

    std::FILE* pipe_;
    pid_t process_ = 0;
    std::string said_;
    int status_ = -1;
};

// Finds the lines with picture fingerprints in the program's output, starting at `frame`. The program prints
// these lines if IVRA_PICTURE_FP is 1.
inline std::vector<std::string> pictures_from(unsigned frame, const std::string& said) {
    std::vector<std::string> pictures;
    std::istringstream lines(said);
    for (std::string line; std::getline(lines, line);) {
        unsigned number = 0;
        if (std::sscanf(line.c_str(), "PICFP frame=%u", &number) == 1 && number >= frame)
            pictures.push_back(line);
    }
    return pictures;
}

inline bool can_press_keys() {
    return WindowManager::is_there() && is_installed("xdotool");
}

// Activates the window with this title, then presses and releases the key. Returns false if no such window
// appears within a minute. Two calls of xdotool are needed: with a single call, a key that closes the window
// would never be released.
inline bool press_key(const std::string& window, const std::string& key) {
    return std::system(("timeout 60 xdotool search --sync --onlyvisible --name '" + window +
                        "' windowactivate --sync && xdotool key " + key)
                           .c_str()) == 0;
}

}  // namespace ivra
