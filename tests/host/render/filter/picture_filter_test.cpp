/*
 * Runs PictureFilter with small shader presets and judges it by the pixels in the window and by
 * its messages. A test writes shaders and a preset to a temporary folder, passes the preset's path
 * to set_preset() and calls show() with a picture that is red above blue. Many shaders swap colour
 * channels, which tells a filtered picture from the plain one that show() draws after a refusal.
 * Success is told on stdout and refusal on stderr, so capturing must start before these calls.
 */
#include "host/render/filter/picture_filter.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>
#include <set>

#include "base/temporary_folder.h"
#include "host/gl/window_fixture.h"
#include "host/ui/pages/display_choices.h"

namespace ivra {
namespace {

using testing::HasSubstr;

constexpr uint32_t red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000, white = 0xFFFFFF;

// Ends inside the #else branch, where the fragment stage begins. A test adds its own declarations
// and main(), and shader() closes the branch with #endif.
constexpr const char* vertex_stage = R"(#version 330
#if defined(VERTEX)
uniform mat4 MVPMatrix;
in vec4 VertexCoord;
in vec4 TexCoord;
out vec2 place;
void main() { gl_Position = MVPMatrix * VertexCoord; place = TexCoord.xy; }
#else
in vec2 place;
out vec4 colour;
uniform sampler2D Texture;
)";

class PictureFilterTest : public GraphicsCardTest {
protected:
    std::string shader(const char* name, const std::string& fragment) {
        return folder_.write(name, vertex_stage + fragment + "\n#endif\n");
    }
    // Each preset gets a new file name, so the filter sees a new path even when the shader file
    // behind it was overwritten. The first is preset1.glslp, which one test looks for in the
    // output.
    std::string preset(const std::string& text) {
        return folder_.write("preset" + std::to_string(++presets_) + ".glslp", text);
    }
    std::string preset_of(const std::string& fragment) {
        shader("only.glsl", fragment);
        return preset("shaders = 1\nshader0 = only.glsl\n");
    }

    // A picture with a red upper half and a blue lower half, at twice the cabinet's resolution.
    PictureInfo picture() {
        // Row 0 is the bottom row, so the first 480 rows are the lower half. Shaders are told half
        // this size, 640 x 480, in OrigInputSize.
        std::vector<uint32_t> pixels(1280 * 960, 0xFF000000 | blue);
        std::fill(pixels.begin() + 1280 * 480, pixels.end(), 0xFF000000 | red);
        const HostTexture texture = drawing().make_picture(TexelFormat::Rgba8, 1280, 960);
        drawing().write_texture(texture, pixels.data());
        return {texture, 1280, 960};
    }
    uint32_t window_pixel(uint32_t x, uint32_t y) {  // from the top left
        const std::vector<uint8_t> pixels = window().graphics().read_window(640, 480);
        // read_window() gives three bytes per pixel and starts with the bottom row, so y = 0
        // becomes row 479.
        const uint8_t* const pixel = &pixels[3 * (size_t{479 - y} * 640 + x)];
        return uint32_t(pixel[0] | pixel[1] << 8 | pixel[2] << 16);
    }

