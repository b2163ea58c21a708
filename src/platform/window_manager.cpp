/*
 * Asks the X server what the root window says about the window manager, and where a window lies on
 * it.
 */
#include "platform/window_manager.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <algorithm>
#include <span>

namespace ivra {

bool window_manager_fills_displays(void* x_display) {
    if (!x_display) return true;
    Display* const display = static_cast<Display*>(x_display);
    const Atom abilities = XInternAtom(display, "_NET_SUPPORTED", False);
    const Atom fills = XInternAtom(display, "_NET_WM_STATE_FULLSCREEN", False);
    constexpr long most = 4096;
    Atom type = None;
    int bits = 0;
    unsigned long count = 0, left = 0;
    unsigned char* found = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), abilities, 0, most, False, XA_ATOM, &type, &bits,
                       &count, &left, &found);
    if (!found) return false;
    // Xlib stores 32-bit items as longs, the size of Atom, so the cast also holds on 64-bit
    // systems. Data in another format is not read.
    const bool is_there =
        bits == 32 && std::ranges::count(std::span(reinterpret_cast<Atom*>(found), count), fills);
    XFree(found);
    return is_there;
}

std::optional<DesktopPosition> window_position(void* x_display, unsigned long x_window) {
    if (!x_display) return {};
    Display* const display = static_cast<Display*>(x_display);
    DesktopPosition corner;
    Window child = None;
    // A window that is gone causes a BadWindow error. Xlib's default handler would end the
    // program, so take_x_errors() must have been called before.
    if (!XTranslateCoordinates(display, x_window, DefaultRootWindow(display), 0, 0, &corner.x, &corner.y,
                               &child))
        return {};
    return corner;
}

}  // namespace ivra
