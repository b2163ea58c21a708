// Pieces and clips for tests, in plain numbers and as packets for the 3D chip.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <vector>

namespace ivra::rollext {

// A value that changes evenly over the picture: x * column + y * line + middle, so `middle` is the
// value at the origin.
struct TestPlane {
    float x = 0, y = 0, middle = 0;
};

// The texture position at a point is u / q and v / q, and the depth is `depth` / q, so a larger q
// is nearer. With the default q of 1, the piece is flat.
struct TestPiece {
    std::vector<std::array<float, 2>> corners;  // 3 or 4
    TestPlane u, v, q = {0, 0, 1};
    uint32_t depth = 1;
    uint32_t column = 0, row = 0;
    uint32_t palette_row = 0;
    uint32_t opacity = 0;
    bool is_depth_tested = true;

    // Nothing is masked, so values must fit their fields: `depth` 25 bits, `row` 14, `column` 11,
    // `palette_row` 7 and `opacity` 4.
    std::array<uint64_t, 12> packet() const {
        std::array<uint32_t, 24> words{};
        // Bits without a meaning are set.
        words[0] = (corners.size() == 4 ? 3u : 0u) << 30 | (is_depth_tested ? 0u : 1u) << 29 |
                   (row >> 13) << 24 | opacity << 20 | palette_row << 8 | 0x0E0F80FF;
        // The row's highest bit falls out here and is in word 0 instead. Row 0x2005 puts 1 at bit
        // 24 there and 5 at bit 19 here.
        words[2] = row << 19 | column << 8 | 0xFF;
        words[4] = depth << 7 | 0x7F;
        // Corners take the odd words 1 to 15. With three corners, words 13 and 15 stay zero.
        for (size_t i = 0; i < corners.size(); ++i) {
            words[4 * i + 1] = std::bit_cast<uint32_t>(corners[i][0]);
            words[4 * i + 3] = std::bit_cast<uint32_t>(corners[i][1]);
        }
        const auto put = [&](const TestPlane& plane, size_t x, size_t y, size_t middle) {
            words[x] = std::bit_cast<uint32_t>(plane.x);
            words[y] = std::bit_cast<uint32_t>(plane.y);
            words[middle] = std::bit_cast<uint32_t>(plane.middle);
        };
        put(u, 6, 8, 18);
        put(q, 10, 12, 20);
        put(v, 14, 16, 22);
        return doublewords(words);
    }

    // The even words become the upper halves, so the settings and planes are above and the corners
    // below.
    static std::array<uint64_t, 12> doublewords(const std::array<uint32_t, 24>& words) {
        std::array<uint64_t, 12> packet{};
        for (size_t i = 0; i < packet.size(); ++i)
            packet[i] = uint64_t{words[2 * i]} << 32 | words[2 * i + 1];
        return packet;
    }
};

// All sides are inclusive. For example, the column `right` is still drawn.
struct TestClip {
    int32_t left = -256, right = 255, low = -192, high = 192;

    std::array<uint64_t, 12> packet() const {
        // Keeps nine bits in two's complement: -256 becomes 0x100 and -192 becomes 0x140.
        const auto side = [](int32_t value) { return static_cast<uint32_t>(value) & 0x1FF; };
        std::array<uint32_t, 24> words{};
        // The two highest bits are 2, where a piece has 0 or 3.
        words[0] = 0x80000000;
        words[1] = side(left) << 23 | side(right) << 11;
        words[3] = side(high) << 23 | side(low) << 11;
        return TestPiece::doublewords(words);
    }
};

}  // namespace ivra::rollext
