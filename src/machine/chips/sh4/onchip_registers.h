// The on-chip registers of the SH-4 that Ivra emulates. The addresses leave out the top byte. For example,
// 0xC00000 stands for 0xFFC00000.
#pragma once

#include <cstdint>
#include <optional>

namespace ivra {

// The addresses of a register. If a module has several channels, each channel has its own copy of the
// register. The copies are `stride` bytes apart.
struct Sh4OnChipPlace {
    uint32_t address;
    uint32_t channels = 1;
    uint32_t stride = 4;
    uint32_t first_channel = 0;

    constexpr std::optional<unsigned> channel_at(uint32_t at) const {
        const uint32_t distance = at - address;
        if (distance >= channels * stride || distance % stride != 0) return {};
        return first_channel + distance / stride;
    }
};

template <class T>
struct Sh4OnChipRegister : Sh4OnChipPlace {
    constexpr Sh4OnChipRegister part(unsigned first, unsigned count) const {
        return {{address + first * stride, count, stride, first}};
    }
    constexpr Sh4OnChipRegister operator[](unsigned channel) const { return part(channel, 1); }
};

// Returns a register's offset in the register image. This is the address without its middle byte, which only
// SDMR2 and SDMR3 use. For example, 0xA0000C becomes 0xA00C.
constexpr uint32_t sh4_image_offset(uint32_t address) {
    return (address >> 8 & 0xFF00) | (address & 0xFF);
}

namespace sh4 {

template <class T>
using OnChip = Sh4OnChipRegister<T>;

inline constexpr OnChip<uint32_t> mmucr{0x000010}, ccr{0x00001C}, intevt{0x000028};
inline constexpr OnChip<uint32_t> qacr{0x000038, 2};  // store queues
inline constexpr OnChip<uint16_t> pmcr{0x000084, 2};  // performance counters
inline constexpr OnChip<uint32_t> pmctr_high{0x100004, 2, 8}, pmctr_low{0x100008, 2, 8};
inline constexpr OnChip<uint16_t> bbra{0x200008}, bbrb{0x200014};

// Bus state controller and port A
inline constexpr OnChip<uint32_t> bcr1{0x800000}, wcr1{0x800008}, wcr2{0x80000C}, wcr3{0x800010};
inline constexpr OnChip<uint32_t> mcr{0x800014}, pctra{0x80002C};
inline constexpr OnChip<uint16_t> bcr2{0x800004}, pcr{0x800018}, pdtra{0x800030};
inline constexpr OnChip<uint16_t> rtcsr{0x80001C}, rtcnt{0x800020}, rtcor{0x800024}, rfcr{0x800028};
inline constexpr OnChip<uint8_t> sdmr2{0x900000, 0x10000, 1}, sdmr3{0x940000, 0x10000, 1};

// DMA controller
inline constexpr OnChip<uint32_t> sar{0xA00000, 4, 16}, dar{0xA00004, 4, 16}, dmatcr{0xA00008, 4, 16};
inline constexpr OnChip<uint32_t> chcr{0xA0000C, 4, 16}, dmaor{0xA00040};
inline constexpr uint32_t dmaor_ddt = 1 << 15, dmaor_ae = 1 << 2, dmaor_nmif = 1 << 1, dmaor_dme = 1 << 0;

// Clocks, watchdog, interrupt controller
inline constexpr OnChip<uint16_t> frqcr{0xC00000}, wtcsr{0xC0000C};
inline constexpr OnChip<uint8_t> stbcr{0xC00004};
inline constexpr OnChip<uint16_t> icr{0xD00000}, ipr{0xD00004, 3};  // IPRA, IPRB, IPRC
inline constexpr uint32_t icr_nmil = 1 << 15, icr_nmib = 1 << 9, icr_nmie = 1 << 8, icr_irlm = 1 << 7;

// Timers
inline constexpr OnChip<uint8_t> tocr{0xD80000}, tstr{0xD80004};
inline constexpr OnChip<uint32_t> tcor{0xD80008, 3, 12}, tcnt{0xD8000C, 3, 12};
inline constexpr OnChip<uint16_t> tcr{0xD80010, 3, 12};

// Serial modules
inline constexpr OnChip<uint8_t> sci{0xE00000, 0x20, 1}, scif{0xE80000, 0x28, 1};
inline constexpr OnChip<uint8_t> scbrr1{0xE00004}, sctdr1{0xE0000C}, scssr1{0xE00010}, scbrr2{0xE80004};
inline constexpr OnChip<uint16_t> scfsr2{0xE80010}, sdir{0xF00000};

}  // namespace sh4
}  // namespace ivra
