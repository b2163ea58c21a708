/*
 * Runs the board one frame at a time and connects its parts. run_frame() passes the inputs on,
 * runs the chip from one sound sample to the next, and then finishes the picture, the wheel's
 * range and the cabinet. Frame numbers and sample times are computed from the chip's time, so they
 * need no counters of their own. The remaining methods hand over the kept memories and print
 * debugging output.
 */
#include "machine/rollext/rollext.h"

#include <cstdio>
#include <utility>

#include "base/bytes.h"
#include "machine/chips/c82/mp/mp.h"
#include "machine/chips/c82/pp/pp.h"
#include "machine/gaelco/kept_memories.h"
#include "machine/rollext/cabinet_setting.h"
#include "machine/rollext/known_program.h"
#include "machine/rollext/rom_images.h"

namespace ivra {

using namespace rollext;

namespace {

constexpr uint32_t ram_address = 0x40000000, flash_address = 0xC0000000, program_address = 0xFF000000;
constexpr unsigned sound_request = 2;  // the external packet transfer that fills the latch

constexpr uint32_t pperror = 0x000A;  // the address of a control register of the master processor

using Count = unsigned long long;

}  // namespace

bool Rollext::can_run(const Game& game) {
    if (!game_section_data(game, "rom0").empty()) return true;
    std::fprintf(stderr, "ERROR: '%s' has no program\n", game.name.c_str());
    return false;
}

// Members are built in the order of the class declaration, not of this list. bus_ takes cabinet_,
// d3plus_, ram_ and the traces, and chip_ takes bus_, so that order must stay.
Rollext::Rollext(const Game& game, const Options& options)
    : game_(game),
      tells_outputs_(options.print_outputs),
      picture_trace_(options.picture_trace, "d3plus"),
      sound_trace_(options.sound_trace, "IVRA_SOUND_DUMP"),
      program_(program_rom(game)),
      flash_(flash_rom(game)),
      cabinet_(game),
      d3plus_(texture_sheet(game), options.picture_prefix),
      bus_({.cabinet = cabinet_,
            .d3plus = d3plus_,
            .ram = ram_,
            .picture_trace = picture_trace_,
            .sound_trace = sound_trace_},
           options.verbose),
      chip_(bus_),
      sound_(sample_rate),
      times_(options.statistics) {
    chip_.map_ram(ram_address, ram_);
    chip_.map_rom(flash_address, flash_);
    chip_.map_rom(program_address, program_);
    if (options.keep_range) range_.emplace();
}

// --- A frame

void Rollext::run_frame(const FrameInputs& inputs) {
    times_.spent_on(TimedParts::Rest);
    cabinet_.begin_frame(inputs.cabinet);
    d3plus_.begin_frame(inputs.picture);
    if (game_.widescreen) set_picture_width(ram_, 512 + 2 * d3plus_.wide_columns());
    sound_.begin_frame();
    trace_frame();
    times_.spent_on(TimedParts::Rest);

    const uint64_t end = chip_.time() + frame_cycles;
    chip_.begin_frame();
    // A frame has about 768.2 samples, so the loop usually takes 768 and sometimes 769. A sample
    // that is due exactly at the end still belongs to this frame, because the next frame looks
    // only past its starting time.
    for (uint64_t sample = next_sample(); sample <= end; sample = next_sample()) {
        chip_.run_until(sample);
        times_.spent_on(TimedParts::Chip);
        take_sample();
        times_.spent_on(TimedParts::Sound);
    }
    chip_.run_until(end);
    times_.spent_on(TimedParts::Chip);

    d3plus_.end_frame();
    times_.spent_on(TimedParts::Picture);
    if (range_) range_->end_frame(ram_);
    cabinet_.end_frame(game_.wheel_motor ? jolt(ram_) : 0);
    if (tells_outputs_) print_outputs();
}

// The time of the first sample after the chip's current time.
uint64_t Rollext::next_sample() const {
    // Counts in thirds of a cycle, because a sample lasts 4096 / 3 cycles. The result is rounded
    // up: from time 0 it is 1366, and from there 2731. If it were rounded down to 1365, the next
    // call would compute 4095 / 4096 = 0 samples taken and return 1365 again, and the loop in
    // run_frame() would not advance.
    const uint64_t taken = 3 * chip_.time() / sample_cycles;
    return ((taken + 1) * sample_cycles + 2) / 3;
}

// Takes what the latch holds now, before asking for its next contents. If the last request is
// still waiting, no second one is made, and the sound trace gets no line.
void Rollext::take_sample() {
    sound_.take_sample(bus_.sound_latch());
    if (chip_.xpt_requested()) return;
    sound_trace_.print("X %llu %08X\n", Count{chip_.time()}, load_be<uint32_t>(&chip_.ram()[0x1010]));
    chip_.request_xpt(sound_request);
}

// --- What the cabinet keeps

std::vector<KeptMemory> Rollext::kept_memories() const {
    return gaelco_memories(bus_.eeprom.bytes, range_);
}

bool Rollext::restore_memory(const KeptMemory& memory) {
    return restore_gaelco_memory(memory, bus_.eeprom.bytes, range_);
}

void Rollext::choose_cabinet() {
    write_cabinet(bus_.eeprom.bytes, game_);
}

// --- For debugging

std::vector<Rollext::NamedMemory> Rollext::memories() const {
    return {{"sdram", ram_},
            {"c82ram", chip_.ram()},
            {"palette", d3plus_.palette()},
            {"table", d3plus_.tables()}};
}

void Rollext::print_processors() {
    C82::Mp& mp = chip_.mp();
    std::printf("rollext: frame %u, MP at 0x%08X, PPERROR 0x%08X\n", frame_count(), mp.regs.pc,
                mp.read_control(pperror));
}

// Writes a line about the frame to both traces. The sound trace also gets two words of the chip's RAM and a
// processor's PC. They show what the program's sound code is doing.
void Rollext::trace_frame() {
    picture_trace_.print("F %u %llu %llu\n", frame_count(), Count{bus_.status_reads()},
                         Count{bus_.busy_reads()});
    const auto word = [&](size_t at) { return load_be<uint32_t>(&chip_.ram()[at]); };
    sound_trace_.print("F %u %llu %08X %08X %08X\n", frame_count(), Count{chip_.time()}, word(0x1010),
                       word(0x1AC4), chip_.pp(1).regs.pc);
}

void Rollext::print_outputs() {
    const std::pair shown = {unsigned{output_byte(cabinet_.outputs(), 1)}, cabinet_.wheel_drive()};
    // exchange() stores the new pair and returns the old one, so a line appears only when the
    // output byte or the motor changes. A change of the jolt or the pad alone prints nothing.
    if (shown == std::exchange(told_outputs_, shown)) return;
    std::printf("rollext: frame %u outputs %X motor %d jolt %.1f pad %04X\n", frame_count(), shown.first,
                shown.second, jolt(ram_), cabinet_.rumble() ? cabinet_.rumble()->first : 0U);
}

}  // namespace ivra
