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
    uint64_t times_passed_on = 0;  // by cabinets that it was not from
};

// Words that wait to be taken. When there are too many, the newest stay.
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

    // None, after an error line, when the settings name no cabinet or the port is taken.
    static std::unique_ptr<GaelcoLink> open(const Game& game, const NetLinkSettings& settings);

    // Both are lost while the next cabinet is not there.
    void send_word(uint16_t word);
    void pass_on(LinkWord word);  // ends it after 15 times: its sender is not in the ring any more
    std::optional<LinkWord> take_word();
    bool wait_for_word(Clock::time_point end);  // false when none has come until then
    void drop_words();
    LinkStatus status() const { return cable_->status(); }

private:
    GaelcoLink() = default;
    void send(LinkWord word);
    // What a cabinet sent before it was started anew would go round if it now has another number.
    void begin_connection() override { drop_words(); }
    void arrive(NetFrame frame) override;

    std::mutex lock_;  // guards the words
    std::condition_variable arrived_;
    LinkWords words_;
    std::unique_ptr<NetCable> cable_;  // ends before all else
};

}  // namespace ivra
