// Shows the Input page in a window of any size, with virtual devices, for a developer to look at:
//     IVRA_WINDOW_SHOT=FILE build/tests/show-input 1280x720 GAME keyboard|pad|wheel [SECTION.KEY=VALUE]
//     [+held] [KEY...]
// It also prints how long a frame of the page takes on the main thread.
// `+held` presses some of the device's buttons and axes. KEY is the name of a key to press, such as "Down".
// "+Down" presses the key and keeps it held.
#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>

#include "host/input/key_event.h"
#include "host/input/virtual_device.h"
#include "host/screen/display.h"
#include "host/ui/menus.h"
#include "host/ui/pages/pages.h"
#include "host/ui/settings_window.h"
#include "library/game_list.h"

using namespace ivra;

namespace {

VirtualDevice::Kind device_kind(const std::string& name) {
    if (name == "wheel")
        return {.name = "Racing Wheel",
                .type = SDL_JOYSTICK_TYPE_WHEEL,
                .vendor = 0x1234,
                .product = 0x5678,
                .axes = 4,
                .buttons = 20,
                .hats = 1};
    return {.name = "Xbox 360 Controller", .vendor = 0x045e, .product = 0x028e};
}

void hold(VirtualDevice& device) {
    for (const int button : {0, 4, 7, 9}) device.button(button, true);
    for (const int axis : {0, 1, 3}) device.axis(axis, 24000);
}

// Draws many frames and returns the time of the fastest. The graphics card's work is not included.
double milliseconds_for_a_frame(MenuWorld& world) {
    MenuKit kit(world.display.sdl_window());
    const std::unique_ptr<MenuPage> page = make_input_page(world);
    uint64_t fastest = UINT64_MAX;
    MenuTab tab = MenuTab::Input;
    for (int frame = 0; frame < 200; ++frame) {
        const uint64_t start = SDL_GetTicksNS();
        WidgetContext widgets = kit.begin_frame({});
        draw_settings_window(widgets, tab, *page, {}, {});
        kit.end_frame();
        fastest = std::min(fastest, SDL_GetTicksNS() - start);
    }
    return static_cast<double>(fastest) / 1e6;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 4 || !SDL_Init(SDL_INIT_VIDEO)) return 1;
    GameList games;
    if (!games.load(IVRA_SOURCE_DIR "/tests/host/ui/controls/panels/ivra-games.json") ||
        !games.add(IVRA_SOURCE_DIR "/data/ivra-games.json"))
        return 1;
    const std::string game_name = argv[2], device_name = argv[3];
    Settings settings;
    Choices choices(settings, "", {});
    choices.change({{"display", "window", argv[1]}, {"menu", "animations", "off"}});
    for (int i = 4; i < argc; ++i) {
        const std::string text = argv[i];
        const size_t equals = text.find('='), dot = text.rfind('.', equals);
        if (equals != text.npos && dot != text.npos)
            choices.change(
                {{text.substr(0, dot), text.substr(dot + 1, equals - dot - 1), text.substr(equals + 1)}});
    }
    std::optional<VirtualDevice> device;
    if (device_name != "keyboard") device.emplace(device_kind(device_name));

    const Game game = game_description(games, game_name).value();
    const auto display = make_display(choices.run());
    if (!display) return 1;
    Keyboard keyboard;
    GamepadSystem gamepads;
    Controls controls(keyboard, gamepads, game, settings);
    FileDialog dialog;
    Menus menus({games, choices, *display, keyboard, controls, dialog, &game});
    std::printf("a frame takes %.2f ms\n", milliseconds_for_a_frame(menus.world()));
    menus.open(MenuTab::Input);
    const auto settle = [&] {
        menus.draw_again();
        while (menus.next().what != Request::What::Frame || !menus.has_settled()) menus.rest();
    };
    settle();
    for (int i = 4; i < argc; ++i) {
        if (std::strchr(argv[i], '=')) continue;
        if (std::strcmp(argv[i], "+held") == 0 && device) {
            hold(*device);
        } else {
            const SDL_Keycode key = SDL_GetKeyFromName(argv[i][0] == '+' ? argv[i] + 1 : argv[i]);
            for (const bool down : {true, false}) {
                SDL_Event event = key_event(key, down);
                if (down || argv[i][0] != '+') SDL_PushEvent(&event);
            }
        }
        settle();
    }
    return 0;
}
