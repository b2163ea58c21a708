/*
 * Measures frames by writing a mark at each change of stage, with the thread's clock and, where
 * the card can stamp times, a card stamp. The marks go into a ring of four frames. Closing a frame
 * turns the gaps between neighbouring marks into thread times at once, but the card's gaps are
 * read only when begin_frame() comes round to the same slot again. Both kinds of time add up in
 * totals_, which the destructor prints if at least one frame was timed.
 */
#include "host/render/hikaru/stage_times.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

namespace ivra::hikaru {

namespace {

// In the order of Stage, because report() uses the stage's number as the index. The longest name
// has 33 characters and so fits the 34 columns that report() gives it.
constexpr std::array<const char*, static_cast<size_t>(Stage::None)> stage_names = {
    "the list before, counted and kept",
    "vertices, buffers cleared",
    "background polygons",
    "punch-through polygons",
    "opaque polygons",
    "shadow polygons",
    "translucent polygons, collected",
    "translucent fragments, sorted",
    "textures decoded",
    "the picture into its 3D buffer",
    "2D layers as textures",
    "picture and layers composed",
    "to the size of the window",
    "handed to the window",
};

// A steady clock never runs backwards, so the unsigned differences taken in end_frame() cannot
// wrap around.
uint64_t now() {
    const auto time = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<uint64_t>(std::chrono::nanoseconds(time).count());
}

// The average time of a frame in milliseconds, or 0 if there were no frames.
double average(uint64_t nanoseconds, uint64_t frames) {
    // 50,000,000 ns over 4 frames gives 12.5. With `frames` = 1 it only converts to milliseconds,
    // which report() uses for the worst frames.
    return frames ? static_cast<double>(nanoseconds) / 1e6 / static_cast<double>(frames) : 0;
}

// Has no check for zero, so the caller must make sure that `frames` is not 0.
double per(uint64_t count, uint64_t frames) {
    return static_cast<double>(count) / static_cast<double>(frames);
}

}  // namespace

StageTimes::StageTimes(Drawing& drawing, bool on)
    : drawing_(drawing), on_(on), card_timing_(on && drawing.has_stamps()) {}

StageTimes::~StageTimes() {
    if (!on_) return;
    // The newest frames still hold stamps whose times were never read, so the card's averages
    // cover fewer frames than the thread's.
    for (const std::vector<Mark>& marks : marks_) forget_stamps(marks);
    if (timed_frames_) report();
}

void StageTimes::forget_stamps(const std::vector<Mark>& marks) {
    if (!card_timing_) return;
    for (const Mark& mark : marks) drawing_.forget_stamp(mark.stamp);
}

void StageTimes::begin_frame() {
    if (!on_) return;
    // Closes the frame before if the caller did not, and does nothing if it is already closed.
    end_frame();
    // The first frame uses slot 1, then come 2, 3 and 0, so the fifth frame finds the marks of the
    // first.
    newest_ = (newest_ + 1) % frames_in_flight;
    std::vector<Mark>& marks = marks_[newest_];
    // The card's times are read `frames_in_flight` frames later. If the card still has not finished the
    // frame, the times are left out, because Ivra must not wait for the card.
    if (card_timing_ && !marks.empty() && drawing_.stamp_ready(marks.back().stamp)) read_card_times(marks);
    // Must come after the reading above, and is also needed for frames whose times were left out.
    // The vector keeps its memory for the next marks.
    forget_stamps(marks);
    marks.clear();
    frame_open_ = true;
    mark(Stage::PreviousList);
}

// A stage lasts until the next mark. The returned stage lets a caller interrupt a stage and later
// mark the old one again.
Stage StageTimes::mark(Stage stage) {
    const Stage before = stage_;
    if (!frame_open_) return before;
    marks_[newest_].push_back({stage, now(), card_timing_ ? drawing_.make_stamp() : 0});
    stage_ = stage;
    // None has no entry in totals_: its number is the size of that array.
    if (stage != Stage::None) ++totals_[static_cast<size_t>(stage)].marks;
    return before;
}

void StageTimes::end_frame() {
    if (!frame_open_) return;
    // Gives the last stage its end, and must come while the frame is still open, or mark() would
    // ignore it.
    mark(Stage::None);
    frame_open_ = false;
    if (card_timing_) drawing_.flush();
    const std::vector<Mark>& marks = marks_[newest_];
    FrameTimes frame{};
    // A stage that is marked several times gets the sum of its parts. Opaque at 0, Textures at
    // 300, Opaque at 500 and None at 900 give Opaque 300 + 400 = 700 and Textures 200.
    for (size_t i = 1; i < marks.size(); ++i)
        frame[static_cast<size_t>(marks[i - 1].stage)] += marks[i].clock - marks[i - 1].clock;
    add(frame, &Totals::thread);
    ++timed_frames_;
}

void StageTimes::read_card_times(const std::vector<Mark>& marks) {
    FrameTimes frame{};
    // Needs at least one mark, which begin_frame() checks before the call.
    uint64_t before = drawing_.stamp_time(marks.front().stamp);
    for (size_t i = 1; i < marks.size(); ++i) {
        const uint64_t time = drawing_.stamp_time(marks[i].stamp);
        // If a stamp is not later than the one before, the gap counts as nothing, because the
        // unsigned difference would wrap to a huge number.
        if (time > before) frame[static_cast<size_t>(marks[i - 1].stage)] += time - before;
        before = time;
    }
    add(frame, &Totals::card);
    ++card_frames_;
}

// `times` selects the thread's or the card's sums. Call it once per frame with the complete frame,
// because `worst` compares whole frames. The worst times of two stages can come from different
// frames.
void StageTimes::add(const FrameTimes& frame, Times Totals::*times) {
    for (size_t stage = 0; stage < stages; ++stage) {
        Times& sum = totals_[stage].*times;
        sum.total += frame[stage];
        sum.worst = std::max(sum.worst, frame[stage]);
    }
}

void StageTimes::count_meshes(uint32_t meshes, uint32_t triangles) {
    // Outside a frame stage_ is None, which would index past the end of totals_.
    if (!frame_open_) return;
    Totals& totals = totals_[static_cast<size_t>(stage_)];
    totals.meshes += meshes;
    totals.triangles += triangles;
}

void StageTimes::count_fragments(uint32_t fragments) {
    // Unlike count_meshes(), this also counts between frames, since it does not depend on the
    // current stage.
    if (!on_) return;
    ++fragment_lists_;
    fragments_counted_ += fragments;
    largest_count_ = std::max(largest_count_, fragments);
}

void StageTimes::report() const {
    // The type behind uint64_t differs between platforms, but %llu needs exactly this one.
    const auto number = [](uint64_t value) { return static_cast<unsigned long long>(value); };
    std::fprintf(stderr, "drawing: %llu frames, a frame in ms: on the thread [its worst frame]",
                 number(timed_frames_));
    if (card_timing_)
        std::fprintf(stderr, ", for the graphics card [its worst frame] over %llu frames\n",
                     number(card_frames_));
    else
        std::fputs("; the graphics card tells no time\n", stderr);

    uint64_t thread_total = 0, card_total = 0;
    for (size_t stage = 0; stage < stages; ++stage) {
        const Totals& t = totals_[stage];
        // A stage without marks has no time either, so skipping it does not change the sums.
        if (!t.marks) continue;
        thread_total += t.thread.total;
        card_total += t.card.total;
        std::fprintf(stderr, "drawing:  %-34s %7.3f [%7.3f]", stage_names[stage],
                     average(t.thread.total, timed_frames_), average(t.thread.worst, 1));
        if (card_timing_)
            std::fprintf(stderr, "  %7.3f [%7.3f]", average(t.card.total, card_frames_),
                         average(t.card.worst, 1));
        if (t.meshes)
            std::fprintf(stderr, "  %.0f meshes, %.0f triangles a frame", per(t.meshes, timed_frames_),
                         per(t.triangles, timed_frames_));
        // Textures is marked once for each texture, so its marks are the number of textures
        // decoded in the whole run.
        if (stage == static_cast<size_t>(Stage::Textures))
            std::fprintf(stderr, "  %llu in all", number(t.marks));
        if (stage == static_cast<size_t>(Stage::TranslucentSorted) && fragment_lists_)
            std::fprintf(stderr, "  %.0f fragments a list, %u at most",
                         per(fragments_counted_, fragment_lists_), largest_count_);
        std::fputc('\n', stderr);
    }
    // The ten spaces fill the column of the worst frame. The stages' worst times may belong to
    // different frames, so their sum would not be the time of a real frame.
    std::fprintf(stderr, "drawing:  %-34s %7.3f          ", "all", average(thread_total, timed_frames_));
    if (card_timing_) std::fprintf(stderr, "  %7.3f", average(card_total, card_frames_));
    std::fputc('\n', stderr);
}

}  // namespace ivra::hikaru
