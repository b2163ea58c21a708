/*
 * Decodes the chip's address space for the core: ROM, external memory, RAM and the 64 registers at
 * the top. Register reads combine the last written value with live state such as pins, pending
 * requests and the received byte. A register write first brings the timers up to date, then
 * applies its side effects, stores the value and schedules the next event again. Accesses whose
 * result or effect may differ from one loop round to the next are reported to the idle loop
 * finder.
 */
#include "machine/chips/tmp90ph44/registers.h"

#include <utility>

#include "base/fatal.h"
#include "machine/chips/tmp90ph44/tmp90ph44.h"

namespace ivra {

using namespace tmp90ph44;

uint8_t Tmp90ph44::read(uint16_t address) {
    if (address < rom_bytes) return rom_[address];
    if (address < ram_begin) {
        idle_loop_finder_.disturb();
        return board_.ext_read(address);
    }
    if (address < registers_begin) return ram_[address - ram_begin];
    return read_register(address);
}

void Tmp90ph44::write(uint16_t address, uint8_t value) {
    if (address < rom_bytes) return;
    if (address < ram_begin) {
        idle_loop_finder_.disturb();
        board_.ext_write(address, value);
    } else if (address < registers_begin) {
        uint8_t& byte = ram_[address - ram_begin];
        // The finder gets the old contents, so this must come before the store.
        idle_loop_finder_.before_write(address, byte);
        byte = value;
    } else {
        idle_loop_finder_.disturb();
        // Time up to now must be counted with the old settings. The next event is computed again
        // afterwards, since the write may have moved it.
        catch_up();
        write_register(address, value);
        next_event_ = next_event();
    }
}

uint8_t Tmp90ph44::read_register(uint16_t address) {
    switch (address) {
        case Port0:
        case Port0 + 2:
        case Port0 + 4:
        case Port0 + 6:
        case Port0 + 8: return read_port((address - Port0) / 2, reg(address));
        case Port6:
        case Port7: return read_port(address - Port6 + 6, reg(address)) & 0x0F;
        case SerialStatus:
            idle_loop_finder_.disturb();
            // Reading the status clears the collected receive errors, so an overrun is reported
            // once.
            return (reg(address) & 0xE3) | std::exchange(receive_errors_, uint8_t{0});
        case SerialData:
            idle_loop_finder_.disturb();
            receive_full_ = false;
            return received_;
        // Shows requests 3 to 10 as bits 0 to 7, so timer 1's request 5 appears as bit 2. The
        // serial requests, 12 and 13, are cut off.
        case Requests: return static_cast<uint8_t>(requests_ >> 3);
        case AnalogResult:
        case AnalogResult + 1:
        case AnalogResult + 2:
        case AnalogResult + 3:
            if (reg(AnalogMode) != 0xF7)
                fatal("TMP90PH44: A/D mode %02X, which is not known", reg(AnalogMode));
            return board_.analog_in(address - AnalogResult);
        default: return reg(address);
    }
}

void Tmp90ph44::write_register(uint16_t address, uint8_t value) {
    switch (address) {
        case WatchdogClear:
            if (value == 0x4E) watchdog_ = 0;
            return;
        // The value is the number of a request, not a mask: 5 clears timer 1's request. Like the
        // watchdog's clear code, it isn't stored.
        case RequestClear: requests_ &= ~(1u << (value & 31)); return;
        // Must run before the store below, because it compares the new value with the old one.
        case TimerRun: run_timers(value); break;
        case SerialData:
            if (send_time_ >= 0)
                fatal("TMP90PH44: byte written while one is being sent: %02X, which is not known", value);
            sending_ = value;
            send_time_ = 640;
            break;
        default: break;
    }
    reg(address) = value;
    // Latch and direction registers alternate, so 0xFFC6 and 0xFFC7 both give port 3.
    // port_written() reads the registers back and therefore follows the store.
    if (address < Port5) port_written((address - Port0) / 2);
    if (address >= Port5 && address <= Port7) port_written(address - Port5 + 5);
    if (address == Directions67) {
        port_written(6);
        port_written(7);
    }
}

// Stopping a timer or the prescaler sets it to 0.
void Tmp90ph44::run_timers(uint8_t control) {
    // Bits that change from 1 to 0. Going from 0x23 to 0x21 gives 0x02, which clears timer 1
    // alone.
    const uint8_t stopped = reg(TimerRun) & ~control;
    for (unsigned timer = 0; timer < timers_.size(); ++timer)
        if (stopped >> timer & 1) timers_[timer] = 0;
    if (stopped & prescaler_runs) prescaler_ = 0;
}

// --- Ports

uint8_t Tmp90ph44::direction(unsigned port) const {
    if (port < 5) return reg(static_cast<uint16_t>(Port0 + 2 * port + 1));
    if (port == 5) return 0xC0;
    return port == 6 ? reg(Directions67) & 0x0F : reg(Directions67) >> 4;
}

uint8_t Tmp90ph44::read_port(unsigned port, uint8_t latch) {
    const uint8_t outputs = direction(port);
    // Output bits read back the latch, and input bits the pins. Latch 0xA5, direction 0xF0 and
    // pins 0x3C give 0xAC.
    return static_cast<uint8_t>((latch & outputs) | (board_.port_in(port) & ~outputs));
}

void Tmp90ph44::port_written(unsigned port) {
    const uint8_t latch = port < 5 ? reg(static_cast<uint16_t>(Port0 + 2 * port))
                                   : reg(static_cast<uint16_t>(Port5 + port - 5));
    board_.port_out(port, port < 6 ? latch : latch & 0x0F, direction(port));
}

}  // namespace ivra
