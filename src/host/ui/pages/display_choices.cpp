#include "host/ui/pages/display_choices.h"

#include "host/ui/menu_world.h"
#include "library/machines.h"

namespace ivra {

// Ignores narrow gaps, since a picture can only be widened by whole columns.
static bool fills_window(const Display& display) {
    const Area picture = display.picture_place();
    const WindowSize window = display.window_pixels();
    return 1.0 * picture.width * picture.height > 0.99 * window.width * window.height;
}

std::string_view widescreen_note(const MenuWorld& world, std::string_view setting) {
    if (!world.game || world.display.picture_inputs().widen == 0) return "";
    // If the widened picture leaves part of the window free, Bezel::Blur still fills that part. Bezel::Image
    // never works in widescreen.
    if (setting == "bezel" && !fills_window(world.display))
        return world.choices.run().display.bezel == Bezel::Image ? "only Blur in widescreen" : "";
    const bool is_idle =
        setting == "filter" || setting == "bezel" ||
        (setting == "upscale_mode" && machine_traits(world.game->mach).picture == PictureKind::Usual);
    return is_idle ? "not in widescreen" : "";
}

}  // namespace ivra
