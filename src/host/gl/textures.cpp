/*
 * Creates, fills, copies, reads back and deletes OpenGL textures, and makes and deletes samplers.
 * A handle is the OpenGL name itself, cast to another type, and textures_ and samplers_ own the
 * objects under these names. Each function that makes a texture goes through keep_texture(), which
 * allocates all levels before it uploads texels. Textures and framebuffers are bound through
 * state_, so deleting an object must also make state_ forget its name.
 */
#include <algorithm>

#include "host/gl/gl_drawing.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

namespace {

// `kept` is the format in which OpenGL stores a texture. `components` and `type` describe the texels that
// Ivra uploads.
struct Format {
    GLenum kept, components, type;
};

// The enumerator's number is the index, so the rows must stay in the order in which TexelFormat
// declares its values.
const Format& format_of(TexelFormat format) {
    static constexpr Format formats[] = {
        {GL_RGB5_A1, GL_RGBA, GL_UNSIGNED_SHORT_1_5_5_5_REV},
        {GL_RGBA4, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4_REV},
        {GL_RG8, GL_RG, GL_UNSIGNED_BYTE},
        {GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV},
        {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
        {GL_RG32F, GL_RG, GL_FLOAT},
        {GL_RGBA32F, GL_RGBA, GL_FLOAT},
        {GL_R8UI, GL_RED_INTEGER, GL_UNSIGNED_BYTE},
        {GL_R16UI, GL_RED_INTEGER, GL_UNSIGNED_SHORT},
        {GL_R32UI, GL_RED_INTEGER, GL_UNSIGNED_INT},
        {GL_RG32UI, GL_RG_INTEGER, GL_UNSIGNED_INT},
        {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_FLOAT},
        {GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_FLOAT},
    };
    return formats[static_cast<size_t>(format)];
}

bool is_depth(TexelFormat format) {
    return format == TexelFormat::Depth24 || format == TexelFormat::Depth32F;
}

// Works on the texture that is bound now, so state_.edit_texture() must come first.
void set(GLenum parameter, GLenum value) {
    glTexParameteri(GL_TEXTURE_2D, parameter, static_cast<GLint>(value));
}

// Allocates all levels of the texture that is being edited, without contents.
void allocate(const Format& format, GLint levels, GLint width, GLint height, bool fixed_storage) {
    if (fixed_storage) {
        glTexStorage2D(GL_TEXTURE_2D, levels, format.kept, width, height);
        return;
    }
    // Each level halves the size, but no side goes below 1. For 8x2, the levels are 8x2, 4x1, 2x1
    // and 1x1.
    for (GLint level = 0; level < levels; ++level) {
        glTexImage2D(GL_TEXTURE_2D, level, static_cast<GLint>(format.kept), std::max(width >> level, 1),
                     std::max(height >> level, 1), 0, format.components, format.type, nullptr);
    }
}

void upload(const Format& format, GLint number, const TextureLevel& level) {
    // A level without texels keeps the storage that allocate() gave it, with undefined contents.
    if (!level.texels) return;
    // These settings belong to the OpenGL context and outlast the call. All three are set for each
    // upload, so that none is left over from the previous one.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, static_cast<GLint>(level.row_length));
    glPixelStorei(GL_UNPACK_SKIP_ROWS, static_cast<GLint>(level.skip_rows));
    glPixelStorei(GL_UNPACK_SKIP_PIXELS, static_cast<GLint>(level.skip_pixels));
    glTexSubImage2D(GL_TEXTURE_2D, number, 0, 0, static_cast<GLsizei>(level.width),
                    static_cast<GLsizei>(level.height), format.components, format.type, level.texels);
}

GLint wrap_mode(Wrap wrap) {
    switch (wrap) {
        case Wrap::ClampToEdge: return GL_CLAMP_TO_EDGE;
        case Wrap::Repeat: return GL_REPEAT;
        case Wrap::MirroredRepeat: return GL_MIRRORED_REPEAT;
        case Wrap::ClampToBorder: return GL_CLAMP_TO_BORDER;
    }
    return GL_CLAMP_TO_EDGE;
}

}  // namespace

const GlDrawing::Texture& GlDrawing::texture(HostTexture handle) const {
    const auto found = textures_.find(static_cast<GLuint>(handle));
    // The entry is read right after this check, so an unknown handle must not get past it.
    if (found == textures_.end()) renderer_fatal("no texture %u", static_cast<uint32_t>(handle));
    return found->second;
}

// Takes the size of the texture from the first level and derives the sizes of the others when it
// allocates them. Errors are left to the callers, because they react to them differently.
HostTexture GlDrawing::keep_texture(TexelFormat format, std::span<const TextureLevel> levels) {
    if (levels.empty()) renderer_fatal("a texture without a level");
    Texture made = {{}, format, levels[0].width, levels[0].height};
    const GLuint name = made.object.name();
    const auto count = static_cast<GLint>(levels.size());
    // The parameters, the allocation and the uploads below all apply to the texture bound here.
    state_.edit_texture(name);
    set(GL_TEXTURE_MAX_LEVEL, static_cast<GLenum>(count - 1));
    set(GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    set(GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    set(GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    set(GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // The texture has only a red and a green component. Shaders should read the first as gray and
    // the second as alpha, so a texel (r, g) is sampled as (r, r, r, g).
    if (format == TexelFormat::La8) {
        set(GL_TEXTURE_SWIZZLE_G, GL_RED);
        set(GL_TEXTURE_SWIZZLE_B, GL_RED);
        set(GL_TEXTURE_SWIZZLE_A, GL_GREEN);
    }
    allocate(format_of(format), count, static_cast<GLint>(made.width), static_cast<GLint>(made.height),
             card_.fixed_storage);
    for (GLint level = 0; level < count; ++level)
        upload(format_of(format), level, levels[static_cast<size_t>(level)]);
    // The name was read before this move, because `made` no longer owns the object afterwards.
    textures_.emplace(name, std::move(made));
    return static_cast<HostTexture>(name);
}

HostTexture GlDrawing::make_texture(TexelFormat format, std::span<const TextureLevel> levels) {
    between_passes("making a texture");
    const HostTexture made = keep_texture(format, levels);
    gl_check_error("making a texture");
    return made;
}

HostTexture GlDrawing::make_picture(TexelFormat format, uint32_t width, uint32_t height) {
    between_passes("making a picture");
    const TextureLevel level = {.width = width, .height = height};
    const HostTexture made = keep_texture(format, {&level, 1});
    gl_check_error("making a picture");
    return made;
}

// Unlike make_picture(), this returns HostTexture::None if OpenGL reports an error, so the caller
// must check the result.
HostTexture GlDrawing::make_filter_picture(TexelFormat format, uint32_t width, uint32_t height) {
    between_passes("making a picture");
    // Deals with errors from earlier calls first. Otherwise, take_errors() would blame them on
    // this picture.
    gl_check_error("what came before a filter's picture");
    const TextureLevel level = {.width = width, .height = height};
    const HostTexture made = keep_texture(format, {&level, 1});
    if (!take_errors()) return made;
    // The texture is already in textures_ at this point, even though making it failed, so it has
    // to be removed again.
    forget_textures({&made, 1});
    return HostTexture::None;
}

// Replaces level 0 over its whole size. Any further levels keep their old contents.
void GlDrawing::write_texture(HostTexture handle, const void* texels) {
    between_passes("writing a texture");
    const Texture& written = texture(handle);
    state_.edit_texture(written.object.name());
    upload(format_of(written.format), 0,
           {.texels = texels, .width = written.width, .height = written.height});
}

void GlDrawing::forget_textures(std::span<const HostTexture> textures) {
    between_passes("deleting textures");
    for (const HostTexture handle : textures) {
        const auto name = static_cast<GLuint>(handle);
        // Zero marks an unused place in the keys of framebuffers_, as in Targets{name, 0, 0}.
        // Without this check, a zero handle would delete the framebuffers that have such a place.
        if (!name) continue;
        // Framebuffers are found by the names of their textures, and OpenGL may give a deleted
        // name to a new texture. A framebuffer left here could then be found for a texture that it
        // was not made with.
        std::erase_if(framebuffers_, [&](const auto& entry) {
            const bool has_it = std::ranges::count(entry.first, name) > 0;
            if (has_it) state_.forget(GlKind::Framebuffer, entry.second.name());
            return has_it;
        });
        state_.forget(GlKind::Texture, name);
        textures_.erase(name);
    }
    gl_check_error("deleting textures");
}

HostSampler GlDrawing::make_sampler(const SamplerDesc& desc) {
    GlSampler made;
    const GLuint name = made.name();
    const bool smooth = desc.filter != Filter::Nearest;
    // Without mipmaps, the filter for reduction is the same as for magnification. For a smooth
    // filter, `nearest_level` turns GL_LINEAR into GL_LINEAR_MIPMAP_NEAREST. Trilinear comes last,
    // so it wins over `nearest_level`.
    GLint reduced = smooth ? GL_LINEAR : GL_NEAREST;
    if (desc.nearest_level) reduced = smooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
    if (desc.filter == Filter::Trilinear) reduced = GL_LINEAR_MIPMAP_LINEAR;
    glSamplerParameteri(name, GL_TEXTURE_WRAP_S, wrap_mode(desc.wrap_s));
    glSamplerParameteri(name, GL_TEXTURE_WRAP_T, wrap_mode(desc.wrap_t));
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, reduced);
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
    glSamplerParameterf(name, GL_TEXTURE_LOD_BIAS, desc.lod_bias);
    // The parameter comes from an extension, so it is set only if the card has it.
    if (desc.anisotropy > 1 && card_.anisotropy)
        glSamplerParameterf(name, GL_TEXTURE_MAX_ANISOTROPY_EXT, static_cast<float>(desc.anisotropy));
    samplers_.emplace(name, std::move(made));
    gl_check_error("making a sampler");
    return static_cast<HostSampler>(name);
}

void GlDrawing::forget_sampler(HostSampler sampler) {
    const auto name = static_cast<GLuint>(sampler);
    if (!name) return;
    // state_ must forget the name before the sampler is deleted, because OpenGL may reuse the
    // name.
    state_.forget(GlKind::Sampler, name);
    samplers_.erase(name);
}

void GlDrawing::copy_picture(HostTexture from, const Area& from_area, HostTexture to, const Area& to_area,
                             Filter filter) {
    between_passes("copying a picture");
    // The format of `from` decides for both pictures, so they must both be depth pictures or both
    // be color pictures. OpenGL also rejects a depth copy with a linear filter.
    const bool depth = is_depth(texture(from).format);
    const auto targets = [depth](HostTexture handle) {
        const auto name = static_cast<GLuint>(handle);
        return depth ? Targets{0, 0, name} : Targets{name, 0, 0};
    };
    const GLuint source = framebuffer(targets(from)), target = framebuffer(targets(to));
    state_.read_from(source);
    state_.draw_into(target);
    // OpenGL applies the scissor to blits as well, so one left from drawing would cut off part of
    // the copy.
    state_.set_scissor({});
    // OpenGL expects two corners instead of a size. An area at x = 10 with a width of 20 goes from
    // 10 to 30.
    glBlitFramebuffer(from_area.x, from_area.y, from_area.x + from_area.width, from_area.y + from_area.height,
                      to_area.x, to_area.y, to_area.x + to_area.width, to_area.y + to_area.height,
                      depth ? GL_DEPTH_BUFFER_BIT : GL_COLOR_BUFFER_BIT,
                      filter == Filter::Nearest ? GL_NEAREST : GL_LINEAR);
    gl_check_error("copying a picture");
}

std::vector<uint8_t> GlDrawing::read_picture(HostTexture picture) {
    between_passes("reading a picture");
    const Texture& read = texture(picture);
    // Starting with a size_t makes the whole product a size_t. A picture of 640x480 needs
    // 1,228,800 bytes. Rows of four-byte pixels need no padding at OpenGL's default alignment.
    std::vector<uint8_t> pixels(size_t{4} * read.width * read.height);
    // Attaches the picture as a color target, so this does not suit depth pictures. OpenGL returns
    // the bottom row of the framebuffer first.
    state_.read_from(framebuffer({read.object.name(), 0, 0}));
    glReadPixels(0, 0, static_cast<GLsizei>(read.width), static_cast<GLsizei>(read.height), GL_RGBA,
                 GL_UNSIGNED_BYTE, pixels.data());
    gl_check_error("reading a picture");
    return pixels;
}

}  // namespace ivra
