// Which frames wait for the display before they are shown.
#pragma once

#include <optional>

#include "host/render/host_graphics.h"
#include "options/run_options.h"

namespace ivra {

// A display that shows fewer frames than the games have would slow them down, so then only Vsync::Adaptive
// waits, and only with frames that are on time. An unknown rate counts as fast enough.
DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate);

}  // namespace ivra
