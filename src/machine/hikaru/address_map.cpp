// What each SH-4 reaches at which address.

#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

constexpr uint32_t onchip = 0x1F000000;  // from here on each SH-4 answers itself

// Sizes of accesses, each a bit of its own.
constexpr uint8_t any = 15, up_to_4 = 7, pairs = 6, four = 4;

}  // namespace

// A memory, or a device that somebody answers for. `any` and so on are the sizes that get an answer.
struct Hikaru::Area {
    using Memory = Memories::Bytes Memories::*;
    using Read = std::optional<uint64_t> (Hikaru::*)(Side, uint32_t address, uint32_t size);
    using Write = bool (Hikaru::*)(Side, uint32_t address, uint32_t size, uint64_t value);

    // How whole pages of a memory are reached, and whether others put programs there.
    enum class Pages : uint8_t { OverBus, Rom, Ram, SharedRam };
    // Whether a program may wait at a device: its reads have no effect, and what they give changes only
    // between two slices.
    enum class Waiting : bool { No, Yes };

    uint32_t first, last;
    uint8_t sizes;
    const char* trace;
    Memory memory = nullptr;
    Pages pages = Pages::OverBus;
    Read read = nullptr;
    Write write = nullptr;
    Waiting waiting = Waiting::No;

    constexpr Area(uint32_t begin, uint32_t end, Memory bytes, Pages how, const char* traced = nullptr)
        : first(begin), last(end), sizes(any), trace(traced), memory(bytes), pages(how) {}
    constexpr Area(uint32_t begin, uint32_t end, uint8_t accepted, const char* traced, Read reads,
                   Write writes, Waiting waits = Waiting::No)
        : first(begin),
          last(end),
          sizes(accepted),
          trace(traced),
          read(reads),
          write(writes),
          waiting(waits) {}

    // The whole pages in it.
    uint32_t first_page() const { return (first + page_bytes - 1) / page_bytes * page_bytes; }
    uint32_t pages_end() const { return (last + 1) / page_bytes * page_bytes; }
};

std::span<const Hikaru::Area> Hikaru::areas(Side side) {
    using M = Memories;
    using H = Hikaru;
    using enum Area::Pages;
    constexpr auto waits = Area::Waiting::Yes;

    static constexpr Area master[] = {
        {0x0C000000, 0x0DFFFFFF, &M::master_ram, Ram},
        {0x00000000, 0x001FFFFF, &M::boot_rom, Rom},
        {0x00400000, 0x00400001, pairs, "UNK/M", &H::gpu_read, &H::gpu_write, waits},
        {0x00800000, 0x0081FFFF, up_to_4, nullptr, &H::mie_window_read, &H::mie_window_write},  // its ports
        {0x00820000, 0x0083FFFF, up_to_4, nullptr, &H::mie_window_read, &H::mie_window_write,
         waits},  // its memory
        {0x00C00000, 0x00C0FFFF, &M::backup_ram, SharedRam},
        {0x01000000, 0x010001FF, pairs, nullptr, &H::mie_request_read, &H::mie_request_write, waits},
        {0x02000000, 0x03FFFFFF, any, nullptr, &H::banked_read, &H::banked_write},
        {0x04000000, 0x04FFFFFF, any, "MEMCTL/M", &H::mem_ctl_read, &H::mem_ctl_write, waits},
        {0x14000000, 0x1400002F, any, "MSCOMM/M", &H::box_read, &H::box_write, waits},
        {0x14000030, 0x143FFFFF, &M::command_ram, SharedRam},
        {0x14400000, 0x14FFFFFF, &M::command_ram, OverBus, "CMDRAM/M mirrors"},
        {0x15000000, 0x150FFFFF, pairs, "GPU/M", &H::gpu_read, &H::gpu_write, waits},
        {0x16000000, 0x17FFFFFF, any, nullptr, &H::banked_read, &H::banked_write},
        {0x18001000, 0x1800101F, four, "GPU/M", &H::gpu_read, &H::gpu_write, waits},
        {0x1A000000, 0x1A0FFFFF, any, "GPU/M", &H::gpu_read, &H::gpu_write, waits},
        {0x1B000000, 0x1B7FFFFF, &M::framebuffer, SharedRam},
    };
    static constexpr Area slave[] = {
        {0x0C000000, 0x0DFFFFFF, &M::slave_ram, Ram},
        {0x00000000, 0x001FFFFF, &M::boot_rom, Rom},
        {0x04000000, 0x04FFFFFF, any, "MEMCTL/S", &H::mem_ctl_read, &H::mem_ctl_write, waits},
        {0x10000000, 0x1000002F, any, "MSCOMM/S", &H::box_read, &H::box_write, waits},
        {0x10000100, 0x103FFFFF, &M::command_ram, SharedRam, "CMDRAM/S"},
        {0x10400000, 0x10FFFFFF, &M::command_ram, OverBus, "CMDRAM/S"},
        {0x14000800, 0x1400083F, any, "UNK/S", &H::configuration_read, &H::configuration_write, waits},
        {0x1A800000, 0x1A8000FF, up_to_4, nullptr, &H::mie_window_read, &H::mie_window_write},
        {0x1B000100, 0x1B0001FF, pairs, nullptr, &H::mie_request_read, &H::mie_request_write, waits},
    };
    if (side == Master) return master;
    return slave;
}

