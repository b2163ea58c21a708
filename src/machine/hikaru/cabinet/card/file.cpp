/*
 * Reads and writes cards as files, and builds and lists their paths and names. read_card_file()
 * accepts a file by its size alone, so the card it returns can still have damaged tracks.
 * load_card_file() checks the tracks and turns to the copy beside the file if they are not whole.
 * write_card_file() compares the new card with the file first, then renews the copy, and replaces
 * the file last.
 */
#include "machine/hikaru/cabinet/card/file.h"

#include <cstdio>
#include <filesystem>
#include <functional>
#include <numeric>

#include "base/bytes.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"

namespace ivra {

namespace {

constexpr size_t card_bytes = sizeof(Card), data_only_bytes = 3 * CardTrack::data_bytes;
static_assert(card_bytes == 216);

uint8_t check_of(const std::array<uint8_t, CardTrack::data_bytes>& data) {
    // The start value equals the `end` byte, so the check byte is the XOR of the data and `end`.
    // For 69 zeros it is 0xFF.
    return std::accumulate(data.begin(), data.end(), uint8_t{0xFF}, std::bit_xor<uint8_t>());
}

std::string copy_of(const std::string& path) {
    return path + ".bak";
}

bool refuse(const std::string& path, const char* why) {
    std::fprintf(stderr, "card: '%s' %s\n", path.c_str(), why);
    return false;
}

}  // namespace

CardTrack CardTrack::with(std::span<const uint8_t> data) {
    CardTrack track{.marker = written, .end = written};
    std::copy_n(data.begin(), std::min(data.size(), data_bytes), track.data.begin());
    track.check = check_of(track.data);
    return track;
}

bool CardTrack::is_valid() const {
    return marker == written && end == written && check == check_of(data);
}

std::optional<Card> read_card_file(const std::string& path) {
    const auto bytes = read_file(path);
    if (!bytes) return {};
    // If the file is longer than a card, the error line below gives its size as card_bytes + 1.
    const size_t size = std::min(bytes->size(), card_bytes + 1);
    if (size == card_bytes) return load_le<Card>(bytes->data());
    // These tracks get new markers and check bytes, so they count as valid whatever the data is,
    // even all zeros.
    if (size == data_only_bytes) {
        Card card;
        for (size_t i = 0; i < card.tracks.size(); ++i)
            card.tracks[i] =
                CardTrack::with(std::span(*bytes).subspan(i * CardTrack::data_bytes, CardTrack::data_bytes));
        return card;
    }
    std::fprintf(stderr, "card: file '%s' holds %zu bytes, %zu or %zu expected\n", path.c_str(), size,
                 card_bytes, data_only_bytes);
    return {};
}

std::optional<Card> load_card_file(const std::string& path) {
    const auto card = read_card_file(path);
    if (card && card->is_valid_or_blank()) return card;
    const auto copy = read_card_file(copy_of(path));
    // Without a whole copy, the caller still gets the damaged card, or an empty value if no card
    // could be read.
    if (!copy || !copy->is_valid_or_blank()) return card;
    std::fprintf(stderr, "card: '%s' is not whole: its copy '%s' taken\n", path.c_str(),
                 copy_of(path).c_str());
    return copy;
}

bool write_card_file(const std::string& path, const Card& card) {
    const auto old = read_card_file(path);
    // An unchanged card leaves both the file and its copy alone. If there is no file, `old` is
    // empty and differs from any card.
    if (old == card) return true;
    for (size_t i = 0; old && i < card.tracks.size(); ++i) {
        if (old->tracks[i].is_valid_or_blank() && !card.tracks[i].is_valid_or_blank())
            return refuse(path, "not written: a track is neither blank nor whole");
    }
    // The copy must be made before the file is replaced. Only a whole card is copied, so a damaged
    // file can't push out the last good copy. If copying fails, this is only reported, and the
    // write goes on.
    if (old && old->is_valid_or_blank() && !replace_file(copy_of(path), bytes_of(old->tracks)))
        refuse(path, "kept no copy of the card before");
    return replace_file(path, bytes_of(card.tracks)) || refuse(path, "not written");
}

// Escapes characters that some file systems don't allow in names. For example, ":" becomes "%3A".
std::string card_file_path(std::string_view folder, std::string_view name) {
    constexpr std::string_view refused = "/\\:*?\"<>|\x7F";
    std::string file;
    for (const char character : name) {
        // Where char is signed, bytes from 0x80 up are negative. Without the cast they would be
        // escaped like control characters.
        const auto code = static_cast<uint8_t>(character);
        const bool hides_file = character == '.' && file.empty();
        if (code < ' ' || hides_file || refused.find(character) != refused.npos)
            file += format_text("%%%02X", code);
        else
            file += character;
    }
    return path_join(folder, file + ".card");
}

std::string card_name(const std::string& path) {
    return std::filesystem::path(path).stem().string();
}

std::vector<std::string> card_names(const std::string& folder) {
    std::vector<std::string> names;
    std::error_code error;
    // A folder that can't be opened gives an empty list. Copies are left out, since the extension
    // of "NAME.card.bak" is ".bak".
    for (std::filesystem::directory_iterator file(folder, error), end; !error && file != end;
         file.increment(error))
        if (file->path().extension() == ".card") names.push_back(card_name(file->path()));
    std::ranges::sort(names);
    return names;
}

}  // namespace ivra
