// One mouse or light gun by itself. The window system joins all of them into one pointer.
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
    uint8_t number = 0;  // 0 across, 1 down; or the button: left, middle, right, side, extra
    double value = 0;    // steps that it moved; its place, 0 to 1; or 1 for a button that went down
};

class RawMouse {
public:
    static constexpr size_t button_count = 5;

    // How it stands, which events alone do not tell after some were lost.
    struct Status {
        struct Axis {
            int32_t place = 0, low = 0, high = 0;  // without a range: it only moves
        };
        std::array<Axis, 2> axes;
        std::array<bool, button_count> buttons{};
    };
    // What the system does besides sending events.
    struct System {
        std::function<Status()> status;
        std::function<void(bool moves)> move_pointer;
    };

    // None when the system refuses.
    static std::unique_ptr<RawMouse> open(const std::string& node);
    RawMouse(Descriptor events, System system) : events_(std::move(events)), system_(std::move(system)) {}

    // What happened since the last call; first of all how it stands. Never waits. Nothing when it was
    // unplugged.
    std::optional<std::vector<MouseEvent>> read();

    // Whether the system's pointer follows it too.
    void move_pointer(bool moves) const { system_.move_pointer(moves); }

private:
    void add_status(std::vector<MouseEvent>& events);

    const Descriptor events_;
    const System system_;
    Status status_;
    bool is_known_ = false;  // how it stands
    bool has_lost_ = false;  // events, up to the end of those that came together
};

}  // namespace ivra
