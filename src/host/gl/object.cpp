/*
 * Makes and deletes OpenGL objects by kind, so that one owner template can serve all of them. A
 * default-made owner gets its name from gl_make(), and an owner whose name is not 0 hands it to
 * gl_delete() in its destructor.
 */
#include "host/gl/object.h"

namespace ivra {

GLuint gl_make(GlKind kind) {
    GLuint name = 0;
    switch (kind) {
        case GlKind::Texture: glGenTextures(1, &name); break;
        case GlKind::Sampler: glGenSamplers(1, &name); break;
        case GlKind::Buffer: glGenBuffers(1, &name); break;
        case GlKind::Framebuffer: glGenFramebuffers(1, &name); break;
        case GlKind::VertexArray: glGenVertexArrays(1, &name); break;
        case GlKind::Query: glGenQueries(1, &name); break;
        // Shaders and programs have no glGen call: glCreateShader() also needs a stage. Callers
        // create these two themselves and pass the name to the owner.
        case GlKind::Shader:
        case GlKind::Program: break;
    }
    return name;
}

void gl_delete(GlKind kind, GLuint name) {
    switch (kind) {
        case GlKind::Texture: glDeleteTextures(1, &name); break;
        case GlKind::Sampler: glDeleteSamplers(1, &name); break;
        case GlKind::Buffer: glDeleteBuffers(1, &name); break;
        case GlKind::Framebuffer: glDeleteFramebuffers(1, &name); break;
        case GlKind::VertexArray: glDeleteVertexArrays(1, &name); break;
        case GlKind::Query: glDeleteQueries(1, &name); break;
        case GlKind::Shader: glDeleteShader(name); break;
        case GlKind::Program: glDeleteProgram(name); break;
    }
}

}  // namespace ivra
