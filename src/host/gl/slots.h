// Finds the slots of textures and blocks in a shader's text, because OpenGL 4.1 does not do this itself.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ivra {

struct GlSlot {
    std::string name;
    uint32_t slot = 0;

    bool operator==(const GlSlot&) const = default;
};

// Returns the slots of all textures or blocks in the shader. `macro` is "TEXTURE" or "BLOCK". For example,
// the declaration `TEXTURE(0) sampler2D u_picture;` has slot 0. A slot must be a plain number.
std::vector<GlSlot> gl_slots(std::string_view shader, std::string_view macro);

}  // namespace ivra
