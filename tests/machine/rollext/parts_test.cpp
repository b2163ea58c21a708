/*
 * Tests the smaller parts around the board: how ROM images are laid out, the sound filters, the
 * variables that are shared with a running program, the cabinet's setting in the EEPROM, and the
 * rumble. Most tests call one function on a small memory that they have filled by hand. One test
 * goes through the whole board: it patches the RAM inside a saved state, loads it and runs a
 * frame. Programs are recognised by words in their RAM, so the tests put these words there first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>

#include "base/bytes.h"
#include "base/files.h"
#include "base/state_file.h"
#include "base/state_items.h"
#include "base/temporary_folder.h"
#include "machine/rollext/cabinet.h"
#include "machine/rollext/cabinet_setting.h"
#include "machine/rollext/known_program.h"
#include "machine/rollext/learned_range.h"
#include "machine/rollext/output_filter.h"
#include "machine/rollext/rollext.h"
#include "machine/rollext/rom_images.h"

namespace ivra::rollext {
namespace {

TEST(RollextRoms, LieAsTheBoardSeesThem) {
    Game game;
    game.roms = {{"rom0", {1, 2, 3, 4, 5, 6}},
                 {"flash", std::vector<uint8_t>(5 << 20, 7)},
                 {"texture0", std::vector<uint8_t>(1025, 0x11)},
                 {"texture1", {0x22}},
                 {"texture3", {0x44}}};
    const auto program = program_rom(game);
    // The bytes of each 32-bit word are reversed. The last two bytes don't fill a word, so they
    // are dropped, and the rest of the ROM reads as 0xFF.
    EXPECT_EQ(load_be<uint64_t>(program.data()), 0x04030201FFFFFFFF);
    EXPECT_EQ(program.size(), 16u << 20);
    EXPECT_EQ(flash_rom(game), std::vector<uint8_t>(4 << 20, 7));
    EXPECT_EQ(flash_rom(Game{}), std::vector<uint8_t>(4 << 20, 0xFF));
    const auto sheet = texture_sheet(game);
    ASSERT_EQ(sheet.size(), 32u << 20);
    // Images 0 and 1 take turns byte by byte in the even rows, and images 2 and 3 in the odd rows.
    // Each gives 1024 bytes to a row, so byte 1024 of texture0 begins row 2. What is missing is 0.
    EXPECT_EQ(load_be<uint32_t>(&sheet[0]), 0x11221100u);
    EXPECT_EQ(load_be<uint32_t>(&sheet[2048]), 0x00440000u);
    EXPECT_EQ(load_be<uint32_t>(&sheet[2 * 2048]), 0x11000000u);
}

TEST(RollextRoms, HaveAProgram) {
    Game game;
    game.name = "blank";
    testing::internal::CaptureStderr();
    EXPECT_FALSE(Rollext::can_run(game));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: 'blank' has no program\n");
    game.roms = {{"rom0", {0}}};
    EXPECT_TRUE(Rollext::can_run(game));
}

// --- Filters

// The filter's gain for a tone: 1 if the tone keeps its loudness. At 0 Hz, the input is a constant voltage.
double gain(const FilterStages& stages, double hertz) {
    constexpr double rate = 43945.3125;
    OutputFilter filter(stages, rate);
    double loudest = 0;
    for (int i = 0; i < 20000; ++i) {
        const double in = 8000 * std::cos(2 * M_PI * hertz * i / rate);
        const double out = filter.filter(static_cast<int16_t>(std::lround(in)));
        if (i == 0) {
            // The filter must start without a click, although the first sample is already at full
            // height.
            EXPECT_EQ(out, 0);
        }
        // The first 15,000 samples are left out, so that the filter's settling doesn't count as
        // loudness.
        if (i > 15000) loudest = std::max(loudest, std::abs(out));
    }
    return loudest / 8000;
}

TEST(RollextSound, IsFilteredAsItsStagesDo) {
    EXPECT_NEAR(gain(speaker_stages, 0), 0, 0.001);
    EXPECT_NEAR(gain(speaker_stages, 1000), 1, 0.02);
    EXPECT_LT(gain(speaker_stages, 20000), 0.2);
    EXPECT_NEAR(gain(woofer_stages, 100), 4700 / 3300.0, 0.05);
    EXPECT_LT(gain(woofer_stages, 2000), 0.05);
}

// --- Variables of known programs

void put(std::span<uint8_t> ram, uint32_t address, std::initializer_list<uint32_t> words) {
    for (const uint32_t word : words) {
        // The mask turns the program's address into a place in the 16 MiB of RAM: 0x400D3EDC
        // becomes 0xD3EDC.
        store_be<uint32_t>(&ram[address & 0xFFFFFF], word);
        address += 4;
    }
}
void put_float(std::span<uint8_t> ram, uint32_t address, float value) {
    put(ram, address, {std::bit_cast<uint32_t>(value)});
}
// The code by which Ivra recognises a program that keeps a range for its wheel.
void put_wheel_program(std::span<uint8_t> ram) {
    put(ram, 0x40003134,
        {0x1032F000, 0x400D3EDC, 0x180B8072, 0x18990000, 0x180B8080, 0x18990004, 0x180B808E, 0x18990008});
    put(ram, 0x40003338, {0xB032F000, 0x400D3EDC});
    put(ram, 0x40003478,
        {0x1D910004, 0x15910000, 0x20EC8005, 0x213A0002, 0x41258004, 0x10ACFFFF, 0x15990000});
}

TEST(RollextProgram, IsToldTheWidthThatItHasSetUp) {
    std::vector<uint8_t> ram(16 << 20);
    const auto width = [&] { return std::bit_cast<float>(load_be<uint32_t>(&ram[0x406A8])); };
    for (const float set : {0.0f, 300.5f, 5000.0f, 600.5f, std::nanf(""), 512.0f}) {
        put_float(ram, 0x400406A8, set);
        set_picture_width(ram, 640);
        const float expected = set == 512 ? 640 : set;
        // The bits are compared because a NaN is not equal to itself. Of these widths, just 512 is
        // replaced.
        EXPECT_EQ(std::bit_cast<uint32_t>(width()), std::bit_cast<uint32_t>(expected));
    }
}

TEST(RollextProgram, GetsBackWhatItLearnedOfItsWheel) {
    std::vector<uint8_t> ram(16 << 20);
    LearnedRange range;
    const ControlRanges before = {{{20, 200}, {1, 0}, {1, 0}, {1, 0}}};
    range.restore(before);
    // The first word is the low end of the range and the third, at 0x400D3EE4, is the high end.
    put(ram, 0x400D3EDC, {60, 128, 230});
    range.end_frame(ram);
    EXPECT_EQ(*range.kept(), before) << "another program";
    put_wheel_program(ram);
    put(ram, 0x400D3EDC, {115});
    range.end_frame(ram);
    EXPECT_EQ(*range.kept(), before) << "no range that a wheel has";
    put(ram, 0x400D3EDC, {60});
    range.end_frame(ram);
    // The kept range grows to cover both: 20 comes from before, and 230 from the program. It is
    // also written back into the RAM.
    EXPECT_EQ(range.kept()->front(), (ControlRange{20, 230}));
    EXPECT_EQ(wheel_range(ram), (ControlRange{20, 230}));
}

// The board loads a state whose RAM looks like a known program, and runs a frame.
TEST(RollextProgram, SharesItsVariablesWithTheBoard) {
    Game game;
    game.roms = {{"rom0", {0}}};
    game.widescreen = game.wheel_motor = true;
    Rollext board(game, {.keep_range = true});
    const ControlRanges before = {{{20, 200}, {1, 0}, {1, 0}, {1, 0}}};
    ASSERT_TRUE(board.restore_memory({"calibration", bytes_of(before)}));

    StateFile saved;
    // A state that the board has saved has the right layout, so just the RAM in it needs to be
    // changed. The RAM is item 4, which depends on the order in which the board saves its parts.
    ASSERT_TRUE(board.save_state(saved, nullptr));
    std::vector<uint8_t> state = std::move(saved).take_memory();
    const auto [ram_begin, ram_size] = state_items(state).at(4);
    const auto ram = std::span(state).subspan(ram_begin, ram_size);
    put_wheel_program(ram);
    put(ram, 0x400D3EDC, {60, 128, 230});
    put_float(ram, 0x400406A8, 512);
    put_float(ram, 0x400D3878, 0.0625F);
    put_float(ram, 0x400D390C, 0.125F);
    put_float(ram, 0x400D38A4, 0.5F);
    const TemporaryFolder folder;
    ASSERT_TRUE(replace_file(folder / "state", state));
    auto loaded = StateFile::load(folder / "state");
    ASSERT_TRUE(loaded && board.load_state(*loaded, nullptr));

    board.run_frame({.cabinet = {}, .picture = {.widen = 106, .largest_texture = 8192}});
    const auto word = [&](size_t at) { return load_be<uint32_t>(&board.memories().front().bytes[at]); };
    // The picture gets 84 more columns on each side, and the program is told the sum, 680.
    EXPECT_EQ(std::bit_cast<float>(word(0x406A8)), 512 + 2 * 84);
    EXPECT_TRUE(std::dynamic_pointer_cast<const Scene>(board.scene())) << "the graphics card draws it wider";
    // With these values, the strength is 0.5 * (0.625 + 0.125) = 0.375 of the full 65535.
    const auto jolt = static_cast<uint16_t>(std::lround(65535 * 0.5 * (10 * 0.0625 + 0.125)));
    EXPECT_EQ(board.rumble(), std::pair(jolt, jolt));
    EXPECT_EQ(word(0xD3EDC), 20U);
    EXPECT_EQ(word(0xD3EE4), 230U);
    const ControlRanges all = {{{20, 230}, {1, 0}, {1, 0}, {1, 0}}};
    EXPECT_TRUE(std::ranges::equal(board.kept_memories().at(1).bytes, bytes_of(all)));
}

TEST(RollextCabinet, IsWrittenIntoTheSoundCopiesOfTheSettings) {
    std::vector<uint8_t> eeprom(512);
    // The EEPROM holds two copies of the settings, at 0 and 244. Each has 240 bytes, followed by
    // their sum in 16 bits. Just the first copy gets its right sum below, so the second must stay
    // as it is.
    for (size_t i = 0; i < 240; ++i) eeprom[i] = eeprom[244 + i] = static_cast<uint8_t>(i);
    const auto sum = [&](size_t copy) { return load_be<uint16_t>(&eeprom[244 * copy + 240]); };
    store_be<uint16_t>(&eeprom[240], 239 * 240 / 2);

    Game game;
    game.cabinets.resize(2);
    game.cabinets[0].id = "deluxe";
    // The byte at 5 is 77 for this cabinet and otherwise 5. The sum must follow: it grows by 77 -
    // 5 = 72, and shrinks again when another cabinet is chosen.
    game.cabinets[0].eeprom_setting = SettingByte{5, 77, 5};
    game.cabinets[1].id = "other";
    // Offset 300 lies beyond the 240 bytes that a copy's sum covers. Choosing this cabinet leads
    // to the message at the end.
    game.cabinets[1].eeprom_setting = SettingByte{300, 1, 0};
    game.cabinet = "deluxe";
    write_cabinet(eeprom, game);
    EXPECT_EQ(eeprom[5], 77);
    EXPECT_EQ(sum(0), 239 * 240 / 2 + 72);
    EXPECT_EQ(eeprom[249], 5) << "this copy is not sound";
    game.cabinet = "standard";
    write_cabinet(eeprom, game);
    EXPECT_EQ(eeprom[5], 5);
    EXPECT_EQ(sum(0), 239 * 240 / 2);

    game.name = "slope";
    game.cabinets[1].name = "Other";
    game.cabinet = "other";
    testing::internal::CaptureStderr();
    write_cabinet(eeprom, game);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "cabinet: slope keeps no settings yet: it gets its Other cabinet at its next start\n");
}

TEST(RollextCabinet, ShakesThePadAtOnceAndLetsItRest) {
    Game game;
    Cabinet cabinet(game);
    cabinet.end_frame(10);
    // Without a wheel motor there is no rumble value at all, whatever the force is.
    EXPECT_FALSE(cabinet.rumble());
    game.wheel_motor = true;
    cabinet.end_frame(-100);
    EXPECT_EQ(cabinet.rumble()->first, 65535);
    cabinet.end_frame(0);
    // The rumble rises at once but fades: after a frame without force, three quarters of 65535 are
    // left.
    EXPECT_EQ(cabinet.rumble()->second, 49151);
}

}  // namespace
}  // namespace ivra::rollext
