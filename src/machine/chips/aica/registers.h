// The AICA's registers. Each has 16 bits and takes up four addresses. Names like `scieb` are official.
#pragma once

#include <array>
#include <cstdint>

#include "base/bytes.h"

namespace ivra {
namespace aica {

inline constexpr uint32_t channels = 64;

// --- Offsets
inline constexpr uint32_t channel_size = 0x80, channel_registers_end = 0x2000;  // 64 channels
inline constexpr uint32_t output_levels = 0x2000, output_levels_end = 0x2048;   // 16 effects and 2 inputs
inline constexpr uint32_t master = 0x2800;
inline constexpr uint32_t ring_buffer = 0x2804;
inline constexpr uint32_t monitor_selection = 0x280C, monitor = 0x2810, monitor_position = 0x2814;
inline constexpr uint32_t dma_memory_high = 0x2880, dma_memory_low = 0x2884;
inline constexpr uint32_t dma_register = 0x2888, dma_control = 0x288C;
inline constexpr uint32_t timer_a = 0x2890, timer_b = 0x2894, timer_c = 0x2898;
inline constexpr uint32_t scieb = 0x289C, scipd = 0x28A0, scire = 0x28A4;  // interrupts for the ARM7
inline constexpr uint32_t scilv0 = 0x28A8, scilv1 = 0x28AC, scilv2 = 0x28B0;
inline constexpr uint32_t mcieb = 0x28B4, mcipd = 0x28B8, mcire = 0x28BC;  // interrupts for the main board
inline constexpr uint32_t arm_reset = 0x2C00;
inline constexpr uint32_t interrupt_level = 0x2D00, interrupt_clear = 0x2D04;
inline constexpr uint32_t coefficients = 0x3000, memory_offsets = 0x3200;
inline constexpr uint32_t program = 0x3400, program_end = 0x3C00;
inline constexpr uint32_t registers_end = 0x4000;  // the end of AicaRegisters
inline constexpr uint32_t working_registers = 0x4000, working_registers_end = 0x45C8;

// --- Interrupts
inline constexpr uint16_t dma_interrupt = 0x010, software_interrupt = 0x020, timer_a_interrupt = 0x040;
inline constexpr uint16_t sample_interrupt = 0x400, all_interrupts = 0x7FF;

}  // namespace aica

// Stores the registers below `registers_end`. The other parts of the AICA get their settings from here.
class AicaRegisters {
public:
    uint16_t& operator[](uint32_t offset) { return values_[offset / 4]; }
    uint16_t operator[](uint32_t offset) const { return values_[offset / 4]; }

    bool mono() const { return bit((*this)[aica::master], 15); }
    // Programs select either 2 MiB or 8 MiB of wave RAM.
    uint32_t ram_mask() const { return bit((*this)[aica::master], 9) ? 0x7FFFFF : 0x1FFFFF; }

    // The effects keep samples in a ring buffer in the wave RAM. The mask makes a sample's index wrap around.
    uint32_t ring_start() const { return uint32_t{bits((*this)[aica::ring_buffer], 0, 12)} << 11; }
    uint32_t ring_mask() const { return (0x2000u << bits((*this)[aica::ring_buffer], 13, 2)) - 1; }

    const uint16_t* data() const { return values_.data(); }

    template <class Visitor>
    void visit_state(Visitor& v) {  // 32 KiB
        v(values_);
        v.gap(0x8000 - sizeof values_);
    }

private:
    std::array<uint16_t, aica::registers_end / 4> values_{};
};

}  // namespace ivra
