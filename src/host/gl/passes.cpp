/*
 * Runs passes and the draws within them on top of GlState. begin_pass() or begin_window_pass()
 * binds a framebuffer, resets viewport, scissor and masks, and clears; draws follow, and
 * end_pass() empties the record in `pass_`. Framebuffers and vertex arrays are looked up by what
 * they consist of and kept for later draws. Bindings go through `state_`, so that its record keeps
 * matching the context.
 */
#include <algorithm>

#include "host/gl/gl_drawing.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

GlDrawing::GlDrawing(const GlCard& card, GlState& state) : card_(card), state_(state) {}

// This body runs before the members are destroyed, so the names are still valid when `state_`
// forgets them. `state_` is only a reference, so it must outlive this object. Sync objects have no
// owner class and are deleted by hand.
GlDrawing::~GlDrawing() {
    for (const auto& [name, texture] : textures_) state_.forget(GlKind::Texture, name);
    for (const auto& [name, sampler] : samplers_) state_.forget(GlKind::Sampler, name);
    for (const auto& [name, buffer] : buffers_) state_.forget(GlKind::Buffer, name);
    for (const auto& [name, program] : programs_) state_.forget(GlKind::Program, name);
    for (const Readback& readback : readbacks_) {
        state_.forget(GlKind::Buffer, readback.copy.name());
        if (readback.done) glDeleteSync(readback.done);
    }
    for (const auto& [key, framebuffer] : framebuffers_)
        state_.forget(GlKind::Framebuffer, framebuffer.name());
    for (const auto& [key, array] : vertex_arrays_) state_.forget(GlKind::VertexArray, array.name());
}

// Guards steps that must not happen while a pass is open. An open pass makes this a fatal error
// that names the step.
void GlDrawing::between_passes(const char* step) const {
    if (pass_.open) renderer_fatal("%s within a pass", step);
}

