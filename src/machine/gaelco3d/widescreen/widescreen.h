// A wider picture for the games whose data is known: their landscapes are drawn longer, and what their
// programs know of the picture's width is changed.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/tms32031/tms32031.h"
#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/widescreen/games.h"

namespace ivra::gaelco3d {

class Widescreen {
public:
    // Changes the images, which outlive it.
    explicit Widescreen(RomImages& roms, std::span<const WideGame> known = known_wide_games());

    const std::vector<uint32_t>& side_textures() const { return found_.textures; }  // of the landscapes

    // Before each frame: columns added on each side of a picture of 640. With 0 all is as in the chips.
    void widen(uint32_t columns, Tms32031& geometry);
    void state_loaded(Tms32031& geometry);  // its RAM may have been saved with another width

private:
    static constexpr uint32_t ram_address = 0x809800;

    RomImages& roms_;
    const WidePatches found_;
    std::vector<uint32_t> now_;  // what stands at each patch's place
};

}  // namespace ivra::gaelco3d
