/*
 * Runs the chip one instruction at a time against a budget of cycles. run_until() sets the budget,
 * instructions reduce it through spend(), and a repeated block is sent back to its start between
 * two instructions. held_ and deferred_ carry an interrupt request across code that must not be
 * interrupted, and release_interrupts() then delivers it.
 */
#include "machine/chips/tms32031/tms32031.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "base/bytes.h"
#include "machine/chips/tms32031/instructions.h"

namespace ivra {

using namespace tms32031;

namespace {
constexpr uint32_t peripheral_page = 0x8080, bus_control_address = 0x808064;
constexpr uint32_t external_lines = 0xF;
constexpr uint32_t interrupt_sources = 0xFFF;
}  // namespace

Tms32031::Tms32031(Tms32031Bus& bus, std::span<const uint8_t> boot_rom) : bus_(bus) {
    std::ranges::copy(boot_rom.first(std::min(boot_rom.size(), sizeof boot_rom_)),
                      writable_bytes_of(boot_rom_).begin());
    // The copy must come first, because reset() takes the start address from word 0. A short image
    // leaves the remaining words at 0.
    reset();
}

void Tms32031::map_rom(uint32_t address, std::span<const uint32_t> words) {
    rom_address_ = address;
    rom_ = words;
}

void Tms32031::reset() {
    regs.status() = regs.r[reg_ie] = regs.r[reg_iof] = 0;
    regs.r[reg_if] = lines_ & external_lines;
    bus_control_ = 0x10F8;
    held_ = deferred_ = idle_ = low_power_ = false;
    jump(boot_rom_[0]);
}

void Tms32031::set_halted(bool halted) {
    if (std::exchange(halted_, halted) && !halted) reset();
}

void Tms32031::set_line(unsigned line, bool active) {
    lines_ = static_cast<uint16_t>((lines_ & ~(1u << line)) | (active ? 1u << line : 0));
    // A line that becomes inactive does not clear its flag, so a short pulse stays pending.
    regs.r[reg_if] |= lines_ & external_lines;
}

// --- Running

void Tms32031::run_until(uint64_t time) {
    if (cycles_ >= time) return;
    budget_ = static_cast<int64_t>(time - cycles_);
    if (!halted_) take_interrupt();
    // A halted or idle chip lets the whole time pass without running anything.
    if (halted_ || idle_) budget_ = 0;
    while (budget_ > 0) {
        if (regs.status() & status_repeat && regs.pc == regs.r[reg_re] + 1)
            end_round();
        else
            step();
    }
    // The budget is zero or negative here, so an overrun is added: with a time of 100 and a budget
    // of -3, the next run begins at 103.
    cycles_ = time - static_cast<uint64_t>(budget_);
}

inline void Tms32031::step() {
    const uint32_t word = read(regs.pc);
    regs.pc = (regs.pc + 1) & address_bits;
    spend(1);
    tms32031_functions[word >> 21](*this, word);
}

// A delayed branch runs the next three instructions before it jumps. If there is another delayed branch among
// these three, that branch jumps at once.
void Tms32031::branch_delayed(bool taken, uint32_t target) {
    const bool first = !std::exchange(in_slots_, true);
    if (first) {
        held_ = true;
        for (int slot = 0; slot < 3; ++slot) step();
    }
    // The jump comes before the release, so that an interrupt pushes the branch target as its
    // return address.
    if (taken) jump(target);
    if (first) {
        in_slots_ = false;
        release_interrupts();
    }
}

void Tms32031::repeat_next(uint32_t count) {
    regs.r[reg_rs] = regs.r[reg_re] = regs.pc;
    // The first pass is not counted: a count of 2 runs the instruction three times.
    regs.r[reg_rc] = count;
    regs.status() |= status_repeat;
    held_ = true;
}

void Tms32031::end_round() {
    const uint32_t end = regs.pc;
    uint32_t& rounds_left = regs.r[reg_rc];
    --rounds_left;
    if (!bit(rounds_left, 31)) {
        jump(regs.r[reg_rs]);
        if (regs.pc != end) return;
        rounds_left = 0xFFFFFFFF;  // the block is empty, so the remaining rounds take no time
    }
    regs.status() &= ~status_repeat;
    release_interrupts();
}

// --- Interrupts

void Tms32031::take_interrupt() {
    uint32_t& flags = regs.r[reg_if];
    const uint32_t due = flags & regs.r[reg_ie] & interrupt_sources;
    if (due == 0 || !(regs.status() & status_interrupts)) return;
    idle_ = false;
    if (held_) {
        deferred_ = true;
        return;
    }
    // The lowest bit wins. If bits 1 and 2 are due, the number is 1 and the vector is word 2 of
    // the boot ROM.
    const int number = std::countr_zero(due);
    // A line that is still active requests its interrupt again.
    flags = (flags & ~(1u << number)) | (lines_ & external_lines);
    push(regs.pc);
    regs.status() &= ~status_interrupts;
    jump(boot_rom_[static_cast<size_t>(number) + 1]);
    spend(4);
}

void Tms32031::release_interrupts() {
    held_ = false;
    if (std::exchange(deferred_, false)) take_interrupt();
}

void Tms32031::wait_for_interrupt() {
    regs.status() |= status_interrupts;
    idle_ = true;
    // idle_ is already set here, because this call clears it if a request is due.
    take_interrupt();
    if (idle_) budget_ = 0;
}

// --- Memory

uint32_t Tms32031::read_device(uint32_t address) {
    if (address < boot_rom_.size()) return boot_rom_[address];
    if (address >> 8 != peripheral_page) return bus_.read(address);
    return address == bus_control_address ? bus_control_ : 0;
}

void Tms32031::write(uint32_t address, uint32_t value) {
    address &= address_bits;
    // The subtraction is unsigned, so addresses below the RAM wrap to large values and one
    // comparison checks both ends.
    if (address - ram_address < ram_.size())
        ram_[address - ram_address] = value;
    else if (address >> 8 != peripheral_page)
        bus_.write(address, value);
    else if (address == bus_control_address)
        bus_control_ = value & 0x1FFE;
}

}  // namespace ivra
