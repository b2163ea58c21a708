/*
 * Connects the Rollext board to the interface that the app runs every board through. Options from
 * the player's settings and the environment are fixed when the board is built. The cabinet is
 * chosen later, in set_up(), when the kept memories are already loaded. After the run, ended() can
 * print the processors and write the memories to files.
 */
#include <cstdio>

#include "app/machine.h"
#include "base/environment.h"
#include "base/files.h"
#include "base/folders.h"
#include "host/render/rollext/picture.h"
#include "machine/rollext/rollext.h"

namespace ivra {

namespace {

class RollextMachine : public Machine {
public:
    explicit RollextMachine(const GameStart& start)
        : game_(start.game), verbose_(start.options.verbose), board_(start.game, options_for(start)) {
        std::fprintf(stderr, "rollext: XPT1 and XPT3 of the link: not emulated yet, no request\n");
    }

    Board& board() override { return board_; }
    std::unique_ptr<BoardPicture> picture(const Host&) override {
        return std::make_unique<rollext::Picture>();
    }
    uint32_t picture_columns() const override { return rollext::picture_columns; }
    std::string kept_file(const std::string& folder, const std::string& memory) const override {
        // Adds an extension that the base class leaves out: a memory named "ram" is kept in
        // "ram.bin".
        return path_join(folder, memory + ".bin");
    }

    void set_up(const KeptMemories&, const std::string&, const Host&) override { board_.choose_cabinet(); }
    void ended() override {
        if (verbose_) board_.print_processors();
        // The processors are printed for a verbose run even without this variable, which controls
        // only the memory files.
        if (!env_flag("IVRA_DUMPS")) return;
        // The names have no folder in front, so the files go to the current folder. A file that
        // can't be written is logged, and the loop goes on with the next memory.
        for (const Rollext::NamedMemory& memory : board_.memories())
            write_file_replacing(game_.name + "-" + memory.name + ".bin", memory.bytes);
    }

private:
    // Static, because the constructor calls it while the object's members are still being set up.
    static rollext::Options options_for(const GameStart& start) {
        const Game& game = start.game;
        const auto player = player_settings(start.host.choices.settings(), game.name);
        return {.verbose = start.options.verbose,
                .keep_range = game.learns_range && player.keep_calibration,
                .print_outputs = env_flag("IVRA_ROLLEXT_OUTPUTS"),
                .picture_trace = env_text("IVRA_D3PLUS_DUMP"),
                .sound_trace = env_text("IVRA_SOUND_DUMP"),
                .picture_prefix = env_text("IVRA_D3PLUS_FRAMES")};
    }

    // A reference that ended() still reads after the run, so the Game must outlive this object.
    const Game& game_;
    const bool verbose_;
    Rollext board_;
};

}  // namespace

std::unique_ptr<Machine> make_rollext(const GameStart& start) {
    if (!Rollext::can_run(start.game)) return nullptr;
    return std::make_unique<RollextMachine>(start);
}

}  // namespace ivra
