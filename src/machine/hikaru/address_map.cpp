// The memory map of each SH-4, apart from its on-chip devices.
#include <algorithm>
#include <cinttypes>
#include <unordered_set>
#include <utility>

#include "base/fatal.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

constexpr uint32_t onchip = 0x1F000000;  // the first address of each SH-4's on-chip devices

// Each constant allows certain access sizes, and is the sum of these sizes in bytes. For example, `pairs`
// allows accesses of 2 and 4 bytes.
constexpr uint8_t any = 15, up_to_4 = 7, pairs = 6, four = 4;

}  // namespace

// Handles reads and writes of devices.
struct Hikaru::Devices {
    static std::optional<uint64_t> read_bank(Hikaru& board, Side side, uint32_t address, uint32_t size) {
        return board.read_bank(board.controllers_[side].bank_address(address), size);
    }
    static bool write_bank(Hikaru& board, Side side, uint32_t address, uint32_t size, uint64_t value) {
        return board.write_bank(board.controllers_[side].bank_address(address), size, value);
    }

    static std::optional<uint64_t> read_gpu(Hikaru& board, Side, uint32_t address, uint32_t size) {
        return board.gpu_.read(address, size);
    }
    static bool write_gpu(Hikaru& board, Side, uint32_t address, uint32_t size, uint64_t value) {
        const bool answered = board.gpu_.write(address, size, value);
        if (board.gpu_.take_start()) board.cores_[Master].end_run();  // only the master can start a list
        board.update_irl();
        return answered;
    }

    static std::optional<uint64_t> read_box(Hikaru& board, Side, uint32_t address, uint32_t size) {
        return board.box_.read(address, size);
    }
    static bool write_box(Hikaru& board, Side, uint32_t address, uint32_t size, uint64_t value) {
        return board.box_.write(address, size, value);
    }

    static std::optional<uint64_t> read_mem_ctl(Hikaru& board, Side side, uint32_t address, uint32_t size) {
        const uint32_t offset = address & 0xFFFFFF;
        if (offset < MemCtl::register_bytes) return board.controllers_[side].read(offset, size);
        if (!std::exchange(board.unmapped_registers_[side], true))
            board.report_core("unmapped bridge page R%u %08X (reported once)", size * 8, address);
        return 0;
    }
    static bool write_mem_ctl(Hikaru& board, Side side, uint32_t address, uint32_t size, uint64_t value) {
        using enum MemCtl::Effect;
        const uint32_t offset = address & 0xFFFFFF;
        if (offset >= MemCtl::register_bytes) {
            if (!std::exchange(board.unmapped_registers_[side], true))
                board.report_core("unmapped bridge page W%u %08X = %" PRIX64 " (reported once)", size * 8,
                                  address, value);
            return true;
        }
        MemCtl& controller = board.controllers_[side];
        const MemCtl before = controller;
        const auto effect = controller.write(offset, size, value);
        if (effect == Transfer) board.run_transfer(side);
        if (effect == Banks && side == Master) {
            for (const uint32_t area : banked_areas) {
                if (controller.bank_of(area) != before.bank_of(area)) board.mark_banked_area(area);
            }
        }
        if (effect == Transfer || effect == Interrupt) board.update_irl();
        return true;
    }

    static uint32_t mie_offset(Side side, uint32_t address) {
        return address & (side == Master ? 0x3FFFF : 0xFF);
    }
    static std::optional<uint64_t> read_mie(Hikaru& board, Side side, uint32_t address, uint32_t size) {
        const auto value = board.cabinet_.read(mie_offset(side, address), size);
        if (!value) board.report_board("MIE unhandled R%u %08X", size * 8, address);
        return value;
    }
    static bool write_mie(Hikaru& board, Side side, uint32_t address, uint32_t size, uint64_t value) {
        if (board.cabinet_.write(mie_offset(side, address), size, static_cast<uint32_t>(value))) return true;
        board.report_board("MIE unhandled W%u %08X = %" PRIX64, size * 8, address, value);
        return false;
    }

