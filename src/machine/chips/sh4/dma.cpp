#include <algorithm>
#include <cstring>

#include "machine/chips/sh4/sh4.h"

namespace ivra {

using namespace sh4;

namespace {

constexpr uint32_t chcr_ie = 1 << 2, chcr_te = 1 << 1, chcr_de = 1 << 0;
constexpr uint32_t unit_sizes[] = {8, 1, 2, 4, 32};

enum Step : uint32_t { Still, Up, Down };

bool on_external_bus(uint32_t address) {
    return address < 0xE0000000 && bits(address, 26, 3) != 7;
}

}  // namespace

// --- The registers

// True if the program's writes to this register are ignored. While DDT is set, channel 0 belongs to the
// board.
bool Sh4OnChip::is_dma_register_of_board(uint32_t address) const {
    return address - sar.address < sar.stride && get(dmaor) & dmaor_ddt;
}

// Ends Ivra with an error if a transfer writes to the DMA registers of a running channel.
void Sh4OnChip::check_dma_is_stopped(uint32_t address, unsigned channel) const {
    if (dma_running_[channel])
        core_.fatal("DMAC register written while the channel runs", 0xFF000000 | address);
}

// Writes can clear TE, AE and NMIF, but not set them.
void Sh4OnChip::write_chcr(unsigned channel, uint32_t value) {
    check_dma_is_stopped(chcr[channel].address, channel);
    set(chcr[channel], value & (get(chcr[channel]) | ~chcr_te));
    update_dma_interrupts();
    run_dma(channel);
}

void Sh4OnChip::write_dmaor(unsigned, uint32_t value) {
    for (unsigned channel = 0; channel < dma_running_.size(); ++channel)
        check_dma_is_stopped(dmaor.address, channel);
    set(dmaor, value & (get(dmaor) | ~(dmaor_ae | dmaor_nmif)));
    update_dma_interrupts();
    for (unsigned channel = 0; channel < dma_running_.size(); ++channel) run_dma(channel);
}

void Sh4OnChip::update_dma_interrupts() {
    for (unsigned channel = 0; channel < dma_running_.size(); ++channel) {
        const uint32_t control = get(chcr[channel]);
        interrupts_[Dmte + channel].requested = (control & chcr_te) && (control & chcr_ie);
    }
    interrupts_[Dmae].requested = (get(dmaor) & dmaor_ae) != 0;
    update_interrupts();
}

// --- Transfers

bool Sh4OnChip::dma_request() const {
    const uint32_t operation = get(dmaor), control = get(chcr[0]);
    const uint32_t request = bits(control, 8, 4), size = bits(control, 4, 3);
    return operation & dmaor_dme && !(operation & (dmaor_ae | dmaor_nmif)) && control & chcr_de &&
           !(control & chcr_te) && (request == 2 || request == 3) && size >= 1 && size <= 3 &&
           get(dmatcr[0]) != 0;
}

// Runs the channel's whole transfer, unless the channel is off or waits for a request.
void Sh4OnChip::run_dma(unsigned channel) {
    const uint32_t control = get(chcr[channel]);
    if (!(control & chcr_de) || !(get(dmaor) & dmaor_dme)) return;

    const uint32_t size = bits(control, 4, 3), request = bits(control, 8, 4);
    const uint32_t from_step = bits(control, 12, 2), to_step = bits(control, 14, 2);
    if (from_step > Down || to_step > Down || size >= std::size(unit_sizes) || request == 1 ||
        (request & 7) == 7)
        core_.fatal("DMAC channel setting", control);

    const uint32_t unit = unit_sizes[size];
    uint32_t from = get(sar[channel]), to = get(dar[channel]);
    if ((from | to) % unit != 0) {
        set(dmaor, get(dmaor) | dmaor_ae);
        update_dma_interrupts();
    }
    const bool by_itself = request >> 2 == 1;
    if (!by_itself || control & chcr_te || get(dmaor) & (dmaor_ae | dmaor_nmif)) return;

    dma_running_[channel] = true;
    for (uint32_t units = get(dmatcr[channel]); units != 0;) {
        if (from_step == Up && to_step == Up) {
            if (const uint32_t copied = copy_units(from, to, unit, units)) {
                from += copied * unit;
                to += copied * unit;
                units -= copied;
                continue;
            }
        }
        if (from_step == Down) from -= unit;
        if (to_step == Down) to -= unit;
        const uint32_t access = std::min(unit, 8u);
        for (uint32_t i = 0; i < unit; i += access) core_.write(to + i, access, core_.read(from + i, access));
        if (from_step == Up) from += unit;
        if (to_step == Up) to += unit;
        --units;
    }
    dma_running_[channel] = false;

    set(sar[channel], from);
    set(dar[channel], to);
    set(dmatcr[channel], 0);
    set(chcr[channel], control | chcr_te);
    update_dma_interrupts();
}

// Copies up to `most` units at once and returns their number. Returns 0 if a device is involved, or if the
// copy would overwrite units before it reads them. The units then have to be copied one by one.
uint32_t Sh4OnChip::copy_units(uint32_t from, uint32_t to, uint32_t unit, uint32_t most) {
    constexpr uint32_t page = 0x1000, physical = 0x1FFFFFFF;

    std::span<const uint8_t> source;
    if (const uint8_t* memory = core_.memory_at(from))
        source = {memory, page - from % page};
    else if (on_external_bus(from))
        source = core_.bus().read_span(from & physical);
    if (source.size() < unit) return 0;

    std::span<uint8_t> target;
    uint8_t* const memory = core_.writable_memory_at(to);
    if (memory)
        target = {memory, page - to % page};
    else if (on_external_bus(to))
        target = core_.bus().write_span(to & physical);

    const auto units =
        static_cast<uint32_t>(std::min<size_t>(std::min(source.size(), target.size()) / unit, most));
    const size_t bytes = size_t{units} * unit;
    if (units == 0) return 0;
    if (target.data() > source.data() && target.data() < source.data() + bytes) return 0;
    std::memmove(target.data(), source.data(), bytes);
    if (memory)
        core_.memory_changed(to & physical, static_cast<uint32_t>(bytes));
    else
        core_.bus().written(to & physical, bytes);
    return units;
}

}  // namespace ivra
