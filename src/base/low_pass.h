// A second-order Butterworth low-pass filter, as in the amplifier of a woofer.
#pragma once

#include <cstdint>

namespace ivra {

class LowPass {
public:
    // The cutoff frequency and the sample rate are in Hz. If the cutoff is 0, or at least half the sample
    // rate, the filter changes nothing.
    LowPass(double cutoff, double rate);

    int16_t filter(int16_t sample);

private:
    double b0_ = 1, b1_ = 0, b2_ = 0, a1_ = 0, a2_ = 0;
    double x1_ = 0, x2_ = 0, y1_ = 0, y2_ = 0;  // the last two inputs and outputs
};

}  // namespace ivra