    const TemporaryFolder folder_;

private:
    int presets_ = 0;
};
INSTANTIATE_TEST_SUITE_P(Cards, PictureFilterTest, each_card, tested_card_name);

constexpr WindowSize whole_window = {640, 480};
// Covers columns 100 to 419 and rows 50 to 289, which leaves a border on every side where nothing
// may be drawn.
constexpr Area place = {100, 50, 320, 240};

TEST_P(PictureFilterTest, PassesFindWhatTheyWorkWith) {
    // The first pass swaps red and green. It also writes an alpha of 0, which must be ignored. The second
    // pass checks its inputs.
    shader("swap.glsl", "void main() { colour = texture(Texture, place).grba * vec4(1, 1, 1, 0); }");
    // The sizes follow from scale0 = 2: 640 x 480 becomes 1280 x 960, and the texture sizes are
    // the next powers of two. A is 0.1 because the preset overrides its default, while B keeps 4.
    // At 0.99 the texture is opaque black, as the original picture ends at 640 / 1024 = 0.625 and
    // 480 / 512 = 0.9375. If a check fails, the second frame is white instead of green or blue.
    shader("tell.glsl", R"(
uniform sampler2D Pass1Texture, OrigTexture;
layout(binding = 9) uniform sampler2D UNKNOWN;
uniform vec2 InputSize, TextureSize, OutputSize, OrigInputSize, OrigTextureSize, Pass1InputSize, Pass1TextureSize;
uniform int FrameCount, FrameDirection;
uniform lowp float B;
uniform float A;
void main() {
    vec4 given = texture(Texture, place), before = texture(OrigTexture, place);
    bool right = InputSize == vec2(1280, 960) && TextureSize == vec2(2048, 1024) && OutputSize == vec2(320, 240) &&
        OrigInputSize == vec2(640, 480) && OrigTextureSize == vec2(1024, 512) && FrameDirection == 1 &&
        Pass1InputSize == InputSize && Pass1TextureSize == TextureSize && A == 0.1 && B == 4 &&
        given == texture(Pass1Texture, place) && given == texture(UNKNOWN, place) && given.rgb == before.grb &&
        given.a == 1 && texture(OrigTexture, vec2(-1)) == vec4(0) && texture(OrigTexture, vec2(0.99)) == vec4(0, 0, 0, 1);
    colour = right ? vec4(given.rgb, 0.5) : vec4(FrameCount & 1);
    if (FrameCount != 1 && gl_FragCoord.x < 110) colour = vec4(1);
}
#pragma parameter A "constant" 0.5
#pragma parameter B "uniform" 4.0)");
    PictureFilter filter(drawing());
    testing::internal::CaptureStdout();
    filter.set_preset(preset(
        "shaders = 2\nshader0 = swap.glsl\nscale0 = 2\nshader1 = tell.glsl\nparameters = A\nA = 0.1\n"));
    const PictureInfo shown = picture();
    filter.show(shown, place, whole_window);
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("preset1.glslp', 2 passes\n"));
    EXPECT_EQ(window_pixel(105, 60), white);  // because FrameCount is 0 in the first frame
    filter.show(shown, place, whole_window);
    EXPECT_EQ(window_pixel(105, 60), green);
    EXPECT_EQ(window_pixel(419, 50), green);
    EXPECT_EQ(window_pixel(419, 289), blue);
    for (const auto& [x, y] : {std::pair{99, 100}, {420, 100}, {200, 49}, {200, 290}})
        EXPECT_EQ(window_pixel(uint32_t(x), uint32_t(y)), 0U) << x << "," << y;
}

TEST_P(PictureFilterTest, WhatCannotBeDrawnIsToldOnceAndThePictureIsPlain) {
    // Turns red into green, and a second pass turns that into blue, so neither can be mistaken for
    // the plain red picture.
    const std::string copy = "void main() { colour = texture(Texture, place).brga; }";
    shader("copy.glsl", copy);
    const std::pair<std::string, const char*> cases[] = {
        {folder_ / "missing.glslp", "cannot read"},
        {preset_of("nonsense"), "does not build"},
        {preset("shaders = 2\nshader0 = copy.glsl\nshader1 = copy.glsl\nscale0 = 0\n"), "empty picture"},
        {preset("shaders = 2\nshader0 = copy.glsl\nshader1 = copy.glsl\nscale0 = 1e9\n"), "empty picture"},
    };
    const PictureInfo shown = picture();
    PictureFilter filter(drawing());
    const auto is_refused = [&](const std::string& path, const char* line) {
        testing::internal::CaptureStderr();
        // The same path is set before each frame, yet the refusal must be told once and not three
        // times. The search for ERROR from both ends then finds the same place.
        for (int frame = 0; frame < 3; ++frame) {
            filter.set_preset(path);
            filter.show(shown, place, whole_window);
        }
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_THAT(told, HasSubstr(line));
        EXPECT_EQ(told.find("ERROR"), told.rfind("ERROR")) << told;
        EXPECT_EQ(window_pixel(200, 60), red) << line;
    };
    for (const auto& [path, line] : cases) is_refused(path, line);
    // preset_of() writes all of these to the same file, so each one is written just before its check.
    const std::pair<const char*, const char*> shaders[] = {
        {"uniform float FrameCount;\nvoid main() { colour = vec4(FrameCount); }", "FrameCount is declared"},
        {"uniform vec3 OutputSize;\nvoid main() { colour = OutputSize.xyzz; }", "OutputSize is declared"},
        {"uniform samplerCube sky;\nvoid main() { colour = texture(sky, vec3(1)) + texture(Texture, place); "
         "}",
         "does not link"},
        {"void main() { gl_FragData[1] = texture(Texture, place); }", "does not link"},
        {"out vec4 more[2];\nvoid main() { more[1] = vec4(1); if (false) more[0] = more[1]; }",
         "does not link"},
    };
    for (const auto& [fragment, line] : shaders) is_refused(preset_of(fragment), line);
    // The last of 16 passes reads its input, the original picture and the results of all 15
    // earlier passes, which takes 17 samplers.
    std::string many = "uniform sampler2D OrigTexture";
    for (int i = 1; i <= 15; ++i) many += ", Pass" + std::to_string(i) + "Texture";
    many += ";\nvoid main() { colour = texture(Texture, place) + texture(OrigTexture, place)";
    for (int i = 1; i <= 15; ++i) many += " + texture(Pass" + std::to_string(i) + "Texture, place)";
    shader("many.glsl", many + "; }");
    std::string long_preset = "shaders = 16\nshader15 = many.glsl\n";
    for (int i = 0; i < 15; ++i) long_preset += "shader" + std::to_string(i) + " = copy.glsl\n";
    is_refused(preset(long_preset), "ERROR: filter: ");
}

TEST_P(PictureFilterTest, AWindowMayGrowBeyondTheCard) {
    shader("copy.glsl", "void main() { colour = texture(Texture, place).grba; }");
    PictureFilter filter(drawing());
    // The first pass is as wide as the area times this factor. An area 320 wide needs 0.8 of the
    // card's largest texture and is drawn, but one 640 wide needs 1.6 of it and is refused. With a
    // limit of 16384 that is about 13107 and 26214 texels.
    const double factor = drawing().max_texture_size() / 400.0;
    filter.set_preset(
        preset("shaders = 2\nshader0 = copy.glsl\nshader1 = copy.glsl\nscale_type0 = viewport\nscale_y0 = "
               "0.1\nscale_x0 = " +
               std::to_string(factor)));
    const PictureInfo shown = picture();
    filter.show(shown, {320, 240, 0, 0}, whole_window);
    EXPECT_EQ(window_pixel(320, 240), 0U);
    filter.show(shown, place, whole_window);
    EXPECT_EQ(window_pixel(200, 60), red);  // red and green were swapped twice
    testing::internal::CaptureStderr();
    filter.show(shown, {0, 0, 640, 480}, whole_window);
    // The plain picture is red here as well, so only the message shows that the filter was
    // dropped.
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("is not taken"));
    EXPECT_EQ(window_pixel(200, 60), red);
}

