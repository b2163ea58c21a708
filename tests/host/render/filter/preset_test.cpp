/*
 * Checks how a filter preset and its shader files turn into passes, parameters, shader stages and
 * picture sizes. The preset tests write real files into a temporary folder and read them through
 * read_filter_preset, which returns nothing and writes to stderr when it refuses. The source and
 * size tests need no files.
 */
#include "host/render/filter/preset.h"

#include <gmock/gmock.h>

#include "base/temporary_folder.h"
#include "host/render/filter/sizes.h"
#include "host/render/filter/source.h"

namespace ivra {
namespace {

using testing::HasSubstr;

TEST(FilterPreset, TellsPassesAndParameters) {
    const TemporaryFolder folder;
    // A parameter needs a quoted description that is not empty, and 64 characters are too many for
    // a name or a description. That leaves A, B and C: B counts although it stands in a comment, C
    // although no line break follows.
    folder.write("one.glsl",
                 "#pragma parameter A \"first\" +1.5 0 2 0.1\n"
                 "// #pragma parameter\tB\t\"in a comment\" .25\n"
                 "#pragma parameter NO_QUOTES 3\n#pragma parameter EMPTY \"\" 3\n"
                 "#pragma parameter " +
                     std::string(64, 'L') + " \"long\" 1\n#pragma parameter D \"" + std::string(64, 'd') +
                     "\" 1\n#pragma parameter C \"cut off\" 1e1");
    folder.write("two.glsl", "#pragma parameter A \"declared before\" 7\n#pragma parameter");
    // The first value of a key wins, so `shaders` stays 2. Keys are case-sensitive, so SHADER0
    // does not hide shader0. Reading stops at `[end]`, so C keeps its shader's 10.
    const auto preset = read_filter_preset(folder.write("test.glslp", R"(
# comment = 1
; shaders = 9
shaders = "2" # two
shaders = 3
SHADER0 = "nothing"
shader0 = "one.glsl"; shader1 = "ignored"
  shader1   two.glsl
filter_linear0 = true
filter_linear1 = 1
float_framebuffer0=true
wrap_mode0 = "mirrored_repeat"
wrap_mode1 = clamp
scale_type0 = viewport
scale_type_x0 = absolute
scale_x0 = 0.5
scale_y0 = " 2e0x "
scale_x1 = 4
scale1 = 1.0
parameters = "A;;UNKNOWN;B"
A = -0.25
tab	=	"lost"
[end]
C = 4
)"));
    ASSERT_TRUE(preset);
    ASSERT_EQ(preset->passes.size(), 2U);
    const FilterPass& first = preset->passes[0];
    EXPECT_EQ(first.path, folder / "one.glsl");
    EXPECT_EQ(first.source, folder.read("one.glsl"));
    // scale_type0 goes before scale_type_x0 and covers both axes. The number in " 2e0x " ends at
    // the x, which gives 2.
    EXPECT_EQ(first.x, (FilterScale{FilterScaleType::Viewport, 0.5f}));
    EXPECT_EQ(first.y, (FilterScale{FilterScaleType::Viewport, 2}));
    EXPECT_TRUE(first.linear && first.float_framebuffer);
    EXPECT_EQ(first.wrap, Wrap::MirroredRepeat);
    const FilterPass& second = preset->passes[1];
    EXPECT_EQ(second.path, folder / "two.glsl");
    EXPECT_FALSE(second.linear || second.float_framebuffer);
    EXPECT_EQ(second.wrap, Wrap::ClampToBorder);

    std::vector<std::pair<std::string, float>> parameters;
    for (const auto& [name, value] : preset->parameters) parameters.emplace_back(name, value);
    // The preset's -0.25 replaces both declared values of A. B is listed without a value and
    // becomes 0 instead of .25. UNKNOWN is dropped because no shader declares it.
    EXPECT_EQ(parameters, (decltype(parameters){{"A", -0.25f}, {"B", 0}, {"C", 10}}));
}

TEST(FilterPreset, SaysInOneLineWhatIsWrong) {
    const TemporaryFolder folder;
    folder.write("pass.glsl", "");
    // A negative or overflowing count is the same as no passes, and so is a count below a section
    // heading. The refused scales belong to a preset's only pass, which is also its last.
    const std::pair<const char*, const char*> cases[] = {
        {"", "' has no passes\n"},
        {"[shaders]\nshaders = 1\n", "' has no passes\n"},
        {"shaders = -1\n", "' has no passes\n"},
        {"shaders = 99999999999999999999\n", "' has no passes\n"},
        {"shaders = 2\nshader0 = pass.glsl\n", "ERROR: filter: cannot read '"},
        {"shaders = 1\nshader0 = /nowhere/pass.glsl\n", "ERROR: filter: cannot read '/nowhere/pass.glsl'\n"},
        {"shaders = 1\nshader0 = pass.glsl\nscale0 = 2\n", "' has a scale: not taken\n"},
        {"shaders = 1\nshader0 = pass.glsl\nscale0 = one\n", "' has a scale: not taken\n"},
        {"shaders = 1\nshader0 = pass.glsl\nscale_type_y0 = viewport\n", "' has a scale: not taken\n"},
    };
    for (const auto& [text, line] : cases) {
        const std::string path = folder.write("test.glslp", text);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(read_filter_preset(path)) << text;
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_THAT(told, HasSubstr(line));
        EXPECT_EQ(std::ranges::count(told, '\n'), 1);
    }
}

TEST(FilterSource, ParametersBecomeConstants) {
    const std::string text = "uniform float A;uniform float A;\nuniform float B ;\nuniform float AB;\n";
    const std::pair<float, const char*> cases[] = {
        {2, "2.0"}, {0.5f, "0.5"}, {0.1f, "0.1"}, {-3, "-3.0"}, {1e10f, "1e+10"}};
    for (const auto& [value, digits] : cases) {
        const std::string constant = std::string("const float A = ") + digits + ";";
        // Both declarations of A are replaced. B stays a uniform because of the space before its
        // semicolon, and AB because A is only the start of its name.
        EXPECT_EQ(filter_inline_parameters(text, {{"A", value}, {"B", 1}}),
                  constant + constant + "\nuniform float B ;\nuniform float AB;\n");
    }
}

TEST(FilterSource, StagesKeepTheirLineNumbers) {
    const std::string host =
        "\n\n#extension GL_ARB_shading_language_420pack : enable\n"
        "#define VERTEX\n#define PARAMETER_UNIFORM\n\n#line ";
    const std::pair<const char*, std::string> cases[] = {
        {"// x\n#version \t330 core\nvoid main() {}",
         "#version \t330 core" + host + "1\n// x\n                  \nvoid main() {}"},
        {"#pragma parameter A \"a\" 1\nx\n#define textured 1",
         host + "0\n" + std::string(25, ' ') + "\nx\n                  "},
        {"#version 120\nx", "#version 120" + host + "0\n            \nx"},
        {"#version 300 es", "#version 300 es" + host + "1\n               "},
        {"#version", "#version" + host + "0\n        "},
        {"", host + "0\n"},
    };
    for (const auto& [text, stage] : cases) EXPECT_EQ(filter_prepare_source(text, "VERTEX"), stage);
}

TEST(FilterSizes, FollowTheScales) {
    using enum FilterScaleType;
    const auto pass = [](FilterScale x, FilterScale y, bool floats = false) {
        FilterPass made;
        made.x = x;
        made.y = y;
        made.float_framebuffer = floats;
        return made;
    };
    const auto sizes = filter_picture_sizes(
        {pass({Source, 2}, {Viewport, 0.5f}), pass({Absolute, 100.5f}, {Source, 0.25f}), pass({}, {})}, 640,
        {1920, 1080}, 4096);
    ASSERT_TRUE(sizes);
    // The input comes first, then the output of each pass but the last. Pass 0 makes 640 * 2 =
    // 1280 by 1080 * 0.5 = 540, and pass 1 makes 100.5 by 540 * 0.25 = 135. Texture sides are
    // rounded up to powers of two.
    const FilterPictureSize expected[] = {
        {640, 480, 1024, 512}, {1280, 540, 2048, 1024}, {100.5f, 135, 128, 256}};
    EXPECT_THAT(*sizes, testing::ElementsAreArray(expected));

    const float infinite = std::numeric_limits<float>::infinity();
    // Too small and too large both fail: 0.001 gives 0.64 pixels, and 3.3 gives 2112, above the
    // limit of 2048.
    for (const float factor : {0.f, -1.f, 0.001f, 3.3f, 1e30f, -infinite, infinite, std::nanf("")}) {
        EXPECT_FALSE(
            filter_picture_sizes({pass({Viewport, factor}, {}), pass({}, {})}, 640, {640, 480}, 2048))
            << factor;
    }
    // One picture of this size is within the memory limit, but two are not.
    const FilterPass large = pass({Absolute, 8192}, {Absolute, 8192}, true);
    EXPECT_TRUE(filter_picture_sizes({large, pass({}, {})}, 640, {640, 480}, 16384));
    EXPECT_FALSE(filter_picture_sizes({large, large, pass({}, {})}, 640, {640, 480}, 16384));
}

}  // namespace
}  // namespace ivra
