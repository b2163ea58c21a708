/*
 * Reports a connection once it has lasted for `lasting`, and reports its end only in that case.
 */
#include "machine/link/connection_news.h"

#include <cstdio>
#include <utility>

namespace ivra {

ConnectionNews::ConnectionNews(std::string linked, std::string gone, LinkTime start)
    : linked_(std::move(linked)), gone_(std::move(gone)), start_(start) {}

bool ConnectionNews::look(LinkTime now) {
    if (!has_lasted_ && now - start_ >= lasting) {
        has_lasted_ = true;
        std::printf("network board: %s\n", linked_.c_str());
    }
    return has_lasted_;
}

// Call this once per connection: has_lasted_ stays set, so another call would print the line
// again.
bool ConnectionNews::end(LinkTime now) {
    if (look(now)) std::printf("network board: %s\n", gone_.c_str());
    return has_lasted_;
}

}  // namespace ivra
