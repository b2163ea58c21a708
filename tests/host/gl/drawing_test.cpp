// Tests drawing passes and draw calls in a real window.
#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

#include "host/gl/window_fixture.h"

namespace ivra {
namespace {

// Views the container's memory without copying it, so the container must outlive the span. A
// temporary is fine as an argument, because it lives until the end of the whole call.
template <class Values>
std::span<const uint8_t> bytes_of(const Values& values) {
    return {reinterpret_cast<const uint8_t*>(values.data()), values.size() * sizeof(values[0])};
}

// One attribute at location 0 with three floats. A corner therefore takes 3 * 4 = 12 bytes, which
// is the stride below.
constexpr VertexAttribute corner_attributes[] = {{0, VertexFormat::Float3, 0}};
constexpr VertexLayout corner_layout = {12, corner_attributes};

// Gives each test a small picture, a depth picture, one program, and corners and indices that are
// already bound. A test chooses colours with write_colours() and set_colour(), draws in a pass,
// ends the pass, and then reads pixels with at().
class DrawingTest : public GraphicsCardTest {
protected:
    // One unit in x or y is half of the picture, so a rectangle from x = -1 to x = 0 covers
    // columns 0 to 3.
    static constexpr uint32_t width = 8, height = 4;

    void SetUp() override {
        GraphicsCardTest::SetUp();
        // A skip or a fatal failure only leaves the base class's SetUp(), not this one. Without
        // this check, the lines below would use a window that may not be there.
        if (IsSkipped() || HasFatalFailure()) return;
        picture_ = drawing().make_picture(TexelFormat::Rgba8, width, height);
        depth_ = drawing().make_picture(TexelFormat::Depth24, width, height);
        // INSTANCE_NUMBER moves each further instance to the right by one unit, which is four
        // columns here. The colour comes from block 3, which set_colour() binds.
        coloured_ = drawing().make_program({.name = "coloured",
                                            .vertex = R"(
layout(location = 0) in vec3 i_place;
void main() { POSITION(vec4(i_place + vec3(INSTANCE_NUMBER, 0, 0), 1)); }
)",
                                            .fragment = R"(
BLOCK(3) Colour { vec4 colour; };
layout(location = 0) out vec4 o_colour;
void main() { o_colour = colour; }
)"});
        // A rectangle over half the picture, then a nearer triangle over all of it.
        const std::array<float, 24> corners = {-1, -1, 0,    0, -1, 0,    -1, 1, 0,    0, 1, 0,
                                               -1, -1, -0.5, 3, -1, -0.5, -1, 3, -0.5, 0, 0, 0};
        // The first six indices are the rectangle's two triangles, and the last three, from index
        // 6, are the large triangle. All three triangles run counter-clockwise, which the culling
        // test needs. The eighth corner is not used.
        const std::array<uint32_t, 9> indices = {0, 1, 2, 2, 1, 3, 4, 5, 6};
        // The buffer starts with 4 bytes but receives 8 corners * 12 bytes = 96, so write_buffer()
        // has to enlarge it. The index buffer's 36 bytes hold exactly 9 indices.
        const HostBuffer vertices = drawing().make_buffer(BufferUse::Vertices, 4);
        const HostBuffer index_buffer = drawing().make_buffer(BufferUse::Indices, 36);
        drawing().write_buffer(vertices, bytes_of(corners));
        drawing().write_buffer(index_buffer, bytes_of(indices));
        drawing().bind_vertices(vertices, index_buffer);
        colours_ = drawing().make_buffer(BufferUse::Blocks, 0);
    }

