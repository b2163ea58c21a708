/*
 * Filters samples one at a time with a recurrence over the last two inputs and outputs, whose
 * factors the constructor works out once.
 */
#include "base/low_pass.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "base/bytes.h"

namespace ivra {

LowPass::LowPass(double cutoff, double rate) {
    if (cutoff <= 0 || 2 * cutoff >= rate) return;
    const double angle = 2 * std::numbers::pi * cutoff / rate;
    const double alpha = std::sin(angle) / std::numbers::sqrt2, scale = 1 + alpha;
    b1_ = (1 - std::cos(angle)) / scale;
    b0_ = b2_ = b1_ / 2;
    a1_ = -2 * std::cos(angle) / scale;
    a2_ = (1 - alpha) / scale;
}

int16_t LowPass::filter(int16_t sample) {
    const double y = b0_ * sample + b1_ * x1_ + b2_ * x2_ - a1_ * y1_ - a2_ * y2_;
    x2_ = std::exchange(x1_, sample);
    // Keeps the output before rounding and limiting, so that neither affects later samples.
    y2_ = std::exchange(y1_, y);
    return limit_16(std::lround(y));
}

}  // namespace ivra
