/*
 * Holds the on-chip registers in a memory image and gives them their side effects. read() and
 * write() look up the address with find(), check the access against the row, bring the timers up
 * to date, and then use the row's handler or the plain image. Handlers pass on what affects the
 * rest of the machine, such as interrupts, store queue targets and port A. The clock and bus
 * functions derive their cycle counts from the current values of FRQCR, BCR1 and WCR2.
 */
#include "machine/chips/sh4/onchip.h"

#include <algorithm>
#include <cstring>

#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

// Writes to these two status registers OR the ready bits back in, so the program can't clear them.
constexpr uint8_t scssr1_ready = 0x84;
constexpr uint16_t scfsr2_ready = 0x0060;

// Clock dividers, indexed by the fields of FRQCR. 0 for invalid values.
constexpr uint8_t clock_dividers[8] = {1, 2, 3, 4, 6, 8}, peripheral_dividers[8] = {2, 3, 4, 6, 8};

}  // namespace

Sh4OnChip::Sh4OnChip(Sh4Core& core, std::span<uint8_t> image) : core_(core), image_(image) {
    // Accesses index the image by register offset without a further bounds check, so the size has
    // to match exactly. The image belongs to the caller and must outlive this object.
    if (image.size() != image_size)
        core.fatal("on-chip register image of the wrong size", static_cast<uint32_t>(image.size()));
}

void Sh4OnChip::reset() {
    constexpr uint16_t frqcr_of_clock_mode[] = {0x0E1A, 0x0E23, 0x0E13, 0x0E13, 0x0E0A, 0x0E0A};
    const Sh4Core::Config& config = core_.config;
    if (config.clock_mode >= std::size(frqcr_of_clock_mode))
        core_.fatal("clock operating mode that is not implemented", config.clock_mode);

    // NMIL shows the level of a line that a reset doesn't change. set_nmi_line() finds edges by
    // comparing with it, so losing it could cause a false NMI or hide a real one.
    const uint16_t nmi_line = get(icr) & icr_nmil;
    std::ranges::fill(image_, uint8_t{0});
    set(icr, nmi_line);
    set(bcr1, config.master || config.slave_bcr1_bit ? 1u << 31 : 0);
    set(bcr2, 0x3FFC);
    set(wcr1, 0x77777777);
    set(wcr2, 0xFFFEEFFF);
    set(wcr3, 0x07777777);
    set(frqcr, frqcr_of_clock_mode[config.clock_mode]);
    for (unsigned channel = 0; channel < tcor.channels; ++channel) {
        set(tcor[channel], 0xFFFFFFFF);
        set(tcnt[channel], 0xFFFFFFFF);
    }
    set(scbrr1, 0xFF);
    set(sctdr1, 0xFF);
    set(scssr1, scssr1_ready);
    set(scbrr2, 0xFF);
    set(scfsr2, scfsr2_ready);
    set(sdir, 0xFFFF);

    reset_interrupts();
    reset_timers();
}

// --- The registers

// A row in the table of registers (see find()).
struct Sh4OnChip::Row {
    Sh4OnChipPlace place;
    uint8_t read_sizes;  // a bit mask of the allowed sizes in bytes, such as 2 | 4
    // If a mask is 0, that kind of access is treated as if there were no register, and the core
    // reports it as unhandled. A wrong size for any other mask is fatal.
    uint8_t write_sizes;
    uint32_t refused = 0;  // setting any of these bits is fatal
    // Null if accesses go straight to the register image.
    void (Sh4OnChip::*write)(unsigned channel, uint32_t value) = nullptr;
    uint32_t (Sh4OnChip::*read)(unsigned channel) = nullptr;
};

