// Everything that the Hikaru's graphics chips draw in one picture. It consists of meshes of triangles, and of
// the viewports, materials and other state that the meshes refer to by index. Meshes are sorted by the
// viewport's group and by polygon type. The renderer draws a list when the command processor has finished it.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "machine/frame_inputs.h"

namespace ivra::hikaru {

enum class PolygonType : uint8_t {
    Invalid0,
    Opaque,
    ShadowA,
    ShadowB,
    Transparent,  // each pixel is drawn either fully or not at all
    Background,
    Translucent,
    Invalid7
};

struct Viewport {
    enum Set : uint32_t { ClipZ = 1, ClipXY = 2, Depth = 4, DepthQueue = 8, Ambient = 16, ClearColour = 32 };

    std::array<float, 4> clip{};    // x0, x1, y0, y1
    float clip_f = 0;               // horizontal focal length
    float clip_n = 0;               // near distance
    float clip_f2 = 0;              // vertical focal length
    std::array<float, 2> offset{};  // the projection's centre, in pixels
    std::array<float, 2> depth_range{};
    float queue_p = 0, queue_q = 0;
    std::array<uint8_t, 4> queue_mask{};
    uint32_t depth_func = 0;  // despite its name, the group (0 to 7) of the meshes drawn with this viewport
    uint32_t queue_type = 0;
    uint32_t queue_behind = 0;
    uint32_t queue_bit16 = 0;
    std::array<uint8_t, 4> clear_colour{};
    std::array<uint16_t, 3> ambient{};
    uint16_t unused = 0;  // always 0, so that equal viewports have equal bytes
    uint32_t set_flags = 0;

    bool operator==(const Viewport&) const = default;
};
static_assert(sizeof(Viewport) == 88);

// Rows 0 to 2 are the rotated axes, and row 3 is their origin.
struct Modelview {
    std::array<std::array<float, 4>, 4> rows{};

    bool operator==(const Modelview&) const = default;
};

struct Material {
    std::array<uint8_t, 3> diffuse{};
    std::array<uint8_t, 3> ambient{};
    std::array<uint8_t, 3> specular{};
    uint8_t shininess = 0;
    std::array<uint16_t, 3> extra{};
    uint32_t word_081 = 0;
    uint32_t word_881 = 0;  // flags
    uint32_t word_A81 = 0;  // blending
    uint32_t word_C81 = 0;
    uint32_t set_flags = 0;  // a bit for each value that was set; `specular` and `shininess` share a bit

    bool operator==(const Material&) const = default;
};
static_assert(sizeof(Material) == 36);

// A rectangle in a bank of texture memory, in texels. A bank is 2048 texels wide and 1024 texels high.
struct TexelArea {
    static constexpr uint32_t bank_width = 2048, bank_height = 1024;

    uint32_t bank = 0;
    uint32_t x = 0, y = 0;
    uint32_t width = 0, height = 0;

    bool is_in_bank() const { return x + width <= bank_width && y + height <= bank_height; }
    // Returns the texture's next smaller mipmap level, which is in the other bank. After a level at (0, 0),
    // the next levels are at (1024, 512), (1536, 768), (1792, 896) and so on.
    TexelArea next_level() const {
        return {bank ^ 1, x + (bank_width - x) / 2, y + (bank_height - y) / 2, std::max(width / 2, 1U),
                std::max(height / 2, 1U)};
    }
};

// Where a texture lies in texture memory, and how it is read.
struct Texhead {
    static constexpr uint32_t i4 = 2;  // the format with 2 by 2 texels in a word
    // Texture memory consists of slots of 16 by 16 texels. These are the numbers of the top left slot.
    static constexpr uint32_t first_column = 0x80, first_row = 0xC0;

    uint32_t word_0C1 = 0;  // filter and level bias
    uint32_t word_2C1 = 0;  // format, size and wrapping
    uint32_t word_4C1 = 0;  // bank and slot
    uint32_t set_flags = 0;

