#include "platform/signals.h"

#include <csignal>

namespace ivra {

namespace {

volatile std::sig_atomic_t end_was_asked = 0;

}  // namespace

void take_signals() {
    std::signal(SIGPIPE, SIG_IGN);
    const auto before = std::signal(SIGHUP, [](int) { end_was_asked = 1; });
    if (before == SIG_IGN) std::signal(SIGHUP, SIG_IGN);  // started to outlive its terminal, as with nohup
}

bool end_asked() {
    return end_was_asked != 0;
}

}  // namespace ivra
