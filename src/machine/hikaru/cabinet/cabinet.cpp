/*
 * Keeps the boards around the main board in step with the SH-4s. run() turns SH-4 cycles into MIE
 * cycles, runs the MIE, in turns with the I/O board if that board's program runs, and then passes
 * the resulting outputs to the drive board. The drive board's status travels back through the
 * switches in inputs_, which set_inputs() refills. A board whose program can't run leaves its
 * pointer null, and the other methods choose the imitation by that null.
 */
#include "machine/hikaru/cabinet/cabinet.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/state_file.h"
#include "machine/board.h"
#include "machine/clocks.h"
#include "machine/hikaru/options.h"

namespace ivra::hikaru {

namespace {

// The result has exactly `size` bytes: a longer ROM is cut, and a shorter or empty one is filled
// up with 0xFF.
std::vector<uint8_t> first_bytes(std::span<const uint8_t> rom, size_t size) {
    std::vector<uint8_t> bytes(size, 0xFF);
    std::copy_n(rom.begin(), std::min(rom.size(), size), bytes.begin());
    return bytes;
}

}  // namespace

DriveBoardSetup drive_board_of(const Game& game, const Options& options) {
    DriveBoardSetup setup{.first_output = game.drive_board_first_output};
    // An empty ROM fails the size check in build_drive_board(), which is how this option selects
    // the imitation.
    if (!options.imitate_drive_board) setup.rom = game_section_data(game, "drive_rom");
    for (const GameControl& control : game.controls) {
        // If several controls match, the last one wins. If none does, the wheel stays empty and
        // run_drive_board() uses the rest position.
        if (control.kind == ControlKind::Analog && control.role == ControlRole::Steer && control.player == 0)
            setup.wheel = control.channel;
    }
    return setup;
}

CardReaderSetup card_reader_of(const Game& game, const Options& options) {
    // The option has three states. Unset, it follows the game; set, it overrides the game. An
    // unset option doesn't equal false, so is_left_out needs an explicit false.
    return {.is_there = options.card_reader.value_or(!game.card_reader.empty()),
            .is_left_out = options.card_reader == false,
            .card_file = options.card_file,
            .trace = options.trace_card_reader};
}

// Members are initialised in the order of their declaration. mie_rom_ and inputs_ must stay
// declared before board_, which receives both.
Cabinet::Cabinet(const CabinetSetup& setup)
    : sh4_clock_(setup.sh4_clock),
      grounded_(setup.grounded),
      mie_rom_(first_bytes(setup.mie_rom, 2048)),
      board_(mie_rom_, setup.mie_memory, inputs_, setup.port_d),
      drive_board_first_output_(setup.drive_board.first_output),
      wheel_(setup.drive_board.wheel) {
    board_.mie.skips_idle_rounds = setup.skips_idle_loops;
    build_io_board(setup);
    if (drive_board_first_output_ != 0) build_drive_board(setup);
    if (setup.card_reader.is_there) build_card_reader(setup.card_reader);
    if (setup.card_reader.is_left_out) std::printf("MIE: card reader: none (IVRA_CARD=none)\n");
    if (!setup.mie_trace.empty() && setup.mie_trace_steps != 0) open_trace(setup);
    std::printf("MIE: runs its own program (315-6146 ROM + uploaded Z80 program)\n");
    std::printf("JVS: I/O board %s\n", setup.io_board.c_str());
    reset();
}

void Cabinet::build_io_board(const CabinetSetup& setup) {
    // The ROM must have the exact size. A wrong size or an unknown name ends in the imitation,
    // even if a ROM was given.
    const auto runs = [&](const char* name, size_t rom_bytes) {
        return !setup.imitate_io_board && setup.io_board == name && setup.io_rom.size() == rom_bytes;
    };
    if (runs("837-13551", Io837_13551::rom_bytes)) {
        io_837_13551_ = std::make_unique<Io837_13551>(setup.io_rom, inputs_, setup.skips_idle_loops);
        io_board_ = io_837_13551_.get();
    } else if (runs("837-13741", Io837_13741::rom_bytes)) {
        io_837_13741_ = std::make_unique<Io837_13741>(setup.io_rom, inputs_, setup.skips_idle_loops);
        io_board_ = io_837_13741_.get();
    } else {
        board_.jvs.boards.emplace_back(jvs_model(setup.io_board), inputs_);
    }
    board_.mie.set_line(io_board_);
    std::printf("I/O board %s: %s\n", setup.io_board.c_str(),
                io_board_ ? "its program run (io_rom)" : "its imitation");
}

void Cabinet::build_drive_board(const CabinetSetup& setup) {
    // With any other size, drive_board_ stays null, and wheel_force() reports the commanded force
    // instead.
    if (setup.drive_board.rom.size() == Drive838_13366::rom_bytes)
        drive_board_ = std::make_unique<Drive838_13366>(setup.drive_board.rom, setup.skips_idle_loops);
    std::printf("drive board: %s\n", drive_board_ ? "its program run (drive_rom)" : "its imitation");
}

void Cabinet::build_card_reader(const CardReaderSetup& setup) {
    card_reader_ = std::make_unique<CardReader>(setup.trace);
    board_.mie.set_serial_device(card_reader_.get());
    constexpr const char* reader = "MIE: card reader CRP-1231BR-10 (its replies)";
    if (setup.card_file.empty()) {
        std::printf("%s, no card file\n", reader);
        return;
    }
    card_reader_->set_card_in_hand(setup.card_file);
    std::printf("%s, card file '%s'%s\n", reader, setup.card_file.c_str(),
                card_reader_->card_in_hand() ? "" : " not found: the player has no card");
}

void Cabinet::open_trace(const CabinetSetup& setup) {
    mie_trace_.reset(std::fopen(setup.mie_trace.c_str(), "w"));
    if (mie_trace_)
        board_.mie.set_trace(mie_trace_.get(), setup.mie_trace_steps, setup.mie_trace_start);
    else
        std::fprintf(stderr, "ERROR: MIE: can't open trace file '%s'\n", setup.mie_trace.c_str());
}

void Cabinet::reset() {
    board_.reset();
    if (io_board_) io_board_->reset();
    if (drive_board_) drive_board_->reset();
    if (card_reader_) card_reader_->reset();
    time_ = 0;
    // These two must be cleared along with time_. run() subtracts time_ahead_ from time_, and an
    // old value would take the result below zero.
    time_ahead_ = time_rest_ = 0;
    outputs_ = {};
}

void Cabinet::set_inputs(const CabinetInputs& inputs) {
    inputs_ = inputs;
    // The assignment above replaced all switches, so the grounded ones and the drive board's
    // status have to be put back on every call. The status comes last and wins if both use the
    // same switch.
    for (const JvsSwitch& grounded : grounded_) inputs_.switches[grounded.player] |= grounded.mask;
    show_drive_board_status();
    for (unsigned slot = 0; slot < inputs.coins.size(); ++slot) {
        // Each call adds a coin for every slot that is set, so passing the same inputs twice adds
        // the coin twice.
        if (!inputs.coins[slot]) continue;
        if (io_board_)
            io_board_->add_coin(slot);
        else
            board_.jvs.boards[0].add_coin(slot);
    }
}

// --- Running

void Cabinet::run(uint32_t sh4_cycles) {
    // time_rest_ carries the fraction of a cycle to the next slice, so many short slices add up to
    // the same time as one long slice.
    const uint64_t cycles = convert_cycles(sh4_cycles, sh4_clock_, Mie::clock, time_rest_);
    board_.eeprom.pass(cycles);

    // The MIE can overshoot a slice, so the next slice starts where the last one should have
    // ended. For example, if the MIE stopped at 1003 instead of 1000, a slice of 500 cycles ends
    // at 1500 and the MIE runs only 497.
    const uint64_t from = time_ - time_ahead_, until = from + cycles;
    if (io_board_) {
        run_mie_with_io_board(until);
        outputs_ = io_board_->outputs();
    } else {
        run_mie(until);
        std::ranges::copy(board_.jvs.boards[0].outputs(), outputs_.begin());
    }
    time_ahead_ = static_cast<uint32_t>(time_ - until);

    constexpr uint32_t mie_cycles = Mie::clock / Drive838_13366::clock;  // MIE cycles per drive board cycle
    // Subtracting the two quotients keeps the fractions that dividing each slice would lose. With
    // a ratio of 4, two slices of 6 cycles give 1 and 2 drive board cycles, together 3, while 6 /
    // 4 twice would give only 2.
    if (drive_board_) run_drive_board(until / mie_cycles - from / mie_cycles);
}

void Cabinet::run_drive_board(uint64_t cycles) {
    const uint8_t command = output_byte(outputs_, drive_board_first_output_);
    const uint16_t wheel = wheel_ ? inputs_.analog[*wheel_] : CabinetInputs::analog_rest;
    // The board receives the command inverted, and only the upper byte of the 16-bit wheel
    // position.
    drive_board_->set_inputs(~command, wheel >> 8);
    drive_board_->run(cycles);
    show_drive_board_status();
}

// The game reads the drive board's status through the players' switches. Player 1's switches 7, 6, 5 and 4
// show status bits 0, 1, 2 and 3. Player 2's switches 7, 6, 5 and 4 show status bits 4, 5, 6 and 7. A switch
// is closed while its status bit is 0.
void Cabinet::show_drive_board_status() {
    if (!drive_board_) return;
    for (unsigned number = 0; number < 8; ++number) {
        uint16_t& switches = inputs_.switches[number / 4];
        // For example, status bit 5 belongs to player 2 (5 / 4 = 1) and gives the mask 0x80 >> 1 =
        // 0x40, which is switch 6.
        const uint16_t mask = 0x80 >> number % 4;
        switches = bit(drive_board_->status(), number) ? switches & ~mask : switches | mask;
    }
}

std::optional<int> Cabinet::wheel_force() const {
    return drive_board_ ? drive_board_->wheel_force() : commanded_force();
}

std::optional<int> Cabinet::commanded_force() const {
    if (drive_board_first_output_ == 0) return {};
    return force_of_command(output_byte(outputs_, drive_board_first_output_));
}

bool Cabinet::list_drive_board(StateFile& state) {
    // A state may lack the drive board, so the next item's size decides whether it is one. If this
    // cabinet doesn't run a drive board, a saved one is skipped to reach the items after it.
    if (state.writes() || state.peek_item_size() == Drive838_13366::state_bytes) {
        if (drive_board_) return state.part(*drive_board_);
        return state.writes() || state.skip_item();
    }
    if (drive_board_ && state.keeps()) {
        std::printf("load state: no drive board in it: the board starts again\n");
        drive_board_->reset();
    }
    return true;
}

void Cabinet::run_mie(uint64_t until) {
    // The MIE returns the cycles it really ran, which can be more than requested. The check keeps
    // the unsigned subtraction from wrapping if time_ is already past `until`.
    if (time_ < until) time_ += board_.mie.run(static_cast<uint32_t>(until - time_));
}

// Runs the I/O board and the MIE in small steps. In each step, the I/O board runs first. The MIE then catches
// up, but stops early to receive a byte or a line level.
void Cabinet::run_mie_with_io_board(uint64_t until) {
    while (time_ < until) {
        // Both boards' times are compared in the I/O board's finer unit, of which one MIE cycle
        // has Mie::cycle.
        const uint64_t now = time_ * Mie::cycle;
        io_board_->run(now + IoLineBoard::most_lead);
        const uint64_t next = std::min(io_board_->now(), io_board_->next_due());
        // Rounds up to whole MIE cycles, so that the MIE doesn't stop before the event.
        const uint64_t stop = (next + Mie::cycle - 1) / Mie::cycle;
        io_board_->set_line_time(now);
        // The lower limit of time_ + 1 guarantees progress even if the event is already due. It
        // can't exceed `until` because of the loop's condition.
        run_mie(std::clamp(stop, time_ + 1, until));
        io_board_->deliver(board_.mie, time_ * Mie::cycle);
    }
}

// --- The SH-4s' window

namespace {
constexpr uint32_t memory_begin = 0x20000, window_end = 0x40000;
constexpr uint16_t request_line = 0x100;  // the address that traces show for a bus request
}  // namespace

// The window consists of 16-bit lanes, and the MIE is wired to the lower byte of each lane.
uint8_t Cabinet::read_lane(uint32_t offset) {
    const bool is_memory = offset >= memory_begin;
    // The cast drops the window's base: offset 0x20010 becomes 0x10008, then address 8. Ports
    // repeat every 0x200 bytes, so offset 0x204 is port 2 again.
    const auto address = static_cast<uint16_t>(is_memory ? offset / 2 : offset / 2 & 0xFF);
    const uint8_t value = is_memory ? board_.mie.read(address) : board_.mie.io_read(address);
    board_.mie.trace_host_access(is_memory ? 'r' : 'i', address, value);
    return value;
}

void Cabinet::write_lane(uint32_t offset, uint8_t value) {
    const bool is_memory = offset >= memory_begin;
    const auto address = static_cast<uint16_t>(is_memory ? offset / 2 : offset / 2 & 0xFF);
    board_.mie.trace_host_access(is_memory ? 'w' : 'o', address, value);
    if (is_memory)
        board_.mie.host_write(address, value);
    else
        board_.mie.io_write(address, value);
}

std::optional<uint32_t> Cabinet::read(uint32_t offset, unsigned size) {
    // A 4-byte access covers two lanes. The second is checked here too, before a port is read,
    // since reading may have effects.
    if ((size != 1 && size != 2 && size != 4) || offset + (size == 4 ? 2 : 0) >= window_end) return {};
    uint32_t value = 0;
    for (unsigned byte = 0; byte < size; byte += 2) {
        const uint32_t at = offset + byte;
        const uint32_t open = at < memory_begin ? 0xFFFF : 0;  // the value of unwired bytes
        // For example, if ports 0 and 1 hold 0x12 and 0x34, a 4-byte read at offset 0 gives
        // 0xFF34FF12. A byte read at an odd offset gives just the unwired value and doesn't reach
        // the MIE.
        const uint32_t lane = at % 2 == 0 ? (open & 0xFF00) | read_lane(at) : open;
        value |= lane << 8 * byte;
    }
    return size == 1 ? value & 0xFF : value;
}

bool Cabinet::write(uint32_t offset, unsigned size, uint32_t value) {
    if (size != 1 && size != 2 && size != 4) return false;
    for (unsigned byte = 0; byte < size; byte += 2) {
        const uint32_t at = offset + byte;
        if (at >= window_end) return false;
        // A byte written to an odd offset is accepted but dropped. Writing 0x00340012 with size 4
        // puts 0x12 in the first lane and 0x34 in the second.
        if (at % 2 == 0) write_lane(at, static_cast<uint8_t>(value >> 8 * byte));
    }
    return true;
}

void Cabinet::set_host_request(unsigned core, bool on) {
    board_.set_host_request(core, on);
    board_.mie.trace_host_access('q', request_line, board_.mie.host_requested());
}

bool Cabinet::bus_granted() {
    const bool granted = board_.mie.bus_granted();
    // Only changes are traced, so an SH-4 that polls for the bus doesn't fill the trace.
    if (granted != traced_grant_) board_.mie.trace_host_access('k', request_line, granted);
    traced_grant_ = granted;
    return granted;
}

}  // namespace ivra::hikaru
