// A picture of the PMX1 graphics chip before it is drawn: triangles on a screen of 640 by 480 pixels, in
// batches. All triangles of a batch share its settings.
//
// Depth is 1/W, so larger values are nearer. Textures stay on the graphics card from scene to scene, each
// under its key, until a scene deletes it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "machine/board.h"

namespace ivra::pmx1 {

struct Colour {
    uint8_t blue = 0, green = 0, red = 0, alpha = 0;
};

struct Vertex {
    float x = 0, y = 0;   // pixels from the screen's left and from its top
    float inverse_w = 1;  // above 0
    float u = 0, v = 0;   // 1 is the whole texture
    Colour colour{};      // interpolated without perspective, like `offset`
    Colour offset{};      // added after texturing; its alpha is the vertex's fog
};
static_assert(sizeof(Vertex) == 28);

// --- How a batch is drawn. The numbers are the chip's own codes.

// A new pixel is drawn only if its 1/W compares in this way with the 1/W of the pixel already there.
enum class DepthCompare : uint8_t {
    Never,
    Less,
    Equal,
    LessOrEqual,
    Greater,
    NotEqual,
    GreaterOrEqual,
    Always
};

// Factors for the source (the new pixel) and the target (the pixel already there). OtherColour multiplies the
// source by the target's colour, or the target by the source's colour. The target's alpha is always 1.
enum class BlendFactor : uint8_t {
    Zero,
    One,
    OtherColour,
    OneMinusOtherColour,
    SourceAlpha,
    OneMinusSourceAlpha,
    TargetAlpha,
    OneMinusTargetAlpha
};

// How a texel and the vertices' colour are combined.
enum class Shading : uint8_t {
    Texel,    // the texel alone
    Product,  // both colours multiplied; the result has the texel's alpha
    // The texel is blended over the vertices' colour by the texel's alpha. The result has the vertices'
    // alpha.
    TexelOverColour,
    WholeProduct  // both colours and both alphas multiplied
};

// Where the fog comes from.
enum class Fog : uint8_t {
    Table,   // from fog_table, by the pixel's 1/W
    Vertex,  // from the alpha of the vertices' `offset`, in the colour vertex_fog_colour
    None,
    TableAlone  // the pixel becomes fog_colour, with the fog from fog_table as its alpha
};

enum class TextureWrap : uint8_t { Repeat, MirroredRepeat, Clamp };

struct Batch {
    uint32_t first_vertex = 0, vertex_count = 0;  // three for each triangle
    uint32_t image = 0;                           // the texture's key; 0: no texture
    float lod_bias = 0;
    DepthCompare depth_compare = DepthCompare::GreaterOrEqual;
    bool depth_write = true;
    bool is_blended = false;
    BlendFactor source = BlendFactor::One, target = BlendFactor::Zero;
    Shading shading = Shading::Texel;
    Fog fog = Fog::None;
    TextureWrap wrap_u = TextureWrap::Repeat, wrap_v = TextureWrap::Repeat;
    bool use_alpha = false;             // false: the vertices' alpha counts as 1
    bool ignore_texture_alpha = false;  // texels count as opaque
    bool add_offset = false;
    bool is_bilinear = false, is_mipmapped = false;
    bool is_native_2d = false;  // covers whole pixels of the chip at any scale; needs geometry shaders
    // Blends the batch's fragments from far to near, together with the fragments of adjacent sorted batches.
    // `source` and `target` apply even if is_blended is false. Graphics cards that cannot sort ignore this.
    bool is_sorted = false;
};

// --- Textures

struct PmxImage {
    uint32_t key = 0;  // never 0
    uint32_t width = 0, height = 0;
    // Red, green, blue, alpha, top row first. Each level has half the previous one's width and height, at
    // least 1.
    std::vector<std::vector<uint8_t>> levels;
};

// --- The whole picture

struct FogStep {
    uint8_t start = 0, end = 0;  // the fog at both ends of the step

    bool operator==(const FogStep&) const = default;
};
// The table is indexed by a pixel's 1/W multiplied by fog_density. It covers values from 1 to 256, with 16
// steps from each power of two to the next.
using FogTable = std::array<FogStep, 128>;

struct PmxScene : BoardScene {
    std::vector<Vertex> vertices;
    std::vector<Batch> batches;  // in the order in which they are drawn, over a black picture
    float nearest = 1;           // the largest 1/W of all vertices

    FogTable fog_table{};
    float fog_density = 1;
    Colour fog_colour{}, vertex_fog_colour{};

    std::vector<uint32_t> deleted_images;  // keys; deleted before the new images are added
    std::vector<std::shared_ptr<const PmxImage>> new_images;
};

}  // namespace ivra::pmx1