// Many filters that players use look like this one.
TEST_P(PictureFilterTest, NewerWaysToDeclareThingsAreTaken) {
    // The version line carries a comment, TexCoord comes first but has location 2, and it is
    // declared through a macro. The text closes its own #if, so it does not go through shader().
    const std::string shader = R"(#version 330 core // as written by somebody else
#if defined(VERTEX)
#define COMPAT_ATTRIBUTE in
layout(location = 2) COMPAT_ATTRIBUTE vec4 TexCoord;
layout(location=0) in vec4 VertexCoord;
out vec2 place;
uniform mat4 MVPMatrix;
void main() { gl_Position = MVPMatrix * VertexCoord; place = TexCoord.xy; }
#else
in vec2 place;
layout(location = 0) out vec4 colour;
uniform sampler2D Texture;
void main() { colour = texture(Texture, place).grba; }
#endif
)";
    folder_.write("newer.glsl", shader);
    PictureFilter filter(drawing());
    filter.set_preset(preset("shaders = 1\nshader0 = newer.glsl\n"));
    filter.show(picture(), place, whole_window);
    EXPECT_EQ(window_pixel(200, 60), green);
}

// Old shaders expect gl_FragCoord to count rows from the bottom, even in the window. They may also read the
// picture in the vertex stage.
TEST_P(PictureFilterTest, OldOnesFindAllAsOpenGlHadIt) {
    folder_.write("old.glsl", R"(
varying vec2 place;
varying vec4 corner;
uniform sampler2D Texture;
#if defined(VERTEX)
attribute vec4 VertexCoord;
attribute vec4 TexCoord;
uniform mat4 MVPMatrix;
void main() { gl_Position = MVPMatrix * VertexCoord; place = TexCoord.xy; corner = texture2D(Texture, vec2(0.1)); }
#else
void main() { gl_FragColor = int(gl_FragCoord.y) == 100 ? vec4(1.0) : texture2D(Texture, place) + corner; }
#endif
)");
    PictureFilter filter(drawing());
    filter.set_preset(preset("shaders = 2\nshader0 = old.glsl\nshader1 = old.glsl\n"));
    filter.show(picture(), {0, 0, 640, 480}, whole_window);
    // Row 379 from the top is row 479 - 379 = 100 from the bottom, the white line. If either pass
    // counted from the top, row 100 below would be white. The neighbouring row shows that the
    // lines of both passes coincide. The corner lies in the lower half and adds blue, so blue
    // stays blue and red becomes red and blue.
    EXPECT_EQ(window_pixel(320, 379), white);
    EXPECT_EQ(window_pixel(320, 378), blue);
    EXPECT_EQ(window_pixel(320, 100), red | blue);
}

