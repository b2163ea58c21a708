/*
 * Keeps a copy of the board's texture memory and makes textures and samplers from it on demand.
 * take() copies new texels into the banks and then drops the textures they overlap, so the next
 * upload() makes them again from the new contents. Dropped objects move to waiting lists and stay
 * usable until delete_dropped(), because a scene drawn earlier may still refer to them.
 */
#include "host/render/hikaru/scene/texture_cache.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <span>
#include <utility>

#include "base/bytes.h"
#include "host/render/hikaru/scene/draw_trace.h"
#include "host/render/renderer_fatal.h"
#include "machine/hikaru/gpu/describe.h"

namespace ivra::hikaru {

namespace {

std::optional<TexelFormat> texel_format(const Texhead& texhead) {
    switch (texhead.format()) {
        case 0: return TexelFormat::Rgb5A1;
        case 1:
        // Texels of 4 bits are expanded so that all four channels hold the same value, which makes
        // them fit this format.
        case Texhead::i4: return TexelFormat::Rgba4;
        case 4: return TexelFormat::La8;
        default: return {};
    }
}

// The key of a texhead's texture. It leaves out filtering, wrapping and mode, which don't change the texels.
uint32_t entry_key(const Texhead& texhead) {
    // The format takes bits 0 to 2, the six bits from word_2C1 take bits 3 to 8, and bit 12 of
    // word_4C1 moves to bit 9. The upper half of word_4C1 stays in place, so the parts don't
    // collide.
    return (texhead.word_4C1 & 0xFFFF0000) | bits(texhead.word_4C1, 12, 1) << 9 |
           bits(texhead.word_2C1, 16, 6) << 3 | texhead.format();
}

bool overlap(const TexelArea& a, const TexelArea& b) {
    // The far edges are exclusive. An area at x = 0 with a width of 64 does not overlap one that
    // starts at x = 64.
    return a.bank == b.bank && a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height &&
           b.y < a.y + a.height;
}

bool is_whole_bank(const TexelArea& area) {
    return area.x == 0 && area.y == 0 && area.width >= TexelArea::bank_width &&
           area.height >= TexelArea::bank_height;
}

// Four 4-bit texels share a word. From the highest bits down, they are the upper left, upper right, lower
// left and lower right texel. This table expands the two texels of a byte to 16 bits each.
constexpr auto texel_pairs = [] {
    std::array<uint32_t, 256> pairs{};
    // Multiplying by 0x1111 repeats the 4 bits in all four channels. The left texel goes to the
    // low half, which comes first in memory on a little-endian machine: 0xA3 becomes 0x3333AAAA.
    for (uint32_t byte = 0; byte < pairs.size(); ++byte)
        pairs[byte] = (byte >> 4) * 0x1111 | (byte & 0xF) * 0x11110000;
    return pairs;
}();

void expand_row(const uint16_t* words, uint32_t width, uint32_t* upper) {
    // One row of words gives two rows of texels. An element holds two texels, so a row of 2 *
    // width texels takes `width` elements.
    uint32_t* const lower = upper + width;
    for (uint32_t column = 0; column < width; ++column) {
        const uint32_t word = words[column];
        upper[column] = texel_pairs[word >> 8];
        lower[column] = texel_pairs[word & 0xFF];
    }
}

void expand(const TexelArea& area, std::span<const uint16_t> bank, uint32_t* to) {
    // Each row of words fills 2 * width elements. An area of 8 by 4 words becomes 16 by 8 texels
    // in 64 elements.
    for (uint32_t row = 0; row < area.height; ++row)
        expand_row(&bank[(area.y + row) * TexelArea::bank_width + area.x], area.width,
                   to + size_t{2} * row * area.width);
}

}  // namespace

TextureCache::TextureCache(Drawing& drawing) : drawing_(drawing) {
    for (auto& bank : banks_) bank.resize(TexelArea::bank_width * TexelArea::bank_height);
}

// --- Texture memory

void TextureCache::take(const Texels& texels) {
    for (const Texels::Copy& copy : texels.copies) {
        const TexelArea& area = copy.area;
        // The copied texels are packed without gaps, while rows in the bank are a whole bank width
        // apart.
        for (uint32_t row = 0; row < area.height; ++row)
            std::copy_n(&copy.texels[size_t{row} * area.width], area.width,
                        &banks_[area.bank][(area.y + row) * TexelArea::bank_width + area.x]);
    }
    // No texture is made between copying and dropping, so none can be left with old texels.
    for (const TexelArea& area : texels.written) invalidate(area);
}

void TextureCache::invalidate(const TexelArea& written) {
    // If a game overwrites a whole bank, drop only the textures whose largest level is in this bank. The game
    // still uses all other textures, even if some of their smaller levels were overwritten.
    if (is_whole_bank(written)) return drop_bank(written.bank);
    drop_if([&](const Entry& entry) {
        // Looks only at the first `count` levels, since the rest of the array is unused.
        return std::ranges::any_of(std::span(entry.levels.areas).first(entry.levels.count),
                                   [&](const TexelArea& level) { return overlap(level, written); });
    });
}

void TextureCache::drop_bank(uint32_t bank) {
    drop_if([&](const Entry& entry) { return entry.levels.areas[0].bank == bank; });
}

template <class Condition>
void TextureCache::drop_if(const Condition& outdated) {
    for (auto entry = entries_.begin(); entry != entries_.end();) {
        if (!outdated(entry->second)) {
            ++entry;
            continue;
        }
        // The texture is moved out before its entry is erased, otherwise it would be freed at
        // once.
        dropped_textures_.push_back(std::move(entry->second.texture));
        entry = entries_.erase(entry);
    }
}

TextureCache::Levels TextureCache::levels_of(const Texhead& texhead) {
    const TexelArea largest = texhead.first_level();
    // Counts the halvings of the shorter side down to 1. For 64 by 32 this gives 6 levels, with
    // shorter sides of 32, 16, 8, 4, 2 and 1. The array holds 12 levels, so the shorter side must
    // stay below 4096.
    const int count = std::bit_width(std::min(largest.width, largest.height));
    Levels levels = {.count = static_cast<uint32_t>(count), .areas = {largest}};
    for (uint32_t i = 1; i < levels.count; ++i) levels.areas[i] = levels.areas[i - 1].next_level();
    return levels;
}

// --- Textures

bool TextureCache::would_decode(const Texhead& texhead) const {
    // Tells whether upload() would add an entry, without adding one.
    return texhead.has_slot() && !entries_.contains(entry_key(texhead));
}

HostTexture TextureCache::upload(const Texhead& texhead) {
    if (!texhead.has_slot()) return HostTexture::None;
    // The entry stays even if the format is unknown and the texture is None. Later calls then
    // return None without trying again, until the entry is dropped.
    const auto [place, is_new] = entries_.try_emplace(entry_key(texhead));
    Entry& entry = place->second;
    if (is_new) {
        // Holds all levels even when mip levels are off, so overwriting a smaller level drops the
        // texture in that case too.
        entry.levels = levels_of(texhead);
        entry.texture = {drawing_, make_texture(texhead, entry.levels)};
    }
    return entry.texture;
}

HostTexture TextureCache::make_texture(const Texhead& texhead, const Levels& levels) {
    if (trace_) draw_trace_line("TEXUPLOAD %s", describe_texhead(texhead).c_str());
    const std::optional<TexelFormat> format = texel_format(texhead);
    if (!format) return HostTexture::None;
    const TexelArea& largest = levels.areas[0];
    // The texels are read from the bank through plain pointers, which would run past its end if
    // the area did.
    if (!largest.is_in_bank())
        renderer_fatal("a texture outside its bank: %s", describe_texhead(texhead).c_str());

    std::array<TextureLevel, 12> made;
    const uint32_t count = mip_levels_ ? levels.count : 1;
    const bool expands = texhead.format() == Texhead::i4;
    // The first level needs 2 * width * height elements. All smaller levels together need less than half of
    // that.
    if (expands)
        expanded_.resize(std::max<size_t>(expanded_.size(), size_t{largest.width} * largest.height * 3));
    // Taken after the resize, which may move the memory. For 8 by 8 words there is room for 192
    // elements, and the levels use 128 + 32 + 8 + 2 = 170.
    uint32_t* next = expanded_.data();
    for (uint32_t i = 0; i < count; ++i) {
        const TexelArea& level = levels.areas[i];
        if (expands) {
            expand(level, banks_[level.bank], next);
            made[i] = {.texels = next, .width = 2 * level.width, .height = 2 * level.height};
            // Every level gets its own part of the buffer, because all of them must still be there
            // when the texture is made below.
            next += size_t{2} * level.width * level.height;
        } else {
            // Other formats need no conversion, so the card's driver reads them straight from the
            // bank. The row length and the skips pick out the area.
            made[i] = {.texels = banks_[level.bank].data(),
                       .row_length = TexelArea::bank_width,
                       .skip_pixels = level.x,
                       .skip_rows = level.y,
                       .width = level.width,
                       .height = level.height};
        }
    }
    return drawing_.make_texture(*format, std::span(made).first(count));
}

void TextureCache::set_mip_levels(bool on) {
    if (on == mip_levels_) return;
    mip_levels_ = on;
    // Existing textures were made with the other number of levels, so all of them are outdated.
    drop_if([](const Entry&) { return true; });
}

// --- Samplers

HostSampler TextureCache::sampler(const Texhead& texhead) {
    const uint32_t filter = bits(texhead.word_0C1, 16, 2), bias = bits(texhead.word_0C1, 20, 8);
    const uint32_t wrapping = bits(texhead.word_2C1, 22, 4);
    // Wrapping takes bits 0 to 3 of the key, the filter bits 4 and 5, and the bias bits 6 to 13. A
    // new key creates an empty sampler, which is filled in below.
    Owned<HostSampler>& sampler = samplers_[wrapping | filter << 4 | bias << 6];
    if (sampler != HostSampler::None) return sampler;

    const auto wrap = [&](uint32_t repeats, uint32_t mirrors) {
        // Mirroring wins if both bits are set. Bits 0 and 1 repeat along s and t, bits 2 and 3
        // mirror.
        if (bit(wrapping, mirrors)) return Wrap::MirroredRepeat;
        return bit(wrapping, repeats) ? Wrap::Repeat : Wrap::ClampToEdge;
    };
    static constexpr std::array<Filter, 4> filters = {Filter::Nearest, Filter::Trilinear, Filter::Linear,
                                                      Filter::Trilinear};
    // The bias is a signed number of eighths, lowered by a further 0.5. A value of 8 gives 0.5,
    // and 0xFC, which is -4, gives -1.
    const SamplerDesc desc = {.wrap_s = wrap(0, 2),
                              .wrap_t = wrap(1, 3),
                              .filter = filters[filter],
                              .lod_bias = static_cast<float>(sign_extend(bias, 8)) * 0.125f - 0.5f,
                              .anisotropy = anisotropy_};
    sampler = {drawing_, drawing_.make_sampler(desc)};
    return sampler;
}

void TextureCache::set_anisotropy(uint32_t anisotropy) {
    if (anisotropy == anisotropy_) return;
    anisotropy_ = anisotropy;
    // The keys don't include anisotropy, so the old samplers would otherwise still be found.
    drop_samplers();
}

void TextureCache::drop_samplers() {
    for (auto& [key, sampler] : samplers_) dropped_samplers_.push_back(std::move(sampler));
    samplers_.clear();
}

void TextureCache::delete_dropped() {
    dropped_textures_.clear();
    dropped_samplers_.clear();
}

}  // namespace ivra::hikaru
