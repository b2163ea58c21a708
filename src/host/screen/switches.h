// Environment variables for the screen. They capture pictures for tests and comparisons, and measure times.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

struct ScreenSwitches {
    std::string screenshots;         // file prefix for the games' pictures; empty: none
    std::string window_screenshots;  // file prefix for pictures of the whole window
    uint32_t screenshot_every = 60;  // frames
    bool picture_fingerprints = false;
    bool window_fingerprints = false;
    bool speed_lines = false;
    bool late_draw = false;  // a frame is drawn while the main thread waits, not while it emulates
    bool times = false;      // prints at the end how long drawing and waiting took
};

ScreenSwitches screen_switches();  // from the environment

}  // namespace ivra
