// Draws each scene with a real graphics card and with the plain renderer, and compares the two pictures.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "host/gl/window_fixture.h"
#include "host/render/pmx1/picture.h"
#include "host/render/pmx1/plain_renderer.h"

namespace ivra::pmx1 {
namespace {

Colour rgba(int red, int green, int blue, int alpha = 255) {
    return {static_cast<uint8_t>(blue), static_cast<uint8_t>(green), static_cast<uint8_t>(red),
            static_cast<uint8_t>(alpha)};
}

// Top left, top right, bottom left, bottom right.
using Corners = std::array<Vertex, 4>;

Corners area(float left, float top, float width, float height, float inverse_w = 0.5f) {
    Corners corners;
    for (size_t i = 0; i < 4; ++i) {
        const auto right = static_cast<float>(i % 2), low = static_cast<float>(i / 2);
        corners[i] = {.x = left + width * right,
                      .y = top + height * low,
                      .inverse_w = inverse_w,
                      .u = right,
                      .v = low,
                      .colour = {},
                      .offset = {}};
    }
    return corners;
}
// The n-th field of a grid that fills the screen, with a gap around each field.
Corners tile(uint32_t n, uint32_t columns, uint32_t rows) {
    const float width = 640.0f / static_cast<float>(columns), height = 480.0f / static_cast<float>(rows);
    return area(width * static_cast<float>(n % columns) + 3, height * static_cast<float>(n / columns) + 3,
                width - 6, height - 6);
}
Corners coloured(Corners corners, const std::array<Colour, 4>& colours) {
    for (size_t i = 0; i < 4; ++i) corners[i].colour = colours[i];
    return corners;
}
Corners coloured(const Corners& corners, const Colour& colour) {
    return coloured(corners, {colour, colour, colour, colour});
}
Corners colourful(const Corners& corners) {
    return coloured(corners, {rgba(250, 90, 10, 255), rgba(20, 230, 60, 160), rgba(40, 60, 240, 90),
                              rgba(255, 255, 255, 0)});
}
// Tilts an area. The left side is far away and the right side is near. If `down` is true, the top is far away
// and the bottom is near.
Corners leaning(Corners corners, float far, float near, bool down = false) {
    for (size_t i = 0; i < 4; ++i) corners[i].inverse_w = (down ? i / 2 : i % 2) ? near : far;
    return corners;
}
Corners repeated(Corners corners, float from, float to) {
    for (Vertex& corner : corners) {
        corner.u = std::lerp(from, to, corner.u);
        corner.v = std::lerp(from, to, corner.v);
    }
    return corners;
}

struct TestScene : PmxScene {
    TestScene() { nearest = 0; }

    void add(Batch batch, std::span<const Vertex> triangles) {
        batch.first_vertex = static_cast<uint32_t>(vertices.size());
        batch.vertex_count = static_cast<uint32_t>(triangles.size());
        batches.push_back(batch);
        for (const Vertex& vertex : triangles) {
            vertices.push_back(vertex);
            nearest = std::max(nearest, vertex.inverse_w);
        }
    }
    // Adds an area as two triangles, one clockwise and one anticlockwise.
    void add(const Batch& batch, const Corners& c) {
        add(batch, std::array{c[0], c[1], c[2], c[1], c[2], c[3]});
    }
    void backdrop() {
        add({}, coloured(area(0, 0, 640, 480, 0.01f),
                         {rgba(200, 40, 90), rgba(30, 160, 220), rgba(90, 200, 20), rgba(240, 230, 130)}));
    }

