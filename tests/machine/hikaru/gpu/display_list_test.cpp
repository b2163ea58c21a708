/*
 * Checks how vertices and state commands become a display list of vertices, indices, meshes and
 * tables of states. The tests extend the list from opaque(), let a GpuMachine show it and look
 * into the scene that comes back. A mesh refers to its triangles by a range of indices and to its
 * states by their numbers in the tables, so the checks follow these numbers. Several tests show
 * many lists on one machine, and there each list sets its viewport, modelview and polygon type
 * anew.
 */
#include <gtest/gtest.h>

#include "machine/hikaru/gpu/command_list.h"

namespace ivra::hikaru {
namespace {

using enum Triangle;

// The corners of a unit square in front of the eye, which looks towards negative z. The order a,
// b, c, d makes a valid strip.
constexpr Point a = {0, 0, -5}, b = {1, 0, -5}, c = {0, 1, -5}, d = {1, 1, -5};

// The polygon type chosen here is also the one under which only_mesh searches. A test that
// switches to another type must look up its meshes itself.
CommandList opaque() {
    CommandList list;
    list.viewport().modelview().polygons(PolygonType::Opaque);
    return list;
}

// The mesh is returned by reference, so the scene must outlive the result.
const Mesh& only_mesh(const Scene& scene) {
    return scene.list->meshes_of(0, PolygonType::Opaque).at(0);
}

// A strip triangle takes the three newest vertices, so d after a, b, c adds b, c, d. A fan
// triangle keeps the oldest corner instead: c after a, b, d adds a, d, c. Drawing both faces
// stores three more vertices for the back, in the opposite order. Vertices that end up in no
// triangle are not stored, which is why two corners, or three at the same place, leave the list
// empty.
TEST(DisplayList, TrianglesShareVertices) {
    constexpr uint32_t both = CommandList::moved | CommandList::both_faces;
    struct Case {
        const char* what;
        CommandList list;
        size_t vertices;
        std::vector<Point> corners;  // the corners of all triangles
    };
    const Case cases[] = {
        {"strip", opaque().vertex(a).vertex(b).vertex(c, Strip).vertex(d, Strip), 4, {a, b, c, b, c, d}},
        {"fan", opaque().vertex(a).vertex(b).vertex(d, Strip).vertex(c, Fan), 4, {a, b, d, a, d, c}},
        {"flipped", opaque().vertex(a).vertex(b).vertex(c, Flipped), 3, {a, c, b}},
        {"both faces", opaque().vertex(a).vertex(b).vertex(c, Strip, both), 6, {a, b, c, a, c, b}},
        {"no area", opaque().vertex(a).vertex(a).vertex(a, Strip), 0, {}},
        {"no area, but moved apart", opaque().vertex(a).vertex(a).vertex(a, Strip, 1 << 13), 3, {a, a, a}},
        {"two corners", opaque().vertex(a).vertex(b, Strip), 0, {}},
    };
    GpuMachine machine;
    for (const Case& one : cases) {
        SCOPED_TRACE(one.what);
        const auto scene = machine.show(one.list);
        EXPECT_EQ(scene->list->vertices.size(), one.vertices);
        std::vector<Point> corners;
        // The indices are turned back into positions, so the comparison holds whatever numbers the
        // vertices were given.
        for (const uint32_t index : scene->list->indices)
            corners.push_back(scene->list->vertices.at(index).position);
        EXPECT_EQ(corners, one.corners);
        // Even a list without triangles has a mesh here, with a count of 0.
        EXPECT_EQ(only_mesh(*scene).triangles, one.corners.size() / 3);
    }
}

// A game that has crashed may leave an endless list.
TEST(DisplayList, ListWithoutEndIsCutOff) {
    constexpr uint32_t jump_back = 0x012 | 1 << 11;
    const auto list_shown = [](int vertices) {
        GpuMachine machine;
        CommandList list = opaque();
        const size_t start = list.words.size();
        // All vertices ask for a strip triangle, so the number of vertices in the loop sets how
        // much one pass adds to the display list.
        for (int i = 0; i < vertices; ++i) list.vertex(std::array{a, b, c}[i % 3], Strip);
        // The offset counts from the jump itself, whose place is the size of the list before the
        // jump is added. The subtraction wraps around to a negative offset: a loop of 30 words
        // gives -30, or 0xFFFFFFE2.
        list.word({jump_back, static_cast<uint32_t>(start - list.words.size())});
        machine.start(list);
        machine.gpu.run_commands(1'500'000);
        machine.end_frame();
        // The shown list is taken from the end of the frame after this second start. The result of
        // the first end_frame is not used.
        machine.start(list);
        const auto shown = machine.end_frame()->list;
        // The cut must not carry over: an ordinary list on the same machine still gets its
        // complete triangle.
        EXPECT_EQ(machine.show(opaque().vertex(a).vertex(b).vertex(c, Strip))->list->indices.size(), 3u);
        return shown;
    };
    // The loop of three vertices reaches the limit of meshes first, and the loop of 300 reaches
    // the limit of vertices. The second list must stop at most nine vertices below its limit.
    EXPECT_EQ(list_shown(3)->mesh_count, ListBuilder::most_meshes);
    const auto of_triangles = list_shown(300);
    EXPECT_LE(of_triangles->vertices.size(), ListBuilder::most_vertices);
    EXPECT_GT(of_triangles->vertices.size(), ListBuilder::most_vertices - 10);
}

// With bit 23 set, three corners give six vertices. Vertices 0 to 2 belong to the front and keep
// the normal's z of 1. Vertices 3 to 5 belong to the back, where it is -1.
TEST(DisplayList, BackFacesLookTheOtherWay) {
    GpuMachine machine;
    CommandList list = opaque();
    for (const Point& corner : {a, b, c})
        list.vertex(corner, {0, 0, 1}, {}, corner == c ? Strip : None, CommandList::moved | 1 << 23);
    const auto scene = machine.show(list);
    ASSERT_EQ(scene->list->vertices.size(), 6u);
    EXPECT_EQ(scene->list->vertices[0].normal[2], 1);
    EXPECT_EQ(scene->list->vertices[3].normal[2], -1);
}

// Colours may change from vertex to vertex. Any other change begins a new mesh.
TEST(DisplayList, MeshesNameTheirStateOnce) {
    GpuMachine machine;
    CommandList list = opaque();
    list.diffuse(1, 2, 3).vertex(a).diffuse(4, 5, 6).vertex(b).vertex(c, Strip);
    // The strip goes on across the changes. The first mesh has a, b, c; the new depth bias begins
    // a second one with b, c, d; and the return to 0 begins a third one with c, d, a.
    list.depth_bias(-2).vertex(d, Strip);
    list.depth_bias(0).diffuse(7, 8, 9).vertex(a, Strip);
    const auto scene = machine.show(list);
    const DisplayList& shown = *scene->list;

    const auto& meshes = shown.meshes_of(0, PolygonType::Opaque);
    ASSERT_EQ(meshes.size(), 3u);
    EXPECT_EQ(shown.vertices[0].diffuse, (std::array<uint8_t, 3>{1, 2, 3}));
    EXPECT_EQ(shown.vertices[1].diffuse, (std::array<uint8_t, 3>{4, 5, 6}));
    EXPECT_EQ(meshes[1].depth_bias, -2);
    EXPECT_NE(meshes[1].material, meshes[2].material);
    // No command has touched these states between the meshes, so each table holds a single entry
    // that all three meshes share.
    EXPECT_EQ(shown.viewports.size(), 1u);
    EXPECT_EQ(shown.texheads.size(), 1u);
    EXPECT_EQ(shown.lightsets.size(), 1u);
    EXPECT_EQ(shown.modelviews.size(), 2u);  // all meshes share the same two modelviews
    // The third mesh continues the strip. Its colour also applies to the strip's older vertices.
    EXPECT_EQ(shown.vertices[shown.indices[meshes[2].first_index]].diffuse,
              (std::array<uint8_t, 3>{7, 8, 9}));
}

TEST(DisplayList, TextureCoordinatesArePartsOfTheTexture) {
    struct Case {
        TextureSlot texture;
        uint32_t format_bits;
        uint32_t push_bits;
        std::array<float, 2> expected;
    };
    // The vertex has the coordinates 8 and 16, counted in texels, and dividing them by the
    // texture's size gives the result. Format 2 doubles both divisors. The bit in the texture's
    // format multiplies the coordinates by 16, so 8 becomes 128. Panning adds its entry to them: 8
    // + 1 = 9 and 16 - 2 = 14.
    constexpr uint32_t times_16 = 1 << 14, panned = 2 << 18;
    const Case cases[] = {
        {{.width = 32, .height = 64}, 0, 0, {8 / 32.0f, 16 / 64.0f}},
        {{.width = 32, .height = 64, .format = 2}, 0, 0, {8 / 64.0f, 16 / 128.0f}},
        {{.width = 32, .height = 64}, times_16, 0, {128 / 32.0f, 256 / 64.0f}},
        {{.width = 32, .height = 64}, 0, panned, {9 / 32.0f, 14 / 64.0f}},
    };
    GpuMachine machine;
    for (const Case& one : cases) {
        CommandList list = opaque();
        list.texture(one.texture);
        // The format bits belong in the next to last word that texture() has written, so this line
        // must come before any other word is added.
        list.words[list.words.size() - 2] |= one.format_bits;
        // Fills panning entry 2, the one that the panned case selects. Its halves are signed and
        // count sixteenths of a texel: 16 means +1 for x, and -32 means -2 for y.
        list.word({0x0D1 | 2 << 16, 16u | static_cast<uint32_t>(-32) << 16});
        for (const Point& corner : {a, b, c})
            list.vertex(corner, {0, 0, 1}, {8, 16}, corner == c ? Strip : None,
                        CommandList::moved | one.push_bits);
        EXPECT_EQ(machine.show(list)->list->vertices.at(0).texcoord, one.expected);
    }
}

// One command chooses a texture and sets the texture coordinates of the three newest vertices.
TEST(DisplayList, ThreeTexcoordsMayBringAnotherTexture) {
    GpuMachine machine;
    constexpr uint32_t commit = 0x10C4, recall = 0x10C3, push = 0x0E8 | 7 << 9;
    CommandList list = opaque();
    // Entry 1 gets the texture of 32 columns and entry 0 the one of 16. The recall makes entry 0
    // current before the vertices come.
    list.texture({.width = 32, .height = 32}).word({commit | 1 << 16});
    list.texture({.width = 16, .height = 16}).word({commit, recall});
    list.vertex(a).vertex(b).vertex(c);
    // The three triangle bits in the push make each of these commands draw a, b, c again, now with
    // another texture. The first word of coordinates goes to the newest vertex. It holds x = 16 in
    // sixteenths, which is 16 / 16 = 1 with entry 0 and 16 / 32 = 0.5 with entry 1.
    for (const uint32_t texhead : {0, 1, 0xFFFF})
        list.word({push | texhead << 16, 16 * 16, 16 * 16 << 16, 0});

    const auto scene = machine.show(list);
    const auto& meshes = scene->list->meshes_of(0, PolygonType::Opaque);
    ASSERT_EQ(meshes.size(), 3u);
    const auto newest = [&](const Mesh& mesh) {
        return scene->list->vertices[scene->list->indices[mesh.first_index + 2]].texcoord;
    };
    EXPECT_EQ(newest(meshes[0]), (std::array<float, 2>{1, 0}));
    EXPECT_EQ(newest(meshes[1]), (std::array<float, 2>{0.5f, 0}));
}

// The two alphas are multiplied as fractions of 255: 0x80 with 0x80 gives 128 * 128 / 255, about
// 64, or 0x40. The vertex's alpha is in the top byte of its push bits.
TEST(DisplayList, AVertexHasItsPolygonsAlpha) {
    GpuMachine machine;
    for (const auto& [polygon, vertex, expected] :
         {std::array{0xFFu, 0xFFu, 0xFFu}, std::array{0x80u, 0xFFu, 0x80u}, std::array{0x80u, 0x80u, 0x40u},
          std::array{0u, 0xFFu, 0u}}) {
        CommandList list = opaque();
        list.polygons(PolygonType::Opaque, static_cast<uint8_t>(polygon));
        list.vertex(a, None, vertex << 24).vertex(b).vertex(c, Strip);
        EXPECT_EQ(machine.show(list)->list->vertices.at(0).alpha, expected);
    }
}

TEST(DisplayList, ShortVerticesAreScaled) {
    GpuMachine machine;
    constexpr uint32_t push = 0x12C | 3 << 13;
    // A word holds a signed position above a signed normal of ten bits. Without the mask, the sign
    // bits of a negative normal would overwrite the position.
    const auto packed = [](int position, int normal) {
        return static_cast<uint32_t>(position) << 10 | (static_cast<uint32_t>(normal) & 0x3FF);
    };
    CommandList list = opaque();
    list.word({0x901 | 142 << 16});  // precision: 2
    // With a precision of 2, a position of 64 becomes 2 and -32 becomes -1. The normal does not
    // depend on the precision: 256 stands for 1, and -128 for -0.5.
    list.word({push, packed(64, 256), packed(-32, -128), 0}).vertex(b).vertex(c, Strip);
    const Vertex vertex = machine.show(list)->list->vertices.at(0);
    EXPECT_EQ(vertex.position, (Point{2, -1, 0}));
    EXPECT_EQ(vertex.normal, (Point{1, -0.5f, 0}));
}

TEST(DisplayList, LightsComeInSetsOfFour) {
    GpuMachine machine;
    CommandList list = opaque();
    list.light_colour(0x3FF, 1, 2).light_attenuation(2, 3, 4).light_position({5, 6, 7}).commit_light(9);
    // Writes entry 7 of light table 1. An entry holds two values of 16 bits, upper half first, so
    // they land at places 14 and 15.
    list.word({0x194 | 1u << 24 | 7 << 16, 0x12345678});
    // Light 9 is named second, so it becomes lights[1] of the set. The mask 0b1000 turns the
    // fourth light off.
    list.use_lights({0, 9, 0, 0}, 0b1000, 200);
    list.vertex(a);
    const auto scene = machine.show(list);
    const LightSet& set = scene->list->lightsets.at(0);
    EXPECT_EQ(set.lights_off(), 0b1000u);
    EXPECT_TRUE(set.valid_mask & 1);
    const Light& light = set.lights[1];
    EXPECT_EQ(light.diffuse, (std::array<uint16_t, 3>{0x3FF, 1, 2}));
    EXPECT_EQ(light.attenuation_type(), 2u);
    EXPECT_EQ(light.position, (Point{5, 6, 7}));
    EXPECT_TRUE(light.flags & Light::PositionSet);
    EXPECT_FALSE(light.flags & Light::DirectionSet);
    EXPECT_EQ(scene->list->light_tables.at(0)[1][14], 0x1234);
    EXPECT_EQ(scene->list->light_tables.at(0)[1][15], 0x5678);
}

// After a list has set a second matrix, the modelview is the product of the two matrices. After the list has
// set the first matrix again, the modelview is the first matrix alone.
TEST(DisplayList, ModelviewsMayBeProducts) {
    GpuMachine machine;
    constexpr CommandList::Matrix turned = {{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {10, 0, 0}}};
    CommandList list = opaque();
    list.modelview(turned);
    constexpr uint32_t second = 0x6161;
    const uint32_t one = std::bit_cast<uint32_t>(1.0f);
    // The rows are sent one by one, with the row's number from bit 16 up. The second matrix only
    // moves points by 1 along x.
    list.word({second, one, 0, 0}).word({second | 1 << 16, 0, one, 0}).word({second | 2 << 16, 0, 0, one});
    list.word({second | 3 << 16, one, 0, 0}).vertex(a);
    list.modelview(turned).vertex(a);
    const auto scene = machine.show(list);
    const auto& meshes = scene->list->meshes_of(0, PolygonType::Opaque);
    const auto row = [&](const Mesh& mesh, unsigned number) {
        return scene->list->modelviews[mesh.modelview].rows[number];
    };
    EXPECT_EQ(row(meshes.at(0), 0), (std::array<float, 4>{0, 1, 0, 0}));
    // The second matrix is applied first: its shift (1, 0, 0) is turned into (0, 1, 0), and then
    // 10 is added to x. The opposite order would give (11, 0, 0).
    EXPECT_EQ(row(meshes.at(0), 3), (std::array<float, 4>{10, 1, 0, 1}));
    EXPECT_EQ(row(meshes.at(1), 3), (std::array<float, 4>{10, 0, 0, 1}));
}

// The value 3 << 9 sets two of the three triangle bits. The machine is made inside the statement,
// so it exists only in the child process that is expected to die.
TEST(DisplayListDeathTest, TriangleBitsAreAllOrNone) {
    EXPECT_DEATH(
        {
            GpuMachine machine;
            machine.show(opaque().vertex(a, None, 3 << 9));
        },
        "antarctic: triangle bits not known");
}

}  // namespace
}  // namespace ivra::hikaru
