/*
 * Feeds the processor's CRC instruction eight bytes at a time, then the remaining 0 to 7 bytes
 * singly.
 */
#include "base/checksum.h"

#include <nmmintrin.h>

#include "base/bytes.h"

namespace ivra {

uint32_t crc32c(std::span<const uint8_t> bytes) {
    uint64_t sum = 0xFFFFFFFF;
    for (; bytes.size() >= 8; bytes = bytes.subspan(8))
        sum = _mm_crc32_u64(sum, load_le<uint64_t>(bytes.data()));
    for (const uint8_t byte : bytes) sum = _mm_crc32_u8(static_cast<uint32_t>(sum), byte);
    // Without any bytes, this inverts the start value to 0.
    return ~static_cast<uint32_t>(sum);
}

}  // namespace ivra
