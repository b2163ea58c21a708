#include "host/input/devices/joystick.h"

#include <SDL3/SDL_error.h>

#include <algorithm>
#include <cstdio>

#include "host/input/devices/known_wheels.h"
#include "host/input/devices/name.h"

namespace ivra {

namespace {

// SDL's bit for each direction of a hat.
constexpr std::pair<uint8_t, Binding::Part> hat_bits[] = {{SDL_HAT_UP, Binding::Part::HatUp},
                                                          {SDL_HAT_RIGHT, Binding::Part::HatRight},
                                                          {SDL_HAT_DOWN, Binding::Part::HatDown},
                                                          {SDL_HAT_LEFT, Binding::Part::HatLeft}};

constexpr int half_pushed = 0x3fff;
constexpr int off_middle = 0x1000;  // an untouched stick may stand this far from the middle

// Until an axis reports its position, SDL returns the middle or an end of its range. Any other value is the
// axis's real position.
bool really_stands_at(int16_t found) {
    return std::abs(found) > off_middle && std::abs(found) < 0x7fff;
}

// Returns the axis's resting position if it is a pedal of a known wheel. Empty for all other axes.
std::optional<int16_t> known_rest(const WheelParts& parts, size_t axis) {
    for (const auto& part : parts) {
        if (!part || part->number != axis) continue;
        if (part->part == Binding::Part::Axis) return -0x8000;
        if (part->part == Binding::Part::InvertedAxis) return 0x7fff;
    }
    return {};
}

}  // namespace

PluggedDevice plugged_device(SDL_JoystickID id, const char* name) {
    char guid[33];
    SDL_GUIDToString(SDL_GetJoystickGUIDForID(id), guid, sizeof guid);
    const char* const told_path = SDL_GetJoystickPathForID(id);
    const std::string path = told_path ? told_path : "";
    // Null if the device is not open. Its buttons and serial number are then unknown.
    SDL_Joystick* const open = SDL_GetJoystickFromID(id);
    const std::string serial = serial_name(SDL_GetJoystickVendorForID(id), SDL_GetJoystickProductForID(id),
                                           SDL_GetJoystickSerial(open));
    return {.id = id,
            .guid = guid,
            .path = path,
            .name = device_name(name),
            .lasting_name = serial.empty() ? lasting_device_path(path) : serial,
            .has_buttons = SDL_GetNumJoystickButtons(open) > 1};
}

std::unique_ptr<Joystick> Joystick::open(SDL_JoystickID id, AxisRests& rests, OpenWheelMotor open_motor) {
    SDL_Joystick* const handle = SDL_OpenJoystick(id);
    if (!handle) {
        std::fprintf(stderr, "ERROR: joystick %u: %s\n", id, SDL_GetError());
        return {};
    }
    PluggedDevice device = plugged_device(id, SDL_GetJoystickName(handle));
    return std::unique_ptr<Joystick>(new Joystick(handle, std::move(device), rests, std::move(open_motor)));
}

Joystick::Joystick(SDL_Joystick* handle, PluggedDevice device, AxisRests& rests, OpenWheelMotor open_motor)
    : handle_(handle), device_(std::move(device)), rests_(rests), open_motor_(std::move(open_motor)) {
    const int axes = std::max(SDL_GetNumJoystickAxes(handle), 0);
    const int buttons = std::max(SDL_GetNumJoystickButtons(handle), 0);
    const int hats = std::max(SDL_GetNumJoystickHats(handle), 0);
    state_.guid = device_.guid;
    state_.wheel_parts = known_wheel_parts(SDL_GetJoystickVendor(handle), SDL_GetJoystickProduct(handle));
    state_.axes.resize(axes);
    rests_.resize(axes);
    for (int axis = 0; axis < axes; ++axis) {
        const int16_t found = SDL_GetJoystickAxis(handle, axis);
        const auto known = known_rest(state_.wheel_parts, axis);
        if (known) rests_[axis] = {.value = *known};
        axes_.push_back(found);
        starts_.push_back(known ? Start{*known} : first_start(axis, found));
    }
    for (int button = 0; button < buttons; ++button)
        button_event(static_cast<uint8_t>(button), SDL_GetJoystickButton(handle, button));
    for (int hat = 0; hat < hats; ++hat)
        hat_event(static_cast<uint8_t>(hat), SDL_GetJoystickHat(handle, hat));
    ignore_held();
    std::printf("joystick: '%s' plugged, %s at %s, %d axes, %d buttons, %d hats\n", device_.name.c_str(),
                device_.guid.c_str(), device_.path.c_str(), axes, buttons, hats);
}

// Also checks `starts_`, because `rests_` is wrong for a stick that the player was already pushing when Ivra
// first saw it move.
bool Joystick::rests_in_middle(size_t axis) const {
    const int rest = rests_[axis] ? rests_[axis]->value : 0;
    return std::abs(rest) <= half_pushed || std::abs(starts_[axis].place) <= off_middle;
}

void Joystick::axis_event(uint8_t axis, int16_t value) {
    if (axis >= state_.axes.size()) return;
    auto& known = state_.axes[axis];
    if (!known && value == axes_[axis]) return;  // SDL's first event only repeats the starting value
    find_start(axis, value);
    if (!rests_[axis]) rests_[axis] = {.value = first_rest(axis, value), .is_pedal = is_pedal(axis, value)};
    const AxisRest& rest = *rests_[axis];
    if (!known) known = {.value = rest.value, .rest = rest.value, .is_pedal = rest.is_pedal};
    known->value = is_away_ ? towards_rest(known->value, known->rest, value) : value;
    axes_[axis] = value;
}

// Guesses the resting value of an unknown device's axis from its first report. The guess is wrong if the
// player is pressing the pedal.
int16_t Joystick::first_rest(uint8_t axis, int16_t first_value) const {
    const int16_t found = axes_[axis];
    const bool is_moved = really_stands_at(found);
    if (is_moved && axis == 0 && is_wheel() && device_.has_buttons) return 0;  // the wheel was not centred
    if (first_value > half_pushed) return 0x7fff;
    if (first_value < -half_pushed) return -0x8000;
    if (std::abs(first_value) <= off_middle) return first_value;
    // An axis that has been moved is probably a half-pressed pedal. Assume that it rests at the low end. If
    // its binding is inverted, pedal_travel() assumes the high end instead.
    return is_moved ? -0x8000 : found;
}

// True if the axis stood at one end before it first moved, and the device is not a usual wheel or stick. If
// the axis stood anywhere else, it may be a wheel that was not centred.
bool Joystick::is_pedal(uint8_t axis, int16_t first_value) const {
    if (device_.has_buttons) return false;
    // An axis moves in small steps. After a jump, `found` was not the axis's real position.
    const int16_t found = axes_[axis];
    const bool has_jumped = std::abs(first_value - found) > half_pushed;
    return std::abs(has_jumped ? first_value : found) > 0x7fff - off_middle;
}

Joystick::Start Joystick::start_at(int16_t place) {
    return std::abs(place) > half_pushed ? Start{place, place} : Start{place};
}

// Returns the position from which push_of() measures.
Joystick::Start Joystick::first_start(size_t axis, int16_t found) const {
    if (steers(axis)) return {0};
    const bool has_pedals = is_wheel() || !device_.has_buttons;
    if (!rests_[axis] && has_pedals && really_stands_at(found)) return {found};  // a pressed pedal
    // If the player is already pushing the axis, its resting position may be known from an earlier game.
    const bool is_moved = std::abs(found) > (is_wheel() ? off_middle : half_pushed);
    const int16_t place = is_moved && rests_[axis] ? rests_[axis]->value : found;
    return std::abs(found - place) > half_pushed ? Start{place} : start_at(place);
}

// Updates the position from which push_of() measures. An axis that is first seen at one end of its range may
// be a released pedal, or a stick that the player is holding to one side. The next values show which: a stick
// stops in the middle, but a pedal can move on to the other end.
void Joystick::find_start(uint8_t axis, int16_t value) {
    Start& start = starts_[axis];
    if (!rests_[axis] && !steers(axis)) {
        // This is the axis's first report. Until now, SDL may not have known its real position.
        if (start.unclear_end || (is_wheel() && !really_stands_at(axes_[axis]))) start = start_at(value);
        return;
    }
    const bool was_beyond = (axes_[axis] < 0) != (start.place < 0);
    // A stick that swings from one end to the other first looks like a pedal. When it returns to its middle
    // value, it turns out to be a stick.
    if (start.middle == value && was_beyond) start = {value};
    if (!start.unclear_end) return;
    const int16_t end = *start.unclear_end;
    if (start.place != end) {  // the previous value was near the middle
        const bool goes_on = std::abs(value - start.place) > off_middle && (value < 0) != (end < 0);
        start = goes_on ? Start{.place = end, .middle = start.place} : Start{start.place};
    } else if (std::abs(value) <= off_middle) {
        start.place = value;
    } else if (std::abs(value - end) > half_pushed) {
        start.unclear_end.reset();
    }
}

void Joystick::set_away(bool away) {
    is_away_ = away;
    state_.buttons.ignore_presses(away);
    for (size_t axis = 0; !away && axis < axes_.size(); ++axis) {
        if (auto& known = state_.axes[axis]) known->value = axes_[axis];
    }
}

void Joystick::button_event(uint8_t button, bool down) {
    state_.buttons.button_event(button, down);
}

void Joystick::hat_event(uint8_t hat, uint8_t value) {
    for (const auto& [bit, direction] : hat_bits) {
        const uint32_t button = hat_button(hat, direction);
        const bool down = value & bit;
        if (down != state_.buttons.is_down(button)) state_.buttons.button_event(button, down);
    }
}

void Joystick::turn(double force) {
    if (!force_) force_.emplace(open_motor_(handle_.get()), device_.name);
    force_->set(force);
}

}  // namespace ivra
