// Environment variables for developers. They take screenshots, print fingerprints of pictures, and measure
// times.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

struct ScreenSwitches {
    std::string screenshots;         // start of the file names for pictures of the game; empty: none
    std::string window_screenshots;  // start of the file names for pictures of the whole window
    uint32_t screenshot_every = 60;  // frames
    bool picture_fingerprints = false;
    bool window_fingerprints = false;
    bool speed_lines = false;
    bool late_draw = false;  // draws each frame while the main thread waits, not while it emulates
    bool times = false;      // prints at exit how long drawing and waiting took
};

ScreenSwitches screen_switches();  // from the environment

}  // namespace ivra
