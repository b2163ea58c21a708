// Runs a frame, part by part, and handles interrupts and resets.
#include <cstdio>

#include "base/fatal.h"
#include "machine/clocks.h"
#include "machine/hikaru/cabinet/network/seat.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

// Bits of the MIE's port D. A part is held in reset while its bit is 0.
constexpr uint8_t video_31khz = 0xC0, sound_runs = 0x20, display_runs = 0x10, slave_runs = 0x04,
                  chips_run = 0x02;
constexpr uint8_t unknown_resets = 0x09;

}  // namespace

void Hikaru::run_frame(const FrameInputs& inputs) {
    part_times_.spent_on(PartTimes::Rest);
    cabinet_.set_inputs(inputs.cabinet);
    gpu_.begin_frame(static_cast<float>(inputs.picture.widen));
    for (SoundBoard& board : sound_) board.begin_frame();
    if (options_.verbose) std::printf(" *** VBLANK-OUT %s ***\n", board_state_text().c_str());

    for (uint32_t line = 1; line <= frame_lines; ++line) {
        while (time() < line_end_) run_slice(static_cast<uint32_t>(line_end_ - time()));
        gpu_.end_line(line, shown_lines);
        update_irl();
        if (line == shown_lines && options_.verbose)
            std::printf(" *** VBLANK-IN  %s ***\n", board_state_text().c_str());
        schedule_line();
    }
    link_.catch_up();
    ++frame_count_;
    gpu_.end_frame(frame_count_);
    update_irl();
    part_times_.spent_on(PartTimes::Rest);
    if (options_.statistics && frame_count_ % times_frames == 0) report_times();
    if (sets_seat_later_) look_for_seat();
}

// Called after each frame while the game's settings lack the cabinet's seat number. As soon as the game has
// written its settings, this function adds the seat number and restarts the board.
void Hikaru::look_for_seat() {
    if (!has_whole_settings(memories_.backup_ram) || !netboard_set_seat()) return;
    sets_seat_later_ = false;
    std::printf("network board: the cabinet in its seat, switched off and on\n");
    if (restarts_itself_)
        reset();
    else
        wants_restart_ = true;
}

uint64_t Hikaru::line_cycles() const {
    return uint64_t{line_pixels} * options_.sh4_clock / pixel_clock + 1;
}

// A line does not last a whole number of cycles. line_rest_ carries the remainder over to the next line.
void Hikaru::schedule_line() {
    line_end_ += convert_cycles(line_pixels, pixel_clock, options_.sh4_clock, line_rest_);
}

// The graphics chips run first, then the master. The master's run ends early if it starts a command list. All
// other parts then run for as long as the master did.
void Hikaru::run_slice(uint32_t cycles) {
    const Gpu::CommandRun commands = gpu_.run_commands(cycles);
    if (commands.ended) cycles = commands.executed;
    part_times_.spent_on(PartTimes::GraphicsChips);

    running_ = Master;
    const uint32_t passed = cores_[Master].run(static_cast<int32_t>(cycles));
    trace_cpu(Master);
    part_times_.spent_on(PartTimes::Master);

    running_ = Slave;
    cores_[Slave].run(static_cast<int32_t>(time() - cores_[Slave].time()));
    trace_cpu(Slave);
    part_times_.spent_on(PartTimes::Slave);

    eeprom_.pass(passed);
    if (commands.ended) {
        gpu_.finish_commands();
        update_irl();
    }
    cabinet_.run(passed);
    link_.pass(passed);
    part_times_.spent_on(PartTimes::Cabinet);

    if (port_d_ & sound_runs) {
        sound_[1].run(passed);
        sound_[0].run(passed, sound_[1].samples());
    } else {
        for (SoundBoard& board : sound_) board.run_silent(passed);
    }
    update_irl();
    part_times_.spent_on(PartTimes::Sound);
    ++slices_;
}

// Sets the master's interrupt pins. Call this as soon as a chip changes its interrupt request. The MIE's
// requests can wait until the end of the slice, when run_slice() calls this.
void Hikaru::update_irl() {
    const bool sound = sound_[0].interrupt() || sound_[1].interrupt();
    interrupts_ = static_cast<uint8_t>(gpu_.interrupt() | sound << 4);
    cabinet_.set_board_interrupts(interrupts_);
    Sh4OnChip& master = cores_[Master].onchip;
    master.set_irl_pin(1, controllers_[Master].interrupt());
    master.set_irl_pin(2, cabinet_.interrupt());
}

bool Hikaru::can_set_port_d(uint8_t value) {
    return !(~value & (video_31khz | unknown_resets));
}

// True if the game has switched to the 24 kHz screen. This screen is not supported and ends Ivra with a fatal
// error. If the game's settings were saved, the same would happen at every start.
bool Hikaru::should_revert_memories() const {
    return (~port_d_ & video_31khz) != 0;
}

// Handles a new value on the MIE's port D, which contains the video clock and the reset lines. A chip is held
// in reset while its line is 0.
void Hikaru::on_mie_port_d(uint8_t value) {
    const uint8_t held = ~value & port_d_, released = value & ~port_d_;
    port_d_ = value;
    if (~value & video_31khz)
        fatal(
            "The 24 kHz screen is not supported yet (video clock %u).\n"
            "DISPLAY MODE 24KHz was not kept: start the game again.",
            value >> 6);
    if (~value & unknown_resets)
        fatal("resets %02X asked on port D of the MIE, which are not implemented", ~value & unknown_resets);

    gpu_.set_held(!(value & chips_run), !(value & display_runs));
    if (held & slave_runs) {
        cores_[Slave].reset();
        cores_[Slave].set_time(time());
    }
    if (released & slave_runs) cores_[Slave].set_run_state(Sh4Core::RunState::Running);
    if (held & sound_runs) {
        for (SoundBoard& board : sound_) board.reset();
    }
    update_irl();
}

}  // namespace ivra
