// Two PIC16C71s, one for each player's ball. They measure kicks and send them to the main processor, each on
// its own line. The main processor clocks both with one line.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "machine/chips/pic16c71/pic16c71.h"
#include "machine/gaelco3d/stick_kick.h"

namespace ivra::gaelco3d {

class KickChips {
public:
    static constexpr size_t program_words = 512;

    // True if the program is complete. The chips cannot run an incomplete one.
    static bool is_whole(std::span<const uint8_t> program) { return program.size() >= 2 * program_words; }
    KickChips(std::span<const uint8_t> program, bool skips_idle_loops);

    void set_sensors(unsigned player, const StickKick::Sensors& sensors);
    void run_until(uint64_t time);  // in cycles of the chips since power-on
    void set_clock(bool level);
    uint8_t data() const;  // player 1's line in bit 1, player 2's in bit 0

    std::array<uint16_t, program_words> program;
    std::array<Pic16c71, 2> chips;
};

}  // namespace ivra::gaelco3d
