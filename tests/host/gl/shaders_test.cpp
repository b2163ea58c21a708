// Every shader must do for Vulkan too.
#include <gtest/gtest.h>

#include <cstdio>

#include "base/shell.h"
#include "host/gl/shader_variants.h"
#include "host/shaders/shader_texts.h"

namespace ivra {
namespace {

std::string output_of(const std::string& command) {
    std::string output;
    std::FILE* const pipe = popen((command + " 2>&1").c_str(), "r");
    for (int c; pipe && (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    if (!pipe || pclose(pipe) != 0) output += "(it failed)";
    return output;
}

TEST(Shaders, CompileForVulkan) {
    if (!is_installed("glslangValidator")) GTEST_SKIP() << "no glslangValidator";
    std::vector<ShaderVariant> all = shader_variants;
    for (const auto& entry : std::filesystem::directory_iterator(IVRA_SOURCE_DIR "/src/host/shaders")) {
        const std::string stage = entry.path().extension();
        if (stage == ".vert" || stage == ".frag" || stage == ".geom")
            all.push_back({entry.path().filename(), ""});
    }
    ASSERT_FALSE(all.empty());
    const TemporaryFolder folder;
    for (size_t i = 0; i < all.size(); ++i) {
        const std::string name = std::to_string(i) + "-" + all[i].file;
        folder.write(name, "#version 450\n" + whole_shader(all[i].file, all[i].defines));
        const std::string output =
            output_of("cd '" + folder.path() + "' && glslangValidator -V -o /dev/null " + name);
        EXPECT_EQ(output.find("(it failed)"), std::string::npos) << all[i].file << "\n"
                                                                 << all[i].defines << output;
    }
}

}  // namespace
}  // namespace ivra
