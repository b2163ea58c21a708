// One of the Hikaru's two sound boards: an AICA and its ARM7 with 8 MiB of wave RAM. It makes 44,100 stereo
// samples per second, and runs the ARM7 for 512 cycles per sample.
//
// The Hikaru's main board owns the RAM and calls read() and write() for the SH-4s. It runs the optional sound
// board first, because the main sound board mixes in the sound of the optional board:
//
//     optional.run(cycles);  // or run_silent(), while the MIE holds both sound boards in reset
//     main.run(cycles, optional.samples());
//     if (main.interrupt() || optional.interrupt()) ...
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "machine/chips/aica/aica.h"
#include "machine/chips/arm7/arm7.h"

namespace ivra::hikaru {

// Converts cycles of the main board into a number of samples. Carries the remainder over to the next call.
class SampleTime {
public:
    explicit SampleTime(uint32_t clock_rate) : clock_rate_(clock_rate) {}
    uint64_t samples_in(uint64_t cycles);

    template <class Visitor>
    void visit_state(Visitor& v) {
        v.index(rest_, clock_rate_);
    }

private:
    uint64_t clock_rate_;
    uint64_t rest_ = 0;
};

class SoundBoard : private Arm7Bus {
public:
    static constexpr uint32_t ram_bytes = Aica::ram_bytes;

    SoundBoard(uint32_t clock_rate, std::span<uint8_t> wave_ram);
    SoundBoard(const SoundBoard&) = delete;

    // --- The SH-4s' window on this board, 16 MiB. If nothing answers at the offset, read() returns nothing
    // and write() returns false.
    static constexpr uint32_t window_ram = 0x800000;  // wave RAM begins here; the registers are below
    std::optional<uint64_t> read(uint32_t offset, uint32_t bytes);
    bool write(uint32_t offset, uint32_t bytes, uint64_t value);
    // Direct access to the wave RAM, from `offset` to where the RAM ends or repeats. Empty if `offset` is
    // below window_ram.
    std::span<uint8_t> ram_from(uint32_t offset);

    // --- Running. Times are in cycles of the main board.
    void begin_frame() { samples_.clear(); }
    void run(uint64_t cycles, std::span<const int16_t> external = {});
    void run_silent(uint64_t cycles);
    const std::vector<int16_t>& samples() const { return samples_; }  // left, right, left, ...
    bool interrupt() const { return aica_.host_interrupt(); }

    void reset();  // doesn't reset the clock

    // --- The clock: seconds since 1 January 1964, in local time
    static uint32_t host_clock();
    uint32_t clock() const { return aica_.clock(); }
    void set_clock(uint32_t seconds) { aica_.set_clock(seconds); }
    bool take_clock_change();  // true if an SH-4 has set the clock since the last call

    // Saves or loads 37,664 bytes. silent_time() is not included and must be saved separately.
    template <class Visitor>
    void visit_state(Visitor& v);
    SampleTime& silent_time() { return silent_time_; }  // counts the samples of run_silent()

    Arm7Core& arm() { return arm_; }

private:
    static constexpr int32_t arm_cycles_a_sample = 512;

    void run_arm();
    void map_arm_ram();  // gives the ARM as much RAM as the program has selected in the AICA
    void after_register_write();
    uint64_t read_ram(uint32_t address, uint32_t bytes) const;
    void write_ram(uint32_t address, uint32_t bytes, uint64_t value);
    uint32_t read_clock(uint32_t offset) const;
    void write_clock(uint32_t offset, uint16_t value);

    // --- Accesses by the ARM7 to everything except RAM
    uint8_t read8(uint32_t address) override;
    uint16_t read16(uint32_t address) override;
    uint32_t read32(uint32_t address) override;
    void write8(uint32_t address, uint8_t value) override;
    void write16(uint32_t address, uint16_t value) override;
    void write32(uint32_t address, uint32_t value) override;
    uint64_t peek(uint32_t address, uint32_t bytes) override;
    uint32_t read_register(uint32_t address, uint32_t bytes);
    void write_register(uint32_t address, uint32_t bytes, uint32_t value);

    std::span<uint8_t> ram_;
    Aica aica_;
    Arm7Core arm_{*this};
    uint32_t arm_ram_mask_ = 0;  // address mask of the RAM that is mapped into the ARM7
    int32_t arm_ahead_ = 0;      // how many cycles the ARM7 is ahead of the samples
    bool arm_restarts_ = true;   // true if the ARM7 must be reset before its next run

    SampleTime time_;
    SampleTime silent_time_;
    std::vector<int16_t> samples_;

    bool clock_writable_ = false;
    bool clock_changed_ = false;
};

template <class Visitor>
void SoundBoard::visit_state(Visitor& v) {
    v(time_);
    v.range(arm_ahead_, 0, 0xFFFF);
    v(arm_, aica_, arm_restarts_, clock_writable_);
    v.gap(6);
}

}  // namespace ivra::hikaru
