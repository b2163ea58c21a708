#include "host/vk/stage_needs.h"

#include <algorithm>
#include <unordered_map>

namespace ivra::vk {

namespace {

// SPIR-V's own numbers.
constexpr size_t header = 5;
enum Instruction : uint16_t {
    Capability = 17,
    TypeMatrix = 24,
    TypeArray = 28,
    TypeStruct = 30,
    TypePointer = 32,
    Constant = 43,
    Variable = 59,
    Decorate = 71
};
constexpr uint32_t location = 30, output = 3;
// Matrices, shaders, the number of a triangle, the sizes of textures, and exact derivatives.
constexpr uint32_t known_capabilities[] = {0, 1, 2, 50, 51};

}  // namespace

StageNeeds stage_needs(std::span<const uint32_t> stage) {
    StageNeeds needs;
    std::unordered_map<uint32_t, uint64_t> locations, constants, sizes;  // by what they belong to
    const auto size = [&](uint32_t type) {
        const auto known = sizes.find(type);
        return known == sizes.end() ? 1 : known->second;
    };
    for (size_t at = header; at < stage.size();) {
        const std::span<const uint32_t> words = stage.subspan(at, stage[at] >> 16);
        at += words.size();
        switch (stage[at - words.size()] & 0xFFFF) {
            case Capability:
                if (!std::ranges::count(known_capabilities, words[1])) needs.more_than_filters_have = true;
                break;
            case Decorate:
                if (words[2] == location) locations[words[1]] = words[3];
                break;
            case Constant: constants[words[2]] = words[3]; break;
            case TypeMatrix: sizes[words[1]] = words[3]; break;
            case TypeArray: sizes[words[1]] = size(words[2]) * constants[words[3]]; break;
            case TypeStruct:
                sizes[words[1]] = 0;
                for (const uint32_t member : words.subspan(2)) sizes[words[1]] += size(member);
                break;
            case TypePointer: sizes[words[1]] = size(words[3]); break;
            case Variable:
                if (const auto place = locations.find(words[2]);
                    words[3] == output && place != locations.end())
                    needs.outputs = std::max(needs.outputs, place->second + size(words[1]));
                break;
            default: break;
        }
    }
    return needs;
}

}  // namespace ivra::vk
