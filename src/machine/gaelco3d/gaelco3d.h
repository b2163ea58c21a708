// The Gaelco 3D board: a main processor that runs the game, a TMS32031 that computes the picture, a sound
// board, and the cabinet around them.
//
//   main processor ─┬─ registers ─── sound board, link to other cabinets, EEPROM, cabinet
//                   ├─ palette ───── video
//                   └─ shared RAM ── TMS32031 ── video
//
// The processors run in turn, each 200 times per frame. The sound board's processor has its own thread. The
// memory maps are in main_processor.h, geometry.h and sound_board.h.
//
//     if (!Gaelco3d::can_run(game)) return;  // prints why not
//     Gaelco3d board(game, {});              // `game` must outlive the board
//     board.restore_memory(...);             // what board.kept_memories() returned in an earlier run
//     board.run_frame(inputs);
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "library/game.h"
#include "machine/board.h"
#include "machine/gaelco3d/access_log.h"
#include "machine/gaelco3d/cabinet.h"
#include "machine/gaelco3d/geometry.h"
#include "machine/gaelco3d/kind.h"
#include "machine/gaelco3d/learned_ranges.h"
#include "machine/gaelco3d/link.h"
#include "machine/gaelco3d/main_processor.h"
#include "machine/gaelco3d/ram.h"
#include "machine/gaelco3d/rom_images.h"
#include "machine/gaelco3d/seat.h"
#include "machine/gaelco3d/sound_board.h"
#include "machine/gaelco3d/video/video.h"
#include "machine/gaelco3d/wheel_motor.h"
#include "machine/gaelco3d/widescreen/widescreen.h"
#include "machine/host_times.h"
#include "options/net_link_settings.h"

namespace ivra {

namespace gaelco3d {
struct Options {
    bool verbose = false;         // logs accesses to addresses that the board does not have
    bool skip_idle_loops = true;  // skips the idle loops of all programs
    bool keep_ranges = false;     // keeps the ranges that a game has learned for its analog controls
    double woofer_cutoff = 120;   // Hz
    NetLinkSettings link = {};
    bool statistics = false;  // measures how much time each part takes on this computer
};

struct TimedParts {
    enum Part : uint8_t { Main, Geometry, Kicks, Sound, Picture, Rest, Count };
    static constexpr std::array<const char*, Count> names = {"main",  "geometry", "kicks",
                                                             "sound", "picture",  "rest"};
};
}  // namespace gaelco3d

class Gaelco3d : public Board {
public:
    // Prints an error line and returns false if the game lacks its main program or the TMS32031's boot code.
    static bool can_run(const Game& game);

    Gaelco3d(const Game& game, const gaelco3d::Options& options);

    const std::string& game_name() const override { return game_.name; }
    uint32_t frame_count() const override { return frame_count_; }
    void run_frame(const FrameInputs& inputs) override;
    int64_t frame_period() const override { return gaelco3d::frame_nanoseconds; }

    std::shared_ptr<const BoardScene> scene() const override { return video_.scene(); }
    const std::vector<int16_t>& sound_samples(uint8_t output) const override {
        return output == 0 ? sound_.main_samples() : sound_.second_samples();
    }
    uint32_t sound_rate() const override { return gaelco3d::SoundBoard::sample_rate; }

    std::span<const uint8_t> outputs() const override { return cabinet_.outputs(); }
    std::optional<int> wheel_force() const override;
    std::optional<std::pair<uint16_t, uint16_t>> rumble() const override;
    LinkStatus link_status() const override { return link_.status(); }
    std::optional<NetLinkSettings> link_settings() const override { return link_settings_; }

    const HostTimes<gaelco3d::TimedParts>& part_times() const { return times_; }

    // "kept" is the EEPROM. "calibration" holds the ranges that a driving game has learned for its controls.
    std::vector<KeptMemory> kept_memories() const override;
    bool restore_memory(const KeptMemory& memory) override;
    // Writes the seat into the EEPROM. The seat is this cabinet's number among the linked cabinets.
    void write_seat(const NetLinkSettings& link);

    // --- state.cpp
    bool save_state(StateFile& file, const ScreenPictures* pictures) override;
    bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) override;
    size_t state_size() const override { return 3 << 20; }

private:
    void run_slice();
    bool list_state(StateFile& state);

    const Game& game_;
    const gaelco3d::Kind& kind_;
    gaelco3d::AccessLog log_;

    gaelco3d::RomImages roms_;
    gaelco3d::Widescreen widescreen_;
    gaelco3d::Ram shared_ram_;
    gaelco3d::Video video_;
    gaelco3d::Geometry geometry_;
    gaelco3d::SoundBoard sound_;
    NetLinkSettings link_settings_;
    gaelco3d::LinkPort link_;
    gaelco3d::Cabinet cabinet_;
    gaelco3d::WheelMotor wheel_;
    std::optional<gaelco3d::LearnedRanges> ranges_;
    gaelco3d::MainProcessor main_;

    uint32_t frame_count_ = 0;
    uint64_t slices_ = 0;
    HostTimes<gaelco3d::TimedParts> times_;
};

}  // namespace ivra
