// Moves the player's card in and out of the cabinet's card reader, and tells the player what the game does
// with the card.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/settings.h"
#include "machine/hikaru/cabinet/card/reader.h"
#include "options/hotkeys.h"

namespace ivra {

// Call this before a game starts. Gives the reader the folder for card files, and the player's card from the
// settings. If `folder` is empty, new cards are not saved.
void hand_out_card(CardReader* reader, const std::string& folder, const Settings& settings,
                   const std::string& game);

using KeepInHand = std::function<void(const std::string& card)>;

// Takes the card that the reader has ejected, or inserts the player's card. Returns a message for the player.
// If a card was taken, this calls `keep_in_hand` with its name.
std::string move_card(CardReader* reader, const KeepInHand& keep_in_hand);

// Tells the player when the cabinet's card reader pulls in, ejects or dispenses a card.
class CardNotices {
public:
    // Returns the next message. Empty if there is nothing new.
    std::string next(const CardReader* reader, const Hotkeys& hotkeys);
    // Call this if the player already knows where the card is, so that next() does not report it.
    void mark_as_known(const CardReader* reader);

private:
    enum class Place : uint8_t { Outside, AtSlot, Inside };
    static Place place_of(const CardReader& reader);

    std::optional<Place> told_;
};

}  // namespace ivra
