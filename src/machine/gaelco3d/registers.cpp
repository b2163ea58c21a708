// The main processor's registers, through which it reads and controls the board's other parts.
// main_processor.h lists them.
#include "base/bytes.h"
#include "machine/gaelco3d/main_processor.h"

namespace ivra::gaelco3d {

// --- Reading

// Reads 1, 2 or 4 bytes at this address. A register is a long, with its high byte first.
uint32_t MainProcessor::read_register(uint32_t address, unsigned bytes) {
    // The access must stay within one long, so end is at most 4. The shift at the end moves the
    // last byte read to the bottom, and earlier bytes stay above it: if the long is 0xAABBCCDD,
    // one byte at offset 1 gives 0xAABB.
    const unsigned first = address % 4, end = first + bytes;
    const auto switches = [&](unsigned word) {
        return uint32_t{static_cast<uint16_t>(~others_.cabinet.switches(word))} << 16;
    };
    uint32_t value = 0;
    switch (address - first) {
        case 0x51000C: value = switches(0); break;
        case 0x51001C: value = switches(1); break;
        case 0x51002C:
            // Switches read inverted. With analog bits of 5 and only bit 0 set in the switch word,
            // the long is 0x5EFF0000.
            value = read_analog_bits() << 28 | (switches(2) & 0x000F'0000) << 8 | 0x00FF'0000;
            break;
        case 0x51003C: value = switches(3); break;
        case 0x510040: value = read_sound_status(end == 4); break;
        case 0x510100: value = read_serial_lines(first <= 1 && end >= 2, end == 4); break;
        default: log_.tell("read", address);
    }
    return value >> 8 * (4 - end);
}

uint32_t MainProcessor::read_analog_bits() {
    others_.cabinet.run_until(now(kick_clock));
    return others_.cabinet.analog_bits();
}

uint32_t MainProcessor::read_sound_status(bool takes_last_byte) {
    const uint8_t status = others_.sound.read_status();
    return takes_last_byte ? status : 0xFFFF;
}

// The status lies in byte 1 of the long and the data in byte 3. The link is asked only for what
// the access covers, so reading one does not take the other. The interrupt is worked out again
// afterwards, since the link has been read.
uint32_t MainProcessor::read_serial_lines(bool takes_status, bool takes_data) {
    constexpr uint32_t eeprom_data = 1 << 2;
    uint32_t status = 0xFFFC | (takes_status ? others_.link.read_status() : 3);
    if (eeprom.data_out()) status &= ~eeprom_data;
    const uint8_t data = takes_data ? others_.link.read_data() : 0;
    update_interrupt();
    return status << 16 | data;
}

// --- Writing

void MainProcessor::write_register(uint32_t address, uint8_t value) {
    constexpr uint32_t first_latch = 0x510103, latch_distance = 8;
    constexpr uint32_t first_output = 0x510107, output_distance = 16;
    constexpr uint32_t count = 8;  // there are 8 latches and 8 outputs

    // An address below the first one wraps to a huge offset and fails the range check. No address
    // is both a latch and an output, as the two differ by 4 modulo 8. For example, 0x51012B is 40
    // past the first latch, so it is latch 5.
    const uint32_t from_latch = address - first_latch, from_output = address - first_output;
    const bool on = value & 1;
    if (from_latch < count * latch_distance && from_latch % latch_distance == 0)
        return set_latch(from_latch / latch_distance, on);
    if (from_output < count * output_distance && from_output % output_distance == 0)
        return set_output(from_output / output_distance, on);

    switch (address) {
        case 0x510041: return command_sound(value);
        case 0x510044:
        case 0x510045: return others_.wheel.write(address % 2 != 0, value, ram_);
        case 0x510101: vertical_blank_ = false; break;
        case 0x510105: others_.link.write_data(value); break;
        default: return log_.tell("write", address, value);
    }
    update_interrupt();
}

void MainProcessor::command_sound(uint8_t command) {
    // This must come first: write_command only waits for the time last asked for, so the command
    // would otherwise arrive too early in the sound board's time.
    others_.sound.run_until(now(sound_clock));
    others_.sound.write_command(command);
    with_core([](auto& core) { core.end_run(); });
}

void MainProcessor::set_latch(unsigned number, bool on) {
    enum Latch { Loopback, LinkLine, EepromData, EepromClock, EepromSelect, GeometryRuns, GeometryIdles };
    const uint8_t mask = static_cast<uint8_t>(1 << number);
    // The switch below relies on the new value: the EEPROM gets all three pins at once, and two of
    // them come from earlier writes.
    latches_ = static_cast<uint8_t>(on ? latches_ | mask : latches_ & ~mask);
    Tms32031& geometry = others_.geometry.core;
    switch (number) {
        case Loopback: return others_.link.set_loopback(on);
        case LinkLine: return others_.link.hold_line_low(on);
        case EepromData:
        case EepromClock:
        case EepromSelect:
            return eeprom.set_pins(bit(latches_, EepromSelect), bit(latches_, EepromClock),
                                   bit(latches_, EepromData), true);
        case GeometryRuns: return geometry.set_halted(!on);
        // The geometry processor first catches up with the main processor, so that the line does
        // not change in its past.
        case GeometryIdles: geometry.run_until(now(kind_.geometry_clock)); return geometry.set_line(0, !on);
    }
}

void MainProcessor::set_output(unsigned number, bool on) {
    // The cabinet has to reach the present under the old output before the new one applies.
    others_.cabinet.run_until(now(kick_clock));
    others_.cabinet.set_output(number, on);
}

}  // namespace ivra::gaelco3d
