// The Hikaru's main board: two SH-4s and everything that they can access.
//
//   Master SH-4  graphics chips and framebuffer
//                banks of its memory controller: ROM board, sound boards, texture RAM and both SH-4s' RAM
//   Both SH-4s   command RAM and communication box
//                MIE, with the cabinet behind it
//
// Time is counted in cycles of the master. In each slice of time, the graphics chips, the master, the slave,
// the cabinet and the sound boards run one after the other. The graphics chips, the cabinet and the sound
// boards can interrupt the master. The MIE can reset the graphics chips, the slave and the sound boards.
//
//     if (!Hikaru::can_run(game)) return;                 // prints why not
//     Hikaru board(game, hikaru::read_options(verbose));  // `game` must outlive the board
//     board.restore_memory(...);                          // for each memory saved by the last run
//     board.run_frame(inputs);
#pragma once

#include <array>
#include <cstdio>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "library/game.h"
#include "machine/board.h"
#include "machine/chips/eeprom_93c46/eeprom_93c46.h"
#include "machine/chips/sh4/sh4.h"
#include "machine/hikaru/cabinet/cabinet.h"
#include "machine/hikaru/cabinet/network/link.h"
#include "machine/hikaru/gpu/gpu.h"
#include "machine/hikaru/memory/communication_box.h"
#include "machine/hikaru/memory/mem_ctl.h"
#include "machine/hikaru/memory/memories.h"
#include "machine/hikaru/memory/rom_board.h"
#include "machine/hikaru/options.h"
#include "machine/hikaru/part_times.h"
#include "machine/hikaru/sound_board.h"
#include "platform/c_pointer.h"

namespace ivra {

class Hikaru : public Board {
public:
    // Prints an error line and returns false if the game's chips do not make a complete Hikaru.
    static bool can_run(const Game& game);

    Hikaru(const Game& game, const hikaru::Options& options);
    ~Hikaru() override;

    // --- hikaru.cpp
    void reset();  // switches the board off and on; the backup RAM and the EEPROMs keep their contents

    const std::string& game_name() const override { return game_name_; }
    uint32_t frame_count() const override { return frame_count_; }
    int64_t frame_period() const override { return 16'666'666; }
    std::shared_ptr<const BoardScene> scene() const override { return gpu_.scene(); }
    const std::vector<int16_t>& sound_samples(uint8_t output) const override;
    std::span<const uint8_t> outputs() const override { return cabinet_.outputs(); }
    std::optional<int> wheel_force() const override { return cabinet_.wheel_force(); }
    std::optional<int> commanded_force() const override { return cabinet_.commanded_force(); }
    LinkStatus link_status() const override { return link_.status(); }
    std::optional<NetLinkSettings> link_settings() const override { return options_.link; }
    CardReader* card_reader() override { return cabinet_.card_reader(); }
    std::vector<KeptMemory> kept_memories() const override;
    bool restore_memory(const KeptMemory& memory) override;
    // How many seconds the board's clock is ahead of this computer's clock.
    int32_t clock_lead() const { return clock_lead_; }
    bool wants_restart() const override { return wants_restart_; }

    // Tells the game which of the linked cabinets it runs on (the "seat"), by changing the game's settings.
    // Returns false if the game hasn't written its settings yet. In that case, call set_seat_later().
    bool netboard_set_seat();
    // Sets the seat later, as soon as the game has written its settings. wants_restart() then returns true.
    void set_seat_later() { sets_seat_later_ = true; }
    // Call this if the memories are not saved. After set_seat_later(), the game has to start again once the
    // seat is in its settings. Usually, wants_restart() then asks for a new board. But without saved
    // memories, only this board has these settings, so it resets itself instead.
    void restart_by_itself() { restarts_itself_ = true; }

    struct NamedMemory {
        const char* name;
        std::span<const uint8_t> bytes;
    };
    std::vector<NamedMemory> memories() const;         // for dumps
    std::vector<uint8_t> network_board_state() const;  // for dumps; empty without a network board

    // --- frame.cpp
    // The timing of the 31 kHz screen. The 24 kHz screen is not supported.
    static constexpr uint32_t pixel_clock = 25'947'290;  // Hz
    static constexpr uint32_t line_pixels = 818, frame_lines = 528, shown_lines = screen_height;
    void run_frame(const FrameInputs& inputs) override;
    bool should_revert_memories() const override;
    const hikaru::PartTimes& part_times() const { return part_times_; }

    // --- state.cpp
    bool save_state(StateFile& file, const ScreenPictures* pictures) override;
    bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) override;
    size_t state_size() const override { return 120 << 20; }

private:
    enum Side : unsigned { Master, Slave };

    // --- hikaru.cpp
    hikaru::CabinetSetup cabinet_setup(const Game& game);
    void switch_on();  // expects cleared memories
    bool restore_clock(const std::string& text);
    void set_clock_lead(int32_t seconds);

