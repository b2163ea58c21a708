// Shader programs: Ivra's own, which are cached on disk, and those in players' filters.
#include <gtest/gtest.h>

#include <algorithm>

#include "base/temporary_folder.h"
#include "host/gl/slots.h"
#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

// Makes small programs and draws each into a picture of one pixel, so that a single colour tells
// whether the right program ran with the right inputs.
class ProgramTest : public GraphicsCardTest {
protected:
    // Each program has the same name, whatever its colour, so all of them share one file in the
    // cache. Only the define differs.
    HostProgram make(const std::string& colour) {
        return drawing().make_program({.name = "one",
                                       .defines = "#define COLOUR " + colour + "\n",
                                       .vertex = "whole_picture.vert",
                                       .fragment = R"(
TEXTURE(4) sampler2D u_light;
layout(location = 0) out vec4 o_colour;
void main() { o_colour = COLOUR * texture(u_light, vec2(0)); }
)"});
    }
    // The texture in slot 4 is white, so multiplying by it leaves COLOUR unchanged. A wrong or
    // missing binding could change the result.
    uint32_t colour_of(HostProgram program) {
        const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 1, 1);
        constexpr uint32_t white = 0xFFFFFFFF;
        const TextureLevel level = {.texels = &white, .width = 1, .height = 1};
        const HostTexture light = drawing().make_texture(TexelFormat::Rgba8, {&level, 1});
        drawing().begin_pass({.colour = {picture, LoadOp::Clear}});
        drawing().bind_texture(4, light, HostSampler::None);
        drawing().draw({.program = program}, 0, 3);
        drawing().end_pass();
        return pixel(picture, 1, 0, 0);
    }
    // The colour that the filter draws where TexCoord is (1, 1), with a white texture in slot 4.
    uint32_t filter_colour(HostProgram filter) {
        // Each corner has two floats for its place and two for TexCoord. A shader that takes the
        // place as a vec4 gets z = 0 and w = 1 from OpenGL.
        static constexpr VertexAttribute attributes[] = {{0, VertexFormat::Float2, 0},
                                                         {1, VertexFormat::Float2, 8}};
        static constexpr VertexLayout layout = {16, attributes};
        // All four corners have the TexCoord (1, 1), so it is the same everywhere between them.
        constexpr std::array<float, 16> corners = {-1, -1, 1, 1, -1, 1, 1, 1, 1, -1, 1, 1, 1, 1, 1, 1};
        const HostBuffer strip = drawing().make_buffer(BufferUse::Vertices, sizeof corners);
        drawing().write_buffer(strip, bytes_of(corners));
        const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, 1, 1);
        constexpr uint32_t white = 0xFFFFFFFF;
        const TextureLevel level = {.texels = &white, .width = 1, .height = 1};
        const HostTexture input = drawing().make_texture(TexelFormat::Rgba8, {&level, 1});
        drawing().begin_pass({.colour = {picture, LoadOp::Clear}});
        drawing().bind_vertices(strip, HostBuffer::None);
        drawing().bind_texture(4, input, HostSampler::None);
        drawing().draw({.program = filter, .vertices = &layout, .strip = true}, 0, 4);
        drawing().end_pass();
        return pixel(picture, 1, 0, 0);
    }
};
INSTANTIATE_TEST_SUITE_P(Cards, ProgramTest, each_card, tested_card_name);

// Makes the same program repeatedly and tells from two counters whether it came from the disk or
// from the compiler. Then it damages the file in several ways. Each damaged file must be refused,
// and the program must still draw correctly.
TEST_P(ProgramTest, KeepsCompiledPrograms) {
    const TemporaryFolder folder;
    drawing().set_program_cache(folder / "shaders");
    // Makes and draws the program, and returns true if it was read from the cache.
    const auto was_kept = [&](const std::string& colour, uint32_t shown) {
        const uint32_t read = drawing().programs_read_back(), compiled = drawing().programs_compiled();
        const HostProgram program = make(colour);
        EXPECT_EQ(colour_of(program), shown);
        drawing().forget_program(program);
        // The program must have been either read or compiled, exactly once. An attempt to read
        // that failed must not count as read.
        EXPECT_EQ(drawing().programs_read_back() - read + drawing().programs_compiled() - compiled, 1u);
        return drawing().programs_read_back() > read;
    };
    EXPECT_FALSE(was_kept("vec4(1)", 0xFFFFFFFF));
    const std::string file_name =
        std::string("shaders/one.") + (GetParam().name == std::string("Vulkan") ? "spv" : "bin");
    // Some drivers offer no binary formats for programs. Then nothing is written, and the rest has
    // nothing to test.
    if (!std::filesystem::exists(folder / file_name)) GTEST_SKIP() << "the driver gives no binaries";
    EXPECT_TRUE(was_kept("vec4(1)", 0xFFFFFFFF));
    EXPECT_FALSE(was_kept("vec4(0)", 0));  // the shader has changed, but not its length

    // By now the file holds the program for vec4(0), which replaced the one for vec4(1).
    const std::string good = folder.read(file_name);
    // Positions in the cache file. The binary's length takes four bytes from 31, so the identity
    // follows at 35.
    const size_t identity = 35, binary_length = 31;
    std::string no_binary = good, refused = good;
    // Four bytes replace four, so the file keeps its size, and only the stored length becomes 0.
    no_binary.replace(binary_length, 4, 4, '\0');
    refused.replace(15, 4, 4, '\xEE');  // the binary's format
    const std::string damaged[] = {"",
                                   good.substr(0, 20),
                                   good.substr(0, good.size() - 1),
                                   good + '\0',
                                   std::string(good).replace(0, 1, "I"),
                                   std::string(good).replace(identity, 1, "?"),
                                   std::string(good).replace(19, 4, 4, '\xFF'),
                                   no_binary,
                                   refused};
    // The first call must compile and also replace the damaged file. The second call proves it,
    // because it finds a good file again.
    for (const std::string& file : damaged) {
        folder.write(file_name, file);
        EXPECT_FALSE(was_kept("vec4(0)", 0)) << "damage " << &file - damaged;
        EXPECT_TRUE(was_kept("vec4(0)", 0)) << "damage " << &file - damaged;
    }

    drawing().set_program_cache("");
    // The same program was read back a moment ago, but without the folder it must be compiled.
    EXPECT_FALSE(was_kept("vec4(0)", 0));
}

