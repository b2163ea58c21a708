#include "machine/rollext/d3plus_painter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <thread>
#include <utility>

#include "base/bytes.h"
#include "machine/rollext/piece_outline.h"

namespace ivra::rollext {

namespace {

constexpr uint32_t black = 0xFF000000;

std::vector<uint32_t> colours_of(const PaletteSnapshot& palette) {
    std::vector<uint32_t> colours;
    colours.reserve(palette_colours);
    const auto level = [](uint32_t five_bits) { return five_bits * 255 / 31; };
    for (const uint32_t colour : *palette.memory)
        colours.push_back(black | level(bits(colour, 0, 5)) << 16 | level(bits(colour, 5, 5)) << 8 |
                          level(bits(colour, 10, 5)));
    return colours;
}

// The whole part, of which only the lowest bits count: all that is lost here is a multiple of the sheet.
uint32_t texel_number(double value) {
    value = std::floor(value);
    if (std::abs(value) >= 1 << 30) value = std::fmod(value, sheet_rows);
    return static_cast<uint32_t>(static_cast<int32_t>(value));
}

float without_lowest_bit(float value) {
    return std::bit_cast<float>(std::bit_cast<uint32_t>(value) & ~uint32_t{1});
}

enum class Pass : uint8_t { Early, Late, Panels };

// How much of a piece's colour is mixed in: its opacity's share of 16, of 32, or of 22.4.
template <Pass pass>
uint32_t mix(uint32_t colour, uint32_t behind, int32_t opacity) {
    uint32_t mixed = black;
    for (const unsigned low : {0, 8, 16}) {
        const auto from = static_cast<int32_t>(bits(behind, low, 8));
        const int32_t change = (static_cast<int32_t>(bits(colour, low, 8)) - from) * opacity;
        int32_t share = change >> (pass == Pass::Late ? 5 : 4);
        if constexpr (pass == Pass::Panels) share = (change * 5 + 112 * 256) / 112 - 256;
        mixed |= static_cast<uint32_t>(from + share) << low;
    }
    return mixed;
}

}  // namespace

// Every second row of the picture, or all. No row needs to know of another.
class D3plusPainter::Share {
public:
    Share(const Scene& scene, std::span<const Colours> palettes, Buffers& buffers, PixelScene& picture,
          int32_t first, int32_t step)
        : scene_(scene),
          palettes_(palettes),
          buffers_(buffers),
          picture_(picture),
          first_(first),
          step_(step) {}

    void draw() {
        constexpr double infinity = std::numeric_limits<double>::infinity();
        for_rows([&](size_t start) {
            std::fill_n(&buffers_.depths[start], picture_columns, infinity);
            std::fill_n(&buffers_.unsorted_depths[start], picture_columns, infinity);
            std::fill_n(&picture_.pixels[start], picture_columns, black);
        });
        for (const Piece& piece : scene_.pieces)
            if (!piece.is_late()) draw<Pass::Early>(piece);
        if (std::ranges::none_of(scene_.pieces, &Piece::is_late)) return;

        for_rows([&](size_t start) {
            std::copy_n(&picture_.pixels[start], picture_columns, &buffers_.before_late[start]);
        });
        for (const Piece& piece : scene_.pieces)
            if (piece.is_late() && !piece.is_flat()) draw<Pass::Late>(piece);
        for (const Piece& piece : scene_.pieces)
            if (piece.is_late() && piece.is_flat()) draw<Pass::Panels>(piece);
    }

private:
    template <class Function>
    void for_rows(Function function) {
        for (int32_t row = first_; row < picture_rows; row += step_)
            function(static_cast<size_t>(row * picture_columns));
    }

    template <Pass pass>
    void draw(const Piece& piece) {
        const PieceOutline outline(piece, piece.clip);
        for (int32_t y = outline.top(); y >= outline.bottom(); --y)
            if ((topmost - y) % step_ == first_) draw_row<pass>(piece, y, outline.in_row(y));
    }

