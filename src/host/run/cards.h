// Moves the player's card in and out of the cabinet's card reader, and says what the game does with it.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/settings.h"
#include "machine/hikaru/cabinet/card/reader.h"
#include "options/hotkeys.h"

namespace ivra {

// Call this before a game starts. Tells the reader in which folder the cards' files are, and which card the
// player holds. The settings name that card. With an empty `folder`, new cards are lost.
void hand_out_card(CardReader* reader, const std::string& folder, const Settings& settings,
                   const std::string& game);

using KeepInHand = std::function<void(const std::string& card)>;

// Takes the card that the reader has ejected, or inserts the player's card. Returns what to tell the player.
// `keep_in_hand` is called with the name of a card that was taken.
std::string move_card(CardReader* reader, const KeepInHand& keep_in_hand);

// Tells the player what the game does with the card.
class CardNotices {
public:
    // The next message; empty if nothing has changed since the last call.
    std::string next(const CardReader* reader, const Hotkeys& hotkeys);
    // Call this if the player already knows where the card is: next() then says nothing about that.
    void mark_as_known(const CardReader* reader);

private:
    enum class Place : uint8_t { Outside, AtSlot, Inside };
    static Place place_of(const CardReader& reader);

    std::optional<Place> told_;
};

}  // namespace ivra
