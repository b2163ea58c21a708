// The serial port to other cabinets: a byte for an interrupt, and a line that all of them can hold low.
//
// The board asks for interrupt() again after each call.
#pragma once

#include <cstdint>

#include "library/game.h"
#include "machine/board.h"
#include "options/known_settings.h"

namespace ivra::gaelco3d {

class LinkPort {
public:
    LinkPort(const Game& game, const NetLinkSettings& settings);

    // --- The main processor's registers
    uint8_t read_status();  // bit 0: no byte waits. Bit 1: nobody holds the line low
    uint8_t read_data();
    void write_data(uint8_t value);
    void set_loopback(bool on);
    void hold_line_low(bool on);
    bool interrupt() const;

    // --- A frame
    void begin_frame();  // waits for a linked cabinet that is behind
    void begin_slice();
    void end_frame(uint32_t frame_count);
    LinkStatus status() const;

    template <class Visitor>
    void visit_state(Visitor& v) {  // 8 bytes
        v.gap(8);
    }
};

}  // namespace ivra::gaelco3d
