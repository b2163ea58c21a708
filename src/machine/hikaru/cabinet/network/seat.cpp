/*
 * Finds the game's settings in the backup RAM, checks them, and changes the few bits that hold the
 * cabinet's seat. Everything relies on settings_in(), which returns an empty span unless the size
 * fits and the checksum matches, so damaged settings are neither changed nor reported as whole. A
 * seat goes either to the MIE's EEPROM or to both copies in the backup RAM, whose checksum is then
 * renewed.
 */
#include "machine/hikaru/cabinet/network/seat.h"

#include <algorithm>
#include <cstdio>

#include "base/bytes.h"

namespace ivra::hikaru {

namespace {

// Offsets in the backup RAM. The game's settings begin at `first_byte`. A copy of the settings follows them.
constexpr size_t check_word = 1020, size_word = 1022, first_byte = 1024;

// Returns the game's settings. Empty if they are missing or damaged.
template <class Byte>
std::span<Byte> settings_in(std::span<Byte> ram) {
    if (ram.size() < first_byte) return {};
    const size_t size = load_le<uint16_t>(&ram[size_word]);
    // Both copies must fit: with a size of 100, they take bytes 1024 to 1123 and 1124 to 1223, so
    // the RAM needs 1224 bytes.
    if (ram.size() < first_byte + 2 * size) return {};
    const std::span<Byte> settings = ram.subspan(first_byte, size);
    return settings_crc(settings) == load_le<uint16_t>(&ram[check_word]) ? settings : std::span<Byte>();
}

bool write_in_backup_ram(const LinkSeat& place, uint8_t value, std::span<uint8_t> ram) {
    const std::span<uint8_t> settings = settings_in(ram);
    if (place.byte >= settings.size() || place.bits == 0 || place.shift + place.bits > 8) return false;
    // With 3 bits at shift 4, the mask is 0x70. A value of 2 becomes 0x20, and the byte's other
    // bits stay. Value bits beyond the field are cut off.
    const uint32_t mask = ((1u << place.bits) - 1) << place.shift;
    for (uint8_t* const byte : {&settings[place.byte], &ram[first_byte + settings.size() + place.byte]})
        *byte = static_cast<uint8_t>((*byte & ~mask) | (uint32_t{value} << place.shift & mask));
    // Must follow the change, because the span views the RAM itself and the checksum has to cover
    // the new byte.
    store_le<uint16_t>(&ram[check_word], settings_crc(settings));
    return true;
}

}  // namespace

unsigned seat_number(const NetLinkSettings& link) {
    return link.board == NetBoardMode::Loop ? 1 : link.cabinet;
}

bool write_seat(const LinkSeat& place, unsigned seat, SeatMemories memories) {
    // `first` is the stored value of seat 1: if it is 0, seat 3 is stored as 2. The seat must be
    // at least 1 here, so a 0 from seat_number() must not be passed on.
    const auto value = static_cast<uint8_t>(seat + place.first - 1);
    const bool written = place.in == SeatStore::Mie ? set_backup_bits(memories.mie_eeprom, place.byte,
                                                                      place.shift, place.bits, value)
                                                    : write_in_backup_ram(place, value, memories.backup_ram);
    if (!written) return false;
    if (place.letter)
        std::printf("network board: seat %c\n", static_cast<char>('A' + seat - 1));
    else
        std::printf("network board: seat %u\n", seat);
    return true;
}

bool has_whole_settings(std::span<const uint8_t> backup_ram) {
    const auto settings = settings_in(backup_ram);
    // The test for empty must come first: in a RAM shorter than `first_byte`, subspan() would
    // start out of range.
    return !settings.empty() &&
           std::ranges::equal(settings, backup_ram.subspan(first_byte + settings.size(), settings.size()));
}

}  // namespace ivra::hikaru
