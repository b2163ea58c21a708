// Tests scenes on a real graphics card: how their meshes affect each other, and which of the board's pixels
// they cover. plain_comparison_test.cpp checks how single meshes look.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "base/temporary_folder.h"
#include "base/text.h"
#include "host/gl/shader_variants.h"
#include "host/render/hikaru/scene_fixture.h"

namespace ivra::hikaru {
namespace {

// Runs each TEST_P below once for every entry of `each_card`. The plain TESTs open their own
// windows.
INSTANTIATE_TEST_SUITE_P(Cards, SceneTest, each_card, tested_card_name);

constexpr uint32_t undrawn = 0xFF000000;  // alpha 0xFF means that the whole background shows through

// A square that faces the eye. `pixels` is the distance from its middle to each side.
CommandList& square(CommandList& list, float depth, float pixels = 320, Point shift = {0, 0, 0}) {
    // Undoes the perspective of a focal length of 640, so that the size on the screen does not
    // depend on the depth: 320 pixels at depth 10 need 320 * 10 / 640 = 5 units. `shift` is in
    // units, not pixels, and its third part is not used.
    const float side = pixels * depth / 640;
    const auto corner = [&](float x, float y) {
        return Point{x * side + shift[0], y * side + shift[1], -depth};
    };
    // Neighbouring triangles of a strip run in opposite directions, so the second one is marked as
    // flipped to face the same way as the first.
    return list.vertex(corner(-1, -1))
        .vertex(corner(1, -1))
        .vertex(corner(-1, 1), Triangle::Strip)
        .vertex(corner(1, 1), Triangle::Flipped);
}

// A colour from 0 to 255, as in the board's colour buffer.
using Colour = std::array<double, 4>;

// The largest difference in any of the four bytes, not their sum: 0x00FF0000 and 0x00FE0003 are 3
// apart. The bytes are made signed first, because an unsigned difference would wrap around below
// zero.
uint32_t distance(uint32_t a, uint32_t b) {
    uint32_t most = 0;
    for (unsigned shift = 0; shift < 32; shift += 8) {
        const int difference = static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF);
        most = std::max(most, static_cast<uint32_t>(std::abs(difference)));
    }
    return most;
}

// The eight modes of a texture, with the surface's alpha bit clear and set.
TEST_P(SceneTest, MixesTexturesWithTheSurface) {
    const TextureSlot slot = {.format = 1};  // ABGR4444
    machine.load_texture(slot, std::vector<uint16_t>(16 * 16, 0x9C63));
    // The digits of 0x9C63 are alpha, blue, green and red, and each is doubled to 8 bits: red 3
    // becomes 0x33 and alpha 9 becomes 0x99. `first` is the diffuse colour and `second` the
    // ambient one.
    const Colour t = {0x33, 0x66, 0xCC, 0x99}, first = {200, 100, 40}, second = {20, 240, 90};
    // The same as the polygons' alpha below, 204 / 255.
    const double alpha = 0.8;
    // The lower three bits are the texture mode, and 8 and above repeat the modes with the
    // surface's alpha bit set.
    for (uint32_t mode = 0; mode < 16; ++mode) {
        CommandList list = plain_scene();
        list.diffuse(200, 100, 40).ambient(20, 240, 90).surface({.textured = true, .alpha = mode >= 8});
        list.texture(slot).word({0x2C1 | slot.format << 26 | (mode & 7) << 29});
        square(list.polygons(PolygonType::Opaque, 204), 10);

        Colour expected;
        for (size_t i = 0; i < 3; ++i) {
            const auto mix = [&](double a, double b, double share) { return a + (b - a) * share; };
            // For red, mode 1 gives 200 + (51 - 200) * 0.6 = 110.6, mode 2 gives 51 * 20 / 255 =
            // 4, and mode 5 gives 200 + (20 - 200) * 0.2 = 164. From 8 on, all modes take the
            // default branch and mix by the surface's alpha: 200 + (51 - 200) * 0.8 = 80.8.
            switch (mode) {
                case 1: expected[i] = mix(first[i], t[i], t[3] / 255); break;
                case 2: expected[i] = t[i] * second[i] / 255; break;
                case 4: expected[i] = first[i]; break;
                case 5: expected[i] = mix(first[i], second[i], t[i] / 255); break;
                default: expected[i] = mode < 8 ? t[i] : mix(first[i], t[i], alpha);
            }
        }
        const uint32_t drawn = draw(list).at(320, 240);
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(drawn >> 8 * i & 0xFF, expected[i], 1) << "mode " << mode << " part " << i;
    }
}

// Draws up to 20 layers. sort.glsl and DepthPeeling handle only 8 at a time, so they need several rounds.
TEST_P(SceneTest, BlendsTranslucentPolygonsFromFarToNear) {
    struct Layer {
        int depth;
        std::array<uint8_t, 3> colour;
        uint8_t alpha;
        uint32_t mode;  // 1 multiplies, 2 adds
    };
    // The fixed seed gives each card the same layers, so a failure can be repeated.
    std::mt19937 random(5);
    const auto pick = [&](int least, int most) { return std::uniform_int_distribution(least, most)(random); };
    for (int round = 0; round < 8; ++round) {
        // The first round has a single layer, which checks blending without any sorting. Later
        // rounds have 20, which take three passes of 8.
        std::vector<Layer> layers(round == 0 ? 1 : 20);
        CommandList list = plain_scene();
        square(list.polygons(PolygonType::Opaque).diffuse(10, 200, 90), 50);
        for (Layer& layer : layers) {
            for (uint8_t& part : layer.colour) part = static_cast<uint8_t>(pick(0, 255));
            layer.alpha = static_cast<uint8_t>(pick(20, 200));
            layer.depth = pick(5, 20);  // some layers have the same depth
            // One layer in six multiplies and 5 in 36 add. The others blend as usual.
            layer.mode = pick(0, 5) == 0 ? 1 : pick(0, 5) == 0 ? 2 : 0;
            list.blending(layer.mode).polygons(PolygonType::Translucent, layer.alpha);
            square(list.diffuse(layer.colour[0], layer.colour[1], layer.colour[2]),
                   static_cast<float>(layer.depth), 8);
        }
        // The solid square hides the background, so alpha starts at 0, and no layer can raise it
        // again.
        Colour expected = {10, 200, 90, 0};
        // The sort must be stable: layers at the same depth have to be blended in the order in
        // which the list draws them.
        std::ranges::stable_sort(layers, std::greater(), &Layer::depth);
        for (const Layer& layer : layers) {
            const double alpha = layer.alpha / 255.0, through = 1 - alpha;
            for (size_t i = 0; i < 3; ++i) {
                const double part = layer.colour[i];
                const double blended = layer.mode == 1   ? part / 255 * expected[i]
                                       : layer.mode == 2 ? part * alpha + expected[i]
                                                         : part * alpha + expected[i] * through;
                // Rounds after each layer, not once at the end, because each result goes through a
                // colour buffer with 8 bits per part. Added light is cut at 255.
                expected[i] = std::floor(std::min(blended, 255.0) + 0.5);
            }
            expected[3] = layer.mode == 1 ? 0 : std::floor(expected[3] * through + 0.5);
        }
        uint32_t colour = 0;
        // Red goes into the lowest byte and alpha into the highest, as `ScenePicture::at` returns
        // them.
        for (size_t i = 0; i < 4; ++i) colour |= static_cast<uint32_t>(expected[i]) << 8 * i;
        const ScenePicture drawn = draw(list);
        EXPECT_LE(distance(drawn.at(320, 240), colour), 1u)
            << std::hex << drawn.at(320, 240) << " for " << colour << " in round " << round;
    }
}

TEST_P(SceneTest, TranslucentPolygonsAreHiddenAndLetThrough) {
    CommandList list = plain_scene();
    square(list.polygons(PolygonType::Opaque).diffuse(0, 0, 255), 10, 100);
    square(list.polygons(PolygonType::Translucent, 51).diffuse(255, 0, 0), 11, 200);
    const ScenePicture drawn = draw(list);
    // In the middle the nearer solid square hides the red one completely. At 150 pixels to the
    // right only the red one is left: 255 * 0.2 = 0x33, with 255 * 0.8 = 0xCC for the background.
    // The pixel at (10, 10) is outside both.
    EXPECT_EQ(drawn.at(320, 240), 0x00FF0000u);
    EXPECT_EQ(drawn.at(320 + 150, 240), 0xCC000033u);  // four fifths of the background still show through
    EXPECT_EQ(drawn.at(10, 10), undrawn);
}

// A translucent polygon lies in the plane of a solid polygon, like a shadow on a wall. The two have different
// corners, so their depths differ a little.
TEST_P(SceneTest, TranslucentPolygonsInASolidSurfaceHaveNoHoles) {
    // The depth depends on x alone, so squares of any size lie in the same tilted plane, while
    // their corners differ with `side`.
    const auto part_of_wall = [](CommandList& list, float side) {
        const auto corner = [side](float x, float y) { return Point{x * side, y * side, -20 - x * side}; };
        list.vertex(corner(-1, -1)).vertex(corner(1, -1));
        list.vertex(corner(-1, 1), Triangle::Strip).vertex(corner(1, 1), Triangle::Flipped);
    };
    CommandList list = plain_scene();
    part_of_wall(list.polygons(PolygonType::Opaque).diffuse(0, 0, 255), 5);
    part_of_wall(list.polygons(PolygonType::Translucent, 51).diffuse(255, 0, 0), 5.7f);
    const ScenePicture drawn = draw(list);
    uint32_t holes = 0;
    // The translucent square is the larger one and covers the whole solid square, so a pixel of
    // pure blue is a place where it was wrongly hidden.
    for (uint32_t y = 0; y < drawn.height; ++y)
        for (uint32_t x = 0; x < drawn.width; ++x) holes += drawn.at(x, y) == 0x00FF0000;
    EXPECT_EQ(drawn.at(320, 240), 0x00CC0033u);
    EXPECT_EQ(holes, 0u);
}

TEST_P(SceneTest, ListsOfFragmentsThatOverflowAreDrawnAgain) {
    CommandList list = plain_scene();
    for (int i = 0; i < 4; ++i)
        square(list.polygons(PolygonType::Translucent, 0x80).diffuse(255, static_cast<uint8_t>(60 * i), 0),
               static_cast<float>(10 - i));
    // The reference picture, drawn before the room is made small.
    const ScenePicture whole = draw(list);
    // With room for only 5000 fragments, the card blends the picture in bands.
    for (const uint32_t most : {0xFFFFFFFF, 5000u}) {
        // Starts with room for one fragment, while four layers over the whole picture need 4 * 640
        // * 480 = 1,228,800. The first draw therefore overflows and is repeated by `draw_again`.
        // The second one uses the room that the first has left.
        scenes().size_fragment_lists(1, most);
        EXPECT_EQ(draw(list), whole);
        EXPECT_EQ(draw(list), whole) << "with the room there is now";
    }
}

// Depth bias can bring a mesh in front of nearer meshes, but only within its own depth family.
TEST_P(SceneTest, DepthBiasCountsWithinItsFamily) {
    // `flagged` puts a mesh into the other family. Together with `nearer` it makes -1, which
    // counts as the same bias within that family.
    constexpr int nearer = 0x3FF, flagged = -0x400;
    const struct {
        int first_bias, second_bias;
        uint32_t shown;
    } cases[] = {
        {0, 0, 0x000000FF},                 // the first is nearer
        {0, nearer, 0x0000FF00},            // the second is brought in front of the first
        {0, flagged + nearer, 0x000000FF},  // the second has the same bias, but in the other family
        {flagged, flagged + nearer, 0x0000FF00},
        {flagged, nearer, 0x000000FF},
    };
    for (const auto& c : cases) {
        // Draws the two squares in both orders, so that a result which depends on the order is
        // noticed.
        for (const bool turned : {false, true}) {
            CommandList list = plain_scene();
            for (const bool second : {turned, !turned}) {
                list.depth_bias(second ? c.second_bias : c.first_bias).polygons(PolygonType::Opaque);
                // The first square is red at depth 10, and the second is green and slightly
                // farther away at 10.5. Green can therefore win only by its bias.
                square(list.diffuse(second ? 0 : 255, second ? 255 : 0, 0), second ? 10.5f : 10);
            }
            list.depth_bias(0);
            EXPECT_EQ(draw(list).at(320, 240), c.shown) << c.first_bias << " " << c.second_bias << turned;
        }
    }
}

TEST_P(SceneTest, GroupsOfViewportsCoverEachOther) {
    CommandList list = plain_scene();
    // The last argument chooses the group. Group 1 covers group 0 whatever the depths are, even
    // though the list names it first here.
    list.viewport(640, 1, 1);
    square(list.polygons(PolygonType::Opaque).diffuse(255, 0, 0), 10, 100);
    list.viewport(640, 1, 0);
    square(list.polygons(PolygonType::Opaque).diffuse(0, 255, 0), 5, 200);
    const ScenePicture drawn = draw(list);
    EXPECT_EQ(drawn.at(320, 240), 0x000000FFu) << "farther away, but in the later group";
    // The red square ends 100 pixels from the middle, so the other group shows here.
    EXPECT_EQ(drawn.at(320 + 150, 240), 0x0000FF00u);
}

TEST_P(SceneTest, PatternsLeavePixelsOut) {
    CommandList list = plain_scene();
    list.word({0x501 | 7 << 16});  // pattern 0x1040 draws two of sixteen pixels
    square(list.polygons(PolygonType::Opaque).diffuse(255, 255, 255), 10);
    list.word({0x501});
    const ScenePicture drawn = draw(list);
    for (uint32_t y = 100; y < 104; ++y) {
        for (uint32_t x = 100; x < 104; ++x) {
            // Bit 4 * y + x of the pattern stands for a pixel in a block of four by four. The bits
            // of 0x1040 are 6, for x = 2 and y = 1, and 12, for x = 0 and y = 3. Blocks start at
            // multiples of 4, so 100 is the first column and row of one.
            const bool shown = (x == 102 && y == 101) || (x == 100 && y == 103);
            EXPECT_EQ(drawn.at(x, y), shown ? 0x00FFFFFF : undrawn) << x << " " << y;
        }
    }
}

// Squares whose corners lie between pixels, as in text and gauges.
CommandList flat_pieces(bool turned) {
    CommandList list = plain_scene();
    for (int i = 0; i < 12; ++i) {
        // Turned squares differ in angle by 0.37 radians from one to the next, so their edges
        // cross the pixels at many slopes.
        const float turn = turned ? static_cast<float>(i) * 0.37f : 0,
                    size = 0.3f + 0.04f * static_cast<float>(i);
        const float x = static_cast<float>(i % 4) * 1.3f - 2, y = static_cast<float>(i / 4) * 1.1f - 1.1f;
        const float c = std::cos(turn) * size, s = std::sin(turn) * size;
        // The entries are columns: the first two turn and scale the square, and the last moves it
        // to its place in a grid of four columns and three rows.
        list.modelview({{{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {x, y, 0}}});
        list.polygons(i % 3 == 2 ? PolygonType::Translucent : PolygonType::Opaque, 0x80);
        list.diffuse(static_cast<uint8_t>(20 * i), 255, 100);
        list.vertex({-1, -1, -5}).vertex({1, -1, -5});
        list.vertex({-1, 1, -5}, Triangle::Strip).vertex({1, 1, -5}, Triangle::Flipped);
    }
    return list;
}

TEST_P(SceneTest, FlatPiecesHaveTheBoardsPixels) {
    // `Snap` is tried with upright squares and `Native` with turned ones. In both modes, each
    // pixel of the small picture must become a block of 3 by 3 in the large one.
    for (const UpscaleMode mode : {UpscaleMode::Snap, UpscaleMode::Native}) {
        const CommandList list = flat_pieces(mode == UpscaleMode::Native);
        set_size({.scale = 1});
        const ScenePicture small = draw(list);
        set_size({.scale = 3});
        scenes().set_upscale_mode(mode);
        const ScenePicture large = draw(list);
        uint32_t different = 0, drawn = 0;
        for (uint32_t y = 0; y < large.height; ++y) {
            for (uint32_t x = 0; x < large.width; ++x) {
                different += distance(large.at(x, y), small.at(x / 3, y / 3)) > 1;
                drawn += large.at(x, y) != undrawn;
            }
        }
        EXPECT_EQ(different, 0u);
        // Two empty pictures would be equal too, so enough of the 1920 * 1440 pixels must have
        // been drawn.
        EXPECT_GT(drawn, 100'000u);
    }
}

TEST_P(SceneTest, WideningAddsColumnsOnly) {
    const ScenePicture narrow = draw(flat_pieces(true));
    set_size({.scale = 1, .widen = 107});
    const ScenePicture wide = draw(flat_pieces(true));
    ASSERT_EQ(wide.width, 854u);
    uint32_t different = 0;
    for (uint32_t y = 0; y < 480; ++y)
        for (uint32_t x = 0; x < 640; ++x) different += narrow.at(x, y) != wide.at(x + 107, y);
    EXPECT_LT(different, 100u);  // only a few pixels at the squares' edges differ
}

// A ball of triangles, with its normals.
void ball(CommandList& list, Point centre, float radius) {
    // `a` runs from pole to pole in 16 steps and `b` once around in 16 steps of double the size.
    // This gives 16 * 16 * 2 = 512 triangles, of which those at the poles include some without
    // area.
    constexpr int parts = 16;
    constexpr float step = 3.14159265f / parts;
    const auto corner = [&](int row, int column, Triangle triangle) {
        const float a = static_cast<float>(row) * step, b = static_cast<float>(2 * column) * step;
        // This has length 1, so it serves as the normal and, times the radius, as the way from the
        // centre to the corner.
        const Point out = {std::sin(a) * std::cos(b), std::cos(a), std::sin(a) * std::sin(b)};
        list.vertex({centre[0] + radius * out[0], centre[1] + radius * out[1], centre[2] + radius * out[2]},
                    out, {0, 0}, triangle);
    };
    for (int row = 0; row < parts; ++row) {
        // The first two corners of each row only start a strip. Each further column then adds two
        // triangles, and column 16 lies where column 0 does, which closes the ball.
        corner(row, 0, Triangle::None);
        corner(row + 1, 0, Triangle::None);
        for (int column = 1; column <= parts; ++column) {
            corner(row, column, Triangle::Flipped);
            corner(row + 1, column, Triangle::Strip);
        }
    }
}

// Twelve balls that overlap, as they are 1 apart with a radius of 0.9. The counters with different
// periods mix shading modes, blending, depth families and polygon types, so that one scene
// exercises many paths at once.
CommandList lit_balls() {
    CommandList list = plain_scene();
    list.viewport_ambient(40, 40, 40).depth_queue(0, false, 0x604020, 0.1f, 0.1f).use_viewport();
    list.light_colour(255, 255, 255).light_attenuation(0, 1, 1).light_direction({1, 1, 1}).commit_light(0);
    list.light_colour(255, 0, 0).light_attenuation(0, -0.2f, -6).light_position({-3, 0, -6}).commit_light(1);
    list.use_lights({0, 1, 0, 0}, 0b1100).specular(255, 255, 255, 20);
    for (int i = 0; i < 12; ++i) {
        const bool translucent = i % 3 != 0, flagged = i % 4 == 1;
        list.surface({.mode = 1 + static_cast<uint32_t>(i) % 3, .zblend = i % 2 == 0}).blending(i % 4u);
        list.depth_bias(flagged ? -0x400 + 20 * i : 20 * i);
        list.polygons(translucent ? PolygonType::Translucent : PolygonType::Opaque,
                      translucent ? 0x90 : 0xFF);
        // From the seventh step on, 40 * i is over 255 and wraps around: 280 becomes 24. This just
        // gives another colour.
        list.diffuse(static_cast<uint8_t>(40 * i), 200, static_cast<uint8_t>(255 - 20 * i));
        ball(list,
             {static_cast<float>(i % 4) - 1.5f, static_cast<float>(i / 4) - 1,
              -6 - 0.2f * static_cast<float>(i % 5)},
             0.9f);
    }
    return list;
}

TEST(Scenes, AreTheSameWithoutFragmentLists) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    GpuMachine machine;
    // The scene is prepared once and drawn by both versions, so any difference comes from the
    // drawing. OpenGL 4.1 has no shader storage buffers, so translucent polygons need another
    // method there.
    const std::shared_ptr<const Scene> scene = machine.show(lit_balls());
    std::vector<ScenePicture> pictures;
    for (const GlVersion version : {GlVersion::V4_3, GlVersion::V4_1}) {
        CardWindow window(open_gl(version));
        ASSERT_TRUE(window);
        // The painter is a temporary and is gone at the end of this line, before its window
        // closes.
        pictures.push_back(ScenePainter(window.drawing()).draw(*scene));
    }
    EXPECT_TRUE(pictures[0] == pictures[1]);
}

// If a uniform block has no buffer, OpenGL's result is undefined, even if no shader reads the block.
TEST(Scenes, HaveAllBlocksOfTheirPrograms) {
    if (!XDisplay::is_there()) GTEST_SKIP() << "neither a display nor Xvfb";
    CardWindow window;
    ASSERT_TRUE(window);
    GpuMachine machine;
    ScenePainter painter(window.drawing());
    CommandList unlit = plain_scene();
    painter.draw(*machine.show(square(unlit.polygons(PolygonType::Opaque), 10)));
    GLint program = 0, blocks = 0;
    // Inspects the state that the draw has left behind, so nothing may draw or change bindings in
    // between.
    glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    glGetProgramiv(static_cast<GLuint>(program), GL_ACTIVE_UNIFORM_BLOCKS, &blocks);
    // Without any blocks, the loop below would check nothing and still pass.
    EXPECT_GT(blocks, 0);
    for (GLuint i = 0; i < static_cast<GLuint>(blocks); ++i) {
        GLint place = 0, buffer = 0;
        // Finding a block's buffer takes two steps: the program tells the block's binding place,
        // and the context tells which buffer is bound there.
        glGetActiveUniformBlockiv(static_cast<GLuint>(program), i, GL_UNIFORM_BLOCK_BINDING, &place);
        glGetIntegeri_v(GL_UNIFORM_BUFFER_BINDING, static_cast<GLuint>(place), &buffer);
        EXPECT_NE(buffer, 0) << "in place " << place;
    }
}

TEST_P(SceneTest, PreparesAllKindsOfPrograms) {
    std::string keys = "ivra mesh programs 1\n";
    // Writes the keys as the list files have them, with 16 hexadecimal digits each.
    for (const MeshProgramDesc& desc : mesh_program_samples())
        keys += format_text("%016llx\n", static_cast<unsigned long long>(pack_mesh_program_key(desc)));
    const TemporaryFolder folder;
    // Opening the card and making the painter may have compiled programs already, so only the
    // increase counts. It has to equal the number of samples, so each of them needs a key of its
    // own.
    const uint32_t before = drawing().programs_compiled();
    scenes().prepare_programs({folder.write("shipped", keys), ""}, [](uint32_t, uint32_t) { return true; });
    EXPECT_EQ(drawing().programs_compiled() - before, mesh_program_samples().size());
}

}  // namespace
}  // namespace ivra::hikaru
