#include "host/gl/gl_drawing.h"
#include "host/gl/slots.h"
#include "host/shaders/shader_texts.h"

namespace ivra {

namespace {

// Sets the slots of textures and uniform blocks for OpenGL 4.1. OpenGL 4.3 reads the slots from the shaders.
void set_slots(GLuint program, const std::string& shader) {
    for (const GlSlot& texture : gl_slots(shader, "TEXTURE")) {
        const GLint location = glGetUniformLocation(program, texture.name.c_str());
        if (location >= 0) glProgramUniform1i(program, location, static_cast<GLint>(texture.slot));
    }
    for (const GlSlot& block : gl_slots(shader, "BLOCK")) {
        const GLuint index = glGetUniformBlockIndex(program, block.name.c_str());
        if (index != GL_INVALID_INDEX) glUniformBlockBinding(program, index, block.slot);
    }
}

GLuint name_of(HostProgram program) {
    return static_cast<GLuint>(program);
}

}  // namespace

HostProgram GlDrawing::make_program(const ProgramText& text) {
    between_passes("making a program");
    // The cache compares the shaders' texts before it returns a program. PEELING is part of these texts, so
    // the versions with and without it are never mixed up.
    const std::string kind = card_.fragment_lists ? "" : "#define PEELING 1\n";
    const auto whole = [&](const std::string& shader) { return kind + whole_shader(shader, text.defines); };
    GlProgramText shaders = {.version = card_.fragment_lists ? "#version 430\n" : "#version 410\n",
                             .vertex = whole(text.vertex),
                             .fragment = whole(text.fragment),
                             .geometry = text.geometry.empty() ? "" : whole(text.geometry)};
    GlProgram made = store_.program(text.name, shaders);
    const GLuint name = made.name();
    if (!card_.fragment_lists)
        for (const std::string* shader : {&shaders.vertex, &shaders.fragment, &shaders.geometry})
            set_slots(name, *shader);
    programs_.emplace(name, Program{std::move(made), {}});
    gl_check_error("a program");
    return static_cast<HostProgram>(name);
}

void GlDrawing::forget_program(HostProgram program) {
    if (program == HostProgram::None) return;
    state_.forget(GlKind::Program, name_of(program));
    programs_.erase(name_of(program));
}

}  // namespace ivra
