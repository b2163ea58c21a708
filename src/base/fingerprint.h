// A 64-bit hash (FNV-1a), for checking whether two pieces of data are the same.
#pragma once

#include <cstdint>
#include <span>

#include "base/bytes.h"

namespace ivra {

class Fingerprint {
public:
    // Hashes the bytes of numbers and records.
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
