// Finds out where the players aim. Each player can have a light gun or a mouse of their own. Without either,
// player 1 aims with the system's pointer.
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
    std::optional<Aim> aim(const PictureGeometry& shown) const;  // empty until the player moves the pointer

    void end_frame() { buttons_.end_frame(); }
    void ignore_held() { buttons_.ignore_held(); }

private:
    struct Place {
        int x = 0, y = 0;
    };

    std::optional<Place> first_;
    Place place_;
    bool has_moved_ = false;
    bool has_left_ = false;  // the pointer is outside the window
    Buttons buttons_;
};

class Pointers {
public:
    using FindDevices = std::function<std::unique_ptr<SystemDevices>()>;

    // `routes` assigns the cabinet's motors to the players' guns.
    Pointers(const Game& game, GunNames names, const OutputRoutes& routes, FindDevices find = system_devices);

    void handle_event(const SDL_Event& event) { mouse_.handle_event(event); }

    // Where the players aim in the next frame. If `mouse_plays` is true, player 1 can use the system's
    // pointer instead of a gun.
    Aims aims(const PictureGeometry& shown, bool mouse_plays);
    void end_frame();

    // Call this after each frame, with Board::outputs().
    void shake_guns(std::span<const uint8_t> outputs) { serial_guns_.shake(outputs); }

    void ignore_held();
    // Call this repeatedly while the game is paused. The guns then also move the system's pointer, so that
    // players can use the menu.
    void rest();
    // Where the players aim while the game is paused. Call rest() first.
    Aims aims_at_rest(const PictureGeometry& shown);

    // The current list of mice and light guns. Unplugged devices stay in the list.
    const PointerDevices& devices();
    void take_settings(const GunNames& names, const OutputRoutes& routes);
    // While the menu shows the settings of another game, this lets the players try out the guns that they
    // chose for it. If `names` is empty, they aim with the running game's guns again.
    void lend(std::optional<GunNames> names);
    // True if the player has chosen a gun, even if the gun is unplugged.
    bool has_gun(size_t player) const { return !names_[player].empty(); }

private:
    struct Player {
        std::string node;  // device file of the gun that was last opened for the player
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
    std::optional<PointerDevices> devices_;  // empty until the list is first needed
    bool guns_changed_ = true;               // the next follow_guns() must call open_guns()
    std::array<Player, 2> players_;
    SerialGuns serial_guns_;
    SystemMouse mouse_;
};

}  // namespace ivra
