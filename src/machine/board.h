// What the rest of Ivra sees of an emulated board. A board never calls back: its inputs come with each frame,
// and its results are fetched afterwards.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "machine/frame_inputs.h"
#include "options/net_link_settings.h"

namespace ivra {

class CardReader;
class StateFile;

// The state of a cabinet's link to other cabinets.
struct LinkStatus {
    bool wanted = false;
    bool open = false;  // false: this cabinet's cable is looped back
    bool failed = false;
    bool previous_connected = false;
    bool previous_runs_another_game = false;  // now or in the last two seconds
    bool previous_is_contested = false;       // two cabinets connect here and keep replacing each other
    // The number that this cabinet and the previous cabinet have in common, or 0 if their numbers differ.
    // Cabinets with the same number play alone.
    uint8_t shared_number = 0;
    bool next_connected = false;
};

// A frame's picture before it is drawn. Each kind of board has its own type. A board never changes a scene
// that it has returned.
struct BoardScene {
    virtual ~BoardScene() = default;
};

// Pictures that the screen keeps from frame to frame, and that are saved in the board's states. Each kind of
// board that needs them has its own type.
struct ScreenPictures {
    virtual ~ScreenPictures() = default;
};

// A memory that is kept between runs: an EEPROM or battery-backed RAM.
struct KeptMemory {
    std::string_view name;
    std::span<const uint8_t> bytes;  // valid until the board's next frame; empty: nothing to keep yet
};

// All calls come from the main thread, between frames.
class Board {
public:
    virtual ~Board() = default;

    virtual const std::string& game_name() const = 0;
    virtual uint32_t frame_count() const = 0;
    virtual void run_frame(const FrameInputs& inputs) = 0;
    virtual int64_t frame_period() const = 0;  // nanoseconds that the latest frame lasted
    virtual bool wants_restart() const { return false; }

    virtual std::shared_ptr<const BoardScene> scene() const = 0;  // of the latest frame

    // The latest frame's sound, interleaved stereo. Output 0 is the main sound, output 1 the second one.
    virtual const std::vector<int16_t>& sound_samples(uint8_t output) const = 0;
    virtual uint32_t sound_rate() const { return 44100; }  // pairs a second

    // One bit for each output. Output 1 is bit 7 of the first byte.
    virtual std::span<const uint8_t> outputs() const { return {}; }
    virtual std::span<const uint8_t> output_levels() const { return {}; }  // 0 to 255 each
    virtual std::optional<int> wheel_force() const { return {}; }          // -63 to 63
    // The force that the game asks of its drive board, -63 to 63. Pads jolt with this force even if the drive
    // board's own program turns the wheel.
    virtual std::optional<int> commanded_force() const { return {}; }
    virtual std::optional<std::pair<uint16_t, uint16_t>> rumble() const { return {}; }
    virtual LinkStatus link_status() const { return {}; }
    // The link settings that the board was started with. Empty if the board cannot link cabinets. If the
    // cabinet number in these settings is 0, the game uses the number from its own settings.
    virtual std::optional<NetLinkSettings> link_settings() const { return {}; }
    virtual CardReader* card_reader() { return nullptr; }

    virtual std::vector<KeptMemory> kept_memories() const { return {}; }
    // False, with nothing changed, if the board has no such memory or cannot use these bytes.
    virtual bool restore_memory(const KeptMemory&) { return false; }
    // True if the game has saved a setting that Ivra does not support. Ivra would then fail at every start,
    // so the files of all memories must be restored as they were before this run.
    virtual bool should_revert_memories() const { return false; }

    // Saves or loads the board's state, with the pictures that the screen keeps, if any. Prints an error line
    // and returns false if that fails; the board is then unchanged.
    virtual bool save_state(StateFile& file, const ScreenPictures* pictures) = 0;
    virtual bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) = 0;
    virtual size_t state_size() const { return 1 << 20; }  // bytes to reserve for a state, roughly
};

// Outputs are counted from 1. If the board does not report an output, it counts as off, and its level as 255.
bool output_on(std::span<const uint8_t> outputs, uint32_t number);
uint8_t output_level(std::span<const uint8_t> levels, uint32_t number);
// Reads eight outputs as one number, with output `first` as its lowest bit.
uint8_t output_byte(std::span<const uint8_t> outputs, uint32_t first);

}  // namespace ivra
