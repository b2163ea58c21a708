// All boards around the Hikaru's main board: the MIE with its EEPROM, the I/O board on its JVS line, the
// drive board and the card reader.
//
//     Cabinet cabinet(setup);
//     cabinet.set_inputs(inputs.cabinet);      // once per frame
//     cabinet.set_board_interrupts(interrupts);
//     cabinet.run(sh4_cycles);                 // once per slice; may call setup.port_d
//     sh4.set_irl_pin(2, cabinet.interrupt());
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/state.h"
#include "library/game.h"
#include "machine/frame_inputs.h"
#include "machine/hikaru/cabinet/card/reader.h"
#include "machine/hikaru/cabinet/drive_board.h"
#include "machine/hikaru/cabinet/io_837_13551.h"
#include "machine/hikaru/cabinet/io_837_13741.h"
#include "machine/hikaru/cabinet/mie_board.h"
#include "platform/c_pointer.h"

namespace ivra {
class StateFile;
}

namespace ivra::hikaru {

struct Options;

struct DriveBoardSetup {
    // The game sends commands to the drive board through eight outputs. This is the first output's number, or
    // 0 if there is no drive board.
    uint32_t first_output = 0;
    std::optional<uint8_t> wheel{};  // the wheel's analog channel
    // The drive board's program. If it is missing or incomplete, Ivra imitates the board.
    std::span<const uint8_t> rom{};
};

struct CardReaderSetup {
    bool is_there = false;
    bool is_left_out = false;  // the player has turned the reader off
    std::string card_file{};   // the file of the player's card; empty if the player has no card
    bool trace = false;
};

struct CabinetSetup {
    uint32_t sh4_clock = 200'000'000;  // Hz

    std::span<const uint8_t> mie_rom{};  // 2 KB, which the cabinet copies
    std::span<uint8_t> mie_memory{};     // 32 KB, which the main board owns, clears and saves
    // Called when the MIE sets the video clock and the reset lines.
    std::function<void(uint8_t)> port_d = [](uint8_t) {};

    std::string io_board = "837-13551";  // or "837-13741"
    // The I/O board's program. If it is missing or incomplete, Ivra imitates the board.
    std::span<const uint8_t> io_rom{};
    bool imitate_io_board = false;      // true to imitate the I/O board even if io_rom is complete
    std::vector<JvsSwitch> grounded{};  // switches that are always on in this cabinet

    DriveBoardSetup drive_board{};
    CardReaderSetup card_reader{};

    bool skips_idle_loops = true;  // idle loops in the boards' programs

    std::string mie_trace{};  // the trace file's path; empty if there is no trace
    uint32_t mie_trace_steps = 300'000;
    uint16_t mie_trace_start = 0;  // the trace begins when the Z80 reaches this address
};

// The setups of the game's drive board and card reader, with the player's options applied.
DriveBoardSetup drive_board_of(const Game& game, const Options& options);
CardReaderSetup card_reader_of(const Game& game, const Options& options);

class Cabinet {
public:
    explicit Cabinet(const CabinetSetup& setup);  // prints a line for each board
    Cabinet(const Cabinet&) = delete;

    void reset();  // the EEPROM keeps its bytes, and a card stays where it is
    void set_inputs(const CabinetInputs& inputs);
    void run(uint32_t sh4_cycles);

    // --- The SH-4s' window on the MIE. Port n is at offset 2n, and byte n of the MIE's memory is at offset
    // 0x20000 + 2n. If the size is invalid or the offset is past the window's end, read() returns nothing and
    // write() returns false.
    std::optional<uint32_t> read(uint32_t offset, unsigned size);
    bool write(uint32_t offset, unsigned size, uint32_t value);
    void set_host_request(unsigned core, bool on);  // an SH-4 (0: master, 1: slave) asks for the Z80's bus
    bool bus_granted();                             // true while the Z80 is stopped

    // --- Interrupts
    // Sets the interrupt requests of the GPU (bit 0) and the sound boards (bit 4).
    void set_board_interrupts(uint8_t lines) { board_.interrupts = lines; }
    // True while the MIE interrupts the master SH-4. Check this after set_board_interrupts() and run().
    bool interrupt() const { return board_.interrupt(); }
    // The last value that was passed to setup.port_d, or 0xFF while the port is an input.
    uint8_t port_d() const { return board_.port_d(); }

