// Two PIC16C71s measure the players' kicks, one chip for each player's ball. Each chip sends its results to
// the main processor on its own data line. The chips share a clock line.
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

    // True if the program is complete. Otherwise the chips cannot run it.
    static bool is_whole(std::span<const uint8_t> program) { return program.size() >= 2 * program_words; }
    KickChips(std::span<const uint8_t> program, bool skips_idle_loops);

    void set_sensors(unsigned player, const StickKick::Sensors& sensors);
    void run_until(uint64_t time);  // the chips' cycles since power-on
    void set_clock(bool level);
    uint8_t data() const;  // bit 1 is player 1's data line, bit 0 is player 2's

    std::array<uint16_t, program_words> program;
    std::array<Pic16c71, 2> chips;
};

}  // namespace ivra::gaelco3d