    static std::optional<uint64_t> read_mie_request(Hikaru& board, Side, uint32_t, uint32_t) {
        return board.cabinet_.bus_granted() ? 0x0600 : 0x0700;
    }
    static bool write_mie_request(Hikaru& board, Side side, uint32_t, uint32_t, uint64_t value) {
        board.cabinet_.set_host_request(side, value >> 8 & 1);
        return true;
    }

    // The configuration space of an unknown chip that only the slave reaches. One word identifies the chip;
    // writes have no effect.
    static std::optional<uint64_t> read_configuration(Hikaru&, Side, uint32_t address, uint32_t size) {
        constexpr uint32_t identity = 0x17C311DB;
        if (address != 0x14000800) return {};
        if (size != 4) memory_range_error("14000800 is 32 bits wide", address, size);
        return identity;
    }
    static bool write_configuration(Hikaru&, Side, uint32_t address, uint32_t size, uint64_t) {
        switch (address) {
            case 0x1400080D:
                if (size != 1) memory_range_error("1400080D is 8 bits wide", address, size);
                return true;
            case 0x14000804:
            case 0x14000810:
            case 0x14000814:
            case 0x14000818:
            case 0x1400081C:
                if (size != 4)
                    memory_range_error("the configuration space at 14000800 is 32 bits wide", address, size);
                return true;
            default: return false;
        }
    }
};

// A memory or a device in an SH-4's address space. It only answers accesses of the sizes in `sizes`.
struct Hikaru::Area {
    using Memory = Memories::Bytes Memories::*;
    // A null function means that the device does not answer such accesses.
    using Read = std::optional<uint64_t> (*)(Hikaru&, Side, uint32_t address, uint32_t size);
    using Write = bool (*)(Hikaru&, Side, uint32_t address, uint32_t size, uint64_t value);

    // Rom, Ram and SharedRam are mapped, so that an SH-4 accesses them without calling the board. OverBus
    // memory is not mapped. Other chips may write programs into SharedRam.
    enum class Pages : uint8_t { OverBus, Rom, Ram, SharedRam };
    // Yes if idle loops that poll the device can be skipped. Sh4Core::mark_repeatable() says when this is
    // allowed.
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

    static std::span<const Area> all(Side side);
    static const Area* find(Side side, uint32_t address, uint32_t size);

    // The whole pages within the area.
    uint32_t first_page() const { return (first + page_bytes - 1) / page_bytes * page_bytes; }
    uint32_t pages_end() const { return (last + 1) / page_bytes * page_bytes; }
};

std::span<const Hikaru::Area> Hikaru::Area::all(Side side) {
    using M = Memories;
    using D = Devices;
    using enum Area::Pages;
    constexpr auto waits = Area::Waiting::Yes;

    static constexpr Area master[] = {
        {0x0C000000, 0x0DFFFFFF, &M::master_ram, Ram},
        {0x00000000, 0x001FFFFF, &M::boot_rom, Rom},
        {0x00400000, 0x00400001, pairs, "UNK/M", D::read_gpu, D::write_gpu, waits},
        {0x00800000, 0x0081FFFF, up_to_4, nullptr, D::read_mie, D::write_mie},         // the MIE's ports
        {0x00820000, 0x0083FFFF, up_to_4, nullptr, D::read_mie, D::write_mie, waits},  // the MIE's memory
        {0x00C00000, 0x00C0FFFF, &M::backup_ram, SharedRam},
        {0x01000000, 0x010001FF, pairs, nullptr, D::read_mie_request, D::write_mie_request, waits},
        {0x02000000, 0x03FFFFFF, any, nullptr, D::read_bank, D::write_bank},
        {0x04000000, 0x04FFFFFF, any, "MEMCTL/M", D::read_mem_ctl, D::write_mem_ctl, waits},
        {0x14000000, 0x1400002F, any, "MSCOMM/M", D::read_box, D::write_box, waits},
        {0x14000030, 0x143FFFFF, &M::command_ram, SharedRam},
        {0x14400000, 0x14FFFFFF, &M::command_ram, OverBus, "CMDRAM/M mirrors"},
        {0x15000000, 0x150FFFFF, pairs, "GPU/M", D::read_gpu, D::write_gpu, waits},
        {0x16000000, 0x17FFFFFF, any, nullptr, D::read_bank, D::write_bank},
        {0x18001000, 0x1800101F, four, "GPU/M", D::read_gpu, D::write_gpu, waits},
        {0x1A000000, 0x1A0FFFFF, any, "GPU/M", D::read_gpu, D::write_gpu, waits},
        {0x1B000000, 0x1B7FFFFF, &M::framebuffer, SharedRam},
    };
    static constexpr Area slave[] = {
        {0x0C000000, 0x0DFFFFFF, &M::slave_ram, Ram},
        {0x00000000, 0x001FFFFF, &M::boot_rom, Rom},
        {0x04000000, 0x04FFFFFF, any, "MEMCTL/S", D::read_mem_ctl, D::write_mem_ctl, waits},
        {0x10000000, 0x1000002F, any, "MSCOMM/S", D::read_box, D::write_box, waits},
        {0x10000100, 0x103FFFFF, &M::command_ram, SharedRam, "CMDRAM/S"},
        {0x10400000, 0x10FFFFFF, &M::command_ram, OverBus, "CMDRAM/S"},
        {0x14000800, 0x1400083F, any, "UNK/S", D::read_configuration, D::write_configuration, waits},
        {0x1A800000, 0x1A8000FF, up_to_4, nullptr, D::read_mie, D::write_mie},
        {0x1B000100, 0x1B0001FF, pairs, nullptr, D::read_mie_request, D::write_mie_request, waits},
    };
    if (side == Master) return master;
    return slave;
}

