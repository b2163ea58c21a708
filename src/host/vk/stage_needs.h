// What a compiled stage of a player's filter asks of the card. Drivers may crash where it is too much.
#pragma once

#include <cstdint>
#include <span>

namespace ivra::vk {

struct StageNeeds {
    bool more_than_filters_have = false;  // numbers of 64 bits, for example
    uint64_t outputs = 0;                 // places of four numbers each
};

StageNeeds stage_needs(std::span<const uint32_t> stage);  // in SPIR-V

}  // namespace ivra::vk
