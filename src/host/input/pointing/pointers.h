// Where the players point: each with a light gun or a mouse of their own, player 1 else with the system's
// pointer.
#pragma once

#include <SDL3/SDL_events.h>

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "host/input/buttons.h"
#include "host/input/pointing/aim.h"
#include "host/input/pointing/guns.h"
#include "host/input/pointing/picture_geometry.h"
#include "host/input/pointing/pointer_devices.h"
#include "host/input/pointing/serial_guns.h"

namespace ivra {

// The system's pointer.
class SystemMouse {
public:
    void handle_event(const SDL_Event& event);
    std::optional<Aim> aim(const PictureGeometry& shown) const;  // nothing before the player has moved it

    void end_frame() { buttons_.end_frame(); }
    void ignore_held() { buttons_.ignore_held(); }

private:
    struct Place {
        int x = 0, y = 0;
    };

    std::optional<Place> first_;
    Place place_;
    bool has_moved_ = false;
    bool has_left_ = false;  // the window
    Buttons buttons_;
};

class Pointers {
public:
    using FindDevices = std::function<std::unique_ptr<SystemDevices>()>;

    // `routes`: what the cabinet's motors drive.
    Pointers(const Game& game, GunNames names, const OutputRoutes& routes, FindDevices find = system_devices);

    void handle_event(const SDL_Event& event) { mouse_.handle_event(event); }

    // Of the next frame. `mouse_plays`: the system's pointer is there for the game.
    Aims aims(const PictureGeometry& shown, bool mouse_plays);
    void end_frame();

    // After each frame, with Board::outputs().
    void shake_guns(std::span<const uint8_t> outputs) { serial_guns_.shake(outputs); }

    void ignore_held();
    void rest();  // the guns also move the system's pointer until the next aims()
    // Where they aim meanwhile.
    Aims aims_at_rest(const PictureGeometry& shown);

    // All that were seen, as they are now.
    const PointerDevices& devices();
    void take_settings(const GunNames& names, const OutputRoutes& routes);
    // What the players aim with while the menu shows another game, in place of their own; none: these again.
    void lend(std::optional<GunNames> names);
    bool has_gun(size_t player) const { return !names_[player].empty(); }  // plugged in or not

private:
    struct Player {
        std::string node;  // of the gun that was opened for them
        std::optional<Gun> gun;
    };

    const GunNames& names_in_use() const { return lent_ ? *lent_ : names_; }
    void follow_guns(GunUse use);
    std::array<const PointerDevice*, 2> plugged_guns(const GunNames& names) const;
    void open_guns();
    void open_gun(Player& player, const PointerDevice* device);

    const FindDevices find_;
    const std::vector<GameOutput> outputs_;
    GunNames names_;
    std::optional<GunNames> lent_;
    OutputRoutes routes_;
    std::optional<PointerDevices> devices_;  // looked for when somebody wants to know
    bool guns_changed_ = true;               // so they are to be opened anew
    std::array<Player, 2> players_;
    SerialGuns serial_guns_;
    SystemMouse mouse_;
};

}  // namespace ivra
