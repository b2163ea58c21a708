// Texas Instruments TMS320C31 without its timers, serial port and DMA.
//
// A board creates a core with its Tms32031Bus and the contents of the boot ROM, maps its data ROM and calls
// run_until(). Memory consists of 32-bit words. The upper 8 bits of an address are ignored. An instruction
// takes one cycle, or four if it jumps.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/tms32031/bus.h"
#include "machine/chips/tms32031/registers.h"

namespace ivra {

class Tms32031 {
public:
    Tms32031(Tms32031Bus& bus, std::span<const uint8_t> boot_rom);
    Tms32031(const Tms32031&) = delete;

    // --- For the board
    void map_rom(uint32_t address, std::span<const uint32_t> words);  // the core reads `words` directly
    void set_halted(bool halted);               // a change to false restarts the chip at its reset vector
    void set_line(unsigned line, bool active);  // INT0 to INT3

    // --- tms32031.cpp
    void run_until(uint64_t time);  // `time` is in cycles; the last instruction may end later
    uint64_t cycles() const { return cycles_; }

    template <class Visitor>
    void visit_state(Visitor& v);  // a saved state has 8472 bytes

    Tms32031Registers regs{};

    uint32_t read(uint32_t address);
    void write(uint32_t address, uint32_t value);

    // --- For instructions
    void push(uint32_t value) { write(++regs.r[tms32031::reg_sp], value); }
    uint32_t pop() { return read(regs.r[tms32031::reg_sp]--); }
    void end_list(uint32_t address) { bus_.end_list(address & address_bits); }
    uint32_t boot_word(unsigned number) const { return boot_rom_[number]; }

    void spend(int cycles) { budget_ -= cycles << (low_power_ ? 4 : 0); }
    void set_low_power(bool on) { low_power_ = on; }
    void jump(uint32_t address) { regs.pc = address & address_bits; }
    void branch_delayed(bool taken, uint32_t target);
    void repeat_next(uint32_t count);
    void wait_for_interrupt();
    void take_interrupt();  // call this whenever an interrupt may be due

private:
    static constexpr uint32_t address_bits = 0xFFFFFF;
    static constexpr uint32_t ram_address = 0x809800;

    // --- tms32031.cpp
    void reset();
    void step();
    void end_round();
    void release_interrupts();
    uint32_t read_device(uint32_t address);

    Tms32031Bus& bus_;
    std::array<uint32_t, 0x1000> boot_rom_{};  // begins with the vectors of reset, interrupts and traps
    std::span<const uint32_t> rom_;
    uint32_t rom_address_ = 0;

    std::array<uint32_t, 0x800> ram_{};
    uint32_t bus_control_ = 0;
    uint16_t lines_ = 0;
    bool held_ = false;      // interrupts must wait until a delayed branch or RPTS has finished
    bool deferred_ = false;  // an interrupt became due while held_ was set
    bool idle_ = false;
    bool low_power_ = false;
    bool halted_ = false;
    bool in_slots_ = false;

    uint64_t cycles_ = 0;  // cycles before the current run
    int64_t budget_ = 0;   // cycles left in the current run
};

inline uint32_t Tms32031::read(uint32_t address) {
    address &= address_bits;
    if (address - ram_address < ram_.size()) return ram_[address - ram_address];
    if (address - rom_address_ < rom_.size()) return rom_[address - rom_address_];
    return read_device(address);
}

template <class Visitor>
void Tms32031::visit_state(Visitor& v) {
    v(regs.r);
    for (int32_t& exponent : regs.exponent) v.range(exponent, -128, 127);
    v.gap(96);
    v(ram_, cycles_);
    v.index(regs.pc, address_bits + 1);
    v(bus_control_, lines_, held_, deferred_, idle_, low_power_, halted_);
    v.gap(1);
}

}  // namespace ivra