    // Adds an image of random texels. Each smaller level has a colour of its own.
    void image(uint32_t key, uint32_t width, uint32_t height, uint32_t levels = 1) {
        std::mt19937 random(key);
        PmxImage made = {.key = key, .width = width, .height = height, .levels = {}};
        for (uint32_t level = 0; level < levels; ++level) {
            std::vector<uint8_t> texels(size_t{4} * std::max(width >> level, 1U) *
                                        std::max(height >> level, 1U));
            for (size_t i = 0; i < texels.size(); ++i)
                texels[i] = static_cast<uint8_t>(level == 0  ? random()
                                                 : i % 4 < 3 ? (level >> i % 4 & 1) * 200 + random() % 50
                                                             : 255);
            made.levels.push_back(std::move(texels));
        }
        new_images.push_back(std::make_shared<PmxImage>(std::move(made)));
    }
};

constexpr Batch see_through = {.is_blended = true,
                               .source = BlendFactor::SourceAlpha,
                               .target = BlendFactor::OneMinusSourceAlpha,
                               .use_alpha = true};

template <class Change>
Batch with(Batch batch, const Change& change) {
    change(batch);
    return batch;
}

// --- The scenes

void shading_scene(TestScene& scene) {
    scene.backdrop();
    scene.image(1, 8, 8);
    for (uint32_t i = 0; i < 40; ++i) {
        Batch batch = see_through;
        batch.image = i < 32 ? 1 : i < 36 ? 0 : 99;  // image 99 was never sent
        batch.shading = static_cast<Shading>(i % 4);
        batch.use_alpha = bit(i, 2);
        batch.ignore_texture_alpha = bit(i, 3);
        batch.add_offset = bit(i, 4) || bit(i, 0);
        batch.is_bilinear = true;
        Corners corners = colourful(leaning(tile(i, 8, 5), 0.2f, 0.9f));
        for (Vertex& corner : corners)
            corner.offset = rgba(corner.u > 0 ? 200 : 0, corner.v > 0 ? 90 : 0, 60, 255);
        scene.add(batch, corners);
    }
}

// Chooses one of 16 pairs of blend factors. Together, these pairs test each factor as the source and as the
// target. All 64 pairs would take much longer, because drivers compile the program again for each pair.
Batch blended(Batch batch, uint32_t pair) {
    batch.source = static_cast<BlendFactor>(pair % 8);
    batch.target = static_cast<BlendFactor>((3 * pair + pair / 8 * 4 + 1) % 8);
    return batch;
}

void blending_scene(TestScene& scene) {
    scene.backdrop();
    for (uint32_t i = 0; i < 20; ++i) {
        Batch batch = blended(see_through, i);
        batch.is_blended = i < 16;
        scene.add(batch, colourful(tile(i, 5, 4)));
    }
}

// Each tile tests one depth comparison with panes on a blue background:
//     red             cuts through the background
//     green, magenta  have exactly the background's depth
//     yellow          shows which depths were stored, because it covers only what is farther away
void depth_scene(TestScene& scene) {
    // `nearest` is the scene's largest 1/W, which becomes depth 1. Rounding on the card can make this depth
    // slightly larger than 1.
    constexpr float middle = 0.5f, nearest = 0.84f;
    for (uint32_t i = 0; i < 32; ++i) {
        const Corners all = tile(i, 8, 4);
        const auto pane = [&](float left, float top, float width, float height, float inverse_w) {
            return area(all[0].x + left, all[0].y + top, width, height, inverse_w);
        };
        const Batch always = {.depth_compare = DepthCompare::Always};
        scene.add(always, coloured(pane(0, 0, 74, 114, middle), rgba(40, 60, 200)));
        scene.add(always, coloured(pane(0, 84, 74, 30, nearest), rgba(10, 20, 90)));
        Batch batch;
        batch.depth_compare = static_cast<DepthCompare>(i % 8);
        batch.depth_write = bit(i, 3);
        batch.is_sorted = bit(i, 4);
        scene.add(batch, coloured(leaning(pane(5, 5, 60, 30, 0), 0.1f, nearest), rgba(240, 50, 20)));
        scene.add(batch, coloured(pane(5, 45, 30, 30, middle), rgba(20, 200, 60)));
        scene.add(batch, coloured(pane(5, 90, 60, 15, nearest), rgba(240, 20, 240)));
        scene.add({.depth_compare = DepthCompare::Greater, .depth_write = false},
                  coloured(pane(20, 15, 50, 80, 0.6f), rgba(250, 250, 120)));
    }
}

void foggy_scene(TestScene& scene) {
    scene.backdrop();
    for (size_t i = 0; i < scene.fog_table.size(); ++i) {
        const auto fog = [](size_t step) { return static_cast<uint8_t>(255 - step * 3 / 2); };
        scene.fog_table[i] = {fog(i), i % 16 == 9 ? uint8_t{0} : fog(i + 1)};
    }
    scene.fog_density = 400;
    scene.fog_colour = rgba(180, 200, 250, 0);
    scene.vertex_fog_colour = rgba(250, 20, 30, 0);
    // Multiplied by fog_density, these 1/W values go beyond both ends of the fog table.
    constexpr float distances[] = {0.001f, 0.02f, 0.1f, 0.8f};
    for (uint32_t i = 0; i < 12; ++i) {
        Batch batch = see_through;
        batch.depth_compare = DepthCompare::Always;
        batch.fog = static_cast<Fog>(i % 4);
        Corners corners = leaning(colourful(tile(i, 4, 3)), distances[i / 4], distances[i / 4 + 1]);
        for (Vertex& corner : corners) corner.offset = rgba(0, 200, 0, corner.v > 0 ? 250 : 30);
        scene.add(batch, corners);
    }
}

void textured_scene(TestScene& scene) {
    scene.image(1, 16, 8);
    for (uint32_t i = 0; i < 18; ++i) {
        Batch batch = {.image = 1};
        batch.wrap_u = static_cast<TextureWrap>(i % 3);
        batch.wrap_v = static_cast<TextureWrap>(i / 3 % 3);
        batch.is_bilinear = i >= 9;
        scene.add(batch, repeated(leaning(tile(i, 6, 3), 0.2f, i % 2 ? 0.2f : 0.5f, true), -1.3f, 2.4f));
    }
}

// Each level has its own colour.
void mipmapped_scene(TestScene& scene) {
    scene.image(1, 64, 32, 7);
    scene.image(2, 64, 64, 3);  // the smallest levels are missing
    for (uint32_t i = 0; i < 24; ++i) {
        Batch batch = {.image = 1 + i / 12};
        batch.is_mipmapped = i % 12 != 11;
        batch.is_bilinear = i % 2 == 0;
        batch.lod_bias = i % 12 < 6 ? 0 : static_cast<float>(i % 12) - 8;
        const float times = std::exp2(static_cast<float>(i % 6)) * 1.8f;
        scene.add(batch, repeated(tile(i, 6, 4), 0, times));
    }
}

void sorted_scene(TestScene& scene) {
    scene.backdrop();
    const Batch glass = with(see_through, [](Batch& batch) {
        batch.is_sorted = true;
        batch.depth_write = false;
    });
    const auto pane = [](uint32_t i, float top) {
        const auto n = static_cast<float>(i);
        return coloured(
            area(20 + 25 * n, top + 3 * n, 130, 120, 0.1f + 0.07f * static_cast<float>(i * 5 % 8)),
            rgba(static_cast<int>(i * 53 % 256), static_cast<int>(i * 101 % 256), 120, 150));
    };
    // Many panes overlap here, but the shader sorts only a few fragments at a time. The panes are sent in
    // pairs with the same depth, and the nearest pair is sent first.
    for (uint32_t i = 0; i < 40; ++i) {
        const auto n = static_cast<float>(i);
        scene.add(glass, coloured(area(400 + n, 20 + 2 * n, 70, 60, 0.9f - 0.02f * std::floor(n / 2)),
                                  rgba(i % 3 ? 250 : 10, i % 5 ? 20 : 240, i % 2 ? 200 : 0, 60)));
    }
    // Sorted panes, then a solid pane, then more sorted panes. The solid pane hides parts of the later panes.
    for (uint32_t i = 0; i < 8; ++i) scene.add(glass, pane(i, 10));
    scene.add(glass, coloured(leaning(area(10, 60, 350, 50), 0.05f, 0.7f), rgba(255, 255, 255, 120)));
    scene.add({}, coloured(leaning(area(30, 120, 300, 60), 0.1f, 0.6f), rgba(250, 160, 20)));
    for (uint32_t i = 0; i < 8; ++i) scene.add(glass, pane(7 - i, 60));
    // Panes with different blend factors, behind a pane of glass that is sent first.
    scene.add(glass, coloured(area(10, 260, 620, 210, 0.8f), rgba(20, 90, 160, 70)));
    for (uint32_t i = 0; i < 16; ++i)
        scene.add(blended(glass, i), colourful(area(10 + 39 * static_cast<float>(i), 265, 36, 195, 0.4f)));
}

// Adds neighbouring triangles whose shared edges run through the centres of the chip's pixels. Each of these
// pixels must be drawn by only one triangle.
void native_2d_scene(TestScene& scene) {
    scene.backdrop();
    scene.image(1, 32, 32, 3);
    Batch added = {.is_blended = true, .source = BlendFactor::One, .target = BlendFactor::One};
    added.is_native_2d = true;
    for (uint32_t i = 0; i < 36; ++i) {
        const float left = 20.5f + 20 * static_cast<float>(i % 6),
                    top = 20.5f + 20 * static_cast<float>(i / 6);
        scene.add(added, coloured(area(left, top, 20, 20), rgba(60, 30, 50)));
    }
    // A fan of triangles, with shared edges in all directions.
    for (uint32_t i = 0; i < 16; ++i) {
        const auto rim = [](uint32_t n) {
            const double angle = n * 0.3927;
            return Vertex{.x = static_cast<float>(260 + std::round(360 * std::cos(angle)) / 4),
                          .y = static_cast<float>(120 + std::round(360 * std::sin(angle)) / 4),
                          .colour = rgba(20, 70, 40),
                          .offset = {}};
        };
        Vertex middle = rim(0);
        middle.x = 260.5f;
        middle.y = 120.5f;
        scene.add(added, std::array{middle, rim(i % 2 ? i : i + 1), rim(i % 2 ? i + 1 : i)});
    }
    for (uint32_t i = 0; i < 12; ++i) {
        Batch batch = see_through;
        batch.image = 1;
        batch.shading = Shading::WholeProduct;
        batch.is_bilinear = i % 2 != 0;
        batch.is_mipmapped = i % 3 != 0;
        batch.is_sorted = i % 4 == 3;
        batch.is_native_2d = true;
        Corners corners = repeated(colourful(tile(i + 12, 6, 4)), 0, i < 6 ? 1 : 12);
        corners[1].y += 20.25f;
        corners[2].x += 15.25f;
        scene.add(batch, corners);
    }
    // A native 2D triangle has the depth of its first corner everywhere.
    Batch flat;
    flat.is_native_2d = true;
    scene.add(flat, coloured(leaning(area(380, 20, 200, 100), 0.3f, 0.9f), rgba(250, 250, 250)));
    scene.add({}, coloured(area(400, 40, 200, 100, 0.4f), rgba(0, 90, 200)));
}

// Random batches, for cases that nobody thought of.
void random_scene(TestScene& scene) {
    std::mt19937 random(1);
    const auto below = [&](uint32_t end) { return static_cast<uint32_t>(random() % end); };
    const auto part = [&] { return static_cast<float>(random() % 4096) / 4096; };
    const auto any_colour = [&] {
        const uint32_t word = below(0xFFFFFFFF);
        return rgba(word & 0xFF, word >> 8 & 0xFF, word >> 16 & 0xFF, word >> 24);
    };
    scene.backdrop();
    scene.image(1, 32, 16, 6);
    scene.image(2, 8, 64);
    for (FogStep& step : scene.fog_table) step = {static_cast<uint8_t>(below(256)), uint8_t{128}};
    scene.fog_density = 30;
    scene.fog_colour = any_colour();
    scene.vertex_fog_colour = any_colour();
    // There are only a few kinds of batches, because drivers compile a program again for each kind.
    std::array<Batch, 24> kinds;
    for (Batch& batch : kinds) {
        batch.image = below(3);
        batch.lod_bias = part() * 2 - 1;
        batch.depth_compare = static_cast<DepthCompare>(below(4) ? 6 : below(8));
        batch.depth_write = below(2);
        batch.is_blended = below(2);
        batch.source = static_cast<BlendFactor>(below(8));
        batch.target = static_cast<BlendFactor>(below(8));
        batch.shading = static_cast<Shading>(below(4));
        batch.fog = static_cast<Fog>(below(4));
        batch.wrap_u = static_cast<TextureWrap>(below(3));
        batch.wrap_v = static_cast<TextureWrap>(below(3));
        batch.use_alpha = below(2);
        batch.ignore_texture_alpha = below(2);
        batch.add_offset = below(2);
        batch.is_bilinear = below(4);
        batch.is_mipmapped = batch.image == 1 && below(2);
        batch.is_native_2d = below(8) == 0;
    }
    for (uint32_t i = 0; i < 300; ++i) {
        Batch batch = kinds[below(kinds.size())];
        batch.is_sorted = i / 20 % 2;
        const float x = std::floor(part() * 700) - 30, y = std::floor(part() * 540) - 30;
        const float turn = part() * 6;
        std::array<Vertex, 3> corners;
        for (uint32_t n = 0; n < 3; ++n) {
            const float angle = turn + 2.1f * static_cast<float>(n) + part(), size = 80 + part() * 160;
            corners[n] = {.x = x + std::round(size * std::cos(angle)) / 4,
                          .y = y + std::round(size * std::sin(angle)) / 4,
                          .inverse_w = 0.2f + part(),
                          .u = part() * 2,
                          .v = part() * 2,
                          .colour = any_colour(),
                          .offset = any_colour()};
        }
        scene.add(batch, corners);
    }
}

struct SceneCase {
    const char* name;
    void (*make)(TestScene&);
    int tolerance;  // how far a colour channel may be off, out of 255
    PictureSettings size = {};
};
const SceneCase scene_cases[] = {
    {"empty", [](TestScene&) {}, 0},
    {"shading", shading_scene, 3},
    {"blending", blending_scene, 2},
    {"depth", depth_scene, 0},
    {"foggy", foggy_scene, 2},
    {"textured", textured_scene, 3},
    {"mipmapped", mipmapped_scene, 3},
    {"sorted", sorted_scene, 4},
    {"native 2D", native_2d_scene, 3},
    {"native 2D, larger", native_2d_scene, 3, {.scale = 2}},
    {"random", random_scene, 4, {.scale = 2, .widen = 40}},
};

// Returns the plain renderer's picture. It is drawn once for cards that can sort batches, and once for cards
// that can't.
const PlainPicture& expected(const SceneCase& c, const PmxScene& scene, bool sorted) {
    static std::map<std::pair<std::string, bool>, PlainPicture> all;
    PlainPicture& made = all[{c.name, sorted}];
    if (made.pixels.empty()) made = PlainRenderer(c.size, sorted).draw(scene);
    return made;
}

class PmxPlainComparison : public GraphicsCardTest {
protected:
    void SetUp() override {
        GraphicsCardTest::SetUp();
        if (!IsSkipped() && !HasFatalFailure()) picture_.prepare(drawing(), {});
    }
    void TearDown() override {
        picture_.release(drawing());
        GraphicsCardTest::TearDown();
    }

    void take(std::shared_ptr<const PmxScene> scene) { picture_.take(std::move(scene)); }
    std::vector<uint8_t> draw(const PictureSettings& settings) {
        return drawing().read_picture(picture_.draw(drawing(), settings).texture);
    }

private:
    Picture picture_;
};
INSTANTIATE_TEST_SUITE_P(Cards, PmxPlainComparison, each_card, tested_card_name);

TEST_P(PmxPlainComparison, ScenesAreTheSame) {
    for (const SceneCase& c : scene_cases) {
        SCOPED_TRACE(c.name);
        const auto scene = std::make_shared<TestScene>();
        c.make(*scene);
        take(scene);
        expect_same(draw(c.size), expected(c, *scene, drawing().has_fragment_lists()), c.tolerance);
    }
}

}  // namespace
}  // namespace ivra::pmx1
