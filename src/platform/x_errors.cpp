#include "platform/x_errors.h"

#include <X11/Xlib.h>

namespace ivra {

static XErrorHandler others = nullptr;

static int take_error(Display* display, XErrorEvent* error) {
    return error->error_code == BadWindow ? 0 : others(display, error);
}

void outlive_lost_windows() {
    if (!others) others = XSetErrorHandler(take_error);
}

}  // namespace ivra
