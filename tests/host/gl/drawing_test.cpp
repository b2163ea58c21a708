// The graphics card as everything that draws sees it, in a real window.
#include "host/render/drawing.h"

#include <gtest/gtest.h>

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

class DrawingTest : public OpenGlTest {
protected:
    static constexpr uint32_t width = 8, height = 4;

    HostProgram program(const std::string& fragment) {
        return drawing().make_program({.name = "test", .vertex = "whole_picture.vert", .fragment = fragment});
    }
};
INSTANTIATE_TEST_SUITE_P(OpenGl, DrawingTest, each_gl_version, gl_version_name);

template <class Value>
std::span<const uint8_t> bytes_of(const Value& value) {
    return {reinterpret_cast<const uint8_t*>(value.data()), value.size() * sizeof(value[0])};
}

// A triangle over the lower left half, with its colour from a block that lies behind another one.
TEST_P(DrawingTest, DrawsTriangle) {
    static constexpr VertexAttribute place[] = {{0, VertexFormat::Float2, 0}};
    static constexpr VertexLayout layout = {8, place};
    const HostProgram coloured = drawing().make_program({.name = "test",
                                                         .defines = "#define BLUE 1\n",
                                                         .vertex = R"(
layout(location = 0) in vec2 i_place;
void main() { POSITION(vec4(i_place, 0, 1)); }
)",
                                                         .fragment = R"(
BLOCK(3) Colour { vec4 colour; };
layout(location = 0) out vec4 o_colour;
void main() { o_colour = colour + vec4(0, 0, BLUE, 0); }
)"});
    const std::array<float, 6> corners = {-1, -1, 1, -1, -1, 1};
    const std::array<uint32_t, 3> indices = {0, 1, 2};
    const uint32_t alignment = drawing().block_alignment();
    std::vector<float> colours(alignment / 4 + 4);
    colours[alignment / 4] = colours[alignment / 4 + 3] = 1;

    const HostBuffer vertex_buffer = drawing().make_buffer(BufferUse::Vertices, 4);
    const HostBuffer index_buffer = drawing().make_buffer(BufferUse::Indices, 12);
    const HostBuffer blocks = drawing().make_buffer(BufferUse::Blocks, 0);
    const HostTexture picture = drawing().make_picture(TexelFormat::Rgba8, width, height);
    drawing().write_buffer(vertex_buffer, bytes_of(corners));
    drawing().write_buffer(index_buffer, bytes_of(indices));
    drawing().write_buffer(blocks, bytes_of(colours));

    drawing().begin_pass({.colour = {picture, Begin::Clear, {0, 1, 0, 1}}});
    drawing().bind_vertices(vertex_buffer, index_buffer);
    drawing().bind_block(3, blocks, alignment, 16);
    drawing().draw_indexed({.program = coloured, .vertices = &layout}, 0, 3);
    drawing().end_pass();
    EXPECT_EQ(pixel(picture, width, 0, 0), 0xFFFF00FF);
    EXPECT_EQ(pixel(picture, width, 7, 3), 0xFF00FF00);
}

}  // namespace
}  // namespace ivra
