// The link of Gaelco's boards: 16-bit words go to the next cabinet and come from the previous one.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>

#include "library/game.h"
#include "machine/board.h"
#include "machine/link/net_cable.h"
#include "options/net_link_settings.h"

namespace ivra {

struct LinkWord {
    uint16_t value;
    uint64_t times_passed_on = 0;
};

// A queue of words. If it is full, add() drops the oldest word.
class LinkWords {
public:
    static constexpr size_t most = 4096;

    void add(LinkWord word) {
        if (words_.size() == most) words_.pop_front();
        words_.push_back(word);
    }
    std::optional<LinkWord> take() {
        if (words_.empty()) return {};
        const LinkWord word = words_.front();
        words_.pop_front();
        return word;
    }
    bool empty() const { return words_.empty(); }
    void clear() { words_.clear(); }

private:
    std::deque<LinkWord> words_;
};

class GaelcoLink : private NetArrivals {
public:
    using Clock = std::chrono::steady_clock;

    // Prints an error line and returns null if the next cabinet's address is invalid or the port is taken.
    static std::unique_ptr<GaelcoLink> open(const Game& game, const NetLinkSettings& settings);

    // Words are lost while the next cabinet is not connected.
    void send_word(uint16_t word);
    // Sends another cabinet's word on to the next cabinet. Drops the word if it has been passed on 15 times,
    // because its sender must have left the ring.
    void pass_on(LinkWord word);
    std::optional<LinkWord> take_word();
    bool wait_for_word(Clock::time_point end);  // false if no word has arrived by `end`
    void drop_words();
    LinkStatus status() const { return cable_->status(); }

private:
    GaelcoLink() = default;
    void send(LinkWord word);
    // Drops the words from the old connection. A word goes around the ring until its sender removes it. But a
    // sender that has restarted with a new number does not recognise its old words.
    void begin_connection() override { drop_words(); }
    void arrive(NetFrame frame) override;

    std::mutex lock_;  // guards the words
    std::condition_variable arrived_;
    LinkWords words_;
    std::unique_ptr<NetCable> cable_;  // must be last, so that it is destroyed first
};

}  // namespace ivra
