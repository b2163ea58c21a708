// Ivra's own game, played with a pad and with the keyboard.
#include <gtest/gtest.h>

#include <functional>

#include "host/input/controls.h"
#include "host/input/key_event.h"
#include "host/input/virtual_device.h"
#include "machine/hikaru/gpu/fingerprint.h"
#include "machine/hikaru/hikaru.h"
#include "machine/hikaru/own_game.h"

namespace ivra {
namespace {

// Runs the first 80 frames of the game, and returns the last picture that it drew.
std::string picture_after(const Game& game, const std::function<void(Controls&)>& start,
                          const std::function<void(Controls&)>& steer) {
    const Settings settings;
    Keyboard keyboard;
    GamepadSystem gamepads;
    Controls controls(keyboard, gamepads, game, settings);
    Hikaru board(game, {});
    std::string picture;
    for (int frame = 0; frame < 80; ++frame) {
        // The first 40 frames run without input so that the title can appear. `start` acts before
        // frame 40 and `steer` before frame 50, which leaves 30 frames for the steering to change
        // the picture.
        if (frame == 40) start(controls);
        if (frame == 50) steer(controls);
        // A virtual pad reaches the controls through SDL's queue, so the queue is emptied after
        // `start` and `steer` and before inputs() is read. press() goes around the queue and calls
        // handle_event() itself.
        for (SDL_Event event; SDL_PollEvent(&event);) controls.handle_event(event);
        board.run_frame({.cabinet = controls.inputs(), .picture = {}});
        const auto scene = std::dynamic_pointer_cast<const hikaru::Scene>(board.scene());
        // A frame without lines keeps the earlier picture, so the result is empty only if no frame
        // drew a line.
        if (const std::string lines = hikaru::display_list_lines(*scene, true); !lines.empty())
            picture = lines;
    }
    return picture;
}

void press(Controls& controls, SDL_Keycode key) {
    controls.handle_event(key_event(key, true));
}

TEST(OwnGame, IsStartedAndSteeredWithPadAndKeyboard) {
    const Game game = own_game();
    const auto nothing = [](Controls&) {};
    const auto starts = [](Controls& controls) { press(controls, SDLK_1); };
    const std::string title = picture_after(game, nothing, nothing);
    const std::string straight = picture_after(game, starts, nothing);
    EXPECT_NE(straight, title);
    // Steering without a start must leave the title as it was.
    EXPECT_EQ(picture_after(game, nothing, [](Controls& controls) { press(controls, SDLK_LEFT); }), title);
    const std::string left =
        picture_after(game, starts, [](Controls& controls) { press(controls, SDLK_LEFT); });
    EXPECT_NE(left, straight);

    VirtualDevice pad({.name = "Pad"});
    const auto pad_starts = [&](Controls&) { pad.button(SDL_GAMEPAD_BUTTON_START, true); };
    const std::string pad_left =
        picture_after(game, pad_starts, [&](Controls&) { pad.axis(SDL_GAMEPAD_AXIS_LEFTX, -32768); });
    EXPECT_NE(pad_left, straight);
    // The pad outlives each run. Without this release, the next run would begin with the stick
    // still pushed to the left and the start button already down.
    pad.axis(SDL_GAMEPAD_AXIS_LEFTX, 0);
    pad.button(SDL_GAMEPAD_BUTTON_START, false);
    // This holds only because equal input at equal frames gives equal pictures.
    EXPECT_EQ(picture_after(game, pad_starts, nothing), straight);
}

}  // namespace
}  // namespace ivra
