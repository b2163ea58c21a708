#include "machine/rollext/output_filter.h"

#include <cmath>

#include "base/bytes.h"

namespace ivra::rollext {

namespace {

using Complex = std::complex<double>;

// The roots of d3 s^3 + d2 s^2 + d1 s + 1. At least one of them is real and negative.
std::array<Complex, 3> roots_of(double d3, double d2, double d1) {
    const auto value = [&](double s) { return ((d3 * s + d2) * s + d1) * s + 1; };
    double low = -1 / d1, high = 0;
    while (value(low) > 0) low *= 2;
    for (int i = 0; i < 200; ++i) {
        const double middle = (low + high) / 2;
        (value(middle) > 0 ? high : low) = middle;
    }
    const double real = (low + high) / 2;
    const double t = d3 * real + d2;
    const Complex root = std::sqrt(Complex(t * t - 4 * d3 * (t * real + d1)));
    return {real, (root - t) / (2 * d3), (-t - root) / (2 * d3)};
}

std::array<Complex, 5> poles_of(const FilterStages& s) {
    constexpr double coupling = -74.393691414968;  // 11.8 Hz
    const auto active =
        roots_of(s.r2 * s.r3 * s.r4 * s.c2 * s.c3 * s.c4,
                 s.r3 * s.r4 * s.c3 * s.c4 + (s.r3 + s.r4) * s.r2 * s.c2 * s.c4 + s.r2 * s.r4 * s.c3 * s.c4,
                 s.r2 * s.c2 + s.r2 * s.c4 + (s.r3 + s.r4) * s.c4);
    return {-1 / (s.r1 * s.c1), active[0], active[1], active[2], coupling};
}

}  // namespace

OutputFilter::OutputFilter(const FilterStages& stages, double rate) : gain_(stages.r1 / 3300) {
    const auto poles = poles_of(stages);
    Complex all = 1;  // makes the gain 1 for frequencies that the filter lets through
    for (size_t i = 0; i < 4; ++i) all *= -poles[i];
    for (size_t i = 0; i < poles.size(); ++i) {
        Complex others = 1;
        for (size_t j = 0; j < poles.size(); ++j) {
            if (j != i) others *= poles[i] - poles[j];
        }
        modes_[i] = {all / others, std::exp(poles[i] / rate)};
    }
}

// The sound latch holds each sample's voltage until the next sample, so the filter's input changes only once
// per sample. The header explains the modes.
int16_t OutputFilter::filter(int16_t sample) {
    constexpr double silence = 1e-24;  // smaller numbers would be slow to calculate
    const double step = sample - before_;
    before_ = sample;
    double sum = 0;
    for (Mode& mode : modes_) {
        mode.value = mode.step * mode.value + mode.share * step;
        if (std::norm(mode.value) < silence) mode.value = 0;
        sum += mode.value.real();
    }
    return limit_16(std::lround(sum * gain_));
}

}  // namespace ivra::rollext
