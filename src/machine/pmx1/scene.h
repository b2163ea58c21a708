// A picture of the PMX1 graphics chip before it is drawn: triangles on a screen of 640 by 480 pixels, in
// batches. All triangles of a batch share its settings.
//
// Depth is 1/W, so larger values are nearer. Each texture has a key, and stays on the graphics card until a
// scene deletes it.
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
    float x = 0, y = 0;   // in pixels, from the screen's top left corner
    float inverse_w = 1;  // always above 0
    float u = 0, v = 0;   // from 0 to 1 across the texture
    Colour colour{};      // interpolated without perspective, like `offset`
    Colour offset{};      // added after texturing; its alpha is the vertex's fog
};
static_assert(sizeof(Vertex) == 28);

// --- How a batch is drawn. The enum values are the chip's own codes.

// Compares the 1/W of a new pixel with the 1/W of the pixel that is already there. For example,
// GreaterOrEqual draws the new pixel if its 1/W is greater or equal.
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

// Blending multiplies the new pixel (the source) and the pixel that is already there (the target) by their
// factors, and adds the results. The target's alpha is always 1.
enum class BlendFactor : uint8_t {
    Zero,
    One,
    OtherColour,  // as a source factor, the target's colour; as a target factor, the source's colour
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
    // The vertices' colour shows through where the texel is transparent. The result has the vertices' alpha.
    TexelOverColour,
    WholeProduct  // both colours and both alphas multiplied
};

// Where the fog comes from.
enum class Fog : uint8_t {
    Table,   // fog_table gives the amount of fog for the pixel's 1/W
    Vertex,  // the alpha of `offset` is the amount of fog, and vertex_fog_colour is its colour
    None,
    TableAlone  // the pixel is fog_colour, and its alpha is the amount of fog from fog_table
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
    bool is_native_2d = false;  // drawn at the board's own resolution; needs geometry shaders
    // True if the fragments must be blended from far to near. They are then blended with `source` and
    // `target`, even if is_blended is false. Adjacent sorted batches are sorted together. Graphics cards that
    // cannot sort fragments ignore is_sorted.
    bool is_sorted = false;
};

// --- Textures

struct PmxImage {
    uint32_t key = 0;  // never 0
    uint32_t width = 0, height = 0;
    // The mipmap levels. Each has half the previous level's width and height, but at least 1. A texel
    // consists of red, green, blue and alpha bytes. The top row comes first.
    std::vector<std::vector<uint8_t>> levels;
};

// --- The whole picture

struct FogStep {
    uint8_t start = 0, end = 0;  // the fog at both ends of the step

    bool operator==(const FogStep&) const = default;
};
// The fog for each value of 1/W * fog_density. The first 16 steps cover the values from 1 to 2, the next 16
// steps cover 2 to 4, and so on up to 256.
using FogTable = std::array<FogStep, 128>;

struct PmxScene : BoardScene {
    std::vector<Vertex> vertices;
    std::vector<Batch> batches;  // in the order in which they are drawn, on a black background
    float nearest = 1;           // the largest 1/W of all vertices

    FogTable fog_table{};
    float fog_density = 1;
    Colour fog_colour{}, vertex_fog_colour{};

    std::vector<uint32_t> deleted_images;  // keys of the textures to delete before `new_images` are added
    std::vector<std::shared_ptr<const PmxImage>> new_images;
};

}  // namespace ivra::pmx1
