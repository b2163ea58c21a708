#include "machine/link/previous_cabinet.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/log.h"

namespace ivra {

namespace {

using namespace std::chrono_literals;

constexpr auto hello_time = 2s;
constexpr size_t most_callers = 8;
constexpr size_t received_at_once = 0x10000;

// A stranger's text must not steer the terminal that it is printed on.
std::string printable(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c < ' ' || c > '~'; }, '?');
    return text;
}

}  // namespace

PreviousCabinet::PreviousCabinet(NetArrivals& arrivals, Hello own_hello, ReachableFrom reach, uint16_t port)
    : arrivals_(arrivals),
      own_hello_(std::move(own_hello)),
      listener_(socket_listen(reach, port)),
      received_(received_at_once) {}

void PreviousCabinet::run(const std::atomic<bool>& stop) {
    while (!stop) {
        wait();
        accept();
        greet();
        take_frames();
    }
    connected_ = false;
}

void PreviousCabinet::wait() const {
    std::vector<const Descriptor*> sockets{&listener_};
    for (const Connection& caller : callers_) sockets.push_back(&caller.socket);
    if (cabinet_) sockets.push_back(&cabinet_->socket);
    sockets_wait_readable(sockets);
}

void PreviousCabinet::accept() {
    Descriptor socket = socket_accept(listener_);
    if (!socket) return;
    if (callers_.size() == most_callers) callers_.erase(callers_.begin());
    callers_.push_back({std::move(socket), Clock::now() + hello_time});
}

// Whoever stalls here holds up nobody else.
void PreviousCabinet::greet() {
    std::erase_if(callers_, [&](Connection& caller) {
        const bool is_there = receive(caller);
        const auto hello = caller.messages.take_hello();
        if (!hello) return !is_there || caller.messages.are_wrong() || Clock::now() > caller.hello_due;
        if (is_welcome(*hello)) {
            cabinet_ = std::move(caller);
            arrivals_.begin_connection();
            connected_ = true;
            std::printf("network board: the previous cabinet is linked\n");
        }
        return true;
    });
}

bool PreviousCabinet::is_welcome(const Hello& hello) const {
    if (hello == own_hello_) return true;
    log_once_printf(stderr,
                    "ERROR: network board: the previous cabinet runs %s (cable %u), this one %s (cable %u)\n",
                    printable(hello.game).c_str(), hello.cable_version, own_hello_.game.c_str(),
                    own_hello_.cable_version);
    return false;
}

void PreviousCabinet::take_frames() {
    if (!cabinet_) return;
    const bool is_there = receive(*cabinet_);
    while (auto frame = cabinet_->messages.take_frame()) arrivals_.arrive(std::move(*frame));
    if (is_there && !cabinet_->messages.are_wrong()) return;
    cabinet_.reset();
    connected_ = false;
    std::printf("network board: the previous cabinet is gone\n");
}

// False when it is gone.
bool PreviousCabinet::receive(Connection& from) {
    const auto count = socket_receive(from.socket, received_);
    from.messages.add(std::span(received_).first(count.value_or(0)));
    return count.has_value();
}

}  // namespace ivra
