// The polygons that the TMS32031 sends, a word at a time.
//
// x and y are 0 in the middle of the picture: column c of line l is at x = c - 288, y = 215 - l. In each
// line, a polygon covers everything between its leftmost and its rightmost edge.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace ivra::gaelco3d {

inline constexpr int32_t picture_columns = 576, picture_lines = 432;
inline constexpr int32_t middle_column = 288, middle_line = 215;  // where x and y are 0

// A value that changes linearly across the picture.
struct Slope {
    // The change per column to the right, the change per line upwards, and the value in the middle of the
    // picture.
    float x, y, middle;

    float in_line(float at_y) const { return y * at_y + middle; }
};

struct Polygon {
    float z;         // z / w is the depth; a polygon with a negative z covers all earlier polygons
    Slope u, v, w;   // u and v divided by w are the texel's column and row
    uint32_t texel;  // the address of column 0 in row 0
    uint8_t bank;    // the palette's bank

    uint32_t first_edge, edges;
    int16_t top, bottom;  // y of the polygon's highest and lowest point

    static constexpr uint8_t see_through_bank = 0x7F;
    bool is_see_through() const { return bank == see_through_bank; }
    // The polygon covers the lines from first_line() up to, but not including, end_line().
    int32_t first_line() const { return std::max(middle_line - top, 0); }
    int32_t end_line() const { return std::min(middle_line - bottom + 1, picture_lines); }
};

struct Edge {
    // x is in 1,024ths of a pixel.
    static constexpr uint32_t fraction_bits = 10;
    static constexpr int32_t one = 1 << fraction_bits;

    // x at the edge's upper end, and how much x changes from each line to the line below.
    int32_t x_top, step;
    int16_t top, bottom;  // y

    int64_t x(int32_t y) const { return x_top + int64_t{top - y} * step; }
};

struct PolygonList {
    std::vector<Polygon> polygons;  // in the order in which they are drawn
    std::vector<Edge> edges;        // the edges of all polygons

    std::span<const Edge> edges_of(const Polygon& polygon) const {
        return std::span(edges).subspan(polygon.first_edge, polygon.edges);
    }
};

// A range of columns in a line, up to but not including `end`.
struct Columns {
    int32_t first = 0, end = 0;

    bool empty() const { return first >= end; }
    bool operator==(const Columns&) const = default;
};

// The columns that a polygon covers in a line. A widened picture has `wide_columns` extra columns on each
// side.
Columns columns_in_line(const Polygon& polygon, std::span<const Edge> edges, int32_t line,
                        int32_t wide_columns = 0);

class PolygonReader {
public:
    static constexpr uint32_t longest = 77;  // words

    // Call this for each word. Returns true if the word completes a polygon. Adds this polygon to the list if
    // it covers any line.
    bool write(uint32_t word, PolygonList& list);
    void drop_unfinished() { count_ = 0; }

    // The unfinished polygon's words, and how many have arrived. Only needed to save and load states.
    std::array<uint32_t, longest>& words() { return words_; }
    uint32_t& count() { return count_; }

private:
    bool is_complete() const;
    void add_polygon(PolygonList& list) const;

    std::array<uint32_t, longest> words_{};
    uint32_t count_ = 0;
};

}  // namespace ivra::gaelco3d
