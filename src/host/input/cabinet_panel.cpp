/*
 * Turns the devices' states into the cabinet's inputs, one frame at a time. read() first checks
 * which pointers have moved, then works out each control, and finally notes whether a pointer
 * drives the controls bound to it. Switches depend on the bindings pressed now, while analog
 * controls remember a value for each source and follow the one that moved last.
 */
#include "host/input/cabinet_panel.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace ivra {

namespace {

using Kind = Binding::Kind;
using Part = Binding::Part;

constexpr int key_speed = 0x1000;  // per frame
constexpr int real_move = 1024;    // smaller moves are only a stick's jitter
// The same share of the range as real_move: 1024 / 65536 = 1/64.
constexpr double pointer_move = real_move / 65536.0;

// Moves by at most `speed` and never past the target, so the result cannot wrap around. At
// key_speed, going from 0 to 0xffff takes 16 frames, the last step being 0xfff.
uint16_t towards(uint16_t value, uint16_t target, int speed) {
    const int way = target - value;
    return static_cast<uint16_t>(value + std::clamp(way, -speed, speed));
}

// The value of an analog control that nobody touches.
uint16_t rest_value(const GameControl& control) {
    if (control.low == ControlLow::Released) return 0;
    if (control.low == ControlLow::Pressed) return 0xffff;
    return CabinetInputs::analog_rest;
}

}  // namespace

CabinetPanel::CabinetPanel(BindingTable table, double steering_factor, const std::vector<Lever>& levers)
    : steering_factor_(steering_factor) {
    controls_.reserve(table.size());
    for (BoundControl& bound : table) {
        Control control;
        control.key_value = rest_value(bound.control);
        // One source more than there are bindings, because source 0 stands for the keys. Binding i
        // therefore belongs to source i + 1.
        control.sources.assign(bound.lists[MainList].size() + 1, {.value = control.key_value});
        // Levers are matched by their place in the table. Here, the size of controls_ is the index
        // of the control being made.
        if (controls_.size() < levers.size()) control.lever = levers[controls_.size()];
        // This must come after the lines that read `bound`, because it empties it.
        control.bound = std::move(bound);
        controls_.push_back(std::move(control));
    }
}

std::vector<Lever> CabinetPanel::levers() const {
    std::vector<Lever> levers;
    for (const Control& control : controls_) levers.push_back(control.lever);
    return levers;
}

bool CabinetPanel::is_made_of(const BindingTable& table, double steering_factor) const {
    const auto is_same = [](const BoundControl& bound, const Control& own) { return bound == own.bound; };
    return steering_factor == steering_factor_ && std::ranges::equal(table, controls_, is_same);
}

CabinetInputs CabinetPanel::read(std::array<PlayerDevices, 2> players) {
    for (size_t player = 0; player < players.size(); ++player) {
        std::optional<Aim>& aim = players[player].aim;
        follow_pointer(pointers_[player], aim);
        // `drives` still has its value from the previous frame here, since it is updated only
        // after all controls are read. An aim that does not drive its controls cannot count as off
        // the screen.
        if (aim) aim->off_screen &= pointers_[player].drives;
    }

    CabinetInputs inputs;
    for (Control& control : controls_) {
        const GameControl& described = control.bound.control;
        const PlayerDevices& devices = players[described.player];
        switch (described.kind) {
            case ControlKind::Switch: read_switch(control, devices, inputs); break;
            case ControlKind::Analog: inputs.analog[described.channel] = read_analog(control, devices); break;
            case ControlKind::Positions:
                control.lever.read(control.bound, devices);
                for (const JvsSwitch& closed : described.positions[control.lever.position()].switches)
                    inputs.switches[closed.player] |= closed.mask;
                break;
        }
    }
    for (uint8_t player = 0; player < players.size(); ++player)
        pointers_[player].drives = is_driven_by_pointer(player);
    return inputs;
}

void CabinetPanel::read_switch(Control& control, const PlayerDevices& devices, CabinetInputs& inputs) const {
    const bool is_pressed = is_any_pressed(devices, control.bound.lists[MainList]);
    // Updated even if nothing is pressed. Otherwise, a coin key would count only once, and never
    // again after its release.
    const bool was_pressed = std::exchange(control.was_pressed, is_pressed);
    if (!is_pressed) return;

    const GameControl& described = control.bound.control;
    switch (described.role) {
        case ControlRole::Coin1: inputs.coins[0] = !was_pressed; break;
        case ControlRole::Coin2: inputs.coins[1] = !was_pressed; break;
        case ControlRole::Test: inputs.system = CabinetInputs::system_test; break;
        case ControlRole::BoardTest: inputs.board_test = true; break;
        case ControlRole::BoardService: inputs.board_service = true; break;
        // Other controls may already have closed switches of the same player, so the bits are
        // added.
        default: inputs.switches[described.jvs_switch.player] |= described.jvs_switch.mask;
    }
}

