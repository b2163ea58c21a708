/*
 * Builds the board from a game's ROMs and runs it frame by frame. run_frame() hands the inputs to
 * the cabinet and the video, runs the time slices and then ends the frame in the other parts. In
 * run_slice(), the processors take turns up to a common point in time. The main processor and the
 * TMS32031 exchange data through the shared RAM.
 */
#include "machine/gaelco3d/gaelco3d.h"

#include <cstdio>

#include "machine/gaelco/kept_memories.h"

namespace ivra {

using namespace gaelco3d;

bool Gaelco3d::can_run(const Game& game) {
    const char* name = game.name.c_str();
    if (game_section_data(game, "program0").empty())
        std::fprintf(stderr, "ERROR: '%s' has no program\n", name);
    else if (game_section_data(game, "boot").empty())
        std::fprintf(stderr, "ERROR: '%s' has no boot code for its picture\n", name);
    else
        return true;
    return false;
}

// Members are constructed in the order of their declaration, not of this list. `main_` takes
// references to many of the other parts, so it has to be declared after them.
Gaelco3d::Gaelco3d(const Game& game, const Options& options)
    : game_(game),
      kind_(*find_kind(game.mach)),
      log_(options.verbose),
      roms_(game),
      widescreen_(roms_),
      video_(roms_, widescreen_.side_textures()),
      geometry_(roms_, shared_ram_, video_, log_),
      sound_({.rom = roms_.sound,
              .has_woofer = kind_.has_woofer,
              .woofer_cutoff = options.woofer_cutoff,
              .skips_idle_loops = options.skip_idle_loops},
             log_),
      link_settings_(options.link),
      link_(game, options.link),
      cabinet_(game, kind_, roms_.kick_program, options.skip_idle_loops),
      wheel_(kind_.has_68000 ? find_force_variables(roms_.program) : std::nullopt),
      main_(kind_, roms_.program,
            {.shared_ram = shared_ram_,
             .video = video_,
             .geometry = geometry_,
             .sound = sound_,
             .link = link_,
             .cabinet = cabinet_,
             .wheel = wheel_},
            options.skip_idle_loops, log_),
      times_(options.statistics) {
    // Otherwise `ranges_` stays empty, and kept_memories() returns the EEPROM alone.
    if (options.keep_ranges && kind_.has_68000) ranges_.emplace(find_range_record(roms_.program));
}

// --- A frame

void Gaelco3d::run_frame(const FrameInputs& inputs) {
    constexpr uint32_t silent_frames = 50;  // after power-on
    times_.spent_on(TimedParts::Rest);
    cabinet_.begin_frame(inputs.cabinet);
    video_.begin_frame(inputs.picture);
    widescreen_.widen(video_.wide_columns(), geometry_.core);
    // The condition holds for the frame counts 0 to 50, because the count goes up only after the
    // slices.
    sound_.begin_frame(kind_.has_68000 && frame_count_ <= silent_frames);
    link_.begin_frame();
    times_.spent_on(TimedParts::Rest);

    for (uint32_t slice = 0; slice < frame_slices; ++slice) run_slice();

    video_.end_frame();
    times_.spent_on(TimedParts::Picture);
    sound_.end_frame();
    times_.spent_on(TimedParts::Sound);
    main_.begin_vertical_blank();
    // This comes before link_.end_frame(), which therefore gets 1 at the end of the first frame.
    ++frame_count_;
    link_.end_frame(frame_count_);
    wheel_.end_frame();
    if (ranges_) ranges_->end_frame(shared_ram_);
}

void Gaelco3d::run_slice() {
    // The number continues from frame to frame, so each end is computed from power-on and rounding
    // errors don't add up. At 15 MHz, slice 1 ends at cycle 1,250 (480 * 521 / 200 = 1,250.4) and
    // slice 5 at exactly 6,252.
    ++slices_;
    link_.begin_slice();
    main_.update_interrupt();
    main_.run_until(slice_end(kind_.main_clock, slices_));
    times_.spent_on(TimedParts::Main);
    // The TMS32031 runs after the main processor, so it sees what that has written to the shared
    // RAM in this slice. The main processor sees the TMS32031's own writes in the next slice.
    geometry_.core.run_until(slice_end(kind_.geometry_clock, slices_));
    times_.spent_on(TimedParts::Geometry);
    cabinet_.run_until(slice_end(kick_clock, slices_));
    times_.spent_on(TimedParts::Kicks);
    sound_.run_until(slice_end(sound_clock, slices_));
}

// --- What the player feels

std::optional<int> Gaelco3d::wheel_force() const {
    if (!game_.wheel_motor) return {};
    return wheel_.force();
}

std::optional<std::pair<uint16_t, uint16_t>> Gaelco3d::rumble() const {
    if (!game_.wheel_motor) return {};
    return wheel_.rumble();
}

// --- What the cabinet keeps

std::vector<KeptMemory> Gaelco3d::kept_memories() const {
    return gaelco_memories(main_.eeprom.bytes, ranges_);
}

bool Gaelco3d::restore_memory(const KeptMemory& memory) {
    return restore_gaelco_memory(memory, main_.eeprom.bytes, ranges_);
}

void Gaelco3d::write_seat(const NetLinkSettings& link) {
    // If the seat can't be written, link_settings() reports cabinet 0 from now on.
    if (!gaelco3d::write_seat(main_.eeprom.bytes, game_, link)) link_settings_.cabinet = 0;
}

}  // namespace ivra
