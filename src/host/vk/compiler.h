// Compiles shaders from GLSL to SPIR-V, for Vulkan.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace ivra::vk {

// The descriptor set of each kind of resource. host/shaders/prelude.glsl has the same numbers.
enum class Set : uint8_t { Blocks, Textures, Stores };
constexpr uint32_t first_image_binding = 4;  // in Set::Stores, where bindings 0 to 3 are buffers

struct StageTexts {
    std::string vertex, fragment, geometry;  // geometry may be empty
};

struct Shaders {
    // Each bit stands for a slot that the shaders use. In `targets`, each bit stands for a picture that the
    // shaders draw into.
    struct Slots {
        uint32_t textures = 0, blocks = 0, storages = 0, images = 0, targets = 0;
    } slots;
    std::array<std::vector<uint32_t>, 3> stages;  // vertex, fragment, geometry
    std::string objection;                        // why compiling failed; empty if it worked
};

// Compiles Ivra's own shaders. Each text must begin with a #version line and set the bindings of its
// resources.
Shaders compile_shaders(const StageTexts& texts);

struct FilterShaders : Shaders {
    enum class Kind : uint8_t { Floats, Whole, Texture };
    struct Uniform {
        std::string name;
        Kind kind;
        uint32_t floats;  // number of floats in the uniform
        uint32_t at;      // the uniform's offset in block 0, or a texture's slot
    };
    std::vector<Uniform> uniforms;
    uint32_t block_bytes = 0;
    // The number of locations that the vertex shader's outputs need. Each location holds four numbers.
    uint64_t varying_locations = 0;
    struct Input {
        std::string name;
        uint32_t location;
    };
    std::vector<Input> inputs;
};

// Compiles a player's filter. Unlike Ivra's own shaders, filters declare their uniforms outside of blocks.
FilterShaders compile_filter(const StageTexts& texts);

const char* compiler_name();  // for example "glslang 15.1.0"

}  // namespace ivra::vk
