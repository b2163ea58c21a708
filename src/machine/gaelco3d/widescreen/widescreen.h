// A wider picture for the games whose data is known: their landscapes are made longer, and the values in
// their programs that depend on the picture's width are changed.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/tms32031/tms32031.h"
#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/widescreen/games.h"

namespace ivra::gaelco3d {

class Widescreen {
public:
    // Changes the images, which must outlive this object.
    explicit Widescreen(RomImages& roms, std::span<const WideGame> known = known_wide_games());

    const std::vector<uint32_t>& side_textures() const { return found_.textures; }  // of the landscapes

    // Call this before each frame. The picture is 640 pixels wide, and gets `columns` more on each side. With
    // 0, the game's original data is restored.
    void widen(uint32_t columns, Tms32031& geometry);
    void state_loaded(Tms32031& geometry);  // the state may have been saved with another width

private:
    static constexpr uint32_t ram_address = 0x809800;

    RomImages& roms_;
    const WidePatches found_;
    std::vector<uint32_t> now_;  // the current value at each patch's place
};

}  // namespace ivra::gaelco3d
