/*
 * Finds an output's bit or level by its 1-based number.
 */
#include "machine/board.h"

namespace ivra {

bool output_on(std::span<const uint8_t> outputs, uint32_t number) {
    const uint32_t index = number - 1;
    // Output 10 has index 9, so the shift by 1 tests bit 6 of byte 1. Number 0 wraps to a huge
    // index and reads as off.
    return index / 8 < outputs.size() && (outputs[index / 8] << index % 8 & 0x80) != 0;
}

uint8_t output_level(std::span<const uint8_t> levels, uint32_t number) {
    const uint32_t index = number - 1;
    return index < levels.size() ? levels[index] : 255;
}

uint8_t output_byte(std::span<const uint8_t> outputs, uint32_t first) {
    uint32_t byte = 0;
    for (uint32_t bit = 0; bit < 8; ++bit) byte |= output_on(outputs, first + bit) << bit;
    return static_cast<uint8_t>(byte);
}

}  // namespace ivra
