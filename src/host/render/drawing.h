// The interface between all drawing code and the graphics card. OpenGL and Vulkan both implement it, and draw
// the same pictures.
//
// All drawing happens in passes. begin_pass() gets the pictures to draw into. Each draw() gets a Pipeline: a
// shader program with its blending, depth test and so on. Textures, uniform blocks and buffers are bound to
// numbered slots, where the shaders find them (host/shaders/prelude.glsl):
//
//     drawing.write_buffer(blocks, bytes_of_all_draws);
//     drawing.begin_pass({.colour = {picture, LoadOp::Clear}});
//     drawing.bind_texture(0, layer, nearest);
//     drawing.bind_uniform_block(0, blocks, 256, sizeof(Values));
//     drawing.draw(pipeline, 0, 3);
//     drawing.end_pass();
//
// Textures, buffers and programs can only be made, written, copied and forgotten between passes. So write the
// uniform blocks of the whole frame into one buffer first. Then bind each draw's block by its offset in that
// buffer.
//
// A binding lasts until it is replaced, even in later passes, and repeating it costs nothing. Call all
// functions on the drawing thread. Put textures, buffers and programs into an Owned (host/render/owned.h),
// which frees them automatically.
//
// In a picture, row 0 is the bottom row. In the window, row 0 is the top row.
//
// If the card fails, Ivra prints which step failed, and exits. If a player's own filter fails, Ivra only
// drops the filter.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace ivra {

enum class HostTexture : uint32_t { None };
enum class HostSampler : uint32_t { None };
enum class HostBuffer : uint32_t { None };
enum class HostProgram : uint32_t { None };

// --- Pictures and textures

enum class TexelFormat : uint8_t {
    Rgb5A1,   // 16 bits, red lowest, alpha highest
    Rgba4,    // 16 bits, red lowest
    La8,      // luminance, then alpha; read as (L, L, L, A)
    Rgb10A2,  // 32 bits, red lowest
    Rgba8,
    Rg32F,
    Rgba32F,
    R8U,  // shaders read U formats as whole numbers, not as fractions
    R16U,
    R32U,
    Rg32U,
    Depth24,
    Depth32F
};

// One level of a texture. A list of levels begins with the largest.
struct TextureLevel {
    // If the level is a part of a larger picture, this is the first texel of the larger picture.
    const void* texels = nullptr;
    uint32_t row_length = 0;                  // width of the larger picture; 0 if there is no larger picture
    uint32_t skip_pixels = 0, skip_rows = 0;  // the level's position in the larger picture
    uint32_t width = 0, height = 0;
};

// The border of ClampToBorder is transparent black.
enum class Wrap : uint8_t { ClampToEdge, Repeat, MirroredRepeat, ClampToBorder };
enum class Filter : uint8_t { Nearest, Linear, Trilinear };  // only Trilinear mixes levels

struct SamplerDesc {
    Wrap wrap_s = Wrap::ClampToEdge, wrap_t = Wrap::ClampToEdge;
    Filter filter = Filter::Nearest;
    // If true, the Nearest and Linear filters use the level that best fits the drawn size. If false, they
    // always use the first level.
    bool nearest_level = false;
    float lod_bias = 0;
    uint32_t anisotropy = 1;

    bool operator==(const SamplerDesc&) const = default;
};

struct Area {
    int32_t x = 0, y = 0, width = 0, height = 0;

    bool operator==(const Area&) const = default;
};

// --- Pipelines

// The shaders are files in host/shaders/, such as "mesh.frag". Tests can pass a shader's source code instead
// of a file name. The source code must contain a line break.
struct ProgramText {
    std::string name = {};     // the program's name in the cache of compiled programs
    std::string defines = {};  // whole lines that are put before each shader's text
    std::string vertex = {}, fragment = {}, geometry = {};
};

enum class VertexFormat : uint8_t { Float2, Float3, Float4, UInt2, Byte4Normalized };
struct VertexAttribute {
    uint8_t location;
    VertexFormat format;
    uint16_t offset;
};
struct VertexLayout {  // must be a constant, because pipelines compare its address
    uint32_t stride;
    std::span<const VertexAttribute> attributes;
};

enum class Factor : uint8_t {
    Zero,
    One,
    SourceColour,
    OneMinusSourceColour,
    SourceAlpha,
    OneMinusSourceAlpha,
    TargetColour,
    OneMinusTargetColour,
    TargetAlpha,
    OneMinusTargetAlpha
};
// How a drawn pixel is mixed with the pixel that it covers. Colours and alphas have separate factors.
struct Blending {
    Factor source = Factor::One, target = Factor::Zero;
    Factor source_alpha = Factor::One, target_alpha = Factor::Zero;

