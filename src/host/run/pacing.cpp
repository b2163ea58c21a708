/*
 * Adds one period per frame, and drops a backlog of over two periods.
 */
#include "host/run/pacing.h"

#include <algorithm>

namespace ivra {

int64_t Pacing::wait_for_next(int64_t now, int64_t period) {
    due_ += period;
    if (now - due_ > 2 * period) due_ = now;
    return std::max<int64_t>(due_ - now, 0);
}

}  // namespace ivra
