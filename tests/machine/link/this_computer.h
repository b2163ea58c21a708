// Ports and time, for tests that link cabinets on this computer.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <thread>

#include "platform/sockets.h"

namespace ivra {

// Another one each time, from a range that the system gives to no connection.
inline uint16_t free_port() {
    static auto port = static_cast<uint16_t>(
        10'000 + std::chrono::steady_clock::now().time_since_epoch().count() / 1000 % 20'000);
    while (!socket_listen(ReachableFrom::Network, ++port)) continue;
    return port;
}

inline void wait_until(const std::function<bool()>& ready) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (!ready()) {
        ASSERT_LT(std::chrono::steady_clock::now(), end);
        std::this_thread::yield();
    }
}

}  // namespace ivra
