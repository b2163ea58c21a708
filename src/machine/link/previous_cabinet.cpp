#include "machine/link/previous_cabinet.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/log.h"

namespace ivra {

namespace {

using namespace std::chrono_literals;

constexpr auto hello_time = 2s, other_game_time = 2s;
constexpr size_t most_callers = 8;
// If two cabinets have this cabinet as their next one, each new connection replaces the older one. After this
// many short connections in a row, Ivra reports the conflict.
constexpr unsigned visits_when_contested = 2;
constexpr size_t received_at_once = 0x10000;

// Replaces control characters. Otherwise, text from the network could control the terminal that shows it.
std::string printable(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c < ' ' || c > '~'; }, '?');
    return text;
}

}  // namespace

PreviousCabinet::PreviousCabinet(NetArrivals& arrivals, Hello own_hello, Descriptor listener,
                                 const NextCabinet& next, LinkClock clock)
    : arrivals_(arrivals),
      own_hello_(std::move(own_hello)),
      listener_(std::move(listener)),
      next_(next),
      clock_(clock),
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
    for (const auto* cabinet : {&cabinet_, &itself_}) {
        if (*cabinet) sockets.push_back(&(*cabinet)->socket);
    }
    sockets_wait_readable(sockets);
}

void PreviousCabinet::accept() {
    Descriptor socket = socket_accept(listener_);
    if (!socket) return;
    if (callers_.size() == most_callers) callers_.erase(callers_.begin());
    callers_.push_back({std::move(socket), clock_() + hello_time});
}

// Handles the new connections that have sent their hello. Never blocks, so a stalled connection does not hold
// up the others.
void PreviousCabinet::greet() {
    std::erase_if(callers_, [&](Connection& caller) {
        const bool is_there = receive(caller);
        const auto hello = caller.messages.take_hello();
        if (!hello) return !is_there || caller.messages.are_wrong() || clock_() >= caller.hello_due;
        caller.shared_number = hello->cabinet == own_hello_.cabinet ? hello->cabinet : 0;
        if (is_welcome(*hello)) link(std::move(caller));
        return true;
    });
}

bool PreviousCabinet::is_welcome(const Hello& hello) {
    if (hello.game == own_hello_.game && hello.cable_version == own_hello_.cable_version) return true;
    if (hello.game != own_hello_.game) other_game_until_ = clock_() + other_game_time;
    log_once_printf(stderr,
                    "ERROR: network board: the previous cabinet runs %s (cable %u), this one %s (cable %u)\n",
                    printable(hello.game).c_str(), hello.cable_version, own_hello_.game.c_str(),
                    own_hello_.cable_version);
    return false;
}

// A new connection replaces the older one. But a connection from this cabinet itself never replaces a
// connection from another cabinet.
void PreviousCabinet::link(Connection caller) {
    if (next_.is_other_end_of(caller.socket)) {
        std::printf("network board: the next cabinet is this one: the cable is looped back\n");
        itself_ = std::move(caller);
        if (cabinet_) return;
    } else {
        if (cabinet_) make_room(caller);
        std::string linked = "the previous cabinet is linked";
        if (caller.shared_number != 0) linked += ", but has the same number as this one";
        caller.logger.emplace(std::move(linked), "the previous cabinet is gone", clock_());
        cabinet_ = std::move(caller);
    }
    arrivals_.begin_connection();
}

void PreviousCabinet::make_room(const Connection& caller) {
    short_visits_ = cabinet_->logger->end(clock_()) ? 0 : short_visits_ + 1;
    if (short_visits_ != visits_when_contested) return;
    const auto address = [](const Connection& of) { return socket_ends(of.socket).peer.address; };
    std::fprintf(stderr,
                 "ERROR: network board: %s and %s both have this cabinet as their next one, and push each "
                 "other out\n",
                 address(*cabinet_).c_str(), address(caller).c_str());
}

void PreviousCabinet::take_frames() {
    if (itself_ && !take_frames(*itself_, !cabinet_)) itself_.reset();
    if (cabinet_ && !take_frames(*cabinet_, true)) {
        cabinet_->logger->end(clock_());
        cabinet_.reset();
        short_visits_ = 0;
        if (itself_) arrivals_.begin_connection();
    }
    if (cabinet_ && cabinet_->logger->update(clock_())) short_visits_ = 0;
    is_contested_ = short_visits_ >= visits_when_contested;
    shared_number_ = cabinet_ ? cabinet_->shared_number : 0;
    connected_ = cabinet_.has_value();
    loops_back_ = itself_.has_value();
}

// False if the connection is closed or has sent something invalid.
bool PreviousCabinet::take_frames(Connection& from, bool is_heard) {
    const bool is_there = receive(from);
    while (auto frame = from.messages.take_frame()) {
        if (is_heard) arrivals_.arrive(std::move(*frame));
    }
    return is_there && !from.messages.are_wrong();
}

// False if the connection is closed.
bool PreviousCabinet::receive(Connection& from) {
    const auto count = socket_receive(from.socket, received_);
    from.messages.add(std::span(received_).first(count.value_or(0)));
    return count.has_value();
}

}  // namespace ivra