// filter_colour() gives no COLOR. OpenGL's default for such an attribute is (0, 0, 0, 1), so its x
// and y add nothing to `place`.
constexpr const char* filter_vertex = R"(#version 330
in vec4 VertexCoord;
in vec4 COLOR;
in vec2 TexCoord;
uniform mat4 MVPMatrix;
out vec2 place;
void main() { gl_Position = MVPMatrix * VertexCoord; place = TexCoord + COLOR.xy; }
)";

// Sets each uniform by its name. A value of the wrong type or size must be refused and must leave
// the earlier value in place, which the colour at the end shows.
TEST_P(ProgramTest, FiltersTakeLooseUniforms) {
    const HostProgram filter = drawing().make_filter_program("soft.glsl", filter_vertex, R"(#version 330
uniform sampler2D Texture;
uniform vec2 InputSize;
uniform int FrameCount;
uniform float strength;
in vec2 place;
out vec4 colour;
void main() { colour = vec4(place, strength, 1) * texture(Texture, place) * InputSize.x * float(FrameCount); }
)");
    ASSERT_NE(filter, HostProgram::None);
    constexpr std::array<float, 16> identity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    // The shader uses only x. If it received the 9, blue would be 0.2 * 9, far above 1, and would
    // show as 0xFF instead of 0x33.
    constexpr std::array<float, 2> size = {1, 9};
    constexpr float strength = 0.2f;
    EXPECT_TRUE(drawing().has_uniform(filter, "strength"));
    EXPECT_FALSE(drawing().has_uniform(filter, "OutputSize"));
    EXPECT_TRUE(drawing().set_uniform(filter, "MVPMatrix", identity));
    EXPECT_TRUE(drawing().set_uniform(filter, "InputSize", size));
    // The filter does not declare OutputSize. Setting it still succeeds, so a caller may offer the
    // same values to each filter.
    EXPECT_TRUE(drawing().set_uniform(filter, "OutputSize", size));
    EXPECT_TRUE(drawing().set_uniform(filter, "strength", {&strength, 1}));
    EXPECT_TRUE(drawing().set_uniform(filter, "FrameCount", 1));
    // A sampler's value is its slot, and filter_colour() binds its texture to slot 4.
    EXPECT_TRUE(drawing().set_uniform(filter, "Texture", 4));
    // An int for a float, 16 floats for a vec2, and a float for an int.
    EXPECT_FALSE(drawing().set_uniform(filter, "strength", 1));
    EXPECT_FALSE(drawing().set_uniform(filter, "InputSize", identity));
    EXPECT_FALSE(drawing().set_uniform(filter, "FrameCount", {&strength, 1}));

    // Red and green are 1 from `place`, and blue is the strength: 0.2 * 255 = 51, or 0x33.
    EXPECT_EQ(filter_colour(filter), 0xFF33FFFF);
}

