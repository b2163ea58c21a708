/*
 * Changes settings in place, one page at a time, and computes each page's check word again from
 * its changed data.
 */
#include "library/settings_block.h"

#include "base/bytes.h"

namespace ivra {

uint16_t settings_crc(std::span<const uint8_t> data) {
    uint32_t crc = 0x01A18104;
    const auto shift_byte = [&crc] {
        for (int i = 0; i < 8; ++i) crc = crc << 1 ^ (bit(crc, 31) ? 0x10210000 : 0);
    };
    for (const uint8_t byte : data) {
        crc |= byte;
        shift_byte();
    }
    // A byte enters at bits 0 to 7, but only bits 16 to 31 are returned. Without these eight extra
    // shifts, the last byte would not reach them.
    shift_byte();
    return crc >> 16;
}

bool set_backup_bits(std::span<uint8_t, 2 * settings_page_bytes> block, unsigned byte, unsigned shift,
                     unsigned count, uint32_t value) {
    // `shift > 8` is tested first so that `8 - shift` cannot wrap around.
    if (byte >= settings_page_data_bytes || count == 0 || shift > 8 || count > 8 - shift) return false;
    // With shift 4 and count 2 the mask is 0x30, so value 3 turns 0xC5 into 0xF5. Bits of `value`
    // beyond `count` are dropped.
    const uint32_t mask = ((1u << count) - 1) << shift;
    for (size_t start = 0; start < block.size(); start += settings_page_bytes) {
        const auto page = block.subspan(start, settings_page_bytes);
        page[byte] = static_cast<uint8_t>((page[byte] & ~mask) | (value << shift & mask));
        store_le<uint16_t>(&page[settings_page_data_bytes],
                           settings_crc(page.first(settings_page_data_bytes)));
    }
    return true;
}

}  // namespace ivra
