/*
 * Compares two Videos, one with a single thread and one with two, with the slow PlainVideo after
 * each of six frames of random polygons. Palette entries and polygon words go to both Videos in
 * the same order, and the plain picture draws the same polygons into the current field. The
 * pictures are read after end_frame(), and the two Videos also have to match each other exactly.
 */
#include "machine/gaelco3d/video.h"

#include <gtest/gtest.h>

#include "machine/gaelco3d/plain_video.h"
#include "machine/pixel_scene.h"

namespace ivra::gaelco3d {
namespace {

// Built once and kept until the program ends, as the pattern has 16 million texels.
const TestTextures& textures() {
    static const TestTextures made;
    return made;
}
const RomImages& roms() {
    static const Game game = textures().game();
    static const RomImages images(game);
    return images;
}

class Gaelco3dVideo : public testing::Test {
protected:
    Gaelco3dVideo() {
        std::mt19937 random(5);
        for (uint32_t entry = 0; entry < palette_entries; ++entry)
            write_palette(entry, static_cast<uint16_t>(random()));
    }

    void write_palette(uint32_t entry, uint16_t colour) {
        video.write_palette(entry, colour);
        other_video.write_palette(entry, colour);
        colours.palette[entry] = colour;
    }
    void draw(const TestPolygon& polygon) {
        for (const uint32_t word : polygon.words()) {
            video.write_word(word);
            other_video.write_word(word);
        }
        plain.draw(polygon, field);
    }
    void run_frame(const std::vector<TestPolygon>& polygons, PictureInputs inputs = {}) {
        video.begin_frame(inputs);
        other_video.begin_frame(inputs);
        for (const TestPolygon& polygon : polygons) draw(polygon);
        video.end_frame();
        other_video.end_frame();
        // Successive frames fill alternate lines, so the plain picture has to change its field
        // exactly when the Videos do.
        field ^= 1;
    }
    static const Pixels& pixels(const Video& from) {
        return dynamic_cast<const PixelScene&>(*from.scene()).pixels;
    }
    // The first pixel that differs from the plain picture.
    std::string difference() const {
        const Pixels& drawn = pixels(video);
        for (int32_t line = 0; line < PlainVideo::lines; ++line)
            for (int32_t column = 0; column < PlainVideo::columns; ++column)
                if (drawn[static_cast<size_t>(line * PlainVideo::columns + column)] !=
                    plain.colour(column, line))
                    return std::to_string(column) + ", " + std::to_string(line);
        return "";
    }

    Video video{roms(), {}, 1}, other_video{roms(), {}, 2};
    PlainColours colours{textures()};
    // Keeps a reference to colours, and so has to be declared after it.
    PlainVideo plain{colours};
    int32_t field = 0;
};

TEST_F(Gaelco3dVideo, DrawsWhatThePlainPictureDrawsOnOneThreadAndOnTwo) {
    // The fixed seed repeats the same polygons in each run, so a frame that fails will fail again.
    std::mt19937 random(1);
    for (int frame = 0; frame < 6; ++frame) {
        std::vector<TestPolygon> polygons(1);  // the first hides the frame before
        for (int i = 0; i < 100; ++i) polygons.push_back(random_polygon(random));
        run_frame(polygons);
        EXPECT_EQ(difference(), "") << frame;
        EXPECT_EQ(pixels(video), pixels(other_video)) << frame;
    }
}

}  // namespace
}  // namespace ivra::gaelco3d
