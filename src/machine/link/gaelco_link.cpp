/*
 * Turns each outgoing word into a two-byte frame for the cable, and splits arriving frames back
 * into words. Arrivals come on the cable's thread and wait in a queue under lock_ until
 * take_word() fetches them.
 */
#include "machine/link/gaelco_link.h"

#include <cstdio>
#include <utility>

#include "base/bytes.h"

namespace ivra {

namespace {
constexpr uint64_t most_other_cabinets = 15;
}

std::unique_ptr<GaelcoLink> GaelcoLink::open(const Game& game, const NetLinkSettings& settings) {
    const auto next = parse_host_port(settings.next, settings.port);
    if (!next) {
        std::fprintf(stderr, "ERROR: link: the other cabinet '%s' is not an address or address:port\n",
                     settings.next.c_str());
        return nullptr;
    }
    std::unique_ptr<GaelcoLink> link(new GaelcoLink);
    // The cable may call back into the link before cable_ is assigned, so begin_connection() and
    // arrive() must not use cable_.
    link->cable_ = NetCable::open(*link, {.game = game.name,
                                          .cabinets = game.link_cabinets,
                                          .cabinet = settings.cabinet,
                                          .port = settings.port,
                                          .next = *next});
    if (!link->cable_) {
        std::fprintf(stderr, "ERROR: link: port %u cannot be opened\n", settings.port);
        return nullptr;
    }
    return link;
}

void GaelcoLink::send_word(uint16_t word) {
    send({word});
}

void GaelcoLink::pass_on(LinkWord word) {
    // A word that arrives with count 14 is sent on with 15; one that arrives with 15 goes no
    // further.
    if (word.times_passed_on < most_other_cabinets) send({word.value, word.times_passed_on + 1});
}

// Sends the word as a frame. Gaelco's boards don't need the frame's `start` time, so this field counts how
// often the word has been passed on.
void GaelcoLink::send(LinkWord word) {
    NetFrame frame{std::vector<uint8_t>(sizeof word.value), word.times_passed_on, word.times_passed_on};
    store_le<uint16_t>(frame.bytes.data(), word.value);
    cable_->send(std::move(frame));
}

void GaelcoLink::arrive(NetFrame frame) {
    const std::lock_guard hold(lock_);
    // An odd last byte is ignored. All words of one frame share its count.
    for (size_t i = 0; i + 1 < frame.bytes.size(); i += 2)
        words_.add({load_le<uint16_t>(&frame.bytes[i]), frame.start});
    arrived_.notify_one();
}

std::optional<LinkWord> GaelcoLink::take_word() {
    const std::lock_guard hold(lock_);
    return words_.take();
}

bool GaelcoLink::wait_for_word(Clock::time_point end) {
    std::unique_lock hold(lock_);
    // Returns at once if a word is already queued, and leaves it there for take_word().
    return arrived_.wait_until(hold, end, [this] { return !words_.empty(); });
}

void GaelcoLink::drop_words() {
    const std::lock_guard hold(lock_);
    words_.clear();
}

}  // namespace ivra
