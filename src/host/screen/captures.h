// Saves screenshots and prints fingerprints of pictures, so that tests and scripts can compare them.
#pragma once

#include <cstdint>

#include "host/render/board_picture.h"
#include "host/render/host_graphics.h"
#include "host/render/placement.h"
#include "host/screen/switches.h"

namespace ivra {

class Captures {
public:
    explicit Captures(const ScreenSwitches& switches) : switches_(switches) {}

    void take_picture(Drawing& drawing, const PictureInfo& picture, uint32_t frame) const;
    // Call this before the window is presented. `name` says what the window shows, such as "menu".
    void take_window(HostGraphics& graphics, const WindowSize& size, const char* name, uint32_t frame) const;

private:
    bool is_due(const std::string& prefix, uint32_t frame) const {
        return !prefix.empty() && frame % switches_.screenshot_every == 0;
    }

    const ScreenSwitches switches_;
};

}  // namespace ivra
