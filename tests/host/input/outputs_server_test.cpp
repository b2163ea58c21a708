#include "host/input/outputs_server.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <array>

#include "host/input/driving_game.h"
#include "platform/sockets.h"

namespace ivra {
namespace {

using Outputs = std::array<uint8_t, 2>;  // lamp, seat, mute, second seat; then the drive board's command

class OutputsServerTest : public testing::Test {
protected:
    void start(const Game& game) {
        Descriptor listener = socket_listen(ReachableFrom::ThisComputer, 0);
        sockaddr_in address{};
        socklen_t size = sizeof address;
        getsockname(listener.number(), reinterpret_cast<sockaddr*>(&address), &size);
        port_ = ntohs(address.sin_port);
        server_.emplace(std::move(listener), game);
    }
    Descriptor connect() { return socket_connect("127.0.0.1", port_, stop_); }
    // What was sent already, in which '\r' reads as ';'. A connection that ended adds "gone".
    static std::string read(const Descriptor& client) {
        std::array<uint8_t, 4096> bytes;
        std::string text;
        while (true) {
            const auto count = socket_receive(client, bytes);
            if (!count) return text + "gone";
            if (*count == 0) return text;
            for (size_t i = 0; i < *count; ++i) text += bytes[i] == '\r' ? ';' : static_cast<char>(bytes[i]);
        }
    }

    std::optional<OutputsServer> server_;
    std::atomic<bool> stop_ = false;
    uint16_t port_ = 0;
};

TEST_F(OutputsServerTest, ClientsHearOfEveryChange) {
    start(driving_game());
    const Descriptor first = connect();
    server_->publish(Outputs{0x80, 0});
    EXPECT_EQ(read(first), "mame_start = drive;start_lamp = 1;m3ffb = FF;");
    server_->publish(Outputs{0x80, 0});
    EXPECT_EQ(read(first), "");

    // Who comes later hears what the drive board does, but not which lamps are lit.
    const Descriptor second = connect();
    server_->serve();
    EXPECT_EQ(read(second), "mame_start = drive;m3ffb = FF;");

    // The command's highest bit is the board's last output.
    server_->publish(Outputs{0x60, 0x01});
    for (const Descriptor* client : {&first, &second})
        EXPECT_EQ(read(*client), "start_lamp = 0;seat = 1;mute = 1;m3ffb = 7F;");
    server_->publish(Outputs{0x60, 0x80});
    EXPECT_EQ(read(first), "m3ffb = FE;");
    server_->publish({});  // what the board does not tell is off
    EXPECT_EQ(read(first), "seat = 0;mute = 0;m3ffb = FF;");

    server_.reset();
    EXPECT_EQ(read(first), "mame_stop = 1;gone");
}

TEST_F(OutputsServerTest, ClientsThatStallVanishOrTalkHoldUpNobody) {
    Game game;
    for (uint32_t number = 1; number <= 16; ++number)
        game.outputs.push_back({"", std::string(500, 'x'), number, OutputRole::Lamp, 0});
    start(game);
    const Descriptor listening = connect();
    const Descriptor stalled = connect();
    Descriptor vanishing = connect();
    socket_send(listening, std::vector<uint8_t>(100'000, 'x'));
    server_->serve();
    vanishing = {};

    // More than the system keeps for a client that does not read.
    for (size_t published = 0; published < 10'000'000; published += 16 * 500) {
        server_->publish(Outputs{0xff, 0xff});
        server_->publish({});
        ASSERT_TRUE(read(listening).ends_with("x = 0;"));
    }
    EXPECT_TRUE(read(stalled).ends_with("gone"));
}

}  // namespace
}  // namespace ivra
