// A display for tests that open windows: an Xvfb of this program's own, which is as large as they need. Where
// there is no Xvfb, the developer's display serves.
#pragma once

#include <SDL3/SDL_stdinc.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <string>

// SDL talks to the desktop through the first library, and the others check Vulkan and draw. They keep some
// memory to the end; what Ivra forgets to give back to Vulkan is told by its checks.
extern "C" [[gnu::used]] inline const char* __lsan_default_suppressions() {
    return "leak:libdbus\nleak:libVkLayer_khronos_validation\nleak:libvulkan_lvp\n"
           "leak:libgallium\nleak:swrast_dri\nleak:libGLX_mesa\n";
}

namespace ivra {

class XDisplay {
public:
    // False where there is neither a display nor Xvfb.
    static bool is_there() {
        static const XDisplay display;
        return display.name_ != nullptr;
    }

private:
    XDisplay() {
        start_xvfb();
        SDL_setenv_unsafe("SDL_VIDEO_DRIVER", "x11", 1);  // whatever the developer's desktop or shell wants
        name_ = std::getenv("DISPLAY");
    }
    ~XDisplay() {
        if (xvfb_ <= 0) return;
        kill(xvfb_, SIGTERM);
        waitpid(xvfb_, nullptr, 0);
    }

    // Xvfb looks for a free number itself, and writes it once it can be reached.
    void start_xvfb() {
        int number[2];
        if (pipe(number) != 0) return;
        const pid_t parent = getpid();
        xvfb_ = fork();
        if (xvfb_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);  // also when a test crashes
            if (getppid() != parent) _exit(1);
            close(number[0]);
            const std::string write_end = std::to_string(number[1]);
            execlp("Xvfb", "Xvfb", "-displayfd", write_end.c_str(), "-screen", "0", "1920x1200x24",
                   "-nolisten", "tcp", "-noreset", nullptr);
            _exit(1);
        }
        close(number[1]);
        std::string display = ":";
        char digit = 0;
        while (read(number[0], &digit, 1) == 1 && digit != '\n') display += digit;
        close(number[0]);
        if (display.size() > 1) setenv("DISPLAY", display.c_str(), 1);
    }

    const char* name_ = nullptr;
    pid_t xvfb_ = 0;
};

}  // namespace ivra
