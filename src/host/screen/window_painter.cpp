/*
 * Paints the window in layers and presents it. For a game frame, the board's picture is drawn and
 * kept in picture_, placed in the window, and then surrounded by bezel, glow, menu and border in a
 * second pass that loads what is already there. Repainting reuses picture_ without the board.
 * Menu, black and loading screens start from a cleared window instead. Each path ends in show(),
 * which captures the window if asked and then presents it.
 */
#include "host/screen/window_painter.h"

#include <SDL3/SDL_error.h>

#include <cstdio>

#include "base/folders.h"
#include "host/render/areas.h"
#include "host/render/loading_picture.h"

namespace ivra {

// Makes a Drawing that caches its shader programs on disk.
static std::unique_ptr<Drawing> make_drawing(HostGraphics& graphics) {
    std::unique_ptr<Drawing> drawing = graphics.make_drawing();
    drawing->set_program_cache(path_join(cache_dir(), "programs"));
    return drawing;
}

// filter_ is built from *drawing_, so drawing_ must stay declared before it. That order also
// destroys the filter first.
WindowPainter::WindowPainter(HostGraphics& graphics, const ScreenSwitches& switches)
    : graphics_(graphics), drawing_(make_drawing(graphics)), captures_(switches), filter_(*drawing_) {}

static Area window_area(const WindowSize& window) {
    return whole_area(window.width, window.height);
}

// --- The game

void WindowPainter::paint(const WindowFrame& frame, BoardPicture& board) {
    picture_ = board.draw(*drawing_, frame.picture);
    // Captured before it is placed, so the screenshot has no filter, bezel or menu.
    captures_.take_picture(*drawing_, picture_, frame.number);
    place_picture(frame);
    board.placed();
    paint_around(frame);
    show(frame, "game");
    board.shown();
}

// Leaves out take_picture(), since the picture has not changed. The window is still captured,
// because its surroundings may have.
void WindowPainter::paint_again(const WindowFrame& frame) {
    place_picture(frame);
    paint_around(frame);
    show(frame, "again");
}

void WindowPainter::place_picture(const WindowFrame& frame) {
    filter_.set_preset(frame.placement.widen ? "" : frame.filter);
    // Without a picture the window must still be cleared, because paint_around() loads the
    // existing contents and would keep old ones.
    if (picture_.texture == HostTexture::None)
        clear(frame);
    else
        filter_.show(picture_, picture_area(frame.window, frame.placement), frame.window);
}

// Everything is prepared before the window pass begins. Within the pass, later layers cover
// earlier ones, so the border ends up on top of the menu.
void WindowPainter::paint_around(const WindowFrame& frame) {
    const Area place = picture_area(frame.window, frame.placement);
    const bool has_bezel = bezel_ && shows_bezel(frame.window, frame.placement);
    if (has_bezel) bezel_->prepare(frame.window);
    // A picture that fills the whole window leaves no room for a glow, so that work is skipped.
    const bool has_glow =
        frame.glow && picture_.texture != HostTexture::None && place != window_area(frame.window);
    if (has_glow) {
        if (!glow_) glow_.emplace(*drawing_);
        glow_->prepare(picture_, place, frame.window);
    }

    take_menu(frame);

    drawing_->begin_window_pass(frame.window.width, frame.window.height, LoadOp::Load);
    if (has_bezel) bezel_->draw();
    if (has_glow) glow_->draw(place, frame.window);
    if (menu_) menu_->draw();
    paint_border(frame);
    drawing_->end_pass();
    drawing_->check_errors("a frame");
}

// Must be called inside a window pass. Each bar is a clear of its own area in opaque white.
void WindowPainter::paint_border(const WindowFrame& frame) {
    if (!frame.border.enabled) return;
    const Area place =
        frame.border.window_style ? window_area(frame.window) : picture_area(frame.window, frame.placement);
    for (const Area& bar : border_bars(place, frame.border.size)) drawing_->clear(bar, {1, 1, 1, 1});
}

// --- The menu

void WindowPainter::take_menu(const WindowFrame& frame) {
    // Only a real menu creates the painter. Once it exists, it also receives null, which tells it
    // that the menu is gone.
    if (frame.menu && !menu_) menu_.emplace(*drawing_);
    if (menu_) menu_->take(frame.menu);
}

void WindowPainter::paint_menu(const WindowFrame& frame, const char* name) {
    take_menu(frame);
    // The backdrop and the menu are optional. With neither, the cleared window and perhaps a
    // border remain.
    if (backdrop_) backdrop_->prepare(frame.window);
    drawing_->begin_window_pass(frame.window.width, frame.window.height, LoadOp::Clear);
    if (backdrop_) backdrop_->draw();
    if (menu_) menu_->draw();
    paint_border(frame);
    drawing_->end_pass();
    drawing_->check_errors("the menu");
    show(frame, name);
}

void WindowPainter::set_backdrop(const PictureInfo& picture) {
    if (!backdrop_) backdrop_.emplace(*drawing_);
    backdrop_->keep(picture);
}

// After forget_picture() this passes an empty picture, just as clear_backdrop() does.
void WindowPainter::set_backdrop_to_game() {
    set_backdrop(picture_);
}

// Draws the last menu into a picture of its own, since the backdrop needs a picture. If no menu
// was ever taken, the backdrop gets an empty one.
void WindowPainter::set_backdrop_to_menu() {
    set_backdrop(menu_ ? menu_->draw_into_picture().info() : PictureInfo{});
}

// --- Without a picture

void WindowPainter::clear(const WindowFrame& frame) {
    drawing_->begin_window_pass(frame.window.width, frame.window.height, LoadOp::Clear);
    drawing_->end_pass();
}

void WindowPainter::paint_black(const WindowFrame& frame) {
    clear(frame);
    show(frame, "black");
}

void WindowPainter::paint_loading(const WindowFrame& frame, const std::string& title, uint32_t done,
                                  uint32_t total) {
    drawing_->begin_window_pass(frame.window.width, frame.window.height, LoadOp::Clear);
    // Uses the default placement, not the frame's, so the player's placement does not affect the
    // loading picture.
    for (const GreyArea& grey : loading_picture(title, done, total, picture_area(frame.window, {})))
        drawing_->clear(grey.area, {grey.grey, grey.grey, grey.grey, 1});
    drawing_->end_pass();
    show(frame, "loading");
}

// --- The window

void WindowPainter::show(const WindowFrame& frame, const char* name) {
    // Captures before presenting, because a back buffer's contents may be lost once it has been
    // shown.
    captures_.take_window(graphics_, frame.window, name, frame.number);
    graphics_.present(frame.late);
}

void WindowPainter::set_bezel(const std::optional<BezelPicture>& bezel) {
    if (bezel)
        bezel_.emplace(*drawing_, *bezel);
    else
        bezel_.reset();
}

bool WindowPainter::set_wait(const DisplayWait& wait) {
    if (graphics_.set_wait(wait)) return true;
    std::fprintf(stderr, "ERROR: screen: no vsync: '%s'\n", SDL_GetError());
    return false;
}

}  // namespace ivra
