// The filter between a channel of the sound latch and its amplifier: a capacitor that blocks constant
// voltages, and two low-pass stages. The output is the sum of five values, which the code calls modes. When
// the input changes, a share of the change is added to each mode. Each mode then fades out at its own rate.
#pragma once

#include <array>
#include <complex>
#include <cstdint>

namespace ivra::rollext {

// Resistances in ohms, and capacitances in farads.
struct FilterStages {
    double r1, c1;  // the first stage
    double r2, c2, r3, c3, r4, c4;
};
inline constexpr FilterStages speaker_stages = {3300, 1e-9, 56000, 330e-12, 56000, 680e-12, 56000, 100e-12};
inline constexpr FilterStages woofer_stages = {4700, 1e-9, 56000, 8.2e-9, 56000, 15e-9, 56000, 2.2e-9};

class OutputFilter {
public:
    OutputFilter(const FilterStages& stages, double rate);  // `rate`: samples per second

    int16_t filter(int16_t sample);

private:
    struct Mode {
        std::complex<double> share, step, value = 0;
    };

    std::array<Mode, 5> modes_;
    double gain_;
    int16_t before_ = 0;
};

}  // namespace ivra::rollext
