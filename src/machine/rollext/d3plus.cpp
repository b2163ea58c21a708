/*
 * Collects doublewords into packets of 12, queues them in a FIFO, and decodes one packet per
 * packet_cycles into a clip rectangle or a piece of the picture `next_`. The end of a picture is
 * queued too, as a marker that counts the packets still ahead of it; when the count reaches 0,
 * `next_` becomes `shown_`. Pieces refer to palette and table contents by the index of a snapshot,
 * so later writes do not alter them. push() and end_picture() first call advance(), so that
 * packets already due are taken before the queue changes.
 */
#include "machine/rollext/d3plus.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/bytes.h"
#include "base/log.h"
#include "platform/c_pointer.h"

namespace ivra::rollext {

namespace {

// The 24 words of a packet, in the order in which they were in memory.
class Words {
public:
    explicit Words(const std::array<uint64_t, 12>& packet) : packet_(packet) {}

    uint32_t operator[](size_t number) const {
        // Even numbers are the upper halves: word 4 is the upper half of doubleword 2, and word 5
        // is the lower half.
        return static_cast<uint32_t>(packet_[number / 2] >> (number % 2 ? 0 : 32));
    }
    float real(size_t number) const { return std::bit_cast<float>((*this)[number]); }
    Plane plane(size_t x, size_t y, size_t middle) const { return {real(x), real(y), real(middle)}; }

private:
    const std::array<uint64_t, 12>& packet_;
};

enum class Kind : uint32_t { Clip = 2, FourCorners = 3 };  // all other values are triangles

Clip clip_of(const Words& words) {
    const auto side = [&](size_t word, unsigned low) {
        // The sides are signed numbers of 9 bits, from -256 to 255; 0x1FF gives -1.
        return static_cast<int16_t>(sign_extend(bits(words[word], low, 9), 9));
    };
    return {.left = side(1, 23), .right = side(1, 11), .low = side(3, 11), .high = side(3, 23)};
}

Piece piece_of(const Words& words, bool has_four_corners) {
    Piece piece;
    piece.corners = {{{words.real(1), words.real(3)},
                      {words.real(5), words.real(7)},
                      {words.real(9), words.real(11)},
                      {words.real(13), words.real(15)}}};
    // The fourth corner is filled in for triangles as well, but corner_count tells that it does
    // not belong to them.
    piece.corner_count = has_four_corners ? 4 : 3;
    piece.u = words.plane(6, 8, 18);
    piece.q = words.plane(10, 12, 20);
    piece.v = words.plane(14, 16, 22);
    piece.depth = bits(words[4], 7, 25);
    piece.column = static_cast<uint16_t>(bits(words[2], 8, 11));
    // Bit 24 of word 0 extends the 13 bits from word 2 to a row number from 0 to 16383.
    piece.row = static_cast<uint16_t>(bits(words[2], 19, 13) | bits(words[0], 24, 1) << 13);
    piece.palette_row = static_cast<uint8_t>(bits(words[0], 8, 7));
    piece.opacity = static_cast<uint8_t>(bits(words[0], 20, 4));
    piece.is_depth_tested = !bit(words[0], 29);
    return piece;
}

void store(std::span<uint8_t> memory, uint32_t offset, unsigned bytes, uint64_t value) {
    // Goes from the last byte to the first, because the value is big-endian. Bytes beyond the end
    // of the memory are dropped.
    for (unsigned i = bytes; i-- > 0; value >>= 8)
        if (offset + i < memory.size()) memory[offset + i] = static_cast<uint8_t>(value);
}

// Returns the index in `list` of a snapshot with the memory's current contents. Only reads the memory if
// `now` is empty, to avoid needless copies.
template <class Number, size_t size, class Read>
uint8_t snapshot_index(Snapshot<Number, size>& now, std::vector<Snapshot<Number, size>>& list, Read read) {
    // A write to the memory empties `now`. If the contents are still the same as in the last
    // snapshot, that one is shared and the list does not grow.
    if (!now.memory) {
        now.memory = std::make_shared<const std::vector<Number>>(read());
        if (!list.empty() && *list.back().memory == *now.memory) now = list.back();
    }
    // Also true for the first piece of a picture: the new list is empty, but `now` may still be
    // valid and is then added without another copy.
    if (list.empty() || list.back() != now) {
        if (list.size() == Scene::most_snapshots) list.pop_back();
        list.push_back(now);
    }
    return static_cast<uint8_t>(list.size() - 1);
}

}  // namespace

D3plus::D3plus(ZeroedVector<uint8_t> texture_sheet, std::string picture_prefix)
    : picture_prefix_(std::move(picture_prefix)) {
    texture_sheet.resize(size_t{sheet_columns} * sheet_rows);
    next_.sheet = std::make_shared<const ZeroedVector<uint8_t>>(std::move(texture_sheet));
    shown_ = std::make_shared<const Scene>(next_);
    scene_ = painter_.picture_of(shown_);
}

// --- From the board's bus

uint32_t D3plus::waiting() const {
    // Counts doublewords: 2 whole packets and 5 more doublewords make 29. A packet that is being
    // dropped counts as nothing.
    return whole_ * 12 + (is_losing_ ? 0 : unfinished_words_);
}

uint64_t D3plus::advance(uint64_t time) {
    // After loading a damaged state, next_take_ may be far in the future.
    next_take_ = std::min(next_take_, time + packet_cycles);
    while (whole_ != 0 && time >= next_take_) {
        next_take_ += packet_cycles;
        const Packet packet = packets_[first_];
        first_ = (first_ + 1) % most_packets;
        --whole_;
        take(packet);
        for (Marker& marker : markers_)
            if (marker.packets != 0) --marker.packets;
        // Must run after each packet, not after the loop, so that the next packet already goes
        // into the next picture.
        end_taken_pictures();
    }
    return whole_ != 0 ? next_take_ : never;
}

void D3plus::push(uint64_t doubleword, uint64_t time) {
    advance(time);
    // An empty queue saves up no time: the first packet is not taken before it arrives. If the
    // last packet was taken only just now, the later time stays.
    if (whole_ == 0) next_take_ = std::max(next_take_, time);
    if (waiting() >= fifo_warning_level && !is_losing_)
        log_once_printf(stderr, "d3plus: a transfer into the full FIFO\n");
    if (waiting() >= fifo_size) {
        log_once_printf(stderr, "d3plus: FIFO overflow, a doubleword lost\n");
        // Drops the whole packet. Otherwise, the rest of it would be read as the beginning of the next
        // packet.
        is_losing_ = true;
        // A marker may count the packet that is now being dropped, and would otherwise wait for a
        // later one. With 3 whole packets, a count of 4 becomes 3.
        for (Marker& marker : markers_)
            marker.packets = std::min(marker.packets, static_cast<uint8_t>(whole_));
    }
    unfinished_[unfinished_words_] = doubleword;
    if (++unfinished_words_ < unfinished_.size()) return;
    unfinished_words_ = 0;
    // The loss ends exactly at a packet's boundary, so the next doubleword starts a new packet.
    if (std::exchange(is_losing_, false)) return;
    packets_[(first_ + whole_) % most_packets] = unfinished_;
    ++whole_;
}

void D3plus::end_picture(uint64_t time) {
    advance(time);
    if (markers_.size() == most_markers) {
        log_once_printf(stderr, "d3plus: too many markers waiting, a picture ended early\n");
        markers_.front().packets = 0;
        end_taken_pictures();
    }
    // A packet that has begun before the marker still belongs to the picture that ends, so the
    // marker waits for it as well.
    const bool has_begun_another = unfinished_words_ != 0 && !is_losing_;
    markers_.push_back({static_cast<uint8_t>(whole_ + (has_begun_another ? 1 : 0)), frame_});
    end_taken_pictures();
}

void D3plus::write_palette(uint32_t offset, unsigned bytes, uint64_t value) {
    store(palette_, offset, bytes, value);
    palette_now_ = {};
}

void D3plus::write_tables(uint32_t offset, unsigned bytes, uint64_t value) {
    store(table_, offset, bytes, value);
    table_now_ = {};
}

// --- Packets

void D3plus::take(const Packet& packet) {
    const Words words(packet);
    const auto kind = static_cast<Kind>(bits(words[0], 30, 2));
    if (kind == Kind::Clip)
        clip_ = clip_of(words);
    else
        add(piece_of(words, kind == Kind::FourCorners));
}

void D3plus::add(Piece piece) {
    if (next_.pieces.size() == Scene::most_pieces) {
        log_once_printf(stderr, "d3plus: a picture has more than %zu pieces, and the others are left out\n",
                        Scene::most_pieces);
        return;
    }
    // The clip rectangle applies to all pieces until another clip packet arrives, even across the
    // end of a picture.
    piece.clip = clip_;
    piece.palette = snapshot_index(palette_now_, next_.palettes, [&] {
        std::vector<uint16_t> colours(palette_colours);
        for (size_t i = 0; i < colours.size(); ++i) colours[i] = load_be<uint16_t>(&palette_[2 * i]);
        return colours;
    });
    piece.table = snapshot_index(table_now_, next_.tables, [&] { return table_; });
    next_.pieces.push_back(piece);
}

void D3plus::end_taken_pictures() {
    // Several markers can be at 0 together; each ends a picture of its own, which may have no
    // pieces.
    while (!markers_.empty() && markers_.front().packets == 0) {
        Scene empty;
        empty.sheet = next_.sheet;
        shown_ = std::make_shared<const Scene>(std::exchange(next_, std::move(empty)));
        if (!picture_prefix_.empty())
            write_picture();
        else if (!drawing_choice_.card_draws())
            painter_.begin(shown_);
        ++pictures_;
        // The next picture began when this one's marker was queued. This is set after
        // write_picture(), which still needs the old value for the file's name.
        first_frame_ = markers_.front().frame;
        markers_.erase(markers_.begin());
    }
}

// The file's name contains the frame in which the picture began, and the number of earlier pictures.
void D3plus::write_picture() {
    char name[64];
    std::snprintf(name, sizeof name, "-f%06u-m%06llu.ppm", first_frame_,
                  static_cast<unsigned long long>(pictures_));
    const CPointer<std::FILE, std::fclose> file(std::fopen((picture_prefix_ + name).c_str(), "wb"));
    if (!file) return;
    std::fprintf(file.get(), "P6\n%u %u\n255\n", picture_columns, picture_rows);
    // On a little-endian machine, the first three bytes of a colour are red, green and blue, as a
    // PPM file needs them.
    for (const uint32_t colour : painter_.picture_of(shown_)->pixels) std::fwrite(&colour, 3, 1, file.get());
}

// --- A frame

void D3plus::end_frame() {
    choose_scene();
    ++frame_;
}

void D3plus::choose_scene() {
    if (drawing_choice_.card_draws())
        scene_ = shown_;
    else
        scene_ = painter_.picture_of(shown_);
}

void D3plus::state_loaded(Scene shown) {
    // The snapshots may not match the loaded memory, so the next piece has to read it again.
    palette_now_ = {};
    table_now_ = {};
    shown_ = std::make_shared<const Scene>(std::move(shown));
    choose_scene();
}

}  // namespace ivra::rollext