    bool operator==(const Blending&) const = default;
};

// Which fragments are drawn. With Less, for example, a fragment is drawn if its depth is less than the stored
// depth. With Off, all fragments are drawn, and no depths are written.
enum class DepthTest : uint8_t {
    Off,
    Never,
    Less,
    Equal,
    LessOrEqual,
    Greater,
    NotEqual,
    GreaterOrEqual,
    Always
};

struct Pipeline {
    HostProgram program = HostProgram::None;
    const VertexLayout* vertices = nullptr;  // null if the shader computes them from VERTEX_NUMBER
    bool strip = false;                      // a triangle strip, not separate triangles
    Blending blending = {};                  // for Pass::colour; Pass::second_colour is never blended
    DepthTest depth_test = DepthTest::Off;
    bool depth_write = false;
    bool cull_back = false;
    bool front_clockwise = false;
    bool write_colour = true;  // into Pass::colour; second_colour is always written
    bool write_alpha = true;

    bool operator==(const Pipeline&) const = default;
};

// --- Passes

enum class LoadOp : uint8_t { Load, Clear, DontCare };  // use DontCare if the pass draws every pixel

struct Target {
    HostTexture picture = HostTexture::None;
    LoadOp load_op = LoadOp::Load;
    std::array<float, 4> clear{};  // the colour for LoadOp::Clear
};
struct DepthTarget {
    HostTexture picture = HostTexture::None;
    LoadOp load_op = LoadOp::Load;
    float clear = 1;
    bool keep = true;  // set this to false if the depths are not needed after the pass
};
struct Pass {  // all pictures of a pass must have the same size
    Target colour = {}, second_colour = {};
    DepthTarget depth = {};
};

enum class BufferUse : uint8_t { Vertices, Indices, Blocks, Storage };

class Drawing {
public:
    // The number of slots of each kind. Every card has at least this many.
    static constexpr uint32_t texture_slots = 16, uniform_block_slots = 8, storage_slots = 4, image_slots = 4;

    virtual ~Drawing() = default;

    // --- What the card can do
    // True if shaders can write to storage buffers and images. OpenGL needs version 4.3 for this.
    virtual bool has_fragment_lists() const = 0;
    virtual uint32_t max_texture_size() const = 0;
    virtual uint32_t max_storage_bytes() const = 0;        // size of the largest possible storage buffer
    virtual uint32_t uniform_block_alignment() const = 0;  // block offsets must be multiples of this

    // --- Textures. A picture is a texture of one level that can be drawn into.
    // make_texture() accepts Rgb5A1, Rgba4, La8, Rgb10A2, Rgba8, R8U and R16U. make_picture() accepts
    // Rgba8, Rg32F, Rgba32F, R32U, Rg32U, Depth24 and Depth32F.
    virtual HostTexture make_texture(TexelFormat format, std::span<const TextureLevel> levels) = 0;
    HostTexture make_texture(TexelFormat format, uint32_t width, uint32_t height, const void* texels) {
        const TextureLevel level = {.texels = texels, .width = width, .height = height};
        return make_texture(format, {&level, 1});
    }
    virtual HostTexture make_picture(TexelFormat format, uint32_t width, uint32_t height) = 0;
    // Makes a picture for a player's filter. Returns None if the card has no room.
    virtual HostTexture make_filter_picture(TexelFormat format, uint32_t width, uint32_t height) = 0;
    virtual void write_texture(HostTexture texture, const void* texels) = 0;  // replaces the first level
    virtual void forget_textures(std::span<const HostTexture> textures) = 0;
    virtual HostSampler make_sampler(const SamplerDesc& desc) = 0;
    virtual void forget_sampler(HostSampler sampler) = 0;
    // If the areas differ in size, `filter` decides how the copy is scaled. Depths can only be copied to a
    // picture of the same format.
    virtual void copy_picture(HostTexture from, const Area& from_area, HostTexture to, const Area& to_area,
                              Filter filter = Filter::Nearest) = 0;
    // Returns four bytes per pixel: red, green, blue and alpha. The bottom row comes first. Waits for the
    // card. Cannot read integer formats or depths.
    virtual std::vector<uint8_t> read_picture(HostTexture picture) = 0;

