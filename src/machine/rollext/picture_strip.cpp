#include "machine/rollext/picture_strip.h"

#include <immintrin.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "base/bytes.h"

namespace ivra::rollext {

namespace {

// Two neighbouring pixels are computed at once.
using Pair = __m128d;
// The results of a comparison for both pixels. The lower half is for the left pixel. If the comparison is
// true, all bits of the half are set. Otherwise, they are 0.
using Answers = __m128i;

bool any(Answers answers) {
    return _mm_movemask_pd(Pair(answers)) != 0;
}
bool both(Answers answers) {
    return _mm_movemask_pd(Pair(answers)) == 3;
}

// A plane's values along one row of pixels.
class RowValues {
public:
    RowValues(const Plane& plane, int32_t y) : x_(plane.x), y_(double{plane.y} * y), middle_(plane.middle) {}
    Pair at(Pair x) const { return (x_ * x + y_) + middle_; }

private:
    double x_, y_, middle_;
};

// When the chip computes depths, it ignores the lowest bit of each term.
Plane without_lowest_bits(const Plane& plane) {
    const auto without = [](float term) {
        return std::bit_cast<float>(std::bit_cast<uint32_t>(term) & ~uint32_t{1});
    };
    return {without(plane.x), without(plane.y), without(plane.middle)};
}

// --- Texels

// True if all values fit into 32-bit integers, with room to spare.
bool fit_int32(Pair u, Pair v) {
    constexpr double far = 1 << 30;
    const Pair sign = _mm_set1_pd(-0.0);
    return both((_mm_andnot_pd(sign, u) < far) & (_mm_andnot_pd(sign, v) < far));
}

// Subtracts multiples of the sheet's size from u and v, so that they fit into 32-bit integers. The texels
// stay the same. Returns which pixels have a texel. If u or v is not finite, the pixel has no texel.
[[gnu::noinline]] Answers wrap_to_sheet(Pair& u, Pair& v) {
    Answers exist{};
    for (int i = 0; i < 2; ++i) {
        exist[i] = std::isfinite(u[i]) && std::isfinite(v[i]) ? -1 : 0;
        for (Pair* const number : {&u, &v})
            (*number)[i] = exist[i] ? std::fmod(std::floor((*number)[i]), sheet_rows) : 0;
    }
    return exist;
}

// How much of a piece's colour is mixed in: the piece's opacity divided by 16, by 32 or by 22.4.
enum class Share : uint8_t { Of16, Of32, Of22 };

template <Share share_of>
uint32_t mix(uint32_t colour, uint32_t behind, int32_t opacity) {
    uint32_t mixed = black;
    for (const unsigned low : {0, 8, 16}) {
        const auto from = static_cast<int32_t>(bits(behind, low, 8));
        const int32_t change = (static_cast<int32_t>(bits(colour, low, 8)) - from) * opacity;
        int32_t share = change >> (share_of == Share::Of32 ? 5 : 4);
        if constexpr (share_of == Share::Of22) share = (change * 5 + 112 * 256) / 112 - 256;
        mixed |= static_cast<uint32_t>(from + share) << low;
    }
    return mixed;
}

}  // namespace

// The texels that a piece shows in one row of pixels, from the first pixel that it covers.
struct PictureStrip::Texels {
    static constexpr uint32_t hidden = ~uint32_t{0};

