// A 64-bit hash (FNV-1a), which shows whether contents differ.
#pragma once

#include <cstdint>
#include <span>

#include "base/bytes.h"

namespace ivra {

class Fingerprint {
public:
    // The fingerprint of numbers and records, from their bytes in memory.
    template <class... Values>
    explicit Fingerprint(const Values&... values) {
        add(values...);
    }
    template <class... Values>
    void add(const Values&... values) {
        (add_bytes(bytes_of(std::span(&values, 1))), ...);
    }
    void add_bytes(std::span<const uint8_t> bytes) {
        for (const uint8_t byte : bytes) value_ = (value_ ^ byte) * 0x100000001B3;
    }
    uint64_t value() const { return value_; }

private:
    uint64_t value_ = 0xCBF29CE484222325;
};

}  // namespace ivra
