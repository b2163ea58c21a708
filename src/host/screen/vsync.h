// Which frames wait for the display before they are shown.
#pragma once

#include <optional>

#include "host/render/host_graphics.h"
#include "options/run_options.h"

namespace ivra {

// Waiting for a display that is slower than the games would slow them down. For such a display, only
// Vsync::Adaptive makes frames wait, and only those that are on time. An unknown rate counts as fast enough.
DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate);

}  // namespace ivra
