/*
 * Sends each change of a game's outputs as text lines to the programs connected to a local TCP
 * port. Each call of publish() or serve() takes in waiting connections, appends new lines to every
 * client's own unsent text, and then writes as much as each socket accepts. A slow client
 * therefore delays neither the game nor the other clients.
 */
#include "host/input/outputs_server.h"

#include <array>
#include <cstdio>
#include <utility>

#include "base/bytes.h"
#include "base/text.h"
#include "machine/board.h"
#include "platform/sockets.h"

namespace ivra {

std::unique_ptr<OutputsServer> start_outputs_server(const Game& game) {
    constexpr uint16_t port = OutputsServer::port;
    Descriptor listener = socket_listen(ReachableFrom::ThisComputer, port);
    if (!listener) {
        std::fprintf(stderr, "ERROR: outputs: port %u of 127.0.0.1 cannot be opened\n", port);
        return nullptr;
    }
    std::printf("outputs: for other programs on 127.0.0.1:%u\n", port);
    return std::make_unique<OutputsServer>(std::move(listener), game);
}

OutputsServer::OutputsServer(Descriptor listener, const Game& game)
    : listener_(std::move(listener)),
      game_(game.name),
      outputs_(game.outputs),
      drive_board_(game.drive_board_first_output),
      on_(outputs_.size()) {}

OutputsServer::~OutputsServer() {
    // This is the only attempt to send the line: text that a socket does not accept now is lost
    // with the client.
    send("mame_stop = 1\r");
}

void OutputsServer::publish(std::span<const uint8_t> outputs) {
    accept_clients();
    std::string lines;
    for (size_t i = 0; i < outputs_.size(); ++i) {
        const bool is_on = output_on(outputs, outputs_[i].number);
        if (is_on == on_[i]) continue;
        on_[i] = is_on;
        lines += outputs_[i].id + (is_on ? " = 1\r" : " = 0\r");
    }
    if (drive_board_ != 0) {
        const auto drive = static_cast<uint8_t>(~output_byte(outputs, drive_board_));
        // An empty drive_ differs from any byte, so the first call sends a line even if the byte
        // is 0. The exchange must come first, because drive_line() reads the new drive_.
        if (std::exchange(drive_, drive) != drive) lines += drive_line();
    }
    send(lines);
}

void OutputsServer::serve() {
    accept_clients();
    send({});
}

void OutputsServer::accept_clients() {
    while (Descriptor socket = socket_accept(listener_)) {
        // New clients are added at the end, so the first one is the oldest.
        if (clients_.size() == most_clients) clients_.erase(clients_.begin());
        clients_.push_back({std::move(socket), "mame_start = " + game_ + "\r" + drive_line()});
    }
}

std::string OutputsServer::drive_line() const {
    return drive_ ? format_text("m3ffb = %02X\r", *drive_) : "";
}

void OutputsServer::send(const std::string& lines) {
    for (Client& client : clients_) client.unsent += lines;
    std::erase_if(clients_, [](Client& client) { return !serve(client); });
}

bool OutputsServer::serve(Client& client) {
    if (client.unsent.size() > most_unsent_bytes) return false;
    while (!client.unsent.empty()) {
        const auto sent = socket_send(client.socket, bytes_of(client.unsent));
        if (!sent) return false;
        // The socket takes no more for now. The rest stays in unsent, in order, for the next call.
        if (*sent == 0) break;
        client.unsent.erase(0, *sent);
    }
    constexpr int most_reads = 16;  // the next call reads the rest
    std::array<uint8_t, 256> unwanted;
    for (int reads = 0; reads < most_reads; ++reads) {
        const auto received = socket_receive(client.socket, unwanted);
        if (!received) return false;
        if (*received == 0) break;
    }
    return true;
}

}  // namespace ivra