const Hikaru::Area* Hikaru::Area::find(Side side, uint32_t address, uint32_t size) {
    for (const Area& area : Area::all(side)) {
        if (address >= area.first && address <= area.last) return area.sizes & size ? &area : nullptr;
    }
    return nullptr;
}

// --- The memory that is mapped into the SH-4s

void Hikaru::map_memories(Side side) {
    Sh4Core& core = cores_[side];
    for (const Area& area : Area::all(side)) {
        if (area.pages == Area::Pages::OverBus) continue;
        const uint32_t begin = area.first_page(), bytes = area.pages_end() - begin;
        const std::span shown = memory_from(memories_.*area.memory, begin).first(bytes);
        if (area.pages == Area::Pages::Rom)
            core.map_rom(begin, shown);
        else
            core.map(begin, shown);
        core.mark_shared_code(begin, bytes, area.pages == Area::Pages::SharedRam);
    }
    // mark_quiet() is allowed here, since the board reports every change to memory that holds SH-4 code.
    core.mark_quiet(0, onchip, true);
    for (const Area& area : Area::all(side)) {
        const uint32_t begin = area.first / page_bytes * page_bytes;
        if (area.waiting == Area::Waiting::Yes) core.mark_repeatable(begin, area.last + 1 - begin, true);
    }
}

// Lets the master skip idle loops that poll the ROM board or a sound board's memory in this banked area.
// Loops that poll the master's RAM there are not skipped: the program can also change this RAM at its normal
// address, and Sh4Core would miss that change.
void Hikaru::mark_banked_area(uint32_t area) {
    const uint32_t bank = controllers_[Master].bank_of(area) & 0x7F, begin = area << 24, half = 1 << 23;
    const bool rom = bank >= 0x10 && bank <= 0x3F, sound = bank == 0x0C || bank == 0x0D;
    cores_[Master].mark_repeatable(begin, half, rom);
    cores_[Master].mark_repeatable(begin + half, half, rom || sound);
}

// --- Accesses over the bus

// Handles the calls that an SH-4 makes to its board. Accesses to mapped memory need no call.
class Hikaru::Bus : public Sh4Bus {
public:
    Bus(Hikaru& board, Side side) : board_(board), side_(side) {}

    std::optional<uint64_t> read(uint32_t address, uint32_t size) override;
    bool write(uint32_t address, uint32_t size, uint64_t value) override;
    void report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value) override;
    std::span<const uint8_t> read_span(uint32_t address) override;
    std::span<uint8_t> write_span(uint32_t address) override;
    void written(uint32_t address, size_t bytes) override;
    uint16_t port_read() override;
    void port_write(uint16_t value) override;
    void at_hook() override { board_.skip_slave_loop(); }