    template <Pass pass>
    void draw_row(const Piece& piece, int32_t y, Span span) {
        const uint32_t* const colours =
            &palettes_[piece.palette].colours[size_t{piece.palette_row} * row_colours];
        const uint8_t* const table = scene_.tables[piece.table].data();
        const uint8_t* const sheet = scene_.sheet->data();
        const Plane depth_q = {without_lowest_bit(piece.q.x), without_lowest_bit(piece.q.y),
                               without_lowest_bit(piece.q.middle)};

        for (int32_t x = span.first; x < span.end; ++x) {
            const auto at = static_cast<size_t>((topmost - y) * picture_columns + x - leftmost);
            const double q = piece.q.at(x, y);
            if (q == 0) continue;
            const double z = piece.depth / depth_q.at(x, y);
            double& depth = buffers_.depths[at];
            double& unsorted_depth = buffers_.unsorted_depths[at];
            if constexpr (pass == Pass::Panels) {
                // It leaves alone what it lies on.
                if (!(z <= unsorted_depth) || !(depth > 1.01 * z || depth < 0.99 * z)) continue;
            } else {
                if (piece.is_sorted && !(z <= depth)) continue;
            }

            const double u = piece.u.at(x, y) / q, v = piece.v.at(x, y) / q;
            if (!std::isfinite(u) || !std::isfinite(v)) continue;
            const uint32_t column = (piece.column + texel_number(u)) % sheet_columns;
            const uint32_t row = (piece.row + texel_number(v)) % sheet_rows;
            if (row < table_rows && bit(table[(row * table_row_bytes + column / 8) ^ 1], column % 8))
                continue;

            const uint32_t colour = colours[sheet[row * sheet_columns + column]];
            uint32_t& pixel = picture_.pixels[at];
            if (piece.opacity != 0) {
                pixel =
                    mix<pass>(colour, pass == Pass::Late ? buffers_.before_late[at] : pixel, piece.opacity);
                continue;
            }
            pixel = colour;
            if (!(z > depth)) depth = z;
            if (!piece.is_sorted && z < unsorted_depth) unsorted_depth = z;
        }
    }

    const Scene& scene_;
    const std::span<const Colours> palettes_;
    Buffers& buffers_;
    PixelScene& picture_;
    const int32_t first_, step_;
};

uint32_t D3plusPainter::threads_here() {
    return std::thread::hardware_concurrency() < 4 ? 1 : 2;
}

D3plusPainter::D3plusPainter(uint32_t threads) {
    for (uint32_t i = 0; i < threads; ++i) threads_.push_back(std::make_unique<Worker>());
}

void D3plusPainter::begin(const std::shared_ptr<const Scene>& scene) {
    if (std::ranges::none_of(threads_, &Worker::busy)) start(scene);
}

std::shared_ptr<const PixelScene> D3plusPainter::picture_of(const std::shared_ptr<const Scene>& scene) {
    wait();
    if (scene_ != scene) start(scene);
    wait();
    return picture_;
}

void D3plusPainter::wait() {
    for (const auto& thread : threads_) thread->wait_idle();
}

void D3plusPainter::start(const std::shared_ptr<const Scene>& scene) {
    scene_ = scene;
    picture_ = std::make_shared<PixelScene>();
    picture_->width = picture_columns;
    picture_->height = picture_rows;
    picture_->pixels.resize(picture_columns * picture_rows);
    palettes_.resize(scene->palettes.size());
    for (size_t i = 0; i < palettes_.size(); ++i)
        if (palettes_[i].of != scene->palettes[i])
            palettes_[i] = {scene->palettes[i], colours_of(scene->palettes[i])};

    for (size_t i = 0; i < threads_.size(); ++i)
        threads_[i]->post([this, first = static_cast<int32_t>(i)] {
            Share(*scene_, palettes_, buffers_, *picture_, first, static_cast<int32_t>(threads_.size()))
                .draw();
        });
}

}  // namespace ivra::rollext
