// What the SH-4s' buses lead to, besides memory.
#include <algorithm>
#include <cinttypes>
#include <utility>

#include "base/fatal.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

// --- Banked areas, also for the SH-4's own transfers

std::optional<uint64_t> Hikaru::banked_read(Side side, uint32_t address, uint32_t size) {
    // Each SH-4 has its own controller, so the same address can lead the two sides to different
    // banks.
    return read_bank(controllers_[side].bank_address(address), size);
}

bool Hikaru::banked_write(Side side, uint32_t address, uint32_t size, uint64_t value) {
    return write_bank(controllers_[side].bank_address(address), size, value);
}

// The memory may go on past what the area shows of it.
template <class Memory>
static Memory shown(Memory memory, uint32_t address) {
    // Cuts the span at the end of the area: from 0x100 bytes into it, at most bank_bytes - 0x100
    // bytes are left, even if the memory is longer.
    return memory.first(std::min(memory.size(), size_t{bank_bytes - address % bank_bytes}));
}

std::span<const uint8_t> Hikaru::Bus::read_span(uint32_t address) {
    const auto bank = bank_address(address);
    // An empty span tells the caller that no bank is behind the address, so there is no memory to
    // access directly.
    return bank ? shown(board_.bank_memory(*bank).read, address) : std::span<const uint8_t>();
}

std::span<uint8_t> Hikaru::Bus::write_span(uint32_t address) {
    const auto bank = bank_address(address);
    return bank ? shown(board_.bank_memory(*bank).write, address) : std::span<uint8_t>();
}

void Hikaru::Bus::written(uint32_t address, size_t bytes) {
    // Whoever writes through write_span() bypasses banked_write(), so code translated from these
    // bytes has to be discarded here.
    if (const auto bank = bank_address(address)) board_.invalidate_code(*bank, bytes);
}

// --- Devices

std::optional<uint64_t> Hikaru::gpu_read(Side, uint32_t address, uint32_t size) {
    return gpu_.read(address, size);
}

bool Hikaru::gpu_write(Side, uint32_t address, uint32_t size, uint64_t value) {
    const bool answered = gpu_.write(address, size, value);
    if (gpu_.take_start()) cores_[Master].end_run();  // nobody else reaches the chips
    // Comes after the write, which can change the GPU's interrupts.
    update_irl();
    return answered;
}

std::optional<uint64_t> Hikaru::box_read(Side, uint32_t address, uint32_t size) {
    return box_.read(address, size);
}

bool Hikaru::box_write(Side, uint32_t address, uint32_t size, uint64_t value) {
    return box_.write(address, size, value);
}

std::optional<uint64_t> Hikaru::mem_ctl_read(Side side, uint32_t address, uint32_t size) {
    const uint32_t offset = address & 0xFFFFFF;
    if (offset < MemCtl::register_bytes) return controllers_[side].read(offset, size);
    // exchange() returns the old flag and sets it, so only the first access is reported. Reads and
    // writes share one flag for each SH-4.
    if (!std::exchange(unmapped_registers_[side], true))
        report_core("unmapped bridge page R%u %08X (reported once)", size * 8, address);
    // A zero counts as an answer, unlike an empty result, so the program carries on.
    return 0;
}

bool Hikaru::mem_ctl_write(Side side, uint32_t address, uint32_t size, uint64_t value) {
    using enum MemCtl::Effect;
    const uint32_t offset = address & 0xFFFFFF;
    if (offset >= MemCtl::register_bytes) {
        if (!std::exchange(unmapped_registers_[side], true))
            report_core("unmapped bridge page W%u %08X = %" PRIX64 " (reported once)", size * 8, address,
                        value);
        return true;
    }
    // A copy from before the write, to find out below which areas really changed their bank.
    const MemCtl before = controllers_[side];
    const auto effect = controllers_[side].write(offset, size, value);
    if (effect == Transfer) run_transfer(side);
    // Only the master's banks are tracked here. An area that is set to the bank it already had is
    // not marked.
    if (effect == Banks && side == Master) {
        for (const uint32_t area : banked_areas) {
            if (controllers_[Master].bank_of(area) != before.bank_of(area)) mark_banked_area(area);
        }
    }
    // Must follow run_transfer(), so that the lines show the state after the transfer.
    if (effect == Transfer || effect == Interrupt) update_irl();
    return true;
}

