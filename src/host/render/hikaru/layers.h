// The two layers of plain pixels as textures. They are written again only when the game has changed them.
#pragma once

#include <array>
#include <memory>

#include "host/render/drawing.h"
#include "machine/hikaru/gpu/scene.h"

namespace ivra {

class HikaruLayers {
public:
    explicit HikaruLayers(Drawing& drawing);
    ~HikaruLayers();
    HikaruLayers(const HikaruLayers&) = delete;
    HikaruLayers& operator=(const HikaruLayers&) = delete;

    void upload(uint32_t number, const HikaruLayer& layer, std::shared_ptr<const HikaruLayerWords> words);
    HostTexture texture(uint32_t number) const { return shown_[number].texture; }  // the top row first

private:
    struct Shown {
        HostTexture texture = HostTexture::None;
        uint32_t format = 0;
        std::shared_ptr<const HikaruLayerWords> words;  // that the texture holds
    };

    Drawing& drawing_;
    std::array<Shown, 2> shown_;
};

}  // namespace ivra
