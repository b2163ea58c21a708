// A slow and simple reference for the 3D chip's pictures, computed point by point.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "machine/rollext/test_piece.h"

namespace ivra::rollext {

using PlainColour = std::array<int, 3>;  // red, green, blue

// The contents of the chip's memories when it takes a piece from the FIFO.
struct PlainMemories {
    // The palette has 128 rows of 256 colours, so a piece's `palette_row` must stay below 128.
    // sample() indexes without a check.
    std::vector<uint16_t> palette = std::vector<uint16_t>(0x8000);
    // The sheet can have 16384 rows, but just the first 2048 have entries here. sample() takes
    // texels from row 2048 on as having no holes.
    std::vector<bool> holes = std::vector<bool>(2048 * 2048);  // transparent texels, by row and column
};

// Keeps the pieces in the order of add() and works out a colour when at() asks for a point, so
// nothing is drawn in advance. The origin is the middle of the board's picture, y grows upwards,
// and pixel centres have whole coordinates. The sheet is not copied: its bytes must outlive this
// object, and there must be 2048 for each row that a piece can reach.
class PlainPicture {
public:
    // If `whole_pixels` is true, flat pieces are drawn at the board's own resolution, even in a picture with
    // a higher resolution.
    explicit PlainPicture(std::span<const uint8_t> sheet, bool whole_pixels = false)
        : sheet_(sheet), whole_pixels_(whole_pixels) {}

    // The order of the calls matters, because at() lets a later piece win at equal depth. Pieces
    // can share one set of memories, and each is coloured from the set that came with it.
    void add(const TestPiece& piece, const TestClip& clip, std::shared_ptr<const PlainMemories> memories) {
        pieces_.push_back({piece, clip, std::move(memories)});
    }

    // Works in two steps: first the opaque pieces and those without a depth test, in the order
    // added, then the translucent pieces with a depth test. The second step needs the final depths
    // of the first. Points that no piece covers stay black.
    PlainColour at(double x, double y) const {
        constexpr double infinity = std::numeric_limits<double>::infinity();
        PlainColour shown = {0, 0, 0};
        double nearest = infinity, nearest_untested = infinity;
        for (const Entry& entry : pieces_) {
            const TestPiece& piece = entry.piece;
            if (piece.is_depth_tested && piece.opacity != 0) continue;
            const auto found = sample(entry, x, y);
            if (!found || (piece.is_depth_tested && found->depth > nearest)) continue;
            if (piece.opacity != 0) {
                shown = mixed(found->colour, shown, piece.opacity / 16.0);
                continue;
            }
            // An opaque piece without a depth test covers even nearer pieces, but `nearest` keeps
            // the smaller depth. Translucent pieces never get here, so they leave both depths
            // alone.
            shown = found->colour;
            nearest = std::min(nearest, found->depth);
            if (!piece.is_depth_tested) nearest_untested = std::min(nearest_untested, found->depth);
        }

        // Sloped translucent pieces mix with this colour and not with each other, so the last one
        // that passes replaces the ones before it. Panels, whose depth is the same everywhere,
        // come after them and do add up.
        const PlainColour before = shown;
        for (const bool panels : {false, true}) {
            for (const Entry& entry : pieces_) {
                const TestPiece& piece = entry.piece;
                const bool is_panel = piece.q.x == 0 && piece.q.y == 0;
                if (!piece.is_depth_tested || piece.opacity == 0 || is_panel != panels) continue;
                const auto found = sample(entry, x, y);
                if (!found) continue;
                const double depth = found->depth;
                if (!panels && depth <= nearest) shown = mixed(found->colour, before, piece.opacity / 32.0);
                // A panel is hidden by nearer opaque pieces without a depth test, but not by
                // nearer ones with a test. It is also left out where `nearest` is within one
                // percent of its depth: at depth 100, a `nearest` from 99 to 101 drops it.
                if (panels && depth <= nearest_untested && (nearest > 1.01 * depth || nearest < 0.99 * depth))
                    shown = mixed(found->colour, shown, piece.opacity * 5 / 112.0);
            }
        }
        return shown;
    }

private:
    struct Entry {
        TestPiece piece;
        TestClip clip;
        std::shared_ptr<const PlainMemories> memories;
    };
    struct Sample {
        double depth;
        PlainColour colour;
    };

