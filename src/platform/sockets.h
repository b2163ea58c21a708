// TCP for linked cabinets and for other programs on this computer. A wait never lasts longer than a tenth of
// a second without a look at the stop flag, which another thread sets.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <string>

#include "platform/descriptor.h"

namespace ivra {

enum class ReachableFrom : uint8_t { ThisComputer, Network };

// None when the port is taken.
Descriptor socket_listen(ReachableFrom reach, uint16_t port);
// None when nobody waits to come in.
Descriptor socket_accept(const Descriptor& listener);
// None when nobody answers within a second; to look up a name may take longer.
Descriptor socket_connect(const std::string& host, uint16_t port);

// Waits up to 100 ms until there is something to read, to accept, or the peer is gone. Either may be none.
struct SocketsReadable {
    bool first = false;
    bool second = false;
};
SocketsReadable sockets_wait_readable(const Descriptor& first, const Descriptor& second);

// All of the bytes, or false: the peer is gone, or a stop was asked for.
bool socket_recv_exact(const Descriptor& socket, std::span<uint8_t> bytes, const std::atomic<bool>& stop);
bool socket_send_all(const Descriptor& socket, std::span<const uint8_t> bytes, const std::atomic<bool>& stop);

}  // namespace ivra
