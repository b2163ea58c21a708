/*
 * Holds back a connection's first log line until the connection has lasted, and logs the end only
 * after that.
 */
#include "machine/link/connection_logger.h"

#include <cstdio>
#include <utility>

namespace ivra {

ConnectionLogger::ConnectionLogger(std::string linked, std::string gone, LinkTime start)
    : linked_(std::move(linked)), gone_(std::move(gone)), start_(start) {}

bool ConnectionLogger::update(LinkTime now) {
    if (!has_lasted_ && now - start_ >= lasting) {
        has_lasted_ = true;
        std::printf("network board: %s\n", linked_.c_str());
    }
    return has_lasted_;
}

bool ConnectionLogger::end(LinkTime now) {
    // Updating first prints the linked line even if nobody called update() in time.
    if (update(now)) std::printf("network board: %s\n", gone_.c_str());
    return has_lasted_;
}

}  // namespace ivra
