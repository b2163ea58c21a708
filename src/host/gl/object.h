// Classes that own an OpenGL object. The `name` of an object is its number in OpenGL. The context must be
// current whenever an owner is made or destroyed.
#pragma once

#include <GL/glew.h>

#include <utility>

namespace ivra {

enum class GlKind { Texture, Sampler, Buffer, Framebuffer, VertexArray, Query, Shader, Program };

GLuint gl_make(GlKind kind);  // returns 0 for Shader and Program, which it cannot make
void gl_delete(GlKind kind, GLuint name);

template <GlKind kind>
class GlObject {
public:
    GlObject() : name_(gl_make(kind)) {}
    explicit GlObject(GLuint made) : name_(made) {}
    GlObject(GlObject&& other) noexcept : name_(std::exchange(other.name_, 0)) {}
    GlObject& operator=(GlObject&& other) noexcept {
        std::swap(name_, other.name_);
        return *this;
    }
    ~GlObject() {
        if (name_) gl_delete(kind, name_);
    }

    GLuint name() const { return name_; }

private:
    GLuint name_;
};

using GlTexture = GlObject<GlKind::Texture>;
using GlSampler = GlObject<GlKind::Sampler>;
using GlBuffer = GlObject<GlKind::Buffer>;
using GlFramebuffer = GlObject<GlKind::Framebuffer>;
using GlVertexArray = GlObject<GlKind::VertexArray>;
using GlQuery = GlObject<GlKind::Query>;
using GlShader = GlObject<GlKind::Shader>;
using GlProgram = GlObject<GlKind::Program>;

}  // namespace ivra