// Finds the framebuffer for three texture names, in the order colour, second colour, depth, and
// makes it on first use. A name of 0 leaves that place empty. An entry is valid only while its
// textures exist, because OpenGL can hand out a deleted name again.
GLuint GlDrawing::framebuffer(const Targets& targets) {
    if (const auto found = framebuffers_.find(targets); found != framebuffers_.end())
        return found->second.name();
    const GLuint name = framebuffers_.try_emplace(targets).first->second.name();
    // The attachment calls below act on the bound draw framebuffer, so the new one must be bound
    // first.
    state_.draw_into(name);
    constexpr std::array<GLenum, 3> points = {GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1,
                                              GL_DEPTH_ATTACHMENT};
    for (size_t i = 0; i < targets.size(); ++i)
        if (targets[i]) glFramebufferTexture(GL_DRAW_FRAMEBUFFER, points[i], targets[i], 0);
    // Shader output i goes to entry i, and GL_NONE discards it. For example, targets {5, 0, 9}
    // give {GL_COLOR_ATTACHMENT0, GL_NONE}.
    const GLenum drawn[] = {targets[0] ? points[0] : GL_NONE, targets[1] ? points[1] : GL_NONE};
    glDrawBuffers(2, drawn);
    // glReadBuffer() acts on the read framebuffer, hence this second binding. Without a first
    // colour the read buffer becomes GL_NONE, since the default would name an attachment that does
    // not exist.
    state_.read_from(name);
    glReadBuffer(drawn[0]);
    if (glCheckFramebufferStatus(GL_DRAW_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        renderer_fatal("a framebuffer is not complete");
    return name;
}

// Opens the pass and prepares the target for the clears that the callers issue next. Clears obey
// the scissor and the write masks, so both must be opened before them. Assigning the whole of
// `pass_` also resets the fields not named here.
void GlDrawing::begin_drawing(GLuint framebuffer, uint32_t width, uint32_t height, bool window) {
    pass_ = {.open = true, .window = window, .width = width, .height = height};
    state_.draw_into(framebuffer);
    state_.set_viewport({0, 0, static_cast<int32_t>(width), static_cast<int32_t>(height)});
    state_.set_scissor({});
    state_.open_masks();
}

// Applies the load operation to one colour target; `index` is its place among the draw buffers. A
// load operation other than Clear and DontCare leaves the contents as they are, and so does
// DontCare on a card without invalidation.
void GlDrawing::begin_target(GLint index, const Target& target) {
    if (target.picture == HostTexture::None) return;
    if (target.load_op == LoadOp::Clear) {
        const TexelFormat format = texture(target.picture).format;
        // OpenGL needs the unsigned clear call for unsigned integer formats. The test relies on
        // the order of TexelFormat: each format declared from R8U to Rg32U counts as one. A clear
        // value of 3.0 is then written as 3.
        if (format >= TexelFormat::R8U && format <= TexelFormat::Rg32U) {
            std::array<GLuint, 4> numbers;
            std::ranges::transform(target.clear, numbers.begin(),
                                   [](float value) { return static_cast<GLuint>(value); });
            glClearBufferuiv(GL_COLOR, index, numbers.data());
        } else {
            glClearBufferfv(GL_COLOR, index, target.clear.data());
        }
    } else if (target.load_op == LoadOp::DontCare && card_.invalidation) {
        const GLenum attachment = GL_COLOR_ATTACHMENT0 + static_cast<GLenum>(index);
        glInvalidateFramebuffer(GL_DRAW_FRAMEBUFFER, 1, &attachment);
    }
}

// Takes the size from the first colour picture, or from the depth picture if there is none. The
// second colour is never asked for its size, so one of the other two must be present.
void GlDrawing::begin_pass(const Pass& pass) {
    between_passes("beginning a pass");
    const auto name = [](HostTexture picture) { return static_cast<GLuint>(picture); };
    const bool coloured = pass.colour.picture != HostTexture::None;
    const Texture& size = texture(coloured ? pass.colour.picture : pass.depth.picture);
    begin_drawing(
        framebuffer({name(pass.colour.picture), name(pass.second_colour.picture), name(pass.depth.picture)}),
        size.width, size.height, false);
    begin_target(0, pass.colour);
    begin_target(1, pass.second_colour);
    if (pass.depth.picture == HostTexture::None) return;
    // This has to follow begin_drawing(), which overwrites the whole of `pass_`.
    pass_.drop_depth = !pass.depth.keep;
    constexpr GLenum depth = GL_DEPTH_ATTACHMENT;
    if (pass.depth.load_op == LoadOp::Clear) glClearBufferfv(GL_DEPTH, 0, &pass.depth.clear);
    if (pass.depth.load_op == LoadOp::DontCare && card_.invalidation)
        glInvalidateFramebuffer(GL_DRAW_FRAMEBUFFER, 1, &depth);
}

// Framebuffer 0 is the window itself. It has no Texture entry to take a size from, so the caller
// passes the size.
void GlDrawing::begin_window_pass(uint32_t width, uint32_t height, LoadOp load_op) {
    between_passes("beginning a pass");
    begin_drawing(0, width, height, true);
    constexpr std::array<float, 4> black = {0, 0, 0, 1};
    if (load_op == LoadOp::Clear) glClearBufferfv(GL_COLOR, 0, black.data());
}

// Tells the driver that it may drop the depth values if the pass does not keep them. The call acts
// on the bound draw framebuffer, so the pass's own must still be bound here.
void GlDrawing::end_pass() {
    constexpr GLenum depth = GL_DEPTH_ATTACHMENT;
    if (pass_.drop_depth && card_.invalidation) glInvalidateFramebuffer(GL_DRAW_FRAMEBUFFER, 1, &depth);
    pass_ = {};
}

// Turns an area counted from the top row into one counted from the bottom, for window passes only.
// In a window 720 high, an area with y 10 and height 100 starts at 720 - 10 - 100 = 610.
Area GlDrawing::rows_from_bottom(const Area& area) const {
    if (!pass_.window) return area;
    return {area.x, static_cast<int32_t>(pass_.height) - area.y - area.height, area.width, area.height};
}

void GlDrawing::set_viewport(const Area& area) {
    state_.set_viewport(rows_from_bottom(area));
}

void GlDrawing::set_scissor(const std::optional<Area>& area) {
    state_.set_scissor(area ? std::optional(rows_from_bottom(*area)) : std::nullopt);
}

// Clears a part of the first colour target. The clear call ignores the viewport, so the scissor
// limits it to the area. The old scissor is already in OpenGL's row order, so it is put back
// through `state_` without a second flip.
void GlDrawing::clear(const Area& area, const std::array<float, 4>& colour) {
    const std::optional<Area> scissor = state_.scissor();
    state_.set_scissor(rows_from_bottom(area));
    state_.open_masks();
    glClearBufferfv(GL_COLOR, 0, colour.data());
    state_.set_scissor(scissor);
}

void GlDrawing::bind_texture(uint32_t slot, HostTexture texture, HostSampler sampler) {
    state_.bind_texture(slot, static_cast<GLuint>(texture), static_cast<GLuint>(sampler));
}

void GlDrawing::bind_uniform_block(uint32_t slot, HostBuffer buffer, size_t offset, size_t bytes) {
    state_.bind_uniform_block(slot, static_cast<GLuint>(buffer), offset, bytes);
}

void GlDrawing::bind_storage(uint32_t slot, HostBuffer buffer) {
    state_.bind_storage(slot, static_cast<GLuint>(buffer));
}

void GlDrawing::bind_image(uint32_t slot, HostTexture picture) {
    state_.bind_image(slot, static_cast<GLuint>(picture));
}

// Only remembers the buffers. The vertex array also depends on the pipeline, so prepare_draw()
// chooses it.
void GlDrawing::bind_vertices(HostBuffer vertices, HostBuffer indices) {
    vertices_ = static_cast<GLuint>(vertices);
    indices_ = static_cast<GLuint>(indices);
}

void GlDrawing::prepare_draw(const Pipeline& pipeline) {
    state_.set_pipeline(pipeline);
    // A pipeline without vertices gets buffer 0 in its key, so that a change of the unused buffer
    // does not lead to another vertex array.
    const Vertices vertices = {pipeline.vertices, pipeline.vertices ? vertices_ : 0, indices_};
    // Draws in a row often share their vertices, and then the lookup is skipped. A
    // `last_vertex_array_` of 0 means that nothing is remembered.
    if (!last_vertex_array_ || vertices != last_vertices_) {
        last_vertex_array_ = vertex_array(vertices);
        last_vertices_ = vertices;
    }
    state_.bind_vertices(last_vertex_array_);
}

void GlDrawing::draw(const Pipeline& pipeline, uint32_t first, uint32_t count) {
    prepare_draw(pipeline);
    glDrawArrays(pipeline.strip ? GL_TRIANGLE_STRIP : GL_TRIANGLES, static_cast<GLint>(first),
                 static_cast<GLsizei>(count));
}

void GlDrawing::draw_indexed(const Pipeline& pipeline, uint32_t first_index, uint32_t count,
                             uint32_t instances) {
    prepare_draw(pipeline);
    const GLenum shape = pipeline.strip ? GL_TRIANGLE_STRIP : GL_TRIANGLES;
    // With an index buffer bound, OpenGL takes this pointer as an offset in bytes. A `first_index`
    // of 6 becomes 24.
    const auto* const offset = reinterpret_cast<const void*>(uintptr_t{first_index} * sizeof(uint32_t));
    if (instances == 1)
        glDrawElements(shape, static_cast<GLsizei>(count), GL_UNSIGNED_INT, offset);
    else
        glDrawElementsInstanced(shape, static_cast<GLsizei>(count), GL_UNSIGNED_INT, offset,
                                static_cast<GLsizei>(instances));
}

}  // namespace ivra
