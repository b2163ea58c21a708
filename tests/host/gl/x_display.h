// The X display for tests that open windows. The tests start their own Xvfb. Without Xvfb, they use the
// developer's display.
#pragma once

#include <SDL3/SDL_stdinc.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <string>

#include "host/passed_leaks.h"

namespace ivra {

// Runs Xvfb for as long as this object exists.
class Xvfb {
public:
    // Xvfb picks a free display number. When it is ready for connections, it writes the number to the pipe.
    Xvfb() {
        int number[2];
        if (pipe(number) != 0) return;
        const pid_t parent = getpid();
        process_ = fork();
        if (process_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);  // also ends Xvfb if a test crashes
            if (getppid() != parent) _exit(1);
            close(number[0]);
            const std::string write_end = std::to_string(number[1]);
            execlp("Xvfb", "Xvfb", "-displayfd", write_end.c_str(), "-screen", "0", "1920x1200x24",
                   "-nolisten", "tcp", "-noreset", nullptr);
            _exit(1);
        }
        close(number[1]);
        char digit = 0;
        while (read(number[0], &digit, 1) == 1 && digit != '\n') name_ += digit;
        close(number[0]);
        if (!name_.empty()) name_.insert(name_.begin(), ':');
    }
    ~Xvfb() {
        if (process_ <= 0) return;
        kill(process_, SIGTERM);
        waitpid(process_, nullptr, 0);
    }
    Xvfb(const Xvfb&) = delete;
    Xvfb& operator=(const Xvfb&) = delete;

    const std::string& name() const { return name_; }  // empty if Xvfb is not running

private:
    std::string name_;
    pid_t process_ = 0;
};

class XDisplay {
public:
    // False if there is neither a display nor Xvfb.
    static bool is_there() {
        static const XDisplay display;
        return display.name_ != nullptr;
    }

private:
    XDisplay() {
        if (!own_.name().empty()) setenv("DISPLAY", own_.name().c_str(), 1);
        SDL_setenv_unsafe("SDL_VIDEO_DRIVER", "x11", 1);  // even if the developer's desktop uses Wayland
        name_ = std::getenv("DISPLAY");
    }

    const Xvfb own_;
    const char* name_ = nullptr;
};

}  // namespace ivra