    uint32_t format() const { return word_2C1 >> 26 & 7; }
    uint32_t slot_x() const { return word_4C1 >> 16 & 0xFF; }
    uint32_t slot_y() const { return word_4C1 >> 24; }
    bool has_slot() const { return slot_x() >= first_column && slot_y() >= first_row; }  // false: no texture
    TexelArea first_level() const {
        return {word_4C1 >> 12 & 1, (slot_x() - first_column) * 16, (slot_y() - first_row) * 16,
                16u << (word_2C1 >> 16 & 7), 16u << (word_2C1 >> 19 & 7)};
    }

    bool operator==(const Texhead&) const = default;
};

struct Light {
    enum Flag : uint32_t {
        AttenuationSet = 1 << 0,
        DiffuseSet = 1 << 1,
        ConeSet = 1 << 2,
        PositionSet = 1 << 3,
        DirectionSet = 1 << 4,
        SpotSet = 1 << 12,
        ConeOn = 1 << 13
    };

    std::array<float, 3> position{};
    std::array<float, 3> direction{};
    std::array<float, 2> attenuation{};
    std::array<uint16_t, 3> diffuse{};
    uint16_t unused = 0;  // always 0
    std::array<float, 3> spot{};
    std::array<float, 2> cone{};  // cosine of the outer angle, sharpness
    uint32_t flags = 0;

    uint32_t attenuation_type() const { return flags >> 5 & 3; }
    uint32_t ambient_index() const { return flags >> 7 & 0xF; }
    bool operator==(const Light&) const = default;
};

struct LightSet {
    std::array<Light, 4> lights{};
    // Bit 0 is set if `lights` is valid. Bits 1 to 4 switch off lights 0 to 3.
    uint32_t valid_mask = 0;

    uint32_t lights_off() const { return valid_mask >> 1 & 0xF; }
    bool operator==(const LightSet&) const = default;
};

// A copy of the chips' light table, made when a light set is added to the display list. Each light has eight
// numbers of 32 bits. Each number is split into two halves, with the upper half first.
using LightTable = std::array<std::array<uint16_t, 16>, 4>;

// The graphics card reads vertices in this layout.
struct Vertex {
    std::array<float, 3> position{};
    std::array<uint8_t, 3> diffuse{};
    uint8_t alpha = 0;
    std::array<float, 3> normal{};
    std::array<float, 3> extra{};
    std::array<float, 2> texcoord{};
    std::array<uint8_t, 3> specular{};
    uint8_t shininess = 0;
    std::array<uint8_t, 3> ambient{};
    uint8_t bits = 0;  // bit 0: uses the second modelview; bit 6: not rotated; bit 7: not moved
};
static_assert(sizeof(Vertex) == 56);

struct Mesh {
    uint32_t first_index = 0;
    uint32_t triangles = 0;
    uint32_t open_address = 0;   // the address of the command that opened the mesh
    uint32_t close_address = 0;  // the address of the command that closed the mesh
    // The state that the triangles are drawn with: indices into the list's tables.
    uint32_t viewport = 0;
    uint32_t modelview = 0;
    uint32_t projection = 0;  // despite its name, the index of a second modelview, which some vertices use
    uint32_t instances = 1;   // how many copies are drawn, each with the next modelview in the list
    uint32_t material = 0;
    uint32_t texhead = 0;
    uint32_t lightset = 0;
    float depth_bias = 0;
    uint32_t pattern = 0;
    float alpha = 0;
    uint32_t serial = 0;
    uint32_t polygon_type = 0;
};

struct DisplayList {
    static constexpr uint32_t groups = 8, polygon_types = 8;

    std::vector<Viewport> viewports;
    std::vector<Modelview> modelviews;
    std::vector<Material> materials;
    std::vector<Texhead> texheads;
    std::vector<LightSet> lightsets;
    std::vector<LightTable> light_tables;  // one for each light set
    std::array<std::vector<Mesh>, groups * polygon_types> meshes;
    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;  // three for each triangle
    uint32_t mesh_count = 0;

    const std::vector<Mesh>& meshes_of(uint32_t group, PolygonType type) const {
        return meshes[group * polygon_types + static_cast<uint32_t>(type)];
    }
    void clear();  // empties the vectors, but keeps their memory
};

}  // namespace ivra::hikaru
