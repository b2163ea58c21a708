// Measures how much time the main thread spends on inputs and feedback per frame, while eight devices move at
// once.
#include <chrono>
#include <cstdio>
#include <deque>

#include "host/input/controls.h"
#include "host/input/driving_game.h"
#include "host/input/virtual_device.h"
#include "host/run/test_board.h"

int main() {
    using namespace ivra;
    using Clock = std::chrono::steady_clock;
    constexpr int frames = 20'000;

    // A deque builds each device in place and does not move the earlier ones when it grows.
    std::deque<VirtualDevice> devices;
    for (int i = 0; i < 4; ++i) {
        devices.emplace_back(VirtualDevice::Kind{.name = "Pad"});
        devices.emplace_back(VirtualDevice::Kind{.name = "Wheel",
                                                 .type = SDL_JOYSTICK_TYPE_WHEEL,
                                                 .vendor = 0x046d,
                                                 .product = 0xc24f,
                                                 .axes = 8,
                                                 .buttons = 30});
    }
    const Game game = driving_game();
    const Settings settings;
    Keyboard keyboard;
    GamepadSystem gamepads;
    Controls controls(keyboard, gamepads, game, settings);
    TestBoard board;
    const std::vector<int16_t> sound(1470, 12000);

    Clock::duration all{}, longest{};
    for (int frame = 0; frame < frames; ++frame) {
        for (VirtualDevice& device : devices) {
            // Each axis climbs by 700 per frame from -32768 and wraps around after about 94
            // frames, so it moves in every frame.
            for (int axis = 0; axis < 4; ++axis) device.axis(axis, frame * 700 % 65536 - 32768);
            // Button 3, for example, goes down in frame 3 and up in frame 13. Every frame thus
            // changes one button of each device.
            device.button(frame % 10, frame % 20 < 10);
        }
        // The clock starts only now, so the time for moving the virtual devices does not count.
        // Fetching their events does.
        const auto start = Clock::now();
        for (SDL_Event event; SDL_PollEvent(&event);) controls.handle_event(event);
        controls.inputs();
        controls.feed_back(board, sound);
        const auto took = Clock::now() - start;
        all += took;
        // The average hides single slow frames, so the longest one is kept as well.
        longest = std::max(longest, took);
    }
    const auto microseconds = [](Clock::duration time) {
        return std::chrono::duration<double, std::micro>(time).count();
    };
    std::printf("%.1f microseconds a frame, %.1f at most\n", microseconds(all) / frames,
                microseconds(longest));
}