TEST_P(PictureFilterTest, TheyMayBeWrittenForAnyOpenGl) {
    // Needs three macros because old GLSL calls a vertex input attribute and a fragment input
    // varying, whereas newer GLSL calls both in. The definitions are put in front of this text.
    const std::string vertex = R"(
#if defined(VERTEX)
IN vec4 VertexCoord;
IN vec4 TexCoord;
OUT vec2 place;
uniform mat4 MVPMatrix;
void main() { gl_Position = MVPMatrix * VertexCoord; place = TexCoord.xy; }
#else
IN_AGAIN vec2 place;
uniform sampler2D Texture;
)";
    const std::string old = "#define IN attribute\n#define OUT varying\n#define IN_AGAIN varying\n" + vertex;
    const std::string mobile =
        "#version 300 es\nprecision mediump float;\n#define IN in\n#define OUT out\n#define IN_AGAIN in\n" +
        vertex;
    // Each of these must show green in the upper half. The first turns white if dFdy() does not
    // see place.y grow upwards. The fourth uses gl_FragCoord and gl_FragColor outside main(),
    // where y / y is 1 and gives green. The fifth builds only if VULKAN is not defined.
    const std::string shaders[] = {
        old +
            "void main() { gl_FragColor = 1.0 / dFdy(place.y) > 0.0 ? texture2D(Texture, place).grba : "
            "vec4(1.0); }",
        old + "void main() { gl_FragData[0] = texture2D(Texture, place).grba; }",
        "#version 330\n" + old + "void main() { gl_FragData[0] = texture2D(Texture, place).grba; }",
        old +
            "void draw() { gl_FragColor = vec4(0.0, gl_FragCoord.y / gl_FragCoord.y, 0.0, 1.0); }\n"
            "#pragma optimize(on)\nvoid main() { draw(); }",
        old +
            "#ifdef VULKAN\n#error Vulkan\n#endif\nvoid main() { gl_FragColor = texture2D(Texture, "
            "place).grba; }",
        mobile + "out vec4 colour;\nvoid main() { colour = texture(Texture, place).grba; }",
        // Reads a picture that does not exist, but only for an effect that is switched off.
        old +
            "uniform sampler2D Pass1Texture;\nconst float glow = 0.0;\n"
            "void main() { gl_FragColor = texture2D(Texture, place).grba;\n"
            "if (glow > 0.0) gl_FragColor += texture2D(Pass1Texture, place); }",
    };
    const PictureInfo shown = picture();
    PictureFilter filter(drawing());
    for (const std::string& shader : shaders) {
        folder_.write("any.glsl", shader + "\n#endif\n");
        filter.set_preset(preset("shaders = 1\nshader0 = any.glsl\n"));
        filter.show(shown, {0, 0, 640, 480}, whole_window);
        EXPECT_EQ(window_pixel(320, 100), green) << shader;
    }
}

