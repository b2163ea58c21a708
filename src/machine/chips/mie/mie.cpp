/*
 * Runs the MIE's program one Z80 instruction at a time and keeps its two serial channels in step.
 * run() hands the cycles of each instruction, or of skipped idle rounds, to pass(), which advances
 * the channels and then the clock. Whatever changes the MIE's state from outside the program also
 * disturbs the idle loop finder, since a loop judged idle might now end.
 */
#include "machine/chips/mie/mie.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace ivra {

Mie::Mie(MieHost& host, std::span<const uint8_t> rom, std::span<uint8_t> shared_memory)
    : host_(host), rom_(rom), shared_(shared_memory) {
    z80_.regs = {};
    reset();
}

// The clock and the line level keep their values.
void Mie::reset() {
    z80_.reset();
    regs_ = {};
    uart_ = {};
    serial_ = {};
    idle_loop_finder_.disturb();
}

uint32_t Mie::run(uint32_t cycles) {
    run_begin_ = cycles_;
    const uint64_t end = cycles_ + cycles;
    while (cycles_ < end) {
        // While the bus is granted, the program stands still and the rest of the run passes at
        // once for the serial channels.
        if (bus_granted()) {
            idle_loop_finder_.disturb();
            pass(end - cycles_);
            break;
        }
        if (trace_) [[unlikely]]
            trace_instruction();
        else if (skips_idle_rounds)
            skip_idle_rounds(end);
        // The interrupt line is set after any skip, because the skipped time may have raised an
        // interrupt.
        z80_.set_int(interrupt());
        pass(z80_.step());
    }
    return static_cast<uint32_t>(cycles_ - run_begin_);
}

void Mie::pass(uint64_t cycles) {
    const bool uart_event = uart_.pass(cycles * cycle, line_time(), line_, host_);
    const bool serial_event = serial_.pass(cycles, serial_device_);
    if (uart_event || serial_event) idle_loop_finder_.disturb();
    cycles_ += cycles;
}

void Mie::skip_idle_rounds(uint64_t end) {
    // R changes with each instruction, so rounds of a loop that reads it are not alike.
    if (std::exchange(z80_.r_was_read, false)) idle_loop_finder_.disturb();
    const auto next_event = [&] {
        // Rounds up to whole cycles, so that the event has been reached when they have passed:
        // `cycle` + 1 units count as 2 cycles.
        const uint64_t uart = (uart_.next_event() + cycle - 1) / cycle;
        return std::min(end, cycles_ + std::min(uart, serial_.next_event()));
    };
    const uint64_t skipped = idle_loop_finder_.skip(z80_.regs, cycles_, next_event,
                                                    [&](uint16_t address) { return read(address); });
    if (skipped == 0) return;
    pass(skipped);
    skipped_cycles_ += skipped;
}

// --- What the board does

void Mie::receive_byte(uint8_t byte) {
    uart_.receive(byte);
    idle_loop_finder_.disturb();
}

void Mie::set_line_level(bool level) {
    line_level_ = level;
    idle_loop_finder_.disturb();
}

void Mie::raise_external_interrupt() {
    regs_.external_interrupt = true;
    idle_loop_finder_.disturb();
}

// --- Interrupts

namespace {
constexpr uint8_t from_uart = 0x08, from_board = 0x80;
constexpr uint8_t vector(unsigned number) {
    return static_cast<uint8_t>(0xF2 + 2 * number);
}
}  // namespace

uint8_t Mie::due_interrupts() const {
    // The UART's request is not latched here. It lasts as long as uart_.interrupt() is true, even
    // after acknowledge().
    const unsigned asked = regs_.interrupts_requested | (uart_.interrupt() ? from_uart : 0);
    return asked & regs_.interrupts_enabled & ~from_board;
}

bool Mie::interrupt() const {
    if ((regs_.interrupts_enabled & ~bus_request) == 0) return false;
    return due_interrupts() != 0 || (regs_.interrupts_enabled & from_board && regs_.external_interrupt);
}

uint8_t Mie::acknowledge() {
    if (const uint8_t due = due_interrupts()) {
        // Takes the lowest bit, which has the highest priority: for 0x06, bit 1 is cleared, the
        // vector is 0xF4 and bit 2 stays due.
        regs_.interrupts_requested &= ~(due & -due);
        return vector(static_cast<unsigned>(std::countr_zero(due)));
    }
    // The board's interrupt comes last, with vector 0xFE, and is used up by being acknowledged.
    if (regs_.interrupts_enabled & from_board && regs_.external_interrupt) {
        regs_.external_interrupt = false;
        return vector(6);
    }
    return 0xFF;
}

}  // namespace ivra
