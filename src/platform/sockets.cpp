#include "platform/sockets.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <array>
#include <cerrno>
#include <chrono>
#include <future>
#include <thread>
#include <vector>

#include "platform/c_pointer.h"

namespace ivra {

namespace {

constexpr int slice_ms = 100;
constexpr int connect_ms = 1000;
constexpr int between_probes_s = 1;
constexpr int unanswered_ms = 5000;  // a connection is closed if the peer has not answered for this long
constexpr int waiting_connections = 8;

Descriptor make_socket() {
    return Descriptor(::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

bool set_option(const Descriptor& socket, int level, int option, int value = 1) {
    return ::setsockopt(socket.number(), level, option, &value, sizeof value) == 0;
}

// Makes the system check that the other computer still answers. Otherwise, the connection would stay open
// after a power cut, or if a cable is unplugged.
void prepare_connection(const Descriptor& socket) {
    set_option(socket, IPPROTO_TCP, TCP_NODELAY);
    set_option(socket, SOL_SOCKET, SO_KEEPALIVE);
    set_option(socket, IPPROTO_TCP, TCP_KEEPIDLE, between_probes_s);
    set_option(socket, IPPROTO_TCP, TCP_KEEPINTVL, between_probes_s);
    set_option(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, unanswered_ms);
}

// Waits up to 100 ms. True if the socket can send or if the connection has failed. After a failure, the next
// call on the socket returns the error.
bool wait_writable(const Descriptor& socket) {
    pollfd watched{socket.number(), POLLOUT, 0};
    return ::poll(&watched, 1, slice_ms) > 0;
}

// The number of bytes that were sent or received. 0: try again later. Empty: the connection is closed.
std::optional<size_t> moved(ssize_t result) {
    if (result > 0) return static_cast<size_t>(result);
    if (result < 0 && (errno == EAGAIN || errno == EINTR)) return 0;
    return {};
}

using Address = std::optional<sockaddr_in>;

Address look_up(const std::string& host, int flags) {
    addrinfo wanted{};
    wanted.ai_flags = flags;
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (::getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return {};
    const CPointer<addrinfo, ::freeaddrinfo> owned(found);
    return *reinterpret_cast<const sockaddr_in*>(found->ai_addr);
}

// `which`: getsockname or getpeername.
SocketEnd find_end(const Descriptor& socket, int (*which)(int, sockaddr*, socklen_t*)) {
    sockaddr_in end{};
    socklen_t size = sizeof end;
    std::array<char, INET_ADDRSTRLEN> text{};
    which(socket.number(), reinterpret_cast<sockaddr*>(&end), &size);
    ::inet_ntop(AF_INET, &end.sin_addr, text.data(), text.size());
    return {text.data(), ntohs(end.sin_port)};
}

// Looking up a name may take a long time and can't be cancelled. A separate thread does it, so that this
// function can return as soon as `stop` is set.
Address find_address(const std::string& host, const std::atomic<bool>& stop) {
    if (const Address address = look_up(host, AI_NUMERICHOST)) return address;
    std::promise<Address> answer;
    std::future<Address> answered = answer.get_future();
    std::thread([host, answer = std::move(answer)]() mutable {
        answer.set_value(look_up(host, 0));
    }).detach();
    while (answered.wait_for(std::chrono::milliseconds(slice_ms)) != std::future_status::ready) {
        if (stop) return {};
    }
    return answered.get();
}

}  // namespace

bool is_address(const std::string& host) {
    return look_up(host, AI_NUMERICHOST).has_value();
}

Descriptor socket_listen(ReachableFrom reach, uint16_t port) {
    Descriptor listener = make_socket();
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(reach == ReachableFrom::Network ? INADDR_ANY : INADDR_LOOPBACK);
    // Without SO_REUSEADDR, the port of a game that just ended stays taken for a minute.
    const bool open = set_option(listener, SOL_SOCKET, SO_REUSEADDR) &&
                      ::bind(listener.number(), reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
                      ::listen(listener.number(), waiting_connections) == 0;
    return open ? std::move(listener) : Descriptor();
}

Descriptor socket_accept(const Descriptor& listener) {
    Descriptor socket(::accept4(listener.number(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (socket) prepare_connection(socket);
    return socket;
}

Descriptor socket_connect(const std::string& host, uint16_t port, const std::atomic<bool>& stop) {
    Address address = find_address(host, stop);
    if (!address) return {};
    address->sin_port = htons(port);

    Descriptor socket = make_socket();
    prepare_connection(socket);
    if (::connect(socket.number(), reinterpret_cast<sockaddr*>(&*address), sizeof *address) == 0)
        return socket;
    if (errno != EINPROGRESS) return {};
    for (int waited = 0; !wait_writable(socket); waited += slice_ms) {
        if (stop || waited >= connect_ms) return {};
    }
    int error = 0;
    socklen_t size = sizeof error;
    const bool known = ::getsockopt(socket.number(), SOL_SOCKET, SO_ERROR, &error, &size) == 0;
    return known && error == 0 ? std::move(socket) : Descriptor();
}

Descriptor socket_probe(const std::string& path) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (path.size() >= sizeof address.sun_path) return {};
    path.copy(address.sun_path, path.size());
    Descriptor socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    const bool open =
        ::connect(socket.number(), reinterpret_cast<sockaddr*>(&address), sizeof address) == 0 &&
        ::shutdown(socket.number(), SHUT_WR) == 0;
    return open ? std::move(socket) : Descriptor();
}

SocketEnds socket_ends(const Descriptor& socket) {
    return {find_end(socket, ::getsockname), find_end(socket, ::getpeername)};
}

void sockets_wait_readable(std::span<const Descriptor* const> sockets) {
    std::vector<pollfd> watched;
    for (const Descriptor* socket : sockets) watched.push_back({socket->number(), POLLIN, 0});
    ::poll(watched.data(), watched.size(), slice_ms);
}

std::optional<size_t> socket_receive(const Descriptor& socket, std::span<uint8_t> bytes) {
    return moved(::recv(socket.number(), bytes.data(), bytes.size(), 0));
}

std::optional<size_t> socket_send(const Descriptor& socket, std::span<const uint8_t> bytes) {
    return moved(::send(socket.number(), bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

bool socket_send_all(const Descriptor& socket, std::span<const uint8_t> bytes,
                     const std::atomic<bool>& stop) {
    while (!bytes.empty()) {
        if (stop) return false;
        if (!wait_writable(socket)) continue;
        const auto count = socket_send(socket, bytes);
        if (!count) return false;
        bytes = bytes.subspan(*count);
    }
    return true;
}

// --- Waking

WakeUpCall::WakeUpCall() : descriptor_(::eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

void WakeUpCall::call() const {
    ::eventfd_write(descriptor_.number(), 1);
}

void WakeUpCall::clear() const {
    eventfd_t calls;
    ::eventfd_read(descriptor_.number(), &calls);
}

}  // namespace ivra
