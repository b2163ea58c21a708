// The converter of a Gaelco cabinet's analog controls. The main processor reads one bit of every channel at a
// time, the highest bit first.
#pragma once

#include <array>
#include <cstdint>

namespace ivra {

class AnalogConverter {
public:
    AnalogConverter() = default;
    // `first`: the value of all channels until `inputs` are read for the first time.
    explicit AnalogConverter(uint8_t first) { taken_.fill(first); }

    std::array<uint8_t, 4> inputs = {0x80, 0x80, 0x80, 0x80};

    // Call start() on each falling edge of the start line, and next_bits() on each falling edge of the clock
    // line. The inputs are sampled at the eighth bit, for the next start().
    void next_bits() {
        for (uint8_t& byte : shift_) byte = static_cast<uint8_t>(byte << 1);
        if (++clocks_ == 8) taken_ = inputs;
    }
    void start() {
        clocks_ = 0;
        shift_ = taken_;
    }
    uint8_t data() const {  // a bit of each channel, channel 0 in bit 0
        return static_cast<uint8_t>(shift_[0] >> 7 | shift_[1] >> 7 << 1 | shift_[2] >> 7 << 2 |
                                    shift_[3] >> 7 << 3);
    }

    // A saved state stores the bytes that the main processor is reading in one place, and the rest of the
    // converter in another.
    template <class Visitor>
    void visit_shown(Visitor& v) {  // 4 bytes
        v(shift_);
    }
    template <class Visitor>
    void visit_taken(Visitor& v) {  // 5 bytes
        v(taken_, clocks_);
    }

private:
    std::array<uint8_t, 4> shift_{};
    std::array<uint8_t, 4> taken_ = inputs;
    uint8_t clocks_ = 0;
};

}  // namespace ivra
