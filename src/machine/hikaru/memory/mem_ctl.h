// The memory controller of an SH-4. Its 64 bytes of registers select the banks that the SH-4 sees in its
// banked areas. They can also start a copy from bank to bank. The board then does the copying, since it knows
// what is in the banks.
#pragma once

#include <array>
#include <cstdint>

namespace ivra::hikaru {

// In a bank address, bits 24 to 30 are the bank, and bits 0 to 23 are the offset in the bank.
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

    // The bank that is selected for a 16 MiB area. `area` is the upper byte of the area's addresses, such as
    // 0x02.
    uint8_t bank_of(uint32_t area) const;
    uint32_t bank_address(uint32_t address) const;

    struct Transfer {
        uint32_t from = 0, to = 0;  // bank addresses
        uint32_t words = 0;         // 32-bit words
    };
    Transfer transfer() const;
    void end_transfer(uint32_t from, uint32_t to);  // `from` and `to` point just after the last copied word
    bool interrupt() const;  // true after a transfer, until the program acknowledges it

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(registers_);
    }

private:
    std::array<uint8_t, register_bytes> registers_{};
};

}  // namespace ivra::hikaru