    // --- Buffers
    virtual HostBuffer make_buffer(BufferUse use, size_t bytes) = 0;
    // Replaces the buffer's contents. The new contents can have another size. Earlier draws still use the old
    // contents.
    virtual void write_buffer(HostBuffer buffer, std::span<const uint8_t> bytes) = 0;
    virtual void forget_buffer(HostBuffer buffer) = 0;
    // Call this after a pass whose shaders write to buffers or images, and before a pass that reads them.
    virtual void storage_barrier() = 0;
    // Starts to read a number from a storage buffer while the card goes on drawing. Returns an id for
    // readback_result().
    virtual uint32_t request_readback(HostBuffer buffer, size_t offset) = 0;
    // Waits until the number has been read, and returns it. Frees the readback's id.
    virtual uint32_t readback_result(uint32_t readback) = 0;

    // --- Programs
    virtual void set_program_cache(const std::string& folder) = 0;  // an empty `folder` turns the cache off
    virtual HostProgram make_program(const ProgramText& text) = 0;
    // Makes a program from a player's filter. Its uniforms are outside any uniform block. "VertexCoord" is
    // attribute 0, "TexCoord" is 1. Prints an error line and returns None if the card refuses the shaders.
    virtual HostProgram make_filter_program(const std::string& name, const std::string& vertex,
                                            const std::string& fragment) = 0;
    // Sets a uniform: up to four numbers, a matrix of 16 numbers, or one whole number, such as a texture's
    // slot. False if the uniform has another type. Uniforms that the program lacks are ignored.
    virtual bool set_uniform(HostProgram program, const std::string& name, std::span<const float> values) = 0;
    virtual bool set_uniform(HostProgram program, const std::string& name, int32_t value) = 0;
    virtual bool has_uniform(HostProgram program, const std::string& name) const = 0;
    virtual void forget_program(HostProgram program) = 0;
    virtual uint32_t programs_read_back() const = 0;  // programs loaded from the cache
    virtual uint32_t programs_compiled() const = 0;

    // --- Passes
    virtual void begin_pass(const Pass& pass) = 0;
    virtual void begin_window_pass(uint32_t width, uint32_t height, LoadOp load_op) = 0;  // clears to black
    virtual void end_pass() = 0;
    virtual void set_viewport(const Area& area) = 0;  // a new pass resets this to the whole picture
    virtual void set_scissor(const std::optional<Area>& area) = 0;
    virtual void clear(const Area& area, const std::array<float, 4>& colour) = 0;  // clears Pass::colour

    // With HostSampler::None, the shader gets the nearest texel, clamped to the edge.
    virtual void bind_texture(uint32_t slot, HostTexture texture, HostSampler sampler) = 0;
    // `bytes` must be at most 16,384, and `offset` must be a multiple of uniform_block_alignment().
    virtual void bind_uniform_block(uint32_t slot, HostBuffer buffer, size_t offset, size_t bytes) = 0;
    virtual void bind_storage(uint32_t slot, HostBuffer buffer) = 0;
    virtual void bind_image(uint32_t slot, HostTexture picture) = 0;
    virtual void bind_vertices(HostBuffer vertices, HostBuffer indices) = 0;

    virtual void draw(const Pipeline& pipeline, uint32_t first, uint32_t count) = 0;
    // Indices have 32 bits. In the shaders, INSTANCE_NUMBER is the number of the instance that is drawn.
    virtual void draw_indexed(const Pipeline& pipeline, uint32_t first_index, uint32_t count,
                              uint32_t instances = 1) = 0;

    // Between these calls, the card checks whether any sample is drawn. Only use this on cards without
    // fragment lists.
    virtual void begin_occlusion_query() = 0;
    virtual uint32_t end_occlusion_query() = 0;           // returns the query's id
    virtual bool any_samples_passed(uint32_t query) = 0;  // waits for the card, and frees the id
    // If the query found no samples, the card skips all drawing and clearing, even LoadOp::Clear, until the
    // next call of this function. Without a query, nothing is skipped.
    virtual void draw_only_if_passed(std::optional<uint32_t> query) = 0;

    // --- Time stamps, which measure how long the card takes
    virtual bool has_stamps() const = 0;
    virtual uint32_t make_stamp() = 0;
    virtual bool stamp_ready(uint32_t stamp) = 0;
    virtual uint64_t stamp_time(uint32_t stamp) = 0;  // nanoseconds
    virtual void forget_stamp(uint32_t stamp) = 0;
    virtual void flush() = 0;

    virtual void check_errors(const char* step) = 0;  // ends Ivra if the card has reported an error
    // True if the card has reported an error since the last check. Unlike check_errors(), this does not end
    // Ivra. Use it for filters, because Ivra can go on without a filter.
    virtual bool take_errors() = 0;
};

}  // namespace ivra
