/*
 * Routes the processor's reads and writes to handlers through one address table, and feeds the 3D
 * chip with doublewords from the RAM. Handlers receive the offset within their device; an access
 * without a handler is logged, and such a read gives 0. Writes to the control words end a picture,
 * drive the EEPROM's pins or go to the cabinet. The EEPROM runs on its own clock, eeprom_time_,
 * which advance() and each serial write bring up to date. The status bits that the program reads
 * combine the EEPROM, the FLEX clock count and the 3D chip.
 */
#include "machine/rollext/bus.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/bytes.h"
#include "base/log.h"

namespace ivra::rollext {

namespace {

// The address of the board's RAM in transfers to the 3D chip. For the program, the RAM is at 0x40000000.
constexpr uint32_t device_memory = 0x50000000;

// The words that the program writes at A0000000.
enum Port : uint8_t { PictureEnd, Serial, Lines, Wheel };
// Bits of the serial word that the program reads.
constexpr unsigned eeprom_data = 8, flex_started = 9, is_idle = 10;
// Bits of the serial word that the program writes.
constexpr unsigned serial_data = 8, eeprom_select = 9, serial_clock = 10;

// Big-endian values of 1 to 8 bytes.
uint64_t load_value(const uint8_t* from, unsigned bytes) {
    // The swap moves the first byte to the very top, and the shift drops the unused bytes below.
    // For the two bytes 12 34, the steps are 0x3412, 0x1234000000000000 and 0x1234. `bytes` must
    // not be 0, because a shift by 64 is undefined.
    return swap_bytes(load_le_value(from, bytes)) >> (64 - 8 * bytes);
}
void store_value(uint8_t* to, uint64_t value, unsigned bytes) {
    for (unsigned i = bytes; i-- > 0; value >>= 8) to[i] = static_cast<uint8_t>(value);
}

}  // namespace

// --- Devices and their addresses

struct Bus::Device {
    uint32_t address, bytes;
    uint64_t (Bus::*read)(const Access&) = nullptr;
    void (Bus::*write)(const Access&, uint64_t) = nullptr;
    const char* refused_read = "a read";
    const char* refused_write = "a write";
};

// The empty entry must stay last: its size of 0 matches each address that gets that far, so
// device_at() can dereference its result without a check.
constexpr Bus::Device Bus::devices[] = {
    {0x60000000, 8, nullptr, &Bus::write_sound_latch},
    {0x80000000, 64 << 10, &Bus::read_palette, &Bus::write_palette},
    {0x80010000, 16, nullptr, &Bus::write_video_register, "a read of the video register"},
    {0x90000000, 512 << 10, &Bus::read_tables, &Bus::write_tables},
    {0xA0000000, 8, &Bus::read_inputs, &Bus::write_controls},
    {0xB0000000, 1 << 28, nullptr, nullptr, "a read of the link (not emulated yet)",
     "a write to the link (not emulated yet)"},
    {},  // no device
};

const Bus::Device& Bus::device_at(uint32_t address) {
    return *std::ranges::find_if(devices, [=](const Device& device) {
        // The subtraction is unsigned, so an address below the device wraps to a huge offset and
        // fails the same comparison. For example, 0x7FFFFFFF - 0x80000000 is 0xFFFFFFFF.
        return device.bytes == 0 || address - device.address < device.bytes;
    });
}

uint64_t Bus::read(uint32_t address, unsigned bytes, uint64_t time) {
    const Device& device = device_at(address);
    if (device.read) return (this->*device.read)({address - device.address, bytes, time});
    log_missing_device(device.refused_read, address);
    return 0;
}

void Bus::write(uint32_t address, unsigned bytes, uint64_t value, uint64_t time) {
    const Device& device = device_at(address);
    if (device.write) return (this->*device.write)({address - device.address, bytes, time}, value);
    log_missing_device(device.refused_write, address);
}

uint64_t Bus::read_again(uint32_t address, unsigned bytes, uint64_t time, uint64_t times) {
    // Reads only once, but scales what that read added to the counters. If one read raises
    // status_reads_ by 1 and `times` is 5, the counter ends up 5 higher; with 0 it stays as it
    // was.
    const uint64_t status_reads = status_reads_, busy_reads = busy_reads_;
    const uint64_t value = read(address, bytes, time);
    status_reads_ = status_reads + times * (status_reads_ - status_reads);
    busy_reads_ = busy_reads + times * (busy_reads_ - busy_reads);
    return value;
}

// A program may access a missing device all the time, and formatting a log line is slow. So this function
// returns early if the access is still in `logged_`.
void Bus::log_missing_device(const char* access, uint32_t address) {
    const std::pair asked(access, address);
    if (std::ranges::find(logged_, asked) != logged_.end() && !log_shows_repeats()) return;
    // `logged_` is a ring: the ninth entry replaces the first. Entries compare the pointer to the
    // text, not its characters.
    logged_[told_count_++ % logged_.size()] = asked;
    log_once_printf(stderr, "rollext: %s at 0x%08X: nothing there yet\n", access, address);
}

// --- Time

uint64_t Bus::advance(uint64_t time) {
    pass_time(time);
    const uint64_t busy = eeprom.busy_cycles();
    // The remaining busy cycles count from eeprom_time_, so pass_time() has to come first. An idle
    // EEPROM must give `never`; adding its 0 would ask for another call at once.
    return std::min(parts_.d3plus.advance(time), busy != 0 ? eeprom_time_ + busy : C82::never);
}

// Runs the EEPROM up to `time`. Call this before each write to the EEPROM, because the EEPROM's time may be
// behind the processor's time.
void Bus::pass_time(uint64_t time) {
    // An earlier time would make the unsigned difference below wrap to a huge number of cycles.
    if (time <= eeprom_time_) return;
    eeprom.pass(time - eeprom_time_);
    eeprom_time_ = time;
}

// --- What the program reads

uint64_t Bus::read_palette(const Access& access) {
    return load_value(&parts_.d3plus.palette()[access.offset], access.bytes);
}

uint64_t Bus::read_tables(const Access& access) {
    return load_value(&parts_.d3plus.tables()[access.offset], access.bytes);
}

uint64_t Bus::read_inputs(const Access& access) {
    const unsigned word = access.offset / 2;
    // The ports are big-endian, so an even offset selects the high byte of its word: offset 2 is
    // bits 8 to 15 of word 1.
    if (access.bytes == 1) return read_input(word) >> (access.offset % 2 ? 0 : 8) & 0xFF;
    uint64_t value = 0;
    for (unsigned i = 0; i < access.bytes / 2; ++i) value = value << 16 | read_input(word + i);
    return value;
}

// A closed switch reads as 0. Open and missing switches read as 1.
uint16_t Bus::read_input(unsigned word) {
    constexpr uint16_t switches[] = {0x0F, 0xFF, 0xFF, 0x3F};
    auto value = static_cast<uint16_t>(~(parts_.cabinet.switches(word) & switches[word]));
    // Bits 4 and 5 carry the analog converter's output and are not inverted. If analog_bits() is
    // 2, the mask is 0xFFEF, which clears bit 4 and leaves the switches alone.
    if (word == 0) value &= static_cast<uint16_t>(~0x30 | parts_.cabinet.analog_bits() << 4);
    if (word == 1) value &= read_status();
    return value;
}

// Unused bits stay 1, because read_input() combines the result with the switches by AND. The
// counters rise on each read of word 1, even if the program wants only its switches.
uint16_t Bus::read_status() {
    ++status_reads_;
    if (!parts_.d3plus.is_idle()) ++busy_reads_;
    uint16_t status = 0xFFFF;
    if (!eeprom.data_out()) status &= ~(1 << eeprom_data);
    if (flex_clocks_ < flex_clocks_of_a_start) status &= ~(1 << flex_started);
    if (!parts_.d3plus.is_idle()) status &= ~(1 << is_idle);
    return status;
}

// --- What the program writes

void Bus::write_sound_latch(const Access& access, uint64_t value) {
    store_value(&sound_latch_[access.offset], value, access.bytes);
    // Prints once the write reaches the latch's last byte, so a program that fills the latch in
    // ascending pieces gets one line for all four samples.
    if (!parts_.sound_trace || access.offset + access.bytes != sound_latch_.size()) return;
    const auto sample = [&](unsigned n) { return unsigned{load_be<uint16_t>(&sound_latch_[2 * n])}; };
    parts_.sound_trace.print("D %llu %04X %04X %04X %04X\n", static_cast<unsigned long long>(access.time),
                             sample(0), sample(1), sample(2), sample(3));
}

void Bus::write_palette(const Access& access, uint64_t value) {
    parts_.d3plus.write_palette(access.offset, access.bytes, value);
}

void Bus::write_tables(const Access& access, uint64_t value) {
    parts_.d3plus.write_tables(access.offset, access.bytes, value);
}

void Bus::write_video_register(const Access&, uint64_t value) {
    video_register_ = static_cast<uint32_t>(value);
}

void Bus::write_controls(const Access& access, uint64_t value) {
    const unsigned word = access.offset / 2;
    if (access.bytes == 1) {
        const unsigned shift = access.offset % 2 ? 0 : 8;
        // A single byte replaces half of the word, and the other half keeps what was last written.
        // The whole word then goes through write_control(), with the same effects as a 16-bit
        // write.
        const unsigned kept = control_[word] & ~(0xFFu << shift);
        return write_control(word, static_cast<uint16_t>(kept | value << shift), access.time);
    }
    // The first word is in the value's highest bits. A write of 8 bytes uses shifts of 48, 32, 16
    // and 0 for words 0 to 3.
    for (unsigned i = 0; i < access.bytes / 2; ++i)
        write_control(word + i, static_cast<uint16_t>(value >> 8 * (access.bytes - 2 - 2 * i)), access.time);
}

void Bus::write_control(unsigned word, uint16_t value, uint64_t time) {
    // The old value is kept for write_serial_lines(), which needs it to recognise a rising clock
    // edge.
    const uint16_t before = std::exchange(control_[word], value);
    switch (word) {
        case PictureEnd: return end_picture(time);
        case Serial: return write_serial_lines(value, before, time);
        case Lines: return parts_.cabinet.write_lines(value);
        case Wheel: return parts_.cabinet.write_wheel(value);
    }
}

// The EEPROM and the FLEX chips share a clock line. Ivra ignores the data that configures the FLEX chips, and
// only counts the clock pulses.
void Bus::write_serial_lines(uint16_t lines, uint16_t before, uint64_t time) {
    const bool clock = bit(lines, serial_clock);
    // Counts rising edges only, and stops at the limit. This keeps flex_clocks_ in the range that
    // visit_state() declares, and prints the message once per configuration.
    if (clock && !bit(before, serial_clock) && flex_clocks_ < flex_clocks_of_a_start) {
        if (++flex_clocks_ == flex_clocks_of_a_start && verbose_)
            std::printf("rollext: the FLEX chips are configured (%u clocks)\n", flex_clocks_);
    }
    pass_time(time);
    eeprom.set_pins(bit(lines, eeprom_select), clock, bit(lines, serial_data), true);
}

// --- The 3D chip

void Bus::end_picture(uint64_t time) {
    parts_.picture_trace.print("M %llu %llu\n", static_cast<unsigned long long>(time),
                               static_cast<unsigned long long>(doublewords_));
    parts_.d3plus.end_picture(time);
}

void Bus::peripheral_read(uint32_t address, uint64_t time) {
    if (address - device_memory >= parts_.ram.size())
        return log_missing_device("a peripheral device read", address);
    const auto doubleword = load_be<uint64_t>(&parts_.ram[address - device_memory]);
    // Must come before the count goes up, because trace_doubleword() derives the place in the
    // packet from doublewords_.
    if (parts_.picture_trace) trace_doubleword(address, doubleword, time);
    ++doublewords_;
    parts_.d3plus.push(doubleword, time);
}

void Bus::peripheral_write(uint32_t address, uint8_t, uint64_t) {
    log_missing_device("a peripheral device write", address);
}

void Bus::trace_doubleword(uint32_t address, uint64_t value, uint64_t time) {
    // Collects 12 doublewords and prints them as one line after the last. The address is that of
    // the first doubleword, while the time is that of the last.
    const size_t place = doublewords_ % packet_.size();
    packet_[place] = value;
    if (place == 0) packet_address_ = address;
    if (place + 1 < packet_.size()) return;
    parts_.picture_trace.print("P %llu %08X", static_cast<unsigned long long>(time), packet_address_);
    for (const uint64_t each : packet_)
        parts_.picture_trace.print(" %08X %08X", static_cast<unsigned>(each >> 32),
                                   static_cast<unsigned>(each));
    parts_.picture_trace.print("\n");
}

void Bus::xpt_begun(unsigned, uint64_t time) {
    parts_.sound_trace.print("A %llu\n", static_cast<unsigned long long>(time));
}

}  // namespace ivra::rollext
