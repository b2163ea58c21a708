// The link of Gaelco's boards: 16-bit words go to the next cabinet and come from the previous one.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>

#include "library/game.h"
#include "machine/board.h"
#include "machine/link/net_cable.h"
#include "options/known_settings.h"

namespace ivra {

class GaelcoLink : private NetArrivals {
public:
    // None, after an error line, when the settings name no cabinet or the port is taken.
    static std::unique_ptr<GaelcoLink> open(const Game& game, const NetLinkSettings& settings);

    void send_word(uint16_t word);  // lost while the next cabinet is not there
    std::optional<uint16_t> take_word();
    void drop_words();
    LinkStatus status() const;

private:
    static constexpr size_t most_words = 4096;  // of which the newest stay

    GaelcoLink() = default;
    void arrive(NetFrame frame) override;

    std::mutex lock_;  // guards the words
    std::deque<uint16_t> words_;
    std::unique_ptr<NetCable> cable_;  // ends before all else
};

}  // namespace ivra
