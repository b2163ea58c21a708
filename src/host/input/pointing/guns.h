// A light gun, or a mouse read by itself, that aims for one player alone.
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
    Game,       // it aims
    Menu,       // it aims, and moves the system's pointer
    Elsewhere,  // it only moves that
};

class Gun {
public:
    explicit Gun(std::unique_ptr<RawMouse> mouse);  // what is held already does not count

    // Takes what it did since the last call. False: it was unplugged.
    bool follow(GunUse use);

    // Nothing before the player has touched it. A light gun aims at the display; a mouse moves from the
    // window's middle to just beyond its edges.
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
    bool has_pointed_ = false;          // before that, the system has 0 for its place
    std::array<double, 2> placed_{};    // on the display, 0 to 1
    std::array<double, 2> moved_{};     // since it was last asked where it aims
    std::optional<Place> mouse_place_;  // of one that only moves
    Buttons buttons_;
};

}  // namespace ivra
