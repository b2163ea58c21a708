// Starts a window manager on the tests' display if none is running there. Without a window manager, SDL
// cannot make windows full screen.
#pragma once

#include <cstdio>
#include <string>

#include "base/temporary_folder.h"
#include "host/gl/x_display.h"

namespace ivra {

class WindowManager {
public:
    // False if no window manager is running and jwm is not installed.
    static bool is_there() {
        static const WindowManager manager;
        return manager.found_;
    }

private:
    WindowManager() {
        if (!XDisplay::is_there()) return;
        std::FILE* const check = popen("xprop -root _NET_SUPPORTING_WM_CHECK 2>&1", "r");
        found_ = says(check, "window id");
        if (check) pclose(check);
        if (found_) return;

        const TemporaryFolder folder;
        const std::string settings = folder.write("jwmrc",
                                                  "<JWM><Key mask=\"A\" key=\"Tab\">nextstacked</Key>"
                                                  "<StartupCommand>echo ready</StartupCommand></JWM>\n");
        jwm_ = popen(("exec jwm -f '" + settings + "' 2>/dev/null").c_str(), "r");
        found_ = says(jwm_, "ready");
    }

    static bool says(std::FILE* program, const char* text) {
        char line[256];
        while (program && std::fgets(line, sizeof line, program))
            if (std::string(line).find(text) != std::string::npos) return true;
        return false;
    }

    std::FILE* jwm_ = nullptr;  // never closed, because jwm exits by itself when its display is closed
    bool found_ = false;
};

}  // namespace ivra
