// Finds the slots of textures and blocks in a shader's text, because OpenGL 4.1 cannot take them from the
// shader itself.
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

// All textures or blocks that are declared as `TEXTURE(0) sampler2D u_picture;` or `BLOCK(1) View {`; `macro`
// is "TEXTURE" or "BLOCK". A slot must be a plain number.
std::vector<GlSlot> gl_slots(std::string_view shader, std::string_view macro);

}  // namespace ivra
