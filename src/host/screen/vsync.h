// Which frames wait for the display before they are shown.
#pragma once

#include <optional>

#include "host/render/host_graphics.h"
#include "options/run_options.h"

namespace ivra {

// With Vsync::On, all frames wait. But if the display is slower than the games, no frames wait, because this
// would slow the games down. An unknown refresh rate counts as fast enough. With Vsync::Adaptive, only frames
// that are on time wait.
DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate);

}  // namespace ivra
