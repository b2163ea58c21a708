/*
 * Checks how texture memory in two banks becomes host textures and samplers. The tests put texels
 * into the cache with `take`, ask for a texture with `upload`, and compare what reached a drawing
 * that keeps the texels instead of showing them. Writes to the memory travel the same way: `take`
 * drops the textures they touch, and `delete_dropped` then frees them, which the drawing records.
 * The last tests cover samplers and textures that reach beyond their bank.
 */
#include "host/render/hikaru/scene/texture_cache.h"

#include <gtest/gtest.h>

#include "host/render/counting_drawing.h"
#include "host/render/renderer_fatal.h"
#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

// Records the texels of the last texture, and the textures that the cache has freed.
class TexelDrawing : public CountingDrawing {
public:
    struct Level {
        uint32_t width, height;
        std::vector<uint16_t> texels;
    };
    std::vector<Level> levels;  // the mipmap levels of the last texture
    TexelFormat format{};
    std::vector<HostTexture> forgotten;

    // Cuts each level out of the larger memory around it and keeps a copy. Texels are read as
    // 16-bit values whatever the format, so this suits formats with two bytes per texel.
    HostTexture make_texture(TexelFormat given_format, std::span<const TextureLevel> given) override {
        format = given_format;
        levels.clear();
        for (const TextureLevel& from : given) {
            Level& level = levels.emplace_back(Level{from.width, from.height, {}});
            const auto* const texels = static_cast<const uint16_t*>(from.texels);
            const uint32_t row_length = from.row_length ? from.row_length : from.width;
            for (uint32_t y = 0; y < from.height; ++y) {
                // For a level at (1024, 512) in rows of 2048 texels, the first row starts at texel
                // 512 * 2048 + 1024. A row length of 0 means that the rows have no gaps between
                // them.
                const uint16_t* const row = texels + (from.skip_rows + y) * row_length + from.skip_pixels;
                level.texels.insert(level.texels.end(), row, row + from.width);
            }
        }
        return CountingDrawing::make_texture(format, given);
    }
    void forget_textures(std::span<const HostTexture> textures) override {
        forgotten.insert(forgotten.end(), textures.begin(), textures.end());
    }
};

// Fills both banks row by row, so each of the two copies holds 2048 * 1024 texels.
Texels whole_memory(const std::function<uint16_t(uint32_t bank, uint32_t x, uint32_t y)>& texel) {
    Texels texels;
    for (uint32_t bank = 0; bank < 2; ++bank) {
        Texels::Copy& copy = texels.copies.emplace_back();
        copy.area = {bank, 0, 0, TexelArea::bank_width, TexelArea::bank_height};
        for (uint32_t y = 0; y < TexelArea::bank_height; ++y)
            for (uint32_t x = 0; x < TexelArea::bank_width; ++x) copy.texels.push_back(texel(bank, x, y));
    }
    return texels;
}

class TextureCacheTest : public testing::Test {
protected:
    // Dropped textures wait for `delete_dropped`, so that comes first. A count of exactly 1 also
    // notices a texture that is freed twice.
    bool is_forgotten(HostTexture texture) {
        cache.delete_dropped();
        return std::ranges::count(drawing.forgotten, texture) == 1;
    }

    TexelDrawing drawing;
    TextureCache cache{drawing};
};

TEST_F(TextureCacheTest, LevelsLieInBothBanksHalfwayToTheCorner) {
    // The top bit tells the bank and the others depend on the place. The second level starts at
    // (1024, 512) of bank 1, so its first texel is 0x8000 + 1024 * 7 + 512 * 13 = 0xB600.
    cache.take(whole_memory([](uint32_t bank, uint32_t x, uint32_t y) {
        return static_cast<uint16_t>(bank << 15 | (x * 7 + y * 13) % 0x8000);
    }));
    EXPECT_NE(cache.upload(texhead_of({.width = 64})), HostTexture::None);
    // Each level has half the size of the one before, lies in the other bank, and starts halfway
    // between that one's start and (2048, 1024): x is 0, 1024, 1536, 1792, 1920.
    const struct {
        uint32_t bank, x, y, width, height;
    } expected[] = {{0, 0, 0, 64, 16},
                    {1, 1024, 512, 32, 8},
                    {0, 1536, 768, 16, 4},
                    {1, 1792, 896, 8, 2},
                    {0, 1920, 960, 4, 1}};
    ASSERT_EQ(drawing.levels.size(), std::size(expected));
    for (size_t i = 0; i < drawing.levels.size(); ++i) {
        const auto& e = expected[i];
        const TexelDrawing::Level& level = drawing.levels[i];
        EXPECT_EQ(level.width, e.width);
        EXPECT_EQ(level.height, e.height);
        const uint32_t last_x = e.x + e.width - 1, last_y = e.y + e.height - 1;
        EXPECT_EQ(level.texels.front(), e.bank << 15 | (e.x * 7 + e.y * 13) % 0x8000) << i;
        EXPECT_EQ(level.texels.back(), e.bank << 15 | (last_x * 7 + last_y * 13) % 0x8000) << i;
    }
}

