// Sets the state of the OpenGL context, and skips calls that would change nothing. Other code must use these
// functions instead of OpenGL's own. It need not restore anything afterwards.
#pragma once

#include <array>
#include <optional>

#include "host/gl/object.h"
#include "host/render/drawing.h"

namespace ivra {

class GlState {
public:
    GlState();  // the context must be new and current

    void draw_into(GLuint framebuffer);
    void read_from(GLuint framebuffer);
    void set_viewport(const Area& area);  // row 0 is at the bottom, as everywhere in OpenGL
    void set_scissor(const std::optional<Area>& area);
    const std::optional<Area>& scissor() const { return scissor_; }

    void bind_vertices(GLuint vertex_array);
    void bind_texture(uint32_t slot, GLuint texture, GLuint sampler);
    void bind_uniform_block(uint32_t slot, GLuint buffer, size_t offset, size_t bytes);
    void bind_storage(uint32_t slot, GLuint buffer);
    void bind_image(uint32_t slot, GLuint texture);

    void set_pipeline(const Pipeline& pipeline);  // sets everything in the pipeline except the vertices
    void open_masks();                            // enables writing to colour and depth, for clearing

    // Bind an object for writing or reading. The objects in the shaders' slots stay bound.
    void edit_texture(GLuint texture);  // GL_TEXTURE_2D
    void edit_buffer(GLuint buffer);    // GL_COPY_WRITE_BUFFER

    void forget(GlKind kind, GLuint name);  // call this before deleting an object

private:
    struct Block {
        GLuint buffer = 0;
        size_t offset = 0, bytes = 0;
        bool operator==(const Block&) const = default;
    };

    void choose_unit(uint32_t unit);
    void set_blending(const Blending& blending);
    void set_depth(DepthTest test, bool write);
    void set_colour_mask(bool colour, bool alpha);

    GLuint drawn_into_ = 0, read_from_ = 0, vertex_array_ = 0, edited_buffer_ = 0;
    Area viewport_;
    std::optional<Area> scissor_;
    Area scissor_box_;

    uint32_t unit_ = 0;
    std::array<GLuint, Drawing::texture_slots + 1> textures_{};  // the last entry is for edit_texture()
    std::array<GLuint, Drawing::texture_slots> samplers_{};
    std::array<Block, Drawing::uniform_block_slots> blocks_{};
    std::array<GLuint, Drawing::storage_slots> storages_{};
    std::array<GLuint, Drawing::image_slots> images_{};

    // The pipeline that was set last; empty if the context no longer matches it. The members below hold the
    // context's current settings.
    std::optional<Pipeline> pipeline_;
    GLuint program_ = 0;
    Blending blending_;
    DepthTest depth_test_ = DepthTest::Off;
    bool depth_write_ = true, cull_back_ = false, front_clockwise_ = false;
    bool write_colour_ = true, write_alpha_ = true;
};

}  // namespace ivra
