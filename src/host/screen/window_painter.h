// Fills the window: the game's picture, what stands around it, and the loading picture. It lives on the
// drawing thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "host/render/bezel.h"
#include "host/render/board_picture.h"
#include "host/render/furniture.h"
#include "host/render/host_graphics.h"
#include "host/render/placement.h"
#include "host/screen/captures.h"
#include "options/known_settings.h"

namespace ivra {

// What a frame is painted with. Each has a copy, so the main thread changes its own whenever it likes.
struct WindowFrame {
    uint32_t number = 0;  // the board's
    bool late = false;
    WindowSize window;
    PictureSettings picture;
    Placement placement;
    bool glow = false;  // beside the picture
    SindenBorder border;
    std::string filter;  // preset file; empty: none
};

class WindowPainter {
public:
    WindowPainter(HostGraphics& graphics, const std::string& program_cache, const ScreenSwitches& switches);

    Drawing& drawing() { return *drawing_; }

    // Each of these presents the window.
    void paint(const WindowFrame& frame, BoardPicture& board);
    void paint_again(const WindowFrame& frame);  // the picture that is there
    void paint_black(const WindowFrame& frame);
    void paint_loading(const WindowFrame& frame, const std::string& title, uint32_t done, uint32_t total);

    void set_bezel(const BezelPicture* bezel);  // none: takes it away
    // Whether frames wait for the display. The next frame has it.
    void set_vsync(bool on_time, bool late);

private:
    void paint_window(const WindowFrame& frame, const char* name);
    void present(const WindowFrame& frame, const char* name);
    void wait_for_display(bool wait);

    HostGraphics& graphics_;
    const std::unique_ptr<Drawing> drawing_;
    const Captures captures_;
    Furniture furniture_;
    PictureInfo picture_;
    bool vsync_on_time_ = false, vsync_late_ = false, vsync_now_ = false;
};

}  // namespace ivra
