/*
 * Keeps an SH-4's bank selection and the state of its bank-to-bank copy in a plain array of
 * register bytes. write() stores a value and returns the effect that the board must carry out. For
 * a copy, the board takes the addresses and length from transfer(), moves the data and calls
 * end_transfer(), which raises the interrupt condition. It lasts until the program clears it
 * through the status register.
 */
#include "machine/hikaru/memory/mem_ctl.h"

#include <cstring>

#include "base/bytes.h"
#include "base/fatal.h"

namespace ivra::hikaru {

namespace {

constexpr uint32_t status = 0x04, status_done = 1 << 12, status_fixed = 0xE000;
constexpr uint32_t from_register = 0x30, to_register = 0x34, control = 0x38;
constexpr uint32_t control_start = 1 << 24, control_words = 0xFFFFFF;

// Registers that can only be written in one size. All other registers accept writes of any size.
struct Register {
    uint32_t offset;
    uint32_t size;
    const char* otherwise;
};
constexpr Register registers[] = {
    {status, 2, "the status is 16 bits wide"},
    {0x06, 2, "+06 is 16 bits wide"},
    {from_register, 4, "the transfer registers are 32 bits wide"},
    {to_register, 4, "the transfer registers are 32 bits wide"},
    {control, 4, "the transfer registers are 32 bits wide"},
};

// Registers that select the banks of neighbouring 16 MiB areas, one register per area.
struct BankRegisters {
    uint32_t area;    // the upper byte of the first area's addresses
    uint32_t offset;  // the offset of the first area's register
    uint32_t count;   // how many areas
};
// The registers are one byte each, so areas 0x16 and 0x17 use offsets 0x12 and 0x13, and areas
// 0x02 and 0x03 use 0x1A and 0x1B.
constexpr BankRegisters bank_registers[] = {{0x16, 0x12, 2}, {0x02, 0x1A, 2}, {0x18, 0x1C, 1}};

[[noreturn]] void error(const char* text, uint32_t size, uint32_t offset) {
    fatal("memory controller: %s (%u bytes at %08X)", text, size, 0x04000000 + offset);
}

}  // namespace

void MemCtl::reset(uint32_t first_word) {
    registers_ = {};
    store_le<uint32_t>(&registers_[0], first_word);
}

uint64_t MemCtl::read(uint32_t offset, uint32_t size) const {
    if (size > 8 || offset + size > register_bytes) error("a register read of that size", size, offset);
    return load_le_value(&registers_[offset], size);
}

MemCtl::Effect MemCtl::write(uint32_t offset, uint32_t size, uint64_t value) {
    for (const Register& reg : registers) {
        if (reg.offset == offset && reg.size != size) error(reg.otherwise, size, offset);
    }
    if (size > 8 || offset + size > register_bytes) error("a register write of that size", size, offset);
    if (offset == status) {
        // Writing a 1 clears a status bit and writing a 0 keeps it, except that bits 13 to 15
        // cannot be cleared. After a transfer the status is 0x1000, and writing 0x1000 makes it 0.
        const auto kept = load_le<uint16_t>(&registers_[status]) & (~value | status_fixed);
        store_le<uint16_t>(&registers_[status], static_cast<uint16_t>(kept));
        return Effect::Interrupt;
    }
    std::memcpy(&registers_[offset], &value, size);
    // Bit 24 starts the copy and the bits below it are the length: 0x01000400 asks for 0x400
    // words, or 4096 bytes.
    if (offset == control) return value & control_start ? Effect::Transfer : Effect::None;
    for (const BankRegisters& banks : bank_registers) {
        // Any overlap counts, not just an equal offset. A 4-byte write at 0x18 reaches 0x1B, so it
        // changes the banks of areas 0x02 and 0x03.
        if (offset < banks.offset + banks.count && offset + size > banks.offset) return Effect::Banks;
    }
    return Effect::None;
}

uint8_t MemCtl::bank_of(uint32_t area) const {
    for (const BankRegisters& banks : bank_registers) {
        if (area >= banks.area && area < banks.area + banks.count)
            return registers_[banks.offset + area - banks.area];
    }
    return 0;
}

uint32_t MemCtl::bank_address(uint32_t address) const {
    // With 0x10 in the register of area 0x03, the address 0x03123456 becomes 0x10123456. An area
    // without a register gets bank 0.
    return uint32_t{bank_of(address >> 24)} << 24 | (address & 0xFFFFFF);
}

MemCtl::Transfer MemCtl::transfer() const {
    return {load_le<uint32_t>(&registers_[from_register]), load_le<uint32_t>(&registers_[to_register]),
            load_le<uint32_t>(&registers_[control]) & control_words};
}

void MemCtl::end_transfer(uint32_t from, uint32_t to) {
    store_le<uint32_t>(&registers_[from_register], from);
    store_le<uint32_t>(&registers_[to_register], to);
    // Clearing the control register also drops the start bit, so a finished copy does not look
    // like a pending one.
    store_le<uint32_t>(&registers_[control], 0);
    store_le<uint16_t>(&registers_[status], status_done);
}

bool MemCtl::interrupt() const {
    return load_le<uint16_t>(&registers_[status]) & status_done;
}

}  // namespace ivra::hikaru
