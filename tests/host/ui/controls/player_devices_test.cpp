// Tests how players choose their devices on the Input page.
#include <gmock/gmock.h>

#include "host/ui/menus_fixture.h"

namespace ivra {
namespace {

constexpr const char* games =
    R"({"name": "duel", "title": "Duel", "mach": "hikaru", "sections": [{}], "controls": [
        {"name": "Fire", "id": "fire", "switch": "1P PUSH1", "role": "button1"},
        {"name": "Fire", "id": "fire2", "switch": "2P PUSH1", "role": "button1", "player": 2}]})";

using PlayerDevicesTest = MenusTest;

// Both players have the same model of pad. Player 1 unplugs their pad, and chooses the other pad. This does
// not change the settings, which only name the model. But player 1 must get the pad.
TEST_F(PlayerDevicesTest, WhosePadIsGoneMayTakeThatOfTheOther) {
    const VirtualDevice::Kind usual_pad = {.name = "Usual pad", .vendor = 0x045e, .product = 0x028e};
    VirtualDevice first(usual_pad);
    const VirtualDevice second(usual_pad);
    choices_.change({{"display", "window", "640x480"}});
    start(games, "duel");
    const Devices& devices = controls_->devices();
    choices_.change({{"players.duel", "p1", devices.pad(0)->device().guid + " Usual pad"},
                     {"players.duel", "device1", "pad"}});
    settle();
    first.unplug();
    settle();
    EXPECT_EQ(devices.pad(0), nullptr);

    menus_->open(MenuTab::Input);
    settle();
    click(100, 81);  // opens player 1's list of devices
    tap(SDLK_DOWN);
    tap(SDLK_RETURN);
    ASSERT_NE(devices.pad(0), nullptr);
    EXPECT_EQ(devices.pad(0)->device().id, second.id());
    EXPECT_EQ(devices.pad(1), nullptr);
}

// The picture of the mouse has more vertices while a button is held, because the button lights up.
TEST_F(PlayerDevicesTest, OnlyPlayer1IsShownTheMouse) {
    choices_.change({{"display", "window", "640x480"}});
    start(games, "duel");
    menus_->open(MenuTab::Input);
    const auto vertices_while = [&](bool is_held) {
        SDL_Event event{};
        event.type = is_held ? SDL_EVENT_MOUSE_BUTTON_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
        event.button.windowID = window();
        event.button.button = SDL_BUTTON_RIGHT;
        event.button.down = is_held;
        SDL_PushEvent(&event);
        settle();
        return menus_->menu().make_picture()->vertices.size();
    };
    for (const size_t player : {0, 1}) {
        menus_->world().edited_player = player;
        const size_t held = vertices_while(true), released = vertices_while(false);
        EXPECT_EQ(held > released, player == 0) << held << " and " << released;
    }
}

}  // namespace
}  // namespace ivra