private:
    std::optional<uint32_t> bank_address(uint32_t address) const;

    Hikaru& board_;
    const Side side_;
    std::unordered_set<uint64_t> logged_;  // unanswered accesses that were logged
};

std::unique_ptr<Sh4Bus> Hikaru::make_bus(Side side) {
    return std::make_unique<Bus>(*this, side);
}

std::optional<uint64_t> Hikaru::Bus::read(uint32_t address, uint32_t size) {
    const Area* area = Area::find(side_, address, size);
    if (!area) return {};
    if (area->trace) board_.trace_access(area->trace, 'R', address, size, 0);
    if (area->memory)
        return bounded_read(memory_from(board_.memories_.*area->memory, address), address, size);
    return area->read ? area->read(board_, side_, address, size) : std::nullopt;
}

bool Hikaru::Bus::write(uint32_t address, uint32_t size, uint64_t value) {
    const Area* area = Area::find(side_, address, size);
    if (!area) return false;
    if (area->trace) board_.trace_access(area->trace, 'W', address, size, value);
    if (!area->memory) return area->write && area->write(board_, side_, address, size, value);
    if (area->pages != Area::Pages::Rom)
        bounded_write(memory_from(board_.memories_.*area->memory, address), address, size, value);
    return true;
}

void Hikaru::Bus::report_unhandled(bool write, uint32_t address, uint32_t size, uint64_t value) {
    constexpr size_t most_told = 10'000;
    const uint64_t access = uint64_t{write} << 40 | uint64_t{size} << 32 | address;
    if (logged_.size() >= most_told || !logged_.insert(access).second) return;
    if (write)
        board_.report_core("unhandled W%u @%08X = %" PRIX64 " (told once)", size * 8, address, value);
    else
        board_.report_core("unhandled R%u @%08X (told once)", size * 8, address);
}

// --- Direct access to the banked areas, for the SH-4's DMA controller

// Converts an SH-4's address into a bank address. Empty outside the banked areas.
std::optional<uint32_t> Hikaru::Bus::bank_address(uint32_t address) const {
    const Area* area = Area::find(side_, address, 1);
    if (!area || area->read != &Devices::read_bank) return {};
    return board_.controllers_[side_].bank_address(address);
}

// Removes the bytes after the end of the bank, because the SH-4 may see a different bank there.
template <class Memory>
static Memory shown(Memory memory, uint32_t address) {
    return memory.first(std::min(memory.size(), size_t{bank_bytes - address % bank_bytes}));
}

std::span<const uint8_t> Hikaru::Bus::read_span(uint32_t address) {
    const auto bank = bank_address(address);
    return bank ? shown(board_.bank_memory(*bank).read, address) : std::span<const uint8_t>();
}

std::span<uint8_t> Hikaru::Bus::write_span(uint32_t address) {
    const auto bank = bank_address(address);
    return bank ? shown(board_.bank_memory(*bank).write, address) : std::span<uint8_t>();
}

void Hikaru::Bus::written(uint32_t address, size_t bytes) {
    if (const auto bank = bank_address(address)) board_.invalidate_code(*bank, bytes);
}

// --- The SH-4s' port A: the main board's EEPROM, the interrupt lines and the slave's NMI

uint16_t Hikaru::Bus::port_read() {
    if (side_ == Slave) return board_.port_a_[Slave];
    const uint32_t data = board_.eeprom_.data_out() << 5;
    const uint32_t interrupts = (board_.interrupts_ & 1) << 6 | (board_.interrupts_ >> 4 & 1) << 7;
    return static_cast<uint16_t>((0xFFFF & ~(1 << 5 | interrupts)) | data);
}

void Hikaru::Bus::port_write(uint16_t value) {
    board_.port_a_[side_] = value;
    if (side_ == Slave) {
        if (!(value & 1)) fatal("the slave SH-4 pulls its line to the master, which is not implemented");
        return;
    }
    board_.eeprom_.set_pins(value >> 4 & 1, value >> 3 & 1, value >> 2 & 1);
    board_.cores_[Slave].onchip.set_nmi_line(value & 1);
}

}  // namespace ivra
