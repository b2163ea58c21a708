// Draws some rows of a picture pixel by pixel, as the 3D chip does. No row depends on another.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "machine/rollext/piece_outline.h"
#include "machine/rollext/scene.h"

namespace ivra::rollext {

inline constexpr uint32_t black = 0xFF000000;

// A scene, with the data that all its rows need.
struct PaintedScene {
    struct Palette {
        PaletteSnapshot of;
        std::vector<uint32_t> colours;  // in the same format as the picture's pixels
    };
    std::shared_ptr<const Scene> scene;
    std::vector<Palette> palettes;
    std::vector<PieceOutline> outlines;  // one for each piece of the scene
};

class PictureStrip {
public:
    static constexpr int32_t rows = 16;
    static_assert(picture_rows % rows == 0);

    // Draws the strip whose top row is `y`. `pixels` is the whole picture. The strip must still be black.
    void draw(const PaintedScene& painted, int32_t y, std::span<uint32_t> pixels);

private:
    enum class Pass : uint8_t { Early, Late, Panels };
    struct Texels;

    template <Pass pass, class Chosen>
    void draw_pieces(const PaintedScene& painted, Chosen is_chosen);
    template <Pass pass>
    void draw_row(const PaintedScene& painted, const Piece& piece, int32_t y, Columns columns);
    template <Pass pass>
    void find_texels(const Piece& piece, int32_t y, Columns columns, size_t first, Texels& texels) const;

    // The arrays below are ordered row by row.
    static constexpr size_t size = size_t{rows} * picture_columns;
    int32_t top_ = 0;
    std::span<uint32_t> pixels_;
    std::array<double, size + 2> depths_;           // two extra, because two depths are read at a time
    std::array<double, size + 2> untested_depths_;  // the depths of pieces without a depth test
    // The pixels as they were before the first late piece was drawn. They are used for Pass::Late, so that
    // late pieces do not show through each other.
    std::array<uint32_t, size> before_late_;
};

}  // namespace ivra::rollext