    static PlainColour mixed(const PlainColour& colour, const PlainColour& behind, double share) {
        PlainColour result;
        // Rounds down even when the colour gets darker: half of 0 over 255 gives 255 - 128 = 127.
        // The small addition keeps a product that should be whole from falling to the number
        // below.
        for (size_t i = 0; i < 3; ++i)
            result[i] = behind[i] + static_cast<int>(std::floor((colour[i] - behind[i]) * share + 1e-9));
        return result;
    }

    // Tells whether the point is inside the clip and between the outermost edges at its height. A
    // point on the left edge belongs to the piece and one on the right edge does not, so
    // neighbours with a common edge don't both cover it.
    static bool covers(const Entry& entry, double x, double y) {
        const TestClip& clip = entry.clip;
        if (x < clip.left - 0.5 || x >= clip.right + 0.5) return false;
        if (y <= clip.low - 0.5 || y > clip.high + 0.5) return false;
        const auto& corners = entry.piece.corners;
        bool left = false, right = false;  // true: an edge lies on that side of the point
        for (size_t i = 0; i < corners.size(); ++i) {
            const double ax = corners[i][0], ay = corners[i][1];
            const double bx = corners[(i + 1) % corners.size()][0], by = corners[(i + 1) % corners.size()][1];
            // An edge counts if just one of its ends is at or below the point. This skips level
            // edges, which would divide by zero below.
            if ((ay <= y) == (by <= y) || std::isnan(ay) || std::isnan(by)) continue;
            const double edge = (y - ay) * (bx - ax) / (by - ay) + ax;
            if (!std::isfinite(edge)) return false;
            left |= edge <= x;
            right |= edge > x;
        }
        return left && right;
    }

    std::optional<Sample> sample(const Entry& entry, double x, double y) const {
        const TestPiece& piece = entry.piece;
        // Moves the point to the centre of its pixel. The halves round as the clip in covers()
        // splits them: x = 0.5 goes to 1, but y = 0.5 goes to 0.
        if (whole_pixels_ && piece.q.x == 0 && piece.q.y == 0) {
            x = std::floor(x + 0.5);
            y = std::ceil(y - 0.5);
        }
        if (!covers(entry, x, y)) return {};
        const auto value = [&](const TestPlane& plane) {
            return double{plane.x} * x + double{plane.y} * y + double{plane.middle};
        };
        // Clears the lowest bit of the float. Just the depth uses q in this form; the texture
        // position uses it in full.
        const auto even = [](float number) {
            return std::bit_cast<float>(std::bit_cast<uint32_t>(number) / 2 * 2);
        };
        const double q = value(piece.q);
        const double u = std::floor(value(piece.u) / q), v = std::floor(value(piece.v) / q);
        if (q == 0 || !std::isfinite(u) || !std::isfinite(v)) return {};
        // fmod() keeps the sign and makes the number small enough for an int. Adding `size` then
        // avoids a negative remainder: -1 with `first` 0 and size 2048 gives 2047.
        const auto wrapped = [](double number, uint32_t first, int size) {
            return (static_cast<int>(std::fmod(number, size)) + static_cast<int>(first) + size) % size;
        };
        const auto column = static_cast<size_t>(wrapped(u, piece.column, 2048));
        const auto row = static_cast<size_t>(wrapped(v, piece.row, 16384));
        if (row < 2048 && entry.memories->holes[row * 2048 + column]) return {};
        const int colour = entry.memories->palette[piece.palette_row * 256 + sheet_[row * 2048 + column]];
        const TestPlane depth_q = {even(piece.q.x), even(piece.q.y), even(piece.q.middle)};
        return Sample{
            piece.depth / value(depth_q),
            {(colour >> 10 & 31) * 255 / 31, (colour >> 5 & 31) * 255 / 31, (colour & 31) * 255 / 31}};
    }

    const std::span<const uint8_t> sheet_;
    const bool whole_pixels_;
    std::vector<Entry> pieces_;
};

}  // namespace ivra::rollext
