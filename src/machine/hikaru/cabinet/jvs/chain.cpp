/*
 * Answers JVS packets on behalf of the imitated boards. answer() takes the bytes that receive()
 * has collected, undoes the escapes, checks the sum, node and length, and passes the data to
 * process(). There, set_address() gives out addresses and run_commands() executes a request on one
 * board. Both return bare data and a cost in cycles, which answer() frames into a packet. Empty
 * data stays empty in frame(), so a board's silence reaches the caller as an empty reply.
 */
#include "machine/hikaru/cabinet/jvs/chain.h"

#include <algorithm>
#include <numeric>
#include <ranges>
#include <utility>

namespace ivra::hikaru {

namespace {

constexpr uint8_t sync = 0xE0, escape = 0xD0;
constexpr uint8_t everybody = 0xFF;
constexpr uint8_t reset_key = 0xD9;
enum Status : uint8_t { Fine = 1, UnknownCommand = 2, Damaged = 3 };
constexpr uint8_t done = 1;

// The packet's node, length, data and sum, without the escapes.
std::vector<uint8_t> unescape(std::span<const uint8_t> packet) {
    std::vector<uint8_t> bytes;
    // A start mark is skipped if there is one. An escape as the last byte has nothing to restore
    // and is dropped. Example: D0 DF gives E0.
    for (size_t i = !packet.empty() && packet[0] == sync ? 1 : 0; i < packet.size(); ++i) {
        if (packet[i] != escape) {
            bytes.push_back(packet[i]);
        } else if (++i < packet.size()) {
            bytes.push_back(static_cast<uint8_t>(packet[i] + 1));
        }
    }
    return bytes;
}

uint8_t sum_of(std::span<const uint8_t> bytes) {
    return static_cast<uint8_t>(std::accumulate(bytes.begin(), bytes.end(), 0u));
}

// Makes a packet. Empty if `data` is empty or longer than 254 bytes.
std::vector<uint8_t> frame(std::span<const uint8_t> data) {
    // The length byte also counts the sum, so 254 data bytes give the largest length, FF.
    if (data.empty() || data.size() + 1 > 0xFF) return {};
    std::vector<uint8_t> bytes = {0, static_cast<uint8_t>(data.size() + 1)};
    bytes.insert(bytes.end(), data.begin(), data.end());
    // Example: the data 01 01 gives 00 03 01 01, and the sum is 05.
    bytes.push_back(sum_of(bytes));

    std::vector<uint8_t> framed = {sync};
    for (const uint8_t byte : bytes) {
        // The length and the sum can be D0 or E0 too, so they are escaped like the data. Only the
        // start mark goes out as a bare E0.
        const bool special = byte == sync || byte == escape;
        if (special) framed.push_back(escape);
        framed.push_back(special ? byte - 1 : byte);
    }
    return framed;
}

uint32_t transfer_cycles(const JvsModel& model, size_t taken, size_t given) {
    return static_cast<uint32_t>(model.packet_cycles + model.cycles_per_received_byte * taken +
                                 model.cycles_per_sent_byte * given);
}

}  // namespace

void JvsChain::reset() {
    received_ = 0;
    for (JvsIoBoard& board : boards) board.reset();
}

bool JvsChain::all_addressed() const {
    return std::ranges::none_of(boards, [](auto& board) { return board.address == JvsIoBoard::no_address; });
}

MieReply JvsChain::answer() {
    const auto bytes = unescape(std::span(packet_).first(received_));
    // unescape() has already copied the packet, so the count can return to 0 before any of the
    // returns below. The next packet then starts at the front of the buffer.
    if (std::exchange(received_, 0) == 0 || boards.empty()) return {};

    const std::vector<uint8_t> damaged = {Damaged};
    // The shortest packet has a node, a length, one data byte and the sum. The spans below rely on
    // this.
    if (bytes.size() < 4) return {frame(damaged)};
    const std::span before_sum(bytes.data(), bytes.size() - 1);
    const auto data = before_sum.subspan(2);
    if (sum_of(before_sum) != bytes.back()) {
        const JvsModel& model = boards[0].model;
        const size_t taken = model.cycles_per_received_byte * data.size();
        return {frame(damaged), static_cast<uint32_t>(model.bad_packet_cycles + taken)};
    }
    const uint8_t node = bytes[0], length = bytes[1];
    if (node == 0 || length != data.size() + 1) return {frame(damaged)};

    const MieReply reply = process(node, data);
    return {frame(reply.bytes), reply.cycles};
}

MieReply JvsChain::process(uint8_t node, std::span<const uint8_t> data) {
    // The node plays no part here: set_address() picks the board by its place on the line.
    if (data.size() == 2 && JvsCommand{data[0]} == JvsCommand::SetAddress) return set_address(data);

    // All boards receive a broadcast, but only the last one can answer it.
    MieReply reply;
    for (JvsIoBoard& board : boards) {
        if (node == everybody && !board.model.answers_broadcasts) {
            if (data.size() >= 2 && JvsCommand{data[0]} == JvsCommand::Reset && data[1] == reset_key)
                board.reset();
            reply = {};
        } else if (node == everybody || node == board.address) {
            const auto answer = run_commands(board, data);
            if (answer && node != everybody) return *answer;
            reply = answer.value_or(MieReply{});
        }
    }
    return reply;
}

// Each request gives an address to one board, starting at the far end of the line.
MieReply JvsChain::set_address(std::span<const uint8_t> data) {
    const auto without = [](const JvsIoBoard& board) { return board.address == JvsIoBoard::no_address; };
    const auto from_the_end = std::views::reverse(boards);
    const auto last = std::ranges::find_if(from_the_end, without);
    // With three boards, the requests reach boards[2], boards[1] and then boards[0]. Once all have
    // addresses, a further request changes boards[0]. answer() has already ruled out an empty
    // chain.
    JvsIoBoard& board = last == from_the_end.end() ? boards[0] : *last;
    board.address = data[1];
    const uint32_t cycles = board.model.command_cycles(data, JvsResult::Done);
    return {{Fine, done}, cycles + transfer_cycles(board.model, 2, 2)};
}

std::optional<MieReply> JvsChain::run_commands(JvsIoBoard& board, std::span<const uint8_t> data) {
    MieReply reply = {{Fine}};
    // Saved now because `data` shrinks in the loop, while the transfer is charged for the whole
    // request.
    const size_t taken = data.size();
    while (!data.empty()) {
        if (JvsCommand{data[0]} == JvsCommand::Reset && board.model.answers_broadcasts) {
            board.reset();
            return {};
        }
        const auto outcome = board.run(data, reply.bytes);
        reply.cycles += board.model.command_cycles(data.first(outcome.taken), outcome.result);
        // Without knowing the command, the start of the next one can't be found, so the rest is
        // not run. The reports of earlier commands stay in the reply, and only its status changes.
        if (outcome.result == JvsResult::Unknown) {
            reply.bytes[0] = UnknownCommand;
            break;
        }
        data = data.subspan(outcome.taken);
    }
    reply.cycles += transfer_cycles(board.model, taken, reply.bytes.size());
    return reply;
}

}  // namespace ivra::hikaru