TEST_F(TextureCacheTest, EachFormatHasItsTexels) {
    cache.take(whole_memory([](uint32_t, uint32_t, uint32_t) { return uint16_t{0x1234}; }));
    const std::optional<TexelFormat> formats[] = {
        TexelFormat::Rgb5A1, TexelFormat::Rgba4, TexelFormat::Rgba4, {}, TexelFormat::La8, {}, {}, {}};
    for (uint32_t format = 0; format < 8; ++format) {
        const HostTexture texture = cache.upload(texhead_of({.format = format}));
        EXPECT_EQ(texture != HostTexture::None, formats[format].has_value()) << format;
        if (!formats[format]) continue;
        EXPECT_EQ(drawing.format, *formats[format]) << format;
        const TexelDrawing::Level& level = drawing.levels[0];
        if (format != 2) {
            EXPECT_EQ(level.texels, std::vector<uint16_t>(16 * 16, 0x1234));
            continue;
        }
        // Format 2 has four texels in each 16-bit word, so a slot of 16 words gives rows of 32
        // texels. The digits of 0x1234 fill a square of two by two, each repeated to 16 bits, and
        // index 32 starts the second row.
        ASSERT_EQ(level.width, 32U);
        const std::vector<uint16_t> corner = {level.texels[0], level.texels[1], level.texels[32],
                                              level.texels[33]};
        EXPECT_EQ(corner, (std::vector<uint16_t>{0x1111, 0x2222, 0x3333, 0x4444}));
    }
}

TEST_F(TextureCacheTest, OneTextureServesAllThatReadTheSameTexels) {
    const HostTexture texture = cache.upload(texhead_of({}));
    // Wrapping, filter and texture mode say how texels are used, not which ones, so they need no
    // texture of their own.
    Texhead other = texhead_of({.wrap = 5, .filter = 3});
    other.word_2C1 |= 5U << 29;  // another texture mode
    EXPECT_EQ(cache.upload(other), texture);
    for (const TextureSlot& slot :
         {TextureSlot{.bank = 1}, TextureSlot{.x = 16}, TextureSlot{.y = 16}, TextureSlot{.width = 32},
          TextureSlot{.height = 32}, TextureSlot{.format = 1}})
        EXPECT_NE(cache.upload(texhead_of(slot)), texture);
    EXPECT_EQ(cache.upload({0, 0, 0x7FFF0000, 7}), HostTexture::None);  // the slot's row is out of range
}

TEST_F(TextureCacheTest, WritesDropWhatTheyTouch) {
    // The texture is 16 by 16 at the start of bank 0. Its second level covers columns 1024 to 1031
    // and rows 512 to 519 of bank 1, and the fourth case touches just the last texel of it. A
    // write of all of bank 1 is expected to keep the texture, even though that level lies there.
    const struct {
        const char* name;
        TexelArea written;
        bool drops;
    } cases[] = {
        {"the largest level", {0, 15, 15, 1, 1}, true},
        {"beside it", {0, 16, 0, 16, 16}, false},
        {"the same place of the other bank", {1, 0, 0, 16, 16}, false},
        {"a smaller level", {1, 1031, 519, 100, 100}, true},
        {"all of its bank", {0, 0, 0, 2048, 1024}, true},
        {"all of the other bank", {1, 0, 0, 2048, 1024}, false},
    };
    for (const auto& c : cases) {
        const HostTexture texture = cache.upload(texhead_of({}));
        Texels texels;
        texels.written.push_back(c.written);
        cache.take(texels);
        EXPECT_EQ(is_forgotten(texture), c.drops) << c.name;
        EXPECT_EQ(cache.upload(texhead_of({})) != texture, c.drops) << c.name;
    }
}

TEST_F(TextureCacheTest, SamplersFilterAndWrapAsTheTexheadSays) {
    Texhead head = texhead_of({.wrap = 0b0110, .filter = 1});
    head.word_0C1 |= 0xF8U << 20;  // a bias of -8
    const HostSampler sampler = cache.sampler(head);
    const SamplerDesc expected = {.wrap_s = Wrap::MirroredRepeat,
                                  .wrap_t = Wrap::Repeat,
                                  .filter = Filter::Trilinear,
                                  .lod_bias = -1.5f,
                                  .anisotropy = 1};
    EXPECT_EQ(drawing.sampler, expected);
    EXPECT_EQ(cache.sampler(head), sampler);
    // A new anisotropy must lead to a new sampler, although the texhead is the same.
    cache.set_anisotropy(8);
    EXPECT_NE(cache.sampler(head), sampler);
    EXPECT_EQ(drawing.sampler.anisotropy, 8U);
}

TEST(TextureCache, TexturesBeyondTheirBankEndTheProgram) {
    CountingDrawing drawing;
    TextureCache cache(drawing);
    // A texture may fill its bank exactly. Starting at x = 16, it would reach column 2064 of 2048,
    // and that throws instead of returning `None`.
    EXPECT_NE(cache.upload(texhead_of({.width = 2048, .height = 1024})), HostTexture::None);
    EXPECT_THROW(cache.upload(texhead_of({.x = 16, .width = 2048})), RendererFailed);
}

}  // namespace
}  // namespace ivra::hikaru
