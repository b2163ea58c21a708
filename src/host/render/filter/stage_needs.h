// What a compiled stage of a player's filter needs of the card, and whether it has a colour for the picture.
// Drivers may crash where they find out by themselves.
#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace ivra {

struct StageNeeds {
    bool more_than_filters_have = false;  // numbers of 64 bits, for example
    uint64_t outputs = 0;                 // places of four numbers each
    std::string colour_objection;         // of fragments: why they have no colour for the picture
};

StageNeeds stage_needs(std::span<const uint32_t> stage);  // in SPIR-V

// That objection to a fragment stage in any GLSL: of a linked program, OpenGL tells that it puts out a list
// of colours, but not which of them. None where the text is not understood.
std::string filter_colour_objection(const std::string& fragment);

}  // namespace ivra
