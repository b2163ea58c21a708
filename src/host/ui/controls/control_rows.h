// The rows of the Input page. Each row is something that a player can bind. The parts of each control come
// first, then coins, service and test.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "host/ui/controls/binding_capture.h"
#include "host/ui/controls/binding_names.h"
#include "host/ui/controls/control_test.h"

namespace ivra {

struct ControlRow {
    BindingPlace place;
    std::string label;          // "STEER LEFT"
    BindingList bindings = {};  // only bindings for the player's device
    bool is_lit = false;
    bool is_mappable = true;   // the player's device can operate the control
    bool is_optional = false;  // "Map all" skips this row, because another row binds the same control
};
using ControlRows = std::vector<ControlRow>;
ControlRows control_rows(const BindingTable& table, size_t player, const EditedPlayer& plays,
                         const ControlTest& test);

// The rows of one control. Each part of a lever is a group by itself.
struct ControlGroup {
    std::string name;
    std::vector<size_t> rows = {};
    bool is_lit = false;
    bool is_marked = false;  // the control is waiting for a binding, or has the focus
    float level = 0;         // how far the control is moved, up to 1
    uint64_t moved = 0;      // see ControlTest::moved()
};
std::vector<ControlGroup> control_groups(const BindingTable& table, const ControlRows& rows,
                                         const ControlTest& test, const std::optional<BindingPlace>& marked);

// The bindings to ask for, if the player wants to bind all rows.
BindingCapture::Places places_to_ask_for(const ControlRows& rows);
BindingCapture::Places places_to_ask_for(const ControlRows& rows, const ControlGroup& group);

// GUIDs of the joysticks in the rows' bindings, in the rows' order and without repeats.
std::vector<std::string> named_joysticks(const ControlRows& rows);

// The names of the row's bindings: "LB, Button 3". Returns "press..." while the player is asked for a
// binding, and "-" if the row has no bindings.
std::string bindings_label(const ControlRow& row, const std::optional<BindingPlace>& asked,
                           const BindingNaming& naming);

}  // namespace ivra
