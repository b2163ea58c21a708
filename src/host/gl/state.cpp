/*
 * Keeps a record of the context's state and calls OpenGL only where a wanted value differs from
 * it. Most setters do this through changes(), which updates the record at once, so the matching
 * OpenGL call has to follow. The constructor brings a new context in line with the record's first
 * values, and forget() removes deleted objects from it. set_pipeline() compares the pipeline as a
 * whole before its parts, which is why open_masks() and forget() drop the stored pipeline when
 * they change something it covers.
 */
#include "host/gl/state.h"

#include <algorithm>
#include <ranges>

#include "host/render/renderer_fatal.h"

namespace ivra {

namespace {

// Stores the wanted value. True if the value has changed. The caller must then pass the value to OpenGL.
template <class Value>
bool changes(Value& known, const Value& wanted) {
    if (known == wanted) return false;
    known = wanted;
    return true;
}

void enable(GLenum what, bool on) {
    on ? glEnable(what) : glDisable(what);
}

// Slots run from 0 to `slots` - 1. The callers check this before they use the slot as an array
// index.
void check_slot(uint32_t slot, uint32_t slots, const char* what) {
    if (slot >= slots) renderer_fatal("no slot %u for %s", slot, what);
}

GLenum factor(Factor factor) {
    switch (factor) {
        case Factor::Zero: return GL_ZERO;
        case Factor::One: return GL_ONE;
        case Factor::SourceColour: return GL_SRC_COLOR;
        case Factor::OneMinusSourceColour: return GL_ONE_MINUS_SRC_COLOR;
        case Factor::SourceAlpha: return GL_SRC_ALPHA;
        case Factor::OneMinusSourceAlpha: return GL_ONE_MINUS_SRC_ALPHA;
        case Factor::TargetColour: return GL_DST_COLOR;
        case Factor::OneMinusTargetColour: return GL_ONE_MINUS_DST_COLOR;
        case Factor::TargetAlpha: return GL_DST_ALPHA;
        case Factor::OneMinusTargetAlpha: return GL_ONE_MINUS_DST_ALPHA;
    }
    return GL_ZERO;
}

GLenum comparison(DepthTest test) {
    switch (test) {
        case DepthTest::Never: return GL_NEVER;
        case DepthTest::Less: return GL_LESS;
        case DepthTest::Equal: return GL_EQUAL;
        case DepthTest::LessOrEqual: return GL_LEQUAL;
        case DepthTest::Greater: return GL_GREATER;
        case DepthTest::NotEqual: return GL_NOTEQUAL;
        case DepthTest::GreaterOrEqual: return GL_GEQUAL;
        // set_depth() does not ask for the comparison of Off, as it disables the test instead.
        case DepthTest::Off:
        case DepthTest::Always: return GL_ALWAYS;
    }
    return GL_ALWAYS;
}

}  // namespace

GlState::GlState() {
    glDisable(GL_MULTISAMPLE);
    glDisable(GL_DITHER);
    // Rows of pixels are packed without padding. With OpenGL's default of 4, a row of 3 one-byte
    // texels would take 4 bytes instead of 3.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // Makes the viewport and the scissor empty, to match `viewport_` and `scissor_box_`. In a new context,
    // they cover the whole window.
    glViewport(0, 0, 0, 0);
    glScissor(0, 0, 0, 0);
}

void GlState::draw_into(GLuint framebuffer) {
    if (changes(drawn_into_, framebuffer)) glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
}

void GlState::read_from(GLuint framebuffer) {
    if (changes(read_from_, framebuffer)) glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
}

void GlState::set_viewport(const Area& area) {
    if (changes(viewport_, area)) glViewport(area.x, area.y, area.width, area.height);
}

// The box and the test are tracked apart. If the scissor is turned off and later set to the same
// area, only the test is switched, because the context still has the box.
void GlState::set_scissor(const std::optional<Area>& area) {
    if (area && changes(scissor_box_, *area)) glScissor(area->x, area->y, area->width, area->height);
    if (area.has_value() != scissor_.has_value()) enable(GL_SCISSOR_TEST, area.has_value());
    scissor_ = area;
}

void GlState::bind_vertices(GLuint vertex_array) {
    if (changes(vertex_array_, vertex_array)) glBindVertexArray(vertex_array);
}

void GlState::choose_unit(uint32_t unit) {
    if (changes(unit_, unit)) glActiveTexture(GL_TEXTURE0 + unit);
}

// glBindTexture() acts on the active unit, so the unit is chosen first, but only if the texture
// changes. glBindSampler() takes the slot itself and needs no active unit.
void GlState::bind_texture(uint32_t slot, GLuint texture, GLuint sampler) {
    check_slot(slot, Drawing::texture_slots, "a texture");
    if (changes(textures_[slot], texture)) {
        choose_unit(slot);
        glBindTexture(GL_TEXTURE_2D, texture);
    }
    if (changes(samplers_[slot], sampler)) glBindSampler(slot, sampler);
}

void GlState::edit_texture(GLuint texture) {
    // This unit comes right after those of the shaders. It is chosen even if the texture is
    // already bound there, because the caller's next texture calls act on the active unit.
    choose_unit(Drawing::texture_slots);
    if (changes(textures_.back(), texture)) glBindTexture(GL_TEXTURE_2D, texture);
}

void GlState::edit_buffer(GLuint buffer) {
    // Draws do not read from this binding point, and it is not part of a vertex array, so editing
    // a buffer disturbs neither.
    if (changes(edited_buffer_, buffer)) glBindBuffer(GL_COPY_WRITE_BUFFER, buffer);
}

void GlState::bind_uniform_block(uint32_t slot, GLuint buffer, size_t offset, size_t bytes) {
    check_slot(slot, Drawing::uniform_block_slots, "a block");
    // The range is part of the comparison: the same buffer at another offset has to be bound
    // again.
    if (changes(blocks_[slot], {buffer, offset, bytes}))
        glBindBufferRange(GL_UNIFORM_BUFFER, slot, buffer, static_cast<GLintptr>(offset),
                          static_cast<GLsizeiptr>(bytes));
}

void GlState::bind_storage(uint32_t slot, GLuint buffer) {
    check_slot(slot, Drawing::storage_slots, "a storage buffer");
    if (changes(storages_[slot], buffer)) glBindBufferBase(GL_SHADER_STORAGE_BUFFER, slot, buffer);
}

void GlState::bind_image(uint32_t slot, GLuint texture) {
    check_slot(slot, Drawing::image_slots, "an image");
    // Binds level 0 for reading and writing as one unsigned 32-bit number per texel, so the
    // picture's format must be compatible with that.
    if (changes(images_[slot], texture))
        glBindImageTexture(slot, texture, 0, GL_FALSE, 0, GL_READ_WRITE, GL_R32UI);
}

void GlState::set_pipeline(const Pipeline& pipeline) {
    // This shortcut is right only as long as `pipeline_` is emptied whenever the context stops
    // matching it.
    if (pipeline_ == pipeline) return;
    pipeline_ = pipeline;
    const auto program = static_cast<GLuint>(pipeline.program);
    if (changes(program_, program)) glUseProgram(program);
    set_blending(pipeline.blending);
    set_depth(pipeline.depth_test, pipeline.depth_write);
    set_colour_mask(pipeline.write_colour, pipeline.write_alpha);
    if (changes(cull_back_, pipeline.cull_back)) enable(GL_CULL_FACE, cull_back_);
    if (changes(front_clockwise_, pipeline.front_clockwise)) glFrontFace(front_clockwise_ ? GL_CW : GL_CCW);
}

void GlState::open_masks() {
    // The masks may no longer match the stored pipeline. Without this, setting the same pipeline
    // again would return early and leave the masks open.
    pipeline_.reset();
    set_colour_mask(true, true);
    if (changes(depth_write_, true)) glDepthMask(GL_TRUE);
}

void GlState::set_blending(const Blending& blending) {
    constexpr Blending none;
    // Compares with the old blending, so it must run before changes() overwrites `blending_`.
    // Blending is switched only on the way from none to something or back.
    if ((blending == none) != (blending_ == none)) {
        blending == none ? glDisablei(GL_BLEND, 0) : glEnablei(GL_BLEND, 0);
    }
    // None is stored too, so that the next call knows blending is off. Going from one blending to
    // none and back therefore sets the factors again.
    if (changes(blending_, blending) && blending != none)
        glBlendFuncSeparate(factor(blending.source), factor(blending.target), factor(blending.source_alpha),
                            factor(blending.target_alpha));
}

// Off and Always differ: OpenGL writes no depth while the test is disabled, but with Always each
// fragment passes and can write its depth. As with blending, the switch is compared before
// changes() stores the new test.
void GlState::set_depth(DepthTest test, bool write) {
    if ((test == DepthTest::Off) != (depth_test_ == DepthTest::Off))
        enable(GL_DEPTH_TEST, test != DepthTest::Off);
    if (changes(depth_test_, test) && test != DepthTest::Off) glDepthFunc(comparison(test));
    if (changes(depth_write_, write)) glDepthMask(write);
}

void GlState::set_colour_mask(bool colour, bool alpha) {
    // Both calls must run, so their results are stored first. In `changes(...) || changes(...)`, a
    // change of colour would skip the second call and leave `write_alpha_` outdated. The mask
    // applies to draw buffer 0 only.
    const bool both[] = {changes(write_colour_, colour), changes(write_alpha_, alpha)};
    if (both[0] || both[1]) glColorMaski(0, colour, colour, colour, alpha);
}

// OpenGL can give the name of a deleted object to a new one. If the old name stayed in the record,
// changes() would see no difference and the new object would never be bound.
void GlState::forget(GlKind kind, GLuint name) {
    // OpenGL itself unbinds a deleted object, so it only has to be forgotten here.
    const auto unbind = [name](auto& known) { std::ranges::replace(known, name, 0u); };
    switch (kind) {
        case GlKind::Texture:
            unbind(textures_);
            unbind(images_);
            break;
        case GlKind::Sampler: unbind(samplers_); break;
        case GlKind::Buffer:
            unbind(storages_);
            // Resets the whole entry, as offset and size mean nothing without their buffer.
            std::ranges::replace_if(
                blocks_, [name](const Block& b) { return b.buffer == name; }, Block{});
            if (edited_buffer_ == name) edited_buffer_ = 0;
            break;
        case GlKind::Framebuffer:
            if (drawn_into_ == name) drawn_into_ = 0;
            if (read_from_ == name) read_from_ = 0;
            break;
        case GlKind::VertexArray:
            if (vertex_array_ == name) vertex_array_ = 0;
            break;
        case GlKind::Program:
            if (program_ == name) {
                glUseProgram(0);  // OpenGL keeps using a deleted program
                program_ = 0;
                // Otherwise an equal pipeline would return early from set_pipeline() and draw with
                // program 0.
                pipeline_.reset();
            }
            break;
        // The record holds no queries or shaders, so there is nothing to remove.
        case GlKind::Query:
        case GlKind::Shader: break;
    }
}

}  // namespace ivra