    // Writes the colours from which set_colour() chooses.
    void write_colours(const std::vector<std::array<float, 4>>& colours) {
        // A block may start only at a multiple of the alignment. With an alignment of 256, two
        // colours start at 0 and 256. The 16 bytes at the end keep the last colour inside the
        // vector even if the alignment is smaller than a colour.
        std::vector<uint8_t> blocks(colours.size() * drawing().uniform_block_alignment() + 16);
        for (size_t i = 0; i < colours.size(); ++i)
            std::ranges::copy(bytes_of(colours[i]), &blocks[i * drawing().uniform_block_alignment()]);
        drawing().write_buffer(colours_, blocks);
    }
    // Binds the 16 bytes of one colour to slot 3, where the fragment shader reads them. The number
    // must be below the count that was last given to write_colours().
    void set_colour(size_t number) {
        drawing().bind_uniform_block(3, colours_, number * drawing().uniform_block_alignment(), 16);
    }
    // Red is in the lowest byte and alpha in the highest. Opaque red is 0xFF0000FF, and opaque
    // blue is 0xFFFF0000.
    uint32_t at(uint32_t x, uint32_t y) { return pixel(picture_, width, x, y); }

    // GoogleTest builds a new fixture object for each test, so these are None until SetUp() has
    // made them, and no test sees another's pictures.
    HostTexture picture_ = HostTexture::None, depth_ = HostTexture::None;
    HostProgram coloured_ = HostProgram::None;
    HostBuffer colours_ = HostBuffer::None;
};
INSTANTIATE_TEST_SUITE_P(Cards, DrawingTest, each_card, tested_card_name);

// Blue fills the left half of a green picture. Then two red instances fill row 0 only. Row 3 must
// still show blue on the left and green on the right, so neither the later colour nor the scissor
// may affect the first draw.
TEST_P(DrawingTest, DrawsWhatIsBound) {
    const Pipeline pipeline = {.program = coloured_, .vertices = &corner_layout};
    write_colours({{1, 0, 0, 1}, {0, 0, 1, 1}});
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear, {0, 1, 0, 1}}});
    set_colour(1);
    drawing().draw_indexed(pipeline, 0, 6);
    set_colour(0);
    drawing().set_scissor(Area{0, 0, 8, 1});
    // The second instance lies four columns further right, so together they cover all eight
    // columns of row 0.
    drawing().draw_indexed(pipeline, 0, 6, 2);
    drawing().end_pass();
    EXPECT_EQ(at(0, 0), 0xFF0000FF);
    EXPECT_EQ(at(7, 0), 0xFF0000FF);  // drawn by the second instance
    EXPECT_EQ(at(0, 3), 0xFFFF0000);
    EXPECT_EQ(at(7, 3), 0xFF00FF00);
}

// The first pass leaves the picture red with a white column 2. The second pass draws blue into
// columns 0 and 1 only, so columns 2, 3 and 7 show whether the earlier pixels were kept.
TEST_P(DrawingTest, TestsDepthAndClearsInTheMiddle) {
    const Pipeline pipeline = {.program = coloured_,
                               .vertices = &corner_layout,
                               .depth_test = DepthTest::LessOrEqual,
                               .depth_write = true};
    write_colours({{1, 0, 0, 1}, {0, 0, 1, 1}});
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear}, .depth = {depth_, LoadOp::Clear}});
    set_colour(0);
    drawing().draw_indexed(pipeline, 6, 3);  // the near triangle, which covers the whole picture
    set_colour(1);
    // Without the depth test, the left half would turn blue, and the check of column 3 would fail.
    drawing().draw_indexed(pipeline, 0, 6);  // the left half, hidden by the triangle
    drawing().set_scissor(Area{0, 0, 1, 1});
    drawing().clear({2, 0, 1, 4}, {1, 1, 1, 1});  // clear() ignores the scissor
    drawing().end_pass();
    // The colour names no LoadOp here, and the checks need the old pixels to stay. Only the depth
    // is cleared, because the near triangle's depth would hide the rectangle again. Blue is still
    // bound from the first pass, but the scissor of that pass must no longer apply.
    drawing().begin_pass({.colour = {picture_}, .depth = {depth_, LoadOp::Clear}});
    // The viewport is half as wide as the picture, so the rectangle shrinks from four columns to
    // two.
    drawing().set_viewport({0, 0, 4, 4});
    drawing().draw_indexed(pipeline, 0, 6);
    drawing().end_pass();
    EXPECT_EQ(at(0, 3), 0xFFFF0000);
    EXPECT_EQ(at(2, 3), 0xFFFFFFFF);
    EXPECT_EQ(at(3, 3), 0xFF0000FF);
    EXPECT_EQ(at(7, 3), 0xFF0000FF);
}

