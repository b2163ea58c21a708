/*
 * Checks the socket functions with real connections inside this one program. The fixture listens
 * on a port that the system picks, connects to it and accepts the other end, so its tests start
 * with two joined sockets. Receiving does not wait: an empty result means that the connection is
 * over, while a count of 0 means that nothing has arrived yet. The tests therefore pair it with
 * sockets_wait_readable, and threads send where both ends must work at once.
 */
#include "platform/sockets.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <chrono>
#include <thread>
#include <vector>

#include "base/temporary_folder.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;

uint16_t port_of(const Descriptor& socket) {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(socket.number(), reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}

class Sockets : public testing::Test {
protected:
    // Returns all bytes that arrive until the connection is closed.
    static Bytes receive(const Descriptor& socket) {
        Bytes all, some(100'000);
        // The loop ends on an empty result, not on a count of 0, which only leads to another wait.
        while (const auto count = socket_receive(socket, some)) {
            all.insert(all.end(), some.begin(), some.begin() + static_cast<std::ptrdiff_t>(*count));
            if (*count == 0) sockets_wait_readable({&socket});
        }
        return all;
    }

    // Waits first, because socket_accept returns empty at once if nobody has connected.
    static Descriptor accept(const Descriptor& from) {
        sockets_wait_readable({&from});
        return socket_accept(from);
    }

    std::atomic<bool> stop = false;
    // The order of these members matters: `here` needs the port of `listener`, and `there` can
    // only be accepted once `here` has connected.
    Descriptor listener = socket_listen(ReachableFrom::ThisComputer, 0);
    Descriptor here = socket_connect("localhost", port_of(listener), stop);
    Descriptor there = accept(listener);
};

TEST_F(Sockets, BytesSentInPiecesArriveWhole) {
    Bytes sent(3'000'000);
    // The value depends on the position, so that misplaced bytes can show: i = 100 gives 10000 >>
    // 8 = 39.
    for (size_t i = 0; i < sent.size(); ++i) sent[i] = static_cast<uint8_t>(i * i >> 8);
    std::thread sender([&] {
        const std::span<const uint8_t> all(sent);
        EXPECT_TRUE(socket_send_all(here, all.first(5), stop));
        EXPECT_TRUE(socket_send_all(here, all.subspan(5), stop));
        // Closes this end. Otherwise receive() would wait for more bytes for ever.
        here = {};
    });
    EXPECT_EQ(receive(there), sent);
    sender.join();
    while (socket_send_all(there, sent, stop)) continue;  // must fail without a fatal SIGPIPE
}

// From now on, the system drops all packets that arrive for the socket. The peer gets no answer, as if the
// cable was unplugged.
void unplug(const Descriptor& socket) {
    // Packets with a smaller TTL than this are dropped, and 255 is the largest there is. Linux
    // normally sends with 64.
    const int least_ttl = 255;
    ASSERT_EQ(setsockopt(socket.number(), IPPROTO_IP, IP_MINTTL, &least_ttl, sizeof least_ttl), 0);
}

TEST_F(Sockets, BothEndsMissAPeerWithoutACable) {
    const Descriptor quiet = socket_connect("127.0.0.1", port_of(listener), stop);
    const Descriptor quiet_too = accept(listener);
    Bytes some(1);
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    for (const Descriptor* socket : {&here, &there}) unplug(*socket);
    for (const Descriptor* socket : {&here, &there}) {
        while (socket_receive(*socket, some)) {
            ASSERT_LT(std::chrono::steady_clock::now(), end);
            sockets_wait_readable({socket});
        }
    }
    // This pair was never unplugged, so silence alone must not count as a lost peer.
    for (const Descriptor* socket : {&quiet, &quiet_too})
        EXPECT_EQ(socket_receive(*socket, some), 0u) << "it only has nothing to say";
}

TEST(SocketProbe, IsAnsweredOnceTheProgramIsAwake) {
    const TemporaryFolder folder;
    const std::string path = folder / "door";
    EXPECT_FALSE(socket_probe(path)) << "nobody is there";
    const Descriptor door(::socket(AF_UNIX, SOCK_STREAM, 0));
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    ASSERT_EQ(::bind(door.number(), reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(::listen(door.number(), 1), 0);

    Bytes bytes(1);
    const Descriptor probe = socket_probe(path);
    EXPECT_EQ(socket_receive(probe, bytes), 0) << "it sleeps";
    // The accepted socket is a temporary that closes after this statement, which is what the next
    // line notices.
    EXPECT_FALSE(socket_receive(socket_accept(door), bytes)) << "nothing is wanted of it";
    EXPECT_FALSE(socket_receive(probe, bytes)) << "it closed the door again";
}

TEST_F(Sockets, StopEndsEveryWait) {
    // Nobody reads from `here`, so the sender depends on `stop`, whether it is set before or
    // during the call.
    std::thread sender([&] { EXPECT_FALSE(socket_send_all(there, Bytes(50'000'000), stop)); });
    stop = true;
    sender.join();
    EXPECT_FALSE(socket_connect("a.name.that.takes.long.invalid", 80, stop));
}

TEST_F(Sockets, WakeUpCallEndsTheWait) {
    const WakeUpCall call;
    Bytes none(8);
    call.call();
    call.call();
    sockets_wait_readable({&here, &call.descriptor()});
    EXPECT_EQ(call.descriptor().read(reinterpret_cast<char*>(none.data()), none.size()).size(), 8u);
    call.clear();  // must not block, although there is no call left
}

TEST_F(Sockets, NobodyThere) {
    EXPECT_FALSE(socket_accept(listener));
    EXPECT_FALSE(socket_listen(ReachableFrom::ThisComputer, port_of(listener)));
    Bytes some(10);
    EXPECT_EQ(socket_receive(here, some), 0u);
    // The port must be read while the listener is still open.
    const uint16_t port = port_of(listener);
    listener = {};
    EXPECT_FALSE(socket_connect("127.0.0.1", port, stop));
}

}  // namespace
}  // namespace ivra
