/*
 * Maps a window position to fractions of the game's own picture, from 0 to just below 1, and marks
 * positions outside it as off the screen.
 */
#include "host/input/pointing/picture_geometry.h"

#include <cmath>

#include "machine/frame_inputs.h"

namespace ivra {

Aim aim_at(const PictureGeometry& shown, double x, double y, const Buttons& buttons) {
    // Stays off the screen if the picture has no size.
    Aim aim{.x = -1, .y = -1};
    const PictureGeometry::Area& picture = shown.picture;
    if (picture.width > 0 && picture.height > 0) {
        const auto middle = [](double pixel) { return std::floor(pixel) + 0.5; };
        const double added = shown.widen / double{screen_width};  // extra width on each side
        // With 64 columns added to each side of 640, `added` is 0.1, and the edges become -0.1 and
        // 1.1.
        aim.x = (middle(x) - picture.x) / picture.width * (1 + 2 * added) - added;
        aim.y = (middle(y) - picture.y) / picture.height;
    }
    aim.off_screen = aim.x < 0 || aim.x >= 1 || aim.y < 0 || aim.y >= 1;
    for (uint32_t button = 0; button < aim.buttons.size(); ++button)
        aim.buttons[button] = buttons.is_held(button);
    return aim;
}

}  // namespace ivra
