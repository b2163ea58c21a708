// The board comes in four kinds with different processors, clocks and inputs. Their frame timing is the same.
#pragma once

#include <cstdint>
#include <string_view>

#include "library/game.h"

namespace ivra::gaelco3d {

struct Kind {
    std::string_view name;  // the value of `mach` in the games list
    bool has_68000;         // the main processor is a 68000, not a 68020
    uint32_t main_clock;    // the main processor's clock in Hz
    uint32_t geometry_clock;
    PortBit service, test;  // where the program reads these buttons
    unsigned analog_channels;
    bool has_kick_chips;  // two PIC16C71s instead of the analog converter
    bool has_woofer;
};

const Kind* find_kind(std::string_view name);  // null if no kind has this name

inline constexpr uint32_t sound_clock = 16'000'000, kick_clock = 4'000'000;  // Hz

// Converts a number of cycles from one clock to another. Computes in megahertz, since all clocks are whole
// megahertz. In hertz, `cycles * to` would overflow within days.
constexpr uint64_t on_clock(uint64_t cycles, uint32_t from, uint32_t to) {
    constexpr uint32_t megahertz = 1'000'000;
    return cycles * (to / megahertz) / (from / megahertz);
}

// A frame lasts 521 lines. Ivra runs each frame in 200 time slices.
inline constexpr uint32_t line_rate = 31'250;  // Hz
inline constexpr uint32_t frame_lines = 521, frame_slices = 200;
inline constexpr int64_t frame_nanoseconds = 1'000'000'000LL * frame_lines / line_rate;

// Returns when a time slice ends, in cycles of `clock` since power-on. The first slice has the number 1.
constexpr uint64_t slice_end(uint32_t clock, uint64_t slice) {
    return clock / line_rate * slice * frame_lines / frame_slices;
}

}  // namespace ivra::gaelco3d
