// Helpers for tests that link cabinets on this computer.
#pragma once

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <thread>

#include "platform/sockets.h"

namespace ivra {

// Returns a different port each time. It is below 32768, because Linux uses higher ports for any outgoing
// connection. A UDP socket reserves the port until the program ends, so that other tests running now don't
// choose it.
inline uint16_t free_port() {
    static auto port = static_cast<uint16_t>(
        10'000 + std::chrono::steady_clock::now().time_since_epoch().count() / 1000 % 20'000);
    for (;;) {
        sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(++port), .sin_addr = {}, .sin_zero = {}};
        const int mark = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
        if (bind(mark, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
            socket_listen(ReachableFrom::Network, port))
            return port;
        close(mark);
    }
}

inline void wait_until(const std::function<bool()>& ready) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!ready()) {
        ASSERT_LT(std::chrono::steady_clock::now(), end);
        std::this_thread::yield();
    }
}

}  // namespace ivra
