/*
 * Runs the serial protocol between the game and the card reader. receive() collects a frame byte
 * by byte, and take_frame() checks it, acknowledges it and stores its command without running it.
 * The command runs when ENQ arrives: answer() passes it to run(), and send_reply() puts the answer
 * into output_, which take_output() empties. If a command has to wait for a card, it stays in
 * command_, and a later command goes to command_meanwhile_ until the next ENQ decides between
 * them.
 */
#include "machine/hikaru/cabinet/card/reader.h"

#include <cstdio>
#include <functional>
#include <numeric>
#include <vector>

namespace ivra {

namespace {

constexpr uint8_t frame_start = 0x02, frame_end = 0x03;
constexpr uint8_t enquiry = 0x05, acknowledged = 0x06, not_acknowledged = 0x15;
// LEN covers the command, three more bytes, the 03 and the BCC, which makes 6 without data. The
// whole frame is two bytes longer than LEN, because of the 02 and LEN itself.
constexpr size_t shortest_length = 6;  // the smallest valid length byte
constexpr size_t command_at = 2, data_at = 6, bytes_after_data = 2;

// The check byte that comes after the bytes in `frame`.
uint8_t check_of(std::span<const uint8_t> frame) {
    // The leading 02 is left out. For 02 06 40 30 30 30 03 the result is 06 ^ 40 ^ 30 ^ 30 ^ 30 ^
    // 03 = 75 (hexadecimal).
    return std::accumulate(frame.begin() + 1, frame.end(), uint8_t{0}, std::bit_xor<uint8_t>());
}

}  // namespace

// Leaves a reply to command 0x10 ready, so an ENQ that comes before any command is answered too.
void CardReader::reset() {
    received_ = {};
    command_ = {};
    command_meanwhile_ = {};
    output_ = {};
    ejected_ = slot_open_ = waits_for_card_ = false;
    reply_ = {.command = 0x10, .result = Reply::done};
    reply_sent_ = false;
}

uint8_t CardReader::take_output() {
    if (output_.count == 0) return 0;
    const uint8_t byte = output_.bytes[0];
    // The count goes down first, so that only the remaining bytes are moved to the front.
    --output_.count;
    std::copy_n(output_.bytes.begin() + 1, output_.count, output_.bytes.begin());
    return byte;
}

// --- Receiving

void CardReader::receive(uint8_t byte) {
    if (received_.count == 0) return receive_outside_frame(byte);
    received_.add(byte);
    const size_t length = received_.bytes[1];
    if (length < shortest_length) {
        received_ = {};
    } else if (received_.count == length + 2) {
        take_frame(received_);
        received_ = {};
    } else if (received_.count == received_.bytes.size()) {
        // With LEN 254 a frame has 256 bytes, fills the buffer exactly and is taken above. With
        // LEN 255 it would need 257, so it is dropped here.
        complain_of_frame("card: frame longer than %u bytes dropped\n", received_.count);
        received_ = {};
    }
}

void CardReader::receive_outside_frame(uint8_t byte) {
    switch (byte) {
        case frame_start:
            // A new frame discards the command kept during a wait, even if the frame then proves
            // bad or its command is not kept.
            command_meanwhile_ = {};
            received_.add(byte);
            break;
        case enquiry:
            trace_control("rx", "ENQ");
            answer(true);
            break;
        case not_acknowledged:
            trace_control("rx", "NAK");
            answer(false);
            break;
        default: break;
    }
}

void CardReader::take_frame(std::span<const uint8_t> frame) {
    trace_frame("rx", frame);
    const auto checked = frame.first(frame.size() - 1);
    if (checked.back() != frame_end || check_of(checked) != frame.back()) {
        complain_of_frame("card: bad frame, BCC %02x\n", frame.back());
        return send_control(not_acknowledged, "NAK");
    }
    send_control(acknowledged, "ACK");

    std::vector<uint8_t> command = {frame[command_at]};
    command.insert(command.end(), frame.begin() + data_at, frame.end() - bytes_after_data);
    if (!waits_for_card_) {
        command_.set(command);
        return;
    }
    // command_ must survive the wait, so the new command is stored apart from it. Codes not listed
    // here are acknowledged but have no effect.
    switch (command[0]) {
        case 0x10:
        case 0x1C:
        case 0x20:
        case 0x40:
        case 0xE0:
        case 0xFF: command_meanwhile_.set(command); break;
        default: break;
    }
}

// --- Answering

// Answers the game. `enquired` is true after ENQ, and false after NAK, which asks for the answer again.
void CardReader::answer(bool enquired) {
    if (command_.count != 0) {
        if (waits_for_card_) return answer_while_waiting(enquired);
        // The command has not run yet, so there is no answer to repeat.
        if (!enquired) return;
        run(command_);
    }
    send_reply();
}

// Decides what becomes of the waiting command. Code 0x40 cancels it. Codes 0x10, 0x1C and 0xE0 run
// in its place, and run() then drops it unless the reader waits again. Code 0x20 only reports that
// there is no card yet, and the wait goes on. Code 0xFF resets the reader and sends no answer.
void CardReader::answer_while_waiting(bool enquired) {
    const uint8_t meanwhile = enquired && command_meanwhile_.count != 0 ? command_meanwhile_.bytes[0] : 0;
    switch (meanwhile) {
        case 0x40:
            waits_for_card_ = false;
            command_ = {};
            reply_with({.command = 0x40, .result = Reply::done});
            break;
        case 0x10:
        case 0x1C:
        case 0xE0: run(command_meanwhile_); break;
        case 0xFF: return reset();
        case 0x20: reply_with({.command = 0x33, .result = Reply::no_card_yet}); break;
        default: run(command_);  // runs the read again
    }
    send_reply();
}

void CardReader::run(std::span<const uint8_t> command) {
    waits_for_card_ = false;
    reply_with(reply_to(command));
    // `command` can be a view of command_, so command_ is cleared only after reply_to() has used
    // it. It is kept if the reader has begun to wait for a card.
    if (!waits_for_card_) command_ = {};
}

void CardReader::reply_with(const Reply& reply) {
    reply_ = reply;
    reply_sent_ = false;
}

void CardReader::send_reply() {
    if (reply_sent_) reply_.result = Reply::done;  // a repeated answer only reports the current status
    reply_sent_ = true;

    const std::span<const uint8_t> data = reply_.data;
    // The reply holds at most 248 bytes of data, so LEN is at most 254 and fits into its byte.
    std::vector<uint8_t> frame = {frame_start, static_cast<uint8_t>(data.size() + shortest_length),
                                  reply_.command, status()};
    frame.insert(frame.end(), reply_.result.begin(), reply_.result.end());
    frame.insert(frame.end(), data.begin(), data.end());
    frame.push_back(frame_end);
    frame.push_back(check_of(frame));
    for (const uint8_t byte : frame) output_.add(byte);
    trace_frame("tx", frame);
}

void CardReader::send_control(uint8_t byte, const char* name) {
    output_.add(byte);
    trace_control("tx", name);
}

// The status byte: the sensors along the card's path, and the slot's sensor.
uint8_t CardReader::status() {
    // The values are in the order of Position, which is the index. For example, a card at the open
    // slot gives 0x20 | 0x01 | 0x80 = 0xA1.
    constexpr std::array<uint8_t, 5> card_sensors = {0x00, 0x01, 0x03, 0x1C, 0x18};
    constexpr uint8_t always = 0x20, slot_closed = 0x40, slot_open = 0x80;
    if (!has_card()) ejected_ = false;
    return always | card_sensors[static_cast<size_t>(position_)] | (slot_open_ ? slot_open : slot_closed);
}

// --- The log

void CardReader::complain_of_frame(const char* format, unsigned value) {
    // Only the first bad frame is reported. reset() does not clear the flag.
    if (!complained_of_frame_) std::fprintf(stderr, format, value);
    complained_of_frame_ = true;
}

void CardReader::trace_control(const char* direction, const char* name) const {
    if (trace_) std::fprintf(stderr, "card: %s %s\n", direction, name);
}

void CardReader::trace_frame(const char* direction, std::span<const uint8_t> bytes) const {
    if (!trace_) return;
    constexpr size_t most = 32;
    std::fprintf(stderr, "card: %s (%zu bytes)", direction, bytes.size());
    for (const uint8_t byte : bytes.first(std::min(bytes.size(), most))) std::fprintf(stderr, " %02x", byte);
    std::fprintf(stderr, "%s\n", bytes.size() > most ? " ..." : "");
}

}  // namespace ivra
