#include "machine/link/next_cabinet.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <utility>

#include "base/log.h"

namespace ivra {

namespace {

using namespace std::chrono_literals;

constexpr size_t most_frames = 256;
constexpr auto between_attempts = 500ms;

// It never sends anything, but whoever closes a connection is seen by reading.
bool is_gone(const Descriptor& socket) {
    std::array<uint8_t, 256> ignored;
    return !socket_receive(socket, ignored);
}

}  // namespace

NextCabinet::NextCabinet(Hello own_hello, HostPort address)
    : own_hello_(std::move(own_hello)), address_(std::move(address)) {}

void NextCabinet::send(NetFrame frame) {
    if (!connected_) return;
    const std::lock_guard hold(lock_);
    if (frames_.size() == most_frames) return;
    frames_.push_back(std::move(frame));
    if (frames_.size() == 1) wake_up_.call();
}

std::vector<NetFrame> NextCabinet::take_frames() {
    const std::lock_guard hold(lock_);
    return std::exchange(frames_, {});
}

void NextCabinet::run(const std::atomic<bool>& stop) {
    const char* const address = address_.address.c_str();
    bool told = false;
    while (!stop) {
        if (const Descriptor socket = connect(stop)) {
            told = false;
            take_frames();  // those of an earlier connection
            connected_ = true;
            log_once_printf(stdout, "network board: linked to the next cabinet at %s:%u\n", address,
                            address_.port);
            send_frames(socket, stop);
            connected_ = false;
            if (!stop) log_once_printf(stdout, "network board: the next cabinet is gone\n");
        } else if (!stop && !std::exchange(told, true)) {
            std::printf("network board: waiting for the next cabinet at %s:%u\n", address, address_.port);
        }
        pause(stop);
    }
}

// With the hello said.
Descriptor NextCabinet::connect(const std::atomic<bool>& stop) const {
    Descriptor socket = socket_connect(address_.address, address_.port, stop);
    return socket && socket_send_all(socket, hello_message(own_hello_), stop) ? std::move(socket)
                                                                              : Descriptor();
}

// Until the next cabinet is gone.
void NextCabinet::send_frames(const Descriptor& socket, const std::atomic<bool>& stop) {
    while (!stop && !is_gone(socket)) {
        for (const NetFrame& frame : take_frames()) {
            if (!socket_send_all(socket, frame_message(frame), stop)) return;
        }
        sockets_wait_readable({&socket, &wake_up_.descriptor()});
        wake_up_.answered();
    }
}

void NextCabinet::pause(const std::atomic<bool>& stop) const {
    const auto end = std::chrono::steady_clock::now() + between_attempts;
    while (!stop && std::chrono::steady_clock::now() < end) {
        wake_up_.answered();
        sockets_wait_readable({&wake_up_.descriptor()});
    }
}

}  // namespace ivra
