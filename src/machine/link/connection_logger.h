// What the log tells of a connection with another cabinet. Many end at once and come again, as those of two
// that take each other's place. So one is told when it has lasted two seconds, and then its end is, too.
#pragma once

#include <chrono>
#include <string>

namespace ivra {

using LinkTime = std::chrono::steady_clock::time_point;
using LinkClock = LinkTime (*)();

class ConnectionLogger {
public:
    static constexpr std::chrono::seconds lasting{2};

    ConnectionLogger(std::string linked, std::string gone, LinkTime start);

    // Both: whether it has lasted.
    bool update(LinkTime now);
    bool end(LinkTime now);

private:
    std::string linked_, gone_;  // lines of the log
    LinkTime start_;
    bool has_lasted_ = false;
};

}  // namespace ivra
