// An emulated machine as everybody else sees it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace ivra {

// The state of a cabinet's link to other cabinets.
struct LinkStatus {
    bool wanted = false;
    bool open = false;
    bool failed = false;
    bool previous_connected = false;
    bool next_connected = false;
};

// How a run ended, and so what comes next.
enum class RunResult : uint8_t { Quit, FrameLimit, NotStarted, Library, OtherGame, Restart };

// All calls come from the main thread, between frames.
class Board {
public:
    virtual ~Board() = default;

    virtual const std::string& game_name() const = 0;
    virtual uint32_t frame_count() const = 0;
    virtual void run_frame() = 0;
    virtual int64_t frame_period() const = 0;  // nanoseconds of the frame just run
    virtual bool wants_restart() const { return false; }

    virtual bool save_state(const std::string& path) = 0;
    virtual bool load_state(const std::string& path) = 0;

    virtual std::span<const uint8_t> outputs() const = 0;  // a bit each, the first output in bit 7
    virtual std::span<const uint8_t> output_levels() const { return {}; }  // 0 to 255 each

    // Interleaved stereo of the frame just run; output 0 is the main sound, 1 the second.
    virtual const std::vector<int16_t>& sound_samples(uint8_t output) const = 0;

    virtual std::optional<int> wheel_force() const = 0;  // -63 to 63
    virtual std::optional<std::pair<uint16_t, uint16_t>> rumble() const { return {}; }
    virtual LinkStatus link_status() const = 0;
};

// Output n, counted from 1. What a machine does not tell is off, and at full level.
bool output_on(std::span<const uint8_t> outputs, uint32_t number);
uint8_t output_level(std::span<const uint8_t> levels, uint32_t number);

}  // namespace ivra
