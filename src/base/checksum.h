// The checksum that the processor computes itself: CRC-32C, as the numbers 1 to 9 in ASCII give 0xE3069283.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

uint32_t crc32c(std::span<const uint8_t> bytes);

}  // namespace ivra
