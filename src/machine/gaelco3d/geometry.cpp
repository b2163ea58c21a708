/*
 * Connects the TMS32031's bus to the shared RAM and the video. Any other address that reaches
 * read() or write() goes to the log, and such a read returns 0.
 */
#include "machine/gaelco3d/geometry.h"

namespace ivra::gaelco3d {

namespace {
constexpr uint32_t shared_halves = 0x8000;
constexpr uint32_t data_rom = 0x400000;
constexpr uint32_t polygons = 0xC00000, polygon_ports = 8;
}  // namespace

Geometry::Geometry(const RomImages& roms, Ram& shared_ram, Video& video, AccessLog& log)
    : core(*this, roms.geometry_boot), ram_(shared_ram), video_(video), log_(log) {
    core.map_rom(data_rom, roms.geometry_data);
    core.set_halted(true);
    core.set_line(0, true);
}

uint32_t Geometry::read(uint32_t address) {
    // The RAM is addressed in bytes, so word 3 is at byte 6. The cast to int16_t extends the sign:
    // 0xFFFE becomes 0xFFFFFFFE.
    if (address < shared_halves) return static_cast<uint32_t>(int16_t(ram_.read<uint16_t>(2 * address)));
    log_.tell("tms read", address);
    return 0;
}

void Geometry::write(uint32_t address, uint32_t value) {
    // The RAM keeps only the low 16 bits of the value. In the polygon test, an address below
    // `polygons` wraps to a large unsigned number and so fails as well.
    if (address < shared_halves)
        ram_.write<uint16_t>(2 * address, static_cast<uint16_t>(value));
    else if (address - polygons < polygon_ports)
        video_.write_word(value);
    else
        log_.tell("tms write", address, value);
}

}  // namespace ivra::gaelco3d
