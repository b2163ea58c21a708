/*
 * Makes the sound of one board sample by sample and answers accesses from both the SH-4s and the
 * ARM7. For each sample, run() lets the AICA produce a stereo pair, passes its interrupt on to the
 * ARM7 and then runs the ARM7 for its share of cycles. Register writes from either side end in
 * after_register_write(), which keeps the ARM7's interrupt, reset and RAM size in step with the
 * AICA. The clock is held by the AICA, and the SH-4s reach it through a small window of its own.
 */
#include "machine/hikaru/sound_board.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "machine/clocks.h"

namespace ivra::hikaru {

namespace {

// --- Offsets in the SH-4s' window
constexpr uint32_t window_registers = 0x700000, window_clock = 0x710000;
// Each half of the 32-bit clock has its own register. The fourth register, at offset 12, reads as
// 0 and ignores writes.
constexpr uint32_t clock_high = 0, clock_low = 4, clock_enable = 8, clock_bytes = 16;

// --- The ARM7's addresses. The RAM is below the registers.
constexpr uint32_t arm_registers = 0x800000;

}  // namespace

// At 200 MHz, 10,000 cycles are 2.205 samples: the call returns 2, and the fraction waits in
// `rest_`. The fifth such call returns 3, so no time is lost.
uint64_t SampleTime::samples_in(uint64_t cycles) {
    return convert_cycles(cycles, clock_rate_, Aica::sample_rate, rest_);
}

SoundBoard::SoundBoard(uint32_t clock_rate, std::span<uint8_t> wave_ram)
    : ram_(wave_ram), aica_(wave_ram), time_(clock_rate), silent_time_(clock_rate) {
    set_clock(host_clock());
    map_arm_ram();
}

// The samples made so far and the fractions in the sample times are kept. The last call brings the
// ARM7 in line with the AICA's new registers.
void SoundBoard::reset() {
    aica_.reset();
    clock_writable_ = false;
    after_register_write();
}

// --- Running

void SoundBoard::run(uint64_t cycles, std::span<const int16_t> external) {
    // Loading a state replaces the AICA's registers without after_register_write(), so the RAM
    // size may have changed since the last run.
    map_arm_ram();
    for (uint64_t count = time_.samples_in(cycles); count != 0; --count) {
        Aica::Stereo heard;
        // The size of `samples_` is also the position in `external`, so both must begin at the
        // same frame. With 4 values made, this sample mixes in external[4] and external[5].
        if (const size_t at = samples_.size(); at + 1 < external.size())
            heard = {external[at], external[at + 1]};
        const Aica::Stereo made = aica_.sample(heard);
        samples_.insert(samples_.end(), {made.left, made.right});
        // Set before run_arm(), so that the ARM7 sees an interrupt of this sample at once.
        arm_.set_fiq(aica_.arm_interrupt());
        run_arm();
    }
}

void SoundBoard::run_silent(uint64_t cycles) {
    // Appends zeros, two per sample. The fraction is counted apart from that of run().
    samples_.resize(samples_.size() + silent_time_.samples_in(cycles) * 2);
}

void SoundBoard::run_arm() {
    if (aica_.arm_held()) return;
    // The reset waits until the AICA releases the ARM7, and happens once per release.
    if (std::exchange(arm_restarts_, false)) {
        arm_.reset();
        arm_ahead_ = 0;
    }
    // An instruction can run past the limit. If 512 cycles are asked for and 515 run, the ARM7 is
    // 3 ahead and gets 509 for the next sample.
    if (arm_ahead_ < arm_cycles_a_sample)
        arm_ahead_ += static_cast<int32_t>(arm_.run(static_cast<uint32_t>(arm_cycles_a_sample - arm_ahead_)));
    // If the ARM7 puts itself in reset, it stops before all its cycles have passed. It must not run these
    // cycles later, so `arm_ahead_` never becomes negative.
    arm_ahead_ = std::max(arm_ahead_ - arm_cycles_a_sample, 0);
}

void SoundBoard::after_register_write() {
    arm_.set_fiq(aica_.arm_interrupt());
    if (aica_.arm_held()) arm_restarts_ = true;
    map_arm_ram();
}

void SoundBoard::map_arm_ram() {
    const uint32_t mask = aica_.ram_mask();
    // The mask is the size minus 1, so 0x1FFFFF maps 2 MiB. An unchanged mask needs no new
    // mapping.
    if (mask != arm_ram_mask_) arm_.map_ram(ram_.first(mask + 1), arm_registers);
    arm_ram_mask_ = mask;
}

// --- RAM. Accesses can wrap around at its end.

uint64_t SoundBoard::read_ram(uint32_t address, uint32_t bytes) const {
    uint64_t value = 0;
    // Lowest byte first, each address masked by itself. With a mask of 0x7FFFFF, 4 bytes at
    // 0x7FFFFE come from 0x7FFFFE, 0x7FFFFF, 0 and 1.
    for (uint32_t i = 0; i < bytes; ++i) value |= uint64_t{ram_[(address + i) & aica_.ram_mask()]} << i * 8;
    return value;
}

void SoundBoard::write_ram(uint32_t address, uint32_t bytes, uint64_t value) {
    for (uint32_t i = 0; i < bytes; ++i)
        ram_[(address + i) & aica_.ram_mask()] = static_cast<uint8_t>(value >> i * 8);
}

std::span<uint8_t> SoundBoard::ram_from(uint32_t offset) {
    if (offset < window_ram) return {};
    // The mask also removes window_ram: with 8 MiB, offset 0x800010 becomes address 0x10.
    const uint32_t mask = aica_.ram_mask(), address = offset & mask;
    return ram_.subspan(address, mask + 1 - address);
}

// --- Accesses by the SH-4s

std::optional<uint64_t> SoundBoard::read(uint32_t offset, uint32_t bytes) {
    if (offset >= window_ram) return read_ram(offset - window_ram, bytes);
    // The subtraction is unsigned, so an offset below the registers becomes huge and fails the
    // same comparison.
    if (offset - window_registers < Aica::register_bytes)
        return aica_.read(offset - window_registers, std::min(bytes, 4u));
    if (offset - window_clock < clock_bytes) return read_clock(offset & 0xC);
    return {};
}

bool SoundBoard::write(uint32_t offset, uint32_t bytes, uint64_t value) {
    if (offset >= window_ram) {
        write_ram(offset - window_ram, bytes, value);
    } else if (offset - window_registers < Aica::register_bytes) {
        aica_.write(offset - window_registers, std::min(bytes, 4u), static_cast<uint32_t>(value));
        after_register_write();
    } else if (offset - window_clock < clock_bytes) {
        write_clock(offset & 0xC, static_cast<uint16_t>(value));
    } else {
        return false;
    }
    return true;
}

// --- The clock

uint32_t SoundBoard::host_clock() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    // Every fourth year from 1964 on is a leap year.
    const auto year = static_cast<uint32_t>(std::max(local.tm_year - 64, 0));
    // The leap days of earlier years: 0 for 1964, 1 for 1965 to 1968, 2 for 1969. This year's own
    // leap day is already in tm_yday.
    const uint32_t days = year * 365 + (year + 3) / 4 + static_cast<uint32_t>(local.tm_yday);
    const auto seconds = static_cast<uint32_t>(local.tm_hour * 3600 + local.tm_min * 60 + local.tm_sec);
    return days * 86400 + seconds;
}

