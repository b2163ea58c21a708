// Ivra just after its start, with what its menu needs.
#pragma once

#include <gtest/gtest.h>

#include <optional>
#include <string>

#include "host/input/controls.h"
#include "host/ui/menu_world.h"
#include "library/game_fixture.h"

namespace ivra {

class StartedIvra {
protected:
    explicit StartedIvra(const std::string& settings_file = "")
        : settings_(read(settings_file)), choices_(settings_, settings_file, {}) {}

    // Starts the game with the name `game`. If `game` is empty, starts in the library.
    void start(const std::string& games, const std::string& game = "") {
        ASSERT_TRUE(load_text(games_, list_of(games)));
        game_.is_played = !game.empty();
        if (game_.is_played) game_ = game_description(games_, game).value();
        controls_.emplace(keyboard_, gamepads_, game_, settings_, open_wheel_motor, find_pointers_);
    }
    MenuWorld world(Display& display) {
        return {
            games_, choices_, display, keyboard_, *controls_, dialog_, game_.is_played ? &game_ : nullptr};
    }

    GameList games_;
    Settings settings_;
    Choices choices_;
    Game game_;
    Keyboard keyboard_;
    GamepadSystem gamepads_;
    Pointers::FindDevices find_pointers_ = system_devices;
    std::optional<Controls> controls_;
    FileDialog dialog_;

private:
    static Settings read(const std::string& file) {
        Settings settings;
        EXPECT_TRUE(file.empty() || settings.load(file));
        return settings;
    }
};

}  // namespace ivra
