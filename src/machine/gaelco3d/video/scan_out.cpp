/*
 * Looks up and filters the texels that the frame buffer's pixels point to, then combines the two
 * fields. Several threads can work on one frame, each on its own share of the lines. mix() also
 * reads the lines above and below, which can belong to other shares, so make_colours() and
 * compare() must be finished in all shares before any share is mixed. end_frame() comes after the
 * last make_colours() of a frame.
 */
#include "machine/gaelco3d/video/scan_out.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra::gaelco3d {

namespace {

// Puts red, green and blue 16 bits apart, so that colour() can mix all three at once. The mixed values need
// 13 bits: 5 for the colour, and 8 for the weights.
constexpr uint64_t spread(uint16_t colour) {
    return bits<uint64_t>(colour, 10, 5) | bits<uint64_t>(colour, 5, 5) << 16 |
           bits<uint64_t>(colour, 0, 5) << 32;
}

constexpr uint32_t mean(uint32_t a, uint32_t b) {
    // The bits that a and b share, plus half of those that differ, so the sum can't overflow. The
    // mask removes the bit that the shift moves in from the next byte: 0xFF and 0x00 give 0x7F.
    return (a & b) + (((a ^ b) >> 1) & 0x7F7F7F7F);
}

size_t start_of(int32_t line) {
    return static_cast<size_t>(line * picture_columns);
}

}  // namespace

void ScanOut::write_palette(uint32_t entry, uint16_t colour) {
    const uint64_t parts = spread(colour);
    // Writing the same colour again doesn't count as a change, which would compute the whole
    // picture anew.
    palette_changed_ |= palette_[entry] != parts;
    palette_[entry] = parts;
}

void ScanOut::make_colours(FrameBuffer& frame, LineShare share) {
    // Both fields are visited, since a new palette also changes the colours of lines that were
    // drawn in the previous field.
    for (const uint32_t field : {0, 1}) {
        share.for_each(field, 0, picture_lines, [&](int32_t line) {
            bool& drawn = frame.drawn[static_cast<size_t>(line)];
            // palette_changed_ is only read here. Clearing it would make the other shares skip
            // their lines.
            if (!drawn && !palette_changed_) return;
            drawn = false;
            const uint64_t* const pixels = frame.line(line);
            std::transform(pixels, pixels + picture_columns, &colours_[start_of(line)],
                           [this](uint64_t pixel) { return colour(pixel); });
        });
    }
}

// Mixes the pixel's texel with its neighbours to the right and below (bilinear filtering).
uint32_t ScanOut::colour(uint64_t pixel) const {
    // Neighbours wrap around within the texel's page: column 4095 is followed by column 0, and row
    // 1023 by row 0.
    constexpr uint32_t columns = TextureRoms::row_texels - 1, rows = 0x3FF000;
    const uint32_t texel = static_cast<uint32_t>(pixel) & TextureRoms::address_mask;
    const uint64_t* const bank = &palette_[bits(pixel, 25, 7) * bank_colours];
    const uint64_t right = bits(pixel, 32, 4), below = bits(pixel, 36, 4);

    const auto next_column = [](uint32_t at) { return (at & ~columns) | ((at + 1) & columns); };
    const uint32_t under = (texel & ~rows) | ((texel + TextureRoms::row_texels) & rows);
    // The four weights add up to 256, so a part is at most 31 * 256 = 7936. This fits into 13 bits
    // and doesn't carry into the next colour.
    const uint64_t sum = bank[roms_.texel(texel)] * (16 - right) * (16 - below) +
                         bank[roms_.texel(next_column(texel))] * right * (16 - below) +
                         bank[roms_.texel(under)] * (16 - right) * below +
                         bank[roms_.texel(next_column(under))] * right * below;
    const auto part = [sum](unsigned from) { return static_cast<uint32_t>(bits(sum, from, 8)); };
    // Dropping the 5 lowest bits leaves 8 bits per colour: 7936 becomes 248.
    return part(5) | part(21) << 8 | part(37) << 16 | 0xFF000000;
}

// Must run before the first compare(), because it gives both vectors their size.
void FieldMixer::restart(const FrameBuffer& frame) {
    before_ = frame.pixels;
    moved_.assign(frame.pixels.size(), true);
}

// Only the newer field's lines are updated. The older field's marks remain from the time when that
// field was compared. Since pixel words are compared and not colours, a palette change alone
// doesn't count as movement.
void FieldMixer::compare(const FrameBuffer& frame, uint32_t newer_field, LineShare share) {
    share.for_each(newer_field, 0, picture_lines, [&](int32_t line) {
        const uint64_t* const pixels = frame.line(line);
        uint64_t* const before = &before_[start_of(line)];
        uint8_t* const moved = &moved_[start_of(line)];
        for (int32_t column = 0; column < picture_columns; ++column) {
            moved[column] = pixels[column] != before[column];
            before[column] = pixels[column];
        }
    });
}

void FieldMixer::mix(const FrameBuffer& frame, uint32_t newer_field, LineShare share, const Pixels& colours,
                     Pixels& mixed) const {
    share.for_each(newer_field, 0, picture_lines, [&](int32_t line) {
        std::copy_n(&colours[start_of(line)], picture_columns, &mixed[start_of(line)]);
    });
    share.for_each(newer_field ^ 1, 0, picture_lines, [&](int32_t line) {
        const size_t own = start_of(line);
        // The first and the last line have only one neighbour, which then serves as both.
        const size_t above = start_of(line == 0 ? 1 : line - 1);
        const size_t below = start_of(line == picture_lines - 1 ? line - 1 : line + 1);
        for (size_t column = 0; column < picture_columns; ++column) {
            const bool above_moved = moved_[above + column], below_moved = moved_[below + column];
            // Normally, something has moved here if the pixels above and below have both changed. But a
            // see-through polygon only covers every second pixel, and shows the background in between. For a
            // pixel of such a polygon, one changed neighbour is enough.
            const bool is_see_through = bits(frame.pixels[own + column], 25, 7) == Polygon::see_through_bank;
            const bool around_moved =
                is_see_through ? above_moved || below_moved : above_moved && below_moved;
            uint32_t& pixel = mixed[own + column];
            // An unmoved pixel is kept. Otherwise the mean is used if both neighbours moved or
            // neither did; if only one moved, its colour is taken alone, so that the old
            // background doesn't blend in.
            if (!moved_[own + column] && !around_moved)
                pixel = colours[own + column];
            else if (above_moved == below_moved)
                pixel = mean(colours[above + column], colours[below + column]);
            else
                pixel = colours[(above_moved ? above : below) + column];
        }
    });
}

}  // namespace ivra::gaelco3d
