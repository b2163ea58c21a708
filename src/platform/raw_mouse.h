// Reads a single mouse or light gun. The window system would combine all of them into one pointer.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/descriptor.h"

namespace ivra {

struct MouseEvent {
    enum class Kind : uint8_t { Moved, Placed, Button };
    Kind kind = Kind::Button;
    // Axes: 0 across, 1 down. Buttons: 0 left, 1 middle, 2 right, 3 side, 4 extra.
    uint8_t number = 0;
    double value = 0;  // Moved: steps. Placed: a position from 0 to 1. Button: 1 if pressed, else 0
};

class RawMouse {
public:
    static constexpr size_t button_count = 5;

    // The current positions and buttons. They are read at the start and after lost events, since events only
    // report changes.
    struct Status {
        struct Axis {
            int32_t place = 0, low = 0, high = 0;  // low = high if the device only reports movement
        };
        std::array<Axis, 2> axes;
        std::array<bool, button_count> buttons{};
    };
    // The operating system's functions for this mouse. Tests replace them.
    struct System {
        std::function<Status()> status;
        std::function<void(bool moves)> move_pointer;
    };

    // Null if the mouse cannot be opened.
    static std::unique_ptr<RawMouse> open(const std::string& node);
    RawMouse(Descriptor events, System system) : events_(std::move(events)), system_(std::move(system)) {}

    // Returns the events since the last call. The first call begins with the current status. Never blocks.
    // Returns an empty optional if the mouse was unplugged.
    std::optional<std::vector<MouseEvent>> read();

    // Sets whether the mouse also moves the system's pointer.
    void move_pointer(bool moves) const { system_.move_pointer(moves); }

private:
    void add_status(std::vector<MouseEvent>& events);

    const Descriptor events_;
    const System system_;
    Status status_;
    bool is_known_ = false;  // `status_` has been read
    bool has_lost_ = false;  // events were lost, so the rest of this report is ignored
};

}  // namespace ivra
