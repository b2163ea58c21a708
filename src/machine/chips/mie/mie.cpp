#include "machine/chips/mie/mie.h"

#include <bit>

namespace ivra {

Mie::Mie(MieHost& host, std::span<const uint8_t> rom, std::span<uint8_t> shared_memory)
    : host_(host), rom_(rom), shared_(shared_memory) {
    z80_.regs = {};
    reset();
}

void Mie::reset() {
    z80_.reset();
    regs_ = {};
    uart_ = {};
    serial_ = {};
}

uint32_t Mie::run(uint32_t cycles) {
    line_time_ = 0;
    uint32_t done = 0;
    while (done < cycles) {
        if (bus_granted()) {
            pass(cycles - done);
            return cycles;
        }
        if (trace_ != nullptr) [[unlikely]]
            trace_instruction();
        z80_.set_int(interrupt());
        const uint32_t step = z80_.step();
        pass(step);
        done += step;
    }
    return done;
}

void Mie::pass(uint32_t cycles) {
    const uint64_t time = cycles * cycle;
    uart_.advance(time, line_time_, line_, host_);
    serial_.advance(cycles, serial_device_);
    line_time_ += time;
}

// --- Interrupts

namespace {
constexpr uint8_t from_uart = 0x08, bus_request = 0x40, from_board = 0x80;
constexpr uint8_t vector(unsigned number) {
    return static_cast<uint8_t>(0xF2 + 2 * number);
}
}  // namespace

uint8_t Mie::due_interrupts() const {
    const unsigned asked = regs_.interrupts_asked | (uart_.interrupt() ? from_uart : 0);
    return asked & regs_.interrupts_enabled & ~from_board;
}

bool Mie::interrupt() const {
    if ((regs_.interrupts_enabled & ~bus_request) == 0) return false;
    return due_interrupts() != 0 || (regs_.interrupts_enabled & from_board && regs_.external_interrupt);
}

uint8_t Mie::acknowledge() {
    if (const uint8_t due = due_interrupts()) {
        regs_.interrupts_asked &= ~(due & -due);
        return vector(static_cast<unsigned>(std::countr_zero(due)));
    }
    if (regs_.interrupts_enabled & from_board && regs_.external_interrupt) {
        regs_.external_interrupt = false;
        return vector(6);
    }
    return 0xFF;
}

}  // namespace ivra
