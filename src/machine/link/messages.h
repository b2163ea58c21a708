// The messages that a cabinet sends to the next cabinet over TCP. They consist of these fields, shown with
// their sizes in bytes:
//
//     "HELO" (4), length (4), the game's name (31), the cabinet's number (1), cable version (4)
//     "FRAM" (4), length (4), duration (4), start (8), the frame's bytes
//
// The length is the number of bytes that follow it. All numbers are little-endian. Each connection begins
// with one "HELO", followed by any number of "FRAM". There are no replies.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "machine/link/net_link.h"

namespace ivra {

struct Hello {
    static constexpr size_t longest_name = 31;

    std::string game;
    uint8_t cabinet = 0;  // the cabinet's number; 0: unknown (older versions don't send it)
    uint32_t cable_version = 2;
};

std::vector<uint8_t> hello_message(const Hello& hello);
std::vector<uint8_t> frame_message(const NetFrame& frame);

// Collects the bytes of a connection, in pieces of any size, and splits them into messages.
class IncomingMessages {
public:
    void add(std::span<const uint8_t> bytes);

    // Empty until the next message is complete. After an invalid message, always empty.
    std::optional<Hello> take_hello();
    std::optional<NetFrame> take_frame();
    bool are_wrong() const { return wrong_; }

private:
    std::span<const uint8_t> take(std::string_view kind, uint32_t least, uint32_t most);

    std::vector<uint8_t> bytes_;
    size_t taken_ = 0;  // how many of these bytes have already been returned
    bool wrong_ = false;
};

}  // namespace ivra
