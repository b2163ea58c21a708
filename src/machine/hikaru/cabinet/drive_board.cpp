/*
 * Runs the drive board's Z80 program and turns what it writes to the motor port into a force on
 * the wheel. run() alternates between skipping idle rounds and single instructions, and pass()
 * moves the time on and raises the timer's NMIs. set_inputs() supplies the command and the wheel
 * position, which the program reads through its ports. Whatever could end an idle loop or change
 * its course has to call disturb(), or the loop finder may skip rounds that matter.
 */
#include "machine/hikaru/cabinet/drive_board.h"

#include <algorithm>
#include <utility>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {
constexpr uint16_t ram_begin = 0xE000;
constexpr uint8_t motor_on = 0xFE, motor_off = 0xFF;  // modes
constexpr uint8_t motor_at_rest = 0x80;
constexpr int full_force = 63;
}  // namespace

// Commands below 0x80 mean no force. Commands 0x80 to 0xBF turn the wheel to one side, with forces from 63
// down to 0. Commands 0xC0 to 0xFF turn it to the other side, with forces from -63 to 0.
int force_of_command(uint8_t command) {
    if (!bit(command, 7)) return 0;
    const int strength = command & 0x7F;
    return strength <= full_force ? full_force - strength : strength - 0x7F;
}

// The ROM must cover all addresses below 0xE000, since read() uses the address as the index.
Drive838_13366::Drive838_13366(std::span<const uint8_t> rom, bool skips_idle_rounds)
    : rom_(rom.begin(), rom.end()), skips_idle_rounds_(skips_idle_rounds) {
    reset();
}

void Drive838_13366::reset() {
    z80_.reset();
    ram_ = {};
    timer_ = {};
    ports_ = {};
    time_ = run_end_ = next_pulse_ = 0;
    idle_loop_finder_.disturb();
}

void Drive838_13366::set_inputs(uint8_t command, uint8_t wheel) {
    // The program can poll the command in an idle loop, so a change has to end the skipping. The
    // wheel needs no such call: the program sees it only through the shift register, and loading
    // or shifting that disturbs the finder already.
    if (std::exchange(ports_.command, command) != command) idle_loop_finder_.disturb();
    ports_.wheel = wheel;
}

int Drive838_13366::wheel_force() const {
    // Values below 0x80 give a positive force and values above it a negative one. For example,
    // 0x50 gives 48, and 0x00 gives 128, which is cut to 63.
    return std::clamp(motor_at_rest - ports_.motor, -full_force, full_force);
}

// --- Running

void Drive838_13366::run(uint64_t cycles) {
    // run_end_ adds up over the calls, so cycles that the last instruction ran too far are taken
    // off the next run. If run(100) stops at 103, the next run(100) covers 97 cycles.
    run_end_ += cycles;
    while (time_ < run_end_) {
        if (skips_idle_rounds_) skip_idle_rounds();
        pass(z80_.step());
    }
}

void Drive838_13366::pass(uint64_t cycles) {
    time_ += cycles;
    while (next_pulse_ != 0 && next_pulse_ <= time_) {
        const uint32_t period = timer_period();
        // Counts from the time the pulse was due, not from time_, so that delays don't add up.
        next_pulse_ = period == 0 ? 0 : next_pulse_ + period;
        z80_.raise_nmi();
        idle_loop_finder_.disturb();
    }
}

void Drive838_13366::skip_idle_rounds() {
    // R changes with the instructions that are fetched, so the rounds of a loop that reads it are
    // not alike.
    if (std::exchange(z80_.r_was_read, false)) idle_loop_finder_.disturb();
    const auto next_event = [this] { return next_pulse_ == 0 ? run_end_ : std::min(run_end_, next_pulse_); };
    time_ += idle_loop_finder_.skip(z80_.regs, time_, next_event,
                                    [this](uint16_t address) { return read(address); });
}

// --- Memory

uint8_t Drive838_13366::read(uint16_t address) {
    return address < ram_begin ? rom_[address] : ram_[address - ram_begin];
}

void Drive838_13366::write(uint16_t address, uint8_t value) {
    if (address < ram_begin) return;
    uint8_t& byte = ram_[address - ram_begin];
    // The finder gets the byte's old value, so this call must come before the assignment.
    idle_loop_finder_.before_write(address, byte);
    byte = value;
}

// --- Ports

uint8_t Drive838_13366::io_read(uint16_t port) {
    switch (port & 0xFF) {
        case 0x24:
        case 0x25:
        case 0x26:
        case 0x27: return shift();
        case 0x28: return ports_.command;
        case 0x2C: return 0;
        default: return 0xFF;
    }
}

void Drive838_13366::io_write(uint16_t port, uint8_t value) {
    idle_loop_finder_.disturb();
    switch (port & 0xFF) {
        case 0x10:
        case 0x11: {
            timer_[port & 1].write(value);
            const uint32_t period = timer_period();
            // Any write to the timer starts the period again from the current time. 0 means that
            // no pulse is due.
            next_pulse_ = period == 0 ? 0 : time_ + period;
            break;
        }
        case 0x24:
        case 0x27: load_shift_register(0x00); break;
        case 0x25: load_shift_register(ports_.wheel); break;
        case 0x26: load_shift_register(0x80); break;
        case 0x29: ports_.status = value; break;
        case 0x2A: set_motor(value); break;
        case 0x2E: ports_.motor_mode = value; break;
        default: break;
    }
}

uint8_t Drive838_13366::shift() {
    idle_loop_finder_.disturb();
    if (ports_.bits_left == 0) return 0;
    // The highest bit comes first: 0xA0 is read as 1, 0, 1 and then five zeros. After eight bits,
    // further reads give 0.
    return bit(ports_.shift_register, --ports_.bits_left);
}

void Drive838_13366::load_shift_register(uint8_t value) {
    ports_.shift_register = value;
    ports_.bits_left = 8;
}

void Drive838_13366::set_motor(uint8_t value) {
    // The mode takes effect only when a motor value is written. In modes other than 0xFE and 0xFF
    // that have bit 3 set, the motor keeps its last value.
    if (ports_.motor_mode == motor_on)
        ports_.motor = value;
    else if (ports_.motor_mode == motor_off || !bit(ports_.motor_mode, 3))
        ports_.motor = motor_at_rest;
}

// --- Timer

void Drive838_13366::TimerChannel::write(uint8_t value) {
    // This test must come first, since a constant can have any value and could look like a control
    // word.
    if (std::exchange(constant_follows, false)) {
        constant = value;
        runs = true;
    } else if (value & 1) {
        control = value;
        if (bit(value, 1)) runs = false;
        constant_follows = bit(value, 2);
    }
}

uint32_t Drive838_13366::timer_period() const {
    const auto counts_pulses = [](const TimerChannel& channel) { return bit(channel.control, 6); };
    if (!timer_[0].runs || !timer_[1].runs || counts_pulses(timer_[0]) || !counts_pulses(timer_[1])) return 0;
    // Channel 0 divides the clock, and channel 1 counts its pulses. With a factor of 256 and
    // counts of 10 and 5, the period is 12,800 cycles.
    return timer_[0].count() * (bit(timer_[0].control, 5) ? 256 : 16) * timer_[1].count();
}

}  // namespace ivra::hikaru
