// The card reader's commands. Their parameters are characters, such as "1".
//
//   10, 1C  "1" ejects the card, "0" only asks for the status
//   33      reads tracks. If the slot is open and empty, the reader waits for a card.
//           Parameters: "0", format, tracks
//   53      writes tracks of 69 bytes each
//           Parameters: "0", format, tracks, then the bytes
//   80      ejects the card
//   A0      cleans the head
//   B0      dispenses a new card
//   D0      "1" opens the slot, everything else closes it
//
// Format "0" stands for 7-bit characters with even parity in bit 7, and "1" for whole bytes. A character from
// "0" to "6" selects the tracks (see track_choices). All other commands get an answer, but have no effect
// here.
#include <bit>
#include <cstdio>

#include "base/log.h"
#include "machine/hikaru/cabinet/card/reader.h"

namespace ivra {

namespace {

// The tracks for each choice from "0" to "6", one bit per track.
constexpr std::array<uint8_t, 7> track_choices = {0b001, 0b010, 0b100, 0b011, 0b101, 0b110, 0b111};

bool is_choice(uint8_t character, unsigned choices) {
    return character >= '0' && character < '0' + choices;
}

void log_command_once(uint8_t command, const char* text) {
    log_once_printf(stderr, "card: command %02x: %s\n", command, text);
}

bool has_odd_parity(uint8_t byte) {
    return std::popcount(byte) % 2 != 0;
}

}  // namespace

CardReader::Reply CardReader::reply_to(std::span<const uint8_t> command) {
    const uint8_t code = command[0];
    const auto data = command.subspan(1);
    const uint8_t first = data.empty() ? 0 : data[0];
    const auto done_if = [](bool done, uint8_t reply_code) {
        return Reply{.command = reply_code, .result = done ? Reply::done : Reply::refused};
    };
    switch (code) {
        case 0x10:
        case 0x1C: return done_if(first == '0' || (first == '1' && (!has_card() || eject())), 0x10);
        case 0xE0: return done_if(!data.empty(), 0x10);
        case 0x20: return done_if(true, code);
        case 0x33: return read_tracks(data);
        case 0x40: return done_if(false, code);
        case 0x53: return done_if(write_tracks(data), code);
        case 0x7A: return done_if(first >= 1 && first <= 20, code);
        case 0x7C: return done_if(position_ > Position::AtSlot, code);
        case 0x80: return done_if(has_card() && eject(), code);
        case 0xA0:
            if (!slot_open_ || ejected_) return done_if(false, code);
            log_command_once(code, "cleaning card given at once");
            return done_if(true, code);
        case 0xB0: return done_if(dispense(), code);
        case 0xC1: return done_if(first >= '1' && first <= '9', code);
        case 0xD0: return done_if(move_slot(first == '1'), code);
        default:
            log_command_once(code, "not answered as the program does: refused");
            return done_if(false, code);
    }
}

bool CardReader::move_slot(bool open) {
    return std::exchange(slot_open_, open) != open;
}

bool CardReader::eject() {
    if (!slot_open_) return false;
    position_ = Position::AtSlot;
    ejected_ = true;
    update_file();
    return true;
}

bool CardReader::dispense() {
    if (has_card()) return false;
    card_ = {.tracks = {CardTrack::with({})}};
    position_ = Position::Dispensed;
    is_new_ = true;
    return true;
}

// --- Tracks

CardReader::Reply CardReader::read_tracks(std::span<const uint8_t> data) {
    Reply reply{.command = 0x33, .result = Reply::refused};
    if (data.size() < 3 || !is_choice(data[0], 3) || !is_choice(data[1], 2) || !is_choice(data[2], 7) ||
        ejected_)
        return reply;
    if (data[0] != '0') log_command_once(reply.command, "read mode other than '0' answered as '0'");
    if (!has_card()) {
        waits_for_card_ = slot_open_;
        if (slot_open_) reply.result = Reply::no_card_yet;
        return reply;
    }

    const bool has_parity = data[1] == '0';
    const uint8_t chosen = track_choices[data[2] - '0'];
    uint8_t failed = 0;
    for (unsigned i = 0; i < card_.tracks.size(); ++i) {
        if (!(chosen >> i & 1)) continue;
        const CardTrack track = card_.tracks[i].marker == CardTrack::written ? card_.tracks[i] : CardTrack{};
        const bool is_good =
            track.is_valid() && !(has_parity && std::ranges::any_of(track.data, has_odd_parity));
        if (!is_good) failed |= 1 << i;
        for (const uint8_t byte : track.data) reply.data.add(has_parity ? byte & 0x7F : byte);
    }
    position_ = failed == 0 ? Position::Inside : Position::NotRead;
    if (failed == 0) {
        reply.result = Reply::done;
    } else if (failed == chosen) {
        reply.result = Reply::not_read;
        reply.data = {};
    } else {  // the codes Q to V say which tracks failed, in the order of track_choices
        const auto choice = std::ranges::find(track_choices, failed) - track_choices.begin();
        reply.result = {static_cast<uint8_t>('Q' + choice), '0'};
    }
    return reply;
}

bool CardReader::write_tracks(std::span<const uint8_t> data) {
    if (data.size() < 3) return false;
    if (data[0] == '1') log_command_once(0x53, "variable length write refused");
    auto bytes = data.subspan(3);
    const bool has_parity = data[1] == '0';
    if (data[0] != '0' || !is_choice(data[1], 2) || !is_choice(data[2], 7) || position_ <= Position::AtSlot ||
        (has_parity && std::ranges::any_of(bytes, [](uint8_t byte) { return byte >= 0x80; })))
        return false;

    for (unsigned i = 0; i < card_.tracks.size(); ++i) {
        if (!(track_choices[data[2] - '0'] >> i & 1)) continue;
        const auto own = bytes.first(std::min(bytes.size(), CardTrack::data_bytes));
        bytes = bytes.subspan(own.size());
        std::vector<uint8_t> stored(own.begin(), own.end());
        if (has_parity)
            for (uint8_t& byte : stored) byte |= has_odd_parity(byte) ? 0x80 : 0;
        card_.tracks[i] = CardTrack::with(stored);
    }
    position_ = Position::Inside;
    update_file();
    return true;
}

}  // namespace ivra
