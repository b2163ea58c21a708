// The Rolling Extreme board. The processors of its TMS320C82 run the whole game. A 3D chip draws the
// pictures, and a latch outputs the sound.
//
//   TMS320C82 ─┬─ RAM, program and flash ROM     mapped into it
//              └─ bus ─┬─ 3D chip (d3plus) ───── picture
//                      ├─ sound latch ────────── filters
//                      └─ EEPROM, cabinet
//
// The board runs the TMS320C82 until the next sound sample is due. It then takes the sample from the latch,
// and requests the packet transfer (XPT2) that fills the latch again.
//
//     if (!Rollext::can_run(game)) return;  // prints why not
//     Rollext board(game, {});              // switched on; the game must outlive it
//     board.restore_memory(...);            // one of the last run's kept_memories()
//     board.run_frame(inputs);
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "base/zeroed_memory.h"
#include "library/game.h"
#include "machine/board.h"
#include "machine/chips/c82/c82.h"
#include "machine/host_times.h"
#include "machine/rollext/bus.h"
#include "machine/rollext/cabinet.h"
#include "machine/rollext/d3plus.h"
#include "machine/rollext/learned_range.h"
#include "machine/rollext/sound_output.h"
#include "machine/rollext/trace.h"

namespace ivra {

namespace rollext {
struct Options {
    bool verbose = false;
    bool keep_range = false;          // keeps the range that a game has learned for its wheel
    bool print_outputs = false;       // prints the outputs when they change
    std::string picture_trace = {};   // the picture trace's file; empty: no trace
    std::string sound_trace = {};     // the sound trace's file; empty: no trace
    std::string picture_prefix = {};  // how the file names of the chip's pictures begin; empty: no files
    bool statistics = false;          // measures how long this computer spends on each part of the board
};

struct TimedParts {
    enum Part : uint8_t { Chip, Sound, Picture, Rest, Count };
    static constexpr std::array<const char*, Count> names = {"chip", "sound", "picture", "rest"};
};
}  // namespace rollext

class Rollext : public Board {
public:
    // Prints an error line and returns false if the game has no program.
    static bool can_run(const Game& game);

    Rollext(const Game& game, const rollext::Options& options);

    const std::string& game_name() const override { return game_.name; }
    uint32_t frame_count() const override { return static_cast<uint32_t>(chip_.time() / frame_cycles); }
    void run_frame(const FrameInputs& inputs) override;
    int64_t frame_period() const override { return 17'480'000; }

    std::shared_ptr<const BoardScene> scene() const override { return d3plus_.scene(); }
    const std::vector<int16_t>& sound_samples(uint8_t output) const override {
        return output == 0 ? sound_.speakers() : sound_.woofers();
    }
    uint32_t sound_rate() const override { return static_cast<uint32_t>(sample_rate); }

    std::span<const uint8_t> outputs() const override { return cabinet_.outputs(); }
    std::optional<int> wheel_force() const override { return cabinet_.wheel_force(); }
    std::optional<std::pair<uint16_t, uint16_t>> rumble() const override { return cabinet_.rumble(); }

    const HostTimes<rollext::TimedParts>& part_times() const { return times_; }

    // "kept" is the EEPROM. "calibration" holds the range that the game has learned for its wheel.
    std::vector<KeptMemory> kept_memories() const override;
    bool restore_memory(const KeptMemory& memory) override;
    // Writes the player's choice of cabinet into the EEPROM.
    void choose_cabinet();

    // For debugging.
    struct NamedMemory {
        std::string name;
        std::span<const uint8_t> bytes;
    };
    std::vector<NamedMemory> memories() const;
    C82& chip() { return chip_; }
    void print_processors();  // prints the master processor's PC and the parallel processors' errors

    // --- state.cpp
    bool save_state(StateFile& file, const ScreenPictures* pictures) override;
    bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) override;
    size_t state_size() const override { return 18 << 20; }

private:
    static constexpr uint64_t frame_cycles = 1'048'800;
    static constexpr uint64_t sample_cycles = 4096;  // in thirds of a cycle
    static constexpr double sample_rate = C82::clock_hz * 3.0 / sample_cycles;

    uint64_t next_sample() const;
    void take_sample();
    void trace_frame();
    void print_outputs();
    bool list_state(StateFile& state);

    const Game& game_;
    const bool tells_outputs_;
    const rollext::Trace picture_trace_, sound_trace_;

    const std::vector<uint8_t> program_, flash_;
    ZeroedVector<uint8_t> ram_ = ZeroedVector<uint8_t>(16 << 20);
    rollext::Cabinet cabinet_;
    rollext::D3plus d3plus_;
    rollext::Bus bus_;
    C82 chip_;
    rollext::SoundOutput sound_;
    std::optional<rollext::LearnedRange> range_;

    std::pair<unsigned, int> told_outputs_;
    HostTimes<rollext::TimedParts> times_;
};

}  // namespace ivra
