#include "platform/sockets.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <array>
#include <cerrno>
#include <memory>
#include <optional>

namespace ivra {

namespace {

constexpr int slice_ms = 100;
constexpr int connect_ms = 1000;
constexpr int waiting_connections = 8;

Descriptor make_socket() {
    return Descriptor(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

bool switch_on(const Descriptor& socket, int level, int option) {
    const int on = 1;
    return ::setsockopt(socket.number(), level, option, &on, sizeof on) == 0;
}

// True too when the peer is gone, which the next call on the socket then tells.
bool wait_writable(const Descriptor& socket, int milliseconds) {
    pollfd watched{socket.number(), POLLOUT, 0};
    return ::poll(&watched, 1, milliseconds) > 0;
}

// The bytes that a call moved: 0 to try again later, nothing when the connection is over.
std::optional<size_t> moved(ssize_t result) {
    if (result > 0) return static_cast<size_t>(result);
    if (result < 0 && (errno == EAGAIN || errno == EINTR)) return 0;
    return {};
}

}  // namespace

Descriptor socket_listen(ReachableFrom reach, uint16_t port) {
    Descriptor listener = make_socket();
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(reach == ReachableFrom::Network ? INADDR_ANY : INADDR_LOOPBACK);
    // Else the port of a game that just ended stays taken for a minute.
    const bool open = switch_on(listener, SOL_SOCKET, SO_REUSEADDR) &&
                      ::bind(listener.number(), reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
                      ::listen(listener.number(), waiting_connections) == 0;
    return open ? std::move(listener) : Descriptor();
}

Descriptor socket_accept(const Descriptor& listener) {
    Descriptor socket(::accept4(listener.number(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    switch_on(socket, IPPROTO_TCP, TCP_NODELAY);
    return socket;
}

Descriptor socket_connect(const std::string& host, uint16_t port) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (::getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) return {};
    const std::unique_ptr<addrinfo, decltype(&::freeaddrinfo)> address(found, ::freeaddrinfo);

    Descriptor socket = make_socket();
    const bool at_once = ::connect(socket.number(), address->ai_addr, address->ai_addrlen) == 0;
    if (!at_once && (errno != EINPROGRESS || !wait_writable(socket, connect_ms))) return {};
    int error = 0;
    socklen_t size = sizeof error;
    if (::getsockopt(socket.number(), SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0) return {};
    switch_on(socket, IPPROTO_TCP, TCP_NODELAY);
    return socket;
}

SocketsReadable sockets_wait_readable(const Descriptor& first, const Descriptor& second) {
    std::array<pollfd, 2> watched{{{first.number(), POLLIN, 0}, {second.number(), POLLIN, 0}}};
    if (::poll(watched.data(), watched.size(), slice_ms) <= 0) return {};
    const auto readable = [](const pollfd& socket) {
        return (socket.revents & (POLLIN | POLLHUP | POLLERR)) != 0;
    };
    return {readable(watched[0]), readable(watched[1])};
}

bool socket_recv_exact(const Descriptor& socket, std::span<uint8_t> bytes, const std::atomic<bool>& stop) {
    while (!bytes.empty()) {
        if (stop) return false;
        if (!sockets_wait_readable(socket, socket).first) continue;
        const auto count = moved(::recv(socket.number(), bytes.data(), bytes.size(), 0));
        if (!count) return false;
        bytes = bytes.subspan(*count);
    }
    return true;
}

bool socket_send_all(const Descriptor& socket, std::span<const uint8_t> bytes,
                     const std::atomic<bool>& stop) {
    while (!bytes.empty()) {
        if (stop) return false;
        if (!wait_writable(socket, slice_ms)) continue;
        const auto count = moved(::send(socket.number(), bytes.data(), bytes.size(), MSG_NOSIGNAL));
        if (!count) return false;
        bytes = bytes.subspan(*count);
    }
    return true;
}

}  // namespace ivra
