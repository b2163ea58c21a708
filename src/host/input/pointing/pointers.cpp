/*
 * Turns the state of the guns and of the system's pointer into an aim for each player. Each frame,
 * follow_guns() first drops guns that no longer respond, then looks for changed devices, and opens
 * guns again only if `guns_changed_` is set. Changes to settings, loans and devices merely set
 * this flag, so the work is done once, at the next call. The guns for aiming come from the names
 * in use, but the guns that shake come from the running game's own names.
 */
#include "host/input/pointing/pointers.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "base/log.h"
#include "host/input/pointing/light_guns.h"

namespace ivra {

// --- The system's pointer

void SystemMouse::handle_event(const SDL_Event& event) {
    switch (event.type) {
        case SDL_EVENT_WINDOW_MOUSE_LEAVE: has_left_ = true; break;
        case SDL_EVENT_MOUSE_MOTION: {
            constexpr int unintended = 2;  // pixels
            place_ = {static_cast<int>(event.motion.x), static_cast<int>(event.motion.y)};
            if (!first_) first_ = place_;
            // The distance is measured from the first place, so slow movement adds up. If the
            // pointer starts at x = 100, 102 is still ignored, but 103 counts, and from then on
            // the pointer stays in use.
            has_moved_ |=
                std::max(std::abs(place_.x - first_->x), std::abs(place_.y - first_->y)) > unintended;
            has_left_ = false;
            break;
        }
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
        case SDL_EVENT_MOUSE_BUTTON_UP:
            // SDL numbers the buttons from 1, in the order of Aim::buttons.
            buttons_.button_event(event.button.button - 1u, event.button.down);
            break;
        default: break;
    }
}

std::optional<Aim> SystemMouse::aim(const PictureGeometry& shown) const {
    // Returning early also avoids asking for the display, which may have to wait.
    if (!has_moved_) return {};
    Aim aim = aim_at(shown, place_.x, place_.y, buttons_);
    // The pointer cannot leave the display, so the outermost pixels count as off the screen.
    const PictureGeometry::Area display = shown.display_area();
    // On a display that starts at 0 and is 1920 pixels wide, columns 0 and 1919 count as off the
    // screen.
    const bool is_stopped = place_.x <= display.x || place_.x >= display.x + display.width - 1 ||
                            place_.y <= display.y || place_.y >= display.y + display.height - 1;
    aim.off_screen |= has_left_ || is_stopped;
    return aim;
}

// --- All pointers

Pointers::Pointers(const Game& game, GunNames names, const OutputRoutes& routes, FindDevices find)
    : find_(std::move(find)),
      outputs_(game.outputs),
      names_(std::move(names)),
      routes_(routes),
      serial_guns_(outputs_, routes) {}

const PointerDevices& Pointers::devices() {
    if (!devices_) devices_.emplace(find_());
    // Keeps a change that is still waiting: a plain assignment would lose it if refresh() returns
    // false.
    guns_changed_ |= devices_->refresh();
    return *devices_;
}

void Pointers::take_settings(const GunNames& names, const OutputRoutes& routes) {
    if (names == names_ && routes == routes_) return;
    names_ = names;
    routes_ = routes;
    serial_guns_.take_routes(outputs_, routes);
    guns_changed_ = true;
}

void Pointers::lend(std::optional<GunNames> names) {
    // This must be a copy, because names_in_use() may refer to `lent_`, which the next line
    // replaces. Comparing the names avoids opening guns again when the loan makes no difference.
    const GunNames before = names_in_use();
    lent_ = std::move(names);
    guns_changed_ |= names_in_use() != before;
}

Aims Pointers::aims(const PictureGeometry& shown, bool mouse_plays) {
    follow_guns(shown.is_active ? GunUse::Game : GunUse::Elsewhere);
    // Applies to buttons held while another window has the focus. The guns give no aim then, but
    // the system's pointer still can.
    if (!shown.is_active) ignore_held();
    Aims aims;
    for (size_t player = 0; player < aims.size(); ++player) {
        std::optional<Gun>& gun = players_[player].gun;
        if (gun && shown.is_active) aims[player] = gun->aim(shown);
    }
    if (!aims[0] && mouse_plays) aims[0] = mouse_.aim(shown);
    return aims;
}

void Pointers::follow_guns(GunUse use) {
    for (Player& player : players_) {
        if (!player.gun || player.gun->follow(use)) continue;
        player.gun.reset();
        guns_changed_ = true;  // the gun may already be plugged in again
    }
    // The devices are not searched until a player has chosen a gun. This must come before the
    // check below, because devices() may set the flag.
    if (names_in_use() != GunNames() || names_ != GunNames()) devices();
    if (std::exchange(guns_changed_, false)) open_guns();
}

std::array<const PointerDevice*, 2> Pointers::plugged_guns(const GunNames& names) const {
    std::array<const PointerDevice*, 2> guns{};
    if (devices_) guns = devices_->chosen(names);
    // chosen() also returns unplugged devices, which cannot be opened.
    for (const PointerDevice*& gun : guns)
        if (gun && !gun->present) gun = nullptr;
    return guns;
}

void Pointers::open_guns() {
    // `own` are the running game's guns, and `in_use` are the guns that the players aim with at the moment.
    // They differ while the menu shows the settings of another game.
    const auto in_use = plugged_guns(names_in_use()), own = plugged_guns(names_);
    SerialGuns::Numbers numbers;  // the guns that the running game shakes
    for (size_t player = 0; player < own.size(); ++player) {
        open_gun(players_[player], in_use[player]);
        if (own[player])
            numbers[player] = xgunner_number(own[player]->model_name(), own[player]->display_name);
    }
    serial_guns_.connect(numbers,
                         devices_ ? devices_->system().serial_ports() : std::vector<PluggedSerialPort>());
}

void Pointers::open_gun(Player& player, const PointerDevice* device) {
    const std::string node = device ? device->mouse.node : "";
    // An open gun at the same node is kept as it is. follow_guns() must therefore reset a gun that
    // has failed, or it would never be opened again at this node. If opening failed earlier, `gun`
    // is empty and this tries again.
    if (player.gun && player.node == node) return;
    player.gun.reset();
    player.node = node;
    if (!device) return;
    if (!device->mouse.is_readable)
        log_once_printf(stderr, "ERROR: gun: %s may not be read: %s\n", device->display_name.c_str(),
                        how_to_read_guns);
    else if (auto mouse = devices_->system().open(device->mouse))
        player.gun.emplace(std::move(mouse));
}

// --- Buttons, and aiming while the game is paused

void Pointers::end_frame() {
    mouse_.end_frame();
    for (Player& player : players_) {
        if (player.gun) player.gun->end_frame();
    }
}

void Pointers::ignore_held() {
    mouse_.ignore_held();
    for (Player& player : players_) {
        if (player.gun) player.gun->ignore_held();
    }
}

void Pointers::rest() {
    follow_guns(GunUse::Menu);
    end_frame();
}

// Unlike aims(), this neither follows the guns nor checks the focus, and player 1 can always fall
// back on the system's pointer.
Aims Pointers::aims_at_rest(const PictureGeometry& shown) {
    Aims aims;
    for (size_t player = 0; player < aims.size(); ++player) {
        std::optional<Gun>& gun = players_[player].gun;
        if (gun) aims[player] = gun->aim(shown);
    }
    if (!aims[0]) aims[0] = mouse_.aim(shown);
    return aims;
}

}  // namespace ivra
