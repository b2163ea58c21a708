#include "host/input/pointing/guns.h"

#include <algorithm>
#include <utility>

namespace ivra {

namespace {

// Moves a mouse, but at most one pixel beyond the window's edges. Players need this pixel to aim outside a
// picture that fills the window.
double moved_place(double place, double way, double size) {
    if (place > size) place = std::max(size - 1, 0.0);  // the window has become smaller
    return std::clamp(place + way, -1.0, size);
}

}  // namespace

Gun::Gun(std::unique_ptr<RawMouse> mouse) : mouse_(std::move(mouse)) {
    follow(GunUse::Elsewhere);
    ignore_held();
    is_touched_ = false;  // the first events only report the gun's current state
}

bool Gun::follow(GunUse use) {
    const auto events = mouse_->read();
    if (!events) return false;
    for (const MouseEvent& event : *events) take(event, use);
    const bool plays_here = use == GunUse::Game;
    // When the game takes over the gun, the system no longer sees the gun's buttons. If a button were held at
    // that moment, the system would treat it as held from then on. So Ivra waits until no button is held.
    if (moves_pointer_ == plays_here && !(plays_here && is_any_button_down())) {
        moves_pointer_ = !plays_here;
        mouse_->move_pointer(moves_pointer_);
    }
    return true;
}

void Gun::take(const MouseEvent& event, GunUse use) {
    is_touched_ = true;
    switch (event.kind) {
        case MouseEvent::Kind::Button: buttons_.button_event(event.number, event.value != 0); break;
        case MouseEvent::Kind::Moved:
            if (use != GunUse::Elsewhere) moved_[event.number] += event.value;
            break;
        case MouseEvent::Kind::Placed:
            is_absolute_ = true;
            has_pointed_ |= event.value != 0;
            placed_[event.number] = event.value;
            break;
    }
}

bool Gun::is_any_button_down() const {
    for (uint32_t button = 0; button < RawMouse::button_count; ++button) {
        if (buttons_.is_down(button)) return true;
    }
    return false;
}

std::optional<Aim> Gun::aim(const PictureGeometry& shown) {
    if (!is_touched_) return {};
    const Place place = place_in(shown);
    return aim_at(shown, place.x, place.y, buttons_);
}

Gun::Place Gun::place_in(const PictureGeometry& shown) {
    if (is_absolute_) {
        const PictureGeometry::Area display = shown.display_area();
        // A gun that points past the left or upper edge of the display reports 0. This counts as one pixel
        // outside the display.
        const auto way = [this](double placed, double size) {
            return placed == 0 && has_pointed_ ? -1 : placed * size;
        };
        return {display.x + way(placed_[0], display.width), display.y + way(placed_[1], display.height)};
    }
    const auto [right, down] = std::exchange(moved_, {});
    Place place = mouse_place_.value_or(Place{shown.window_width / 2, shown.window_height / 2});
    place.x = moved_place(place.x, right, shown.window_width);
    place.y = moved_place(place.y, down, shown.window_height);
    return mouse_place_.emplace(place);
}

}  // namespace ivra
