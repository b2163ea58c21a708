/*
 * Turns the vsync setting and the display's refresh rate into separate waiting rules for punctual
 * and late frames.
 */
#include "host/screen/vsync.h"

namespace ivra {

DisplayWait display_wait(Vsync vsync, std::optional<float> refresh_rate) {
    constexpr float slowest = 59.92F;  // frames a second
    if (vsync == Vsync::Adaptive) return {.on_time = true, .late = false};
    // A 50 Hz display gives false for both. An unknown rate is replaced by the limit itself and
    // passes.
    const bool waits = vsync == Vsync::On && refresh_rate.value_or(slowest) >= slowest;
    return {waits, waits};
}

}  // namespace ivra
