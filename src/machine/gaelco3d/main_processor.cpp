/*
 * Advances the processor together with the sound board and sets its interrupt level. The level is
 * derived from the link and the vertical blank flag, so it is computed again when either changes.
 */
#include "machine/gaelco3d/main_processor.h"

namespace ivra::gaelco3d {

MainProcessor::MainProcessor(const Kind& kind, Program program, const Neighbours& neighbours,
                             bool skips_idle_loops, AccessLog& log)
    : kind_(kind), program_(program), ram_(neighbours.shared_ram), others_(neighbours), log_(log) {
    if (skips_idle_loops) loop_ = kind.has_68000 ? find_68000_loop(program) : find_68020_loop(program);
    with_core([&](auto& core) {
        // idle() reads loop_ without a check, so an idle address is set only together with a loop.
        if (loop_) core.idle_address = loop_->address;
        core.reset();
        core.cycles = 0;
    });
}

// --- Time

void MainProcessor::run_until(uint64_t time) {
    with_core([&](auto& core) {
        while (core.cycles < time) {  // a command for the sound board ends core.run_until() early
            core.run_until(time);
            // After an early end, the sound board catches up before the main program continues.
            others_.sound.run_until(now(sound_clock));
        }
    });
}

void MainProcessor::begin_vertical_blank() {
    vertical_blank_ = true;
    update_interrupt();
}

void MainProcessor::update_interrupt() {
    constexpr uint8_t link_level = 6, vertical_blank_level = 2;
    // The link comes first. A pending vertical blank stays in vertical_blank_ and gets its turn at
    // a later update.
    const uint8_t level = others_.link.interrupt() ? link_level : vertical_blank_ ? vertical_blank_level : 0;
    with_core([&](auto& core) { core.set_level(level); });
}

// --- States

void MainProcessor::state_loaded() {
    update_interrupt();
    // Loading fills palette_ without going through write(), so the video part must be told each
    // colour.
    for (uint32_t entry = 0; entry < palette_entries; ++entry)
        others_.video.write_palette(entry, palette_.read<uint16_t>(2 * entry));
}

}  // namespace ivra::gaelco3d
