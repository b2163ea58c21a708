#include "host/input/outputs_server.h"

#include <gtest/gtest.h>
#include <poll.h>

#include <array>

#include "host/input/driving_game.h"
#include "machine/link/this_computer.h"

namespace ivra {
namespace {

// Layout of the first byte, from the highest bit: start lamp, seat motor, mute, second seat's motor. The
// second byte is the command to the drive board, with its bits in reverse order.
using Outputs = std::array<uint8_t, 2>;

class OutputsServerTest : public testing::Test {
protected:
    void start(const Game& game) { server_.emplace(socket_listen(ReachableFrom::ThisComputer, port_), game); }
    // Connects a client, and waits until the server's first line has arrived.
    Descriptor connect() {
        Descriptor client = socket_connect("127.0.0.1", port_, stop_);
        pollfd greeting{client.number(), POLLIN, 0};
        do server_->serve();
        while (::poll(&greeting, 1, 10) == 0);
        return client;
    }
    // Reads from the server until the text ends with `last`. Replaces each '\r' with ';'. If the server has
    // disconnected the client, adds "gone".
    static std::string read(const Descriptor& client, std::string_view last) {
        std::array<uint8_t, 4096> bytes;
        std::string text;
        for (int waits = 0; !text.ends_with(last) && waits < 200;) {
            const auto count = socket_receive(client, bytes);
            if (!count) return text + "gone";
            for (size_t i = 0; i < *count; ++i) text += bytes[i] == '\r' ? ';' : static_cast<char>(bytes[i]);
            if (*count != 0) continue;
            sockets_wait_readable({&client});
            ++waits;
        }
        return text;
    }

    std::optional<OutputsServer> server_;
    std::atomic<bool> stop_ = false;
    const uint16_t port_ = free_port();
};

TEST_F(OutputsServerTest, ClientsHearOfEveryChange) {
    start(driving_game());
    const Descriptor first = connect();
    server_->publish(Outputs{0x80, 0});
    server_->publish(Outputs{0x80, 0});
    EXPECT_EQ(read(first, "FF;"), "mame_start = drive;start_lamp = 1;m3ffb = FF;");

    // A client that connects later gets the drive board's command, but not which lamps are lit.
    const Descriptor second = connect();
    EXPECT_EQ(read(second, "FF;"), "mame_start = drive;m3ffb = FF;");

    // The board sends 0x01, with its bits in reverse order. So the drive board's command is 0x80. The server
    // inverts each bit of the command, and sends 7F.
    server_->publish(Outputs{0x60, 0x01});
    for (const Descriptor* client : {&first, &second})
        EXPECT_EQ(read(*client, "7F;"), "start_lamp = 0;seat = 1;mute = 1;m3ffb = 7F;");
    server_->publish(Outputs{0x60, 0x80});
    server_->publish({});  // outputs that the board does not report are off
    server_.reset();
    EXPECT_EQ(read(first, "gone"), "m3ffb = FE;seat = 0;mute = 0;m3ffb = FF;mame_stop = 1;gone");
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

    // Sends more than fits into the system's buffer for a client that never reads.
    for (size_t published = 0; published < 10'000'000; published += 16 * 500) {
        server_->publish(Outputs{0xff, 0xff});
        server_->publish({});
        ASSERT_TRUE(read(listening, "x = 0;").ends_with("x = 0;"));
    }
    EXPECT_TRUE(read(stalled, "gone").ends_with("gone"));
}

TEST_F(OutputsServerTest, OneClientTooManyTakesTheOldestsPlace) {
    start(driving_game());
    std::vector<Descriptor> clients;
    for (size_t i = 0; i <= OutputsServer::most_clients; ++i) clients.push_back(connect());
    EXPECT_EQ(server_->clients(), OutputsServer::most_clients);
    server_->publish(Outputs{0x80, 0});
    EXPECT_EQ(read(clients.front(), "gone"), "mame_start = drive;gone");
    for (const Descriptor* client : {&clients[1], &clients.back()})
        EXPECT_EQ(read(*client, "FF;"), "mame_start = drive;start_lamp = 1;m3ffb = FF;");
}

}  // namespace
}  // namespace ivra
