// The interface between an emulated board and the rest of Ivra. There are no callbacks: the board gets its
// inputs with each frame, and the caller fetches the results afterwards.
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
    bool previous_is_contested = false;       // two cabinets claim to be the previous cabinet
    // The previous cabinet's number if this cabinet wrongly has the same number, and otherwise 0. Cabinets
    // with the same number cannot play together.
    uint8_t shared_number = 0;
    bool next_connected = false;
};

// A frame's picture before it is drawn. Each kind of board has its own type. A board never changes a scene
// that it has returned.
struct BoardScene {
    virtual ~BoardScene() = default;
};

// Pictures that the screen keeps from frame to frame, and that are saved in the board's states. Boards with
// such pictures derive their own struct from this.
struct ScreenPictures {
    virtual ~ScreenPictures() = default;
};

// Memory that Ivra saves between runs, such as an EEPROM or battery-backed RAM.
struct KeptMemory {
    std::string_view name;
    std::span<const uint8_t> bytes;  // valid until the next frame; empty if there is nothing to save yet
};

// All calls come from the main thread, between frames.
class Board {
public:
    virtual ~Board() = default;

    virtual const std::string& game_name() const = 0;
    virtual uint32_t frame_count() const = 0;
    virtual void run_frame(const FrameInputs& inputs) = 0;
    virtual int64_t frame_period() const = 0;  // the latest frame's length in nanoseconds
    virtual bool wants_restart() const { return false; }

    virtual std::shared_ptr<const BoardScene> scene() const = 0;  // the latest frame's picture

    // The latest frame's sound as interleaved stereo samples. Output 0 is the main sound. Output 1 is for
    // additional speakers or shakers.
    virtual const std::vector<int16_t>& sound_samples(uint8_t output) const = 0;
    virtual uint32_t sound_rate() const { return 44100; }  // stereo samples per second

    // One bit for each output. Output 1 is bit 7 of the first byte.
    virtual std::span<const uint8_t> outputs() const { return {}; }
    virtual std::span<const uint8_t> output_levels() const { return {}; }  // one per output, from 0 to 255
    virtual std::optional<int> wheel_force() const { return {}; }          // -63 to 63
    // The force that the game requests from its drive board, -63 to 63. Gamepads vibrate when it changes
    // suddenly. The drive board's own program decides how strongly the wheel really turns: see wheel_force().
    virtual std::optional<int> commanded_force() const { return {}; }
    virtual std::optional<std::pair<uint16_t, uint16_t>> rumble() const { return {}; }
    virtual LinkStatus link_status() const { return {}; }
    // The link settings that the board was started with. Empty if the board cannot link cabinets. If
    // NetLinkSettings::cabinet is 0, the game uses the cabinet number that was set in the game itself.
    virtual std::optional<NetLinkSettings> link_settings() const { return {}; }
    virtual CardReader* card_reader() { return nullptr; }

    virtual std::vector<KeptMemory> kept_memories() const { return {}; }
    // Returns false and changes nothing if the board has no such memory or cannot use these bytes.
    virtual bool restore_memory(const KeptMemory&) { return false; }
    // True if the game has saved a setting that Ivra does not support. Such a setting would end every later
    // run, so the caller must restore the memory files from before this run.
    virtual bool should_revert_memories() const { return false; }

    // Saves or loads the board's state, including any pictures that the screen keeps. If that fails, prints
    // an error line, returns false and leaves the board unchanged.
    virtual bool save_state(StateFile& file, const ScreenPictures* pictures) = 0;
    virtual bool load_state(StateFile& file, std::unique_ptr<ScreenPictures>* pictures) = 0;
    virtual size_t state_size() const { return 1 << 20; }  // the approximate size of a state in bytes
};

// Outputs are numbered from 1. If the board does not report an output, output_on() returns false, and
// output_level() returns 255.
bool output_on(std::span<const uint8_t> outputs, uint32_t number);
uint8_t output_level(std::span<const uint8_t> levels, uint32_t number);
// Reads eight outputs as one number, with output `first` as its lowest bit.
uint8_t output_byte(std::span<const uint8_t> outputs, uint32_t first);

}  // namespace ivra
