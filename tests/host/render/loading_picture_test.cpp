/*
 * Checks the rectangles that make up the loading picture, and the font its title is drawn with.
 * The tests depend on the order of the list: the title's rectangles come first and the bar's
 * filled part last. Expected numbers are for a 640 by 480 area unless a test passes another one.
 */
#include "host/render/loading_picture.h"

#include <gmock/gmock.h>

#include "host/render/loading_font.h"

namespace ivra {
namespace {

constexpr Area grid = {0, 0, 640, 480};

// The smallest area around the title.
Area title_area(std::string_view title) {
    // The picture with an empty title has just the other areas, and these stand at the end.
    // Cutting off as many leaves the title's own.
    std::vector<GreyArea> areas = loading_picture(title, 0, 10, grid);
    areas.resize(areas.size() - loading_picture("", 0, 10, grid).size());
    int32_t left = 10'000, top = 10'000, right = 0, bottom = 0;
    for (const auto& [area, grey] : areas) {
        EXPECT_EQ(grey, 1);
        left = std::min(left, area.x), right = std::max(right, area.x + area.width);
        top = std::min(top, area.y), bottom = std::max(bottom, area.y + area.height);
    }
    return {left, top, right - left, bottom - top};
}

TEST(LoadingPicture, TitleIsAsLargeAsItFits) {
    // A glyph is 5 by 7 dots with one empty column between glyphs. Ten at 4 pixels a dot take 10 *
    // 6 * 4 - 4 = 236 pixels, which leaves (640 - 236) / 2 = 202 at the left.
    EXPECT_EQ(title_area(std::string(10, 'N')), (Area{202, 226, 236, 28}));
    EXPECT_EQ(title_area(std::string(25, 'N')), (Area{96, 229, 447, 21}));
    EXPECT_EQ(title_area(std::string(97, 'N')), (Area{29, 236, 581, 7}));
    // One pixel a dot is the smallest size, so this title is 641 wide and starts at 0 rather than
    // left of the area.
    EXPECT_EQ(title_area(std::string(107, 'N')), (Area{0, 236, 641, 7}));
    EXPECT_EQ(loading_picture("Ivra", 0, 1, grid), loading_picture("IVRA", 0, 1, grid));
    EXPECT_EQ(loading_picture("\xC3\xA9\n", 0, 1, grid), loading_picture("  ", 0, 1, grid));
}

TEST(LoadingPicture, BarShowsWhatIsDone) {
    const auto filled = [](uint32_t done, uint32_t total) {
        // With nothing filled, the last area has another grey, which counts as width 0.
        const GreyArea last = loading_picture("", done, total, grid).back();
        return last.grey == 1 ? last.area.width : 0;
    };
    EXPECT_EQ(filled(0, 10), 0);
    // The full bar is 256 wide and widths are rounded down: 256 / 512 gives 0.
    EXPECT_EQ(filled(1, 512), 0);
    EXPECT_EQ(filled(1, 256), 1);
    EXPECT_EQ(filled(5, 10), 128);
    EXPECT_EQ(filled(20, 10), 256);
    EXPECT_EQ(filled(0, 0), 256);
    // 4'000'000'000 * 256 does not fit in 32 bits.
    EXPECT_EQ(filled(4'000'000'000, 4'000'000'000), 256);
}

TEST(LoadingPicture, FillsItsPlaceInTheWindow) {
    // At half the size the bar is 128 wide, centred at 100 + (320 - 128) / 2 = 196.
    EXPECT_EQ(loading_picture("", 1, 1, {100, 50, 320, 240}).back(), (GreyArea{{196, 266, 128, 2}, 1}));
    for (const auto& [area, grey] : loading_picture("A title", 1, 2, {0, 0, 8, 6}))
        EXPECT_TRUE(area.width > 0 && area.height > 0);
}

TEST(LoadingFont, EveryCharacterHasAGlyphOfItsOwn) {
    const auto glyph = [](int character) {
        std::string rows;
        for (uint32_t row = 0; row < glyph_rows; ++row) {
            const std::string_view pixels = glyph_row(static_cast<char>(character), row);
            EXPECT_EQ(pixels.size(), glyph_columns);
            EXPECT_EQ(pixels.find_first_not_of(".#"), pixels.npos);
            rows.append(pixels);
        }
        return rows;
    };
    std::vector<std::string> seen;
    for (int character = ' '; character <= '~'; ++character) {
        if (character >= 'a' && character <= 'z') continue;
        EXPECT_THAT(seen, testing::Not(testing::Contains(glyph(character)))) << char(character);
        seen.push_back(glyph(character));
    }
    EXPECT_EQ(glyph('N'), "#...##...###..##.#.##..###...##...#");
    EXPECT_EQ(glyph('|'), "..#....#....#....#....#....#....#..");
    // Where char is signed, 128 and 255 arrive as negative numbers, which must not become an index
    // into the glyphs.
    for (const int character : {0, 31, 127, 128, 255}) EXPECT_EQ(glyph(character), glyph(' '));
}

}  // namespace
}  // namespace ivra
