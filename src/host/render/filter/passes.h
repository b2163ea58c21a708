// The passes of one preset on the graphics card. These are the inputs of their shaders:
//
//     in vec4 VertexCoord, TexCoord;        a corner, and its position in Texture
//     uniform mat4 MVPMatrix;               the identity
//     uniform int FrameCount;               counts frames from 0
//     uniform int FrameDirection;           1
//     uniform vec2 OutputSize;              the size of the game's picture in the window
//     uniform sampler2D Texture;            what the previous pass has drawn, or the game's picture
//     uniform vec2 InputSize, TextureSize;  the sizes of the picture in Texture, and of the whole texture
//
// OrigTexture, OrigInputSize and OrigTextureSize describe the game's picture. Pass1Texture, Pass1InputSize
// and Pass1TextureSize describe what the first pass has drawn. The names for later passes begin with Pass2,
// Pass3 and so on.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "host/render/board_picture.h"
#include "host/render/drawing.h"
#include "host/render/filter/preset.h"
#include "host/render/filter/sizes.h"
#include "host/render/owned.h"
#include "host/render/picture_scaler.h"

namespace ivra {

class FilterPasses {
public:
    // Prints an error line and returns null if the card refuses a pass.
    static std::unique_ptr<FilterPasses> make(Drawing& drawing, PictureScaler& copier, FilterPreset preset);

    size_t count() const { return passes_.size(); }
    // Draws the picture at `place`. The rest of the window becomes black. If the filter does not work, prints
    // an error line and returns false. Do not use this object again after such an error.
    bool show(const PictureInfo& picture, const Area& place, const WindowSize& window);

private:
    struct Picture {
        Owned<HostTexture> texture;
        FilterPictureSize size;
    };
    struct Reading {
        size_t picture;
        HostSampler sampler;
    };
    struct Pass {
        Owned<HostProgram> program;
        std::vector<Reading> readings;  // indexed by texture slot
    };

    FilterPasses(Drawing& drawing, PictureScaler& copier, FilterPreset preset);
    bool make_pass(size_t number);
    HostSampler sampler(size_t picture, bool linear);
    bool fit(uint32_t base_width, const WindowSize& viewport);
    bool set_sizes();
    void write_corners();
    void draw(size_t number);

    template <class Value>
    bool set(size_t pass, const std::string& uniform, const Value& value);
    bool refuse(const std::string& why) const;

    Drawing& drawing_;
    PictureScaler& copier_;
    const FilterPreset preset_;
    const Owned<HostBuffer> corners_;  // four corners for each pass
    std::vector<Pass> passes_;
    // The picture that each pass reads. The first pass reads a copy of the game's picture. Every other pass
    // reads the picture that the previous pass has drawn.
    std::vector<Picture> pictures_;
    std::vector<std::pair<SamplerDesc, Owned<HostSampler>>> samplers_;
    uint32_t base_width_ = 0;
    WindowSize viewport_;
    int32_t frame_count_ = 0;
};

}  // namespace ivra
