// Which frames wait for the display before they are shown.
#pragma once

#include <optional>

#include "host/render/host_graphics.h"
#include "options/run_options.h"

namespace ivra {

// Vsync::On: all frames wait, unless the display is so slow that this would slow the games down. An unknown
// refresh rate counts as fast enough. Vsync::Adaptive: only frames that are on time wait.
DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate);

}  // namespace ivra
