// Checks that every shader compiles for Vulkan, and that uniform blocks have the same layout in the shaders
// as in Ivra's C++ code.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <stdexcept>

#include "host/gl/shader_variants.h"
#include "host/shaders/shader_texts.h"
#include "host/vk/compiler.h"

namespace ivra {
namespace {

TEST(Shaders, CompileForVulkan) {
    std::vector<ShaderVariant> all = shader_variants;
    for (const auto& entry : std::filesystem::directory_iterator(IVRA_SOURCE_DIR "/src/host/shaders")) {
        const std::string stage = entry.path().extension();
        if (stage == ".vert" || stage == ".frag" || stage == ".geom")
            all.push_back({entry.path().filename(), ""});
    }
    ASSERT_FALSE(all.empty());
    for (const auto& [file, defines] : all) {
        const std::string text = "#version 450\n" + whole_shader(file, defines);
        vk::StageTexts texts;
        (file.ends_with(".vert")   ? texts.vertex
         : file.ends_with(".frag") ? texts.fragment
                                   : texts.geometry) = text;
        EXPECT_EQ(vk::compile_shaders(texts).objection, "") << file << "\n" << defines;
    }
}

std::string text_of(const std::string& file) {
    std::ifstream stream(IVRA_SOURCE_DIR "/src/host/" + file);
    const std::string text(std::istreambuf_iterator<char>(stream), {});
    return std::regex_replace(text, std::regex("//.*"), "");
}

// Returns the member declarations of a uniform block or a C++ struct, such as "vec2 u_fog, u_cue;".
std::vector<std::string> declarations_in(std::string text, const std::string& name) {
    std::smatch head;
    if (!std::regex_search(text, head,
                           std::regex("(struct|BLOCK\\(.\\))( alignas\\(16\\))? " + name + " \\{")))
        throw std::runtime_error("there is no " + name);
    text = head.suffix();
    const std::regex inner("\\{[^{}]*\\}");
    while (text.find('{') < text.find('}'))
        text = std::regex_replace(text, inner, "", std::regex_constants::format_first_only);
    text.resize(text.find('}'));

    std::vector<std::string> declarations;
    const std::regex statement("[^;]+;"), other("\\(|struct|enum");
    for (std::sregex_iterator one(text.begin(), text.end(), statement), end; one != end; ++one)
        if (!std::regex_search(one->str(), other)) declarations.push_back(one->str());
    return declarations;
}

size_t rounded_up(size_t words, size_t to) {
    return (words + to - 1) / to * to;
}

// The layout of a C++ struct or of a uniform block in a shader. Maps the name of each member to its offset,
// and "the end" to the total size, in words of four bytes. Members whose names start with "unused" only fill
// gaps, and are not in the map.
using Places = std::map<std::string, size_t>;

// Works out the layout. In a C++ struct, there are no gaps between the members. In a uniform block, a member
// of two words starts at an even offset. Larger members and arrays start at multiples of four.
Places places_in(const std::string& file, const std::string& name) {
    static const std::map<std::string, size_t> sizes = {
        {"float", 1}, {"uint", 1}, {"uint32_t", 1}, {"Source", 1}, {"vec2", 2},  {"Vec2", 2},
        {"vec3", 3},  {"Vec3", 3}, {"vec4", 4},     {"Vec4", 4},   {"mat4", 16}, {"Modelview", 16},
    };
    constexpr size_t row = 4;
    const std::string text = text_of(file);
    const bool is_block = file.starts_with("shaders/");
    const std::regex type("(?:std::array<)?(\\w+)(?:, (\\d+)>)? ");
    const std::regex member("(?:u_)?(\\w+)(?:\\[(\\d+)\\])?\\s*(?:=[^,;]*)?[,;]");
    Places places;
    size_t at = 0;
    for (const std::string& declaration : declarations_in(text, name)) {
        std::smatch found;
        std::regex_search(declaration, found, type);
        const auto known = sizes.find(found[1]);
        const size_t size = known != sizes.end() ? known->second : places_in(file, found[1]).at("the end");
        const std::string names = found.suffix();
        for (std::sregex_iterator one(names.begin(), names.end(), member), end; one != end; ++one) {
            const std::string count = found[2].str() + (*one)[2].str();
            const size_t step = is_block && !count.empty() ? rounded_up(size, row) : size;
            if (is_block) at = rounded_up(at, std::min(std::bit_ceil(step), row));
            if (!(*one)[1].str().starts_with("unused")) places[(*one)[1]] = at;
            at += step * (count.empty() ? 1 : std::stoul(count));
        }
    }
    const bool fills_rows = is_block || text.find("alignas(16) " + name) != text.npos;
    places["the end"] = fills_rows ? rounded_up(at, row) : at;
    return places;
}

// If a uniform block has a different layout in the shader than in the C++ code, the shader reads wrong
// values.
TEST(Shaders, ReadTheirBlocksAsTheyAreWritten) {
    struct Pair {
        const char *shader, *block, *source, *record;
    };
    constexpr Pair pairs[] = {
        {"mesh.glsl", "View", "hikaru/scene/blocks.h", "ViewBlock"},
        {"mesh.glsl", "Light", "hikaru/scene/blocks.h", "Light"},
        {"mesh.glsl", "Lights", "hikaru/scene/blocks.h", "LightsBlock"},
        {"mesh.glsl", "Mesh", "hikaru/scene/blocks.h", "MeshBlock"},
        {"compose.frag", "Composition", "hikaru/composition.h", "Composition"},
        {"pmx1.glsl", "Scene", "pmx1/scene_blocks.h", "SceneBlock"},
        {"pmx1.glsl", "Batch", "pmx1/scene_blocks.h", "BatchBlock"},
        {"gaelco3d.glsl", "Gaelco3d", "gaelco3d/scene_renderer.cpp", "Block"},
        {"d3plus.glsl", "D3plus", "rollext/scene_renderer.cpp", "Block"},
        {"glow.glsl", "Glow", "side_glow.cpp", "GlowBlock"},
        {"backdrop.frag", "Backdrop", "backdrop.cpp", "BackdropBlock"},
    };
    for (const auto& [shader, block, source, record] : pairs) {
        EXPECT_EQ(places_in(std::string("shaders/") + shader, block),
                  places_in(std::string("render/") + source, record))
            << shader << ": " << block;
    }
}

}  // namespace
}  // namespace ivra
