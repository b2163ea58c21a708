// Reads single texels from the Hikaru's texture memory, for the plain renderer.
#pragma once

#include <cstdint>
#include <vector>

#include "base/bytes.h"
#include "host/render/plain/texels.h"
#include "host/render/plain/vector.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru::plain {

using namespace ivra::plain;

// Two banks, each with 1024 rows of 2048 words. Copies from take() stay until later ones overwrite
// them, so they must be taken in order and before a picture that needs them is drawn.
class TextureMemory {
public:
    TextureMemory() {
        for (auto& bank : banks_) bank.resize(2048 * 1024);
    }

    // `texels` holds the area's words row by row, without gaps. The area must lie within its bank,
    // because positions are not checked here.
    void take(const Texels& texels) {
        for (const Texels::Copy& copy : texels.copies) {
            const uint16_t* from = copy.texels.data();
            for (uint32_t y = copy.area.y; y < copy.area.y + copy.area.height; ++y)
                for (uint32_t x = copy.area.x; x < copy.area.x + copy.area.width; ++x)
                    banks_[copy.area.bank][y * 2048 + x] = *from++;
        }
    }

    uint16_t word(uint32_t bank, uint32_t x, uint32_t y) const { return banks_[bank][y * 2048 + x]; }

private:
    std::array<std::vector<uint16_t>, 2> banks_;
};

// sample() picks the filter and the levels, and texel() then wraps the position, finds the word
// and decodes it. Keeps references to the memory and the texhead, so both must outlive it.
class Texture {
public:
    Texture(const TextureMemory& memory, const Texhead& head) : memory_(memory), head_(head) {
        const uint32_t column = bits(head.word_4C1, 16, 8), row = bits(head.word_4C1, 24, 8);
        // Smaller values would wrap around in the subtractions below. sample() checks `readable_`
        // before it uses the position.
        readable_ = column >= 0x80 && row >= 0xC0 && format_ != 3 && format_ < 5;
        // Positions count in steps of 16 words: column 0x84 and row 0xC4 give x = 64 and y = 64.
        x_ = (column - 0x80) * 16;
        y_ = (row - 0xC0) * 16;
    }

    uint32_t width(uint32_t level) const { return side(bits(head_.word_2C1, 16, 3), level); }
    uint32_t height(uint32_t level) const { return side(bits(head_.word_2C1, 19, 3), level); }

    // `detail` says how many texels of the largest level lie between neighbouring pixels. Sets `doubtful` if
    // the position is so close to the border between two texels that a graphics card may choose either.
    Vec sample(double u, double v, double detail, bool& doubtful) const {
        // A texture that cannot be read is opaque black.
        if (!readable_) return {0, 0, 0, 1};
        const uint32_t filter = bits(head_.word_0C1, 16, 2);
        // Only this filter can set `doubtful`, and it never clears it, so the caller must start
        // with false.
        if (filter == 0) return nearest(u, v, doubtful);
        if (filter == 2) return linear(0, u, v);
        // The bias is a signed number of eighths of a level. With 0 stored and a `detail` of 4,
        // the level is 2 - 0.5 = 1.5, an equal mix of levels 1 and 2.
        const double bias = sign_extend(bits(head_.word_0C1, 20, 8), 8) * 0.125 - 0.5;
        // The level at which the shorter side, 16 << exponent, has shrunk to 1.
        const double smallest = std::min(bits(head_.word_2C1, 16, 3), bits(head_.word_2C1, 19, 3)) + 4;
        const double level = std::clamp(std::log2(detail) + bias, 0.0, smallest);
        const auto first = static_cast<uint32_t>(level);
        const auto next = std::min(first + 1, static_cast<uint32_t>(smallest));
        return mix(linear(first, u, v), linear(next, u, v), level - first);
    }

private:
    // True if each word holds a square of four texels.
    bool is_square() const { return format_ == 2; }
    uint32_t side(uint32_t exponent, uint32_t level) const {
        // Exponent 2 at level 3 gives 64 >> 3 = 8 words, which is 16 texels if each word holds a
        // square.
        return std::max((16U << exponent) >> level, 1U) * (is_square() ? 2 : 1);
    }

    // Bit 0 of the texhead's wrapping mode repeats the texture horizontally, and bit 1 vertically. Bits 2 and
    // 3 mirror it.
    Wrap wrap(unsigned direction) const {
        const uint32_t modes = bits(head_.word_2C1, 22, 4) >> direction;
        // Mirroring wins over repeating. Modes 0b0110 mirror horizontally and repeat vertically.
        return bit(modes, 2) ? Wrap::MirroredRepeat : bit(modes, 0) ? Wrap::Repeat : Wrap::ClampToEdge;
    }

    Vec texel(uint32_t level, int64_t column, int64_t row) const {
        uint32_t x = wrapped(column, width(level), wrap(0));
        uint32_t y = wrapped(row, height(level), wrap(1));
        // Must be computed before x and y are halved, which drops their lowest bits.
        const uint32_t quarter = (y & 1) * 2 + (x & 1);
        if (is_square()) {
            x /= 2;
            y /= 2;
        }
        uint32_t left = x_, top = y_;
        // Each level starts halfway between the previous level's start and the far corner of the
        // bank: from left = 0 come 1024, 1536 and 1792. Levels also alternate between the two
        // banks, so odd ones are in the other bank.
        for (uint32_t i = 0; i < level; ++i) {
            left += (2048 - left) / 2;
            top += (1024 - top) / 2;
        }
        const uint32_t word = memory_.word(bits(head_.word_4C1, 12, 1) ^ (level & 1), left + x, top + y);
        // Scales a field so that its largest value becomes 1: 31 of 5 bits, or 15 of 4.
        const auto part = [&](unsigned low, unsigned count) {
            return static_cast<double>(bits(word, low, count)) / ((1 << count) - 1);
        };
        switch (format_) {
            case 0: return {part(0, 5), part(5, 5), part(10, 5), part(15, 1)};
            case 1: return {part(0, 4), part(4, 4), part(8, 4), part(12, 4)};
            // The top left texel is in the highest four bits and the bottom right one in the
            // lowest. Its value is used for alpha too.
            case 2: return Vec{1, 1, 1, 1} * part(12 - 4 * quarter, 4);
            // Only format 4 gets here, since sample() rejects the others: grey in the low byte,
            // alpha in the high byte.
            default: return {part(0, 8), part(0, 8), part(0, 8), part(8, 8)};
        }
    }

    // Columns and rows may be negative or too large, as texel() wraps them. The function holds
    // `this`, so it must not outlive the texture.
    auto texels(uint32_t level) const {
        return [this, level](int64_t column, int64_t row) { return texel(level, column, row); };
    }
    Vec nearest(double u, double v, bool& doubtful) const {
        const double x = u * width(0), y = v * height(0);
        doubtful |= is_near_border(x, y);
        return plain::nearest(x, y, texels(0));
    }
    Vec linear(uint32_t level, double u, double v) const {
        return plain::linear(u * width(level), v * height(level), texels(level));
    }

    const TextureMemory& memory_;
    const Texhead& head_;
    // Read from `head_`, so it must stay declared after it. The constructor's body already relies
    // on it.
    const uint32_t format_ = bits(head_.word_2C1, 26, 3);
    bool readable_ = false;
    uint32_t x_ = 0, y_ = 0;
};

}  // namespace ivra::hikaru::plain
