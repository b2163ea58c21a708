// The 3D chip d3plus. It draws "pieces", which are textured triangles and quadrilaterals.
//
// Packets of 12 doublewords arrive through a FIFO. A packet either sets the clipping area or describes a
// piece. This class only collects the pieces. When it takes a piece from the FIFO, it also keeps the current
// palette and the current table of transparent texels, because the program may change them later. At the end
// of a picture, the board itself or the graphics card draws all pieces.
//
//     d3plus.begin_frame(inputs.picture);
//     ... push(), end_picture(), advance() while the board runs
//     d3plus.end_frame();
//     ... d3plus.scene()
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/state.h"
#include "base/zeroed_memory.h"
#include "machine/board.h"
#include "machine/host_drawing_choice.h"
#include "machine/rollext/d3plus_painter.h"
#include "machine/rollext/scene.h"

namespace ivra::rollext {

class D3plus {
public:
    static constexpr uint64_t never = ~uint64_t{0};
    static constexpr uint64_t packet_cycles = 1024;  // cycles from one packet to the next

    // `picture_prefix`: if not empty, every picture is written to a file whose name begins with it. The board
    // then draws all pictures itself, even if the graphics card draws them, too.
    explicit D3plus(ZeroedVector<uint8_t> texture_sheet, std::string picture_prefix = {});

    // --- Called by the board's bus. Times are in cycles of the C82, and never go backwards.

    // Takes the packets that are due. Returns the time when the next packet is due, or `never`.
    uint64_t advance(uint64_t time);
    void push(uint64_t doubleword, uint64_t time);
    void end_picture(uint64_t time);  // the picture ends after the packets pushed so far
    bool is_idle() const { return waiting() == 0; }

    std::span<const uint8_t> palette() const { return palette_; }  // big-endian
    std::span<const uint8_t> tables() const { return table_; }
    void write_palette(uint32_t offset, unsigned bytes, uint64_t value);
    void write_tables(uint32_t offset, unsigned bytes, uint64_t value);

    // --- A frame
    void begin_frame(const PictureInputs& picture) { drawing_choice_.begin_frame(picture); }
    // How many columns are added to the picture on each side.
    uint32_t wide_columns() const { return wide_columns_of(drawing_choice_.widen()); }
    void end_frame();
    std::shared_ptr<const BoardScene> scene() const { return scene_; }  // the newest complete picture

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(packets_, unfinished_, is_losing_, next_take_, clip_, frame_, first_frame_, pictures_);
        v.index(first_, most_packets);
        v.range(whole_, 0, most_packets);
        v.index(unfinished_words_, unfinished_.size());
        v.list(markers_, most_markers);
        v.memory(palette_);
        v.memory(table_);
        v(next_);
        Scene shown = *shown_;
        v(shown);
        if (v.keeps()) state_loaded(std::move(shown));
    }

private:
    using Packet = std::array<uint64_t, 12>;
    // The FIFO's size in doublewords, and how full it can be before a warning is logged.
    static constexpr uint32_t fifo_size = 1024, fifo_warning_level = 192;
    static constexpr uint32_t most_packets = fifo_size / 12;
    static constexpr size_t most_markers = 16;

    // Marks the end of a picture in the FIFO. The picture is complete when the chip has taken all packets
    // before the marker.
    struct Marker {
        uint8_t packets;  // how many packets before the marker are still waiting
        uint32_t frame;   // the frame in which end_picture() was called

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(packets, frame);
        }
    };

    uint32_t waiting() const;  // how many doublewords are in the FIFO
    void take(const Packet& packet);
    void end_taken_pictures();
    void add(Piece piece);
    void write_picture();
    void choose_scene();
    void state_loaded(Scene shown);

    // The FIFO. It contains complete packets, and the packet that is still arriving.
    std::array<Packet, most_packets> packets_{};
    uint32_t first_ = 0, whole_ = 0;
    Packet unfinished_{};
    uint32_t unfinished_words_ = 0;
    bool is_losing_ = false;  // the unfinished packet does not fit into the FIFO, and will be dropped
    uint64_t next_take_ = 0;
    std::vector<Marker> markers_;

    Clip clip_;
    std::vector<uint8_t> palette_ = std::vector<uint8_t>(palette_colours * 2);
    std::vector<uint8_t> table_ = std::vector<uint8_t>(table_rows * table_row_bytes);
    // The latest snapshots of the palette and of the tables. Each is emptied when its memory changes.
    PaletteSnapshot palette_now_;
    TableSnapshot table_now_;

    Scene next_;  // the picture whose pieces are still arriving
    std::shared_ptr<const Scene> shown_;
    uint32_t frame_ = 0, first_frame_ = 0;  // the current frame, and the frame in which next_ began
    uint64_t pictures_ = 0;                 // how many pictures are complete

    const std::string picture_prefix_;
    HostDrawingChoice drawing_choice_{"Rolling Extreme's", texture_rows};
    std::shared_ptr<const BoardScene> scene_;
    D3plusPainter painter_;
};

}  // namespace ivra::rollext
