// The board's two layers of plain pixels, as textures. If the game has not changed a layer, its texture is
// not written again.
#pragma once

#include <array>
#include <memory>

#include "host/render/owned.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra::hikaru {

class Layers {
public:
    explicit Layers(Drawing& drawing);

    void upload(uint32_t number, const Layer& layer, std::shared_ptr<const LayerWords> words);
    // Returns a layer's texture. The texture's first row is the top row.
    HostTexture texture(uint32_t number) const { return shown_[number].texture; }

private:
    struct Shown {
        Owned<HostTexture> texture;
        uint32_t format = 0;
        std::shared_ptr<const LayerWords> words;  // the texture's contents
    };

    Drawing& drawing_;
    std::array<Shown, 2> shown_;
};

}  // namespace ivra::hikaru
