// What the players press and move right now, as the edited game's controls would have it.
//
//     test.look(editor.table(), players);  // once a frame
//     if (test.is_lit(place)) ...          // that list of bindings is played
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
    // `levers`: as the running game has them, if it is about that one.
    explicit ControlTest(const std::vector<Lever>& levers = {});
    void look(const BindingTable& table, const EditedPlayers& players);

    // Control by control, as in the table.
    const std::vector<ControlValue>& values() const { return values_; }
    // Any part of an analog control lights all of it.
    bool is_lit(const BindingPlace& place) const {
        const Tested& tested = tested_[place.control];
        return tested.is_lever ? tested.held[place.list] : values_[place.control].is_on;
    }
    // When a control was operated last: the later, the higher. 0: not yet.
    uint64_t moved(size_t control) const { return tested_[control].moved; }

private:
    struct Tested {
        std::vector<bool> held;  // list by list
        bool is_lever = false;   // whose lists are controls of their own
        float axis = 0;          // when it moved last
        Lever lever;
        uint64_t moved = 0;
    };

    std::vector<ControlValue> values_;
    std::vector<Tested> tested_;
    uint64_t moves_ = 0;
};

}  // namespace ivra
