// The serial port to other cabinets: one byte per interrupt, and a line that each cabinet can hold low.
//
// The cabinets exchange words. Each cabinet passes on the words of the others, except those that end a frame:
//
//   bits 12-15  the sender's number
//   bit 10      a frame has ended; its number is in bits 0 to 7. This only keeps the cabinets in step
//   bit 9       the sender's line. While it is low, receivers hold back the sender's words
//   bit 8       a byte, in bits 0 to 7
//
// The board checks interrupt() after each call.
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
    uint8_t read_status();  // bit 0: no byte is waiting. Bit 1: no cabinet holds the line low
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

    std::unique_ptr<GaelcoLink> cable_;  // null: the cabinet stands alone
    bool cable_failed_ = false;
    unsigned number_ = 0;

    bool interrupt_ = false;
    bool no_byte_waits_ = true;
    // After each byte, the program must read the status before it gets the next byte. True if it has done so.
    bool status_seen_ = true;
    bool loops_back_ = false;
    bool own_line_ = true, all_lines_ = true;
    uint8_t received_ = 0, sent_ = 0;

    // States do not contain this.
    struct UnderWay {
        bool has_written = false;  // until the program has sent a byte, words that arrive are dropped
        std::array<bool, most_cabinets> low_lines{};
        // Words that are held back while their sender holds its line low. One list per sender.
        std::array<LinkWords, most_cabinets> unfinished;
        LinkWords received;

        bool neighbour_runs = false;
        int frames_ahead = 0;  // how far this cabinet is ahead of the neighbour
    };
    UnderWay under_way_;
};

}  // namespace ivra::gaelco3d
