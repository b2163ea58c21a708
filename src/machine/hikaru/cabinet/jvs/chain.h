// Imitated I/O boards on the JVS line, and the packets that reach them.
//
// Layout of a packet:
//
//     E0      marks the start
//     node    the address of the board that receives it
//     length  the size of the data and the sum, in bytes
//     data    the commands, or the answer to them
//     sum     the sum of the node, the length and all data bytes
//
// After the start, the bytes D0 and E0 are escaped: they are sent as D0 CF and D0 DF.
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
    MieReply answer();  // the answer to the received packet
    bool all_addressed() const;
    void reset();  // resets the boards and discards the received packet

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
