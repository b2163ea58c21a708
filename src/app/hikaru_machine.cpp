/*
 * Makes the Hikaru board available to the common launch code as a Machine. The options are worked
 * out once, and then serve the board, the file names and the seat. set_up() expects that
 * KeptMemories has already loaded the files, since it asks which of them were found. It prepares
 * the EEPROM before the seat and touches the memories near the end, so that play starts with them
 * mapped.
 */
#include <cstdio>

#include "app/hikaru_cabinet.h"
#include "app/machine.h"
#include "base/environment.h"
#include "base/files.h"
#include "base/folders.h"
#include "host/render/hikaru/picture.h"
#include "host/run/cards.h"
#include "machine/hikaru/hikaru.h"
#include "options/cabinet_link.h"

namespace ivra {

namespace hikaru {
namespace {

class HikaruMachine : public Machine {
public:
    explicit HikaruMachine(const GameStart& start)
        : game_(start.game), options_(options_for(start)), board_(start.game, options_) {}

    Board& board() override { return board_; }
    std::unique_ptr<BoardPicture> picture(const Host& host) override {
        // The lambda refers to `host`, so `host` must outlive whatever holds the lambda.
        const auto is_held = [&](uint32_t key) { return host.keyboard.is_held(key); };
        return std::make_unique<Picture>(picture_options(game_.name, is_held));
    }
    std::string kept_file(const std::string& folder, const std::string& memory) const override {
        return options_.kept_file(folder, memory);
    }
    void set_up(const KeptMemories& kept, const std::string& folder, const Host& host) override {
        tell_clock(kept_file(folder, "clock"), kept.was_loaded("clock"));
        set_up_cabinet(!kept.was_loaded("mie_eeprom"));
        // An empty path for "nvram" means that the game's settings are not saved. set_up_seat()
        // then prints an error instead of leaving the seat for a later restart.
        set_up_seat(board_, game_, options_.link, !kept_file(folder, "nvram").empty());
        // When keeps() is false, finish() returns false too, and run_machine() would refuse to
        // start the game again. The board is therefore told to restart without that help.
        if (!kept.keeps()) board_.restart_by_itself();
        touch_memories();
        hand_out_card(board_.card_reader(), path_join(folder, "cards"), host.choices.settings(), game_.name);
    }
    void ended() override {
        if (writes_dumps_) write_dumps();
    }

private:
    static Options options_for(const GameStart& start) {
        Options options = read_options(start.options.verbose);
        options.link = choose_link(read_net_link_settings(start.host.choices.settings()), start.game);
        return options;
    }

    void tell_clock(const std::string& path, bool was_loaded) const {
        if (path.empty()) return;
        if (was_loaded)
            std::printf("AICA: clock file '%s': %d s ahead of the host\n", path.c_str(), board_.clock_lead());
        else
            std::printf("AICA: clock file '%s' not found: the time of the host\n", path.c_str());
    }

    void set_up_cabinet(bool is_new) {
        // Works on a copy of the EEPROM: filled from the board, edited, then given back in one
        // piece by restore_memory().
        std::array<uint8_t, MieEeprom::extent> eeprom;
        for (const KeptMemory& memory : board_.kept_memories()) {
            if (memory.name == "mie_eeprom") std::ranges::copy(memory.bytes, eeprom.begin());
        }
        if (is_new) set_up_new_cabinet(eeprom, game_);
        set_up_link(eeprom, game_, options_.link);
        board_.restore_memory({"mie_eeprom", eeprom});
    }

    // Reads every page of the board's memories, so that the operating system maps them now. Otherwise the
    // first save state would hold up the game.
    void touch_memories() const {
        constexpr size_t page = 4096;
        // `volatile` makes the compiler keep the reads, whose values nobody uses. One byte per
        // page is enough: a memory of 10000 bytes is read at 0, 4096 and 8192.
        volatile uint8_t seen = 0;
        for (const Hikaru::NamedMemory& memory : board_.memories())
            for (size_t at = 0; at < memory.bytes.size(); at += page) seen = memory.bytes[at];
        static_cast<void>(seen);
    }

    // Writes the board's memories into the current folder.
    void write_dumps() const {
        for (const Hikaru::NamedMemory& memory : board_.memories())
            write_file_replacing(game_.name + "-" + memory.name + ".bin", memory.bytes);
        if (const auto network_board = board_.network_board_state(); !network_board.empty())
            write_file_replacing(game_.name + "-netbd.bin", network_board);
    }

    // A reference, so the Game passed in GameStart must outlive this machine.
    const Game& game_;
    // Must stay declared before `board_`, which is built from it.
    const Options options_;
    const bool writes_dumps_ = env_flag("IVRA_DUMPS");
    Hikaru board_;
};

}  // namespace
}  // namespace hikaru

std::unique_ptr<Machine> make_hikaru(const GameStart& start) {
    if (!Hikaru::can_run(start.game)) return nullptr;
    return std::make_unique<hikaru::HikaruMachine>(start);
}

}  // namespace ivra
