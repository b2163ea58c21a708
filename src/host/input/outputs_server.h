// Tells other programs on this computer about the cabinet's lamps, locks, counters and motors. Lamp
// controllers and force-feedback drivers can connect to a TCP port, and then receive these lines:
//
//     mame_start = GAME    the first line
//     m3ffb = 7F           the last command to the drive board, all bits inverted
//     lamp_1 = 1           the output with the id "lamp_1" in the games list is on; 0 means off
//     mame_stop = 1        the last line
//
// Each line ends with a carriage return, without a line feed. Anything that the programs send is ignored.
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
    static constexpr size_t most_unsent_bytes = 16384;  // clients with more are disconnected
    static constexpr size_t most_clients = 32;  // if another client connects, the oldest is disconnected

    OutputsServer(Descriptor listener, const Game& game);
    ~OutputsServer();  // sends the last line and closes the connections
    OutputsServer(const OutputsServer&) = delete;
    OutputsServer& operator=(const OutputsServer&) = delete;

    // Call this after each frame, with Board::outputs().
    void publish(std::span<const uint8_t> outputs);
    // Call this while the game is paused. Like publish(), it never blocks.
    void serve();

    size_t clients() const { return clients_.size(); }

private:
    struct Client {
        Descriptor socket;
        std::string unsent;
    };

    void accept_clients();
    void send(const std::string& lines);
    static bool serve(Client& client);  // returns false if the client must be disconnected
    std::string drive_line() const;

    const Descriptor listener_;
    const std::string game_;
    const std::vector<GameOutput> outputs_;
    const uint32_t drive_board_;  // number of the drive board's first output; 0 if there is no drive board

    std::vector<bool> on_;  // the state of each output, as last sent
    std::optional<uint8_t> drive_;
    std::vector<Client> clients_;
};

// Prints an error line and returns null if the port is taken.
std::unique_ptr<OutputsServer> start_outputs_server(const Game& game);

}  // namespace ivra
