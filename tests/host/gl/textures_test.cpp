// Textures, samplers and pictures.
#include <gtest/gtest.h>

#include <algorithm>

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

// Adds a program that paints a texture onto a small picture, so that a test can make a texture,
// pass it to show() and compare numbers. The base class runs each test once per graphics
// interface, and its TearDown() fails a test that left errors in the Drawing.
class TextureTest : public GraphicsCardTest {
protected:
    void SetUp() override {
        GraphicsCardTest::SetUp();
        // A skip or a fatal failure in the base SetUp() only returns from that method. Without
        // this check, drawing() would be used although no window or Drawing exists.
        if (IsSkipped() || HasFatalFailure()) return;
        shown_ = drawing().make_program({.name = "test", .vertex = "whole_picture.vert", .fragment = R"(
TEXTURE(2) sampler2D u_texture;
layout(location = 0) out vec4 o_colour;
void main() { o_colour = texture(u_texture, gl_FragCoord.xy / 4); }
)"});
    }

    // Draws the texture on a picture of 4 by 4 pixels, and returns the pixels.
    std::vector<uint32_t> show(HostTexture texture, const SamplerDesc& sampling = {}) {
        // The shader divides pixel positions by 4, so the texture covers the picture exactly once:
        // a single texel fills all 16 pixels, and each texel of a 2 by 2 texture fills a block of
        // 2 by 2. Pixel (x, y) is at index 4 * y + x.
        const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 4, 4);
        const HostSampler sampler = drawing().make_sampler(sampling);
        drawing().begin_pass({.colour = {picture, LoadOp::DontCare}});
        drawing().bind_texture(2, texture, sampler);
        drawing().draw({.program = shown_}, 0, 3);
        drawing().end_pass();
        std::vector<uint32_t> pixels(16);
        std::ranges::copy(drawing().read_picture(picture), reinterpret_cast<uint8_t*>(pixels.data()));
        // The texture itself still belongs to the caller, who can show it again with another
        // sampler.
        drawing().forget_sampler(sampler);
        drawing().forget_textures({&picture, 1});
        return pixels;
    }

private:
    HostProgram shown_ = HostProgram::None;
};
INSTANTIATE_TEST_SUITE_P(Cards, TextureTest, each_card, tested_card_name);

TEST_P(TextureTest, ReadsTexelsOfEachFormat) {
    // The first channel is in the lowest bits. In Rgba4, 0xF30F has red 0xF, green 0, blue 3 and
    // alpha 0xF, and each digit is doubled to fill a byte: 0xFF3300FF. La8 repeats its low byte in
    // red, green and blue, and its high byte is alpha.
    static constexpr struct {
        TexelFormat format;
        uint32_t texel;
        uint32_t shown;  // 0xAABBGGRR
    } cases[] = {
        {TexelFormat::Rgb5A1, 0x801F, 0xFF0000FF},      {TexelFormat::Rgb5A1, 0x03E0, 0x0000FF00},
        {TexelFormat::Rgba4, 0xF30F, 0xFF3300FF},       {TexelFormat::La8, 0x4080, 0x40808080},
        {TexelFormat::Rgb10A2, 0xC00003FF, 0xFF0000FF}, {TexelFormat::Rgba8, 0x12345678, 0x12345678},
    };
    for (const auto& [format, texel, shown] : cases) {
        // Formats of 16 bits read just the first two bytes of this 32-bit number, which are its
        // low half on a little-endian processor.
        const TextureLevel level = {.texels = &texel, .width = 1, .height = 1};
        const HostTexture texture = drawing().make_texture(format, {&level, 1});
        EXPECT_EQ(show(texture).front(), shown) << std::hex << texel;
    }
}

// A texel's number selects its colour in the palette.
TEST_P(TextureTest, ReadsWholeNumbers) {
    const uint8_t texels[] = {1, 255};
    std::array<uint16_t, 256> colours{};
    colours[1] = 0x1234;
    colours[255] = 0xFFFE;
    const TextureLevel texel_level = {.texels = texels, .width = 2, .height = 1};
    const TextureLevel palette_level = {.texels = colours.data(), .width = 256, .height = 1};
    const HostTexture texture = drawing().make_texture(TexelFormat::R8U, {&texel_level, 1});
    const HostTexture palette = drawing().make_texture(TexelFormat::R16U, {&palette_level, 1});
    const HostProgram look_up =
        drawing().make_program({.name = "look_up", .vertex = "whole_picture.vert", .fragment = R"(
TEXTURE(0) usampler2D u_texture;
TEXTURE(1) usampler2D u_palette;
layout(location = 0) out vec4 o_colour;
void main() {
    uint texel = texelFetch(u_texture, ivec2(gl_FragCoord.xy), 0).r;
    uint colour = texelFetch(u_palette, ivec2(texel, 0), 0).r;
    o_colour = vec4(colour & 255u, colour >> 8, 0, 255) / 255.0;
}
)"});
    const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 2, 1);
    drawing().begin_pass({.colour = {picture, LoadOp::DontCare}});
    // texelFetch neither filters nor wraps, so these textures need no sampler.
    drawing().bind_texture(0, texture, HostSampler::None);
    drawing().bind_texture(1, palette, HostSampler::None);
    drawing().draw({.program = look_up}, 0, 3);
    drawing().end_pass();
    // The shader puts the low byte of the colour in red and the high byte in green, so 0x1234
    // comes back unchanged in the lower half of the pixel.
    EXPECT_EQ(pixel(picture, 2, 0, 0), 0xFF001234);
    EXPECT_EQ(pixel(picture, 2, 1, 0), 0xFF00FFFE);
}

