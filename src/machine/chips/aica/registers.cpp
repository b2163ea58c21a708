// The AICA's registers, with the interrupts, timers and DMA that they control.
#include "machine/chips/aica/registers.h"

#include <algorithm>
#include <bit>
#include <cstdio>

#include "base/log.h"
#include "machine/chips/aica/aica.h"

namespace ivra {

using namespace aica;

namespace {

constexpr uint32_t most_reports = 64;

constexpr bool exists(uint32_t offset) {
    if (offset < registers_end) {
        return offset < 0x28C0 || offset >= 0x3000 || offset == arm_reset || offset == interrupt_level ||
               offset == interrupt_clear;
    }
    return offset < working_registers_end;
}

}  // namespace

// --- Reading

uint32_t Aica::read(uint32_t offset, uint32_t bytes) {
    // The value is taken before the flag is cleared, so this read still shows it. peek() looks at
    // a register without that effect.
    const uint32_t value = peek(offset, bytes), place = offset & 0x7FFC;
    if (!exists(place) && place < registers_end) report('R', place, 2, 0);
    // Reading the upper byte clears the channel's end-of-loop flag.
    if (place == monitor && (offset & 3) + bytes > 1 && !(offset & 2)) channels_.clear_loop_end(monitored());
    return value;
}

uint32_t Aica::peek(uint32_t offset, uint32_t bytes) const {
    // A register fills the lower two of its four addresses. The upper two read as 0 and ignore
    // writes.
    if (offset & 2) return 0;
    const uint32_t value = value_of(offset & 0x7FFC) >> (offset & 1) * 8;
    return bytes == 1 ? value & 0xFF : value;
}

uint16_t Aica::value_of(uint32_t offset) const {
    if (offset >= working_registers) return exists(offset) ? dsp_.read(offset - working_registers) : 0;
    switch (offset) {
        case monitor: return channels_.monitor(monitored(), bit(regs_[monitor_selection], 14));
        case monitor_position: return channels_.position(monitored());
        default: return regs_[offset];
    }
}

// --- Writing

void Aica::write(uint32_t offset, uint32_t bytes, uint32_t value) {
    if (offset & 2) return;
    const uint32_t place = offset & 0x7FFC;
    if (!exists(place)) return report('W', offset & 0x7FFF, bytes, value);
    if (bytes == 1) {
        // A byte write keeps the other half of the register: if it holds 0x1234, writing 0xAB to
        // its odd address makes 0xAB34.
        const uint32_t other = value_of(place);
        value = offset & 1 ? (other & 0x00FF) | value << 8 : (other & 0xFF00) | (value & 0xFF);
    }
    set(place, static_cast<uint16_t>(value));
}

void Aica::set(uint32_t offset, uint16_t value) {
    if (offset >= working_registers) return dsp_.write(offset - working_registers, value);
    if (offset < channel_registers_end) return set_channel(offset, value);
    // Cases that return don't store the value as written. The others store it before follow()
    // runs, because the code called from there reads the register again.
    switch (offset) {
        case scipd:
            if (value & software_interrupt) raise(software_interrupt);
            return;
        // Each 1 bit clears a pending interrupt. The update then sets the level for the lowest
        // enabled one that is still pending.
        case scire: regs_[scipd] &= ~value; return update_arm_interrupt();
        case mcipd: regs_[mcipd] |= value & software_interrupt; return;
        case mcire: regs_[mcipd] &= ~value; return;
        case interrupt_clear:
            if (value & 1) arm_interrupt_ = false;
            return;
        case scieb:
        case mcieb: value &= all_interrupts; break;
        case scilv0:
        case scilv1:
        case scilv2: value &= 0xFF; break;
        default: break;
    }
    regs_[offset] = value;
    follow(offset);
}

// Updates whatever depends on the register.
void Aica::follow(uint32_t offset) {
    if (offset < output_levels_end) return read_output_levels();
    if (offset >= program && offset < program_end) return dsp_.program_changed();
    switch (offset) {
        case master:
            memory_.mask = regs_.ram_mask();
            read_output_levels();
            channels_.all_changed();
            return dsp_.program_changed();
        // The ring's place and size are constants in the translated program, like the RAM mask.
        // Coefficients and memory offsets are read while it runs, so they need nothing here.
        case ring_buffer: return dsp_.program_changed();
        case dma_control: return run_dma();
        case timer_a:
        case timer_b:
        case timer_c: return restart_timer((offset - timer_a) / 4);
        case scieb:
        case scilv0:
        case scilv1:
        case scilv2: return update_arm_interrupt();
        default: return;
    }
}

void Aica::set_channel(uint32_t offset, uint16_t value) {
    // Bit 15 of a channel's first register is a trigger and is not stored. key() comes last, after
    // the channels have been told of the new value.
    const bool keys = offset % channel_size == 0 && bit(value, 15);
    regs_[offset] = keys ? value & 0x7FFF : value;
    channels_.register_written(offset);
    if (keys) channels_.key();
}

void Aica::report(char kind, uint32_t offset, uint32_t bytes, uint32_t value) {
    if (reports_ == most_reports) return;
    ++reports_;
    log_once_printf(stderr, "aica: unknown register %c offset %04X size %u value %08X\n", kind, offset, bytes,
                    value);
}

// --- Interrupts

void Aica::raise(uint16_t interrupts) {
    regs_[scipd] |= interrupts;
    regs_[mcipd] |= interrupts;
    update_arm_interrupt();
}

void Aica::update_arm_interrupt() {
    const uint32_t pending = regs_[scieb] & regs_[scipd] & all_interrupts;
    // With nothing pending, `arm_interrupt_` keeps its value. It takes a write to
    // `interrupt_clear` to reset it.
    if (pending == 0) return;
    // Each level register has eight bits, one per interrupt. Interrupts above 7 share bit 7.
    const auto source = std::min(std::countr_zero(pending), 7);
    const auto level_bit = [&](uint32_t offset) { return regs_[offset] >> source & 1; };
    // The lowest pending interrupt decides. For timer A, `source` is 6: if bit 6 is set in
    // `scilv0` and `scilv2` but not in `scilv1`, the level is 5.
    regs_[interrupt_level] =
        static_cast<uint16_t>(level_bit(scilv0) | level_bit(scilv1) << 1 | level_bit(scilv2) << 2);
    arm_interrupt_ = true;
}

// --- Timers

void Aica::restart_timer(uint32_t number) {
    // Bits 8 to 10 set how many calls of advance_timers() make one tick, from 1 to 128.
    timer_countdowns_[number] = static_cast<uint8_t>(1 << bits(regs_[timer_a + number * 4], 8, 3));
}

void Aica::advance_timers() {
    for (uint32_t number = 0; number < timer_countdowns_.size(); ++number) {
        if (--timer_countdowns_[number] != 0) continue;
        restart_timer(number);
        uint16_t& timer = regs_[timer_a + number * 4];
        const bool overflows = (timer & 0xFF) == 0xFF;
        // The upper byte holds the tick length, so the count must not carry into it: 0x02FF
        // becomes 0x0200, not 0x0300.
        timer = static_cast<uint16_t>(overflows ? timer & 0xFF00 : timer + 1);
        if (overflows) raise(static_cast<uint16_t>(timer_a_interrupt << number));
    }
    // Unless one side has enabled this interrupt, it isn't even marked as pending.
    if ((regs_[scieb] | regs_[mcieb]) & sample_interrupt) raise(sample_interrupt);
}

// --- DMA between registers and wave RAM. It copies two bytes, skips two, and so on.

void Aica::run_dma() {
    const uint16_t control = regs_[dma_control];
    if (!(control & 1) || dma_runs_) return;
    const bool to_memory = bit(control, 15), fills = bit(regs_[dma_register], 15);
    // Bits 9 to 15 of the high register are bits 16 to 22 of the address: 0x0200 and 0x1234 give
    // 0x11234.
    uint32_t address = (uint32_t{regs_[dma_memory_high]} << 7 & 0x7F0000) | (regs_[dma_memory_low] & 0xFFFC);
    uint32_t offset = regs_[dma_register] & 0x7FFC;

    dma_runs_ = true;  // otherwise, a transfer that writes to dma_control would start another transfer
    for (uint32_t count = (control & 0x7FFC) / 2; count != 0; --count, address += 4, offset += 4) {
        // Registers are accessed through read() and write(), so a transfer has the same side
        // effects as other accesses, such as clearing flags or restarting timers.
        if (to_memory)
            memory_.write16(address, static_cast<uint16_t>(fills ? 0 : read(offset, 2)));
        else
            write(offset, 2, fills ? 0 : memory_.read16(address));
    }
    dma_runs_ = false;
    // The start bit is cleared before the interrupt is raised, so the register already shows the
    // end of the transfer by then.
    regs_[dma_control] &= ~1;
    raise(dma_interrupt);
}

}  // namespace ivra
