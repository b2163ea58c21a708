/*
 * Checks Video against PlainVideo, which gets the same polygons and palette, by comparing the
 * finished pictures pixel by pixel. The fixture keeps the two in step: a frame goes through
 * begin_frame(), the polygon words and end_frame(), and then the plain picture draws the same
 * polygons into the field that the fixture counts. Further tests cover stray words, the mixing of
 * fields, saved states, and the choice between a picture of pixels and a scene of polygons.
 */
#include "machine/gaelco3d/video/video.h"

#include <gtest/gtest.h>

#include "machine/gaelco3d/video/plain_video.h"
#include "machine/gaelco3d/video/scene.h"
#include "machine/pixel_scene.h"

namespace ivra::gaelco3d {
namespace {

// With both_fields set, the last two fields are shown as they are, line by line. Without it, lines
// that are out of date are mixed from their neighbours.
constexpr PictureInputs as_the_board = {.scale = 1, .both_fields = true},
                        one_picture = {.scale = 1, .both_fields = false};

class Gaelco3dVideo : public testing::Test {
protected:
    Gaelco3dVideo() {
        std::mt19937 random(5);
        for (uint32_t entry = 0; entry < palette_entries; ++entry)
            write_palette(entry, static_cast<uint16_t>(random()));
    }

    void write_palette(uint32_t entry, uint16_t colour) {
        video.write_palette(entry, colour);
        colours.palette[entry] = colour;
    }
    void write(Video& to, const std::vector<TestPolygon>& polygons) {
        for (const TestPolygon& polygon : polygons)
            for (const uint32_t word : polygon.words()) to.write_word(word);
    }
    void run_frame(const std::vector<TestPolygon>& polygons, const PictureInputs& inputs = as_the_board) {
        video.begin_frame(inputs);
        write(video, polygons);
        video.end_frame();
        for (const TestPolygon& polygon : polygons) plain.draw(polygon, field);
        // Has to flip once per frame, or the plain picture would draw the wrong lines.
        field ^= 1;
    }

    static const Pixels& pixels(const Video& from) {
        // The cast throws std::bad_cast if the scene has another type, so the test fails here.
        return dynamic_cast<const PixelScene&>(*from.scene()).pixels;
    }
    uint32_t pixel(int32_t column, int32_t line) const {
        return pixels(video)[static_cast<size_t>(line * PlainVideo::columns + column)];
    }
    // The position of the first pixel that differs from the plain picture, or empty.
    std::string difference() const {
        for (int32_t line = 0; line < PlainVideo::lines; ++line)
            for (int32_t column = 0; column < PlainVideo::columns; ++column)
                if (pixel(column, line) != plain.colour(column, line))
                    return std::to_string(column) + ", " + std::to_string(line);
        return "";
    }

