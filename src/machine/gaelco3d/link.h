// The serial port that links cabinets. It transfers one byte per interrupt, and has a line that any cabinet
// can hold low.
//
// The cabinets form a ring. Each cabinet passes on the words of other cabinets, except words that end a
// frame. A word contains:
//
//   bits 12-15  the sender's number
//   bit 10      1 if the word only reports the end of a frame; bits 0 to 7 are the frame's number
//   bit 9       0 while the sender holds the line low
//   bit 8       1 if bits 0 to 7 are a byte for the programs
//
// While a cabinet holds the line low, the other cabinets collect its words. Their programs only receive the
// bytes when the line is high again.
//
// The board must check interrupt() after each begin_slice(), after each access to a register, and after
// loading a state.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>

#include "library/game.h"
#include "machine/board.h"
#include "machine/link/gaelco_link.h"
#include "options/net_link_settings.h"

namespace ivra::gaelco3d {

class LinkPort {
public:
    LinkPort(const Game& game, const NetLinkSettings& settings);

    // --- The main processor's registers
    // Bit 0 is 0 while a byte is waiting. Bit 1 is 0 while a cabinet holds the line low.
    uint8_t read_status();
    uint8_t read_data();
    void write_data(uint8_t value);
    void set_loopback(bool on) { loops_back_ = on; }
    void hold_line_low(bool on);
    bool interrupt() const { return interrupt_; }

    // --- A frame
    void begin_frame();  // waits up to two seconds for a neighbour that is behind
    void begin_slice() { deliver(); }
    void end_frame(uint32_t frame_count);
    LinkStatus status() const;

    template <class Visitor>
    void visit_state(Visitor& v) {  // 8 bytes
        v(no_byte_waits_, interrupt_, loops_back_, own_line_, all_lines_, received_, sent_, status_seen_);
    }
    void state_loaded();  // words in transit are lost

private:
    static constexpr unsigned most_cabinets = 16;

    void take_words();
    void take_word(LinkWord word);
    void deliver();
    void send(uint16_t word);

    std::unique_ptr<GaelcoLink> cable_;  // null if this cabinet is not linked
    bool cable_failed_ = false;
    unsigned number_ = 0;

    bool interrupt_ = false;
    bool no_byte_waits_ = true;
    // True if the program has read the status since it read the last byte. Only then does the port deliver
    // the next byte.
    bool status_seen_ = true;
    bool loops_back_ = false;
    bool own_line_ = true, all_lines_ = true;
    uint8_t received_ = 0, sent_ = 0;

    // These members are not part of a saved state.
    struct UnderWay {
        bool has_written = false;  // the program has sent a byte; before that, arriving words are dropped
        std::array<bool, most_cabinets> low_lines{};
        // For each sender, the words that arrived while the sender held the line low.
        std::array<LinkWords, most_cabinets> unfinished;
        LinkWords received;

        bool neighbour_runs = false;
        int frames_ahead = 0;  // how far this cabinet is ahead of the neighbour; negative if it is behind
    };
    UnderWay under_way_;
};

}  // namespace ivra::gaelco3d
