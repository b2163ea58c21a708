// Measures how long the stages of a frame take, on the drawing thread and on the graphics card. The averages
// and the worst frames are printed at the end, on the standard error.
//
//     times.begin_frame();
//     times.mark(Stage::Layers);  // what follows belongs to this stage
//     ...
//     times.end_frame();
//
// Does nothing if it is switched off.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "host/render/drawing.h"

namespace ivra::hikaru {

enum class Stage : uint32_t {
    PreviousList,  // counting the previous list's fragments, and keeping its picture
    Buffers,       // writing vertices and state, clearing depths
    Background,
    PunchThrough,
    Opaque,
    Shadows,
    TranslucentCollected,
    TranslucentSorted,
    Textures,     // decoding textures; marked once for each texture
    ListPicture,  // mixing the scene with a kept picture
    Layers,
    Composed,
    ToWindow,    // scaling the picture to the window
    HandedOver,  // drawing what surrounds the picture, and showing the frame
    None         // between frames
};

class StageTimes {
public:
    StageTimes(Drawing& drawing, bool on);
    ~StageTimes();  // prints the report; the Drawing must still exist
    StageTimes(const StageTimes&) = delete;
    StageTimes& operator=(const StageTimes&) = delete;

    void begin_frame();
    void end_frame();
    Stage mark(Stage stage);  // returns the previous stage; does nothing outside a frame

    void count_meshes(uint32_t meshes, uint32_t triangles);  // drawn in the current stage
    void count_fragments(uint32_t fragments);                // a list's translucent fragments

private:
    static constexpr size_t stages = static_cast<size_t>(Stage::None);
    static constexpr size_t frames_in_flight = 4;  // the card's times are read this many frames later

    struct Mark {
        Stage stage;
        uint64_t clock;  // nanoseconds
        uint32_t stamp;  // the card's time stamp
    };
    struct Times {
        uint64_t total = 0, worst = 0;  // nanoseconds
    };
    struct Totals {
        Times thread, card;
        uint64_t marks = 0, meshes = 0, triangles = 0;
    };
    using FrameTimes = std::array<uint64_t, stages>;

    void read_card_times(const std::vector<Mark>& marks);
    void add(const FrameTimes& frame, Times Totals::*times);
    void forget_stamps(const std::vector<Mark>& marks);
    void report() const;

    Drawing& drawing_;
    const bool on_, card_timing_;
    bool frame_open_ = false;
    Stage stage_ = Stage::None;
    std::array<std::vector<Mark>, frames_in_flight> marks_;
    size_t newest_ = 0;  // the newest frame's index in marks_

    std::array<Totals, stages> totals_{};
    uint64_t timed_frames_ = 0, card_frames_ = 0;
    uint64_t fragment_lists_ = 0, fragments_counted_ = 0;
    uint32_t largest_count_ = 0;
};

}  // namespace ivra::hikaru
