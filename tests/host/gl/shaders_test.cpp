// Every shader must do for Vulkan too.
#include <gtest/gtest.h>

#include <filesystem>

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

}  // namespace
}  // namespace ivra
