// The main processor's memory map. Its registers are in registers.cpp.
#include "base/bytes.h"
#include "machine/gaelco3d/main_processor.h"

namespace ivra::gaelco3d {

namespace {
constexpr uint32_t palette_start = 0x400000, palette_end = 0x410000;
constexpr uint32_t registers_start = 0x500000, ram_start = 0xFE0000;
}  // namespace

// Tests the ranges in order; an address that fits none of them, mapped or not, ends up in
// read_register().
template <std::unsigned_integral T>
T MainProcessor::read(uint32_t address) {
    if (address < program_.size()) return load_be<T>(&program_[address]);
    if (address >= ram_start) return ram_.read<T>(address);
    if (address >= palette_start && address < palette_end) return palette_.read<T>(address);
    return static_cast<T>(read_register(address, sizeof(T)));
}

template <std::unsigned_integral T>
void MainProcessor::write(uint32_t address, T value) {
    if (address >= ram_start) {
        ram_.write(address, value);
    } else if (address >= registers_start) {
        // Registers take single bytes, so wider values are split, high byte first: writing the
        // word 0x1234 to 510044 sends 0x12 to 510044 and 0x34 to 510045.
        for (unsigned i = 0; i < sizeof(T); ++i)
            write_register(address + i, static_cast<uint8_t>(value >> 8 * (sizeof(T) - 1 - i)));
    } else if (address >= palette_start && address < palette_end) {
        palette_.write(address, value);
        // Colours are whole words, so a byte write sends its complete word, read back from
        // palette_: address 400003 updates colour 1. A long at 400004 updates colours 2 and 3.
        for (uint32_t at = address & ~1U; at < address + sizeof(T); at += 2)
            others_.video.write_palette((at - palette_start) / 2, palette_.read<uint16_t>(at));
    } else if (address >= program_.size()) {
        // Writes to the program's own addresses are dropped without a log entry.
        log_.tell("write", address, value);
    }
}

// The header's read8() to write32() call these templates, but their bodies are here, so each width
// must be instantiated for other source files to link.
template uint8_t MainProcessor::read(uint32_t);
template uint16_t MainProcessor::read(uint32_t);
template uint32_t MainProcessor::read(uint32_t);
template void MainProcessor::write(uint32_t, uint8_t);
template void MainProcessor::write(uint32_t, uint16_t);
template void MainProcessor::write(uint32_t, uint32_t);

}  // namespace ivra::gaelco3d
