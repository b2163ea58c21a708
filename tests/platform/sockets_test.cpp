#include "platform/sockets.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <thread>
#include <vector>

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
    Descriptor listener = socket_listen(ReachableFrom::ThisComputer, 0);
    Descriptor here = socket_connect("localhost", port_of(listener));
    Descriptor there = sockets_wait_readable(listener, {}).first ? socket_accept(listener) : Descriptor();
    std::atomic<bool> stop = false;
};

TEST_F(Sockets, BytesSentInPiecesArriveWhole) {
    Bytes sent(3'000'000);
    for (size_t i = 0; i < sent.size(); ++i) sent[i] = static_cast<uint8_t>(i * i >> 8);
    std::thread sender([&] {
        const std::span<const uint8_t> all(sent);
        EXPECT_TRUE(socket_send_all(here, all.first(5), stop));
        EXPECT_TRUE(socket_send_all(here, all.subspan(5), stop));
    });
    Bytes received(sent.size());
    EXPECT_TRUE(socket_recv_exact(there, received, stop));
    sender.join();
    EXPECT_EQ(received, sent);
}

TEST_F(Sockets, LostPeerEndsTheWait) {
    ASSERT_TRUE(socket_send_all(here, Bytes(3), stop));
    here = {};
    Bytes four(4);
    EXPECT_FALSE(socket_recv_exact(there, four, stop));
    EXPECT_TRUE(sockets_wait_readable({}, there).second);
    while (socket_send_all(there, four, stop)) continue;  // no signal ends the program
}

TEST_F(Sockets, StopEndsTheWait) {
    ASSERT_TRUE(socket_send_all(here, Bytes(4), stop));
    std::thread receiver([&] {
        Bytes five(5);
        EXPECT_FALSE(socket_recv_exact(there, five, stop));
    });
    std::thread sender([&] { EXPECT_FALSE(socket_send_all(there, Bytes(50'000'000), stop)); });
    stop = true;
    receiver.join();
    sender.join();
    EXPECT_TRUE(socket_recv_exact(there, {}, stop));
}

TEST_F(Sockets, NobodyThere) {
    EXPECT_FALSE(socket_accept(listener));
    EXPECT_FALSE(socket_listen(ReachableFrom::ThisComputer, port_of(listener)));
    const auto readable = sockets_wait_readable(listener, here);
    EXPECT_FALSE(readable.first || readable.second);
    const uint16_t port = port_of(listener);
    listener = {};
    EXPECT_FALSE(socket_connect("127.0.0.1", port));
}

}  // namespace
}  // namespace ivra
