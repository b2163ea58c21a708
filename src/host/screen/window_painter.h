// Draws everything in the window: the game's picture and its surroundings, the menu, and the loading picture.
// Call all functions on the drawing thread.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "host/render/backdrop.h"
#include "host/render/bezel.h"
#include "host/render/bezel_overlay.h"
#include "host/render/board_picture.h"
#include "host/render/filter/picture_filter.h"
#include "host/render/host_graphics.h"
#include "host/render/menu_painter.h"
#include "host/render/placement.h"
#include "host/render/side_glow.h"
#include "host/screen/captures.h"
#include "host/screen/switches.h"
#include "options/known_settings.h"

namespace ivra {

// The settings for painting one frame. Each frame has its own copy, so the main thread can change the
// original at any time.
struct WindowFrame {
    uint32_t number = 0;  // the board's frame number
    bool late = false;
    WindowSize window;
    PictureSettings picture;
    Placement placement;
    // The path of the filter's preset. Empty if there is no filter. Widened pictures are never filtered.
    std::string filter;
    bool glow = false;  // true: there is a glow around the picture
    SindenBorder border;
    std::shared_ptr<const MenuPicture> menu;  // on top of everything else; null: no menu
};

class WindowPainter {
public:
    WindowPainter(HostGraphics& graphics, const ScreenSwitches& switches);

    Drawing& drawing() { return *drawing_; }

    // Each of these functions paints the window and shows it.
    void paint(const WindowFrame& frame, BoardPicture& board);
    void paint_again(const WindowFrame& frame);  // paints the last picture again
    void paint_black(const WindowFrame& frame);
    void paint_loading(const WindowFrame& frame, const std::string& title, uint32_t done, uint32_t total);

    // Paints the menu and its background, without the game. `name` is used in the file names of screenshots.
    void paint_menu(const WindowFrame& frame, const char* name);

    // These functions set the menu's background: the game's last picture, the last menu, or black.
    void set_backdrop_to_game();
    void set_backdrop_to_menu();
    void clear_backdrop() { set_backdrop({}); }

    void forget_picture() { picture_ = {}; }                   // call this when the board is detached
    void set_bezel(const std::optional<BezelPicture>& bezel);  // empty: removes the bezel
    // Sets up vertical sync. Prints an error line and returns false if the driver refuses.
    bool set_wait(const DisplayWait& wait);

private:
    void place_picture(const WindowFrame& frame);
    void paint_around(const WindowFrame& frame);
    void take_menu(const WindowFrame& frame);
    void paint_border(const WindowFrame& frame);
    void set_backdrop(const PictureInfo& picture);
    void clear(const WindowFrame& frame);
    void show(const WindowFrame& frame, const char* name);

    HostGraphics& graphics_;
    const std::unique_ptr<Drawing> drawing_;
    const Captures captures_;
    PictureFilter filter_;
    std::optional<SideGlow> glow_;  // made when it is first wanted
    std::optional<BezelOverlay> bezel_;
    std::optional<MenuPainter> menu_;  // made when it is first wanted
    std::optional<Backdrop> backdrop_;
    PictureInfo picture_;
};

}  // namespace ivra