std::optional<uint64_t> Hikaru::mie_window_read(Side side, uint32_t address, uint32_t size) {
    // The master sees a window of 256 KB, the slave one of 256 bytes that repeats. An address
    // ending in 12345 is offset 0x12345 for the master and 0x45 for the slave.
    const uint32_t offset = address & (side == Master ? 0x3FFFF : 0xFF);
    const auto value = cabinet_.read(offset, size);
    if (!value) report_board("MIE unhandled R%u %08X", size * 8, address);
    return value;
}

bool Hikaru::mie_window_write(Side side, uint32_t address, uint32_t size, uint64_t value) {
    const uint32_t offset = address & (side == Master ? 0x3FFFF : 0xFF);
    if (cabinet_.write(offset, size, static_cast<uint32_t>(value))) return true;
    report_board("MIE unhandled W%u %08X = %" PRIX64, size * 8, address, value);
    return false;
}

std::optional<uint64_t> Hikaru::mie_request_read(Side, uint32_t, uint32_t) {
    // The two values differ only in bit 8, which reads as 0 once the bus is granted.
    return cabinet_.bus_granted() ? 0x0600 : 0x0700;
}

bool Hikaru::mie_request_write(Side side, uint32_t, uint32_t, uint64_t value) {
    // Only bit 8 counts, the same bit that a read answers with: 0x0100 passes on 1, and 0x0000
    // passes on 0. Each side has its own request.
    cabinet_.set_host_request(side, value >> 8 & 1);
    return true;
}

// Some chip's configuration space that only the slave reaches: it is known, and otherwise without effect.
std::optional<uint64_t> Hikaru::configuration_read(Side, uint32_t address, uint32_t size) {
    constexpr uint32_t identity = 0x17C311DB;
    // Every other address stays unanswered, including those that configuration_write() accepts.
    if (address != 0x14000800) return {};
    if (size != 4) memory_range_error("14000800 is 32 bits wide", address, size);
    return identity;
}

bool Hikaru::configuration_write(Side, uint32_t address, uint32_t size, uint64_t) {
    // The listed registers accept a write of the right width and drop its value. The identity at
    // 14000800 is not among them, so a write there is refused.
    switch (address) {
        case 0x1400080D:
            if (size != 1) memory_range_error("1400080D is 8 bits wide", address, size);
            return true;
        case 0x14000804:
        case 0x14000810:
        case 0x14000814:
        case 0x14000818:
        case 0x1400081C:
            if (size != 4)
                memory_range_error("the configuration space at 14000800 is 32 bits wide", address, size);
            return true;
        default: return false;
    }
}

// --- The SH-4s' port A: the main board's EEPROM, the interrupts' lines and the slave's NMI

uint16_t Hikaru::Bus::port_read() {
    // The slave has no inputs here and reads back what it last wrote.
    if (side_ == Slave) return board_.port_a_[Slave];
    const uint32_t data = board_.eeprom_.data_out() << 5;
    // Bit 0 of interrupts_ moves to bit 6 of the port, and bit 4 moves to bit 7.
    const uint32_t interrupts = (board_.interrupts_ & 1) << 6 | (board_.interrupts_ >> 4 & 1) << 7;
    // The interrupt lines are active low, and unused bits read as 1. With interrupts_ at 0x01 and
    // the EEPROM's output at 0, the port reads 0xFF9F. With 0x11 and an output of 1, it reads
    // 0xFF3F.
    return static_cast<uint16_t>((0xFFFF & ~(1 << 5 | interrupts)) | data);
}

void Hikaru::Bus::port_write(uint16_t value) {
    board_.port_a_[side_] = value;
    if (side_ == Slave) {
        // Bit 0 of the slave's port must stay 1. A 0 stops the emulation with an error.
        if (!(value & 1)) fatal("the slave SH-4 pulls its line to the master, which is not implemented");
        return;
    }
    board_.eeprom_.set_pins(value >> 4 & 1, value >> 3 & 1, value >> 2 & 1);
    board_.cores_[Slave].onchip.set_nmi_line(value & 1);
}

}  // namespace ivra
