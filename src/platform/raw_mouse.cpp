#include "platform/raw_mouse.h"

#include <fcntl.h>
#include <linux/input.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <span>
#include <utility>

namespace ivra {

namespace {

constexpr std::array<uint16_t, RawMouse::button_count> button_codes = {BTN_LEFT, BTN_MIDDLE, BTN_RIGHT,
                                                                       BTN_SIDE, BTN_EXTRA};
constexpr std::array<uint16_t, 2> place_codes = {ABS_X, ABS_Y};
constexpr std::array<uint16_t, 2> move_codes = {REL_X, REL_Y};

RawMouse::Status status_of(int number) {
    RawMouse::Status status;
    for (size_t axis = 0; axis < place_codes.size(); ++axis) {
        input_absinfo info{};
        if (::ioctl(number, EVIOCGABS(place_codes[axis]), &info) >= 0)
            status.axes[axis] = {info.value, info.minimum, info.maximum};
    }
    std::array<uint8_t, KEY_CNT / 8> keys{};
    if (::ioctl(number, EVIOCGKEY(keys.size()), keys.data()) >= 0) {
        for (size_t button = 0; button < button_codes.size(); ++button)
            status.buttons[button] = keys[button_codes[button] / 8] >> button_codes[button] % 8 & 1;
    }
    return status;
}

MouseEvent placed(size_t axis, const RawMouse::Status::Axis& range, int32_t place) {
    const double way = static_cast<double>(range.high) - range.low;
    return {MouseEvent::Kind::Placed, static_cast<uint8_t>(axis),
            (static_cast<double>(place) - range.low) / way};
}

template <size_t Count>
std::optional<uint8_t> index_of(const std::array<uint16_t, Count>& codes, uint16_t code) {
    const auto found = std::ranges::find(codes, code);
    if (found == codes.end()) return {};
    return static_cast<uint8_t>(found - codes.begin());
}

std::optional<MouseEvent> mouse_event(const input_event& event, const RawMouse::Status& status) {
    if (event.type == EV_KEY) {
        if (const auto button = index_of(button_codes, event.code))
            return MouseEvent{MouseEvent::Kind::Button, *button, event.value != 0 ? 1.0 : 0.0};
    } else if (event.type == EV_REL) {
        if (const auto axis = index_of(move_codes, event.code))
            return MouseEvent{MouseEvent::Kind::Moved, *axis, static_cast<double>(event.value)};
    } else if (event.type == EV_ABS) {
        const auto axis = index_of(place_codes, event.code);
        if (axis && status.axes[*axis].high > status.axes[*axis].low)
            return placed(*axis, status.axes[*axis], event.value);
    }
    return {};
}

}  // namespace

std::unique_ptr<RawMouse> RawMouse::open(const std::string& node) {
    Descriptor events(::open(node.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    if (!events) return nullptr;
    const int number = events.number();
    return std::make_unique<RawMouse>(
        std::move(events),
        System{.status = [number] { return status_of(number); },
               .move_pointer = [number](bool moves) { ::ioctl(number, EVIOCGRAB, moves ? 0L : 1L); }});
}

std::optional<std::vector<MouseEvent>> RawMouse::read() {
    std::vector<MouseEvent> told;
    if (!std::exchange(is_known_, true)) add_status(told);
    std::array<input_event, 64> events;
    while (true) {
        const ssize_t size = ::read(events_.number(), events.data(), sizeof events);
        if (size < 0 && errno == EINTR) continue;
        if (size < 0 && errno == EAGAIN) return told;
        if (size <= 0) return {};
        for (const input_event& event : std::span(events).first(size / sizeof(input_event))) {
            if (event.type == EV_SYN && event.code == SYN_DROPPED) has_lost_ = true;
            if (!has_lost_) {
                if (const auto known = mouse_event(event, status_)) told.push_back(*known);
            } else if (event.type == EV_SYN && event.code == SYN_REPORT) {
                has_lost_ = false;
                add_status(told);
            }
        }
    }
}

void RawMouse::add_status(std::vector<MouseEvent>& events) {
    status_ = system_.status();
    for (size_t axis = 0; axis < status_.axes.size(); ++axis) {
        const Status::Axis& range = status_.axes[axis];
        if (range.high > range.low) events.push_back(placed(axis, range, range.place));
    }
    for (size_t button = 0; button < button_count; ++button)
        events.push_back(
            {MouseEvent::Kind::Button, static_cast<uint8_t>(button), status_.buttons[button] ? 1.0 : 0.0});
}

}  // namespace ivra
