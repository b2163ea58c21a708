// The AICA sound chip. It has 64 channels, an effect processor, timers and a clock. A program on an ARM7
// controls it.
//
// The board provides the wave RAM, forwards its processors' accesses to the registers, and calls sample()
// 44,100 times per second. After each write or sample, it checks arm_held(), arm_interrupt() and
// host_interrupt().
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/aica/channels.h"
#include "machine/chips/aica/dsp.h"
#include "machine/chips/aica/mixing.h"
#include "machine/chips/aica/registers.h"
#include "machine/chips/aica/wave_memory.h"

namespace ivra {

class Aica {
public:
    static constexpr uint32_t ram_bytes = 8 << 20, sample_rate = 44100, register_bytes = 0x8000;
    using Stereo = aica::Stereo;

    explicit Aica(std::span<uint8_t> wave_ram);
    Aica(const Aica&) = delete;

    // --- aica.cpp
    void reset();  // doesn't reset the clock
    Stereo sample(Stereo external = {});

    void set_fast(bool fast) { channels_.at_once = dsp_.translated = fast; }  // false: plain, slower code

    // --- registers.cpp: accesses of 1, 2 or 4 bytes. Registers have 16 bits and are four bytes apart.
    uint32_t read(uint32_t offset, uint32_t bytes);
    uint32_t peek(uint32_t offset, uint32_t bytes) const;  // without side effects
    void write(uint32_t offset, uint32_t bytes, uint32_t value);

    // --- Lines
    bool arm_held() const { return regs_[aica::arm_reset] & 1; }
    bool arm_interrupt() const { return arm_interrupt_; }  // the ARM7's FIQ
    bool host_interrupt() const { return regs_[aica::mcipd] & regs_[aica::mcieb] & aica::all_interrupts; }
    uint32_t ram_mask() const { return memory_.mask; }  // the program selects either 2 MiB or 8 MiB

    // --- The clock, in seconds
    uint32_t clock() const { return static_cast<uint32_t>(clock_ / sample_rate); }
    void set_clock(uint32_t seconds) { clock_ = uint64_t{seconds} * sample_rate; }
    void move_clock(uint32_t seconds) { clock_ += uint64_t{seconds} * sample_rate; }

    template <class Visitor>
    void visit_state(Visitor& v);

private:
    // --- aica.cpp
    void read_output_levels();
    void add_effects(aica::StereoSum& sum, Stereo external) const;
    Stereo master_volume(const aica::StereoSum& sum) const;

    // --- registers.cpp
    uint16_t value_of(uint32_t offset) const;
    void set(uint32_t offset, uint16_t value);
    void follow(uint32_t offset);
    void set_channel(uint32_t offset, uint16_t value);
    uint32_t monitored() const { return bits(regs_[aica::monitor_selection], 8, 6); }  // the channel's number
    void report(char kind, uint32_t offset, uint32_t bytes, uint32_t value);
    void raise(uint16_t interrupts);
    void update_arm_interrupt();
    void restart_timer(uint32_t number);
    void advance_timers();
    void run_dma();

    AicaRegisters regs_;
    WaveMemory memory_;
    AicaChannels channels_{regs_, memory_};
    AicaDsp dsp_{regs_, memory_};

    std::array<aica::StereoGain, AicaDsp::outputs + 2> output_gains_;  // the external inputs are last

    std::array<uint8_t, 3> timer_countdowns_{};  // samples until each timer's next step
    bool arm_interrupt_ = false;                 // stays until the program clears it
    bool dma_runs_ = false;
    uint32_t reports_ = 0;  // lines logged since the reset

    uint64_t clock_ = 0;  // in samples
};

template <class Visitor>
void Aica::visit_state(Visitor& v) {
    v(regs_);
    for (uint8_t& countdown : timer_countdowns_) v.range(countdown, 1, 128);
    v(arm_interrupt_, clock_);
    v.gap(24);
    v(channels_, dsp_);
    if (!v.keeps()) return;
    memory_.mask = regs_.ram_mask();
    read_output_levels();
}

}  // namespace ivra