uint16_t CabinetPanel::read_analog(Control& control, const PlayerDevices& devices) {
    move_key_value(control, devices);
    const GameControl& described = control.bound.control;
    const BindingList& bindings = control.bound.lists[MainList];

    // Plugging in a device must not count as a move. So when a device comes back, its moves are measured from
    // its current position. The same applies when a joystick first reports its position.
    std::vector<std::optional<uint16_t>> values = {control.key_value};
    for (size_t i = 0; i < bindings.size(); ++i) {
        const auto value = analog_value(devices, bindings[i], described, steering_factor_);
        Source& source = control.sources[i + 1];
        // Apart from joysticks, a source seen for the first time is measured from the control's
        // rest value. A stick that is already pushed far then counts as moved.
        const bool is_new = !source.was_there && (source.was_seen || bindings[i].kind == Kind::Joystick);
        if (value && is_new) source.value = *value;
        source.was_there = value.has_value();
        source.was_seen |= source.was_there;
        values.push_back(value);
    }

    // If the driver's device is gone, the keys take over. They always have a value, so the last
    // line never reads an empty one.
    if (!values[control.driver]) control.driver = 0;
    int farthest = real_move;
    for (size_t i = 0; i < values.size(); ++i) {
        if (!values[i]) continue;
        // A moving pointer wins at once, however far the other sources have moved.
        if (i > 0 && bindings[i - 1].kind == Kind::Mouse && pointers_[described.player].has_moved) {
            control.driver = i;
            break;
        }
        // The driver's value is renewed each frame, but the others keep theirs from when they last
        // drove. With 30000 stored, 30500 is ignored, while 31100 is 1100 away and takes over
        // unless another source moved at least as far.
        const int way = std::abs(*values[i] - control.sources[i].value);
        if (way <= farthest) continue;
        farthest = way;
        control.driver = i;
    }
    return control.sources[control.driver].value = *values[control.driver];
}

void CabinetPanel::move_key_value(Control& control, const PlayerDevices& devices) {
    const GameControl& described = control.bound.control;
    const bool first = is_any_pressed(devices, control.bound.lists[FirstList]);
    const bool second = is_any_pressed(devices, control.bound.lists[SecondList]);
    const uint16_t rest = rest_value(described);
    uint16_t target = rest;
    // Pressing both keys is like pressing neither: the value returns to rest.
    if (first != second) {
        if (rest == CabinetInputs::analog_rest)
            target = cabinet_value(described.low, first ? 0 : 0xffff);
        else
            target = first ? rest : static_cast<uint16_t>(~rest);
    }
    control.key_value = towards(control.key_value, target, key_speed);
}

void CabinetPanel::follow_pointer(Pointer& pointer, const std::optional<Aim>& aim) {
    const auto is_far = [](double from, double to) { return std::abs(to - from) > pointer_move; };
    // Compares with the previous aim, and the first aim counts as a move. A slow drift stays below
    // the limit in each frame, but read_analog() can still notice it by its total distance.
    pointer.has_moved =
        aim && (!pointer.last || is_far(pointer.last->x, aim->x) || is_far(pointer.last->y, aim->y));
    if (aim) pointer.last = aim;
}

bool CabinetPanel::is_driven_by_pointer(uint8_t player) const {
    bool drives = false;
    for (const Control& control : controls_) {
        const BindingList& bindings = control.bound.lists[MainList];
        const bool is_mine = control.bound.control.player == player &&
                             control.bound.control.kind == ControlKind::Analog &&
                             std::ranges::count(bindings, Kind::Mouse, &Binding::kind) > 0;
        if (!is_mine) continue;
        // Driver 0 is the keys. One control that follows something other than the mouse is enough
        // to end the pointer's hold on all of them.
        if (control.driver == 0 || bindings[control.driver - 1].kind != Kind::Mouse) return false;
        drives = true;
    }
    return drives;
}

}  // namespace ivra
