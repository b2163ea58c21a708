/*
 * Turns one player's part of the binding table into the flat list of rows on the Input page; the
 * other functions work from that list. RowList walks the table in its constructor, and take()
 * moves the result out. control_groups() joins neighbouring rows of one control and stores their
 * indexes, so its groups are valid only with the same ControlRows they were made from. The
 * remaining functions read the rows' flags and bindings to choose the places to ask for, the
 * joysticks to name and the text to show.
 */
#include "host/ui/controls/control_rows.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/text.h"

namespace ivra {

namespace {

using Kind = Binding::Kind;

class RowList {
public:
    RowList(const BindingTable& table, size_t player, const EditedPlayer& plays, const ControlTest& test)
        : table_(table),
          test_(test),
          kinds_(plays.kinds()),
          wheel_(plays.plays_with == DeviceKind::Joystick ? plays.joystick : nullptr),
          has_axes_(plays.plays_with != DeviceKind::Keyboard) {
        for (size_t i = 0; i < table.size(); ++i)
            if (table[i].control.player == player) add_control(i);
        // These three are held back during the loop and appended here, so they come last wherever
        // they stand in the table.
        for (auto& row : {std::ref(coin_), std::ref(service_), std::ref(test_switch_)})
            if (row.get()) rows_.push_back(std::move(*row.get()));
    }

    ControlRows take() { return std::move(rows_); }

private:
    ControlRow row(const BindingPlace& place, std::string label) const {
        ControlRow row = {.place = place, .label = std::move(label), .is_lit = test_.is_lit(place)};
        // The row gets copies of the bindings that this player's device can use. The others stay
        // in the table, so an empty row doesn't mean that the table's list is empty.
        for (const Binding& binding : table_[place.control].lists[place.list])
            if (std::ranges::count(kinds_, binding.kind) != 0 && is_there(binding))
                row.bindings.push_back(binding);
        return row;
    }

    // False if the binding is for a part, such as the left paddle, that Ivra can't find on this wheel.
    bool is_there(const Binding& binding) const {
        // Only a wheel part whose binding names no joystick is checked. For a pad or keyboard
        // player wheel_ is null, and every binding passes.
        const bool is_own_part = binding.part == Binding::Part::Wheel && binding.joystick.empty();
        return !is_own_part || !wheel_ || wheel_->state().wheel_parts[binding.number];
    }

    void add_control(size_t i) {
        const GameControl& control = table_[i].control;
        switch (control.role) {
            case ControlRole::GunOffscreen:
            case ControlRole::BoardTest:
            case ControlRole::BoardService: return;
            case ControlRole::Coin1:
            case ControlRole::Coin2: coin_ = row({i}, "COIN"); return;
            case ControlRole::Test: test_switch_ = row({i}, "TEST"); return;
            case ControlRole::Service: service_ = row({i}, "SERVICE"); return;
            default: break;
        }
        switch (control.kind) {
            case ControlKind::Switch: rows_.push_back(row({i}, control.name)); break;
            case ControlKind::Analog: add_analog(i); break;
            case ControlKind::Positions: add_lever(i); break;
        }
    }

    void add_analog(size_t i) {
        const GameControl& control = table_[i].control;
        const bool is_gun = control.role == ControlRole::GunX || control.role == ControlRole::GunY;
        const bool has_pointer = std::ranges::count(kinds_, Kind::Mouse) != 0;
        // A pad or joystick can move any analog control. A mouse can do so only for a gun axis or
        // a control that allows it.
        const bool can_move = has_axes_ || (has_pointer && (is_gun || control.mouse));
        const BindingList& whole = table_[i].lists[MainList];
        // A mouse binding that already exists gets its row even if the player can't map it.
        // is_mappable is then false, so places_to_ask_for() leaves the row out.
        if (can_move || (has_pointer && std::ranges::count(whole, Kind::Mouse, &Binding::kind) != 0)) {
            rows_.push_back(row({i}, control.name));
            rows_.back().is_mappable = can_move;
        }
        // A pedal has one direction, so it gets no FirstList row; ControlTest reads SecondList as
        // fully pressed. A keyboard player is asked for this row even if the mouse can move the
        // pedal, because only has_axes_ makes it optional.
        if (control.is_pedal()) {
            rows_.push_back(row({i, SecondList}, control.name + (has_axes_ ? " (button)" : "")));
            rows_.back().is_optional = has_axes_;
            return;
        }
        const bool is_upright = control.low == ControlLow::Up || control.low == ControlLow::Down;
        // FirstList is the low end and SecondList the high end, which ControlTest shows as -1 and
        // 1. A pad player gets three rows for such a control: the whole axis, then two optional
        // ends.
        rows_.push_back(row({i, FirstList}, control.name + (is_upright ? " UP" : " LEFT")));
        rows_.back().is_optional = can_move;
        rows_.push_back(row({i, SecondList}, control.name + (is_upright ? " DOWN" : " RIGHT")));
        rows_.back().is_optional = can_move;
    }