// Draws at one depth over three different cleared depths for each comparison. The picture is
// cleared before each draw, so a pixel other than 0 means that the test let the rectangle through.
TEST_P(DrawingTest, ComparesDepths) {
    static constexpr struct {
        DepthTest test;
        std::array<bool, 3> drawn;  // if the new depth is smaller, equal or larger
    } cases[] = {
        {DepthTest::Off, {true, true, true}},          {DepthTest::Never, {false, false, false}},
        {DepthTest::Less, {true, false, false}},       {DepthTest::Equal, {false, true, false}},
        {DepthTest::LessOrEqual, {true, true, false}}, {DepthTest::Greater, {false, false, true}},
        {DepthTest::NotEqual, {true, false, true}},    {DepthTest::GreaterOrEqual, {false, true, true}},
        {DepthTest::Always, {true, true, true}},
    };
    write_colours({{1, 1, 1, 1}});
    for (const auto& [test, drawn] : cases) {
        const Pipeline pipeline = {
            .program = coloured_, .vertices = &corner_layout, .depth_test = test, .depth_write = true};
        for (size_t i = 0; i < drawn.size(); ++i) {
            // In the order of `drawn`: 0.5 is smaller than 0.75, equal to 0.5 and larger than
            // 0.25. For example, Less must draw only over 0.75.
            const float below = std::array{0.75f, 0.5f, 0.25f}[i];
            drawing().begin_pass(
                {.colour = {picture_, LoadOp::Clear}, .depth = {depth_, LoadOp::Clear, below}});
            set_colour(0);
            drawing().draw_indexed(pipeline, 0, 6);  // at a depth of 0.5
            drawing().end_pass();
            EXPECT_EQ(at(0, 0) != 0, drawn[i]) << "test " << static_cast<int>(test) << " over " << below;
        }
    }
}

// An empty area must leave the picture unchanged, even in a new OpenGL context, where the scissor still
// covers the whole window.
TEST_P(DrawingTest, LeavesAllAloneOutsideAnEmptyArea) {
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear, {0, 0, 1, 1}}});
    // Both the width and the height are 0. If that were taken as "no limit", the blue picture
    // would turn white.
    drawing().clear({}, {1, 1, 1, 1});
    drawing().end_pass();
    EXPECT_EQ(at(0, 0), 0xFFFF0000);
}

// A slot that the shader does not use may hold anything. Here, the slots hold a deleted picture, the picture
// that is being drawn into, and a range beyond the end of a shortened buffer.
TEST_P(DrawingTest, PlacesThatNobodyReadsMayHoldAnything) {
    // The first pass binds these things while they are still valid. Then the test spoils them, and
    // the second pass draws without binding slots 0 and 1 again. The program reads only block 3,
    // so the picture must turn red regardless.
    const HostBuffer shorter = drawing().make_buffer(BufferUse::Blocks, 0);
    const HostTexture gone = drawing().make_picture(TexelFormat::Rgba8, 1, 1);
    drawing().write_buffer(shorter, {});  // as a scene without meshes does
    // The range that is bound below, from 32768 to 32784, has to exist at that moment. It falls
    // outside only when the buffer shrinks to 16 bytes.
    drawing().write_buffer(shorter, std::vector<uint8_t>(65536));
    write_colours({{1, 0, 0, 1}});
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear}});
    drawing().bind_uniform_block(1, shorter, 32768, 16);
    drawing().bind_texture(0, picture_, HostSampler::None);
    drawing().bind_texture(1, gone, HostSampler::None);
    drawing().end_pass();
    drawing().write_buffer(shorter, std::vector<uint8_t>(16));
    // This comes after bind_texture(), so that slot 1 still refers to the picture when it is
    // deleted.
    drawing().forget_textures({&gone, 1});
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear}});
    set_colour(0);
    drawing().draw_indexed({.program = coloured_, .vertices = &corner_layout}, 6, 3);
    drawing().set_viewport({});  // an empty viewport: nothing is drawn
    drawing().draw_indexed({.program = coloured_, .vertices = &corner_layout, .write_colour = false}, 6, 3);
    drawing().end_pass();
    EXPECT_EQ(at(0, 0), 0xFF0000FF);
}

