// The address space behind the memory controllers. Bits 24 to 30 of an address select the bank, and bits 0 to
// 23 are the offset in the bank.
#include <algorithm>
#include <cinttypes>

#include "base/bytes.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

constexpr uint32_t mib = 1 << 20;

// Reading this address returns the type of the main sound board. This is the only address where bit 31 makes
// a difference.
constexpr uint32_t sound_board_kind = 0x8C000000;

constexpr uint32_t network_board_place = 64 << 10;

}  // namespace

// Handles reads and writes in the banks.
struct Hikaru::BankDevices {
    // --- Plain memories. Each function returns the bytes from `address` on.

    static PlainMemory texture_ram(Hikaru& board, uint32_t address) {
        return {.read = memory_from(board.memories_.texture_ram[bank_number(address) == 0x06], address)};
    }
    static PlainMemory wave_ram(Hikaru& board, uint32_t address) {
        if (board.options_.verbose) return {};  // so that every access is printed
        const auto ram = board.sound_[bank_number(address) & 1].ram_from(address % bank_bytes);
        return {ram, ram};
    }
    static PlainMemory rom_board(Hikaru& board, uint32_t address) {
        return {.read = board.rom_board_.bytes_from(address)};
    }
    static PlainMemory command_ram(Hikaru& board, uint32_t address) {
        return {.write = memory_from(board.memories_.command_ram, address)};
    }
    static PlainMemory slave_ram(Hikaru& board, uint32_t address) {
        const auto ram = memory_from(board.memories_.slave_ram, address);
        return {ram, ram};
    }
    static PlainMemory master_ram(Hikaru& board, uint32_t address) {
        const auto ram = memory_from(board.memories_.master_ram, address);
        return {ram, ram};
    }

    // --- Devices, and accesses with side effects

    static bool write_texels(Hikaru& board, uint32_t address, uint32_t size, uint64_t value) {
        board.gpu_.write_texels(bank_number(address) == 0x06, address % bank_bytes, size, value);
        return true;
    }

    static std::optional<uint64_t> read_nothing(Hikaru& board, uint32_t address, uint32_t size) {
        if (board.options_.verbose)
            std::printf("%s : MEMCTL R%u %08X\n", board.core_state_text(board.running_).c_str(), size * 8,
                        address);
        return 0;
    }
    static bool write_nothing(Hikaru& board, uint32_t address, uint32_t size, uint64_t value) {
        if (board.options_.verbose)
            std::printf("%s : MEMCTL W%u %08X = %" PRIX64 "\n", board.core_state_text(board.running_).c_str(),
                        size * 8, address, value);
        return true;
    }

    static std::optional<uint64_t> read_unhandled(Hikaru& board, uint32_t address, uint32_t size) {
        board.report_core("MEMCTL R%u %08X", size * 8, address & 0x7FFFFFFF);
        return {};
    }
    static bool write_unhandled(Hikaru& board, uint32_t address, uint32_t size, uint64_t value) {
        board.report_core("MEMCTL W%u %08X = %" PRIX64, size * 8, address & 0x7FFFFFFF, value);
        return false;
    }

    // Programs look for the network board, so part of its bank answers even in cabinets without it.
    static std::optional<uint64_t> read_network_board(Hikaru& board, uint32_t address, uint32_t size) {
        const uint32_t offset = address % bank_bytes;
        if (!board.link_.has_board())
            return (offset < network_board_place ? read_nothing : read_unhandled)(board, address, size);
        if (size < 8) return board.link_.read(offset, size);
        const uint64_t low = board.link_.read(offset, 4);
        return low | uint64_t{board.link_.read(offset + 4, 4)} << 32;
    }
    static bool write_network_board(Hikaru& board, uint32_t address, uint32_t size, uint64_t value) {
        const uint32_t offset = address % bank_bytes;
        if (!board.link_.has_board())
            return (offset < network_board_place ? write_nothing : write_unhandled)(board, address, size,
                                                                                    value);
        board.link_.write(offset, std::min(size, 4u), static_cast<uint32_t>(value));
        if (size == 8) board.link_.write(offset + 4, 4, static_cast<uint32_t>(value >> 32));
        return true;
    }

