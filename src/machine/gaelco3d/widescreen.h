// A wider picture for the games whose data is known: their models are drawn longer, and what their programs
// know of the picture's width is changed.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/tms32031/tms32031.h"
#include "machine/gaelco3d/rom_images.h"

namespace ivra::gaelco3d {

class Widescreen {
public:
    explicit Widescreen(RomImages& roms);  // where it changes the programs' constants

    const std::vector<uint32_t>& side_textures() const { return side_textures_; }  // of the longer models

    // Before each frame: columns added on each side of a picture of 640. With 0 all is as in the chips.
    void widen(uint32_t columns, Tms32031& geometry);
    void state_loaded(Tms32031& geometry);  // its RAM may have been saved with another width

private:
    std::vector<uint32_t> side_textures_;
};

}  // namespace ivra::gaelco3d
