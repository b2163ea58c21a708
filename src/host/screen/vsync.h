// Which frames wait for the display before they are shown.
#pragma once

#include <optional>

#include "host/render/host_graphics.h"
#include "options/run_options.h"

namespace ivra {

// If the display is slower than the games, waiting for it would slow them down. Only Vsync::Adaptive then
// makes frames wait, and it never lets a late frame wait. An unknown refresh rate counts as fast enough.
DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate);

}  // namespace ivra
