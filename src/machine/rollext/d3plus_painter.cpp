/*
 * Draws scenes on several worker threads. start() prepares the picture, colours and outlines that
 * the threads share, then posts each thread its own strips. begin() gives up if a thread is busy,
 * while picture_of() waits, starts the scene if it was not the last one started, and waits again.
 * The shared data may only change while all threads are idle.
 */
#include "machine/rollext/d3plus_painter.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra::rollext {

namespace {

std::vector<uint32_t> colours_of(const PaletteSnapshot& palette) {
    std::vector<uint32_t> colours;
    colours.reserve(palette_colours);
    // Scales 0 to 31 up to 0 to 255, rounding down: 16 becomes 16 * 255 / 31 = 131.
    const auto level = [](uint32_t five_bits) { return five_bits * 255 / 31; };
    for (const uint32_t colour : *palette.memory)
        colours.push_back(black | level(bits(colour, 0, 5)) << 16 | level(bits(colour, 5, 5)) << 8 |
                          level(bits(colour, 10, 5)));
    return colours;
}

}  // namespace

D3plusPainter::D3plusPainter(uint32_t threads) : painters_(threads) {}

void D3plusPainter::begin(const std::shared_ptr<const Scene>& scene) {
    if (std::ranges::none_of(painters_, [](const Painter& painter) { return painter.thread->busy(); }))
        start(scene);
}

std::shared_ptr<const PixelScene> D3plusPainter::picture_of(const std::shared_ptr<const Scene>& scene) {
    wait();
    if (painted_.scene != scene) start(scene);
    wait();
    return picture_;
}

void D3plusPainter::wait() {
    for (const Painter& painter : painters_) painter.thread->wait_idle();
}

void D3plusPainter::start(const std::shared_ptr<const Scene>& scene) {
    // Callers may still hold the previous picture, so it is not reused.
    picture_ = std::make_shared<PixelScene>();
    picture_->width = picture_columns;
    picture_->height = picture_rows;
    picture_->pixels.assign(picture_columns * picture_rows, black);

    painted_.scene = scene;
    painted_.palettes.resize(scene->palettes.size());
    for (size_t i = 0; i < scene->palettes.size(); ++i) {
        PaintedScene::Palette& palette = painted_.palettes[i];
        // Keeps the converted colours if this index still has the same snapshot.
        if (palette.of != scene->palettes[i]) palette = {scene->palettes[i], colours_of(scene->palettes[i])};
    }
    painted_.outlines.clear();
    for (const Piece& piece : scene->pieces) painted_.outlines.emplace_back(piece, piece.clip);

    int32_t first = topmost;
    // With four painters, the first draws strips 0, 4, 8 and the second 1, 5, 9. The strips do not
    // overlap, so the threads need no lock.
    for (const Painter& painter : painters_) {
        const auto step = static_cast<int32_t>(painters_.size()) * PictureStrip::rows;
        painter.thread->post([this, first, step, strip = painter.strip.get()] {
            for (int32_t y = first; y >= lowest; y -= step) strip->draw(painted_, y, picture_->pixels);
        });
        first -= PictureStrip::rows;
    }
}

}  // namespace ivra::rollext
