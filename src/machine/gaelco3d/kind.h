// The differences between the four kinds of this board, and the frames and time slices that all of them
// share.
#pragma once

#include <cstdint>
#include <string_view>

#include "library/game.h"

namespace ivra::gaelco3d {

struct Kind {
    std::string_view name;  // `mach` in the games list
    bool has_68000;         // instead of the 68020
    uint32_t main_clock;    // Hz, of the 68000 or the 68020
    uint32_t geometry_clock;
    PortBit service, test;  // the ports of these buttons
    unsigned analog_channels;
    bool has_kick_chips;  // two PIC16C71s instead of the analog converter
    bool has_woofer;
};

const Kind* find_kind(std::string_view name);  // null: not a Gaelco 3D

inline constexpr uint32_t sound_clock = 16'000'000, kick_clock = 4'000'000;  // Hz

// Converts a time from one clock to another. All clocks are whole megahertz; in hertz, the product would
// overflow 64 bits within days.
constexpr uint64_t on_clock(uint64_t cycles, uint32_t from, uint32_t to) {
    constexpr uint32_t megahertz = 1'000'000;
    return cycles * (to / megahertz) / (from / megahertz);
}

// A frame lasts for 521 lines. It is run in 200 slices.
inline constexpr uint32_t line_rate = 31'250;  // Hz
inline constexpr uint32_t frame_lines = 521, frame_slices = 200;
inline constexpr int64_t frame_nanoseconds = 1'000'000'000LL * frame_lines / line_rate;

// Returns how many cycles of `clock` the first `slice` slices take.
constexpr uint64_t slice_end(uint32_t clock, uint64_t slice) {
    return clock / line_rate * slice * frame_lines / frame_slices;
}

}  // namespace ivra::gaelco3d
