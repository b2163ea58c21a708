// Imitated I/O boards on the JVS line, and the packets that reach them.
//
// A packet is E0, node, length, data, sum. The length counts the bytes after it. The sum adds up all bytes
// before it except the E0. After the E0, a byte D0 or E0 is sent as two: D0, then the byte minus 1.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "machine/chips/mie/host.h"
#include "machine/hikaru/cabinet/jvs/io_board.h"

namespace ivra::hikaru {

class JvsChain {
public:
    void receive(uint8_t byte) {
        if (received_ < packet_.size()) packet_[received_++] = byte;
    }
    MieReply answer();  // to the packet that was received
    bool all_addressed() const;
    void reset();  // the boards and the line

    template <class Visitor>
    void visit_state(Visitor& v) {
        v(packet_);
        v.range(received_, 0u, packet_.size());
        for (JvsIoBoard& board : boards) v(board);
    }

    std::vector<JvsIoBoard> boards;

private:
    // The answer's status and reports; empty if there is no answer.
    MieReply process(uint8_t node, std::span<const uint8_t> data);
    MieReply set_address(std::span<const uint8_t> data);
    // Empty if the request has reset the board, which then doesn't answer.
    static std::optional<MieReply> run_commands(JvsIoBoard& board, std::span<const uint8_t> data);

    std::array<uint8_t, 512> packet_{};
    uint32_t received_ = 0;
};

}  // namespace ivra::hikaru