// The large triangle runs counter-clockwise. `plain` sees its front and draws it in red, while
// `turned` sees its back and must drop it. If culling were the wrong way round, green would
// appear. The window is tested as well, because turning the rows upside down also reverses the
// direction in which corners run.
TEST_P(DrawingTest, CullsTheBackInPicturesAndInTheWindow) {
    const Pipeline plain = {.program = coloured_, .vertices = &corner_layout, .cull_back = true};
    Pipeline turned = plain;
    turned.front_clockwise = true;
    write_colours({{1, 0, 0, 1}, {0, 1, 0, 1}});
    // Draws both ways and also ends the pass, so the caller only begins one.
    const auto draw_both = [&] {
        set_colour(0);
        drawing().draw_indexed(plain, 6, 3);
        set_colour(1);
        drawing().draw_indexed(turned, 6, 3);
        drawing().end_pass();
    };
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear}});
    draw_both();
    EXPECT_EQ(at(0, 0), 0xFF0000FF);
    drawing().begin_window_pass(64, 64, LoadOp::Clear);
    draw_both();
    // A pixel has three bytes here, with red first. Green or the cleared background would give 0.
    EXPECT_EQ(window().graphics().read_window(64, 64).front(), 0xFF);
}

// Each case draws (1, 0, 0, 0.5) over `below`, which is 0xCC666666 when stored. The four factors
// are for the source colour, the target colour, the source alpha and the target alpha. In the
// first case, red is 1 * 0.5 + 0.4 * 0.5 = 0.7, or 0xB3, green and blue are 0.4 * 0.5 = 0.2, or
// 0x33, and alpha is 0.8 * 0.5 = 0.4, or 0x66.
TEST_P(DrawingTest, BlendsAndMasks) {
    constexpr auto below = std::array{0.4f, 0.4f, 0.4f, 0.8f};
    const Pipeline plain = {.program = coloured_, .vertices = &corner_layout};
    const auto blended = [&](Blending blending) {
        Pipeline pipeline = plain;
        pipeline.blending = blending;
        return pipeline;
    };
    // These two do not blend. Each must leave the masked channels as they were cleared: 0x666666
    // for the colour, or 0xCC for alpha.
    Pipeline no_colour = plain, no_alpha = plain;
    no_colour.write_colour = false;
    no_alpha.write_alpha = false;
    const struct {
        Pipeline pipeline;
        // Alpha, blue, green and red, from the highest byte to the lowest.
        uint32_t shown;
    } cases[] = {
        {blended(
             {Factor::SourceAlpha, Factor::OneMinusSourceAlpha, Factor::Zero, Factor::OneMinusSourceAlpha}),
         0x663333B3},
        {blended({Factor::TargetColour, Factor::Zero, Factor::Zero, Factor::Zero}), 0x00000066},
        {blended({Factor::One, Factor::One, Factor::Zero, Factor::One}), 0xCC6666FF},
        {blended({Factor::Zero, Factor::SourceColour, Factor::Zero, Factor::One}), 0xCC000066},
        {blended({Factor::Zero, Factor::OneMinusSourceColour, Factor::Zero, Factor::One}), 0xCC666600},
        {blended({Factor::OneMinusTargetColour, Factor::Zero, Factor::Zero, Factor::One}), 0xCC000099},
        {blended({Factor::TargetAlpha, Factor::Zero, Factor::Zero, Factor::One}), 0xCC0000CC},
        {blended({Factor::OneMinusTargetAlpha, Factor::Zero, Factor::Zero, Factor::One}), 0xCC000033},
        {no_colour, 0x80666666},
        {no_alpha, 0xCC0000FF},
        {plain, 0x800000FF},
    };
    write_colours({{1, 0, 0, 0.5f}});
    for (size_t i = 0; i < std::size(cases); ++i) {
        drawing().begin_pass({.colour = {picture_, LoadOp::Clear, below}});
        set_colour(0);
        drawing().draw_indexed(cases[i].pipeline, 6, 3);
        drawing().end_pass();
        const uint32_t drawn = at(0, 0);
        // Compares each channel by itself and allows a difference of 1, since cards may round
        // differently: 0.7 * 255 is 178.5. Comparing whole words would let a small difference in
        // one channel look like a large one.
        for (unsigned shift = 0; shift < 32; shift += 8)
            EXPECT_NEAR(drawn >> shift & 0xFF, cases[i].shown >> shift & 0xFF, 1) << "case " << i;
    }
}

