// Tells other programs on this computer what the cabinet's lamps, locks, counters and motors do: lamp
// controllers and drivers of force feedback connect to a TCP port and read lines.
//
//     mame_start = GAME    first
//     m3ffb = 7F           what the drive board was last told, all bits turned over
//     lamp_1 = 1           an output, by its id in the games list, went on; 0: off
//     mame_stop = 1        last
//
// A line ends with a carriage return alone. What clients send is thrown away.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "library/game.h"
#include "platform/descriptor.h"

namespace ivra {

class OutputsServer {
public:
    static constexpr uint16_t port = 8000;
    static constexpr size_t longest_wait = 16384;  // bytes; a client that leaves more unread is given up
    static constexpr size_t most_clients = 32;     // then the oldest is given up

    OutputsServer(Descriptor listener, const Game& game);
    ~OutputsServer();  // tells the clients, and ends their connections
    OutputsServer(const OutputsServer&) = delete;
    OutputsServer& operator=(const OutputsServer&) = delete;

    // After each frame, with Board::outputs().
    void publish(std::span<const uint8_t> outputs);
    // While the game stands still. Neither ever waits for a client.
    void serve();

    size_t clients() const { return clients_.size(); }

private:
    struct Client {
        Descriptor socket;
        std::string unsent;
    };

    void accept_clients();
    void send(const std::string& lines);
    static bool serve(Client& client);  // false: it is gone
    std::string drive_line() const;

    const Descriptor listener_;
    const std::string game_;
    const std::vector<GameOutput> outputs_;
    const uint32_t drive_board_;  // its first output; 0: none

    std::vector<bool> on_;  // output by output, as they were told last
    std::optional<uint8_t> drive_;
    std::vector<Client> clients_;
};

// None, after an error line, when the port is taken.
std::unique_ptr<OutputsServer> start_outputs_server(const Game& game);

}  // namespace ivra
