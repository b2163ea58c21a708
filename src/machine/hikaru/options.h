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
    bool statistics = false;  // prints where the host's time goes, every 60 frames and at the end

    uint32_t sh4_clock = 200'000'000;  // Hz
    bool translate_sh4 = true;
    bool skip_idle_loops = true;  // idle loops of all programs on the board
    std::string sh4_trace = {};   // the files' path before "-m.txt" and "-s.txt"; empty: no trace

    // Traces of the graphics chips, on the standard output.
    bool trace_commands = false;
    bool trace_transfers = false;
    bool trace_blits = false;

    bool decode_arm7_once = true;
    bool translate_arm7 = true;
    std::string arm7_trace = {};  // like sh4_trace

    bool imitate_io_board = false;  // even if its program is available
    bool imitate_drive_board = false;
    std::string mie_trace = {};  // the file to write; empty: no trace
    uint32_t mie_trace_steps = 300'000;
    uint16_t mie_trace_start = 0;  // the Z80's address at which the trace begins

    std::optional<bool> card_reader = {};  // empty: as the games list says
    std::string card_file = {};
    bool trace_card_reader = false;

    NetLinkSettings link = {};  // the network board, if the cabinet has one

    // Files for these two memories. If empty, the files in the game's folder are used.
    std::string mie_eeprom_file = {};
    std::string clock_file = {};

    // The path of the file for one of Hikaru::kept_memories(); empty if that memory is not kept.
    std::string kept_file(std::string_view folder, std::string_view memory) const;
};

// Reads the options from the environment. Prints an error line if IVRA_CARD has an unknown value.
Options read_options(bool verbose);

}  // namespace ivra::hikaru
