// Which frames wait for the display before they are shown.
#pragma once

#include <optional>

#include "host/render/host_graphics.h"
#include "options/run_options.h"

namespace ivra {

// Says which frames wait for the display:
//     Vsync::Off       no frames
//     Vsync::On        all frames, but none if the display is slower than the games
//     Vsync::Adaptive  only frames that are on time
// An unknown refresh rate counts as fast enough.
DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate);

}  // namespace ivra
