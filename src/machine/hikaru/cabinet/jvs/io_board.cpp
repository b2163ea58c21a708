/*
 * Answers one command per call of run(): a report byte, then the command's data, appended to the
 * caller's reply. run() first checks that the operands have arrived. A helper then checks their
 * values against the model, and appends data or changes the coin counters and outputs. A refusal
 * takes back what was appended and leaves only the refused report. The returned length tells the
 * caller where the next command begins, so it decides how the rest of the request is read.
 */
#include "machine/hikaru/cabinet/jvs/io_board.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

void append_word(std::vector<uint8_t>& reply, uint16_t value) {
    reply.push_back(static_cast<uint8_t>(value >> 8));
    reply.push_back(static_cast<uint8_t>(value));
}

}  // namespace

void JvsIoBoard::reset() {
    address = no_address;
    coins_ = {};
    outputs_ = {};
}

void JvsIoBoard::add_coin(unsigned slot) {
    // A full counter stays at 0x3FFF. `slot` is an index from 0 here, whereas the game's commands
    // number the slots from 1.
    if (coins_[slot] < most_coins) ++coins_[slot];
}

JvsIoBoard::Outcome JvsIoBoard::run(std::span<const uint8_t> request, std::vector<uint8_t>& reply) {
    constexpr uint8_t done = 1, refused = 2;
    // The reply may already hold earlier answers, so a refused or unknown command cuts it back to
    // this size and no further.
    const size_t report = reply.size();
    reply.push_back(done);

    const auto tell = [&](auto... bytes) {
        (reply.push_back(static_cast<uint8_t>(bytes)), ...);
        return Outcome{JvsResult::Done, 1};
    };
    const auto finish = [&](bool accepted, size_t taken) {
        if (accepted) return Outcome{JvsResult::Done, taken};
        reply.resize(report);
        reply.push_back(refused);
        return Outcome{JvsResult::Refused, std::min(taken, request.size())};
    };
    const auto has = [&](size_t bytes) { return request.size() >= bytes; };

    using enum JvsCommand;
    // The request must hold at least one byte, as nothing checks this before the read.
    const JvsCommand command{request[0]};
    switch (command) {
        case Identity:
            reply.insert(reply.end(), model.identity.begin(), model.identity.end());
            return tell(0);
        case CommandVersion: return tell(0x11);
        case JvsVersion: return tell(0x20);
        case LineVersion: return tell(0x10);
        case Features:
            reply.insert(reply.end(), model.features.begin(), model.features.end());
            return tell(0);
        case Switches: return finish(has(3) && append_switches(request[1], request[2], reply), 3);
        case Coins: return finish(has(2) && append_coins(request[1], reply), 2);
        case Analog: return finish(has(2) && append_analog(request[1], reply), 2);
        case TakeCoins:
        case GiveCoins: {
            const int sign = command == GiveCoins ? 1 : -1;
            return finish(has(4) && change_coins(request[1], sign * load_be<uint16_t>(&request[2])), 4);
        }
        case SetOutputs: {
            // With the 837-13551, the request 32 02 AA BB is refused because it has more than one
            // output byte, but all 4 bytes are taken. A model that doesn't skip takes only 32 02,
            // and AA is then the next command.
            const size_t count = has(2) ? request[1] : 0;
            const bool accepted = has(2 + count) && set_outputs(request.subspan(2, count));
            return finish(accepted, accepted || model.skips_refused_outputs ? 2 + count : 2);
        }
        default: reply.resize(report); return {JvsResult::Unknown, 1};
    }
}

bool JvsIoBoard::append_switches(uint8_t players, uint8_t bytes, std::vector<uint8_t>& reply) const {
    if (players > 2 || bytes > 2) return false;
    if (model.refuses_empty_switches && (players == 0) != (bytes == 0)) return false;
    reply.push_back(inputs_.system & model.system_mask);
    for (unsigned player = 0; player < players; ++player) {
        const unsigned switches = inputs_.switches[player] & model.switch_mask;
        if (bytes > 0) reply.push_back(static_cast<uint8_t>(switches >> 8));
        if (bytes > 1) reply.push_back(static_cast<uint8_t>(switches));
    }
    return true;
}

bool JvsIoBoard::append_coins(uint8_t slots, std::vector<uint8_t>& reply) const {
    if (slots < 1 || slots > coins_.size()) return false;
    for (unsigned slot = 0; slot < slots; ++slot) append_word(reply, coins_[slot]);
    return true;
}

bool JvsIoBoard::append_analog(uint8_t channels, std::vector<uint8_t>& reply) const {
    if (channels < 1 || channels > inputs_.analog.size()) return false;
    // Only the high byte of a channel is sent, and the low byte is 0: 0x7FC3 becomes 7F 00.
    for (unsigned channel = 0; channel < channels; ++channel)
        append_word(reply, inputs_.analog[channel] & 0xFF00);
    return true;
}

bool JvsIoBoard::change_coins(uint8_t slot, int amount) {
    if (slot == 0 || (slot > 2 && !model.any_coin_slot)) return false;
    uint16_t& coins = coins_[slot == 1 ? 0 : 1];
    // The sum is an int so that it can go below 0. Taking 5 coins from 3 gives -2, which is
    // refused and leaves the counter as it was.
    const int changed = coins + amount;
    if (changed < 0 || changed > most_coins) return false;
    coins = static_cast<uint16_t>(changed);
    return true;
}

bool JvsIoBoard::set_outputs(std::span<const uint8_t> values) {
    if (values.empty() || values.size() > model.most_output_bytes) return false;
    // Outputs beyond the values sent keep their old state. A model's most_output_bytes must not
    // exceed the size of `outputs_`, which is 4.
    std::ranges::transform(values, outputs_.begin(),
                           [&](uint8_t value) { return value & model.output_mask; });
    return true;
}

}  // namespace ivra::hikaru
