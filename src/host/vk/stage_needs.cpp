#include "host/vk/stage_needs.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace ivra::vk {

namespace {

// Numbers that SPIR-V defines.
constexpr size_t header = 5;
enum Instruction : uint16_t {
    FunctionOfSet = 12,
    Capability = 17,
    TypeMatrix = 24,
    TypeTexture = 27,
    TypeArray = 28,
    TypeStruct = 30,
    TypePointer = 32,
    Constant = 43,
    Variable = 59,
    Store = 62,
    AccessChain = 65,
    Decorate = 71
};
constexpr uint32_t built_in = 11, location = 30, index = 32, output = 3;
// The capabilities that a filter may use: Matrix, Shader, Geometry (for gl_PrimitiveID), ImageQuery and
// DerivativeControl.
constexpr uint32_t known_capabilities[] = {0, 1, 2, 50, 51};

}  // namespace

StageNeeds stage_needs(std::span<const uint32_t> stage) {
    StageNeeds needs;
    std::unordered_map<uint32_t, uint64_t> locations, constants, sizes;  // by SPIR-V id
    // `others` contains variables that cannot be the picture's colour, such as gl_FragDepth.
    std::unordered_set<uint32_t> lists, others, colours;
    std::unordered_set<uint32_t> textures;  // ids of all types that are textures or arrays of textures
    const auto size = [&](uint32_t type) {
        const auto known = sizes.find(type);
        return known == sizes.end() ? 1 : known->second;
    };
    for (size_t at = header; at < stage.size();) {
        const std::span<const uint32_t> words = stage.subspan(at, stage[at] >> 16);
        at += words.size();
        switch (stage[at - words.size()] & 0xFFFF) {
            case Capability:
                if (!std::ranges::count(known_capabilities, words[1])) needs.uses_rare_features = true;
                break;
            case Decorate:
                if (words[2] == location) locations[words[1]] = words[3];
                if (words[2] == built_in || ((words[2] == location || words[2] == index) && words[3] != 0))
                    others.insert(words[1]);
                break;
            case Constant: constants[words[2]] = words[3]; break;
            case TypeMatrix: sizes[words[1]] = words[3]; break;
            case TypeTexture: textures.insert(words[1]); break;
            case TypeArray:
                sizes[words[1]] = size(words[2]) * constants[words[3]];
                lists.insert(words[1]);
                if (textures.contains(words[2])) textures.insert(words[1]);
                break;
            case TypeStruct:
                sizes[words[1]] = 0;
                for (const uint32_t member : words.subspan(2)) {
                    sizes[words[1]] += size(member);
                    needs.has_texture_in_struct |= textures.contains(member);
                }
                break;
            case TypePointer:
                sizes[words[1]] = size(words[3]);
                if (lists.contains(words[3])) lists.insert(words[1]);
                break;
            case Variable:
                if (words[3] != output) break;
                if (const auto place = locations.find(words[2]); place != locations.end())
                    needs.outputs = std::max(needs.outputs, place->second + size(words[1]));
                if (!others.contains(words[2])) colours.insert(words[2]);
                if (lists.contains(words[1])) lists.insert(words[2]);
                break;
            case AccessChain: {
                // In an array of outputs, only element 0 is the picture's colour. If the index is not known
                // until the shader runs, assume that it is 0.
                const auto member = constants.find(words[4]);
                const bool is_later = lists.contains(words[3]) && member != constants.end() && member->second;
                if (colours.contains(words[3]) && !is_later) colours.insert(words[2]);
                break;
            }
            case Store: needs.sets_colour |= colours.contains(words[1]); break;
            case FunctionOfSet:  // modf writes to one of its arguments
                for (const uint32_t given : words.subspan(5)) needs.sets_colour |= colours.contains(given);
                break;
            default: break;
        }
    }
    return needs;
}

}  // namespace ivra::vk
