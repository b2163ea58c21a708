/*
 * Finds and checks the fonts that the menu can draw with, and measures their lines.
 * other_alphabets() opens the files that find_fonts() suggests and keeps the fonts that pass
 * is_whole_font(). That check and line_height() both locate a font with font_start() and then look
 * up its tables through FontTables. Table offsets count from the beginning of the file, even if
 * the file holds several fonts.
 */
#include "host/menu_kit/fonts.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"

asm(R"(
    .pushsection .rodata
    .balign 16
ivra_menu_font:
    .incbin ")" IVRA_MENU_FONT R"("
ivra_menu_font_end:
    .popsection
)");

extern "C" const uint8_t ivra_menu_font[], ivra_menu_font_end[];

namespace ivra {

namespace {

using Bytes = std::span<const uint8_t>;

std::string_view tag(Bytes file, size_t at) {
    return {reinterpret_cast<const char*>(&file[at]), 4};
}

// Returns the offset of a font's list of tables. Empty if the file has no such font.
std::optional<size_t> font_start(Bytes file, uint32_t number) {
    if (file.size() < 12) return {};
    if (tag(file, 0) != "ttcf") return number == 0 ? std::optional<size_t>(0) : std::nullopt;
    // A collection has a header of 12 bytes and then a 4-byte offset for each font, so the offset
    // of font 2 is at 12 + 4 * 2 = 20.
    const size_t place = 12 + size_t{4} * number;
    if (number >= load_be<uint32_t>(&file[8]) || place + 4 > file.size()) return {};
    const size_t start = load_be<uint32_t>(&file[place]);
    return start + 12 <= file.size() ? std::optional(start) : std::nullopt;
}

class FontTables {
public:
    // `start` must come from font_start(), which ensures that the 12 bytes before the first row
    // exist.
    FontTables(Bytes file, size_t start) : file_(file), start_(start) {
        count_ = load_be<uint16_t>(&file[start + 4]);
        // If the list of tables is cut off, the font counts as having no tables. So operator[] can
        // read each row without checking its place.
        if (start + 12 + size_t{16} * count_ > file.size()) count_ = 0;
    }

    // Empty if the font lacks the table, or if the table reaches beyond the file.
    Bytes operator[](std::string_view name) const {
        for (size_t i = 0; i < count_; ++i) {
            const size_t row = start_ + 12 + 16 * i;
            const size_t begin = load_be<uint32_t>(&file_[row + 8]),
                         size = load_be<uint32_t>(&file_[row + 12]);
            if (tag(file_, row) == name && begin + size <= file_.size()) return file_.subspan(begin, size);
        }
        return {};
    }

private:
    const Bytes file_;
    const size_t start_;
    size_t count_;
};

bool maps_unicode(Bytes cmap) {
    if (cmap.size() < 4) return false;
    const size_t count = load_be<uint16_t>(&cmap[2]);
    for (size_t row = 4; row < 4 + 8 * count && row + 8 <= cmap.size(); row += 8) {
        const uint16_t platform = load_be<uint16_t>(&cmap[row]), encoding = load_be<uint16_t>(&cmap[row + 2]);
        // Platform 0 is Unicode. Platform 3 is Windows, where encodings 1 and 10 are Unicode, but
        // encoding 0 is for symbol fonts.
        if (platform == 0 || (platform == 3 && (encoding == 1 || encoding == 10))) return true;
    }
    return false;
}

std::vector<FontFile> find_other_alphabets() {
    constexpr const char* languages[] = {"hi", "th", "ja", "zh-cn", "zh-tw", "ko"};
    std::vector<FontFile> fonts;
    std::string names;
    for (const SystemFont& font : find_fonts(languages)) {
        std::optional<MappedFile> file = MappedFile::open(font.file);
        if (!file || !is_whole_font(file->bytes(), font.number)) continue;
        fonts.push_back({std::move(*file), font.number});
        names += (names.empty() ? "" : ", ") + font.file;
    }
    std::printf("menu: fonts for other alphabets: %s\n",
                names.empty() ? "none found on this system" : names.c_str());
    return fonts;
}

}  // namespace

std::span<const uint8_t> menu_font() {
    return {ivra_menu_font, ivra_menu_font_end};
}

bool is_whole_font(std::span<const uint8_t> file, uint32_t number) {
    using namespace std::string_view_literals;
    const std::optional<size_t> start = font_start(file, number);
    if (!start) return false;
    const std::string_view kind = tag(file, *start);
    // The suffix keeps all four bytes. Without it, the text would end at its first zero byte.
    if (kind != "\0\1\0\0"sv && kind != "OTTO" && kind != "true") return false;
    const FontTables tables(file, *start);
    const auto has = [&](std::string_view name) { return !tables[name].empty(); };
    // The least sizes cover what line_height() reads: two bytes at 18 in "head", and two bytes
    // each at 4 and 6 in "hhea".
    return tables["head"].size() >= 20 && tables["hhea"].size() >= 8 && has("hmtx") &&
           maps_unicode(tables["cmap"]) && ((has("glyf") && has("loca")) || has("CFF "));
}

float line_height(std::span<const uint8_t> file, uint32_t number) {
    const FontTables tables(file, font_start(file, number).value());
    // `below` is usually negative, so subtracting it adds to the height. With 1900, -500 and 2048
    // units, the result is 2400 / 2048, or about 1.17.
    const auto above = load_be<int16_t>(&tables["hhea"][4]), below = load_be<int16_t>(&tables["hhea"][6]);
    return static_cast<float>(above - below) / load_be<uint16_t>(&tables["head"][18]);
}

const std::vector<FontFile>& other_alphabets() {
    static const std::vector<FontFile> fonts = find_other_alphabets();
    return fonts;
}

}  // namespace ivra
