/*
 * Checks how known programs are recognised from their machine code alone, and what is learned from
 * them: where they idle, and where they keep their forces and control ranges. The tests plant
 * short instruction sequences in an otherwise empty program and expect the addresses inside them
 * to be found. Near misses must give no result. A found loop is then asked, with chosen variables
 * in memory, whether it would go on waiting.
 */
#include "machine/gaelco3d/known_programs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <initializer_list>
#include <vector>

#include "base/bytes.h"
#include "base/fingerprint.h"

namespace ivra::gaelco3d {
namespace {

struct Code {
    std::vector<uint8_t> bytes = std::vector<uint8_t>(0x20000);

    // The words are stored big-endian, as the 68000 reads them. Returning the object lets several
    // pieces be placed in one expression.
    Code& put(size_t at, std::initializer_list<uint16_t> words) {
        for (const uint16_t word : words) {
            store_be<uint16_t>(&bytes[at], word);
            at += 2;
        }
        return *this;
    }
};

TEST(Gaelco3dPrograms, WaitInLoopsOfThe68000) {
    // The loop at 0x732 calls the routine at 0x8568, tests the word at 0xFE2812 and branches back
    // while it is zero: 0x67F2 at 0x73E goes 14 bytes back from 0x740, to 0x732. The routine tests
    // a bit and its branch lands on go_back, which must be 0x4E75, a return. 0x4E71 does nothing,
    // so the code would run on.
    const auto calls_a_test = [](uint16_t bit, uint16_t go_back) {
        return Code()
            .put(0x732, {0x4EB9, 0, 0x8568, 0x4A79, 0xFE, 0x2812, 0x67F2})
            .put(0x8568, {0x0839, bit, 0xFE, 0x321D, 0x6704, 0, 0, go_back});
    };
    const MainLoop found = {0x732, MainLoop::Test::Bit, 0xFE321D, 0xFE2812};
    EXPECT_EQ(find_68000_loop(calls_a_test(5, 0x4E75).bytes), found);
    EXPECT_FALSE(find_68000_loop(calls_a_test(4, 0x4E75).bytes));
    EXPECT_FALSE(find_68000_loop(calls_a_test(5, 0x4E71).bytes)) << "it does not go back there";
    // This program ends within the loop's first instructions, so the search must not read beyond
    // the end.
    EXPECT_FALSE(find_68000_loop(std::vector<uint8_t>(0x732 + 5)));

    const Code plain =
        Code().put(0x10A4, {0x33FC, 1, 0xFE, 0x0510, 0x46FC, 0x2000, 0x4A79, 0xFE, 0x04B2, 0x67EC});
    EXPECT_EQ(find_68000_loop(plain.bytes), (MainLoop{0x10A4, MainLoop::Test::Word, 0xFE0510, 0xFE04B2}));
}

TEST(Gaelco3dPrograms, WaitInLoopsOfThe68020) {
    const Code code = Code().put(0x100, {0x1234, 0x5678}).put(0x200, {0x9ABC});
    const auto piece = [&](uint32_t start, uint32_t bytes) {
        Fingerprint fingerprint;
        fingerprint.add_bytes(std::span(code.bytes).subspan(start, bytes));
        return KnownMainLoop::Piece{start, bytes, fingerprint.value()};
    };
    const MainLoop first = {0x100, MainLoop::Test::Counters},
                   second = {0x102, MainLoop::Test::Count, 0xFE64CC};
    // The outside piece reaches one byte past the end of the program. It has the fingerprint of
    // two zero bytes, which the end really holds, so its range must be what rules it out.
    const KnownMainLoop::Piece wrong = {0x200, 2, 1}, outside = {0x1FFFF, 2, piece(0x1FFFE, 2).fingerprint};
    const std::vector<KnownMainLoop> known = {{first, {piece(0x100, 4), piece(0x200, 2)}},
                                              {second, {piece(0x102, 2), piece(0x200, 2)}},
                                              {first, {piece(0x100, 4), wrong}},
                                              {first, {piece(0x100, 4), outside}}};
    EXPECT_EQ(find_68020_loop(code.bytes, known), second) << "the last one that fits";
    EXPECT_FALSE(find_68020_loop(code.bytes));
}

TEST(Gaelco3dPrograms, WaitWhileTheirVariablesSaySo) {
    using Words = std::vector<std::pair<uint32_t, uint16_t>>;
    const MainLoop counters = {0, MainLoop::Test::Counters}, count = {0, MainLoop::Test::Count, 0xFE1000},
                   bit = {0, MainLoop::Test::Bit, 0xFE1001, 0xFE2002},
                   word = {0, MainLoop::Test::Word, 0xFE1000, 0xFE2002};
    struct Case {
        MainLoop loop;
        Words words;
        bool waits;
    };
    // Memory starts as zeros, so a row names only the words that differ. Several rows add one word
    // to the row before, to show that this word alone turns the answer round.
    for (const auto& [loop, words, waits] :
         {Case{counters, {}, true},
          {counters, {{0xFE42E4, 1}}, false},
          {counters, {{0xFE431C, 1}, {0xFE4314, 1}}, false},
          {counters, {{0xFE431C, 1}, {0xFE4314, 1}, {0xFE42DA, 31}}, true},
          {counters, {{0xFE431C, 1}, {0xFE4314, 0x3E0}, {0xFE7F8A, 1}}, true},
          {count, {}, true},
          {count, {{0xFE1000, 1}}, false},
          {count, {{0xFE1000, 0x8000}}, true},
          {count, {{0xFE7FFC, 1}}, false},
          {count, {{0xFE7FFC, 1}, {0xFE27C4, 1}}, true},
          {bit, {}, true},
          {bit, {{0xFE1000, 0x20}}, false},
          {bit, {{0xFE2002, 1}}, false},
          {word, {}, false},
          {word, {{0xFE1000, 1}}, true},
          {word, {{0xFE1000, 1}, {0xFE2002, 1}}, false}}) {
        Ram ram;
        for (const auto& [address, value] : words) ram.write(address, value);
        EXPECT_EQ(loop.waits(ram), waits) << static_cast<int>(loop.test) << testing::PrintToString(words);
    }
}

TEST(Gaelco3dPrograms, OfTheOtherProcessorsWaitToo) {
    std::vector<uint32_t> sound(0x400);
    EXPECT_FALSE(find_sound_loop(sound));
    std::ranges::copy(
        std::to_array({0x838050, 0x838064, 0x22E00F, 0x1C13D5, 0x8380D0, 0x22780F, 0x1C04C1, 0x18044F}),
        &sound[68]);
    const auto loop = find_sound_loop(sound);
    ASSERT_EQ(loop, (SoundLoop{68, 5}));
    std::vector<uint16_t> data(0x200);
    EXPECT_FALSE(loop->waits(data));
    // The comparison is signed. Read as unsigned, 0xFFFF would be 65535 and not less than 0.
    data[5] = 0xFFFF;
    EXPECT_TRUE(loop->waits(data)) << "-1 is less than 0";
    data[13] = 1;
    EXPECT_FALSE(loop->waits(data));

    std::vector<uint16_t> kicks(512);
    EXPECT_FALSE(find_kick_loop(kicks));
    // The ten words fill the program up to its last word, 502 + 10 = 512, so the search has to try
    // the very last place where they fit.
    std::ranges::copy(std::to_array<uint16_t>(
                          {0x0064, 0x1A06, 0x141E, 0x1E06, 0x019E, 0x189E, 0x29F6, 0x181E, 0x2165, 0x29F6}),
                      &kicks[502]);
    EXPECT_EQ(find_kick_loop(kicks), 502);
}

TEST(Gaelco3dPrograms, TellWhereTheyKeepForcesAndRanges) {
    // The first address is cleared and the second is tested. The second one, 0xFE2222, is expected
    // as off_road.
    const std::initializer_list<uint16_t> ground = {0x13FC, 0, 0xFE, 0x1111, 0x1039, 0xFE, 0x2222, 0x6704};
    Code code = Code()
                    .put(0x400, {0x4A79, 0xFE, 0x3333})
                    .put(0x41A, {0x3039, 0xFE, 0x4444, 0xC1F9, 0xFE, 0x5555, 0xE880, 0xD079, 0xFE, 0x6666,
                                 0x0C40, 0xFF80})
                    .put(0x600, ground);
    EXPECT_EQ(find_force_variables(code.bytes),
              (ForceVariables{.factors = {0xFE4444, 0xFE5555}, .on_ground = 0xFE3333, .off_road = 0xFE2222}));
    // The second copy takes the last 16 bytes of the program. With two matches nothing tells which
    // one is meant, so the search gives no answer rather than a guess.
    code.put(0x1FFF0, ground);
    EXPECT_FALSE(find_force_variables(code.bytes)) << "it may be either";

    EXPECT_FALSE(find_range_record(code.bytes));
    // The long word 0x00FEA000 is stored at 0xFE32C0, which makes that address the marker. The
    // entries' address comes from the called routine at 0x82DE, which loads 0xFE3222.
    code.put(0x54E, {0x4EB9, 0, 0x82DE, 0x23FC, 0xFE, 0xA000, 0xFE, 0x32C0})
        .put(0x82DE, {0x4239, 0x51, 0x0167, 0x41F9, 0xFE, 0x3222});
    EXPECT_EQ(find_range_record(code.bytes), (RangeRecord{.entries = 0xFE3222, .marker = 0xFE32C0}));
}

}  // namespace
}  // namespace ivra::gaelco3d
