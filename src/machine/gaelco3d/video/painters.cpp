/*
 * Spreads polygon lists over threads that share one frame buffer but draw different lines. draw()
 * queues a list for every thread and starts the idle ones; a busy thread's lists wait for a later
 * draw() or for finish(). Call finish() before the field changes, because waiting lists are drawn
 * with the latest field.
 */
#include "machine/gaelco3d/video/painters.h"

#include <algorithm>
#include <utility>

namespace ivra::gaelco3d {

Painters::Painters(const TextureRoms& roms, FrameBuffer& frame, uint32_t threads)
    : roms_(roms), frame_(frame), painters_(threads) {
    for (uint32_t i = 0; i < threads; ++i)
        painters_[i].lines = {static_cast<int32_t>(i), static_cast<int32_t>(threads)};
}

bool Painters::has_idle_thread() const {
    return std::ranges::any_of(painters_, [](const Painter& painter) { return !painter.thread->busy(); });
}

void Painters::draw(std::shared_ptr<const PolygonList> polygons, uint32_t field) {
    field_ = field;
    for (Painter& painter : painters_) {
        painter.next.push_back(polygons);
        if (!painter.thread->busy()) start(painter);
    }
}

void Painters::start(Painter& painter, const std::function<void(LineShare)>& then) {
    painter.thread->post(
        [this, then, lines = painter.lines, field = field_, lists = std::exchange(painter.next, {})] {
            for (const auto& list : lists) draw_polygons(*list, roms_, field, lines, frame_);
            if (then) then(lines);
        });
}

void Painters::finish(const std::function<void(LineShare)>& job) {
    // All threads get their work before the first wait, so that they run at the same time.
    for (Painter& painter : painters_) start(painter, job);
    for (Painter& painter : painters_) painter.thread->wait_idle();
}

}  // namespace ivra::gaelco3d
