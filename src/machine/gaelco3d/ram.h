// 64 KiB of memory for the 68000 family. It is stored as 32-bit numbers in the byte order of this computer,
// but read() and write() make it look big-endian.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>

namespace ivra::gaelco3d {

class Ram {
public:
    // Addresses must be aligned; only their low 16 bits count.
    template <std::unsigned_integral T>
    T read(uint32_t address) const {
        return static_cast<T>(long_at(address) >> shift<T>(address));
    }
    template <std::unsigned_integral T>
    void write(uint32_t address, T value) {
        constexpr uint32_t lane = static_cast<T>(~T{0});
        uint32_t& whole = longs[address / 4 % longs.size()];
        whole = (whole & ~(lane << shift<T>(address))) | uint32_t{value} << shift<T>(address);
    }

    std::array<uint32_t, 0x4000> longs{};

private:
    uint32_t long_at(uint32_t address) const { return longs[address / 4 % longs.size()]; }
    template <class T>
    static unsigned shift(uint32_t address) {
        return 8 * (4 - sizeof(T) - address % 4);
    }
};

}  // namespace ivra::gaelco3d
