// The Hikaru's textures on the graphics card. When a mesh first uses an area of texture memory, the texels
// there become a texture on the card. The texture lasts until the game overwrites any of these texels.
//
//     cache.take(scene.texels);                     // what the game wrote during the frame
//     HostTexture texture = cache.upload(texhead);  // made when it is first needed
//     HostSampler sampler = cache.sampler(texhead);
//     cache.delete_dropped();                       // once per frame; frees overwritten textures
//
// The board's texture memory may be frames ahead of the picture, so the cache has its own copy.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "host/render/owned.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

class TextureCache {
public:
    explicit TextureCache(Drawing& drawing);

    // --- Texture memory
    void take(const Texels& texels);
    void drop_bank(uint32_t bank);  // drops all textures whose first level is in this bank

    // --- Textures and samplers
    HostTexture upload(const Texhead& texhead);  // None if the texhead has no valid slot or format
    bool would_decode(const Texhead& texhead) const;
    HostSampler sampler(const Texhead& texhead);

    // Frees the dropped textures and samplers. If an older scene has to be drawn again, draw it before this
    // call.
    void delete_dropped();

    void set_anisotropy(uint32_t anisotropy);
    void set_mip_levels(bool on);
    void set_trace(bool on) { trace_ = on; }  // prints a line for each texture that is made

private:
    struct Levels {
        uint32_t count = 0;
        std::array<TexelArea, 12> areas;  // largest level first
    };
    struct Entry {
        Owned<HostTexture> texture;
        Levels levels;
    };

    void invalidate(const TexelArea& written);  // drops textures that were overwritten
    static Levels levels_of(const Texhead& texhead);
    HostTexture make_texture(const Texhead& texhead, const Levels& levels);
    template <class Condition>
    void drop_if(const Condition& outdated);
    void drop_samplers();

    Drawing& drawing_;
    std::array<std::vector<uint16_t>, 2> banks_;
    std::unordered_map<uint32_t, Entry> entries_;                // the keys hold position, size and format
    std::unordered_map<uint32_t, Owned<HostSampler>> samplers_;  // the keys hold filtering and wrapping
    std::vector<Owned<HostTexture>> dropped_textures_;
    std::vector<Owned<HostSampler>> dropped_samplers_;
    std::vector<uint32_t> expanded_;  // 4-bit texels, expanded to 16 bits; two texels per element

    uint32_t anisotropy_ = 1;
    bool mip_levels_ = true;
    bool trace_ = false;
};

}  // namespace ivra::hikaru
