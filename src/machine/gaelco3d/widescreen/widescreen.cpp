/*
 * Applies the patches found at construction to the ROM images and the geometry processor's RAM.
 * now_ runs parallel to found_.patches, so one index serves both. widen() trusts now_ for ROM
 * patches but checks the RAM itself, and state_loaded() rebuilds the RAM entries from what it
 * finds there.
 */
#include "machine/gaelco3d/widescreen/widescreen.h"

#include "base/bytes.h"

namespace ivra::gaelco3d {

using enum WidePatch::Memory;

Widescreen::Widescreen(RomImages& roms, std::span<const WideGame> known)
    : roms_(roms), found_(find_wide_patches(roms, known)) {
    for (const WidePatch& patch : found_.patches) now_.push_back(patch.original);
}

void Widescreen::widen(uint32_t columns, Tms32031& geometry) {
    for (size_t i = 0; i < now_.size(); ++i) {
        const WidePatch& patch = found_.patches[i];
        const uint32_t before = now_[i], value = patch.value_for(columns);
        // Advances even if the RAM write below is skipped; a later call still recognises the
        // original constant and replaces it then.
        now_[i] = value;
        if (patch.memory == GeometryRam) {
            // When the program starts, it writes the original constants to this RAM. Until then, the RAM
            // contains other values, which must not be changed.
            const uint32_t address = ram_address + patch.place, there = geometry.read(address);
            if (there != value && (there == patch.original || there == before))
                geometry.write(address, value);
        } else if (value == before) {
            continue;
        } else if (patch.memory == GeometryData) {
            roms_.geometry_data[patch.place] = value;
        } else {
            // Only the low 16 bits of the value are stored.
            store_be<uint16_t>(&roms_.program[patch.place], static_cast<uint16_t>(value));
        }
    }
}

void Widescreen::state_loaded(Tms32031& geometry) {
    constexpr uint32_t widest = 640;
    for (size_t i = 0; i < now_.size(); ++i) {
        const WidePatch& patch = found_.patches[i];
        if (patch.memory != GeometryRam) continue;
        // If no width matches below, widen() will replace only the original constant.
        now_[i] = patch.original;
        const uint32_t there = geometry.read(ram_address + patch.place);
        for (uint32_t columns = 1; columns <= widest; ++columns)
            if (patch.value_for(columns) == there) now_[i] = there;
    }
}

}  // namespace ivra::gaelco3d
