// Draws every widget in every theme and in small, medium and large windows, for people to look at:
//     build/tests/show-widgets FOLDER
// It also prints how much time the main thread needs per frame.
#include <SDL3/SDL.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "host/gl/gl_graphics.h"
#include "host/gl/x_display.h"
#include "host/menu_kit/sample_page.h"
#include "host/render/menu_painter.h"
#include "host/screen/captures.h"

using namespace ivra;

namespace {

double milliseconds_since(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void show(const MenuTheme& theme, int width, int height, const std::string& folder) {
    // Counted from the tabs at place 0, 5 steps pass the four buttons and land on the device list.
    // The 14 steps go further, into the rows. Both numbers depend on the order in which the sample
    // page draws its items.
    const int32_t opened_item = theme.kind.empty() ? 5 : 14;
    const GraphicsInterface gl = open_gl();
    // SDL applies OpenGL attributes when it creates a window, so they must be set before that.
    gl.set_window_attributes();
    SDL_Window* const window = SDL_CreateWindow("Widgets", width, height, gl.window_flags);
    const std::unique_ptr<HostGraphics> graphics = gl.make(window);
    const std::unique_ptr<Drawing> drawing = graphics->make_drawing();
    {
        // The kit and the painter live in this block, so they are gone before the window is
        // destroyed. The clock starts before they are made, and `first` thus includes their setup.
        const auto start = std::chrono::steady_clock::now();
        MenuKit kit(window);
        MenuPainter painter(*drawing);
        SampleValues values;
        MenuFocus focus;
        double first = 0, fastest = 1e9;
        std::shared_ptr<const MenuPicture> picture;
        for (int frame = 0; frame < 100; ++frame) {
            const auto frame_start = std::chrono::steady_clock::now();
            // Goes to a list and opens it.
            const MenuSteps steps = {.down = frame == 1   ? 1
                                             : frame == 2 ? opened_item
                                                          : 0,
                                     .press = frame == 3};
            WidgetContext widgets = kit.begin_frame({.theme = &theme, .focus = &focus, .steps = steps});
            draw_sample_window(widgets, values);
            picture = kit.end_frame();
            if (frame == 0) first = milliseconds_since(start);
            // The minimum leaves out frames that something else slowed down. Painting comes later
            // and is not part of these times.
            fastest = std::min(fastest, milliseconds_since(frame_start));
        }
        // Only the picture of the last frame is painted, long after the press that opens the list.
        painter.take(picture);
        const std::string name = folder + "/" + std::string(theme.key) + "-" + std::to_string(width);
        ScreenSwitches switches;
        switches.screenshots = name;
        Captures(switches).take_picture(*drawing, painter.draw_into_picture().info(), 0);
        std::printf("%s: first frame after %.1f ms, others %.2f ms, %zu draws, %zu vertices\n", name.c_str(),
                    first, fastest, picture->draws.size(), picture->vertices.size());
    }
    SDL_DestroyWindow(window);
}

}  // namespace

int main(int argc, char** argv) {
    // Without exactly one argument, an X display and SDL's video part, nothing is drawn and the
    // exit code is 1.
    if (argc != 2 || !XDisplay::is_there() || !SDL_Init(SDL_INIT_VIDEO)) return 1;
    const std::pair<int, int> sizes[] = {{640, 480}, {1280, 720}, {3840, 2160}};
    for (const auto& [width, height] : sizes)
        for (const MenuTheme& theme : menu_themes()) show(theme, width, height, argv[1]);
}
