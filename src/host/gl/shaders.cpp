/*
 * Turns shader texts into linked programs. gl_link_program() compiles and attaches each stage,
 * then links. gl_compile() and gl_link() return a failure as text, so their caller decides what it
 * means; gl_link_program() makes it fatal.
 */
#include "host/gl/shaders.h"

#include "host/gl/card.h"
#include "host/render/renderer_fatal.h"

namespace ivra {

namespace {

// Serves shaders and programs alike, since their query functions take the same arguments.
template <class Get, class GetLog>
std::optional<std::string> objections(GLuint name, GLenum status, Get get, GetLog get_log) {
    GLint good = 0, length = 0;
    get(name, status, &good);
    if (good) return {};
    get(name, GL_INFO_LOG_LENGTH, &length);
    // The reported length counts the closing zero and is 0 without a log. The result is then an
    // empty string, which still differs from an empty optional and so still counts as a failure.
    std::string log(static_cast<size_t>(std::max(length, 1)), '\0');
    get_log(name, length, &length, log.data());
    log.resize(static_cast<size_t>(length));
    return log;
}

// The version is put in front because GLSL wants #version before everything else. `shader` is
// deleted on return, but OpenGL keeps an attached shader alive as long as the program needs it.
void add_shader(const GlProgram& program, GLenum stage, const std::string& version, const std::string& text) {
    const GlShader shader(glCreateShader(stage));
    if (const auto log = gl_compile(shader, version + text))
        renderer_fatal("could not compile a shader: '%s'\n%s", log->c_str(), text.c_str());
    glAttachShader(program.name(), shader.name());
}

}  // namespace

std::optional<std::string> gl_compile(const GlShader& shader, const std::string& text) {
    const char* const source = text.c_str();
    glShaderSource(shader.name(), 1, &source, nullptr);
    glCompileShader(shader.name());
    return objections(shader.name(), GL_COMPILE_STATUS, glGetShaderiv, glGetShaderInfoLog);
}

std::optional<std::string> gl_link(const GlProgram& program) {
    glLinkProgram(program.name());
    return objections(program.name(), GL_LINK_STATUS, glGetProgramiv, glGetProgramInfoLog);
}

GlProgram gl_link_program(const GlProgramText& text, bool retrievable) {
    GlProgram program(glCreateProgram());
    add_shader(program, GL_VERTEX_SHADER, text.version, text.vertex);
    add_shader(program, GL_FRAGMENT_SHADER, text.version, text.fragment);
    if (!text.geometry.empty()) add_shader(program, GL_GEOMETRY_SHADER, text.version, text.geometry);
    // The hint takes effect at the next link, so it must come before gl_link().
    if (retrievable) glProgramParameteri(program.name(), GL_PROGRAM_BINARY_RETRIEVABLE_HINT, GL_TRUE);
    if (const auto log = gl_link(program))
        renderer_fatal("could not link a program: '%s'\n%s\n%s", log->c_str(), text.vertex.c_str(),
                       text.fragment.c_str());
    gl_check_error("a program");
    return program;
}

}  // namespace ivra
