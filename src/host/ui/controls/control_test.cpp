/*
 * Works out once per frame which controls are in use, and remembers enough to tell a new movement
 * from a steady hold. look() rebuilds values_ each time, while tested_ lasts between calls. The
 * getters index both by control, so look() must run with the current table before they are used.
 */
#include "host/ui/controls/control_test.h"

#include <algorithm>
#include <cmath>

namespace ivra {

namespace {

constexpr float half_pushed = 0.5f;
constexpr float real_move = 0.1f;  // ignores smaller movements, because a stick is never quite still

// The control's position: from -1 (left or up) to 1, or from 0 to 1 for a pedal.
float shown_axis(const GameControl& control, uint16_t value) {
    // If the cabinet value is 0xc000, grown is about 0.75. A pedal then shows 0.75 and any other
    // axis 0.5.
    const float grown = static_cast<float>(cabinet_value(control.low, value)) / 0xffff;
    return control.is_pedal() ? grown : 2 * grown - 1;
}

// Sets `value.axis` to the position of the binding that is pushed farthest. True if an axis other than the
// mouse is pushed at least half-way.
bool read_axis(const BoundControl& bound, const std::vector<bool>& held, const PlayerDevices& devices,
               double steering_factor, ControlValue& value) {
    const GameControl& control = bound.control;
    // If both ends are held, they cancel out and the axis keeps its initial value. An analog
    // binding below replaces a held end only if it is pushed farther.
    if (held[FirstList] != held[SecondList])
        value.axis = held[SecondList] ? 1.0f : control.is_pedal() ? 0 : -1;
    bool is_pushed = false;
    for (const Binding& binding : bound.lists[MainList]) {
        const auto found = analog_value(devices, binding, control, steering_factor);
        if (!found) continue;
        const float axis = shown_axis(control, *found);
        if (std::abs(axis) > std::abs(value.axis)) value.axis = axis;
        is_pushed |= binding.kind != Binding::Kind::Mouse && std::abs(axis) >= half_pushed;
    }
    return is_pushed;
}

}  // namespace

ControlTest::ControlTest(const std::vector<Lever>& levers) : tested_(levers.size()) {
    for (size_t i = 0; i < levers.size(); ++i) tested_[i].lever = levers[i];
}

void ControlTest::look(const BindingTable& table, const EditedPlayers& players) {
    // Levers passed to the constructor survive only if there is one for each control, in the
    // table's order. Any other count starts all controls afresh.
    if (tested_.size() != table.size()) tested_.assign(table.size(), {});
    values_.assign(table.size(), {});
    const std::array<PlayerDevices, 2> devices = {players.devices(0), players.devices(1)};
    for (size_t i = 0; i < table.size(); ++i) {
        const BoundControl& bound = table[i];
        ControlValue& value = values_[i];
        std::vector<bool> held;
        for (const BindingList& list : bound.lists)
            held.push_back(is_any_pressed(devices[bound.control.player], list));
        value.is_on = std::ranges::count(held, true) != 0;
        if (bound.control.kind == ControlKind::Analog)
            value.is_on |= read_axis(bound, held, devices[bound.control.player],
                                     players.settings().steering_factor(), value);

        Tested& before = tested_[i];
        before.held.resize(held.size());
        before.is_lever = bound.control.kind == ControlKind::Positions;
        if (before.is_lever) {
            before.lever.read(bound, devices[bound.control.player]);
            value.position = before.lever.position();
            value.is_down = held[FirstList];
            value.is_up = held[SecondList];
        }
        // The old axis stays put while small steps add up: from 0.50 to 0.56 is no move, but 0.62
        // is, because 0.12 exceeds 0.1. While the control is off, the old axis follows it.
        const bool is_moved = value.is_on && std::abs(value.axis - before.axis) > real_move;
        if ((held != before.held && value.is_on) || is_moved) before.moved = ++moves_;
        if (is_moved || !value.is_on) before.axis = value.axis;
        before.held = std::move(held);
    }
}

}  // namespace ivra
