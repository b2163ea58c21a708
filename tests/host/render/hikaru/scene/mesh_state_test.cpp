// Tests how a display list's state is prepared for the graphics card, without drawing anything.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <limits>

#include "host/render/hikaru/scene/blocks.h"
#include "host/render/hikaru/scene/flat_pieces.h"
#include "host/render/hikaru/scene/mesh_state.h"

namespace ivra::hikaru {
namespace {

// A display list with one mesh, and one record of each kind that the mesh uses.
struct OneMesh {
    DisplayList list;
    Mesh mesh;

    OneMesh() {
        // At a depth of 640, one unit is one pixel, and the middle of the view is at pixel (320,
        // 240). The modelview below is the identity, so positions are already as seen from the
        // eye.
        list.viewports = {
            {.clip = {0, 640, 0, 480}, .clip_f = 640, .clip_n = 1, .clip_f2 = 640, .offset = {320, 240}}};
        list.modelviews = {{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}}};
        list.materials.resize(1);
        list.texheads.resize(1);
        list.lightsets.resize(1);
        list.light_tables.resize(1);
    }
    Viewport& viewport() { return list.viewports[0]; }
    Material& material() { return list.materials[0]; }
    Light& light() { return list.lightsets[0].lights[0]; }
    // Works from the list as it is at the call, so a test can change a record and ask again.
    MeshProgramDesc program(const SceneSwitches& switches = {}) const {
        return mesh_program_of(list, mesh, switches);
    }
};

TEST(MeshState, LightsByTheirFlags) {
    using L = Light;
    constexpr uint32_t cone = L::SpotSet | L::ConeOn;
    // The expected types are 0 for a direction, 1 for a point, 2 for a spot and 3 for light
    // without a direction. `att_type` follows the flags from bit 5 up, but if these are 0 and the
    // attenuation is {1, 1}, nothing fades and it is 4.
    const struct {
        const char* name;
        uint32_t flags;
        Vec2 attenuation;
        Vec3 direction;
        int type, att_type;
    } cases[] = {
        {"directional", L::DirectionSet, {1, 1}, {0, 0, 1}, 0, 4},
        {"the same everywhere", L::DirectionSet, {1, 1}, {0, 0, 0}, 3, 4},
        {"a point, fading linearly", L::PositionSet, {-0.1f, -20}, {0, 0, 0}, 1, 0},
        {"a point, fading with the square", L::PositionSet | 1 << 5, {1, 1}, {0, 0, 0}, 1, 1},
        {"a spot", L::PositionSet | cone | 3 << 5, {1, 0}, {0, 0, 0}, 2, 3},
        {"a cone that is off", L::PositionSet | L::SpotSet | 1 << 5, {1, 0}, {0, 0, 0}, 1, 1},
        {"a point at full strength", L::PositionSet, {1, 1}, {0, 0, 0}, 1, 4},
    };
    for (const auto& c : cases) {
        OneMesh one;
        one.material().word_881 = 1 << 16;
        one.light() = {.direction = c.direction, .attenuation = c.attenuation, .flags = c.flags};
        // A set bit turns a light off, and the first light's bit is bit 1: the mask 0b11100 keeps
        // light 0 and switches light 1 off.
        one.list.lightsets[0].valid_mask = 0b1110 << 1;
        const MeshProgramDesc program = one.program();
        EXPECT_TRUE(program.has_lighting && program.lights[0].on && !program.lights[1].on) << c.name;
        EXPECT_EQ(program.lights[0].type, c.type) << c.name;
        EXPECT_EQ(program.lights[0].att_type, c.att_type) << c.name;
    }
}

TEST(MeshState, FogAndDepthCueExcludeEachOther) {
    OneMesh one;
    one.mesh.polygon_type = static_cast<uint32_t>(PolygonType::Opaque);
    one.material().word_881 = 1 << 18;
    // `queue_behind` chooses between the two: 0 gives fog and 1 gives the depth cue. The switch
    // can turn fog off, and a translucent mesh gets no cue.
    one.viewport().queue_p = one.viewport().queue_q = 0.5f;
    EXPECT_TRUE(one.program().has_fog && !one.program().has_cue);
    EXPECT_FALSE(one.program({.fog = false}).has_fog);
    one.viewport().queue_behind = 1;
    EXPECT_TRUE(!one.program().has_fog && one.program().has_cue);
    one.mesh.polygon_type = static_cast<uint32_t>(PolygonType::Translucent);
    EXPECT_FALSE(one.program().has_cue);
}

TEST(SceneBlocks, ScissorsAreWhereTheViewportIs) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN();
    // Columns are shifted by the extra ones and rows are turned over before scaling. The third
    // case gives x = (10 + 107) * 2 = 234, y = (480 - 200) * 2 = 560 and a size of 310 * 2 by 160
    // * 2. The second covers the full width, so it grows into the extra columns: (640 + 214) * 2 =
    // 1708.
    const struct {
        std::array<float, 4> clip;
        SceneSize size;
        std::optional<Area> area;
    } cases[] = {
        {{0, 640, 0, 480}, {1, 0}, Area{0, 0, 640, 480}},
        {{0, 640, 0, 480}, {2, 107}, Area{0, 0, 1708, 960}},  // with 107 extra columns on each side
        {{10, 320, 40, 200}, {2, 107}, Area{234, 560, 620, 320}},
        {{-100, 320, 0, 480}, {1, 0}, Area{0, 0, 320, 480}},
        {{600, 900, 400, 900}, {1, 0}, Area{600, 0, 40, 80}},
        {{320, 10, 0, 480}, {1, 0}, {}},
        {{0, 640, 480, 0}, {1, 0}, {}},
        {{nan, 640, 0, 480}, {1, 0}, {}},
        {{0, 640, 0, std::numeric_limits<float>::infinity()}, {1, 0}, Area{0, 0, 640, 480}},
    };
    // Sides beyond the picture are cut, even an infinite one, but swapped sides or a NaN give no
    // area at all.
    for (const auto& c : cases) {
        const Viewport viewport = {.clip = c.clip};
        EXPECT_EQ(scissor_of(viewport, c.size), c.area) << testing::PrintToString(c.clip);
    }
}

