// The controls of a cabinet, played by whatever the player bound to them. What a frame's inputs are follows
// from the devices' states and the frames before alone.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "host/input/lever.h"
#include "host/input/player_devices.h"
#include "machine/frame_inputs.h"
#include "options/bound_controls.h"

namespace ivra {

class CabinetPanel {
public:
    // `turning`: how many times farther the cabinet's wheel turns than the player's. `levers`: as the same
    // game's panel had them before.
    CabinetPanel(BindingTable table, double turning, const std::vector<Lever>& levers = {});

    bool is_made_of(const BindingTable& table, double turning) const;

    // Once a frame.
    CabinetInputs read(std::array<PlayerDevices, 2> players);

    // Control by control, as in the table, whether it is one or not.
    std::vector<Lever> levers() const;

private:
    // An analog control follows the source that moved last: its keys, or one of its analog bindings.
    struct Source {
        uint16_t value = 0;  // when it last drove the control, or came back
        bool was_there = false;
        bool was_seen = false;
    };
    struct Control {
        BoundControl bound;
        bool was_pressed = false;     // a coin counts when it goes in
        uint16_t key_value = 0;       // moves as long as a key is held
        std::vector<Source> sources;  // first the keys
        size_t driver = 0;            // the source that it follows
        Lever lever;
    };
    struct Pointer {
        std::optional<Aim> last;
        bool has_moved = false;
        bool drives = false;  // all that it can play follows it
    };

    void read_switch(Control& control, const PlayerDevices& devices, CabinetInputs& inputs) const;
    uint16_t read_analog(Control& control, const PlayerDevices& devices);
    void move_key_value(Control& control, const PlayerDevices& devices);
    void follow_pointer(Pointer& pointer, const std::optional<Aim>& aim);
    bool is_driven_by_pointer(uint8_t player) const;

    std::vector<Control> controls_;
    std::array<Pointer, 2> pointers_;
    const double turning_;
};

}  // namespace ivra