    static std::optional<uint64_t> read_rom_board(Hikaru& board, uint32_t address, uint32_t size) {
        const uint64_t told = uint64_t{1} << (bank_number(address) - 0x10);
        if (board.rom_board_.has_socket(address) && board.rom_board_.bytes_from(address).empty() &&
            !(board.empty_sockets_ & told)) {
            board.empty_sockets_ |= told;
            board.report_core("ROMBD unpopulated socket: bank %02X reads as zero (first R%u %08X)",
                              bank_number(address), size * 8, address & 0x7FFFFFFF);
        }
        return board.rom_board_.read(address, size);
    }

    // --- The sound boards' windows

    static std::optional<uint64_t> read_aica(Hikaru& board, uint32_t address, uint32_t size) {
        const uint32_t number = bank_number(address) & 1, offset = address % bank_bytes;
        if (board.options_.verbose)
            std::printf("%s : AICA/%c R%u @%08X\n", board.board_state_text().c_str(), "MS"[number], size * 8,
                        offset);
        const auto value = board.sound_[number].read(offset, size);
        if (!value) board.report_board("AICA unhandled R%u %08X", size * 8, address);
        return value;
    }
    static bool write_aica(Hikaru& board, uint32_t address, uint32_t size, uint64_t value) {
        const uint32_t number = bank_number(address) & 1, offset = address % bank_bytes;
        SoundBoard& sound = board.sound_[number];
        if (board.options_.verbose) {
            std::printf("%s : AICA/%c W%u @%08X = %" PRIX64 "\n", board.board_state_text().c_str(),
                        "MS"[number], size * 8, offset, value);
        }
        if (!sound.write(offset, size, value)) {
            board.report_board("AICA unhandled W%u %08X = %" PRIX64, size * 8, address, value);
            return false;
        }
        if (offset >= SoundBoard::window_ram) return true;
        if (number == 0 && sound.take_clock_change())
            board.set_clock_lead(static_cast<int32_t>(sound.clock() - SoundBoard::host_clock()));
        board.update_irl();
        return true;
    }
};

// A range of banks that belong to the same memory or device. In each bank, only the first `answering` bytes
// can be accessed. `read` and `write` take precedence over `memory`.
struct Hikaru::Bank {
    uint8_t first = 0, last = 0;
    uint32_t answering = bank_bytes;
    PlainMemory (*memory)(Hikaru&, uint32_t address) = nullptr;
    std::optional<uint64_t> (*read)(Hikaru&, uint32_t address, uint32_t size) = nullptr;
    bool (*write)(Hikaru&, uint32_t address, uint32_t size, uint64_t value) = nullptr;
    std::optional<Side> code_of = {};  // the SH-4 that runs programs in these banks

    static std::span<const Bank> all();
    static const Bank& at(uint32_t address);
};

std::span<const Hikaru::Bank> Hikaru::Bank::all() {
    using D = BankDevices;
    static constexpr Bank all[] = {
        {0x04, 0x04, 4 * mib, D::texture_ram, nullptr, D::write_texels},
        {0x06, 0x06, 4 * mib, D::texture_ram, nullptr, D::write_texels},
        {0x0A, 0x0A, bank_bytes, nullptr, D::read_nothing, D::write_nothing},
        {0x0C, 0x0D, bank_bytes, D::wave_ram, D::read_aica, D::write_aica},
        {0x0E, 0x0E, 256 << 10, nullptr, D::read_network_board, D::write_network_board},
        {0x10, 0x3F, bank_bytes, D::rom_board, D::read_rom_board},
        {0x40, 0x41, bank_bytes, D::slave_ram, nullptr, nullptr, Slave},
        {0x48, 0x48, 4 * mib, D::command_ram},
        {0x70, 0x71, bank_bytes, D::master_ram, nullptr, nullptr, Master},
    };
    return all;
}

