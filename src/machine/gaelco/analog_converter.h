// The A/D converter for the analog controls of a Gaelco cabinet. The main processor reads all channels in
// parallel, one bit at a time and the highest bit first.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class AnalogConverter {
public:
    AnalogConverter() = default;
    // All channels have the value `first` until the inputs are sampled for the first time.
    explicit AnalogConverter(uint8_t first) { samples_.fill(first); }

    std::array<uint8_t, 4> inputs = {0x80, 0x80, 0x80, 0x80};

    // Call this on each falling edge of the clock line. The eighth call after start() samples the inputs.
    void next_bits() {
        for (uint8_t& byte : shift_) byte = static_cast<uint8_t>(byte << 1);
        if (++clocks_ == 8) samples_ = inputs;
    }
    // Call this on each falling edge of the start line. The program can then read the latest samples.
    void start() {
        clocks_ = 0;
        shift_ = samples_;
    }
    uint8_t data() const {  // one bit of each channel; bit 0 is channel 0
        return static_cast<uint8_t>(shift_[0] >> 7 | shift_[1] >> 7 << 1 | shift_[2] >> 7 << 2 |
                                    shift_[3] >> 7 << 3);
    }

    // A saved state stores the converter in two parts. The first part contains the bytes that the main
    // processor is reading.
    template <class Visitor>
    void visit_shift_registers(Visitor& v) {  // 4 bytes
        v(shift_);
    }
    template <class Visitor>
    void visit_samples(Visitor& v) {  // 5 bytes
        v(samples_, clocks_);
    }

private:
    std::array<uint8_t, 4> shift_{};
    std::array<uint8_t, 4> samples_ = inputs;
    uint8_t clocks_ = 0;
};

}  // namespace ivra
