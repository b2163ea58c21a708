// Works out the cabinet's inputs from the players' devices and bindings. The inputs depend only on the states
// of the devices in this frame and in earlier frames.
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
    // `steering_factor` multiplies the position of the player's wheel. If this panel replaces another, pass
    // the old panel's levers(), so that they keep their positions.
    CabinetPanel(BindingTable table, double steering_factor, const std::vector<Lever>& levers = {});

    bool is_made_of(const BindingTable& table, double steering_factor) const;

    // Call this once a frame.
    CabinetInputs read(std::array<PlayerDevices, 2> players);

    // Returns one entry for each control in the binding table. Entries of controls that are not levers are
    // unused.
    std::vector<Lever> levers() const;

private:
    // An analog control follows the source that moved last: its keys, or one of its analog bindings.
    struct Source {
        // The source's value when it last drove the control, or when its device was plugged in. If the source
        // is now far from this value, it has moved.
        uint16_t value = 0;
        bool was_there = false;
        bool was_seen = false;
    };
    struct Control {
        BoundControl bound;
        bool was_pressed = false;  // in the previous frame, so that a held coin key counts as only one coin
        uint16_t key_value = 0;    // the control's value when its keys drive it
        std::vector<Source> sources;  // the keys, then each analog binding
        size_t driver = 0;            // index of the source that the control follows
        Lever lever;
    };
    struct Pointer {
        std::optional<Aim> last;
        bool has_moved = false;
        // True while the pointer controls everything that is bound to it. If a key or another device moves
        // one of these controls, this becomes false.
        bool drives = false;
    };

    void read_switch(Control& control, const PlayerDevices& devices, CabinetInputs& inputs) const;
    uint16_t read_analog(Control& control, const PlayerDevices& devices);
    void move_key_value(Control& control, const PlayerDevices& devices);
    void follow_pointer(Pointer& pointer, const std::optional<Aim>& aim);
    bool is_driven_by_pointer(uint8_t player) const;

    std::vector<Control> controls_;
    std::array<Pointer, 2> pointers_;
    const double steering_factor_;
};

}  // namespace ivra