TEST_P(DrawingTest, DrawsIntoTwoPicturesAndBlendsOnlyTheFirst) {
    const HostTexture second = drawing().make_picture(TexelFormat::Rg32F, width, height);
    const HostProgram both =
        drawing().make_program({.name = "both", .vertex = "whole_picture.vert", .fragment = R"(
layout(location = 0) out vec4 o_colour;
layout(location = 1) out vec4 o_second;
void main() { o_colour = vec4(0.2, 0, 0, 1); o_second = vec4(0.4, 1, 0, 0); }
)"});
    const Blending add = {Factor::One, Factor::One, Factor::One, Factor::One};
    drawing().begin_pass(
        {.colour = {picture_, LoadOp::Clear}, .second_colour = {second, LoadOp::Clear, {0.4f, 0, 0, 0}}});
    drawing().draw({.program = both, .blending = add}, 0, 3);
    drawing().draw({.program = both, .blending = add}, 0, 3);
    drawing().end_pass();
    EXPECT_EQ(at(0, 0), 0xFF000066);
    // The second picture has only red and green. Blue reads as 0 and alpha as 1.
    EXPECT_EQ(pixel(second, width, 0, 0), 0xFF00FF66);
}

// Sends whole numbers from the vertices through the shaders into two pictures, first into both and
// then into the second alone. A second program compares them as whole numbers and shows the
// answers as colours.
TEST_P(DrawingTest, DrawsWholeNumbersAlsoIntoTheSecondPictureAlone) {
    struct Corner {
        std::array<float, 4> place;
        std::array<uint32_t, 2> numbers;
    };
    // The numbers follow the four floats, so they start at byte 16, and a corner takes 24 bytes.
    static constexpr VertexAttribute attributes[] = {{0, VertexFormat::Float4, 0},
                                                     {1, VertexFormat::UInt2, 16}};
    static constexpr VertexLayout layout = {sizeof(Corner), attributes};
    // A float has only 24 significant bits, so neither number would survive a conversion to float
    // on the way.
    constexpr std::array<uint32_t, 2> numbers = {0xFFFFFFFF, 0x12345678};
    // Dividing by w = 2 gives (-1, -1), (3, -1) and (-1, 3), one triangle that covers the whole
    // picture.
    const std::array<Corner, 3> corners = {
        {{{-2, -2, 0, 2}, numbers}, {{6, -2, 0, 2}, numbers}, {{-2, 6, 0, 2}, numbers}}};
    const HostBuffer vertices = drawing().make_buffer(BufferUse::Vertices, 0);
    drawing().write_buffer(vertices, bytes_of(corners));
    const HostProgram both = drawing().make_program({.name = "numbers",
                                                     .vertex = R"(
layout(location = 0) in vec4 i_place;
layout(location = 1) in uvec2 i_numbers;
layout(location = 0) flat out uvec2 v_numbers;
void main() { POSITION(i_place); v_numbers = i_numbers; }
)",
                                                     .fragment = R"(
layout(location = 0) flat in uvec2 v_numbers;
layout(location = 0) out uvec2 o_first;
layout(location = 1) out uvec2 o_second;
void main() { o_first = v_numbers; o_second = v_numbers; }
)"});
    // Red means that the first picture still has its cleared numbers, green that it has the drawn
    // ones, and blue that the second picture has the drawn ones.
    const HostProgram compare =
        drawing().make_program({.name = "compare", .vertex = "whole_picture.vert", .fragment = R"(
TEXTURE(0) usampler2D u_first;
TEXTURE(1) usampler2D u_second;
layout(location = 0) out vec4 o_colour;
void main() {
    uvec2 first = texelFetch(u_first, ivec2(0), 0).rg;
    uvec2 second = texelFetch(u_second, ivec2(0), 0).rg;
    o_colour = vec4(first == uvec2(7, 9), first == uvec2(0xFFFFFFFFu, 0x12345678u),
                    second == uvec2(0xFFFFFFFFu, 0x12345678u), 1);
}
)"});
    const std::array pictures = {drawing().make_picture(TexelFormat::Rg32U, width, height),
                                 drawing().make_picture(TexelFormat::Rg32U, width, height)};
    for (const bool second_alone : {true, false}) {
        // The first picture must hold 7 and 9 as whole numbers after the clear. The second is
        // cleared in both rounds, so numbers left from the first round cannot satisfy the second.
        drawing().begin_pass({.colour = {pictures[0], LoadOp::Clear, {7, 9, 0, 0}},
                              .second_colour = {pictures[1], LoadOp::Clear}});
        drawing().bind_vertices(vertices, HostBuffer::None);
        // The two write flags hold back only the first picture. The second must receive its
        // numbers in either round.
        drawing().draw({.program = both,
                        .vertices = &layout,
                        .write_colour = !second_alone,
                        .write_alpha = !second_alone},
                       0, 3);
        drawing().end_pass();
        // The old pixels do not matter, because the next draw covers all of them.
        drawing().begin_pass({.colour = {picture_, LoadOp::DontCare}});
        drawing().bind_texture(0, pictures[0], HostSampler::None);
        drawing().bind_texture(1, pictures[1], HostSampler::None);
        drawing().draw({.program = compare}, 0, 3);
        drawing().end_pass();
        EXPECT_EQ(at(0, 0), second_alone ? 0xFFFF00FF : 0xFFFFFF00);
    }
}

// The shader writes its row number into red. The viewport starts at row 10 and is 30 rows high, so
// rows 10 to 39 must contain their own numbers, and rows 9 and 40 must stay black. The cleared
// square covers rows 0 to 4, also counted from the top.
TEST_P(DrawingTest, WindowCountsRowsFromTheTop) {
    int size[2] = {};
    SDL_GetWindowSizeInPixels(window().window(), &size[0], &size[1]);
    const uint32_t columns = static_cast<uint32_t>(size[0]), rows = static_cast<uint32_t>(size[1]);
    const HostProgram row =
        drawing().make_program({.name = "row", .vertex = "whole_picture.vert", .fragment = R"(
WINDOW_ROWS
layout(location = 0) out vec4 o_colour;
void main() { o_colour = vec4(floor(gl_FragCoord.y) / 255, 0, 1, 1); }
)"});
    drawing().begin_window_pass(columns, rows, LoadOp::Clear);
    drawing().set_viewport({0, 10, 20, 30});
    drawing().draw({.program = row}, 0, 3);
    drawing().clear({0, 0, 5, 5}, {0, 1, 0, 1});
    drawing().end_pass();
    const std::vector<uint8_t> pixels = window().graphics().read_window(columns, rows);
    const auto from_top = [&](uint32_t y) {
        // read_window() gives the lowest row first, with three bytes per pixel, so row y from the
        // top is row rows - 1 - y in the data. This reads the leftmost pixel, which lies in both
        // the viewport and the cleared square.
        const uint8_t* pixel = &pixels.at(size_t{3} * columns * (rows - 1 - y));
        return std::array{pixel[0], pixel[1], pixel[2]};
    };
    using Rgb = std::array<uint8_t, 3>;
    EXPECT_EQ(from_top(4), (Rgb{0, 255, 0}));
    EXPECT_EQ(from_top(9), (Rgb{0, 0, 0}));
    EXPECT_EQ(from_top(10), (Rgb{10, 0, 255}));
    EXPECT_EQ(from_top(39), (Rgb{39, 0, 255}));
    EXPECT_EQ(from_top(40), (Rgb{0, 0, 0}));
    window().graphics().present(false);
}

// Draws the same thing twice. Before the second time, the test removes OpenGL's binding functions. If the
// second draw() bound anything again, the test would crash.
TEST_P(DrawingTest, BindsNothingTwice) {
    const Pipeline pipeline = {.program = coloured_,
                               .vertices = &corner_layout,
                               .blending = {Factor::SourceAlpha, Factor::OneMinusSourceAlpha}};
    write_colours({{1, 0, 0, 0.5f}});
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear}});
    const auto draw = [&] {
        drawing().bind_texture(1, depth_, HostSampler::None);
        set_colour(0);
        drawing().draw_indexed(pipeline, 6, 3);
    };
    // The first draw may bind whatever it needs.
    draw();
    // std::tie() holds references to GLEW's global pointers, so setting its elements to null
    // changes the pointers themselves. The tuple after it holds copies, from which they are
    // restored.
    const auto binders =
        std::tie(__glewUseProgram, __glewBindVertexArray, __glewBindBufferRange, __glewBindSampler,
                 __glewActiveTexture, __glewBlendFuncSeparate, __glewEnablei);
    const auto functions =
        std::tuple(__glewUseProgram, __glewBindVertexArray, __glewBindBufferRange, __glewBindSampler,
                   __glewActiveTexture, __glewBlendFuncSeparate, __glewEnablei);
    std::apply([](auto&... binder) { ((binder = nullptr), ...); }, binders);
    draw();
    // Later calls and later tests in this process need the functions again. The cast is needed
    // because `binders` is const, and before C++23 a const tuple cannot be assigned to, even if it
    // holds references.
    const_cast<std::remove_const_t<decltype(binders)>&>(binders) = functions;
    drawing().end_pass();
    // One draw at half alpha gives a red of 0.5, or 0x80, and two give 0.75, or 0xBF. A value
    // above 0xA0 therefore proves that the second draw took place.
    EXPECT_GT(at(0, 0) & 0xFF, 0xA0u) << "drawn twice";
}

