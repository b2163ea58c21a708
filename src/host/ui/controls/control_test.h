// Tells the menu which of the game's controls the players are pressing and moving.
//
//     test.look(editor.table(), players);  // once per frame
//     if (test.is_lit(place)) ...          // one of the bindings at this place is held
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "host/input/lever.h"
#include "host/ui/controls/binding_editor.h"
#include "host/ui/controls/edited_players.h"
#include "host/ui/controls/panels/panel_picture.h"

namespace ivra {

class ControlTest {
public:
    // If you test the running game's controls, pass the game's levers, so that they keep their positions.
    explicit ControlTest(const std::vector<Lever>& levers = {});
    void look(const BindingTable& table, const EditedPlayers& players);

    // One value for each control in the table.
    const std::vector<ControlValue>& values() const { return values_; }
    // True if the place lights up. On a lever, a place lights up only while one of its own bindings is held.
    // On any other control, all places light up together.
    bool is_lit(const BindingPlace& place) const {
        const Tested& tested = tested_[place.control];
        return tested.is_lever ? tested.held[place.list] : values_[place.control].is_on;
    }
    // The control that was operated last has the highest number. 0: not operated yet.
    uint64_t moved(size_t control) const { return tested_[control].moved; }

private:
    struct Tested {
        std::vector<bool> held;  // one for each of the control's lists of bindings
        bool is_lever = false;
        float axis = 0;  // value when the axis last moved
        Lever lever;
        uint64_t moved = 0;
    };

    std::vector<ControlValue> values_;
    std::vector<Tested> tested_;
    uint64_t moves_ = 0;
};

}  // namespace ivra