// Some cards can draw these shaders. On other cards, Ivra itself must refuse the shaders, because the driver
// might crash.
TEST_P(PictureFilterTest, WhatIsTooMuchIsToldOrDrawn) {
    // The numbers start at 0, so a count of 60 with "v" in front gives v0 to v59.
    const auto repeated = [](int count, const std::string& before, const std::string& after) {
        std::string text;
        for (int i = 0; i < count; ++i) text += before + std::to_string(i) + after;
        return text;
    };
    const std::string drawn = "void main() { colour = texture(Texture, place)", end = "; }";
    // Together with Texture, the first shader has 18 samplers, and the array of 5000 vectors holds
    // 20000 floats. Others are small but declare things in unusual ways, such as a sampler inside
    // a struct or one name with two types.
    const std::string fragments[] = {
        repeated(17, "uniform sampler2D t", ";\n") + drawn + repeated(17, " + texture(t", ", place)") + end,
        "layout(binding = 40) uniform sampler2D far;\n" + drawn + " + texture(far, place)" + end,
        "uniform sampler2D list[3];\n" + drawn + " + texture(list[1], place)" + end,
        "uniform struct { sampler2D inner; } outer;\n" + drawn + " + texture(outer.inner, place)" + end,
        "uniform struct { sampler2D inner; float number; } outer;\n" + drawn + " * outer.number" + end,
        "uniform float a;\nuniform vec2 a;\n" + drawn + " * a.x" + end,
        "uniform vec4 many[5000];\n" + drawn + " + many[int(place.x * 5000.0)]" + end,
        "void main() { gl_FragDepth = 0.5; }",
    };
    std::vector<std::string> shaders;
    for (const std::string& fragment : fragments) shaders.push_back(vertex_stage + fragment);
    // Passes 60 extra vectors, 240 numbers, from the vertex stage to the fragment stage. The
    // pieces are inserted before text that is searched for in vertex_stage, so a change there must
    // be repeated here.
    std::string wide = vertex_stage + drawn + repeated(60, " + v", "") + end;
    for (const char* const word : {"in", "out"})
        wide.replace(wide.find(std::string(word) + " vec2 place;"), 0,
                     repeated(60, std::string(word) + " vec4 v", ";\n"));
    wide.replace(wide.find("place = TexCoord.xy;"), 0, repeated(60, "v", " = vec4(0.01);\n"));
    shaders.push_back(wide);
    const PictureInfo shown = picture();
    PictureFilter filter(drawing());
    for (const std::string& shader : shaders) {
        folder_.write("much.glsl", shader + "\n#endif\n");
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        filter.set_preset(preset("shaders = 1\nshader0 = much.glsl\n"));
        filter.show(shown, place, whole_window);
        // This message tells whether the card took the shader. If it did, stderr must be empty and
        // the colour is not checked. If not, one line and the plain red picture are expected.
        const bool is_drawn = testing::internal::GetCapturedStdout().find("1 passes") != std::string::npos;
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(std::ranges::count(told, '\n'), is_drawn ? 0 : 1) << shader << told;
        EXPECT_TRUE(is_drawn || window_pixel(200, 60) == red) << shader;
    }
}

TEST_P(PictureFilterTest, IvrasOwnFiltersDraw) {
    const std::string filters = IVRA_SOURCE_DIR "/data/filters/";
    // The presets that are named in OPTIONS.md and in the menu, and all others in the folder.
    std::set<std::string> presets = {filters + "sharp.glslp", filters + "tube.glslp",
                                     filters + "scanlines.glslp"};
    for (const CrtScreen& screen : crt_screens)
        if (screen.filter != "none") presets.insert(filters + std::string(screen.filter) + ".glslp");
    // The set keeps a preset that is found twice from being drawn twice. A named preset without a
    // file stays in the set and fails below, because its message never comes.
    for (const auto& file : std::filesystem::recursive_directory_iterator(filters))
        if (file.path().extension() == ".glslp") presets.insert(file.path());

    const PictureInfo shown = picture();
    PictureFilter filter(drawing());
    for (const std::string& preset : presets) {
        testing::internal::CaptureStdout();
        filter.set_preset(preset);
        filter.show(shown, {0, 0, 640, 480}, whole_window);
        EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("filter: '")) << preset;
        // Sums up each half, because lines and masks may leave single pixels dark.
        const std::vector<uint8_t> pixels = window().graphics().read_window(640, 480);
        std::array<uint32_t, 3> below = {}, above = {};
        // The bottom row comes first, so the first half of the bytes is the lower half. Each half
        // has 460800 bytes, a multiple of 3, so i % 3 is the colour channel in both.
        for (size_t i = 0; i < pixels.size() / 2; ++i) {
            below[i % 3] += pixels[i];
            above[i % 3] += pixels[pixels.size() / 2 + i];
        }
        // An average of 30 out of 255 over the 640 x 240 pixels of a half. If red averages 90
        // above, blue must average less than 15 there, since 4 x 15 + 30 = 90. A black picture
        // fails this, and so does one where the halves blend.
        constexpr uint32_t dim = 30 * 640 * 240;
        EXPECT_GT(above[0], 4 * above[2] + dim) << preset;
        EXPECT_GT(below[2], 4 * below[0] + dim) << preset;
    }
}

}  // namespace
}  // namespace ivra
