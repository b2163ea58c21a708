// What the environment asks of the screen: captures, for tests and comparisons, and times.
#pragma once

#include <cstdint>
#include <string>

namespace ivra {

struct ScreenSwitches {
    std::string screenshots;         // the files of the games' pictures begin so; empty: none
    std::string window_screenshots;  // those of the whole window
    uint32_t screenshot_every = 60;  // frames
    bool picture_fingerprints = false;
    bool window_fingerprints = false;
    bool speed_lines = false;
    bool late_draw = false;  // a frame is drawn while the main thread waits, not while it emulates
    bool times = false;      // how long drawing and waiting took, told at the end
};

ScreenSwitches screen_switches();  // as the environment has them

}  // namespace ivra
