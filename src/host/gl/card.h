// What the current OpenGL context can do, and a check for its errors.
#pragma once

#include <GL/glew.h>

#include <cstdint>

namespace ivra {

// The newest OpenGL version that may be used. Tests limit newer cards to 4.1.
enum class GlVersion : uint8_t { V4_1, V4_3 };

struct GlCard {
    explicit GlCard(GlVersion newest);

    // True with OpenGL 4.3. OpenGL 4.1 has no storage buffers and no images. Its shaders cannot set the slots
    // of textures and blocks, so Ivra has to set the slots.
    bool fragment_lists;
    bool fixed_storage;   // textures can be allocated with a fixed size
    bool invalidation;    // pictures can be marked as no longer needed
    bool mapped_reading;  // buffers can stay mapped while the card uses them
    bool anisotropy;      // distant textures can be sharper; false for software renderers, which are too slow
    uint32_t largest_texture, largest_storage, uniform_block_alignment;
};

// Ends the program if OpenGL has reported an error since the last check.
void gl_check_error(const char* step);

}  // namespace ivra
