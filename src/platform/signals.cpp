/*
 * Records a hangup in a flag that end_asked() reads, until end_at_once_when_asked() restores the
 * default action, which ends the process.
 */
#include "platform/signals.h"

#include <pthread.h>
#include <sys/prctl.h>

#include <csignal>
#include <initializer_list>

namespace ivra {

namespace {

// The handler does nothing but set this flag, because few operations are allowed inside a signal
// handler.
volatile std::sig_atomic_t end_was_asked = 0;

}  // namespace

void take_signals() {
    std::signal(SIGPIPE, SIG_IGN);
    const auto before = std::signal(SIGHUP, [](int) { end_was_asked = 1; });
    if (before == SIG_IGN) std::signal(SIGHUP, SIG_IGN);  // nohup: the program must outlive its terminal
}

bool end_asked() {
    return end_was_asked != 0;
}

void end_at_once_when_asked() {
    for (const int signal : {SIGHUP, SIGINT, SIGTERM})
        if (std::signal(signal, SIG_DFL) == SIG_IGN) std::signal(signal, SIG_IGN);
    ::pthread_atfork(nullptr, nullptr, [] { ::prctl(PR_SET_PDEATHSIG, SIGTERM); });
}

}  // namespace ivra
