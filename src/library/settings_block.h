// Hikaru games keep settings in a serial EEPROM of 128 bytes. The EEPROM has two pages with the same data,
// each with a check word at its end.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

constexpr size_t settings_page_bytes = 64;
constexpr size_t settings_page_data_bytes = 62;

// Computes the check word for a game's settings, both in the EEPROM and in the board's backup memory.
uint16_t settings_crc(std::span<const uint8_t> data);

// Changes part of a byte in both pages: writes `value` to `count` bits, beginning with bit `shift`. Also
// updates the check words. Returns false and changes nothing if `byte`, `shift` or `count` is out of range.
bool set_backup_bits(std::span<uint8_t, 2 * settings_page_bytes> block, unsigned byte, unsigned shift,
                     unsigned count, uint32_t value);

}  // namespace ivra
