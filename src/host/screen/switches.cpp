/*
 * Fills the switches from the environment on each call, so later changes to the variables do not
 * reach a copy that was already taken.
 */
#include "host/screen/switches.h"

#include <limits>

#include "base/environment.h"
#include "options/setting_values.h"

namespace ivra {

ScreenSwitches screen_switches() {
    ScreenSwitches switches;
    switches.screenshots = env_text("IVRA_SCREENSHOT");
    switches.window_screenshots = env_text("IVRA_WINDOW_SHOT");
    const auto every =
        parse_whole_number(env_text("IVRA_SCREENSHOT_EVERY"), 1, std::numeric_limits<int32_t>::max());
    // Without a valid number the default of 60 stays. The upper limit fits into 32 bits, so the
    // cast loses nothing.
    if (every) switches.screenshot_every = static_cast<uint32_t>(*every);
    switches.picture_fingerprints = env_flag("IVRA_PICTURE_FP");
    switches.window_fingerprints = env_flag("IVRA_WINDOW_FP");
    switches.speed_lines = env_flag("IVRA_SPEED");
    switches.late_draw = env_flag("IVRA_LATE_DRAW");
    switches.times = env_flag("IVRA_STATS");
    return switches;
}

}  // namespace ivra
