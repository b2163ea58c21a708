// Gives known games a wider picture. To do this, it makes their landscapes longer, and changes the values in
// their programs that depend on the picture's width.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/chips/tms32031/tms32031.h"
#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/widescreen/games.h"

namespace ivra::gaelco3d {

class Widescreen {
public:
    // widen() changes `roms`, which must outlive this object.
    explicit Widescreen(RomImages& roms, std::span<const WideGame> known = known_wide_games());

    // The landscapes' textures.
    const std::vector<uint32_t>& side_textures() const { return found_.textures; }

    // Call this before each frame. Adds `columns` on each side of the picture, which is otherwise 640 columns
    // wide. Restores the game's original data if `columns` is 0.
    void widen(uint32_t columns, Tms32031& geometry);
    void state_loaded(Tms32031& geometry);  // the state may have been saved with another width

private:
    static constexpr uint32_t ram_address = 0x809800;

    RomImages& roms_;
    const WidePatches found_;
    std::vector<uint32_t> now_;  // the current value of each patch
};

}  // namespace ivra::gaelco3d
