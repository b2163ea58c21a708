// The memory controller of one of the SH-4s: 64 bytes of registers, which choose what the banked areas show
// and start copies from bank to bank. The board itself does the copying, and knows what lies in the banks.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::hikaru {

// In an address behind the controllers, bits 24 to 30 are the bank and the lower bits the offset in it.
inline constexpr uint32_t bank_bytes = 1 << 24;
constexpr uint32_t bank_number(uint32_t bank_address) {
    return bank_address >> 24 & 0x7F;
}

class MemCtl {
public:
    static constexpr uint32_t register_bytes = 64;
    enum class Effect : uint8_t { None, Interrupt, Banks, Transfer };

    void reset(uint32_t first_word);

    // An access is fatal if the register does not support its size.
    uint64_t read(uint32_t offset, uint32_t size) const;
    Effect write(uint32_t offset, uint32_t size, uint64_t value);  // returns what the board has to do next

    // The bank that a 16 MiB area shows. `area`: the upper byte of its addresses, such as 0x02.
    uint8_t bank_of(uint32_t area) const;
    uint32_t bank_address(uint32_t address) const;

    struct Transfer {
        uint32_t from = 0, to = 0;  // bank addresses
        uint32_t words = 0;         // of 32 bits
    };
    Transfer transfer() const;
    void end_transfer(uint32_t from, uint32_t to);  // with the addresses after the last copied word
    bool interrupt() const;                         // a transfer has ended

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(registers_);
    }

private:
    std::array<uint8_t, register_bytes> registers_{};
};

}  // namespace ivra::hikaru
