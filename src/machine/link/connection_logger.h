// Logs the start and end of a connection to another cabinet. Connections that fail within two seconds are not
// logged, since there may be many.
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

    // Returns true if the connection has lasted at least two seconds.
    bool update(LinkTime now);
    bool end(LinkTime now);

private:
    std::string linked_, gone_;  // the lines to log
    LinkTime start_;
    bool has_lasted_ = false;
};

}  // namespace ivra
