#include "platform/x_errors.h"

#include <X11/Xlib.h>

#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <utility>

namespace ivra {

namespace {

XErrorHandler others = nullptr;

// Guards `last_function`. take_server_loss() keeps this mutex locked until the program has ended, so that no
// other thread can change `last_function` or end the program a second time.
std::mutex last_lock;
std::function<void()> last_function;

int take_error(Display* display, XErrorEvent* error) {
    return error->error_code == BadWindow ? 0 : others(display, error);
}

int take_server_loss(Display*) {
    last_lock.lock();
    std::fputs("ERROR: the X server is gone: Ivra ends\n", stderr);
    if (last_function) last_function();
    std::fflush(stdout);            // quick_exit() does not write the buffered output
    std::quick_exit(EXIT_FAILURE);  // exit() would wait for the drivers
}

}  // namespace

void take_x_errors() {
    if (others) return;
    others = XSetErrorHandler(take_error);
    XSetIOErrorHandler(take_server_loss);
}

BeforeServerLoss::BeforeServerLoss(std::function<void()> function) {
    const std::lock_guard hold(last_lock);
    last_function = std::move(function);
}

BeforeServerLoss::~BeforeServerLoss() {
    const std::lock_guard hold(last_lock);
    last_function = nullptr;
}

}  // namespace ivra
