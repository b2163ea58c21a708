#include "host/render/gaelco3d/scene_renderer.h"

#include "host/gl/window_fixture.h"
#include "host/render/gaelco3d/plain_scene.h"
#include "machine/gaelco3d/video/video.h"

namespace ivra::gaelco3d {
namespace {

const PlainColours& colours() {
    static const PlainColours made = [] {
        PlainColours random_ones{textures()};
        std::mt19937 random(5);
        for (uint16_t& entry : random_ones.palette) entry = static_cast<uint16_t>(random());
        return random_ones;
    }();
    return made;
}

class SceneRendererTest : public GraphicsCardTest {
protected:
    SceneRendererTest() {
        for (uint32_t entry = 0; entry < palette_entries; ++entry)
            video.write_palette(entry, colours().palette[entry]);
    }

    void draw(const std::vector<TestPolygon>& polygons, const PictureSettings& settings,
              bool both_fields = false) {
        video.begin_frame(
            {.scale = std::max(settings.scale, 2U), .widen = settings.widen, .both_fields = both_fields});
        for (const TestPolygon& polygon : polygons)
            for (const uint32_t word : polygon.words()) video.write_word(word);
        video.end_frame();
        renderer->draw(dynamic_cast<const Scene&>(*video.scene()), settings);
    }
    // Returns the share of pixels with the same colour as in the plain picture. Colours may differ by up to
    // 16, because a card may read a texture up to a sixteenth of a texel away.
    double agreement(const PlainScene& plain) {
        const PictureInfo picture = renderer->picture();
        EXPECT_EQ(picture.width, plain.width);
        EXPECT_EQ(picture.height, plain.height);
        const std::vector<uint8_t> pixels = drawing().read_picture(picture.texture);
        size_t equal = 0;
        for (uint32_t y = 0; y < plain.height; ++y) {
            for (uint32_t x = 0; x < plain.width; ++x) {
                const size_t at = size_t{plain.height - 1 - y} * plain.width + x;
                const uint32_t colour = plain.colour(x, y);
                const auto is_near = [&](size_t part) {
                    return std::abs(pixels[4 * at + part] - static_cast<int>(colour >> 8 * part & 0xFF)) <=
                           16;
                };
                equal += is_near(0) && is_near(1) && is_near(2);
            }
        }
        return static_cast<double>(equal) / (plain.width * plain.height);
    }

    void SetUp() override {
        GraphicsCardTest::SetUp();
        if (!IsSkipped() && !HasFatalFailure()) renderer.emplace(drawing());
    }
    void TearDown() override {
        renderer.reset();
        GraphicsCardTest::TearDown();
    }

    Video video{roms(), {}};
    std::optional<SceneRenderer> renderer;
};
INSTANTIATE_TEST_SUITE_P(Cards, SceneRendererTest, each_card, tested_card_name);

// A random polygon that is not too far away. On very distant polygons, each graphics card rounds texture
// positions differently.
TestPolygon near_polygon(std::mt19937& random) {
    TestPolygon polygon = random_polygon(random);
    polygon.w.middle += 1.5F;
    return polygon;
}

struct Judged {
    PictureSettings settings;
    std::vector<TestPolygon> polygons;
    PlainScene plain;
};
std::vector<Judged> judged_scenes(const PlainColours& colours) {
    std::vector<Judged> scenes;
    std::mt19937 random(1);
    for (const PictureSettings settings :
         {PictureSettings{.scale = 1}, PictureSettings{.scale = 1, .widen = 107},
          PictureSettings{.scale = 2, .upscale_mode = UpscaleMode::Native},
          PictureSettings{.scale = 2, .wide_edges = true}, PictureSettings{.scale = 3}}) {
        // The first polygon's texture page has no transparent texels.
        std::vector<TestPolygon> polygons = {{.texel = 0x500000}};
        for (int i = 0; i < 25; ++i) polygons.push_back(near_polygon(random));
        PlainScene plain(colours, settings);
        if (settings.widen) plain.empty_sides();
        for (const TestPolygon& polygon : polygons) plain.draw(polygon);
        scenes.push_back({settings, std::move(polygons), std::move(plain)});
    }
    return scenes;
}

TEST_P(SceneRendererTest, AreWhatThePlainPictureIs) {
    static const std::vector<Judged> scenes = judged_scenes(colours());
    for (const Judged& scene : scenes) {
        draw(scene.polygons, scene.settings);
        EXPECT_GT(agreement(scene.plain), 0.9995)
            << "scale " << scene.settings.scale << ", widened by " << scene.settings.widen;
    }
}

// With `both_fields`, a frame changes only every second line, unless the picture was still empty. All other
// lines must keep their old pixels. If the game changes the palette, the old pixels must change colour, too.
TEST_P(SceneRendererTest, KeepsWhatIsNotDrawn) {
    const PictureSettings settings = {.scale = 2};
    const TestPolygon first = {.texel = 0x500000}, second = {.bank = 1, .texel = 0x500000};
    PlainScene plain(colours(), settings);
    draw({}, settings, true);
    draw({first}, settings, true);
    plain.draw(first);
    EXPECT_EQ(agreement(plain), 1);
    draw({second}, settings, true);
    plain.draw(second, 0);
    EXPECT_EQ(agreement(plain), 1);

    PlainColours other = colours();
    for (uint32_t entry = 0; entry < 2 * bank_colours; ++entry) {
        other.palette[entry] ^= 0x7FFF;
        video.write_palette(entry, other.palette[entry]);
    }
    draw({}, settings, true);
    PlainScene recoloured(other, settings);
    recoloured.draw(first);
    recoloured.draw(second, 0);
    EXPECT_EQ(agreement(recoloured), 1);

    draw({second}, settings, false);
    recoloured.draw(second);
    EXPECT_EQ(agreement(recoloured), 1);
}

}  // namespace
}  // namespace ivra::gaelco3d
