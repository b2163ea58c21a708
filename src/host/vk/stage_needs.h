// Analyses a compiled stage of a player's filter. Drivers may crash on a filter that needs too much from the
// card, or that sets no colour for the picture.
#pragma once

#include <cstdint>
#include <span>

namespace ivra::vk {

struct StageNeeds {
    // True if the stage uses a feature that some cards lack, such as 64-bit numbers. Filters must not use
    // these features.
    bool uses_rare_features = false;
    bool has_texture_in_struct = false;
    // The number of locations that the stage's outputs need. Each location holds four numbers.
    uint64_t outputs = 0;
    bool sets_colour = false;  // the stage sets the first output, or the first element of an array of outputs
};

StageNeeds stage_needs(std::span<const uint32_t> stage);  // `stage` is SPIR-V code

}  // namespace ivra::vk