    void add_lever(size_t i) {
        const GameControl& control = table_[i].control;
        const std::string name = upper_ascii(control.id);
        rows_.push_back(row({i, SecondList}, name + " UP"));
        rows_.push_back(row({i, FirstList}, name + " DOWN"));
        // Lists from PositionList on belong to the named positions in order: list PositionList + 2
        // uses positions[2]. The control needs a position for each of them.
        for (size_t list = PositionList; list < table_[i].lists.size(); ++list)
            rows_.push_back(row({i, list}, name + " " + control.positions[list - PositionList].name));
    }

    const BindingTable& table_;
    const ControlTest& test_;
    const std::vector<Kind> kinds_;
    const Joystick* const wheel_;
    const bool has_axes_;
    ControlRows rows_;
    std::optional<ControlRow> coin_, service_, test_switch_;
};

}  // namespace

ControlRows control_rows(const BindingTable& table, size_t player, const EditedPlayer& plays,
                         const ControlTest& test) {
    return RowList(table, player, plays, test).take();
}

std::vector<ControlGroup> control_groups(const BindingTable& table, const ControlRows& rows,
                                         const ControlTest& test, const std::optional<BindingPlace>& marked) {
    std::vector<ControlGroup> groups;
    for (size_t i = 0; i < rows.size(); ++i) {
        const ControlRow& row = rows[i];
        const bool is_marked = marked == row.place;
        // A marked row stays even if it is optional and empty, because otherwise the place that
        // waits for a binding would have no group.
        if (row.is_optional && row.bindings.empty() && !is_marked) continue;
        const GameControl& control = table[row.place.control].control;
        const bool is_lever = control.kind == ControlKind::Positions;
        // Only the last group is compared, so the rows of one control must be next to each other,
        // as RowList makes them.
        const bool goes_on = !is_lever && !groups.empty() &&
                             rows[groups.back().rows.front()].place.control == row.place.control;
        if (!goes_on) {
            const bool is_analog = control.kind == ControlKind::Analog;
            groups.push_back({.name = is_analog ? control.name : row.label});
            groups.back().level =
                is_analog ? std::min(std::abs(test.values()[row.place.control].axis), 1.0f) : row.is_lit;
            // ControlTest counts moves per control, not per place. For a lever the number goes
            // only to lit parts, or all of its groups would seem to have moved last.
            if (!is_lever || row.is_lit) groups.back().moved = test.moved(row.place.control);
        }
        groups.back().rows.push_back(i);
        groups.back().is_lit |= row.is_lit;
        groups.back().is_marked |= is_marked;
    }
    return groups;
}

BindingCapture::Places places_to_ask_for(const ControlRows& rows) {
    BindingCapture::Places places;
    for (const ControlRow& row : rows)
        if (row.is_mappable && !row.is_optional) places.push_back(row.place);
    return places;
}

BindingCapture::Places places_to_ask_for(const ControlRows& rows, const ControlGroup& group) {
    ControlRows own;
    // Copying the rows lets the function above apply the same rule here. A group without a
    // mappable, required row gives an empty list.
    for (const size_t row : group.rows) own.push_back(rows[row]);
    return places_to_ask_for(own);
}

std::vector<std::string> named_joysticks(const ControlRows& rows) {
    std::vector<std::string> joysticks;
    for (const ControlRow& row : rows) {
        for (const Binding& binding : row.bindings)
            if (!binding.joystick.empty() && std::ranges::count(joysticks, binding.joystick) == 0)
                joysticks.push_back(binding.joystick);
    }
    return joysticks;
}

std::string bindings_label(const ControlRow& row, const std::optional<BindingPlace>& asked,
                           const BindingNaming& naming) {
    std::string text;
    for (const Binding& binding : row.bindings)
        text += (text.empty() ? "" : ", ") + binding_label(binding, naming);
    if (asked == row.place)
        text = "press...";
    else if (text.empty())
        text = "-";
    return row.is_optional ? "· " + text : text;
}

}  // namespace ivra
