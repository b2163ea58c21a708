// Turns the frame buffer into colours.
#pragma once

#include <cstdint>
#include <vector>

#include "machine/gaelco3d/video/frame_buffer.h"
#include "machine/gaelco3d/video/rasterizer.h"
#include "machine/gaelco3d/video/texture_roms.h"

namespace ivra::gaelco3d {

using Pixels = std::vector<uint32_t>;  // red in the lowest byte, then green and blue; the top row first

class ScanOut {
public:
    explicit ScanOut(const TextureRoms& roms) : roms_(roms) {}

    void write_palette(uint32_t entry, uint16_t colour);
    // Computes the colours of all lines that were drawn since the last call, or of all lines if the palette
    // has changed.
    void make_colours(FrameBuffer& frame, LineShare share);
    void end_frame() { palette_changed_ = false; }
    const Pixels& colours() const { return colours_; }

private:
    uint32_t colour(uint64_t pixel) const;

    const TextureRoms& roms_;
    std::vector<uint64_t> palette_ = std::vector<uint64_t>(palette_entries);
    bool palette_changed_ = true;
    Pixels colours_ = Pixels(picture_columns * picture_lines);
};

// Mixes the two fields into one picture. The older field is shown only where nothing has moved since it was
// drawn.
class FieldMixer {
public:
    void restart(const FrameBuffer& frame);  // treats every pixel as changed
    void compare(const FrameBuffer& frame, uint32_t newer_field, LineShare share);
    void mix(const FrameBuffer& frame, uint32_t newer_field, LineShare share, const Pixels& colours,
             Pixels& mixed) const;

private:
    std::vector<uint64_t> before_;
    std::vector<uint8_t> moved_;  // true if the pixel differs from its field's previous picture
};

}  // namespace ivra::gaelco3d
