/*
 * Wraps the Gaelco 3D board as a Machine, so that the common launch code can run it without
 * knowing the board. The constructor works out the link and the board options from the GameStart.
 * Later, set_up() writes the seat, once the kept memories have been loaded.
 */
#include "app/machine.h"
#include "base/folders.h"
#include "host/render/gaelco3d/picture.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "options/cabinet_link.h"

namespace ivra {

namespace {

class Gaelco3dMachine : public Machine {
public:
    explicit Gaelco3dMachine(const GameStart& start)
        : link_(choose_link(read_net_link_settings(start.host.choices.settings()), start.game)),
          board_(start.game, options_for(start)) {}

    Board& board() override { return board_; }
    std::unique_ptr<BoardPicture> picture(const Host&) override {
        return std::make_unique<gaelco3d::Picture>();
    }
    uint32_t picture_columns() const override { return gaelco3d::picture_columns; }
    std::string kept_file(const std::string& folder, const std::string& memory) const override {
        return path_join(folder, memory + ".bin");
    }

    void set_up(const KeptMemories&, const std::string&, const Host&) override { board_.write_seat(link_); }

private:
    gaelco3d::Options options_for(const GameStart& start) const {
        const Settings& settings = start.host.choices.settings();
        const Game& game = start.game;
        return {.verbose = start.options.verbose,
                .keep_ranges = game.learns_range && player_settings(settings, game.name).keep_calibration,
                .woofer_cutoff = start.sound.woofer_cutoff,
                .link = link_};
    }

    // Must stay declared before `board_`. Members are initialized in this order, and options_for()
    // reads `link_` while `board_` is being built.
    const NetLinkSettings link_;
    Gaelco3d board_;
};

}  // namespace

std::unique_ptr<Machine> make_gaelco3d(const GameStart& start) {
    // A null result tells the caller that this game can't run here, and run_machine() turns it
    // into NotStarted.
    if (!Gaelco3d::can_run(start.game)) return nullptr;
    return std::make_unique<Gaelco3dMachine>(start);
}

}  // namespace ivra
