// Lets the player insert and take cards, and saves the cards to files.
#include <cstdio>
#include <filesystem>

#include "base/files.h"
#include "base/fingerprint.h"
#include "machine/hikaru/cabinet/card/reader.h"

namespace ivra {

CardReader::~CardReader() {
    if (!has_card()) return;
    update_file();  // an earlier attempt may have failed
    if (is_new_ && give_file())
        std::printf("card: the new card left in the reader is kept as '%s'\n", card_name(card_file_).c_str());
}

bool CardReader::set_card_in_hand(const std::string& path) {
    if (has_card() && !is_new_) return false;
    card_file_ = !path.empty() && load_card_file(path) ? path : "";
    return true;
}

bool CardReader::insert_from_hand() {
    if (has_card() || !slot_open_ || !card_in_hand()) return false;
    const auto card = load_card_file(card_file_);
    if (!card) return false;
    card_ = *card;
    file_fingerprint_ = fingerprint_of(read_card_file(card_file_));
    position_ = Position::AtSlot;
    return true;
}

CardReader::Taken CardReader::take_card() {
    if (!update_file()) return Taken::Refused;
    if (is_new_ && !card_folder_.empty() && !give_file()) return Taken::Refused;
    position_ = Position::NoCard;
    return std::exchange(is_new_, false) ? Taken::Lost : Taken::IntoHand;
}

// Writes the card to its file, if it has one. Returns false if that fails.
bool CardReader::update_file() {
    if (is_new_) return true;
    const auto there = read_card_file(card_file_);
    // After the player has loaded an old state, for example, the file can contain a newer version of the
    // card. In that case, the file stays as it is, and give_file() later saves the reader's card to a new
    // file.
    if (card_file_.empty() || (there && there != card_ && fingerprint_of(there) != file_fingerprint_)) {
        is_new_ = true;
        return true;
    }
    if (!write_card_file(card_file_, card_)) return false;
    file_fingerprint_ = fingerprint_of(card_);
    return true;
}

// Writes a new card to a new file. Returns false if that fails.
bool CardReader::give_file() {
    if (card_folder_.empty()) return false;
    // Another Ivra may choose the same name at the same time.
    const FolderLock lock = lock_for_change(card_file_path(card_folder_, "card"));
    std::error_code ignored;
    std::string path;
    for (int number = 1; path.empty() || std::filesystem::exists(path, ignored); ++number)
        path = card_file_path(card_folder_, "card-" + std::to_string(number));
    if (!write_card_file(path, card_)) return false;
    card_file_ = path;
    is_new_ = false;
    return true;
}

// Returns a single fingerprint of the card and its file name together. Returns 0 if there is no card.
uint64_t CardReader::fingerprint_of(const std::optional<Card>& there) const {
    if (!there) return 0;
    Fingerprint fingerprint(there->tracks);
    const std::string name = card_name(card_file_);
    fingerprint.add_bytes(bytes_of(name));
    return fingerprint.value();
}

}  // namespace ivra
