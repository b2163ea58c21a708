// The 128 bytes of a serial EEPROM in which Hikaru games keep settings: two pages with the same data, each
// with a check word at its end.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

constexpr size_t settings_page_bytes = 64;
constexpr size_t settings_page_data_bytes = 62;

// Computes the check word for a game's settings, both in the EEPROM and in the board's backup memory.
uint16_t settings_crc(std::span<const uint8_t> data);

// Sets `count` bits of a data byte, from bit `shift` on, in both pages. Returns false and changes nothing if
// the pages have no such data byte, or if the byte does not have all these bits.
bool set_backup_bits(std::span<uint8_t, 2 * settings_page_bytes> block, unsigned byte, unsigned shift,
                     unsigned count, uint32_t value);

}  // namespace ivra