std::optional<Sh4OnChip::Found> Sh4OnChip::find(uint32_t address) const {
    using Self = Sh4OnChip;
    constexpr uint8_t none = 0, any = 1 | 2 | 4 | 8;
    // The first matching row wins, so the rows for single serial registers must stay above `sci`
    // and `scif`. A mask such as ~0x013Fu lists the bits that may be set: writing 0x0140 to that
    // register is fatal because of bit 6.
    static constexpr Row rows[] = {
        {tcnt, 4, 4, 0, &Self::write_tcnt, &Self::read_tcnt},
        {tcr.part(0, 2), 2 | 4, 2, ~0x013Fu, &Self::write_tcr},
        {tcr[2], 2 | 4, 2, ~0x037Fu, &Self::write_tcr},
        {tcor, 4, 4},
        {tstr, 1, 1, ~7u, &Self::write_tstr},
        {tocr, 1, 1, ~1u},
        {pdtra, 2, 2, 0, &Self::write_pdtra, &Self::read_pdtra},
        {pctra, 4, 4},

        {sar, 4, 4, 0, &Self::write_dma_setting<sar>},
        {dar, 4, 4, 0, &Self::write_dma_setting<dar>},
        {dmatcr, 4, 4, 0, &Self::write_dma_setting<dmatcr>},
        {chcr.part(0, 2), 4, 4, 0x00F00008, &Self::write_chcr},
        {chcr.part(2, 2), 4, 4, 0x00F50008, &Self::write_chcr},
        {dmaor, 4, 4, ~0x8307u, &Self::write_dmaor},

        {icr, none, 2, 0x007F, &Self::write_icr},
        {ipr[0], 2, 2 | 4, 0, &Self::write_ipr},
        {ipr[1], 2, 2 | 4, 0x000F, &Self::write_ipr},
        {ipr[2], 2, 2 | 4, 0, &Self::write_ipr},
        {intevt, 4, none},

        {pmcr, 2, 2, 0, &Self::write_pmcr},
        {pmctr_high, any, any, 0, &Self::write_pmctr, &Self::read_pmctr_high},
        {pmctr_low, any, any, 0, &Self::write_pmctr, &Self::read_pmctr_low},

        {frqcr, none, 2, 0, &Self::write_frqcr},
        {stbcr, none, 1},
        {wtcsr, 1 | 2, 2},
        {ccr, 4, 4},
        {mmucr, none, 4},
        {qacr, none, 4, 0, &Self::write_qacr},
        {bbra, none, 2},
        {bbrb, none, 2},

        {bcr1, none, 4},
        {bcr2, none, 2},
        {wcr1, none, 4},
        {wcr2, none, 4},
        {wcr3, none, 4},
        {mcr, none, 4},
        {pcr, none, 2},
        {rtcsr, none, 2, 0, &Self::write_rtcsr},
        {rtcnt, none, 2},
        {rtcor, none, 2, 0, &Self::write_rtcor},
        {rfcr, 2, 2, 0, &Self::write_rfcr, &Self::read_rfcr},
        {sdmr2, none, 1},
        {sdmr3, none, 1},
        {scssr1, any, any, 0, &Self::write_scssr1},
        {scfsr2, any, any, 0, &Self::write_scfsr2},
        {sci, any, any},
        {scif, any, any},
    };
    // The serial modules have the highest addresses in the table. Without serial_, accesses to
    // them count as unhandled.
    const bool in_serial_modules = address >= sci.address;
    if (in_serial_modules && !serial_) return {};
    for (const Row& row : rows) {
        if (const auto channel = row.place.channel_at(address)) return Found{row, *channel};
    }
    return {};
}

std::optional<uint64_t> Sh4OnChip::read(uint32_t address, uint32_t size) {
    const auto found = find(address & 0xFFFFFF);
    if (!found || found->row.read_sizes == 0) return {};
    const auto& [row, channel] = *found;
    // Sizes are powers of two, so a size is also its own bit in the mask.
    if (!(row.read_sizes & size)) core_.fatal("on-chip register read with the wrong size", address);
    // Counters are not advanced continuously, so they have to catch up before a read.
    sync_timers(core_.time());
    if (row.read) return (this->*row.read)(channel);
    return load_le_value(&image_[sh4_image_offset(address)], size);
}

bool Sh4OnChip::write(uint32_t address, uint32_t size, uint64_t value) {
    const auto found = find(address & 0xFFFFFF);
    if (!found || found->row.write_sizes == 0) return false;
    const auto& [row, channel] = *found;
    if (!(row.write_sizes & size)) core_.fatal("on-chip register write with the wrong size", address);
    // Comes before the check of refused bits, so these writes succeed with any bits and reach
    // neither a handler nor the image.
    if (is_dma_register_of_board(address & 0xFFFFFF)) return true;
    if (value & row.refused)
        core_.fatal("on-chip register write with bits that are not implemented", address);
    // The time up to now must be counted with the old settings, before the write changes them.
    sync_timers(core_.time());
    // Compared again after the write, so that the core hears about the timers only if the next
    // underflow has moved.
    const uint64_t underflow = next_underflow();
    // A handler replaces the plain store. It has to put the value in the image itself.
    if (row.write)
        (this->*row.write)(channel, static_cast<uint32_t>(value));
    else
        std::memcpy(&image_[sh4_image_offset(address)], &value, size);
    if (next_underflow() != underflow) core_.timers_changed();
    return true;
}

// --- Clocks and the bus