const Hikaru::Bank& Hikaru::Bank::at(uint32_t address) {
    static constexpr Bank nobody;
    const uint32_t number = bank_number(address);
    for (const Bank& bank : all()) {
        if (number >= bank.first && number <= bank.last)
            return address % bank_bytes < bank.answering ? bank : nobody;
    }
    return nobody;
}

Hikaru::PlainMemory Hikaru::bank_memory(uint32_t address) {
    const Bank& bank = Bank::at(address);
    return bank.memory ? bank.memory(*this, address) : PlainMemory();
}

std::optional<uint64_t> Hikaru::read_bank(uint32_t address, uint32_t size) {
    if (address == sound_board_kind && size <= 4) return 4;
    const Bank& bank = Bank::at(address);
    if (bank.read) return bank.read(*this, address, size);
    if (const auto memory = bank_memory(address).read; !memory.empty())
        return bounded_read(memory, address, size);
    return BankDevices::read_unhandled(*this, address, size);
}

bool Hikaru::write_bank(uint32_t address, uint32_t size, uint64_t value) {
    const Bank& bank = Bank::at(address);
    if (bank.write) return bank.write(*this, address, size, value);
    if (const auto memory = bank_memory(address).write; !memory.empty()) {
        bounded_write(memory, address, size, value);
        invalidate_code(address, size);
        return true;
    }
    return BankDevices::write_unhandled(*this, address, size, value);
}

void Hikaru::invalidate_code(uint32_t address, size_t bytes) {
    constexpr uint32_t ram = 0x0C000000, ram_mask = 0x1FFFFFF;
    if (const auto core = Bank::at(address).code_of)
        cores_[*core].memory_changed(ram + (address & ram_mask), static_cast<uint32_t>(bytes));
}

// --- Transfers of the memory controllers

// Copies up to `most` words, but stops at the end of the source's or the target's page. Returns how many
// words it has dealt with. Some of them may have been skipped, because the target did not answer.
uint32_t Hikaru::copy_in_page(uint32_t from, uint32_t to, uint32_t most) {
    const uint32_t left = page_bytes - std::max(from % page_bytes, to % page_bytes);
    const uint32_t words = std::clamp(left / 4, 1u, most);
    const auto source = bank_memory(from).read;
    const auto target = bank_memory(to).write;
    const bool plain_source = source.size() / 4 >= words;
    if (plain_source && target.size() / 4 >= words) {
        // Copies one word at a time. If the source and the target overlap, memmove() would give a different
        // result.
        for (uint32_t i = 0; i < words; ++i)
            store_le<uint32_t>(&target[size_t{4} * i], load_le<uint32_t>(&source[size_t{4} * i]));
        invalidate_code(to, size_t{4} * words);
        return words;
    }
    std::optional<uint64_t> word = 0;
    for (uint32_t i = 0; i < words; ++i) {
        if (plain_source)
            word = load_le<uint32_t>(&source[size_t{4} * i]);
        else if (word)
            word = read_bank(from + 4 * i, 4);
        // If a read gets no answer, this word and the rest of the page are filled with 0. If a write gets no
        // answer, the rest of the page is skipped.
        if (!write_bank(to + 4 * i, 4, word.value_or(0))) break;
    }
    return words;
}

void Hikaru::run_transfer(Side side) {
    auto [from, to, words] = controllers_[side].transfer();
    while (words != 0) {
        const uint32_t copied = copy_in_page(from & 0x7FFFFFFF, to & 0x7FFFFFFF, words);
        from += 4 * copied;
        to += 4 * copied;
        words -= copied;
    }
    controllers_[side].end_transfer(from, to);
    if (side == Slave) fatal("the bridge of the slave ended a DMA: where its interrupt goes is not known");
}

}  // namespace ivra
