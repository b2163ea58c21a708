/*
 * Lays out the title, the words and the progress bar as rectangles on a fixed grid, and only then
 * scales them to the window. Text becomes one rectangle for each horizontal run of pixels in a
 * glyph's row. Areas are added from back to front, and that order is kept to the end.
 */
#include "host/render/loading_picture.h"

#include <algorithm>

#include "host/render/areas.h"
#include "host/render/loading_font.h"
#include "machine/frame_inputs.h"

namespace ivra {

namespace {

constexpr int32_t grid_width = screen_width, grid_height = screen_height;

// The width without the gap after the last letter.
int32_t text_width(std::string_view text, int32_t scale) {
    // Each letter takes six columns, the last of them a gap. "NOW LOADING" at scale 2 is (11 * 6 -
    // 1) * 2 = 130 wide.
    return text.empty() ? 0 : (static_cast<int32_t>(text.size() * (glyph_columns + 1)) - 1) * scale;
}

void add_text(std::vector<GreyArea>& areas, std::string_view text, int32_t left, int32_t top, int32_t scale,
              float grey) {
    for (const char character : text) {
        for (uint32_t row = 0; row < glyph_rows; ++row) {
            const std::string_view pixels = glyph_row(character, row);
            // A row ".##.#" gives two areas, one of 2 pixels from column 1 and one of 1 pixel from
            // column 4. A run that reaches the row's end finds no '.', so min() ends it at the
            // row's size.
            for (size_t start = pixels.find('#'); start != pixels.npos;) {
                const size_t end = std::min(pixels.find('.', start), pixels.size());
                areas.push_back(
                    {{left + static_cast<int32_t>(start) * scale, top + static_cast<int32_t>(row) * scale,
                      static_cast<int32_t>(end - start) * scale, scale},
                     grey});
                start = pixels.find('#', end);
            }
        }
        left += static_cast<int32_t>(glyph_columns + 1) * scale;
    }
}

void add_title(std::vector<GreyArea>& areas, std::string_view title) {
    constexpr int32_t widest = 576, largest_scale = 4;
    if (title.empty()) return;
    // The largest whole scale that fits: 24 letters are 143 wide and get 4, while 25 are 149 wide
    // and get 3. From 97 letters on the division gives 0, which is raised to 1.
    const int32_t scale = std::clamp(widest / text_width(title, 1), 1, largest_scale);
    const int32_t left = std::max((grid_width - text_width(title, scale)) / 2, 0);
    add_text(areas, title, left, (grid_height - static_cast<int32_t>(glyph_rows) * scale) / 2, scale, 1);
}

void add_progress(std::vector<GreyArea>& areas, uint32_t done, uint32_t total) {
    constexpr Area bar = {192, 432, 256, 4};
    // 3 of 8 gives 96. A total of 0 shows a full bar, and `done` above `total` cannot make it
    // longer. 64 bits keep the product from overflowing.
    const uint64_t width = total == 0 ? bar.width : uint64_t{256} * std::min(done, total) / total;
    areas.push_back({bar, 0.25F});
    areas.push_back({{bar.x, bar.y, static_cast<int32_t>(width), bar.height}, 1});
}

// Scales an area from the grid to the window. Areas that touch in the grid also touch in the window.
Area placed(const Area& area, const Area& place) {
    // Scales both edges instead of the width, so neighbours round their common edge alike. At half
    // size, x = 3 with width 1 covers 1 to 2, but x = 2 covers 1 to 1 and becomes empty.
    const int32_t left = area.x * place.width / grid_width;
    const int32_t right = (area.x + area.width) * place.width / grid_width;
    const int32_t top = area.y * place.height / grid_height;
    const int32_t bottom = (area.y + area.height) * place.height / grid_height;
    return {place.x + left, place.y + top, right - left, bottom - top};
}

}  // namespace

std::vector<GreyArea> loading_picture(std::string_view title, uint32_t done, uint32_t total,
                                      const Area& place) {
    std::vector<GreyArea> areas;
    add_title(areas, title);
    add_text(areas, "NOW LOADING", 192, 412, 2, 0.6F);
    add_progress(areas, done, total);
    for (GreyArea& grey : areas) grey.area = placed(grey.area, place);
    // Must follow the scaling, which can shrink thin areas to nothing. It also removes the bright
    // part of the bar while nothing is done.
    std::erase_if(areas, [](const GreyArea& grey) { return is_empty(grey.area); });
    return areas;
}

}  // namespace ivra