// Old filters use GLSL 1.20. In this filter, the fragment shader does not declare a varying that the vertex
// shader writes.
TEST_P(ProgramTest, OldFiltersDraw) {
    const HostProgram filter = drawing().make_filter_program("old.glsl", R"(#version 120
attribute vec4 VertexCoord;
attribute vec2 TexCoord;
varying vec4 left_out;
varying vec2 place;
void main() { gl_Position = VertexCoord; left_out = vec4(0.7); place = TexCoord; }
)",
                                                             R"(#version 120
uniform sampler2D Texture;
uniform float kept = 0.5 * 0.4, given = 1.0;
varying vec2 place;
void main() { gl_FragColor = vec4(place.x, kept, given, 1.0) * texture2D(Texture, place); }
)");
    ASSERT_NE(filter, HostProgram::None);
    constexpr float half = 0.6f;
    EXPECT_TRUE(drawing().has_uniform(filter, "given"));
    EXPECT_TRUE(drawing().set_uniform(filter, "given", {&half, 1}));
    EXPECT_TRUE(drawing().set_uniform(filter, "Texture", 4));
    // `kept` was never set, so it must keep its initial value, 0.5 * 0.4 = 0.2, or 0x33 in green.
    // `given` was changed from 1 to 0.6, or 0x99 in blue.
    EXPECT_EQ(filter_colour(filter), 0xFF9933FF);
}

// The four filters fail in different ways: one does not compile, one expects a vec3 where the
// vertex shader writes a vec2, one uses a cube texture, and one has a uniform block. Each must
// give None and a single line on stderr.
TEST_P(ProgramTest, RefusesFiltersWithOneLine) {
    const struct {
        const char* fragment;
        // How the message must begin. For the first two, the rest comes from the driver and
        // differs between drivers.
        const char* line;
    } cases[] = {
        {"#version 330\nvoid main() { nonsense;\nnonsense + 1; }\n",
         "ERROR: filter: bad.glsl (fragment) does not build: "},
        {"#version 330\nin vec3 place;\nout vec4 c;\nvoid main() { c = place.xyzz; }\n",
         "ERROR: filter: bad.glsl does not link: "},
        {"#version 330\nuniform samplerCube sky;\nout vec4 c;\nvoid main() { c = texture(sky, vec3(1)); }\n",
         "ERROR: filter: bad.glsl does not link: sky is neither a number nor a flat texture"},
        {"#version 330\nuniform Loose { vec4 block; };\nout vec4 c;\nvoid main() { c = block; }\n",
         "ERROR: filter: bad.glsl does not link: a filter has loose uniforms only"},
    };
    for (const auto& [fragment, line] : cases) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(drawing().make_filter_program("bad.glsl", filter_vertex, fragment), HostProgram::None);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(told.substr(0, std::strlen(line)), line);
        // The first filter has errors on two lines, and a driver may report them on several. They
        // must be joined into one line.
        EXPECT_EQ(std::ranges::count(told, '\n'), 1) << told;
    }
}

// Some drivers do not list GLSL's built-in outputs, such as gl_FragColor.
TEST(FilterOutputs, NeedNotBeListed) {
    // Replaces an OpenGL function with one that reports no outputs, as such drivers do. Filters
    // that write a built-in output must still be accepted, but one that writes nothing must be
    // refused.
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    CardWindow window;
    ASSERT_TRUE(window);
    // The function below has to become a plain function pointer, so it cannot capture anything. It
    // can use `list` only because that is static.
    static const auto list = __glewGetProgramInterfaceiv;
    __glewGetProgramInterfaceiv = [](GLuint program, GLenum things, GLenum what, GLint* value) {
        list(program, things, what, value);
        // Other questions still get the real answer.
        if (things == GL_PROGRAM_OUTPUT) *value = 0;
    };
    constexpr std::pair<const char*, bool> cases[] = {
        {"gl_FragColor = vec4(1.0);", true}, {"gl_FragData[0] = vec4(1.0);", true}, {"", false}};
    for (const auto& [statement, is_taken] : cases) {
        const std::string fragment = "#version 330\nvoid main() { " + std::string(statement) + " }\n";
        const HostProgram filter = window.drawing().make_filter_program("old.glsl", filter_vertex, fragment);
        EXPECT_EQ(filter != HostProgram::None, is_taken) << statement;
    }
    // The pointer is global, so later tests would otherwise get the false answer too.
    __glewGetProgramInterfaceiv = list;
}

TEST(Places, AreReadFromShaders) {
    // The definition of the macro and the commented line must not count as slots. Spaces in front,
    // a precision, a tab before the semicolon and the size of an array must not disturb the names.
    constexpr const char* shader = R"(
#define TEXTURE(place) uniform
//   TEXTURE(7) sampler2D u_comment;
TEXTURE(0) sampler2D u_picture;
  TEXTURE(12)  highp sampler2D  u_tab	;
BLOCK(3) View { mat4 projection; } view;
TEXTURE(5) sampler2D u_lights[2];)";
    EXPECT_EQ(gl_slots(shader, "TEXTURE"),
              (std::vector<GlSlot>{{"u_picture", 0}, {"u_tab", 12}, {"u_lights", 5}}));
    // A block is known by its own name, View, and not by the name of its instance, `view`.
    EXPECT_EQ(gl_slots(shader, "BLOCK"), (std::vector<GlSlot>{{"View", 3}}));
}

}  // namespace
}  // namespace ivra
