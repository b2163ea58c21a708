// The player and the cabinet's card reader.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/settings.h"
#include "machine/hikaru/cabinet/card/reader.h"
#include "options/hotkeys.h"

namespace ivra {

// Before a game starts: its cards lie in `folder`, and the player holds the one that the settings name. An
// empty folder keeps none.
void hand_out_card(CardReader* reader, const std::string& folder, const Settings& settings,
                   const std::string& game);

using KeepInHand = std::function<void(const std::string& card)>;

// The card key: takes the card that the reader gives back, or pushes in the one in hand. `keep_in_hand` is
// told the name of a card that was taken. Gives what to tell the player.
std::string move_card(CardReader* reader, const KeepInHand& keep_in_hand);

// Tells the player what the game does with the card.
class CardNotices {
public:
    // Empty, unless something has changed since the last time.
    std::string next(const CardReader* reader, const Hotkeys& hotkeys);
    // The player has just moved it, and was told.
    void take_for_told(const CardReader* reader);

private:
    enum class Place : uint8_t { Outside, AtSlot, Inside };
    static Place place_of(const CardReader& reader);

    std::optional<Place> told_;
};

}  // namespace ivra