uint32_t SoundBoard::read_clock(uint32_t offset) const {
    switch (offset) {
        case clock_high: return clock() >> 16;
        case clock_low: return clock() & 0xFFFF;
        default: return 0;
    }
}

// The expected order is enable, low half, high half, because writing the high half locks the clock
// again. A write to the enable register changes nothing but the lock.
void SoundBoard::write_clock(uint32_t offset, uint16_t value) {
    if (offset == clock_enable) clock_writable_ = value & 1;
    if (!clock_writable_ || offset > clock_low) return;
    if (offset == clock_low) {
        set_clock((clock() & 0xFFFF0000) | value);  // also begins a new second
    } else {
        // Moves the clock by the difference of the high halves, which leaves the low half alone:
        // 0x5000 to 0x5001 adds 0x10000 seconds.
        aica_.move_clock((value - (clock() >> 16)) << 16);
        clock_writable_ = false;
    }
    clock_changed_ = true;
}

bool SoundBoard::take_clock_change() {
    return std::exchange(clock_changed_, false);
}

// --- Accesses by the ARM7 to everything except RAM

uint32_t SoundBoard::read_register(uint32_t address, uint32_t bytes) {
    const uint32_t offset = address - arm_registers;
    // Addresses outside the registers read as all ones.
    return offset < Aica::register_bytes ? aica_.read(offset, bytes) : ~0u;
}

void SoundBoard::write_register(uint32_t address, uint32_t bytes, uint32_t value) {
    const uint32_t offset = address - arm_registers;
    if (offset >= Aica::register_bytes) return;
    aica_.write(offset, bytes, value);
    after_register_write();
    // Stops the run in progress, so the ARM7 executes nothing more after putting itself in reset.
    if (aica_.arm_held()) arm_.end_run();
}

uint8_t SoundBoard::read8(uint32_t address) {
    return static_cast<uint8_t>(read_register(address, 1));
}
uint16_t SoundBoard::read16(uint32_t address) {
    return static_cast<uint16_t>(read_register(address, 2));
}
uint32_t SoundBoard::read32(uint32_t address) {
    return read_register(address, 4);
}
void SoundBoard::write8(uint32_t address, uint8_t value) {
    write_register(address, 1, value);
}
void SoundBoard::write16(uint32_t address, uint16_t value) {
    write_register(address, 2, value);
}
void SoundBoard::write32(uint32_t address, uint32_t value) {
    write_register(address, 4, value);
}

uint64_t SoundBoard::peek(uint32_t address, uint32_t bytes) {
    if (address < arm_registers) return read_ram(address, bytes);
    const uint32_t offset = address - arm_registers;
    return offset < Aica::register_bytes ? aica_.peek(offset, bytes) : ~uint64_t{0};
}

}  // namespace ivra::hikaru
