/*
 * Decodes the addresses of the MIE's program for reads and writes, testing the regions in the same
 * order in both. Shared memory takes the upper half, and below it lie ROM, storage and RAM, or ROM
 * alone if it is large. Writes that hit no writable memory are reported or dropped.
 */
#include "machine/chips/mie/mie.h"

namespace ivra {

namespace {
constexpr uint16_t storage_begin = 0x7000, ram_begin = 0x7800, shared_begin = 0x8000;
constexpr unsigned small_rom = 0x0800;
}  // namespace

// A large ROM takes up all addresses below the shared memory.
bool Mie::has_large_rom() const {
    return rom_.size() > small_rom;
}

uint8_t Mie::read(uint16_t address) {
    if (address >= shared_begin) return shared_[address - shared_begin];
    if (address < small_rom || has_large_rom()) return address < rom_.size() ? rom_[address] : 0xFF;
    if (address >= ram_begin) return ram_[address - ram_begin];
    if (address < storage_begin) return 0xFF;
    // The storage repeats every 64 bytes, so 0x7040 is the same place as 0x7000.
    const unsigned place = address & 63;
    return place < regs_.storage.size() ? regs_.storage[place] : 0;
}

void Mie::host_write(uint16_t address, uint8_t value) {
    // A program waiting in a loop may be polling this address, so the loop must be observed anew.
    write(address, value);
    idle_loop_finder_.disturb();
}

void Mie::write(uint16_t address, uint8_t value) {
    // The finder needs the old value, so this must come before the store.
    idle_loop_finder_.before_write(address, read(address));
    if (address >= shared_begin) {
        shared_[address - shared_begin] = value;
    } else if (address < small_rom || has_large_rom()) {
        report(RomWrite, 'w', "rom", address, value);
    } else if (address >= ram_begin) {
        ram_[address - ram_begin] = value;
    } else if (address < storage_begin) {
        report(MemoryWrite, 'w', "mem", address, value);
    } else if (const unsigned place = address & 63; place < regs_.storage.size()) {
        regs_.storage[place] = value;
    }
}

}  // namespace ivra
