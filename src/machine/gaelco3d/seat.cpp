/*
 * Writes the cabinet's seat, or 0 for no link, straight into the bytes of the EEPROM. write_seat
 * decides whether there is anything to store, and write picks the game's layout. Each layout's
 * function checks the present settings before its first change, and renews the checksums, if there
 * are any, after its last.
 */
#include "machine/gaelco3d/seat.h"

#include <cstdio>

#include "base/bytes.h"

namespace ivra::gaelco3d {

namespace {

// A view of the EEPROM as little-endian words. A copy refers to the same bytes, so functions that
// take it by value still change the caller's EEPROM. Nothing checks the bounds: words up to 255
// are used, which takes 512 bytes.
class Settings {
public:
    explicit Settings(std::span<uint8_t> eeprom) : bytes_(eeprom) {}

    uint16_t get(size_t word) const { return load_le<uint16_t>(&bytes_[2 * word]); }
    void set(size_t word, uint16_t value) { store_le<uint16_t>(&bytes_[2 * word], value); }
    uint16_t sum(size_t first, size_t end) const {
        uint16_t total = 0;
        for (size_t word = first; word < end; ++word) total = static_cast<uint16_t>(total + get(word));
        return total;
    }

private:
    std::span<uint8_t> bytes_;
};

uint16_t inverted(uint16_t word) {
    return static_cast<uint16_t>(~word);
}

// Byte 495 with a shift of 2 and 3 bits lies in the upper half of word 247, so the shift becomes
// 10 and the mask 0x1C00. Seat bits that do not fit the field are lost.
void put_in_field(Settings& settings, const LinkSeat& place, uint8_t seat) {
    const unsigned shift = place.shift + (place.byte & 1) * 8u;
    const uint32_t mask = ((1u << place.bits) - 1) << shift;
    const size_t word = place.byte / 2;
    settings.set(word,
                 static_cast<uint16_t>((settings.get(word) & ~mask) | (uint32_t{seat} << shift & mask)));
}

// These functions write the seat to `place` in the settings. If the settings or `place` are invalid, they
// return false and change nothing.

bool write_on_surfplnt(Settings settings, const LinkSeat& place, uint8_t seat) {
    constexpr size_t alone = 232, seat_word = 233;
    if (place.byte / 2 != seat_word || settings.get(alone) > 1) return false;
    // Seat 3 stores 0 and 3 in the two words, and seat 0 stores 1 and 1.
    settings.set(alone, seat == 0 ? 1 : 0);
    settings.set(seat_word, seat == 0 ? 1 : seat);
    return true;
}

bool write_on_speedup(Settings settings, const LinkSeat& place, uint8_t seat) {
    constexpr size_t end = 83, sum = 83, inverted_sum = 84;
    constexpr size_t changes = 82;
    constexpr uint16_t link_changed = 2;
    // Both sums are needed: settings of nothing but zeros match the plain sum, 0, but not the
    // inverted one, 0xFFFF.
    const uint16_t before = settings.sum(0, end);
    if (place.byte / 2 >= end || settings.get(sum) != before ||
        settings.get(inverted_sum) != inverted(before))
        return false;
    put_in_field(settings, place, seat);
    // This word is itself part of the sum, so it must change before the sums are computed.
    settings.set(changes, settings.get(changes) | link_changed);
    settings.set(sum, settings.sum(0, end));
    settings.set(inverted_sum, inverted(settings.sum(0, end)));
    return true;
}

bool write_on_others(Settings settings, const LinkSeat& place, uint8_t seat) {
    constexpr size_t inverted_sum = 246, first = 247, end = 256;
    if (place.byte / 2 < first || place.byte / 2 >= end ||
        settings.get(inverted_sum) != inverted(settings.sum(first, end)))
        return false;
    put_in_field(settings, place, seat);
    settings.set(inverted_sum, inverted(settings.sum(first, end)));
    return true;
}

bool write(std::span<uint8_t> eeprom, const Game& game, uint8_t seat) {
    if (game.mach == "surfplnt") return write_on_surfplnt(Settings(eeprom), game.link_seat, seat);
    if (game.mach == "speedup") return write_on_speedup(Settings(eeprom), game.link_seat, seat);
    return write_on_others(Settings(eeprom), game.link_seat, seat);
}

}  // namespace

bool write_seat(std::span<uint8_t> eeprom, const Game& game, const NetLinkSettings& link) {
    if (game.link_cabinets == 0 || game.link_seat.in != SeatStore::Eeprom) return true;
    if (link.board != NetBoardMode::Ring) {
        // The result does not matter: without valid settings, there is no seat to clear.
        write(eeprom, game, 0);
        return true;
    }
    if (link.cabinet > game.link_cabinets) {
        std::fprintf(stderr, "ERROR: link: %s links %u cabinets at most: cabinet %u keeps its link type\n",
                     game.title.c_str(), game.link_cabinets, link.cabinet);
        return true;
    }
    // Cabinet 0 leaves the settings alone. If the game's first seat is 1, cabinet 3 gets seat 3;
    // if it is 0, seat 2.
    if (link.cabinet == 0 ||
        write(eeprom, game, static_cast<uint8_t>(link.cabinet - 1 + game.link_seat.first)))
        return true;
    std::fprintf(stderr, "link: %s keeps no settings yet: it gets its cabinet number at its next start\n",
                 game.name.c_str());
    return false;
}

}  // namespace ivra::gaelco3d