TEST_P(TextureTest, TakesPartsOfLargerPictures) {
    std::array<uint16_t, 64> larger;  // 8 by 8 texels, numbered from 0
    for (uint16_t i = 0; i < larger.size(); ++i) larger[i] = i;
    // Level 0 starts at texel 1 * 8 + 2 = 10 and takes 10, 11, 18 and 19. Level 1 is only texel 7
    // * 8 + 7 = 63. Wrong skips or a wrong row length would show other numbers.
    const TextureLevel levels[] = {
        {.texels = larger.data(), .row_length = 8, .skip_pixels = 2, .skip_rows = 1, .width = 2, .height = 2},
        {.texels = larger.data(),
         .row_length = 8,
         .skip_pixels = 7,
         .skip_rows = 7,
         .width = 1,
         .height = 1}};
    const HostTexture texture = drawing().make_texture(TexelFormat::Rgb5A1, levels);
    const auto colour = [](uint32_t texel) {
        // Widens five bits to eight, rounded to the nearest value: 10 becomes (2550 + 15) / 31 =
        // 82. Blue and alpha stay 0, because no number here reaches bit 10.
        const auto five_bits = [&](unsigned low) { return ((texel >> low & 31) * 255 + 15) / 31; };
        return five_bits(0) | five_bits(5) << 8;
    };
    const std::vector<uint32_t> whole = show(texture);
    EXPECT_EQ(whole[0], colour(10));
    EXPECT_EQ(whole[3], colour(11));
    EXPECT_EQ(whole[12], colour(18));
    // The bias of 5 goes far beyond the last level, so sampling stops at level 1. Trilinear
    // filtering and nearest_level both reach it, but the default sampler stays on level 0 whatever
    // the bias.
    EXPECT_EQ(show(texture, {.filter = Filter::Trilinear, .lod_bias = 5})[0], colour(63));

    EXPECT_EQ(show(texture, {.nearest_level = true, .lod_bias = 5})[0], colour(63));
    EXPECT_EQ(show(texture, {.lod_bias = 5})[0], colour(10));

    const std::array<uint16_t, 4> written = {1, 2, 3, 4};
    // This replaces level 0 with texels that are packed two to a row, unlike the picture of 8
    // texels per row above. The last one lands in the top right corner, pixel 15.
    drawing().write_texture(texture, written.data());
    EXPECT_EQ(show(texture)[15], colour(4));
}

// The texture is squeezed as if seen at an angle. Each pixel covers 16 texels horizontally, but only one
// vertically.
TEST_P(TextureTest, AnisotropySharpensUnlessTheProcessorDraws) {
    constexpr uint32_t width = 64, height = 4;
    std::vector<std::vector<uint32_t>> texels;
    std::vector<TextureLevel> levels;
    // Makes levels of 64, 32, 16, 8, 4, 2 and 1 texels in width. The height would reach 0 at level
    // 3, so it is kept at 1. Red is 0x20 times the level, which tells the levels apart.
    for (uint32_t level = 0; width >> level != 0; ++level) {
        levels.push_back({.width = width >> level, .height = std::max(1u, height >> level)});
        texels.emplace_back(levels.back().width * levels.back().height, 0xFF000000 + 0x20 * level);
        // This pointer stays valid when the outer vector grows, because moving the inner vectors
        // keeps their buffers.
        levels.back().texels = texels.back().data();
    }
    const HostTexture texture = drawing().make_texture(TexelFormat::Rgba8, levels);
    const auto shown = [&](uint32_t anisotropy) {
        return show(texture, {.filter = Filter::Linear, .nearest_level = true, .anisotropy = anisotropy})
            .front();
    };
    const bool is_software = window().graphics().card_name().find("llvmpipe") != std::string::npos;
    // Without anisotropy, the longer side of the footprint decides: 16 texels per pixel means
    // level 4, and 4 * 0x20 = 0x80. With 16 samples along that side, a sharper level can be used,
    // so the colour changes.
    EXPECT_EQ(shown(1), 0xFF000080);
    EXPECT_EQ(shown(16) == shown(1), is_software);
}

TEST_P(TextureTest, CopiesPicturesAndDepth) {
    const std::array<uint32_t, 4> texels = {1, 2, 3, 4};
    const HostTexture small = drawing().make_picture(TexelFormat::Rgba8, 2, 2);
    const HostTexture large = drawing().make_picture(TexelFormat::Rgba8, 4, 4);
    drawing().write_texture(small, texels.data());
    // Stretching to twice the size without blending turns each texel into a block of 2 by 2
    // pixels.
    drawing().copy_picture(small, {0, 0, 2, 2}, large, {0, 0, 4, 4});
    EXPECT_EQ(show(large), (std::vector<uint32_t>{1, 1, 2, 2, 1, 1, 2, 2, 3, 3, 4, 4, 3, 3, 4, 4}));

    const std::array depths = {drawing().make_picture(TexelFormat::Depth24, 4, 4),
                               drawing().make_picture(TexelFormat::Depth24, 4, 4)};
    // The pass draws nothing; its clear alone fills the depth. A depth texture is read through
    // red, where 0.2 * 255 = 51.
    drawing().begin_pass({.depth = {depths[0], LoadOp::Clear, 0.2f}});
    drawing().end_pass();
    drawing().copy_picture(depths[0], {0, 0, 4, 4}, depths[1], {0, 0, 4, 4});
    EXPECT_EQ(show(depths[1])[0] & 0xFF, 51u);
}

}  // namespace
}  // namespace ivra
