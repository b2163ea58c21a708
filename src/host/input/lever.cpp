#include "host/input/lever.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace ivra {

void Lever::read(const BoundControl& control, const PlayerDevices& devices) {
    const size_t last = control.control.positions.size() - 1;
    const bool down = is_any_pressed(devices, control.lists[FirstList]);
    const bool up = is_any_pressed(devices, control.lists[SecondList]);
    const auto was_shifted = std::exchange(was_shifted_, {down, up});
    position_ = std::min(position_, last);
    if (down && !was_shifted[0] && position_ > 0) --position_;
    if (up && !was_shifted[1] && position_ < last) ++position_;

    // A tap on a key or pad button moves the lever, which then stays in its new position. A joystick may have
    // a real gear lever instead, which holds one button down in each gear and none in neutral.
    std::optional<size_t> stands;
    was_chosen_.resize(control.lists.size() - PositionList);
    for (size_t position = 0; position < was_chosen_.size(); ++position) {
        bool is_chosen = false;
        for (const Binding& binding : control.lists[PositionList + position]) {
            if (binding.kind != Binding::Kind::Joystick)
                is_chosen |= is_pressed(devices, binding);
            else if (stands_in(devices, binding))
                stands = position;
        }
        if (is_chosen && !was_chosen_[position]) position_ = position;
        was_chosen_[position] = is_chosen;
    }
    if (stands)
        position_ = *stands;
    else if (stands_in_position_)
        position_ = 0;
    stands_in_position_ = stands.has_value();
}

}  // namespace ivra