// Returns the number of CPU cycles in one cycle of another clock. The other clock's field in FRQCR begins at
// `lowest_bit`.
uint32_t Sh4OnChip::clock_ratio(unsigned lowest_bit, std::span<const uint8_t, 8> dividers) const {
    // With FRQCR at 0x0E1A, the CPU's field is 0 (divider 1) and the bus field is 3 (divider 4),
    // so one bus cycle takes 4 CPU cycles.
    const uint32_t setting = get(frqcr);
    const unsigned cpu = clock_dividers[bits(setting, 6, 3)], other = dividers[bits(setting, lowest_bit, 3)];
    // Also refuses ratios that aren't whole numbers, such as dividers 2 and 3.
    if (!cpu || !other || other % cpu != 0)
        core_.fatal("FRQCR with clock ratios that are not implemented", setting);
    return other / cpu;
}

uint32_t Sh4OnChip::bus_clock() const {
    return clock_ratio(3, clock_dividers);
}
uint32_t Sh4OnChip::peripheral_clock() const {
    return clock_ratio(0, peripheral_dividers);
}

void Sh4OnChip::write_frqcr(unsigned, uint32_t value) {
    set(frqcr, static_cast<uint16_t>(value));
    // Called for its check alone: a bad peripheral ratio stops here and not at some later use.
    peripheral_clock();
}

// Only accesses to areas with a multiplexed bus take extra cycles. The fields of WCR2 for areas 1 and 2 are
// one bit higher than in the manual. Don't correct this: the boards' timing depends on these positions.
uint32_t Sh4OnChip::bus_cycles(uint32_t address, bool write) const {
    const uint32_t control = get(bcr1);
    const uint32_t dram_type = bits(control, 2, 3);
    const bool multiplexed = bit(control, 17);
    const auto cycles = [&](unsigned wait_field) {
        const uint32_t wait = bits(get(wcr2), wait_field, 3) & 3;
        // Reads wait for at least one bus cycle, writes may have none. With a wait field of 0 and
        // a bus ratio of 4, a read takes 12 CPU cycles and a write 8.
        return bus_clock() * (2 + (write ? wait : std::max(wait, 1u)));
    };
    // Bits 26 to 28 are the area, so all mirrors of an address cost the same.
    switch (bits(address, 26, 3)) {
        case 0: return bit(control, 29) ? cycles(3) : 0;
        case 1: return multiplexed ? cycles(7) : 0;
        case 2: return multiplexed && dram_type != 3 && dram_type != 6 ? cycles(10) : 0;
        case 4: return multiplexed ? cycles(17) : 0;
        case 5: return multiplexed && !bit(control, 0) ? cycles(23) : 0;
        case 6: return multiplexed && !bit(control, 0) ? cycles(29) : 0;
        default: return 0;
    }
}

void Sh4OnChip::write_qacr(unsigned queue, uint32_t value) {
    set(qacr[queue], value);
    // Open queues still lead to the memory that the old value selected.
    core_.close_store_queues();
}

uint32_t Sh4OnChip::store_queue_target(uint32_t address) const {
    // Bits 2 to 4 of QACR replace the upper address bits. For 0xE0001020, bit 5 selects QACR1. If
    // that holds 0x0C, the area is 3 and the target is 0x0C001020.
    return bits(get(qacr[bit(address, 5)]), 2, 3) << 26 | (address & 0x03FFFFFF);
}

// --- Port A. PCTRA says which pins are outputs.

uint16_t Sh4OnChip::merge_port_a(uint32_t outputs, uint32_t others) const {
    uint32_t merged = 0;
    for (unsigned pin = 0; pin < 16; ++pin) {
        // PCTRA has two bits for each pin, and the lower one makes it an output. If PCTRA is 1,
        // pin 0 comes from `outputs` and the other 15 from `others`.
        merged |= (bit(get(pctra), 2 * pin) ? outputs : others) & 1u << pin;
    }
    return static_cast<uint16_t>(merged);
}

uint32_t Sh4OnChip::read_pdtra(unsigned) {
    const uint16_t pins = core_.bus().port_read();
    core_.memory_changed();
    // Output pins read back the value last written to PDTRA. Only the other pins show what the
    // board supplies.
    return merge_port_a(get(pdtra), pins);
}

void Sh4OnChip::write_pdtra(unsigned, uint32_t value) {
    set(pdtra, static_cast<uint16_t>(value));
    // The board sees pins that aren't outputs as 1. PDTRA itself keeps all bits as written, so
    // they count once PCTRA turns a pin into an output.
    core_.bus().port_write(merge_port_a(value, 0xFFFF));
    core_.memory_changed();
}

// --- The serial modules are always ready to send

void Sh4OnChip::write_scssr1(unsigned, uint32_t value) {
    set(scssr1, static_cast<uint8_t>(value | scssr1_ready));
}

void Sh4OnChip::write_scfsr2(unsigned, uint32_t value) {
    set(scfsr2, static_cast<uint16_t>(value | scfsr2_ready));
}

}  // namespace ivra
