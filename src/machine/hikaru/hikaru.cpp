/*
 * Builds the board from a game's chip images, switches it on, and saves and restores what outlives
 * a power cycle. The constructor copies the boot program into the memories and lends those
 * memories to the chips, then ends in switch_on(), which reset() also runs after clearing the RAM.
 * Saved memories leave through kept_memories() and return through restore_memory(), matched by
 * name. The clock is saved as a lead over the host's clock, not as a time.
 */
#include "machine/hikaru/hikaru.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "base/fingerprint.h"
#include "machine/hikaru/cabinet/network/seat.h"

namespace ivra {

using namespace hikaru;

namespace {

constexpr uint32_t boot_rom_bytes = 2 << 20, mie_rom_bytes = 2048;
// With an SH-4 clock of 200 MHz, the EEPROM gets 200,000,000 / 250 = 800,000 cycles for a write,
// or 4 ms.
constexpr uint32_t eeprom_writes_a_second = 250;

// Prints the boot program's name and version, up to the first byte that is not text.
void print_banner(std::span<const uint8_t> boot_rom) {
    std::string banner;
    // The text begins at byte 212, so the span must not be shorter than that. The boot memory is 2
    // MiB even if the image is shorter.
    for (const uint8_t character : boot_rom.subspan(212)) {
        if (character < ' ' || character > '~') break;
        banner += static_cast<char>(character);
    }
    std::printf("%s\n", banner.c_str());
}

// The memories of a board that has just been switched on.
Memories memories_of(const Game& game) {
    Memories memories;
    const auto boot_rom = game_section_data(game, "bootrom");
    std::copy_n(boot_rom.begin(), std::min(boot_rom.size(), memories.boot_rom.size()),
                memories.boot_rom.begin());
    print_banner(memories.boot_rom);
    return memories;
}

uint64_t fingerprint_of(std::span<const uint8_t> bytes) {
    Fingerprint fingerprint;
    fingerprint.add_bytes(bytes);
    return fingerprint.value();
}

CPointer<std::FILE, std::fclose> open_trace(const std::string& path, const char* end) {
    // An empty path gives a null file, and so does an fopen() that fails. Otherwise `end` is
    // appended: "run" with "-m.txt" opens "run-m.txt".
    return CPointer<std::FILE, std::fclose>(path.empty() ? nullptr : std::fopen((path + end).c_str(), "w"));
}

}  // namespace

bool Hikaru::can_run(const Game& game) {
    const char* name = game.name.c_str();
    const size_t mie_rom = game_section_data(game, "mie").size();
    const bool eproms = !game_section_data(game, "eprom").empty();
    // Only the first check that fails prints a line. The EPROM image and the ROM board flag must
    // agree in both directions: a game with neither passes, a game with just one does not.
    if (game_section_data(game, "bootrom").size() != boot_rom_bytes)
        std::fprintf(stderr, "ERROR: '%s' has no BOOTROM of 2 MB\n", name);
    else if (eproms && !game.has_rom_board)
        std::fprintf(stderr, "ERROR: the list does not tell the ROM board of '%s'\n", name);
    else if (!eproms && game.has_rom_board)
        std::fprintf(stderr, "ERROR: '%s' has a ROM board and no EPROM\n", name);
    else if (mie_rom != mie_rom_bytes)
        std::fprintf(stderr, "ERROR: the ROM of the MIE of '%s' has %zu bytes, not %u\n", name, mie_rom,
                     mie_rom_bytes);
    else if (game.io != "837-13551" && game.io != "837-13741")
        std::fprintf(stderr, "ERROR: the I/O board %s of '%s' is not known\n", game.io.c_str(), name);
    else
        return true;
    return false;
}

// Members are built in the order of their declaration in the class. options_ and memories_ must
// precede the members that use them, buses_ the cores that refer to them, and cabinet_ the span
// over its EEPROM. The port D callback and the ARM7 watchers point into this object, so it has to
// stay at one address.
Hikaru::Hikaru(const Game& game, const Options& options)
    : game_name_(game.name),
      options_(options),
      memories_(memories_of(game)),
      boot_fingerprint_(fingerprint_of(memories_.boot_rom)),
      rom_board_(game),
      eeprom_(options.sh4_clock / eeprom_writes_a_second),
      gpu_({.command = memories_.command_ram,
            .slave = memories_.slave_ram,
            .texture = {memories_.texture_ram[0], memories_.texture_ram[1]},
            .framebuffer = memories_.framebuffer},
           {.commands = options.trace_commands,
            .transfers = options.trace_transfers,
            .blits = options.trace_blits}),
      sound_{{{options.sh4_clock, memories_.wave_ram[0]}, {options.sh4_clock, memories_.wave_ram[1]}}},
      buses_{make_bus(Master), make_bus(Slave)},
      cores_{{{*buses_[Master], memories_.onchip[Master], {.master = true}},
              {*buses_[Slave], memories_.onchip[Slave], {.master = false}}}},
      cabinet_(cabinet_setup(game)),
      mie_eeprom_(cabinet_.mie_eeprom()),
      link_({.game = game.name,
             .cabinets = game.link_cabinets,
             .settings = options.link,
             .sh4_clock = options.sh4_clock,
             .skips_idle_loops = options.skip_idle_loops}),
      seat_(game.link_seat),
      core_traces_{open_trace(options.sh4_trace, "-m.txt"), open_trace(options.sh4_trace, "-s.txt")},
      arm7_files_{open_trace(options.arm7_trace, "-m.txt"), open_trace(options.arm7_trace, "-s.txt")},
      arm7_traces_{{{sound_[0].arm(), arm7_files_[0].get()}, {sound_[1].arm(), arm7_files_[1].get()}}},
      part_times_(options.statistics) {
    const auto eeprom = game_section_data(game, "eeprom");
    // A short image fills only the beginning of the EEPROM. switch_on() below replaces the chip
    // object but carries these bytes over.
    std::copy_n(eeprom.begin(), std::min(eeprom.size(), eeprom_.bytes.size()), eeprom_.bytes.begin());
    std::printf("main board EEPROM: %s\n", eeprom.empty() ? "no image, blank" : "93c46 image loaded");

    for (unsigned i = 0; i < sound_.size(); ++i) {
        Arm7Core& arm = sound_[i].arm();
        arm.decoded = options.decode_arm7_once;
        arm.set_translation(options.translate_arm7);
        arm.set_idle_skip(options.skip_idle_loops);
        if (arm7_files_[i]) arm.watcher = &arm7_traces_[i];
    }
    for (Sh4Core& core : cores_) {
        core.set_translation(options.translate_sh4);
        core.set_idle_skip(options.skip_idle_loops);
        if (options.translate_sh4 && !core.translates())
            std::fprintf(stderr, "sh4: no host code on this machine, the blocks are read\n");
    }
    if (options.skip_idle_loops) cores_[Slave].set_hook(slave_loop);
    // The maps are made once. reset() can leave them alone, since clear() fills the memories in
    // place and does not move them.
    map_memories(Master);
    map_memories(Slave);
    switch_on();
}

Hikaru::~Hikaru() {
    report_totals();
}

CabinetSetup Hikaru::cabinet_setup(const Game& game) {
    CabinetSetup setup;
    setup.sh4_clock = options_.sh4_clock;
    setup.mie_rom = game_section_data(game, "mie");
    setup.mie_memory = memories_.mie_ram;
    setup.port_d = [this](uint8_t value) { on_mie_port_d(value); };
    setup.io_board = game.io;
    setup.io_rom = game_section_data(game, "io_rom");
    setup.imitate_io_board = options_.imitate_io_board;
    setup.grounded = game.grounded;
    setup.drive_board = drive_board_of(game, options_);
    setup.card_reader = card_reader_of(game, options_);
    setup.skips_idle_loops = options_.skip_idle_loops;
    setup.mie_trace = options_.mie_trace;
    setup.mie_trace_steps = options_.mie_trace_steps;
    setup.mie_trace_start = options_.mie_trace_start;
    return setup;
}

void Hikaru::reset() {
    memories_.clear();
    // The RAM was cleared without going through the cores, so they have to be told, or they could
    // go on using code prepared from the old contents.
    for (Sh4Core& core : cores_) core.memory_changed();
    switch_on();
}

void Hikaru::switch_on() {
    controllers_[Master].reset(0);
    controllers_[Slave].reset(0xFFFFFFFF);
    box_ = {};
    // Replacing the chip drops the rest of its state, but an EEPROM keeps its bytes without power.
    const auto kept = eeprom_.bytes;
    eeprom_ = Eeprom93c46(options_.sh4_clock / eeprom_writes_a_second);
    eeprom_.bytes = kept;

    port_d_ = 0xFF;
    gpu_.reset();
    for (SoundBoard& board : sound_) {
        board.reset();
        board.set_clock(SoundBoard::host_clock());
    }
    // This replaces the value from the loop, as only the main sound board's clock carries the
    // lead. A negative lead wraps: -60 becomes 4,294,967,236, and adding that in 32 bits takes 60
    // off.
    sound_[0].set_clock(SoundBoard::host_clock() + static_cast<uint32_t>(clock_lead_));
    cabinet_.reset();
    if (link_.has_board()) link_.reset();

    for (const Side side : {Master, Slave}) {
        cores_[side].reset();
        cores_[side].set_run_state(Sh4Core::RunState::Running);
        cores_[side].onchip.set_nmi_line(true);
    }
    // This has to follow the reset of the controllers, which put bank 0 back into each of these
    // areas.
    for (const uint32_t area : banked_areas) mark_banked_area(area);
    port_a_ = {0xFFFF, 0xFFFF};

    // The master's time starts again with its reset, so the line end must too. An old value would
    // lie ahead of the new time and stretch the first line.
    line_end_ = line_rest_ = 0;
    schedule_line();
    frame_count_ = 0;
    update_irl();
}

const std::vector<int16_t>& Hikaru::sound_samples(uint8_t output) const {
    return sound_[output & 1].samples();
}

// --- Memories

std::vector<KeptMemory> Hikaru::kept_memories() const {
    // restore_memory() compares these names, so a name changed here must change there too, and
    // memories saved under the old one are then refused.
    return {{"main_eeprom", eeprom_.bytes},
            {"nvram", memories_.backup_ram},
            {"mie_eeprom", mie_eeprom_},
            {"clock", bytes_of(clock_text_)}};
}

bool Hikaru::restore_memory(const KeptMemory& memory) {
    const auto restore = [&memory](std::span<uint8_t> bytes) {
        // A wrong size is refused before the first byte is copied, so the target is either
        // replaced whole or left as it was.
        if (memory.bytes.size() != bytes.size()) return false;
        std::copy(memory.bytes.begin(), memory.bytes.end(), bytes.begin());
        return true;
    };
    if (memory.name == "main_eeprom") return restore(eeprom_.bytes);
    if (memory.name == "nvram") return restore(memories_.backup_ram);
    if (memory.name == "mie_eeprom") return restore(mie_eeprom_);
    return memory.name == "clock" && restore_clock({memory.bytes.begin(), memory.bytes.end()});
}

// `text` is the number of seconds by which the board's clock is ahead of this computer's clock.
bool Hikaru::restore_clock(const std::string& text) {
    char* end = nullptr;
    // strtol() stops after the number, so "3600\n" gives 3600 and "-60\n" gives -60. Without
    // digits, `end` stays at the start of the text and the old lead is kept.
    const auto lead = static_cast<int32_t>(std::strtol(text.c_str(), &end, 10));
    if (end == text.c_str()) return false;
    set_clock_lead(lead);
    // The constructor has already set this clock with a lead of 0, so the restored lead is applied
    // at once. Later resets add it in switch_on().
    sound_[0].set_clock(SoundBoard::host_clock() + static_cast<uint32_t>(clock_lead_));
    return true;
}

void Hikaru::set_clock_lead(int32_t seconds) {
    clock_lead_ = seconds;
    clock_text_ = std::to_string(seconds) + "\n";
}

bool Hikaru::netboard_set_seat() {
    return write_seat(seat_, seat_number(options_.link), {mie_eeprom_, memories_.backup_ram});
}

std::vector<uint8_t> Hikaru::network_board_state() const {
    return link_.has_board() ? link_.board_state() : std::vector<uint8_t>();
}

std::vector<Hikaru::NamedMemory> Hikaru::memories() const {
    // These are views of the live memories, so they change as the board runs and must not outlive
    // it.
    return {{"ram-m", memories_.master_ram},        {"ram-s", memories_.slave_ram},
            {"cmdram", memories_.command_ram},      {"texram-0", memories_.texture_ram[0]},
            {"texram-1", memories_.texture_ram[1]}, {"fb", memories_.framebuffer},
            {"aica-m", memories_.wave_ram[0]},      {"aica-s", memories_.wave_ram[1]},
            {"bram", memories_.backup_ram},         {"mie", memories_.mie_ram}};
}

}  // namespace ivra
