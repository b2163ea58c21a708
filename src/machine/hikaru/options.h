// Options of the Hikaru that apply to all games, read from IVRA_... environment variables.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "options/net_link_settings.h"

namespace ivra::hikaru {

struct Options {
    bool verbose = false;     // prints every access to a device, and every vertical blank
    bool statistics = false;  // prints how long each part of the board takes, every 60 frames and at the end

    uint32_t sh4_clock = 200'000'000;  // Hz
    bool translate_sh4 = true;
    bool skip_idle_loops = true;  // idle loops of all programs on the board
    // Each SH-4 has its own trace file. Its path is this text, followed by "-m.txt" or "-s.txt". Empty if
    // there is no trace.
    std::string sh4_trace = {};

    // Traces of the graphics chips, on the standard output.
    bool trace_commands = false;
    bool trace_transfers = false;
    bool trace_blits = false;

    bool decode_arm7_once = true;
    bool translate_arm7 = true;
    std::string arm7_trace = {};  // like sh4_trace

    // True to imitate a board even if its program is available.
    bool imitate_io_board = false;
    bool imitate_drive_board = false;
    std::string mie_trace = {};  // the trace file's path; empty if there is no trace
    uint32_t mie_trace_steps = 300'000;
    uint16_t mie_trace_start = 0;  // the trace begins when the Z80 reaches this address

    std::optional<bool> card_reader = {};  // empty if the games list decides
    std::string card_file = {};
    bool trace_card_reader = false;

    NetLinkSettings link = {};  // the network board, if the cabinet has one

    // The paths of the files for the MIE's EEPROM and the clock. If a path is empty, the file in the game's
    // folder is used.
    std::string mie_eeprom_file = {};
    std::string clock_file = {};

    // The path of the file that stores one of Hikaru::kept_memories(). Empty if the memory is not saved.
    std::string kept_file(std::string_view folder, std::string_view memory) const;
};

// Reads the options from the environment. Prints an error line if IVRA_CARD has an unknown value.
Options read_options(bool verbose);

}  // namespace ivra::hikaru
