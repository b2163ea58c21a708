// Every shader must do for Vulkan, too, and read its blocks as they are written.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>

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

// The members of a block or a record, without what only fills a gap.
std::vector<std::string> members_of(const std::string& file, const std::string& name) {
    std::ifstream stream(IVRA_SOURCE_DIR "/src/host/" + file);
    std::string text(std::istreambuf_iterator<char>(stream), {});
    text = std::regex_replace(text, std::regex("//.*|<[^<>\n]*>"), "");
    std::smatch head;
    if (!std::regex_search(text, head,
                           std::regex("(struct|BLOCK\\(.\\))( alignas\\(16\\))? " + name + " \\{")))
        return {};
    text = head.suffix();
    const std::regex inner("\\{[^{}]*\\}");
    while (text.find('{') < text.find('}'))
        text = std::regex_replace(text, inner, "", std::regex_constants::format_first_only);
    text.resize(text.find('}'));

    std::vector<std::string> members;
    const std::regex statement("[^;]+;"), member("(?:u_)?(\\w+)(\\[\\d\\])?\\s*(=[^,;]*)?[,;]");
    for (std::sregex_iterator line(text.begin(), text.end(), statement), end; line != end; ++line) {
        const std::string words = line->str();
        if (std::regex_search(words, std::regex("\\(|struct|enum"))) continue;
        for (std::sregex_iterator one(words.begin(), words.end(), member); one != end; ++one)
            if (!(*one)[1].str().starts_with("unused")) members.push_back((*one)[1]);
    }
    return members;
}

// A uniform that one of them lacks, or has elsewhere, would be read as another.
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
        const std::vector<std::string> members = members_of(std::string("shaders/") + shader, block);
        EXPECT_FALSE(members.empty()) << shader << ": " << block;
        EXPECT_EQ(members, members_of(std::string("render/") + source, record)) << shader << ": " << block;
    }
}

}  // namespace
}  // namespace ivra
