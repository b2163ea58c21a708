// Fills the window: the game's picture, everything around it, and the loading picture. Used only on the
// drawing thread.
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

// What a frame is painted with. Each frame has a copy, so the main thread can change the original at any
// time.
struct WindowFrame {
    uint32_t number = 0;  // as the board counts its frames
    bool late = false;
    WindowSize window;
    PictureSettings picture;
    Placement placement;
    // The path of the filter's preset. Empty: no filter. Widened pictures are never filtered.
    std::string filter;
    bool glow = false;  // around the picture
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

    // Paints only the menu. The name is for screenshots of the window.
    void paint_menu(const WindowFrame& frame, const char* name);

    // What stands behind the menu: the game's last picture, the menu that was painted last, or nothing.
    void set_backdrop_to_game();
    void set_backdrop_to_menu();
    void clear_backdrop() { set_backdrop({}); }

    void forget_picture() { picture_ = {}; }                   // call this when its board is detached
    void set_bezel(const std::optional<BezelPicture>& bezel);  // empty: removes the bezel
    bool set_wait(const DisplayWait& wait);  // false, after one error line, if the driver refuses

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
