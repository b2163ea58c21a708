// TCP for linked cabinets and for other programs on this computer. Nothing waits longer than a tenth of a
// second without a look at the stop flag, which another thread sets.
#pragma once

#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>

#include "platform/descriptor.h"

namespace ivra {

// An address in digits, such as "192.168.1.20" or the short "10.1", and no name.
bool is_address(const std::string& host);

enum class ReachableFrom : uint8_t { ThisComputer, Network };

// None when the port is taken.
Descriptor socket_listen(ReachableFrom reach, uint16_t port);
// None when nobody waits to come in.
Descriptor socket_accept(const Descriptor& listener);
// None when nobody answers within a second. To look up a name may take longer.
Descriptor socket_connect(const std::string& host, uint16_t port, const std::atomic<bool>& stop);
// At a path, to a program of this computer, which hears at once that nothing is wanted of it. None when
// nobody listens there; the peer is gone as soon as that program is awake. Never waits.
Descriptor socket_probe(const std::string& path);

// An address, such as "192.168.1.20", and a port.
struct SocketEnd {
    std::string address;
    uint16_t port = 0;
    bool operator==(const SocketEnd&) const = default;
};
struct SocketEnds {
    SocketEnd own, peer;
    // Whether both are sockets of one connection.
    bool meet(const SocketEnds& other) const { return own == other.peer && peer == other.own; }
};
SocketEnds socket_ends(const Descriptor& socket);

// Waits up to 100 ms until there is something to read or to accept, or a peer is gone.
void sockets_wait_readable(std::span<const Descriptor* const> sockets);
inline void sockets_wait_readable(std::initializer_list<const Descriptor*> sockets) {
    sockets_wait_readable(std::span(sockets.begin(), sockets.size()));
}

// What is there already: how many bytes. Nothing when the peer is gone.
std::optional<size_t> socket_receive(const Descriptor& socket, std::span<uint8_t> bytes);
// What the peer takes at once: how many bytes. Nothing when it is gone.
std::optional<size_t> socket_send(const Descriptor& socket, std::span<const uint8_t> bytes);
// False when the peer is gone, or takes nothing for some seconds, or a stop was asked for.
bool socket_send_all(const Descriptor& socket, std::span<const uint8_t> bytes, const std::atomic<bool>& stop);

// Ends another thread's wait for sockets, among which its descriptor stands.
class WakeUpCall {
public:
    WakeUpCall();

    void call() const;
    void answered() const;
    const Descriptor& descriptor() const { return descriptor_; }

private:
    Descriptor descriptor_;
};

}  // namespace ivra
