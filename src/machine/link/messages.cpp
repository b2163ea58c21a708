/*
 * Builds the two kinds of message as byte vectors and parses them again from a stream that may be
 * cut anywhere. IncomingMessages buffers what add() receives, and take() checks each header before
 * a message is handed out. One bad header sets wrong_ for good, because the start of the next
 * message can no longer be found.
 */
#include "machine/link/messages.h"

#include <algorithm>

#include "base/bytes.h"

namespace ivra {

namespace {

constexpr size_t kind_bytes = 4, header_bytes = 8;
// Within the hello, the name fills bytes 0 to 30, the cabinet's number is byte 31 and the version
// starts at 32, which makes 36 bytes.
constexpr uint32_t number_end = Hello::longest_name + 1, hello_bytes = number_end + 4;
constexpr uint32_t times_bytes = 12;
constexpr std::string_view hello_kind = "HELO", frame_kind = "FRAM";

std::vector<uint8_t> message(std::string_view kind, size_t bytes) {
    // The vector starts zeroed, which also pads a game name shorter than 31 bytes.
    std::vector<uint8_t> whole(header_bytes + bytes);
    std::ranges::copy(kind, whole.begin());
    store_le<uint32_t>(&whole[kind_bytes], static_cast<uint32_t>(bytes));
    return whole;
}

}  // namespace

std::vector<uint8_t> hello_message(const Hello& hello) {
    std::vector<uint8_t> whole = message(hello_kind, hello_bytes);
    std::ranges::copy(hello.game.substr(0, Hello::longest_name), &whole[header_bytes]);
    whole[header_bytes + Hello::longest_name] = hello.cabinet;
    store_le<uint32_t>(&whole[header_bytes + number_end], hello.cable_version);
    return whole;
}

std::vector<uint8_t> frame_message(const NetFrame& frame) {
    std::vector<uint8_t> whole = message(frame_kind, times_bytes + frame.bytes.size());
    store_le<uint32_t>(&whole[header_bytes], static_cast<uint32_t>(frame.end - frame.start));
    store_le<uint64_t>(&whole[header_bytes + 4], frame.start);
    std::ranges::copy(frame.bytes, whole.begin() + header_bytes + times_bytes);
    return whole;
}

void IncomingMessages::add(std::span<const uint8_t> bytes) {
    // Discards the messages already returned, so spans from take() are valid only until the next
    // add().
    bytes_.erase(bytes_.begin(), bytes_.begin() + static_cast<std::ptrdiff_t>(taken_));
    taken_ = 0;
    bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
}

// Returns the next message without its header. Empty if the message is incomplete or invalid.
std::span<const uint8_t> IncomingMessages::take(std::string_view kind, uint32_t least, uint32_t most) {
    const auto rest = std::span<const uint8_t>(bytes_).subspan(taken_);
    if (wrong_ || rest.size() < header_bytes) return {};
    const auto bytes = load_le<uint32_t>(&rest[kind_bytes]);
    // The length is checked before the rest has arrived, so an oversized message is refused
    // without buffering it.
    wrong_ = !std::ranges::equal(rest.first(kind_bytes), kind) || bytes < least || bytes > most;
    if (wrong_ || rest.size() - header_bytes < bytes) return {};
    taken_ += header_bytes + bytes;
    return rest.subspan(header_bytes, bytes);
}

std::optional<Hello> IncomingMessages::take_hello() {
    const auto hello = take(hello_kind, hello_bytes, hello_bytes);
    // Empty can only mean "no message", since both kinds have a minimum length above zero.
    if (hello.empty()) return {};
    const auto name = hello.first(Hello::longest_name);
    return Hello{.game = {name.begin(), std::ranges::find(name, 0)},
                 .cabinet = hello[Hello::longest_name],
                 .cable_version = load_le<uint32_t>(&hello[number_end])};
}

std::optional<NetFrame> IncomingMessages::take_frame() {
    const auto frame = take(frame_kind, times_bytes, times_bytes + NetFrame::most_bytes);
    if (frame.empty()) return {};
    const auto start = load_le<uint64_t>(&frame[4]);
    // The message carries the duration, so the end is rebuilt from it: start 1000 and duration 50
    // give 1050.
    return NetFrame{{frame.begin() + times_bytes, frame.end()}, start, start + load_le<uint32_t>(&frame[0])};
}

}  // namespace ivra
