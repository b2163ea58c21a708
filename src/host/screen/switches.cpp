#include "host/screen/switches.h"

#include <cstdlib>
#include <limits>

#include "base/folders.h"
#include "options/setting_values.h"

namespace ivra {

ScreenSwitches screen_switches() {
    const auto text = [](const char* variable) -> std::string {
        const char* const value = std::getenv(variable);
        return value ? value : "";
    };
    ScreenSwitches switches;
    switches.screenshots = text("IVRA_SCREENSHOT");
    switches.window_screenshots = text("IVRA_WINDOW_SHOT");
    const auto every =
        parse_whole_number(text("IVRA_SCREENSHOT_EVERY"), 1, std::numeric_limits<int32_t>::max());
    if (every) switches.screenshot_every = static_cast<uint32_t>(*every);
    switches.picture_fingerprints = env_flag("IVRA_PICTURE_FP");
    switches.window_fingerprints = env_flag("IVRA_WINDOW_FP");
    switches.speed_lines = env_flag("IVRA_SPEED");
    switches.late_draw = env_flag("IVRA_LATE_DRAW");
    switches.times = env_flag("IVRA_STATS");
    return switches;
}

}  // namespace ivra
