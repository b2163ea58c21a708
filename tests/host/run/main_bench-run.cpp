// Measures the run loop's own CPU time per frame. The board does nothing.
#include <SDL3/SDL_init.h>

#include <cstdio>
#include <ctime>

#include "host/gl/x_display.h"
#include "host/run/game_run.h"
#include "host/run/test_board.h"

int main() {
    using namespace ivra;
    // The same constant stops the run and divides the total, so the average stays right if the
    // number changes.
    constexpr int frames = 2000;
    // Without an X display or SDL's video subsystem there is nothing to measure, so the program
    // ends with status 1 and prints no figure.
    if (!XDisplay::is_there() || !SDL_InitSubSystem(SDL_INIT_VIDEO)) return 1;
    RunOptions options;
    options.unthrottled = true;
    options.stop_frame = frames;
    const auto display = make_display(options);
    if (!display) return 1;
    TestPicture::Calls calls;
    display->attach({"Nothing", std::make_unique<TestPicture>(calls), 0});
    TestBoard board;
    const Game game;
    FileDialog dialog;
    ChosenGame next_game;
    const GameList games;
    Settings settings;
    Choices choices(settings, "", options);
    Keyboard keyboard;
    GamepadSystem gamepads;
    Controls controls(keyboard, gamepads, game, settings);
    GameRun run({.game = game,
                 .games = games,
                 .choices = choices,
                 .keyboard = keyboard,
                 .board = board,
                 .display = *display,
                 .controls = controls,
                 .shaking_sound = ShakingSound(game, board.sound_rate()),
                 .dialog = dialog,
                 .next_game = next_game,
                 .options = options});
    // Reads the calling thread's CPU time in milliseconds. Time asleep and the work of other
    // threads do not count. For example, 2 s and 500,000 ns give 2000.5.
    const auto used = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
    };
    // The clock is first read after the display, board and controls are set up, so their cost
    // stays out of the average.
    const double before = used();
    run.run();
    std::printf("%.3f ms a frame\n", (used() - before) / frames);
}