    Video video{roms(), {}, 1};
    // plain keeps a reference to colours, so colours has to be declared first.
    PlainColours colours{textures()};
    PlainVideo plain{colours};
    int32_t field = 0;
};

TEST_F(Gaelco3dVideo, DrawsWhatThePlainPictureDrawsOnOneThreadAndOnTwo) {
    Video two_threads{roms(), {}, 2};
    for (uint32_t entry = 0; entry < palette_entries; ++entry)
        two_threads.write_palette(entry, colours.palette[entry]);
    std::mt19937 random(1);
    for (int frame = 0; frame < 4; ++frame) {
        std::vector<TestPolygon> polygons(1);  // the first polygon hides the previous frame
        for (int i = 0; i < 150; ++i) polygons.push_back(random_polygon(random));
        run_frame(polygons);
        two_threads.begin_frame(as_the_board);
        write(two_threads, polygons);
        two_threads.end_frame();
        EXPECT_EQ(difference(), "") << frame;
        EXPECT_EQ(pixels(video), pixels(two_threads)) << frame;
    }
}

TEST_F(Gaelco3dVideo, ShowsNewColoursWhereNothingIsDrawn) {
    // Two frames are needed to fill both fields. {{}} is one default polygon, whereas {} below is
    // a frame without polygons.
    run_frame({{}});
    run_frame({{}});
    for (uint32_t entry = 0; entry < bank_colours; ++entry)
        write_palette(entry, static_cast<uint16_t>(entry * 77));
    run_frame({});
    EXPECT_EQ(difference(), "");
}

TEST_F(Gaelco3dVideo, GoesOnAfterWordsThatAreNoPolygons) {
    std::mt19937 random(3);
    video.begin_frame(as_the_board);
    for (int i = 0; i < 20'000; ++i) video.write_word(random());
    video.end_frame();
    // The frame above did not go through run_frame(), so the field is flipped by hand.
    field ^= 1;

    const std::vector<uint32_t> words = TestPolygon{.texel = 0x500000}.words();
    for (size_t i = 0; i + 1 < words.size(); ++i) video.write_word(words[i]);  // without the last word
    video.end_list();
    // The 77 words are the 13 that come before the first edge and 32 edges of two words each.
    for (int i = 0; i < 77; ++i) video.write_word(0);  // a polygon of maximum length, without an end
    const std::vector<TestPolygon> hiding_all = {{.texel = 0x500000}};
    // The plain picture never saw the stray words, so the polygon has to cover both fields before
    // the two can match.
    run_frame(hiding_all);
    run_frame(hiding_all);
    EXPECT_EQ(difference(), "");
}

// Where something has moved, the older field is out of date. Its pixels are replaced by the average of the
// newer pixels above and below.
TEST_F(Gaelco3dVideo, MixesTheFieldsWhereSomethingMoves) {
    const TestPolygon ground = {.texel = 0x500000};
    const TestPolygon square = {.bank = 3, .corners = {{0, 0}, {50, 0}, {50, -50}, {0, -50}}};
    for (int frame = 0; frame < 4; ++frame) run_frame({ground}, one_picture);
    EXPECT_EQ(difference(), "") << "nothing moves";

    run_frame({ground, square}, one_picture);
    // Averages each byte of the colour on its own and rounds down. The mask drops the bit that the
    // shift brings in from the byte above. For example, 5 and 8 give 0 + (13 >> 1) = 6.
    const auto mean = [](uint32_t a, uint32_t b) { return (a & b) + ((a ^ b) >> 1 & 0x7F7F7F7F); };
    for (const int32_t column : {288, 300, 338}) {
        EXPECT_EQ(pixel(column, 230), plain.colour(column, 230));
        EXPECT_EQ(pixel(column, 231), mean(pixel(column, 230), pixel(column, 232)));
        EXPECT_EQ(pixel(column, 101), plain.colour(column, 101));
    }
    EXPECT_EQ(pixel(287, 231), plain.colour(287, 231));
    run_frame({ground, square}, one_picture);
    run_frame({ground, square}, one_picture);
    run_frame({ground, square}, one_picture);
    EXPECT_EQ(difference(), "") << "it rests again";
}

TEST_F(Gaelco3dVideo, ShowsALoadedStateAtOnce) {
    run_frame({{}});
    run_frame({{}});
    const Pixels saved = pixels(video);
    StateFile state;
    ASSERT_TRUE(video.list_state(state));
    run_frame({{.bank = 9}});
    // Without a visible change here, the last comparison would pass even if loading did nothing.
    EXPECT_NE(pixels(video), saved);
    ASSERT_TRUE(state.restore([&] { return video.list_state(state); }));
    video.state_loaded();
    EXPECT_EQ(pixels(video), saved);
}

TEST(Gaelco3dVideoScenes, AreTheCardsWhereThePictureIsLargerOrWider) {
    constexpr uint32_t wide_model = 0x1234;
    Video video(roms(), {wide_model});
    // The last case asks for a larger and a wider picture, but with a texture limit of 2048 it
    // gets neither.
    const struct {
        PictureInputs inputs;
        bool is_cards;
        uint32_t wide_columns;
    } cases[] = {{{.scale = 1}, false, 0},
                 {{.scale = 2}, true, 0},
                 {{.scale = 1, .widen = 107}, true, 107},
                 {{.scale = 3, .widen = 107, .largest_texture = 2048}, false, 0}};
    for (const auto& c : cases) {
        video.begin_frame(c.inputs);
        for (const uint32_t word : TestPolygon{.texel = wide_model}.words()) video.write_word(word);
        video.end_frame();
        const auto* const scene = dynamic_cast<const Scene*>(video.scene().get());
        EXPECT_EQ(scene != nullptr, c.is_cards);
        EXPECT_EQ(video.wide_columns(), c.wide_columns);
        if (!scene) continue;
        EXPECT_EQ(scene->polygons.polygons.size(), 1);
        EXPECT_TRUE(scene->has_wide_models);
    }
}

}  // namespace
}  // namespace ivra::gaelco3d
