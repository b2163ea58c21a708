/*
 * Checks how the opening for the game is found in a bezel picture, by transparency or by a text
 * description, and which bezels are refused. The pictures are built by frame() and stay in memory
 * in the first two tests. The last test writes them to a PNG file in a temporary folder and has
 * load_bezel() read them back, so it also covers the messages on stderr.
 */
#include "host/render/bezel.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/temporary_folder.h"
#include "host/render/png_file.h"

namespace ivra {
namespace {

// An opaque picture with a hole.
Image frame(uint32_t width, uint32_t height, const Area& hole, uint8_t alpha = 0) {
    Image image{width, height, std::vector<uint8_t>(size_t{4} * width * height, 255)};
    // An empty hole leaves the picture fully opaque, because the loops then do nothing. The hole
    // must lie inside the picture, as the indices are not checked.
    for (int32_t y = hole.y; y < hole.y + hole.height; ++y)
        for (int32_t x = hole.x; x < hole.x + hole.width; ++x)
            image.pixels[4 * (size_t(y) * width + size_t(x)) + 3] = alpha;
    return image;
}

TEST(Bezel, HoleIsWhereThePictureIsTransparent) {
    Image image = frame(640, 480, {100, 20, 440, 440});
    image.pixels[3] = 0;  // a transparent corner outside the hole
    const BezelHole hole = {100.0 / 640, 20.0 / 480, 440.0 / 640, 440.0 / 480, 640, 480};
    EXPECT_EQ(find_hole(image), hole);
    // An alpha of 249 still counts as transparent, 250 no longer does.
    EXPECT_TRUE(find_hole(frame(64, 48, {8, 8, 48, 32}, 249)));
    EXPECT_FALSE(find_hole(frame(64, 48, {8, 8, 48, 32}, 250)));
    // One pixel of width is too little for a hole, while the larger transparent picture below is
    // all hole.
    EXPECT_FALSE(find_hole(frame(1, 48, {0, 0, 1, 48})));
    EXPECT_EQ(find_hole(frame(64, 48, {0, 0, 64, 48})), (BezelHole{0, 0, 1, 1, 64, 48}));
}

TEST(Bezel, DescriptionTellsTheHole) {
    const Image image = frame(960, 540, {});
    const auto hole = [&](const char* text) { return described_hole(text, image); };
    // The description has its own scale: 240 / 1920 = 0.125 and (1920 - 240 - 240) / 1920 = 0.75.
    // The size in the result is the picture's.
    EXPECT_EQ(hole(R"({"width": 1920, "height": 1080, "left": 240, "top": 0, "right": 240, "bottom": 0})"),
              (BezelHole{0.125, 0, 0.75, 1, 960, 540}));
    // Margins that are left out count as 0. At the top 5 / 50 = 0.1 is cut off, and 0.9 remains.
    EXPECT_EQ(hole(R"({"width": 100, "height": 50, "top": 5})"), (BezelHole{0, 0.1, 1, 0.9, 960, 540}));
    for (const char* const nonsense :
         {"", "{", "[]", "{}", R"({"width": 100, "height": 100, "left": 50, "right": 50})",
          R"({"width": 100, "height": 100, "left": -1})", R"({"width": "100", "height": 100})"})
        EXPECT_FALSE(hole(nonsense)) << nonsense;
}

TEST(Bezel, IsLeftOutWhenItWouldHideTheGame) {
    const TemporaryFolder folder;
    const std::string file = folder / "game_bezel.png";
    const char* const open = R"({"width": 64, "height": 48, "left": 8, "top": 8, "right": 8, "bottom": 8})";
    const struct {
        const char* name;
        Image image;
        const char* description;  // null: no file
        uint32_t largest;
        const char* complaint;  // null: the bezel is accepted
    } cases[] = {
        {"open", frame(64, 48, {8, 8, 48, 32}), nullptr, 64, nullptr},
        {"described", frame(64, 48, {8, 8, 48, 32}), open, 64, nullptr},
        {"closed", frame(64, 48, {}), nullptr, 64, "game_bezel.png' gives no hole\n"},
        {"closed but described", frame(64, 48, {}), open, 64, "game_bezel.info' gives no hole\n"},
        {"badly described", frame(64, 48, {8, 8, 48, 32}), "{}", 64, "game_bezel.info' gives no hole\n"},
        {"too large", frame(65, 48, {8, 8, 48, 32}), nullptr, 64, "too large for the graphics card\n"},
    };
    for (const auto& c : cases) {
        write_png(file, c.image);
        // The cases share one file name, so a description from the case before has to go first.
        std::filesystem::remove(folder / "game_bezel.info");
        if (c.description) folder.write("game_bezel.info", c.description);
        testing::internal::CaptureStderr();
        const std::optional<BezelPicture> bezel = load_bezel(file, c.largest);
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(bezel.has_value(), !c.complaint) << c.name;
        EXPECT_TRUE(!bezel || bezel->image == c.image) << c.name;
        EXPECT_TRUE(c.complaint ? told.ends_with(c.complaint) : told.empty()) << c.name << ": " << told;
    }

    const std::string whole = folder.read("game_bezel.png");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(load_bezel(folder / "missing.png", 64));
    // The limit of 4096 makes sure that size is not the reason for the refusal.
    EXPECT_FALSE(load_bezel(folder.write("cut.png", whole.substr(0, whole.size() / 2)), 4096));
    EXPECT_FALSE(load_bezel(folder.write("text.png", "no picture"), 4096));
    const std::string told = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::count(told.begin(), told.end(), '\n'), 3) << told;
}

}  // namespace
}  // namespace ivra
