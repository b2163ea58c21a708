/*
 * Keeps one outgoing connection alive: run() connects, says hello, sends queued frames until the
 * connection ends, pauses and starts again. The board's side only appends to the queue in send()
 * and wakes the sending thread. The queue and ends_ are shared between threads under lock_, while
 * connected_ is atomic.
 */
#include "machine/link/next_cabinet.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <utility>

namespace ivra {

namespace {

using namespace std::chrono_literals;

constexpr size_t most_frames = 256;
constexpr auto between_attempts = 500ms;

// The next cabinet never sends anything, but reading fails once it has closed the connection.
bool is_gone(const Descriptor& socket) {
    std::array<uint8_t, 256> ignored;
    return !socket_receive(socket, ignored);
}

}  // namespace

NextCabinet::NextCabinet(Hello own_hello, HostPort address, LinkClock clock)
    : own_hello_(std::move(own_hello)), address_(std::move(address)), clock_(clock) {}

bool NextCabinet::is_other_end_of(const Descriptor& accepted) const {
    const std::lock_guard hold(lock_);
    return ends_.meet(socket_ends(accepted));
}

void NextCabinet::send(NetFrame frame) {
    if (!connected_) return;
    const std::lock_guard hold(lock_);
    // When the queue is full, the new frame is dropped and the older ones are kept.
    if (frames_.size() == most_frames) return;
    frames_.push_back(std::move(frame));
    // One call is enough for a whole batch, because take_frames() empties the queue in one go.
    if (frames_.size() == 1) wake_up_.call();
}

std::vector<NetFrame> NextCabinet::take_frames() {
    const std::lock_guard hold(lock_);
    return std::exchange(frames_, {});
}

void NextCabinet::run(const std::atomic<bool>& stop) {
    // Limits the waiting line to one per series of failures. A connection that ends too early
    // counts as a failure, and only one that lasted allows the line again.
    bool told = false;
    while (!stop) {
        const Descriptor socket = connect(stop);
        if (socket && stay_connected(socket, stop))
            told = false;
        else if (!stop && !std::exchange(told, true))
            std::printf("network board: waiting for the next cabinet at %s:%u\n", address_.address.c_str(),
                        address_.port);
        pause(stop);
    }
}

// Connects and sends the hello. Empty if that fails.
Descriptor NextCabinet::connect(const std::atomic<bool>& stop) {
    Descriptor socket = socket_connect(address_.address, address_.port, stop);
    if (!socket) return {};
    {
        // Stored before the hello goes out, because PreviousCabinet compares these ends as soon as
        // it receives a hello.
        const std::lock_guard hold(lock_);
        ends_ = socket_ends(socket);
    }
    return socket_send_all(socket, hello_message(own_hello_), stop) ? std::move(socket) : Descriptor();
}

// Sends frames until the connection is closed. True if the connection lasted at least two seconds.
bool NextCabinet::stay_connected(const Descriptor& socket, const std::atomic<bool>& stop) {
    ConnectionLogger logger(
        "linked to the next cabinet at " + address_.address + ":" + std::to_string(address_.port),
        "the next cabinet is gone", clock_());
    // This must come before connected_ is set, or it could also drop frames meant for the new
    // connection.
    take_frames();  // drops frames meant for an earlier connection
    connected_ = true;
    send_frames(socket, logger, stop);
    // When Ivra is stopping, the end is not logged as a lost cabinet.
    const bool has_lasted = !stop && logger.end(clock_());
    connected_ = false;
    return has_lasted;
}

void NextCabinet::send_frames(const Descriptor& socket, ConnectionLogger& logger,
                              const std::atomic<bool>& stop) {
    while (!stop && !is_gone(socket)) {
        logger.update(clock_());
        for (const NetFrame& frame : take_frames()) {
            if (!socket_send_all(socket, frame_message(frame), stop)) return;
        }
        sockets_wait_readable({&socket, &wake_up_.descriptor()});
        // Cleared before the next take_frames(), never after it: otherwise the call for a frame
        // queued in between would be lost, and the frame would wait.
        wake_up_.clear();
    }
}

void NextCabinet::pause(const std::atomic<bool>& stop) const {
    const auto end = std::chrono::steady_clock::now() + between_attempts;
    // Loops because the wait can end before the pause is over.
    while (!stop && std::chrono::steady_clock::now() < end) {
        wake_up_.clear();
        sockets_wait_readable({&wake_up_.descriptor()});
    }
}

}  // namespace ivra
