// Compares small scenes on a real graphics card with the plain renderer's pictures.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <random>

#include "host/render/hikaru/plain/renderer.h"
#include "host/render/hikaru/scene_fixture.h"
#include "machine/hikaru/hikaru.h"
#include "machine/hikaru/own_game.h"

namespace ivra::hikaru {
namespace {

using Matrix = CommandList::Matrix;

// Scales a mesh, rotates it about the vertical axis, and moves it.
Matrix placed(float angle, const Point& place, float size = 1) {
    const float c = std::cos(angle) * size, s = std::sin(angle) * size;
    return {{{c, 0, -s}, {0, size, 0}, {s, 0, c}, place}};
}

// An upright square from -1 to 1 that is visible from both sides. Its texture is repeated `times` times in
// each direction.
void square(CommandList& list, const TextureSlot& slot = {}, float times = 1) {
    const float texels = slot.format == 2 ? 2 * times : times;
    const float right = static_cast<float>(slot.width) * texels;
    const float bottom = static_cast<float>(slot.height) * texels;
    constexpr Point normal = {0, 0, 1};
    constexpr uint32_t flags = CommandList::moved | CommandList::both_faces;
    list.vertex({-1, -1, 0}, normal, {0, bottom}).vertex({1, -1, 0}, normal, {right, bottom});
    list.vertex({-1, 1, 0}, normal, {0, 0}, Triangle::Strip, flags);
    list.vertex({1, 1, 0}, normal, {right, 0}, Triangle::Flipped, flags);
}

void ball(CommandList& list) {
    constexpr int rings = 8, sides = 12;
    const auto point = [](int ring, int side) {
        const float up = std::numbers::pi_v<float> * static_cast<float>(ring) / rings;
        const float around = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / sides;
        return Point{std::sin(up) * std::sin(around), std::cos(up), std::sin(up) * std::cos(around)};
    };
    for (int ring = 0; ring < rings; ++ring) {
        for (int side = 0; side <= sides; ++side) {
            const Point upper = point(ring, side), lower = point(ring + 1, side);
            list.vertex(upper, upper, {0, 0}, side == 0 ? Triangle::None : Triangle::Strip);
            list.vertex(lower, lower, {0, 0}, side == 0 ? Triangle::None : Triangle::Flipped);
        }
    }
}

std::vector<uint16_t> random_texels(size_t count, uint32_t seed) {
    std::mt19937 random(seed);
    std::vector<uint16_t> texels(count);
    for (uint16_t& texel : texels) texel = static_cast<uint16_t>(random());
    return texels;
}

// --- The scenes

CommandList flat_scene(GpuMachine&) {
    CommandList list = plain_scene();
    list.polygons(PolygonType::Opaque);
    for (int i = 0; i < 12; ++i) {
        const auto n = static_cast<float>(i);
        list.diffuse(static_cast<uint8_t>(20 * i), static_cast<uint8_t>(250 - 20 * i), 90);
        list.modelview(placed(0.5f * n, {std::sin(n) * 2, std::cos(2 * n) * 1.5f, -5 - 0.3f * n}));
        list.word({0x501 | static_cast<uint32_t>(i % 3 * 5) << 16});  // the pattern of pixels that are drawn
        square(list);
    }
    list.word({0x501});
    // A floor that reaches from behind the eye to the horizon.
    list.modelview().diffuse(40, 60, 200);
    list.vertex({-900, -2, 5}).vertex({900, -2, 5}).vertex({-900, -2, -3000}, Triangle::Strip);
    list.vertex({900, -2, -3000}, Triangle::Flipped);
    // One corner of this triangle uses the second modelview, one uses none, and one uses only the first
    // modelview's translation.
    list.modelview(placed(0, {0, 0, -4})).second_modelview(placed(0.5f, {-1, 1, -5})).diffuse(250, 250, 90);
    constexpr uint32_t opaque = 0xFF000000, second = 1 << 12, turn = 1 << 13, move = 1 << 14;
    list.vertex({-1, 0, 0}, Triangle::None, opaque | second | turn | move);
    list.vertex({1, 0.5f, -6}, Triangle::None, opaque);
    list.vertex({0, 2, 0}, Triangle::Strip, opaque | move | CommandList::both_faces);
    // The next viewport is mirrored. It belongs to another group, and covers only a small part of the
    // picture.
    list.clip_z(-640, 640, 1).clip_xy(400, 600, 20, 170, 500, 95).depth(1, 0, 3).use_viewport();
    list.modelview(placed(0.4f, {0.2f, 0, -6})).diffuse(255, 255, 255);
    list.vertex({-1, -1, 0}).vertex({1, -1, 0}).vertex({0, 1, 0}, Triangle::Strip);
    return list;
}

// All texture formats, with each way to filter, wrap and mix textures.
CommandList textured_scene(GpuMachine& machine) {
    constexpr uint32_t formats[] = {0, 1, 2, 4};
    CommandList list = plain_scene();
    list.polygons(PolygonType::Transparent).diffuse(200, 80, 20).ambient(40, 200, 250);
    for (uint32_t i = 0; i < 16; ++i) {
        const TextureSlot slot = {.bank = i & 1,
                                  .x = 64 * i,
                                  .y = 64,
                                  .width = i % 3 == 0 ? 32U : 16U,
                                  .height = i % 5 == 0 ? 64U : 16U,
                                  .format = formats[i % 4],
                                  .wrap = i,
                                  .filter = i / 4};
        machine.load_texture(slot, random_texels(slot.width * slot.height, i));
        list.texture(slot).surface({.textured = true, .alpha = i == 5});
        // Sends the texture's second word again, now with a texture mode.
        list.word({list.words[list.words.size() - 3] | i / 2 % 8 << 29});
        const auto column = static_cast<float>(i % 4), row = static_cast<float>(i / 4);
        list.modelview(placed(0, {column * 1.9f - 2.9f, 2.2f - row * 1.5f, -8}, 0.7f));
        square(list, slot, 1.3f);
    }
    return list;
}

// Textures that are smaller in the picture than in memory.
CommandList far_scene(GpuMachine& machine) {
    const TextureSlot slot = {.width = 256, .height = 256, .format = 4, .wrap = 3, .filter = 1};
    std::vector<uint16_t> texels;
    for (uint32_t i = 0; i < 256 * 256; ++i) {
        const double wave =
            std::sin(i % 256 / 128.0 * std::numbers::pi) * std::cos(i / 256 / 128.0 * std::numbers::pi);
        texels.push_back(static_cast<uint16_t>(0xFF00 | static_cast<uint32_t>(127 + 120 * wave)));
    }
    machine.load_texture(slot, texels);
    CommandList list = plain_scene();
    list.polygons(PolygonType::Opaque).texture(slot).surface({.textured = true});
    for (int i = 0; i < 6; ++i) {
        const auto n = static_cast<float>(i);
        list.modelview(placed(0.2f * n, {n - 2.5f, n / 3 - 1, -6 - 2 * n}));
        square(list, slot, 1 + n / 2);
    }
    return list;
}

CommandList lit_scene(GpuMachine&) {
    CommandList list = plain_scene();
    list.viewport_ambient(40, 20, 60).use_viewport();
    list.light_colour(200, 180, 90).light_attenuation(0, 1, 1).light_direction({1, 1, 1}).commit_light(0);
    list.light_colour(90, 250, 200).light_attenuation(1, -0.05f, -18).light_position({-3, 2, -4});
    list.commit_light(1);
    list.light_colour(255, 80, 250).light_attenuation(2, 1.5f, 0).light_position({2, -1, -4}).commit_light(2);
    list.light_colour(30, 30, 60).light_attenuation(0, 1, 1).light_direction({0, 0, 0}).commit_light(3);
    // A spotlight. The table below sets its brightness from the edge of the cone to the middle.
    list.light_colour(255, 255, 255).light_attenuation(0, 1, 1).light_position({0, 3, -3});
    list.light_spot({0, -0.6f, -0.8f}).word({0x451, 0x6000 | 0x20 << 16}).commit_light(4);
    for (uint32_t i = 0; i < 8; ++i) list.word({0x194 | i << 16, 128 * i | (128 * i + 50) << 16});
    list.polygons(PolygonType::Opaque)
        .diffuse(220, 210, 200)
        .specular(90, 80, 120, 12)
        .word({0x40691, 0x200030});
    for (uint32_t i = 0; i < 8; ++i) {
        if (i == 0) list.use_lights({0, 1, 2, 3});
        if (i == 4) list.use_lights({4, 1, 2, 3}, 0b1110);
        list.surface({.mode = i % 4});
        list.modelview(placed(0, {1.8f * static_cast<float>(i % 4) - 2.7f, i < 4 ? 1.0f : -1, -7}, 0.8f));
        ball(list);
    }
    return list;
}

CommandList foggy_scene(GpuMachine&) {
    CommandList list = plain_scene();
    list.polygons(PolygonType::Opaque).surface({.zblend = true});
    for (const bool behind : {false, true}) {
        list.depth_queue(0, behind, 0x80C0F0, 0.08f, 0.06f).use_viewport();
        for (int i = 0; i < 8; ++i) {
            const auto n = static_cast<float>(i);
            list.diffuse(static_cast<uint8_t>(30 * i), 40, 20);
            list.modelview(placed(0.9f, {1.6f * n - 4, behind ? -1.0f : 1, -5 - 3 * n}));
            square(list);
        }
    }
    return list;
}

CommandList translucent_scene(GpuMachine&) {
    CommandList list = plain_scene();
    list.polygons(PolygonType::Background).diffuse(30, 50, 120);
    list.modelview(placed(0, {0, 0, -50}, 30));
    square(list);
    list.polygons(PolygonType::Opaque).diffuse(220, 160, 30).modelview(placed(0.7f, {0, 0, -7}, 1.5f));
    square(list);
    for (const uint32_t i : {3, 0, 5, 2, 4, 1}) {
        const auto n = static_cast<float>(i);
        list.polygons(PolygonType::Translucent, static_cast<uint8_t>(60 + 30 * i)).blending(i % 4);
        list.diffuse(static_cast<uint8_t>(40 * i), 200, static_cast<uint8_t>(250 - 30 * i));
        list.modelview(placed(1.3f * n, {n * 0.5f - 1, 0.4f * n - 1, -5 - n}, 1.3f));
        square(list);
    }
    return list.blending(0);
}

// Meshes of both depth families, with different depth biases.
CommandList biased_scene(GpuMachine&) {
    CommandList list = plain_scene();
    for (int i = 0; i < 16; ++i) {
        const auto n = static_cast<float>(i);
        list.depth_bias((i % 2 ? -0x400 : 0) + i * 40);
        list.polygons(i % 5 == 4 ? PolygonType::Translucent : PolygonType::Opaque, 0xA0);
        list.diffuse(static_cast<uint8_t>(15 * i), static_cast<uint8_t>(120 * (i % 3)), 200);
        list.modelview(placed(1.1f * n, {std::sin(n), std::cos(n) * 1.2f, -6 - 0.1f * n}));
        square(list);
    }
    return list.depth_bias(0);
}

struct SceneCase {
    const char* name;
    std::function<CommandList(GpuMachine&)> make;
    int tolerance;  // for each component of a colour, out of 255
};
const SceneCase scene_cases[] = {
    {"flat", flat_scene, 1},     {"textured", textured_scene, 3}, {"far", far_scene, 4},
    {"lit", lit_scene, 3},       {"foggy", foggy_scene, 1},       {"translucent", translucent_scene, 1},
    {"biased", biased_scene, 1},
};

// The reference pictures, computed only once for all cards.
struct Expected {
    std::shared_ptr<const Scene> scene;
    std::array<PlainPicture, 2> pictures;  // at the two scales
};
constexpr uint32_t scales[] = {1, 3};

const Expected& expected(const SceneCase& c) {
    static std::map<std::string, Expected> all;
    Expected& made = all[c.name];
    if (made.scene) return made;
    GpuMachine machine;
    made.scene = machine.show(c.make(machine));
    for (size_t i = 0; i < std::size(scales); ++i) {
        PlainRenderer plain({.scale = scales[i]});
        plain.take(made.scene->texels);
        made.pictures[i] = plain.draw(*made.scene->list);
    }
    return made;
}

class PlainComparison : public GraphicsCardTest {};
INSTANTIATE_TEST_SUITE_P(Cards, PlainComparison, each_card, tested_card_name);

TEST_P(PlainComparison, ScenesAreTheSame) {
    ScenePainter painter(drawing());
    for (const SceneCase& c : scene_cases) {
        const Expected& plain = expected(c);
        for (size_t i = 0; i < std::size(scales); ++i) {
            SCOPED_TRACE(std::string(c.name) + ", scale " + std::to_string(scales[i]));
            painter.set_size({.scale = scales[i]});
            expect_same(painter.draw(*plain.scene).pixels, plain.pictures[i], c.tolerance);
        }
    }
}

// A picture of Lantern River, with everything that the game has written into texture memory so far.
Scene lantern_river() {
    Hikaru board(own_game(), {});
    Scene all;
    for (int frame = 0; frame < 450; ++frame) {
        board.run_frame({});
        const auto next = std::static_pointer_cast<const Scene>(board.scene());
        if (next->list) all.list = next->list;
        const auto& copies = next->texels.copies;
        all.texels.copies.insert(all.texels.copies.end(), copies.begin(), copies.end());
    }
    return all;
}

TEST_P(PlainComparison, LanternRiverIsTheSame) {
    static const Scene scene = lantern_river();
    ScenePainter painter(drawing());
    const ScenePicture drawn = painter.draw(scene);
    PlainRenderer plain;
    plain.take(scene.texels);
    // Graphics cards mix the levels of textures a little differently. As a result, a few pixels of the trees
    // may be missing or added.
    const size_t most_different = drawn.pixels.size() / 4 / 2000;
    expect_same(drawn.pixels, plain.draw(*scene.list), 6, most_different);
}

}  // namespace
}  // namespace ivra::hikaru
