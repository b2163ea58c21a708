// What Ivra knows about particular programs: their idle loops, and the addresses of some variables. Other
// programs run more slowly, and without the features that need these variables.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "machine/gaelco3d/ram.h"

namespace ivra::gaelco3d {

using Program = std::span<const uint8_t>;  // the main processor's program, in big-endian order

// The loop in which the main program waits for interrupts.
struct MainLoop {
    enum class Test : uint8_t { Counters, Count, Bit, Word };

    uint32_t address;   // address of the loop's first instruction
    Test test;          // how to check that the program is still waiting
    uint32_t flag = 0;  // address of a variable; not used by Test::Counters
    uint32_t job = 0;   // address of a second variable, for Test::Bit and Test::Word

    bool waits(const Ram& ram) const;
    bool operator==(const MainLoop&) const = default;
};

// A program is recognised by two pieces of its code.
struct KnownMainLoop {
    struct Piece {
        uint32_t start, bytes;
        uint64_t fingerprint;
    };
    MainLoop loop;
    std::array<Piece, 2> pieces;
};
extern const std::array<KnownMainLoop, 5> known_68020_loops;

std::optional<MainLoop> find_68020_loop(Program program,
                                        std::span<const KnownMainLoop> known = known_68020_loops);
std::optional<MainLoop> find_68000_loop(Program program);

// The loop in which the sound program waits for commands.
struct SoundLoop {
    uint16_t address;
    uint8_t counters;  // address of the loop's variables in the sound chip's data memory

    bool waits(std::span<const uint16_t> data) const;
    bool operator==(const SoundLoop&) const = default;
};
std::optional<SoundLoop> find_sound_loop(std::span<const uint32_t> program);

// The address of the idle loop in a kick chip's program. Empty if the program is unknown.
std::optional<uint16_t> find_kick_loop(std::span<const uint16_t> program);

// Addresses of a driving game's variables, from which Ivra computes how a pad rumbles.
struct ForceVariables {
    std::array<uint32_t, 2> factors;  // addresses of two words
    uint32_t on_ground;               // address of a word
    uint32_t off_road;                // address of a byte

    bool operator==(const ForceVariables&) const = default;
};
std::optional<ForceVariables> find_force_variables(Program program);

// Where a driving game keeps the range that it has learned for each analog control.
struct RangeRecord {
    static constexpr uint32_t valid = 0x00FEA000;

    // Address of four entries. Each has four bytes: one that Ivra ignores, then the lowest, the highest and
    // the middle value.
    uint32_t entries;
    uint32_t marker;  // address of a long that the game sets to `valid` when the entries are ready

    bool operator==(const RangeRecord&) const = default;
};
std::optional<RangeRecord> find_range_record(Program program);

}  // namespace ivra::gaelco3d
