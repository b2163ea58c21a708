/*
 * Fills one Options value from environment variables. read_options() starts from the struct's
 * defaults and replaces fields one by one, with small helpers for numbers, the SH-4 clock and the
 * card reader. Afterwards kept_file() uses two of the paths read here to decide where a saved
 * memory goes.
 */
#include "machine/hikaru/options.h"

#include <cstdio>
#include <cstdlib>

#include "base/environment.h"
#include "base/folders.h"

namespace ivra::hikaru {

namespace {

// The fallback applies only to an unset variable. Text that doesn't begin with a number gives 0.
uint32_t number_or(const char* variable, uint32_t otherwise, int base = 10) {
    const char* value = std::getenv(variable);
    return value ? static_cast<uint32_t>(std::strtoul(value, nullptr, base)) : otherwise;
}

// Accepts 1 to 200 MHz: 150 gives 150,000,000 Hz, while 0 or 250 gives the full 200,000,000.
uint32_t read_sh4_clock() {
    constexpr uint32_t mhz = 1'000'000, full = 200;
    const uint32_t chosen = number_or("IVRA_SH4_MHZ", full);
    return (chosen >= 1 && chosen <= full ? chosen : full) * mhz;
}

std::optional<bool> read_card_reader() {
    const std::string chosen = env_text("IVRA_CARD");
    if (chosen == "none") return false;
    if (chosen == "reader") return true;
    // Tells an unknown value from an unset variable, which leaves the choice to the games list
    // without a message.
    if (std::getenv("IVRA_CARD"))
        std::fprintf(stderr, "ERROR: MIE: IVRA_CARD=%s unknown, taken as the list says\n", chosen.c_str());
    return {};
}

}  // namespace

Options read_options(bool verbose) {
    Options options;
    options.verbose = verbose;
    options.statistics = env_flag("IVRA_STATS");

    options.sh4_clock = read_sh4_clock();
    options.translate_sh4 = env_flag_or("IVRA_SH4_TRANSLATE", true);
    options.skip_idle_loops = env_flag_or("IVRA_TURNS", true);
    options.sh4_trace = env_text("IVRA_SH4_TRACE");

    options.trace_commands = env_flag("IVRA_TRACE_CP");
    options.trace_transfers = env_flag("IVRA_TRACE_IDMA");
    options.trace_blits = env_flag("IVRA_TRACE_DMA");

    options.decode_arm7_once = env_flag_or("IVRA_ARM7_DECODED", true);
    options.translate_arm7 = env_flag_or("IVRA_ARM7_TRANSLATE", true);
    options.arm7_trace = env_text("IVRA_ARM7_TRACE");

    options.imitate_io_board = env_text("IVRA_IO") == "imitation";
    options.imitate_drive_board = env_text("IVRA_DRIVE") == "imitation";
    options.mie_trace_steps = number_or("IVRA_MIE_TRACE_N", options.mie_trace_steps);
    // With 0 steps the path stays empty, which turns the trace off.
    if (options.mie_trace_steps != 0) options.mie_trace = env_text("IVRA_MIE_TRACE");
    // Read as hexadecimal: "1234" means 0x1234.
    options.mie_trace_start = static_cast<uint16_t>(number_or("IVRA_MIE_TRACE_START", 0, 16));

    options.card_reader = read_card_reader();
    options.card_file = env_text("IVRA_CARD_FILE");
    options.trace_card_reader = number_or("IVRA_CARD_TRACE", 0) != 0;

    options.mie_eeprom_file = env_text("IVRA_MIE_EEPROM");
    options.clock_file = env_text("IVRA_CLOCK_FILE");
    return options;
}

std::string Options::kept_file(std::string_view folder, std::string_view memory) const {
    if (memory == "mie_eeprom" && !mie_eeprom_file.empty()) return mie_eeprom_file;
    if (memory == "clock" && !clock_file.empty()) return clock_file;
    return path_join(folder, memory);
}

}  // namespace ivra::hikaru
