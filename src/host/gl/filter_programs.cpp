// Shader programs for players' own filters. An error in a filter must not end Ivra.
#include <algorithm>
#include <cstdio>
#include <iterator>
#include <regex>
#include <string_view>

#include "host/gl/gl_drawing.h"
#include "host/render/filter/source.h"

namespace ivra {

namespace {

bool add_shader(const GlProgram& program, GLenum stage, const std::string& filter, const std::string& text) {
    const GlShader shader(glCreateShader(stage));
    if (const auto log = gl_compile(shader, text)) {
        std::fprintf(stderr, "ERROR: filter: %s (%s) does not build: %s\n", filter.c_str(),
                     stage == GL_VERTEX_SHADER ? "vertex" : "fragment", filter_first_error(*log).c_str());
        return false;
    }
    glAttachShader(program.name(), shader.name());
    return true;
}

// Returns how many floats a uniform of this type contains. Returns 0 for types without floats.
size_t floats_of(GLenum type) {
    switch (type) {
        case GL_FLOAT: return 1;
        case GL_FLOAT_VEC2: return 2;
        case GL_FLOAT_VEC3: return 3;
        case GL_FLOAT_VEC4: return 4;
        case GL_FLOAT_MAT4: return 16;
        default: return 0;
    }
}

bool takes_whole_number(GLenum type) {
    return type == GL_INT || type == GL_BOOL || type == GL_SAMPLER_2D;
}

// True if a filter can have a uniform of this type. All types up to GL_FLOAT_MAT4 are numbers, vectors or
// matrices.
bool is_known(GLenum type) {
    return type <= GL_FLOAT_MAT4 || type == GL_SAMPLER_2D;
}

// True if the shader uses only element 0 of the array `list`. The array's name must be followed by "[0]"
// everywhere except in its declaration. gl_FragData is built into GLSL, so it has no declaration.
bool has_first_only(const std::string& text, const std::string& list) {
    const std::regex others("\\b" + list + "\\b(?!\\[0\\])");
    const auto count = std::distance(std::sregex_iterator(text.begin(), text.end(), others), {});
    return count == (list == "gl_FragData" ? 0 : 1);
}

// Refuses programs that may leave the picture's colour unset, because they can crash Mesa's software
// renderer. Returns the reason, or an empty text if the program is fine.
std::string colour_objection(GLuint program, const std::string& fragment) {
    if (!GLEW_VERSION_4_3 && !GLEW_ARB_program_interface_query) return {};
    GLint outputs = 0;
    glGetProgramInterfaceiv(program, GL_PROGRAM_OUTPUT, GL_ACTIVE_RESOURCES, &outputs);
    // Some drivers do not list outputs that are built into GLSL.
    if (outputs == 0 && std::regex_search(fragment, std::regex("\\bgl_Frag(Color|Data)\\b"))) return {};
    for (GLint i = 0; i < outputs; ++i) {
        char text[256];
        glGetProgramResourceName(program, GL_PROGRAM_OUTPUT, static_cast<GLuint>(i), sizeof text, nullptr,
                                 text);
        const std::string name = text;
        if (name != "gl_FragColor" && !name.starts_with("gl_FragData") &&
            (glGetFragDataLocation(program, text) != 0 || glGetFragDataIndex(program, text) != 0))
            continue;
        // OpenGL does not say which elements of an array the shader sets, so this searches the shader's text.
        const size_t bracket = name.find('[');
        if (bracket == name.npos || has_first_only(fragment, name.substr(0, bracket))) return {};
        return "it sets more than the first colour of a list";
    }
    return "it puts out no colour";
}

}  // namespace

HostProgram GlDrawing::make_filter_program(const std::string& filter, const std::string& vertex,
                                           const std::string& fragment) {
    between_passes("making a program");
    Program made = {GlProgram(glCreateProgram()), {}};
    const GLuint name = made.object.name();
    if (!add_shader(made.object, GL_VERTEX_SHADER, filter, vertex) ||
        !add_shader(made.object, GL_FRAGMENT_SHADER, filter, fragment))
        return HostProgram::None;
    const auto refuse = [&](const std::string& why) {
        std::fprintf(stderr, "ERROR: filter: %s does not link: %s\n", filter.c_str(), why.c_str());
        return HostProgram::None;
    };
    glBindAttribLocation(name, 0, "VertexCoord");
    glBindAttribLocation(name, 1, "TexCoord");
    if (const auto log = gl_link(made.object)) return refuse(filter_first_error(*log));
    if (glGetAttribLocation(name, "VertexCoord") > 0 || glGetAttribLocation(name, "TexCoord") > 1)
        return refuse("VertexCoord is attribute 0, and TexCoord 1");
    if (const std::string why = colour_objection(name, fragment); !why.empty()) return refuse(why);

    // Refuses filters with uniform or storage blocks. Ivra does not fill these blocks, so the filter would
    // read undefined values.
    GLint blocks = 0, storages = 0, uniforms = 0;
    glGetProgramiv(name, GL_ACTIVE_UNIFORM_BLOCKS, &blocks);
    if (card_.fragment_lists)
        glGetProgramInterfaceiv(name, GL_SHADER_STORAGE_BLOCK, GL_ACTIVE_RESOURCES, &storages);
    if (blocks || storages) return refuse("a filter has loose uniforms only");
    glGetProgramiv(name, GL_ACTIVE_UNIFORMS, &uniforms);
    for (GLint i = 0; i < uniforms; ++i) {
        char text[256];
        GLint size = 0;
        Uniform uniform = {};
        glGetActiveUniform(name, static_cast<GLuint>(i), sizeof text, nullptr, &size, &uniform.type, text);
        uniform.location = glGetUniformLocation(name, text);
        if (!is_known(uniform.type))
            return refuse(std::string(text) + " is neither a number nor a flat texture");
        // Textures with unknown names read the filter's input, whatever slot they ask for.
        if (uniform.type == GL_SAMPLER_2D) glProgramUniform1i(name, uniform.location, 0);
        made.uniforms.emplace(text, uniform);
    }
    programs_.emplace(name, std::move(made));
    return static_cast<HostProgram>(name);
}

const GlDrawing::Uniform* GlDrawing::uniform(HostProgram program, const std::string& name) const {
    const auto found = programs_.find(static_cast<GLuint>(program));
    if (found == programs_.end()) return nullptr;
    const auto uniform = found->second.uniforms.find(name);
    return uniform == found->second.uniforms.end() ? nullptr : &uniform->second;
}

bool GlDrawing::has_uniform(HostProgram program, const std::string& name) const {
    return uniform(program, name) != nullptr;
}

bool GlDrawing::set_uniform(HostProgram program, const std::string& name, std::span<const float> values) {
    const Uniform* const known = uniform(program, name);
    if (!known) return true;
    if (values.empty() || floats_of(known->type) != values.size()) return false;
    const auto owner = static_cast<GLuint>(program);
    switch (values.size()) {
        case 1: glProgramUniform1fv(owner, known->location, 1, values.data()); break;
        case 2: glProgramUniform2fv(owner, known->location, 1, values.data()); break;
        case 3: glProgramUniform3fv(owner, known->location, 1, values.data()); break;
        case 4: glProgramUniform4fv(owner, known->location, 1, values.data()); break;
        default: glProgramUniformMatrix4fv(owner, known->location, 1, GL_FALSE, values.data());
    }
    return true;
}

bool GlDrawing::set_uniform(HostProgram program, const std::string& name, int32_t value) {
    const Uniform* const known = uniform(program, name);
    if (!known) return true;
    if (!takes_whole_number(known->type)) return false;
    glProgramUniform1i(static_cast<GLuint>(program), known->location, value);
    return true;
}

}  // namespace ivra
