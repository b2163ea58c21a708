// TCP for linked cabinets and for other programs on this computer. No function waits longer than a tenth of a
// second before it checks the stop flag, which another thread sets.
#pragma once

#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>

#include "platform/descriptor.h"

namespace ivra {

// True for an address in digits, such as "192.168.1.20" or the short "10.1", and false for a name.
bool is_address(const std::string& host);

enum class ReachableFrom : uint8_t { ThisComputer, Network };

// Empty if the port is taken.
Descriptor socket_listen(ReachableFrom reach, uint16_t port);
// Empty if no connection is waiting.
Descriptor socket_accept(const Descriptor& listener);
// Empty if there is no answer within a second. Looking up a name may take longer.
Descriptor socket_connect(const std::string& host, uint16_t port, const std::atomic<bool>& stop);
// Connects to another program on this computer, to find out whether it hangs. If the program works, it soon
// closes the connection, because it receives no data. Returns an empty descriptor if the connection fails.
// Never blocks.
Descriptor socket_probe(const std::string& path);

// An address, such as "192.168.1.20", and a port.
struct SocketEnd {
    std::string address;
    uint16_t port = 0;
    bool operator==(const SocketEnd&) const = default;
};
struct SocketEnds {
    SocketEnd own, peer;
    // True if `other` belongs to the other end of the same connection.
    bool meet(const SocketEnds& other) const { return own == other.peer && peer == other.own; }
};
SocketEnds socket_ends(const Descriptor& socket);

// Waits up to 100 ms for data, for a new connection, or for the end of a connection.
void sockets_wait_readable(std::span<const Descriptor* const> sockets);
inline void sockets_wait_readable(std::initializer_list<const Descriptor*> sockets) {
    sockets_wait_readable(std::span(sockets.begin(), sockets.size()));
}

// Reads the bytes that have arrived, and returns their number. Empty if the connection is closed.
std::optional<size_t> socket_receive(const Descriptor& socket, std::span<uint8_t> bytes);
// Sends as many bytes as it can without waiting, and returns their number. Empty if the connection is closed.
std::optional<size_t> socket_send(const Descriptor& socket, std::span<const uint8_t> bytes);
// False if the connection is closed, if the peer accepts nothing for some seconds, or if `stop` is set.
bool socket_send_all(const Descriptor& socket, std::span<const uint8_t> bytes, const std::atomic<bool>& stop);

// Wakes a thread that waits in sockets_wait_readable(). That thread must also wait for descriptor(), and call
// clear() when it wakes up.
class WakeUpCall {
public:
    WakeUpCall();

    void call() const;
    void clear() const;
    const Descriptor& descriptor() const { return descriptor_; }

private:
    Descriptor descriptor_;
};

}  // namespace ivra
