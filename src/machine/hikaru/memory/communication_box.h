// The registers through which the two SH-4s send each other words.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace ivra::hikaru {

class CommunicationBox {
public:
    // If no port answers at the address, read() returns nothing and write() returns false. An access of the
    // wrong size is fatal.
    std::optional<uint64_t> read(uint32_t address, uint32_t size) const;
    bool write(uint32_t address, uint32_t size, uint64_t value);

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(bytes_);
    }

private:
    std::array<uint8_t, 64> bytes_{};
};

}  // namespace ivra::hikaru