const Hikaru::Area* Hikaru::find_area(Side side, uint32_t address, uint32_t size) {
    for (const Area& area : areas(side)) {
        if (address >= area.first && address <= area.last) return area.sizes & size ? &area : nullptr;
    }
    return nullptr;
}

// --- The pages that an SH-4 reaches without its bus

void Hikaru::map_memories(Side side) {
    Sh4Core& core = cores_[side];
    for (const Area& area : areas(side)) {
        if (area.pages == Area::Pages::OverBus) continue;
        const uint32_t begin = area.first_page(), bytes = area.pages_end() - begin;
        const std::span shown = memory_from(memories_.*area.memory, begin).first(bytes);
        if (area.pages == Area::Pages::Rom)
            core.map_rom(begin, shown);
        else
            core.map(begin, shown);
        core.mark_shared_code(begin, bytes, area.pages == Area::Pages::SharedRam);
    }
    // Whatever changes memory that an SH-4 runs programs from tells it.
    core.mark_quiet(0, onchip, true);
    for (const Area& area : areas(side)) {
        const uint32_t begin = area.first / page_bytes * page_bytes;
        if (area.waiting == Area::Waiting::Yes) core.mark_repeatable(begin, area.last + 1 - begin, true);
    }
}

// A program may wait at the ROM board and at a sound board's memory, but not at RAM: it can be written past
// the bank.
void Hikaru::mark_banked_area(uint32_t area) {
    const uint32_t bank = controllers_[Master].bank_of(area) & 0x7F, begin = area << 24, half = 1 << 23;
    const bool rom = bank >= 0x10 && bank <= 0x3F, sound = bank == 0x0C || bank == 0x0D;
    cores_[Master].mark_repeatable(begin, half, rom);
    cores_[Master].mark_repeatable(begin + half, half, rom || sound);
}

// --- Accesses over the bus

std::optional<uint64_t> Hikaru::Bus::read(uint32_t address, uint32_t size) {
    const Area* area = find_area(side_, address, size);
    if (!area) return {};
    if (area->trace) board_.trace_access(area->trace, 'R', address, size, 0);
    if (area->read) return (board_.*area->read)(side_, address, size);
    return bounded_read(memory_from(board_.memories_.*area->memory, address), address, size);
}

bool Hikaru::Bus::write(uint32_t address, uint32_t size, uint64_t value) {
    const Area* area = find_area(side_, address, size);
    if (!area) return false;
    if (area->trace) board_.trace_access(area->trace, 'W', address, size, value);
    if (area->write) return (board_.*area->write)(side_, address, size, value);
    if (area->pages == Area::Pages::Rom) return true;
    bounded_write(memory_from(board_.memories_.*area->memory, address), address, size, value);
    return true;
}

// Nothing outside the banked areas.
std::optional<uint32_t> Hikaru::Bus::bank_address(uint32_t address) const {
    const Area* area = find_area(side_, address, 1);
    if (!area || area->read != &Hikaru::banked_read) return {};
    return board_.controllers_[side_].bank_address(address);
}

}  // namespace ivra
