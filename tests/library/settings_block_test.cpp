#include "library/settings_block.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <string_view>

namespace ivra {
namespace {

uint16_t crc_of_page(uint8_t first, uint8_t others) {
    std::array<uint8_t, settings_page_data_bytes> data;
    data.fill(others);
    data[0] = first;
    return settings_crc(data);
}

TEST(SettingsBlock, CheckWords) {
    EXPECT_EQ(crc_of_page(0, 0), 0x4291);
    // The first byte is ORed into the CRC's start value, 0x01A18104. Bit 2 of this value is already 1, so a
    // first byte of 4 gives the same CRC as 0.
    EXPECT_EQ(crc_of_page(4, 0), 0x4291);
    EXPECT_EQ(crc_of_page(0xFF, 0xFF), 0x489F);
    EXPECT_EQ(settings_crc({}), 0xB1A0);
    constexpr std::array<uint8_t, 3> abc = {'a', 'b', 'c'};
    EXPECT_EQ(settings_crc(abc), 0x8AD1);
}

TEST(SettingsBlock, AFieldIsSetInBothPages) {
    std::array<uint8_t, 128> block{};
    block[9] = block[64 + 9] = 0b1010'0101;
    ASSERT_TRUE(set_backup_bits(block, 9, 2, 3, 0x1FE));
    for (const size_t page : {0, 64}) {
        EXPECT_EQ(block[page + 9], 0b1011'1001);
        const uint16_t crc = settings_crc(std::span(block).subspan(page, 62));
        EXPECT_EQ(block[page + 62], crc & 0xFF);
        EXPECT_EQ(block[page + 63], crc >> 8);
        EXPECT_EQ(std::count(&block[page], &block[page + 62], 0), 61);
    }
}

TEST(SettingsBlock, AFieldOutsideAByteIsRefused) {
    const std::array<uint8_t, 128> blank{};
    std::array<uint8_t, 128> block{};
    EXPECT_FALSE(set_backup_bits(block, 62, 0, 8, 1));  // byte 62 belongs to the check word
    EXPECT_FALSE(set_backup_bits(block, 9, 0, 0, 1));
    EXPECT_FALSE(set_backup_bits(block, 9, 4, 5, 1));
    EXPECT_FALSE(set_backup_bits(block, 9, 9, 1, 1));
    EXPECT_EQ(block, blank);
    EXPECT_TRUE(set_backup_bits(block, 61, 7, 1, 1));
}

}  // namespace
}  // namespace ivra
