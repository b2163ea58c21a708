// A light gun or a mouse with which one player aims. Ivra reads it directly, separately from the system's
// pointer.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "host/input/buttons.h"
#include "host/input/pointing/aim.h"
#include "host/input/pointing/picture_geometry.h"
#include "platform/raw_mouse.h"

namespace ivra {

enum class GunUse : uint8_t {
    Game,       // the gun aims
    Menu,       // the gun aims, and moves the system's pointer
    Elsewhere,  // the gun only moves the system's pointer
};

class Gun {
public:
    explicit Gun(std::unique_ptr<RawMouse> mouse);  // buttons held now are ignored until released

    // Handles the gun's events since the last call. Returns false if the gun was unplugged.
    bool follow(GunUse use);

    // Empty until the player has used the gun. A light gun aims anywhere on the display. A mouse starts in
    // the middle of the window, and can only go one pixel beyond its edges.
    std::optional<Aim> aim(const PictureGeometry& shown);

    void end_frame() { buttons_.end_frame(); }
    void ignore_held() { buttons_.ignore_held(); }

private:
    struct Place {
        double x = 0, y = 0;
    };

    void take(const MouseEvent& event, GunUse use);
    Place place_in(const PictureGeometry& shown);
    bool is_any_button_down() const;

    const std::unique_ptr<RawMouse> mouse_;
    bool is_touched_ = false;
    bool moves_pointer_ = true;
    bool is_absolute_ = false;
    bool has_pointed_ = false;          // the gun has reported a position other than 0
    std::array<double, 2> placed_{};    // a light gun's position on the display, from 0 to 1
    std::array<double, 2> moved_{};     // a mouse's movement since the last aim()
    std::optional<Place> mouse_place_;  // a mouse's position in the window
    Buttons buttons_;
};

}  // namespace ivra
