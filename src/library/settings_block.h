// The 128 bytes of a serial EEPROM in which Hikaru games keep settings: two pages with the same data, each
// with a check word at its end.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

constexpr size_t settings_page_bytes = 64;
constexpr size_t settings_page_data_bytes = 62;

// The check word of settings, in this EEPROM and in the board's backup memory.
uint16_t settings_crc(std::span<const uint8_t> data);

// Sets `count` bits of a byte, from bit `shift` on, in both pages. False, and nothing is changed, if they are
// not all in one data byte.
bool set_backup_bits(std::span<uint8_t, 2 * settings_page_bytes> block, unsigned byte, unsigned shift,
                     unsigned count, uint32_t value);

}  // namespace ivra
