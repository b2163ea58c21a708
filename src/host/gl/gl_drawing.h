// Draws through OpenGL 4.3, or through 4.1 without storage buffers and images.
#pragma once

#include <map>
#include <unordered_map>

#include "host/gl/card.h"
#include "host/gl/object.h"
#include "host/gl/program_store.h"
#include "host/gl/state.h"
#include "host/render/drawing.h"

namespace ivra {

// Keeps every OpenGL object in a map under its OpenGL number and gives that number to callers as
// the handle. Work on buffers and the making of filter programs must happen outside a pass, which
// between_passes() enforces. Framebuffers and vertex arrays are made from combinations of other
// objects, so they are cached under those combinations.
class GlDrawing final : public Drawing {
public:
    // `card` and `state` belong to the context, which must be current whenever this object is made, used or
    // destroyed.
    GlDrawing(const GlCard& card, GlState& state);
    ~GlDrawing() override;

    bool has_fragment_lists() const override { return card_.fragment_lists; }
    uint32_t max_texture_size() const override { return card_.largest_texture; }
    // 0 without storage buffers.
    uint32_t max_storage_bytes() const override { return card_.largest_storage; }
    // Offsets for bind_uniform_block() must be multiples of this. With 256, for example, blocks
    // can start at 0, 256 or 512.
    uint32_t uniform_block_alignment() const override { return card_.uniform_block_alignment; }

    // --- textures.cpp
    HostTexture make_texture(TexelFormat format, std::span<const TextureLevel> levels) override;
    HostTexture make_picture(TexelFormat format, uint32_t width, uint32_t height) override;
    HostTexture make_filter_picture(TexelFormat format, uint32_t width, uint32_t height) override;
    void write_texture(HostTexture texture, const void* texels) override;
    void forget_textures(std::span<const HostTexture> textures) override;
    HostSampler make_sampler(const SamplerDesc& desc) override;
    void forget_sampler(HostSampler sampler) override;
    void copy_picture(HostTexture from, const Area& from_area, HostTexture to, const Area& to_area,
                      Filter filter) override;
    std::vector<uint8_t> read_picture(HostTexture picture) override;

    // --- buffers.cpp
    HostBuffer make_buffer(BufferUse use, size_t bytes) override;
    // Replaces the whole contents, even if `bytes` is shorter than the last write. A storage
    // buffer takes exactly the new size, while other buffers never shrink.
    void write_buffer(HostBuffer buffer, std::span<const uint8_t> bytes) override;
    // Ignores a handle of 0.
    void forget_buffer(HostBuffer buffer) override;
    void storage_barrier() override;
    // Queues a copy of one uint32_t, `offset` bytes into the buffer, and returns at once. Pass the
    // id to readback_result() to get the number.
    uint32_t request_readback(HostBuffer buffer, size_t offset) override;
    // Blocks until the card has made the copy. Call it once for each request, because it releases
    // the id.
    uint32_t readback_result(uint32_t readback) override;

    // --- programs.cpp
    void set_program_cache(const std::string& folder) override { store_.set_folder(folder); }
    HostProgram make_program(const ProgramText& text) override;
    void forget_program(HostProgram program) override;
    uint32_t programs_read_back() const override { return store_.from_cache(); }
    uint32_t programs_compiled() const override { return store_.compiled(); }

    // --- filter_programs.cpp
    HostProgram make_filter_program(const std::string& name, const std::string& vertex,
                                    const std::string& fragment) override;
    // A name that the program does not have counts as success, since linkers drop unused uniforms.
    // The result is false only if the uniform exists but the number of floats is wrong, such as
    // three values for a vec4.
    bool set_uniform(HostProgram program, const std::string& name, std::span<const float> values) override;
    // Accepts int, bool and sampler2D uniforms. For a sampler, the value is the texture's slot.
    bool set_uniform(HostProgram program, const std::string& name, int32_t value) override;
    bool has_uniform(HostProgram program, const std::string& name) const override;

    // --- passes.cpp
    void begin_pass(const Pass& pass) override;
    void begin_window_pass(uint32_t width, uint32_t height, LoadOp load_op) override;
    void end_pass() override;
    void set_viewport(const Area& area) override;
    void set_scissor(const std::optional<Area>& area) override;
    void clear(const Area& area, const std::array<float, 4>& colour) override;
    void bind_texture(uint32_t slot, HostTexture texture, HostSampler sampler) override;
    void bind_uniform_block(uint32_t slot, HostBuffer buffer, size_t offset, size_t bytes) override;
    void bind_storage(uint32_t slot, HostBuffer buffer) override;
    void bind_image(uint32_t slot, HostTexture picture) override;
    void bind_vertices(HostBuffer vertices, HostBuffer indices) override;
    void draw(const Pipeline& pipeline, uint32_t first, uint32_t count) override;
    void draw_indexed(const Pipeline& pipeline, uint32_t first_index, uint32_t count,
                      uint32_t instances) override;

