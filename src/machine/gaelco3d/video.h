// The board's picture: the polygons that the TMS32031 sends, drawn as a field of 576 by 432 pixels.
//
// The processors write while the board runs. The frame's picture is drawn by the board itself, or by the
// graphics card where it is shown larger or wider.
//
//     video.begin_frame(inputs.picture);
//     ... write_word(), end_list(), write_palette()
//     video.end_frame();
//     ... video.scene()
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "base/state_file.h"
#include "machine/board.h"
#include "machine/gaelco3d/rom_images.h"

namespace ivra::gaelco3d {

class Video {
public:
    static constexpr uint32_t palette_entries = 0x8000;

    // A frame with one of the side textures has no black sides.
    Video(const RomImages& roms, std::vector<uint32_t> side_textures);

    // --- From the processors
    void write_word(uint32_t word);  // of a polygon
    void end_list();                 // what is unfinished is dropped
    void write_palette(uint32_t entry, uint16_t colour);

    // --- A frame
    void begin_frame(const PictureInputs& picture);
    uint32_t wide_columns() const;  // drawn on each side, of a picture of 640
    void end_frame();
    std::shared_ptr<const BoardScene> scene() const;  // of the frame just ended

    // --- States: framebuffer, depths, the unfinished polygon and the field
    [[nodiscard]] bool list_state(StateFile& state);
    void state_loaded();  // the palette has been written again, too
};

}  // namespace ivra::gaelco3d
