// The 32-bit space behind the memory controllers: a bank in bits 24 to 30, then an offset.
#include <algorithm>
#include <cinttypes>

#include "base/bytes.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

constexpr uint32_t mib = 1 << 20;

// Bit 31 counts here only: the kind of the main sound board.
constexpr uint32_t sound_board_kind = 0x8C000000;

constexpr uint32_t network_board_place = 64 << 10;

}  // namespace

// Who answers in some banks, and in how many bytes of each. `read` and `write` stand before `memory`.
struct Hikaru::Bank {
    uint8_t first = 0, last = 0;
    uint32_t answering = bank_bytes;
    PlainMemory (*memory)(Hikaru&, uint32_t address) = nullptr;
    std::optional<uint64_t> (Hikaru::*read)(uint32_t address, uint32_t size) = nullptr;
    bool (Hikaru::*write)(uint32_t address, uint32_t size, uint64_t value) = nullptr;
    std::optional<Side> code_of = {};  // the SH-4 that runs programs there

    static PlainMemory texture_ram(Hikaru& board, uint32_t address) {
        return {.read = memory_from(board.memories_.texture_ram[bank_number(address) == 0x06], address)};
    }
    static PlainMemory wave_ram(Hikaru& board, uint32_t address) {
        if (board.options_.verbose) return {};  // so that every access is seen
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
};

std::span<const Hikaru::Bank> Hikaru::banks() {
    using H = Hikaru;
    static constexpr Bank all[] = {
        {0x04, 0x04, 4 * mib, Bank::texture_ram, nullptr, &H::texram_write},
        {0x06, 0x06, 4 * mib, Bank::texture_ram, nullptr, &H::texram_write},
        {0x0A, 0x0A, bank_bytes, nullptr, &H::nothing_read, &H::nothing_write},
        {0x0C, 0x0D, bank_bytes, Bank::wave_ram, &H::aica_window_read, &H::aica_window_write},
        {0x0E, 0x0E, 256 << 10, nullptr, &H::network_board_read, &H::network_board_write},
        {0x10, 0x3F, bank_bytes, Bank::rom_board, &H::rom_board_read},
        {0x40, 0x41, bank_bytes, Bank::slave_ram, nullptr, nullptr, Slave},
        {0x48, 0x48, 4 * mib, Bank::command_ram},
        {0x70, 0x71, bank_bytes, Bank::master_ram, nullptr, nullptr, Master},
    };
    return all;
}

const Hikaru::Bank& Hikaru::find_bank(uint32_t address) {
    static constexpr Bank nobody;
    const uint32_t number = bank_number(address);
    for (const Bank& bank : banks()) {
        if (number >= bank.first && number <= bank.last)
            return address % bank_bytes < bank.answering ? bank : nobody;
    }
    return nobody;
}

Hikaru::PlainMemory Hikaru::bank_memory(uint32_t address) {
    const Bank& bank = find_bank(address);
    return bank.memory ? bank.memory(*this, address) : PlainMemory();
}

std::optional<uint64_t> Hikaru::read_bank(uint32_t address, uint32_t size) {
    if (address == sound_board_kind && size <= 4) return 4;
    const Bank& bank = find_bank(address);
    if (bank.read) return (this->*bank.read)(address, size);
    if (const auto memory = bank_memory(address).read; !memory.empty())
        return bounded_read(memory, address, size);
    return unhandled_read(address, size);
}

bool Hikaru::write_bank(uint32_t address, uint32_t size, uint64_t value) {
    const Bank& bank = find_bank(address);
    if (bank.write) return (this->*bank.write)(address, size, value);
    if (const auto memory = bank_memory(address).write; !memory.empty()) {
        bounded_write(memory, address, size, value);
        invalidate_code(address, size);
        return true;
    }
    return unhandled_write(address, size, value);
}

void Hikaru::invalidate_code(uint32_t address, size_t bytes) {
    constexpr uint32_t ram = 0x0C000000, ram_mask = 0x1FFFFFF;
    if (const auto core = find_bank(address).code_of)
        cores_[*core].memory_changed(ram + (address & ram_mask), static_cast<uint32_t>(bytes));
}

// --- Those who have more to do than memory

bool Hikaru::texram_write(uint32_t address, uint32_t size, uint64_t value) {
    gpu_.write_texels(bank_number(address) == 0x06, address % bank_bytes, size, value);
    return true;
}

std::optional<uint64_t> Hikaru::unhandled_read(uint32_t address, uint32_t size) const {
    report_core("MEMCTL R%u %08X", size * 8, address & 0x7FFFFFFF);
    return {};
}

bool Hikaru::unhandled_write(uint32_t address, uint32_t size, uint64_t value) const {
    report_core("MEMCTL W%u %08X = %" PRIX64, size * 8, address & 0x7FFFFFFF, value);
    return false;
}

// Programs look for the board, so where it could be somebody answers in any cabinet.
std::optional<uint64_t> Hikaru::network_board_read(uint32_t address, uint32_t size) {
    const uint32_t offset = address % bank_bytes;
    if (!link_.has_board())
        return offset < network_board_place ? nothing_read(address, size) : unhandled_read(address, size);
    if (size < 8) return link_.read(offset, size);
    const uint64_t low = link_.read(offset, 4);
    return low | uint64_t{link_.read(offset + 4, 4)} << 32;
}

bool Hikaru::network_board_write(uint32_t address, uint32_t size, uint64_t value) {
    const uint32_t offset = address % bank_bytes;
    if (!link_.has_board()) {
        return offset < network_board_place ? nothing_write(address, size, value)
                                            : unhandled_write(address, size, value);
    }
    link_.write(offset, std::min(size, 4u), static_cast<uint32_t>(value));
    if (size == 8) link_.write(offset + 4, 4, static_cast<uint32_t>(value >> 32));
    return true;
}

std::optional<uint64_t> Hikaru::nothing_read(uint32_t address, uint32_t size) {
    if (options_.verbose)
        std::printf("%s : MEMCTL R%u %08X\n", core_state_text(running_).c_str(), size * 8, address);
    return 0;
}

bool Hikaru::nothing_write(uint32_t address, uint32_t size, uint64_t value) {
    if (options_.verbose)
        std::printf("%s : MEMCTL W%u %08X = %" PRIX64 "\n", core_state_text(running_).c_str(), size * 8,
                    address, value);
    return true;
}

std::optional<uint64_t> Hikaru::rom_board_read(uint32_t address, uint32_t size) {
    const uint64_t told = uint64_t{1} << (bank_number(address) - 0x10);
    if (rom_board_.has_socket(address) && rom_board_.bytes_from(address).empty() &&
        !(empty_sockets_ & told)) {
        empty_sockets_ |= told;
        report_core("ROMBD unpopulated socket: bank %02X reads as zero (first R%u %08X)",
                    bank_number(address), size * 8, address & 0x7FFFFFFF);
    }
    return rom_board_.read(address, size);
}

// --- The sound boards' windows

std::optional<uint64_t> Hikaru::aica_window_read(uint32_t address, uint32_t size) {
    const uint32_t board = bank_number(address) & 1, offset = address % bank_bytes;
    if (options_.verbose)
        std::printf("%s : AICA/%c R%u @%08X\n", board_state_text().c_str(), "MS"[board], size * 8, offset);
    const auto value = sound_[board].read(offset, size);
    if (!value) report_board("AICA unhandled R%u %08X", size * 8, address);
    return value;
}

bool Hikaru::aica_window_write(uint32_t address, uint32_t size, uint64_t value) {
    const uint32_t board = bank_number(address) & 1, offset = address % bank_bytes;
    if (options_.verbose) {
        std::printf("%s : AICA/%c W%u @%08X = %" PRIX64 "\n", board_state_text().c_str(), "MS"[board],
                    size * 8, offset, value);
    }
    if (!sound_[board].write(offset, size, value)) {
        report_board("AICA unhandled W%u %08X = %" PRIX64, size * 8, address, value);
        return false;
    }
    if (offset >= SoundBoard::window_ram) return true;
    if (board == 0 && sound_[0].take_clock_change())
        set_clock_lead(static_cast<int32_t>(sound_[0].clock() - SoundBoard::host_clock()));
    update_irl();
    return true;
}

// --- Transfers of the memory controllers

// Tells how many words it took: no more than lie in one page on both sides.
uint32_t Hikaru::copy_in_page(uint32_t from, uint32_t to, uint32_t most) {
    const uint32_t left = page_bytes - std::max(from % page_bytes, to % page_bytes);
    const uint32_t words = std::clamp(left / 4, 1u, most);
    const auto source = bank_memory(from).read;
    const auto target = bank_memory(to).write;
    const bool plain_source = source.size() / 4 >= words;
    if (plain_source && target.size() / 4 >= words) {
        // Word after word, also where the target lies in what is still to be read.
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
        // Where nobody answers, nobody is asked again in that page.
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