// Points in the corners of the picture must be projected to the corners of clip space.
TEST(SceneBlocks, ProjectionIsThatOfTheSides) {
    const Viewport v = {.clip_f = 500, .clip_n = 2, .clip_f2 = 400, .offset = {300, 200}};
    constexpr float widen = 100;
    // The picture's sides on the near plane, which is 2 away: the distance in pixels from the
    // centre, times near, divided by the focal length. The left side is (-100 - 300) * 2 / 500 =
    // -1.6 and the right side 440 * 2 / 500 = 1.76.
    const float left = (-widen - 300) * 2 / 500, right = (widen + 640 - 300) * 2 / 500;
    const float bottom = (200 - 480) * 2.f / 400, top = 200 * 2.f / 400;
    const std::array<Vec4, 4> projection = projection_of(v, 100);
    // Multiplies by the matrix, whose four entries are its columns, then divides by w as the card
    // does.
    const auto place = [&](Vec3 p) {
        Vec4 clip{};
        for (size_t i = 0; i < 4; ++i)
            clip[i] = p[0] * projection[0][i] + p[1] * projection[1][i] + p[2] * projection[2][i] +
                      projection[3][i];
        return Vec3{clip[0] / clip[3], clip[1] / clip[3], clip[2] / clip[3]};
    };
    using testing::FloatNear;
    using testing::Pointwise;
    EXPECT_THAT(place({left, bottom, -2}), Pointwise(FloatNear(1e-5f), Vec3{-1, -1, -1}));
    EXPECT_THAT(place({right, top, -2}), Pointwise(FloatNear(1e-5f), Vec3{1, 1, -1}));
    EXPECT_NEAR(place({0, 0, -100000})[2], 1, 1e-5);
}

// A viewport counts as mirrored if it is flipped in one direction, but not if it is flipped in both. The near
// plane makes no difference.
TEST(SceneBlocks, AViewportTurnedOverShowsTheSameFaces) {
    for (const float near : {0.0f, 1.0f}) {
        EXPECT_FALSE(is_mirrored({.clip_f = 640, .clip_n = near, .clip_f2 = 640}));
        EXPECT_TRUE(is_mirrored({.clip_f = -640, .clip_n = near, .clip_f2 = 640}));
        EXPECT_TRUE(is_mirrored({.clip_f = 640, .clip_n = near, .clip_f2 = -640}));
        EXPECT_FALSE(is_mirrored({.clip_f = -640, .clip_n = near, .clip_f2 = -640}));
    }
}

TEST(FlatPieces, AreFoundByTheirDepthAndKeepTheirTurn) {
    // Makes a mesh with corners at these pixels of the board. At the default depth, a pixel is one unit wide.
    const auto mesh_of = [](const std::vector<Vec2>& pixels, float depth = -640) {
        // Subtracts the centre of the viewport in `OneMesh`: pixel (10, 10) becomes (-310, -230),
        // which is projected back to that pixel at a depth of 640.
        OneMesh one;
        for (const Vec2& pixel : pixels) {
            one.list.indices.push_back(static_cast<uint32_t>(one.list.vertices.size()));
            one.list.vertices.push_back({.position = {pixel[0] - 320, pixel[1] - 240, depth}});
        }
        one.mesh.triangles = static_cast<uint32_t>(pixels.size() / 3);
        return one;
    };
    const std::vector<Vec2> triangle = {{10, 10}, {20, 10}, {10, 20}};
    OneMesh one = mesh_of(triangle);
    EXPECT_TRUE(is_flat_piece(one.list, one.mesh) && can_snap(one.list, one.mesh));
    // A tenth of a unit at one corner is already too much difference in depth.
    one.list.vertices[1].position[2] -= 0.1f;
    EXPECT_FALSE(is_flat_piece(one.list, one.mesh));
    one = mesh_of(triangle);
    // The depths are equal again, so here it is the vertex's `bits` that rule the mesh out.
    one.list.vertices[2].bits = 1;
    EXPECT_FALSE(is_flat_piece(one.list, one.mesh));

    one = mesh_of(triangle, 640);
    EXPECT_FALSE(can_snap(one.list, one.mesh)) << "behind the eye";
    // Rounding to whole pixels would move the last corner across the line between the first two corners.
    one = mesh_of({{10, 10}, {13.4f, 11.6f}, {11.6f, 10.8f}});
    // Before rounding, the cross product of two sides is 3.4 * 0.8 - 1.6 * 1.6 = 0.16. The rounded
    // corners (13, 12) and (12, 11) give 3 * 1 - 2 * 2 = -1, and the changed sign means that the
    // triangle faces the other way.
    EXPECT_FALSE(can_snap(one.list, one.mesh)) << "it would turn over";
}

}  // namespace
}  // namespace ivra::hikaru
