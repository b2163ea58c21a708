/*
 * Prints the first access for each pair of kind and address, and nothing new after 10,000
 * different pairs.
 */
#include "machine/gaelco3d/access_log.h"

#include <cstdio>

namespace ivra::gaelco3d {

void AccessLog::log_once(const char* kind, uint32_t address, uint32_t value) {
    const std::lock_guard hold(lock_);
    if (logged_.size() < most_logged && logged_.emplace(kind, address).second)
        std::fprintf(stderr, "gaelco3d: %s %06X (%08X)\n", kind, address, value);
}

}  // namespace ivra::gaelco3d