    // --- Outputs, the wheel, the card reader and the EEPROM
    std::span<const uint8_t> outputs() const { return outputs_; }  // 4 bytes, the first output in bit 7
    // Forces range from -63 to 63. Empty without a drive board.
    std::optional<int> wheel_force() const;                   // the motor's force
    std::optional<int> commanded_force() const;               // the force that the game asks for
    CardReader* card_reader() { return card_reader_.get(); }  // null if there is no reader
    std::span<uint8_t, 128> mie_eeprom() { return board_.eeprom.bytes; }

    // False if a loaded state holds impossible times.
    bool has_possible_times() const { return !io_board_ || io_board_->has_possible_times(); }
    template <class Visitor>
    void visit_state(Visitor& v);  // 43,616 bytes, without the drive board
    // Saves or loads the drive board. States don't include an imitated drive board.
    [[nodiscard]] bool list_drive_board(StateFile& state);

private:
    void build_io_board(const CabinetSetup& setup);
    void build_drive_board(const CabinetSetup& setup);
    void build_card_reader(const CardReaderSetup& setup);
    void open_trace(const CabinetSetup& setup);
    void run_mie(uint64_t until);
    void run_mie_with_io_board(uint64_t until);
    void run_drive_board(uint64_t cycles);
    void show_drive_board_status();
    uint8_t read_lane(uint32_t offset);
    void write_lane(uint32_t offset, uint8_t value);

    // A state reserves `size` bytes for each board, even if this cabinet doesn't have that board.
    template <class Visitor, class Part>
    static void visit_place(Visitor& v, size_t size, Part* part) {
        if (part) {
            v(*part);
            size -= state_of(*part).size();
        }
        v.gap(size);
    }

    const uint32_t sh4_clock_;
    const std::vector<JvsSwitch> grounded_;
    std::vector<uint8_t> mie_rom_;
    CabinetInputs inputs_;
    MieBoard board_;
    // The I/O board is one of these two models, and io_board_ points to it. If Ivra imitates the I/O board
    // instead of running its program, all three pointers are null.
    std::unique_ptr<Io837_13551> io_837_13551_;
    std::unique_ptr<Io837_13741> io_837_13741_;
    IoLineBoard* io_board_ = nullptr;
    std::array<uint8_t, 4> outputs_{};
    const uint32_t drive_board_first_output_;
    const std::optional<uint8_t> wheel_;
    std::unique_ptr<Drive838_13366> drive_board_;
    std::unique_ptr<CardReader> card_reader_;

    uint64_t time_ = 0;        // since the last reset, in cycles of the MIE
    uint32_t time_ahead_ = 0;  // how many cycles the MIE has run too far
    uint32_t time_rest_ = 0;   // the remainder of the conversion from the SH-4s' clock

    CPointer<std::FILE, std::fclose> mie_trace_;
    bool traced_grant_ = false;
};

template <class Visitor>
void Cabinet::visit_state(Visitor& v) {
    // An instruction takes this many cycles if its prefix bytes fill the whole memory.
    constexpr int32_t longest_instruction = 5 * 0x10000;
    constexpr int32_t most_lead = IoLineBoard::most_lead + 50'000;
    // The I/O board's clock is saved relative to the MIE's clock. The difference has a limit, so a damaged
    // state cannot set the two clocks far apart.
    int32_t lead = io_board_ ? static_cast<int32_t>(io_board_->now() - time_ * Mie::cycle) : 0;
    v.range(time_, 0u, uint64_t{1} << 50);
    v.range(time_ahead_, 0, longest_instruction);
    v.range(time_rest_, 0u, sh4_clock_ - 1);
    v.range(lead, -longest_instruction * static_cast<int32_t>(Mie::cycle), most_lead);
    v.gap(4);

    uint8_t kind = io_837_13551_ ? 1 : io_837_13741_ ? 2 : 0;
    v.range(kind, kind, kind);
    v.gap(7);
    visit_place(v, 1208, io_837_13551_.get());
    visit_place(v, 36'616, io_837_13741_.get());
    visit_place(v, 1192, &board_);
    visit_place(v, 3266, &board_.mie);
    visit_place(v, 1298, card_reader_.get());
    uint8_t has_card_reader = card_reader_ != nullptr;
    v.range(has_card_reader, has_card_reader, has_card_reader);
    v.gap(3);
    if (io_board_ && v.keeps()) io_board_->set_now(time_ * Mie::cycle + static_cast<uint64_t>(int64_t{lead}));
}

}  // namespace ivra::hikaru
