// Prints errors, traces and statistics of the running board.
#include <cinttypes>
#include <cstdarg>
#include <cstdio>

#include "base/fingerprint.h"
#include "base/log.h"
#include "base/text.h"
#include "machine/hikaru/hikaru.h"

namespace ivra {

using namespace hikaru;

namespace {

// Indexed by Side, so the order must follow that enum.
constexpr char letters[] = {'M', 'S'};

// Prints each text only once, with the board's state at that moment.
template <class StateText>
void report(const char* format, std::va_list arguments, StateText state) {
    // vsnprintf() cuts longer messages to 255 characters and a final zero.
    char text[256];
    std::vsnprintf(text, sizeof text, format, arguments);
    // The state isn't part of the check, so the same message in another state stays silent.
    // `state` is a function so that its text is built only for a message that is really printed.
    if (log_once_check(format, text)) std::fprintf(stderr, "ERROR: %s : %s\n", state().c_str(), text);
}

}  // namespace

// Gives the core's letter, then PC, PR and the status register in hexadecimal.
std::string Hikaru::core_state_text(Side side) const {
    const Sh4Registers& regs = cores_[side].regs;
    return format_text("%c @%08X @%08X %08X", letters[side], regs.pc, regs.pr, regs.status());
}

std::string Hikaru::board_state_text() const {
    return format_text("[%s %04X] [%s %04X] [%s]", core_state_text(Master).c_str(), port_a_[Master],
                       core_state_text(Slave).c_str(), port_a_[Slave], gpu_.state_text().c_str());
}

// --- Errors

void Hikaru::report_core(const char* format, ...) const {
    // va_start() and va_end() must be in the same function, so each variadic function has its own
    // pair and report() gets the list. report() reads the list once, after which only va_end() may
    // use it.
    std::va_list arguments;
    va_start(arguments, format);
    // Describes the core in `running_`, so the message fits only errors that this core's program
    // causes. Others go through report_board(), which shows both cores.
    report(format, arguments, [this] { return core_state_text(running_); });
    va_end(arguments);
}

void Hikaru::report_board(const char* format, ...) const {
    std::va_list arguments;
    va_start(arguments, format);
    report(format, arguments, [this] { return board_state_text(); });
    va_end(arguments);
}

// --- Traces

void Hikaru::trace_access(const char* part, char kind, uint32_t address, uint32_t size,
                          uint64_t value) const {
    // Leaves before the state text is built, since this can run on every access to a device.
    if (!options_.verbose) return;
    const std::string state = board_state_text();
    // The size is printed in bits: a write of 4 bytes appears as "W32". The value follows for
    // writes only, so it doesn't matter what is passed for other kinds.
    std::printf("%s : %s %c%u %08X", state.c_str(), part, kind, size * 8, address);
    if (kind == 'W') std::printf(" = %" PRIX64, value);
    std::printf("\n");
}

// Writes a line for each slice, so that two runs can be compared.
void Hikaru::trace_cpu(Side side) {
    // Without a file there is no trace for this core.
    std::FILE* const file = core_traces_[side].get();
    if (!file) return;
    const Sh4Core& core = cores_[side];
    const Sh4Registers& regs = core.regs;
    // Asks for the timer's count at the core's present time.
    const auto count = [&](unsigned timer) { return core.onchip.timer_count_at(timer, core.time()); };
    // All ones stand for "no interrupt", so the fingerprint covers the same number of values in
    // each line.
    const uint32_t interrupt = core.onchip.next_interrupt().value_or(~0u);
    // Reduces the core's state to one number. The first line that differs between two runs shows
    // the slice in which they parted. RAM isn't included, so a difference there shows up only when
    // it reaches one of these values. Adding or reordering values makes new traces incomparable
    // with older ones.
    const Fingerprint state(regs.r, regs.pc, regs.status(), regs.pr, regs.gbr, regs.vbr, regs.dbr, regs.macl,
                            regs.mach, regs.spc, regs.ssr, regs.sgr, regs.bank, regs.fr, regs.xf, regs.fpul,
                            regs.fpscr, count(0), count(1), count(2), interrupt);
    std::fprintf(file, "%08X %016" PRIX64 "\n", regs.pc, state.value());
}

// --- Statistics

// Prints milliseconds per frame since the last report. The first call only sets the starting point.
void Hikaru::report_times() {
    // Stores the present times as the next starting point and returns the previous ones, so
    // `part_times_` itself keeps growing and report_totals() can still print the whole run.
    const PartTimes last = std::exchange(reported_times_, part_times_);
    if (last.total() == 0) return;
    // Seconds to milliseconds per frame: if a part took 0.6 s more over 60 frames, this gives 10.
    const auto frame_ms = [&](double now, double before) { return (now - before) * 1000 / times_frames; };
    std::fprintf(stderr, "PARTS frame=%u all %.2f", frame_count_,
                 frame_ms(part_times_.total(), last.total()));
    // Rest is left out here, so the listed parts can add up to less than the whole.
    for (const auto part : {PartTimes::Master, PartTimes::Slave, PartTimes::GraphicsChips, PartTimes::Cabinet,
                            PartTimes::Sound}) {
        std::fprintf(stderr, " %s %.2f", PartTimes::names[part],
                     frame_ms(part_times_.seconds(part), last.seconds(part)));
    }
    std::fprintf(stderr, "\n");
}

void Hikaru::report_totals() {
    if (!options_.statistics) return;
    for (const Side side : {Master, Slave}) {
        const Sh4Statistics counts = cores_[side].statistics();
        std::printf("sh4 %c: %" PRIu64 " instructions run, %" PRIu64 " cycles skipped, %" PRIu64
                    " blocks kept of %" PRIu64 " decoded, all dropped %" PRIu64 " times\n",
                    letters[side], counts.instructions_run, counts.cycles_skipped, counts.blocks_kept,
                    counts.blocks_decoded, counts.drops);
        if (cores_[side].translates()) {
            // Whole KB, rounded down: 2,047 bytes print as 1.
            std::printf("sh4 %c: host code of %" PRIu64 " KB, %" PRIu64 " calls out of direct reach\n",
                        letters[side], counts.host_code_bytes / 1024, counts.far_calls);
        }
        // The sound boards are indexed by Side too: 'M' is the main sound board and 'S' the
        // optional one, although neither ARM7 belongs to an SH-4.
        const Arm7Core& arm = sound_[side].arm();
        if (arm.translates())
            std::printf("arm7 %c: host code of %u KB\n", letters[side], arm.host_code_bytes() / 1024);
    }
    // These are seconds since the start of the measurement, not since the last report_times().
    std::printf("board: %" PRIu64
                " slices: master SH-4 %.3f s, slave SH-4 %.3f s, graphics chips %.3f s, "
                "MIE %.3f s, sound boards %.3f s\n",
                slices_, part_times_.seconds(PartTimes::Master), part_times_.seconds(PartTimes::Slave),
                part_times_.seconds(PartTimes::GraphicsChips), part_times_.seconds(PartTimes::Cabinet),
                part_times_.seconds(PartTimes::Sound));
    if (!link_.has_board()) return;
    const auto frames = link_.counters();
    std::printf("network board: %" PRIu64 " frames sent, %" PRIu64 " received (%" PRIu64
                " waited for its 68000), %" PRIu64 " lost (in reset), %" PRIu64 " lost (waited too long)\n",
                frames.sent, frames.received, frames.waited, frames.lost_in_reset, frames.lost_waiting);
}

}  // namespace ivra
