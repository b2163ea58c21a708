/*
 * Finds out what the OpenGL context offers and turns OpenGL's errors into a fatal message. GlCard
 * asks once, when it is made, so the context must be current and GLEW initialized by then.
 */
#include "host/gl/card.h"

#include <algorithm>
#include <limits>
#include <string>
#include <string_view>

#include "base/text.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

namespace {

const char* error_name(GLenum error) {
    switch (error) {
        case GL_INVALID_ENUM: return "invalid enum";
        case GL_INVALID_VALUE: return "invalid value";
        case GL_INVALID_OPERATION: return "invalid operation";
        case GL_OUT_OF_MEMORY: return "out of memory";
        case GL_INVALID_FRAMEBUFFER_OPERATION: return "invalid framebuffer operation";
        default: return "unknown error";
    }
}

// Limits are fetched with 64 bits and clamped, so 2^32 becomes 4294967295 instead of wrapping to
// 0.
uint32_t limit(GLenum name) {
    GLint64 value = 0;
    glGetInteger64v(name, &value);
    return static_cast<uint32_t>(std::clamp<GLint64>(value, 0, std::numeric_limits<uint32_t>::max()));
}

// True if the driver draws on the processor. Such a renderer is called "virgl (LLVMPIPE)", for example.
bool is_software_renderer() {
    const GLubyte* const told = glGetString(GL_RENDERER);
    const std::string name = lower_ascii(told ? reinterpret_cast<const char*>(told) : "");
    constexpr std::string_view drivers[] = {"llvmpipe", "softpipe", "swiftshader"};
    return std::ranges::any_of(drivers,
                               [&](std::string_view driver) { return name.find(driver) != name.npos; });
}

}  // namespace

// With V4_1, the first four are false whatever the card offers, while anisotropy and the limits
// still come from the driver. `largest_storage` reads `fragment_lists`, so that member must stay
// declared before it.
GlCard::GlCard(GlVersion newest)
    : fragment_lists(newest == GlVersion::V4_3 && GLEW_VERSION_4_3),
      fixed_storage(newest == GlVersion::V4_3 && (GLEW_VERSION_4_2 || GLEW_ARB_texture_storage)),
      invalidation(newest == GlVersion::V4_3 && (GLEW_VERSION_4_3 || GLEW_ARB_invalidate_subdata)),
      mapped_reading(newest == GlVersion::V4_3 && (GLEW_VERSION_4_4 || GLEW_ARB_buffer_storage)),
      anisotropy(GLEW_EXT_texture_filter_anisotropic && !is_software_renderer()),
      largest_texture(limit(GL_MAX_TEXTURE_SIZE)),
      largest_storage(fragment_lists ? limit(GL_MAX_SHADER_STORAGE_BLOCK_SIZE) : 0),
      uniform_block_alignment(limit(GL_UNIFORM_BUFFER_OFFSET_ALIGNMENT)) {}

// `step` names only the latest step. The error may come from any call since the previous check.
void gl_check_error(const char* step) {
    if (const GLenum error = glGetError())
        renderer_fatal("OpenGL error (%s) after %s", error_name(error), step);
}

}  // namespace ivra
