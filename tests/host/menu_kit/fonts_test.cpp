#include "host/menu_kit/fonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "base/bytes.h"
#include "base/environment_variable.h"
#include "base/temporary_folder.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;

// Makes a file with two fonts. The first font's offset lies beyond the end of the file, and the second font
// is the menu's font.
Bytes collection() {
    const std::span<const uint8_t> font = menu_font();
    Bytes file(20 + font.size());
    std::copy_n("ttcf", 4, file.begin());
    store_be<uint32_t>(&file[8], 2);
    store_be<uint32_t>(&file[12], 0xFFFFFFF0);
    store_be<uint32_t>(&file[16], 20);
    std::ranges::copy(font, file.begin() + 20);
    // Table offsets are relative to the beginning of the file.
    for (size_t i = 0; i < load_be<uint16_t>(&file[24]); ++i) {
        uint8_t* const place = &file[20 + 12 + 16 * i + 8];
        store_be<uint32_t>(place, load_be<uint32_t>(place) + 20);
    }
    return file;
}

TEST(Fonts, OnlyWholeOnesAreUsed) {
    const Bytes font(menu_font().begin(), menu_font().end());
    EXPECT_TRUE(is_whole_font(font, 0));
    EXPECT_FALSE(is_whole_font(font, 1));
    EXPECT_TRUE(is_whole_font(collection(), 1));
    EXPECT_NEAR(line_height(collection(), 1), 1.164, 0.001);
    EXPECT_FALSE(is_whole_font(collection(), 0)) << "it lies beyond the end";
    EXPECT_FALSE(is_whole_font(collection(), 2));
    for (const size_t size : {size_t{0}, size_t{3}, size_t{11}, size_t{12}, size_t{300}, font.size() / 2})
        EXPECT_FALSE(is_whole_font(Bytes(font.begin(), font.begin() + static_cast<ptrdiff_t>(size)), 0))
            << size;
}

// Damaged tables must not make Ivra read beyond the end of the file. The sanitizers would report such a read.
TEST(Fonts, NonsenseInTheirTablesIsHarmless) {
    const Bytes whole = collection();
    std::srand(1);
    for (int round = 0; round < 20'000; ++round) {
        Bytes font(whole.begin(), whole.begin() + 600);
        for (int i = 0; i < 8; ++i)
            font[static_cast<size_t>(std::rand()) % font.size()] = static_cast<uint8_t>(std::rand());
        is_whole_font(font, static_cast<uint32_t>(round % 3));
    }
}

// When asked for a language's font, the system always suggests one, even if it lacks the language's letters.
// Ivra must ignore such a font.
TEST(Fonts, SystemsFontsAreFoundByLanguage) {
    const TemporaryFolder folder;
    const std::span<const uint8_t> bytes = menu_font();
    const std::string font =
        folder.write("letters.ttf", {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    const std::string config =
        folder.write("fonts.conf", "<fontconfig><dir>" + folder.path() + "</dir><cachedir>" + folder.path() +
                                       "</cachedir></fontconfig>");
    const EnvironmentVariable its_file("FONTCONFIG_FILE", config.c_str());
    constexpr const char* languages[] = {"ja", "ru", "el"};
    EXPECT_EQ(find_fonts(languages), (std::vector<SystemFont>{{font, 0}}));

    const std::optional<MappedFile> mapped = MappedFile::open(font);
    ASSERT_TRUE(mapped);
    EXPECT_TRUE(std::ranges::equal(mapped->bytes(), bytes));
    EXPECT_FALSE(MappedFile::open(folder / "none.ttf"));
}

}  // namespace
}  // namespace ivra
