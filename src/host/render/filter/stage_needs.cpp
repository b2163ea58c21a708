/*
 * Reads a compiled shader stage's SPIR-V words to learn what it needs, without asking a driver.
 * stage_needs() goes through the instructions once, records sizes, constants and outputs by id,
 * and follows the pointers that lead to the picture's colour, so that later writes through them
 * are noticed. One pass is enough because SPIR-V puts decorations before types and variables, and
 * those before function bodies. filter_colour_objection() compiles GLSL with glslang and hands the
 * result to stage_needs().
 */
#include "host/render/filter/stage_needs.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace ivra {

namespace {

// SPIR-V's own numbers.
constexpr size_t header = 5;
enum Instruction : uint16_t {
    FunctionOfSet = 12,
    Capability = 17,
    TypeMatrix = 24,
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
// Matrices, shaders, the number of a triangle, the sizes of textures, and exact derivatives.
constexpr uint32_t known_capabilities[] = {0, 1, 2, 50, 51};

}  // namespace

StageNeeds stage_needs(std::span<const uint32_t> stage) {
    StageNeeds needs;
    std::unordered_map<uint32_t, uint64_t> locations, constants, sizes;  // by what they belong to
    std::unordered_set<uint32_t> lists, others;  // others: outputs that are not the picture's colour
    // Where a stage writes it, and where it writes more of a list that begins with it.
    std::unordered_set<uint32_t> colours, more_colours;
    bool sets_colour = false, sets_more = false;
    const auto set = [&](uint32_t place) {
        sets_colour |= colours.contains(place);
        sets_more |= more_colours.contains(place);
    };
    // The places that a type takes up. Scalars and vectors are not recorded, so an unknown type
    // counts as one.
    const auto size = [&](uint32_t type) {
        const auto known = sizes.find(type);
        return known == sizes.end() ? 1 : known->second;
    };
    // An instruction's first word holds its length in words in the upper half and its number in
    // the lower half: 0x0003003E is a Store of three words.
    for (size_t at = header; at < stage.size();) {
        const std::span<const uint32_t> words = stage.subspan(at, stage[at] >> 16);
        at += words.size();
        switch (stage[at - words.size()] & 0xFFFF) {
            case Capability:
                if (!std::ranges::count(known_capabilities, words[1])) needs.more_than_filters_have = true;
                break;
            case Decorate:
                if (words[2] == location) locations[words[1]] = words[3];
                // The kind is compared before words[3] is read, because some decorations have no
                // operand.
                if (words[2] == built_in || ((words[2] == location || words[2] == index) && words[3] != 0))
                    others.insert(words[1]);
                break;
            case Constant: constants[words[2]] = words[3]; break;
            case TypeMatrix: sizes[words[1]] = words[3]; break;
            case TypeArray:
                // The length is given as the id of a constant. An array of two mat4 takes 4 * 2 =
                // 8 places.
                sizes[words[1]] = size(words[2]) * constants[words[3]];
                lists.insert(words[1]);
                break;
            case TypeStruct:
                sizes[words[1]] = 0;
                for (const uint32_t member : words.subspan(2)) sizes[words[1]] += size(member);
                break;
            case TypePointer:
                // A variable names only its pointer type, so the pointer takes over the size and
                // the list mark of its target.
                sizes[words[1]] = size(words[3]);
                if (lists.contains(words[3])) lists.insert(words[1]);
                break;
            case Variable:
                if (words[3] != output) break;
                // The highest end counts, gaps included: a vec4[3] at location 2 gives 2 + 3 = 5.
                // An output without a location adds nothing here, but can still be the colour.
                if (const auto place = locations.find(words[2]); place != locations.end())
                    needs.outputs = std::max(needs.outputs, place->second + size(words[1]));
                if (others.contains(words[2])) break;
                colours.insert(words[2]);
                if (lists.contains(words[1])) more_colours.insert(words[2]);
                break;
            case AccessChain: {
                // In a list, only the constant index 0 leads to the colour; an index computed at
                // run time counts as a later one. In a single vec4, the index picks a component,
                // so the result is still the colour.
                const auto member = constants.find(words[4]);
                const bool is_later =
                    more_colours.contains(words[3]) && (member == constants.end() || member->second != 0);
                if (colours.contains(words[3])) (is_later ? more_colours : colours).insert(words[2]);
                break;
            }
            case Store: set(words[1]); break;
            case FunctionOfSet: std::ranges::for_each(words.subspan(5), set); break;  // modf sets one
            default: break;
        }
    }
    // Nobody tells whether the first of several is ever set.
    if (!sets_colour)
        needs.colour_objection = "it puts out no colour";
    else if (sets_more)
        needs.colour_objection = "it puts out more than the first colour of a list";
    return needs;
}

std::string filter_colour_objection(const std::string& fragment) {
    static const struct Compiler {
        Compiler() { glslang::InitializeProcess(); }
        ~Compiler() { glslang::FinalizeProcess(); }
    } compiler;
    constexpr int oldest_version = 110;  // where a text names none
    glslang::TShader shader(EShLangFragment);
    const char* const start = fragment.c_str();
    shader.setStrings(&start, 1);
    // Declared after the shader so that it is destroyed first, as glslang requires.
    glslang::TProgram program;
    program.addShader(&shader);
    if (!shader.parse(GetDefaultResources(), oldest_version, false, EShMsgDefault) ||
        !program.link(EShMsgDefault))
        return {};
    std::vector<uint32_t> stage;
    glslang::GlslangToSpv(*program.getIntermediate(EShLangFragment), stage);
    return stage_needs(stage).colour_objection;
}

}  // namespace ivra