    alignas(16) std::array<uint32_t, picture_columns> numbers;  // texel indices in the sheet, or `hidden`
    alignas(16) std::array<double, picture_columns> depths;  // the depths of the texels that are not hidden
};

void PictureStrip::draw(const PaintedScene& painted, int32_t y, std::span<uint32_t> pixels) {
    top_ = y;
    pixels_ = pixels.subspan(static_cast<size_t>((topmost - y) * picture_columns), size);
    depths_.fill(std::numeric_limits<double>::infinity());
    untested_depths_ = depths_;

    draw_pieces<Pass::Early>(painted, [](const Piece& piece) { return !piece.is_late(); });
    if (std::ranges::none_of(painted.scene->pieces, &Piece::is_late)) return;
    std::ranges::copy(pixels_, before_late_.begin());
    draw_pieces<Pass::Late>(painted, [](const Piece& piece) { return piece.is_late() && !piece.is_flat(); });
    draw_pieces<Pass::Panels>(painted, [](const Piece& piece) { return piece.is_late() && piece.is_flat(); });
}

template <PictureStrip::Pass pass, class Chosen>
void PictureStrip::draw_pieces(const PaintedScene& painted, Chosen is_chosen) {
    for (size_t i = 0; i < painted.outlines.size(); ++i) {
        const PieceOutline& outline = painted.outlines[i];
        const int32_t top = std::min(outline.top(), top_),
                      bottom = std::max(outline.bottom(), top_ - (rows - 1));
        if (top < bottom || !is_chosen(painted.scene->pieces[i])) continue;
        for (int32_t y = top; y >= bottom; --y) {
            const Columns columns = outline.in_row(y);
            if (!columns.empty()) draw_row<pass>(painted, painted.scene->pieces[i], y, columns);
        }
    }
}

template <PictureStrip::Pass pass>
void PictureStrip::draw_row(const PaintedScene& painted, const Piece& piece, int32_t y, Columns columns) {
    const auto first = static_cast<size_t>((top_ - y) * picture_columns + columns.first - leftmost);
    Texels texels;
    find_texels<pass>(piece, y, columns, first, texels);

    const uint32_t* const colours =
        &painted.palettes[piece.palette].colours[size_t{piece.palette_row} * row_colours];
    const uint8_t* const table = painted.scene->tables[piece.table].data();
    const uint8_t* const sheet = painted.scene->sheet->data();
    const auto for_each_colour = [&](auto put) {
        for (size_t i = 0; i < columns.count(); ++i) {
            const uint32_t texel = texels.numbers[i];
            if (texel == Texels::hidden) continue;
            if (texel < table_rows * sheet_columns && bit(table[texel / 8 ^ 1], texel % 8)) continue;
            put(i, colours[sheet[texel]]);
        }
    };

    uint32_t* const pixels = &pixels_[first];
    double* const depths = &depths_[first];
    double* const untested_depths = &untested_depths_[first];
    if (piece.opacity != 0) {
        constexpr Share share = pass == Pass::Early  ? Share::Of16
                                : pass == Pass::Late ? Share::Of32
                                                     : Share::Of22;
        const uint32_t* const behind = pass == Pass::Late ? &before_late_[first] : pixels;
        for_each_colour([&, opacity = piece.opacity](size_t i, uint32_t colour) {
            pixels[i] = mix<share>(colour, behind[i], opacity);
        });
    } else if (piece.is_depth_tested) {
        for_each_colour([&](size_t i, uint32_t colour) {
            pixels[i] = colour;
            depths[i] = texels.depths[i];
        });
    } else {
        for_each_colour([&](size_t i, uint32_t colour) {
            const double depth = texels.depths[i];
            pixels[i] = colour;
            if (!(depth > depths[i])) depths[i] = depth;
            if (depth < untested_depths[i]) untested_depths[i] = depth;
        });
    }
}

template <PictureStrip::Pass pass>
void PictureStrip::find_texels(const Piece& piece, int32_t y, Columns columns, size_t first,
                               Texels& texels) const {
    const Plane depth_q = without_lowest_bits(piece.q);
    const RowValues row_depth_q(depth_q, y), row_q(piece.q, y), row_u(piece.u, y), row_v(piece.v, y);
    const double depth = piece.depth;
    const Pair flat_depth = Pair{} + depth / depth_q.middle;
    const bool is_flat = piece.is_flat(), has_whole_texels = is_flat && piece.q.middle == 1;
    // Packs a column and a row into 64 bits, with the column in the lower half. Returns this value twice,
    // because two pixels are computed at once.
    const auto place = [](uint32_t column, uint32_t row) {
        return _mm_set1_epi64x(int64_t{row} << 32 | column);
    };
    const __m128i first_texel = place(piece.column, piece.row),
                  last_texel = place(sheet_columns - 1, sheet_rows - 1);

    Pair x = Pair{0, 1} + columns.first;
    for (size_t i = 0; i < columns.count(); i += 2, x += 2) {
        const Pair z = is_flat ? flat_depth : depth / row_depth_q.at(x);
        const Pair nearest = _mm_loadu_pd(&depths_[first + i]);
        Answers seen = Answers{} - 1;
        if constexpr (pass == Pass::Panels) {
            // Hides the panel where its depth is within 1 % of the nearest piece's depth.
            const Pair nearest_untested = _mm_loadu_pd(&untested_depths_[first + i]);
            seen = (z <= nearest_untested) & ((nearest > 1.01 * z) | (nearest < 0.99 * z));
        } else if (piece.is_depth_tested) {
            seen = z <= nearest;
        }
        const auto numbers = reinterpret_cast<__m128i*>(&texels.numbers[i]);
        if (!any(seen)) {
            _mm_storel_epi64(numbers, Answers{} - 1);
            continue;
        }

        Pair u = row_u.at(x), v = row_v.at(x);
        if (!has_whole_texels) {
            const Pair q = row_q.at(x);
            u /= q;
            v /= q;
        }
        if (!fit_int32(u, v)) seen &= wrap_to_sheet(u, v);
        const __m128i whole_u = _mm_cvttpd_epi32(_mm_floor_pd(u)),
                      whole_v = _mm_cvttpd_epi32(_mm_floor_pd(v));
        const __m128i places = _mm_add_epi32(_mm_unpacklo_epi32(whole_u, whole_v), first_texel) & last_texel;
        const __m128i texel = places | _mm_srli_epi64(places, 32 - std::countr_zero(sheet_columns));
        _mm_storel_epi64(numbers, _mm_shuffle_epi32(texel | ~seen, _MM_SHUFFLE(3, 1, 2, 0)));
        _mm_store_pd(&texels.depths[i], z);
    }
}

}  // namespace ivra::rollext