    // --- queries.cpp
    void begin_occlusion_query() override;
    uint32_t end_occlusion_query() override;
    bool any_samples_passed(uint32_t query) override;
    void draw_only_if_passed(std::optional<uint32_t> query) override;
    bool has_stamps() const override;
    uint32_t make_stamp() override;
    bool stamp_ready(uint32_t stamp) override;
    uint64_t stamp_time(uint32_t stamp) override;
    void forget_stamp(uint32_t stamp) override;
    void flush() override;
    void check_errors(const char* step) override;
    bool take_errors() override;

private:
    struct Texture {
        GlTexture object;
        TexelFormat format;
        uint32_t width, height;
    };
    // `bytes` is the allocated size, which can be larger than the last write unless this is a
    // storage buffer.
    struct Buffer {
        GlBuffer object;
        BufferUse use;
        size_t bytes;
    };
    // Stored when the filter is linked, so that set_uniform() can check the type without asking
    // OpenGL.
    struct Uniform {
        GLint location;
        GLenum type;
    };
    struct Program {
        GlProgram object;
        std::unordered_map<std::string, Uniform> uniforms;  // empty except for filters
    };
    // One place for a number on its way back from the card. It is reused after readback_result(),
    // together with its buffer and mapping.
    struct Readback {
        GlBuffer copy;
        const uint32_t* mapped = nullptr;  // null if buffers cannot stay mapped
        // Set from request_readback() until readback_result(), otherwise null.
        GLsync done = nullptr;
    };
    // Queries are reused, but only for the same purpose.
    struct Queries {
        std::vector<GlQuery> all;
        std::vector<GLuint> free;
        GLuint take();
    };
    using Targets = std::array<GLuint, 3>;  // first and second colour, depth
    struct Vertices {                       // what a vertex array is made of
        const VertexLayout* layout = nullptr;
        GLuint vertices = 0, indices = 0;
        // Gives std::map its order. Layouts are compared by address and not by content, so a
        // layout must stay alive and unchanged while an array made from it is cached.
        auto operator<=>(const Vertices&) const = default;
    };

    const Texture& texture(HostTexture handle) const;
    // Null if the program or the name is unknown. The pointer is valid only as long as the program
    // is kept.
    const Uniform* uniform(HostProgram program, const std::string& name) const;  // only for filters
    HostTexture keep_texture(TexelFormat format, std::span<const TextureLevel> levels);
    GLuint framebuffer(const Targets& targets);
    void begin_drawing(GLuint framebuffer, uint32_t width, uint32_t height, bool window);
    void begin_target(GLint index, const Target& target);
    Area rows_from_bottom(const Area& area) const;
    void prepare_draw(const Pipeline& pipeline);
    // Makes the array on first use and leaves it bound then, but does not bind one that it finds
    // in the cache.
    GLuint vertex_array(const Vertices& vertices);
    void between_passes(const char* step) const;  // ends the program if a pass is open

    const GlCard& card_;
    // Shared with the other drawings of the context, so what one drawing binds is known to the
    // next.
    GlState& state_;
    GlProgramStore store_;

    // The GLuint keys are OpenGL's numbers for the objects. The handles that callers get have the same
    // values.
    std::unordered_map<GLuint, Texture> textures_;
    std::unordered_map<GLuint, GlSampler> samplers_;
    std::unordered_map<GLuint, Buffer> buffers_;
    // A filter's program is added only after it has passed all checks, so a refused one never gets
    // a handle.
    std::unordered_map<GLuint, Program> programs_;
    std::map<Targets, GlFramebuffer> framebuffers_;
    // forget_buffer() must erase the entries that use its buffer before OpenGL can give out the
    // same number again.
    std::map<Vertices, GlVertexArray> vertex_arrays_;

    // Ids are indices into this list, so elements must not be removed or reordered. It grows only
    // when no free one is left.
    std::vector<Readback> readbacks_;
    std::vector<uint32_t> free_readbacks_;
    Queries occlusion_queries_, stamps_;
    GLuint occlusion_query_ = 0;  // the query that is running
    bool draws_conditionally_ = false;

    struct {
        bool open = false, window = false, drop_depth = false;
        uint32_t width = 0, height = 0;
    } pass_;
    GLuint vertices_ = 0, indices_ = 0;  // the buffers that were passed to bind_vertices()
    // forget_buffer() resets this and the array below, because that array may have been built from
    // the deleted buffer.
    Vertices last_vertices_;             // the vertices of the last draw
    GLuint last_vertex_array_ = 0;
};

}  // namespace ivra
