// CRC-32C, for which x86 processors have an instruction. For example, "123456789" gives 0xE3069283.
#pragma once

#include <cstdint>
#include <span>

namespace ivra {

uint32_t crc32c(std::span<const uint8_t> bytes);

}  // namespace ivra