// Each fragment adds 1 to a counter, and stores the old count in its pixel.
TEST_P(DrawingTest, ShadersStoreNumbers) {
    if (!drawing().has_fragment_lists()) GTEST_SKIP() << "OpenGL 4.1 has no storage buffers";
    const HostTexture heads = drawing().make_picture(TexelFormat::R32U, width, height);
    const HostBuffer counter = drawing().make_buffer(BufferUse::Storage, 4);
    const HostProgram count =
        drawing().make_program({.name = "count", .vertex = "whole_picture.vert", .fragment = R"(
STORAGE(1) buffer Counter { uint counted; };
IMAGE(0) uimage2D u_heads;
void main() { imageAtomicExchange(u_heads, ivec2(gl_FragCoord.xy), atomicAdd(counted, 1u)); }
)"});
    const HostProgram show =
        drawing().make_program({.name = "show", .vertex = "whole_picture.vert", .fragment = R"(
TEXTURE(5) usampler2D u_heads;
layout(location = 0) out vec4 o_colour;
void main() { o_colour = vec4(texelFetch(u_heads, ivec2(gl_FragCoord.xy), 0).r >= 100u); }
)"});
    std::vector<uint32_t> readbacks;
    // The picture has 32 pixels. Starting at 100, they store 100 to 131 in some order, so all are
    // at least 100 and show white. Starting at 7, they store 7 to 38 and show 0.
    for (const uint32_t first : {100u, 7u}) {
        drawing().write_buffer(counter, bytes_of(std::array{first}));
        // This pass only clears. The value 3 is below 100, so a pixel that nobody stored to would
        // not show white in the first round.
        drawing().begin_pass({.colour = {heads, LoadOp::Clear, {3, 0, 0, 0}}});
        drawing().end_pass();
        drawing().begin_pass({.colour = {picture_, LoadOp::Clear}});
        drawing().bind_image(0, heads);
        drawing().bind_storage(1, counter);
        drawing().draw({.program = count, .write_colour = false, .write_alpha = false}, 0, 3);
        drawing().end_pass();
        // What shaders store in images and buffers is not sure to be visible to later reads
        // without a barrier. Both the readback and the texture fetch below depend on it.
        drawing().storage_barrier();
        readbacks.push_back(drawing().request_readback(counter, 0));
        drawing().begin_pass({.colour = {picture_, LoadOp::DontCare}});
        drawing().bind_texture(5, heads, HostSampler::None);
        drawing().draw({.program = show}, 0, 3);
        drawing().end_pass();
        EXPECT_EQ(at(7, 3), first == 100 ? 0xFFFFFFFF : 0u);
    }
    // Asks for the later readback first. Each must give the count at the time of its request, 39
    // and 132, although the counter was overwritten between them.
    EXPECT_EQ(drawing().readback_result(readbacks[1]), 7 + width * height);
    EXPECT_EQ(drawing().readback_result(readbacks[0]), 100 + width * height);
}

// In the first round the scissor is empty, so no sample passes, and the clear of column 2 must not
// happen. In the second round one pixel passes, and column 3 must turn white.
TEST_P(DrawingTest, DrawsOnlyAfterSamples) {
    if (drawing().has_fragment_lists()) GTEST_SKIP() << "nobody counts samples where there are lists";
    const Pipeline pipeline = {.program = coloured_, .vertices = &corner_layout};
    write_colours({{1, 1, 1, 1}});
    drawing().begin_pass({.colour = {picture_, LoadOp::Clear}});
    set_colour(0);
    for (const bool some : {false, true}) {
        drawing().set_scissor(Area{0, 0, some ? 1 : 0, 1});
        drawing().begin_occlusion_query();
        drawing().draw_indexed(pipeline, 6, 3);
        const uint32_t query = drawing().end_occlusion_query();
        drawing().draw_only_if_passed(query);
        drawing().clear({some ? 3 : 2, 0, 1, 1}, {1, 1, 1, 1});
        // Lifts the condition. Otherwise, the first round's failed query would also hold back the
        // drawing of the second round.
        drawing().draw_only_if_passed({});
        EXPECT_EQ(drawing().any_samples_passed(query), some);
    }
    drawing().end_pass();
    EXPECT_EQ(at(2, 0), 0u);
    EXPECT_EQ(at(3, 0), 0xFFFFFFFF);
}

TEST_P(DrawingTest, StampsTellTimes) {
    if (!drawing().has_stamps()) GTEST_SKIP() << "the card has no clock";
    const uint32_t first = drawing().make_stamp(), second = drawing().make_stamp();
    EXPECT_LE(drawing().stamp_time(first), drawing().stamp_time(second));
    // The line above has already read this stamp's time, so it must count as ready.
    EXPECT_TRUE(drawing().stamp_ready(second));
    drawing().forget_stamp(first);
    // A forgotten number must be given out again, so that numbers do not run out.
    EXPECT_EQ(drawing().make_stamp(), first);
}

}  // namespace
}  // namespace ivra
