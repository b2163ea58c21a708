// A picture of the 3D chip before it is drawn: its pieces, and the palettes and tables that they use.
//
// The origin is near the picture's centre. The pixel in column c and row r is at x = c - 256, y = 192 - r.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "base/state.h"
#include "base/zeroed_memory.h"
#include "machine/board.h"

namespace ivra::rollext {

inline constexpr int32_t picture_columns = 512, picture_rows = 384;
// Converts a number of columns from a 640-column screen to this board's picture, which has 512 columns. For
// example, 80 becomes 64.
constexpr uint32_t wide_columns_of(uint32_t widen) {
    return widen * picture_columns / screen_width;
}
inline constexpr int32_t leftmost = -256, rightmost = 255, topmost = 192, lowest = -191;

// Sizes of the memories that the chip reads while it draws.
inline constexpr uint32_t sheet_columns = 2048, sheet_rows = 16384;
// On the graphics card, each row of the texture has two rows of the sheet, side by side. Otherwise, the
// texture would be too high for some graphics cards.
inline constexpr uint32_t texture_columns = 2 * sheet_columns, texture_rows = sheet_rows / 2;
inline constexpr uint32_t palette_rows = 128, row_colours = 256, palette_colours = palette_rows * row_colours;
inline constexpr uint32_t table_rows = 2048, table_row_bytes = 256;

// A value that changes linearly across the picture. It changes by `x` per column to the right, and by `y` per
// row up. `middle` is the value at the position (0, 0).
struct Plane {
    float x, y, middle;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(x, y, middle);
    }
};

// The area that may be drawn to, including its last column and row.
struct Clip {
    int16_t left = leftmost, right = rightmost, low = -192, high = topmost;

    // Returns the drawing area for a picture with `columns` more columns on each side. An area that is
    // narrower than the normal picture stays the same.
    Clip widened(uint32_t columns) const {
        if (left != leftmost || right != rightmost) return *this;
        return {static_cast<int16_t>(left - static_cast<int32_t>(columns)),
                static_cast<int16_t>(right + static_cast<int32_t>(columns)), low, high};
    }

    template <class Visitor>
    void visit_state(Visitor& v) {
        for (int16_t* const side : {&left, &right, &low, &high}) v.range(*side, -256, 255);
    }
    bool operator==(const Clip&) const = default;
};

struct Corner {
    float x, y;

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(x, y);
    }
};

// A triangle or a quadrilateral.
struct Piece {
    std::array<Corner, 4> corners{};
    uint8_t corner_count = 3;
    Plane u{}, v{}, q{};           // the texel's column is u / q, and its row is v / q
    uint32_t depth = 0;            // the pixel's depth is this number divided by q
    uint16_t column = 0, row = 0;  // where texel 0, 0 is in the sheet
    uint8_t palette_row = 0;
    uint8_t opacity = 0;           // 0: opaque; 1 to 15: translucent, and 1 is the faintest
    bool is_depth_tested = false;  // false: always drawn
    Clip clip;
    uint8_t palette = 0, table = 0;  // indices into the scene's palettes and tables

    bool is_flat() const { return q.x == 0 && q.y == 0; }
    // Late pieces are drawn after all other pieces. Flat late pieces are called panels, and are drawn last.
    bool is_late() const { return is_depth_tested && opacity != 0; }

    template <class Visitor>
    void visit_state(Visitor& visitor) {
        visitor(corners, u, v, q, depth, is_depth_tested, clip);
        visitor.range(corner_count, 3, 4);
        visitor.index(column, sheet_columns);
        visitor.index(row, sheet_rows);
        visitor.index(palette_row, palette_rows);
        visitor.range(opacity, 0, 15);
        visitor(palette, table);
    }
};

// A copy of a memory's contents at one moment. The copy never changes, and all its users share it.
template <class Number, size_t size>
struct Snapshot {
    std::shared_ptr<const std::vector<Number>> memory;

    template <class Visitor>
    void visit_state(Visitor& v) {
        auto numbers = memory ? *memory : std::vector<Number>(size);
        v.memory(numbers);
        if (v.keeps()) memory = std::make_shared<const std::vector<Number>>(std::move(numbers));
    }
    const Number* data() const { return memory->data(); }
    bool operator==(const Snapshot&) const = default;  // compares pointers, not contents
};
// Colours have five bits each for red, green and blue, with blue in the lowest bits.
using PaletteSnapshot = Snapshot<uint16_t, palette_colours>;
// The table says which texels in the first rows of the sheet are transparent. Each texel has a bit, which is
// set if the texel is transparent. The rows consist of big-endian 16-bit words, and a word's lowest bit
// belongs to its leftmost texel.
using TableSnapshot = Snapshot<uint8_t, table_rows * table_row_bytes>;

struct Scene : BoardScene {
    static constexpr size_t most_pieces = 8192;  // the chip takes fewer than 1,000 in a frame
    // The maximum size of `palettes` and of `tables`. If a list is full, a new snapshot replaces the last
    // element.
    static constexpr size_t most_snapshots = 8;

    std::vector<Piece> pieces;  // in the order in which the chip received them
    std::vector<PaletteSnapshot> palettes;
    std::vector<TableSnapshot> tables;
    std::shared_ptr<const ZeroedVector<uint8_t>> sheet;  // the textures, which never change

    template <class Visitor>
    void visit_state(Visitor& v) {
        v.list(pieces, most_pieces);
        v.list(palettes, most_snapshots);
        v.list(tables, most_snapshots);
        if (v.keeps())
            std::erase_if(pieces, [this](const Piece& piece) {
                return piece.palette >= palettes.size() || piece.table >= tables.size();
            });
    }
};

}  // namespace ivra::rollext
