// Reads picture filters that players write. A preset file lists the passes, and each pass is a shader file:
//
//     shaders = 2
//     shader0 = blur.glsl
//     scale_type0 = viewport
//     filter_linear1 = true
//     shader1 = lines.glsl
//     parameters = "DEPTH"
//     DEPTH = 0.4
//
// A shader declares the parameters that a preset may set: #pragma parameter DEPTH "Depth of the lines" 0.3
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "host/render/drawing.h"

namespace ivra {

// How to compute the size of a pass's picture. With Source, the size is `factor` times the size of the pass's
// input. With Viewport, it is `factor` times the size of the game's picture in the window. With Absolute, it
// is `factor` pixels.
enum class FilterScaleType : uint8_t { Source, Viewport, Absolute };

struct FilterScale {
    FilterScaleType type = FilterScaleType::Source;
    float factor = 1;

    bool operator==(const FilterScale&) const = default;
};

struct FilterPass {
    std::string path;    // the shader's file
    std::string source;  // the whole file, with both stages
    FilterScale x, y;    // the size of the pass's picture

    // How the pass's picture is stored, and how later passes read it.
    bool linear = false;
    Wrap wrap = Wrap::ClampToBorder;
    bool float_framebuffer = false;
};

struct FilterParameter {
    std::string name;
    float value = 0;
};

struct FilterPreset {
    std::string path;
    std::vector<FilterPass> passes;  // never empty; the last pass draws into the window
    std::vector<FilterParameter> parameters;
};

// Prints an error line and returns an empty value if a file is missing or the preset makes no sense.
std::optional<FilterPreset> read_filter_preset(const std::string& path);

}  // namespace ivra