    // --- address_map.cpp: the memory map of each SH-4
    struct Devices;
    struct Area;
    class Bus;
    std::unique_ptr<Sh4Bus> make_bus(Side side);
    static constexpr uint32_t page_bytes = 1 << 12;  // the page size of the SH-4s' memory maps
    void map_memories(Side side);
    // The upper address byte of each banked area. Each area is 16 MiB long.
    static constexpr std::array<uint32_t, 4> banked_areas = {0x02, 0x03, 0x16, 0x17};
    void mark_banked_area(uint32_t area);

    // --- bank_space.cpp: the address space behind the memory controllers
    struct BankDevices;
    struct Bank;
    struct PlainMemory {
        std::span<const uint8_t> read = {};
        std::span<uint8_t> write = {};
    };
    // The memory from `address` on. If `read` or `write` is empty, use read_bank() or write_bank() instead.
    PlainMemory bank_memory(uint32_t address);
    std::optional<uint64_t> read_bank(uint32_t address, uint32_t size);
    bool write_bank(uint32_t address, uint32_t size, uint64_t value);
    void invalidate_code(uint32_t address, size_t bytes);
    uint32_t copy_in_page(uint32_t from, uint32_t to, uint32_t most);
    void run_transfer(Side side);

    // --- slave_loop.cpp: skips the loop in which the slave's program waits
    static constexpr uint32_t slave_loop = 0x0C002030;
    void skip_slave_loop();

    // --- frame.cpp: interrupts, resets, and the order in which the parts run
    uint64_t time() const { return cores_[Master].time(); }  // cycles since the last reset
    void run_slice(uint32_t cycles);
    void look_for_seat();
    uint64_t line_cycles() const;  // rounded up
    void schedule_line();
    void update_irl();
    static bool can_set_port_d(uint8_t value);  // false if on_mie_port_d() would call fatal()
    void on_mie_port_d(uint8_t value);

    // --- state.cpp
    bool is_free_of_others(const char* action) const;
    bool list_state(StateFile& file, std::unique_ptr<hikaru::SavedPictures>& pictures);

    // --- report.cpp: error lines, traces and statistics
    static constexpr uint32_t times_frames = 60;  // frames between two reports of part_times_
    std::string core_state_text(Side side) const;
    std::string board_state_text() const;
    // Print an error once, with the state of the running SH-4 or of the whole board.
    [[gnu::format(printf, 2, 3)]] void report_core(const char* format, ...) const;
    [[gnu::format(printf, 2, 3)]] void report_board(const char* format, ...) const;
    void trace_access(const char* part, char kind, uint32_t address, uint32_t size, uint64_t value) const;
    void trace_cpu(Side side);
    void report_times();
    void report_totals();

    const std::string game_name_;
    const hikaru::Options options_;

    hikaru::Memories memories_;
    const uint64_t boot_fingerprint_;  // of the boot ROM; states with another fingerprint are refused
    hikaru::RomBoard rom_board_;
    std::array<hikaru::MemCtl, 2> controllers_;
    hikaru::CommunicationBox box_;
    Eeprom93c46 eeprom_;
    hikaru::Gpu gpu_;
    std::array<hikaru::SoundBoard, 2> sound_;  // the main sound board, then the optional one
    const std::array<std::unique_ptr<Sh4Bus>, 2> buses_;
    std::array<Sh4Core, 2> cores_;
    hikaru::Cabinet cabinet_;
    const std::span<uint8_t, 128> mie_eeprom_;
    hikaru::NetworkLink link_;
    const LinkSeat seat_;  // where the game's settings hold the cabinet's seat number
    bool sets_seat_later_ = false, wants_restart_ = false, restarts_itself_ = false;

    std::array<uint16_t, 2> port_a_{};  // the last value from each SH-4's port A
    uint8_t port_d_ = 0xFF;             // the last value from the MIE's port D
    uint8_t interrupts_ = 0;            // bit 0: graphics chips, bit 4: sound boards
    int32_t clock_lead_ = 0;
    std::string clock_text_ = "0\n";  // clock_lead_ as text, for kept_memories()

    uint32_t frame_count_ = 0;
    uint64_t line_end_ = 0;   // when the current video line ends
    uint32_t line_rest_ = 0;  // the fraction of a cycle that is added to the next line

    // Errors that were already logged. They are not logged again.
    std::array<bool, 2> unmapped_registers_{};
    uint64_t empty_sockets_ = 0;  // a bit for each socket of the ROM board

    using TraceFile = CPointer<std::FILE, std::fclose>;
    Side running_ = Master;
    std::array<TraceFile, 2> core_traces_, arm7_files_;
    std::array<Arm7Trace, 2> arm7_traces_;
    hikaru::PartTimes part_times_;
    hikaru::PartTimes reported_times_ = part_times_;
    uint64_t slices_ = 0;
};

}  // namespace ivra
