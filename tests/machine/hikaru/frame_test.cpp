#include <gtest/gtest.h>

#include "machine/hikaru/gpu/command_list.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using enum Step::Kind;
using Words = std::vector<uint32_t>;

ScriptedBoard board_with_mie(std::vector<uint8_t> program, const Script& master, const Script& slave = {}) {
    Game game = scripted_game(master, slave);
    game.roms[1].second = mie_rom(std::move(program));
    return ScriptedBoard(std::move(game));
}

// A frame lasts as long as 528 lines of 818 pixels at 25,947,290 Hz. Rounding errors do not add up over many
// frames.
TEST(HikaruFrame, LastsAsLongAsItsLines) {
    for (const uint32_t clock : {200'000'000u, 1'000'000u}) {
        ScriptedBoard test({}, {}, {.sh4_clock = clock});
        uint64_t samples = 0;
        for (int frame = 0; frame < 120; ++frame) {
            test.run_frames(1);
            samples += test.board.sound_samples(0).size() / 2;
        }
        EXPECT_EQ(samples, uint64_t{120} * 528 * 818 * 44'100 / 25'947'290);
        EXPECT_EQ(test.board.frame_count(), 120u);
    }
}

TEST(HikaruFrame, GraphicsChipsRunTheListThatTheMasterStarts) {
    CommandList list;
    list.viewport().modelview().polygons(PolygonType::Opaque);
    list.vertex({-1, -1, -5}).vertex({1, -1, -5}).vertex({0, 1, -5}, Triangle::Strip).kill();
    ScriptedBoard test(written(0xB4001000, list.words) + Script{
                                                             {Write32, 0xB5000070, 0x48001000},
                                                             {Write32, 0xB5000074, 0x48010000},
                                                             {Write32, 0xB5000058, 3},
                                                             {Read32, 0xBA000024},  // the list has ended
                                                             {Read32, 0xB5000088},
                                                         });
    test.run_frames(1);
    const auto scene = std::dynamic_pointer_cast<const Scene>(test.board.scene());
    ASSERT_TRUE(scene && scene->list);
    EXPECT_EQ(scene->list->mesh_count, 1u);
    EXPECT_EQ(test.results("ram-m", 2), (Words{0, 0x84}));
}

// The graphics chips interrupt the master through the MIE.
TEST(HikaruFrame, VerticalBlankInterruptsTheMaster) {
    // Sets VBR, ICR and SR, counts interrupts in R7 up to the number in R4, and returns R7. The interrupt
    // handler clears the interrupt's source.
    constexpr uint32_t routine[] = {0xD008D107, 0xD0082101, 0xE700402E, 0xD0070302, 0x400E2039, 0x8BFD3743,
                                    0x000B430E, 0x00096073, 0xFFD00000, 0x00000080, 0x8C1FFA30, 0xEFFFFF0F,
                                    0xE601D502, 0x002B2562, 0x00097701, 0xBA00000C};
    // The MIE's port 2 is the interrupt mask. Bit 0 enables the graphics chips' interrupts.
    const std::vector<uint8_t> mie = {0x3E, 0xFB, 0xD3, 0x08,   // port 2 is an output
                                      0x3E, 0x01, 0xD3, 0x02};  // port 2 := 1
    ScriptedBoard test = board_with_mie(mie, written(0xAC200000, routine) + Script{
                                                                                {Write32, 0xB5000084, 0x7F},
                                                                                {Call, 0x8C200000, 3},
                                                                            });
    test.run_frames(3);
    EXPECT_EQ(test.results("ram-m", 1), Words{0});
    test.run_frames(1);
    EXPECT_EQ(test.results("ram-m", 1), Words{3});
}

// The MIE holds the slave in reset for a while. The slave then starts again, and writes a second time.
TEST(HikaruFrame, MieRestartsTheSlave) {
    const std::vector<uint8_t> mie = {0x06, 0x00, 0x10, 0xFE,   // LD B,0; DJNZ to itself
                                      0x3E, 0xFB, 0xD3, 0x03,   // port D holds the slave in reset
                                      0x3E, 0xF7, 0xD3, 0x08,   // port D is an output
                                      0x10, 0xFE,               // DJNZ to itself
                                      0x3E, 0xFF, 0xD3, 0x03};  // port D releases the slave
    ScriptedBoard test = board_with_mie(mie,
                                        {
                                            {WaitFor, 0xB4000008, 1},
                                            {Write32, 0xB4000008, 0},
                                            {WaitFor, 0xB4000008, 1},
                                            {Read32, 0xB4000008},
                                        },
                                        {{Write32, 0xB0000008, 1}});
    test.run_frames(1);
    EXPECT_EQ(test.results("ram-m", 1), Words{1});
}

// The slave counts in a loop until the master sets a flag. Skipping rounds of this loop must not change the
// final count.
TEST(HikaruFrame, SkippedRoundsOfTheSlavesLoopCount) {
    constexpr uint32_t enter[] = {0xE000441E, 0xE180E700, 0xE2024128, 0xD3014218, 0x0018432B, 0x8C002030};
    constexpr uint32_t loop[] = {0xE202C400, 0x372E4218, 0x8F00E180, 0x20084128, 0x89F5E000, 0x6073000B};
    const Script slave = written(0xAC100000, enter) + written(0xAC002030, loop) +
                         Script{{Write32, 0xB0000008, 1}, {Call, 0x8C100000, 0x8C200000}};
    const Script master = {{Write8, 0xA400001A, 0x40}, {WaitFor, 0xB4000008, 1}, {Write8, 0xA2200000, 1}};
    Words counts;
    for (const bool skip : {false, true}) {
        ScriptedBoard test(master, slave, {.skip_idle_loops = skip});
        test.run_frames(1);
        counts.push_back(test.results("ram-s", 1)[0]);
    }
    EXPECT_GT(counts[0], 513u * 100);
    EXPECT_EQ(counts[0] % 513, 0u);
    EXPECT_EQ(counts[1], counts[0]);
}

TEST(HikaruFrame, ResetIsLikeANewBoardButForItsKeptMemories) {
    const Script script = {{Write32, 0xA0C00000, 0x12345678}, {Read32, 0xA0C00004}, {Write32, 0xA0C00004, 1}};
    ScriptedBoard test(script);
    test.run_frames(3);
    test.board.reset();
    EXPECT_EQ(test.board.frame_count(), 0u);
    EXPECT_EQ(test.word("ram-m", 0), 0u);
    test.run_frames(1);
    EXPECT_EQ(test.results("ram-m", 1), Words{1});
}

}  // namespace
}  // namespace ivra::hikaru
