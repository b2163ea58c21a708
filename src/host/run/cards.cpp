/*
 * Moves a card between the player's hand and the reader, and turns changes of its place into
 * messages. hand_out_card() sets up the reader, move_card() picks the direction from the card's
 * position, and CardNotices compares the place with the one it last saw. The public functions
 * accept a null reader, for cabinets without one.
 */
#include "host/run/cards.h"

#include <filesystem>
#include <utility>

#include "base/environment.h"

namespace ivra {

namespace {

std::string take(CardReader& reader, const KeepInHand& keep_in_hand) {
    // If the card is lost or refused, keep_in_hand is not called, so the remembered card stays as
    // it was.
    const CardReader::Taken taken = reader.take_card();
    if (taken == CardReader::Taken::Lost) return "Card removed but not saved: no save folder";
    if (taken == CardReader::Taken::Refused) return "The card cannot be saved: it stays in the slot";
    const std::string name = card_name(reader.card_file());
    keep_in_hand(name);
    return "Card removed: " + name;
}

std::string insert(CardReader& reader) {
    if (!reader.card_in_hand()) return "No card in hand: choose one in FILE > Card in hand";
    if (!reader.is_slot_open()) return "The card slot is closed";
    const std::string name = card_name(reader.card_file());
    return reader.insert_from_hand() ? "Card inserted: " + name : "The card " + name + " cannot be read";
}

}  // namespace

void hand_out_card(CardReader* reader, const std::string& folder, const Settings& settings,
                   const std::string& game) {
    if (!reader) return;
    reader->set_card_folder(folder);
    // If this variable is set, the card from the settings is not handed out, but the reader has
    // already received its folder.
    if (!env_text("IVRA_CARD_FILE").empty()) return;
    for (const auto& [key, name] : settings.section("players." + game)) {
        const std::string path = card_file_path(folder, name);
        std::error_code ignored;
        // A card whose file no longer exists is passed over, and the hand is left as it is.
        if (key == "card" && std::filesystem::exists(path, ignored)) reader->set_card_in_hand(path);
    }
}

std::string move_card(CardReader* reader, const KeepInHand& keep_in_hand) {
    if (!reader) return "No card reader on this cabinet";
    switch (reader->position()) {
        case CardReader::Position::NoCard: return insert(*reader);
        case CardReader::Position::AtSlot: return take(*reader, keep_in_hand);
        default: return "The card is inside the reader";
    }
}

CardNotices::Place CardNotices::place_of(const CardReader& reader) {
    using Position = CardReader::Position;
    if (reader.position() == Position::NoCard) return Place::Outside;
    if (reader.position() == Position::AtSlot) return Place::AtSlot;
    // While the reader prepares a new card, the player has not inserted anything. So this returns Outside,
    // and the player is not told that a card was pulled in.
    const bool is_new = reader.card_file().empty() || reader.card_in_hand();
    return is_new ? Place::Outside : Place::Inside;
}

void CardNotices::mark_as_known(const CardReader* reader) {
    if (reader) told_ = place_of(*reader);
}

std::string CardNotices::next(const CardReader* reader, const Hotkeys& hotkeys) {
    if (!reader) return {};
    const Place place = place_of(*reader);
    // The new place is stored even if there is nothing to say, so a change is reported only once.
    // The first call has nothing to compare with and only remembers the place.
    const auto before = std::exchange(told_, place);
    if (!before || before == place || place == Place::Outside) return {};
    if (place == Place::Inside) return "Card pulled in: " + card_name(reader->card_file());
    const std::string key = first_key_text(hotkeys[Hotkey::Card]);
    // A card at the slot was ejected if it was inside before. If it comes from Outside, it is new:
    // from Outside to AtSlot, the message is "New card dispensed".
    return (before == Place::Inside ? "Card ejected: remove it with " : "New card dispensed: take it with ") +
           (key.empty() ? "FILE > Remove card" : key);
}

}  // namespace ivra
