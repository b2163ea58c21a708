#include "machine/board.h"

namespace ivra {

bool output_on(std::span<const uint8_t> outputs, uint32_t number) {
    const uint32_t index = number - 1;
    return index / 8 < outputs.size() && (outputs[index / 8] << index % 8 & 0x80) != 0;
}

uint8_t output_level(std::span<const uint8_t> levels, uint32_t number) {
    const uint32_t index = number - 1;
    return index < levels.size() ? levels[index] : 255;
}

}  // namespace ivra
