/*
 * Checks which memory or device answers at an address of the two SH-4s: directly, through a
 * switchable bank, or through the memory controller's transfers. A test gives the processors their
 * scripts, runs one frame, then looks at named memories and at the results that the scripts left
 * at the start of RAM. Results are stored in the order of the reads and calls. Writes and waits
 * store nothing, so the number of expected results changes only with reads and calls. The
 * processors run side by side, so scripts that depend on each other wait for values in the
 * communication box.
 */
#include <gtest/gtest.h>

#include "machine/chips/sh4/sh4_machine.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using enum Step::Kind;
using Words = std::vector<uint32_t>;

// A bank number counts steps of 16 MB: 0x40 shows the slave's RAM from its start, 0x41 from
// 0x1000000 on. The addresses lie in the SH-4's uncached area. Their low 29 bits are the physical
// address, so 0xA2000000 means 02000000.
constexpr uint32_t area_02 = 0xA2000000, bank_of_02 = 0xA400001A;
constexpr uint32_t area_16 = 0xB6000000, bank_of_16 = 0xA4000012;
// A transfer address has the bank in its top byte: 0x40000800 is offset 0x800 in bank 0x40, the
// slave's RAM. The control register takes the number of 32-bit words in its low 24 bits, just
// below the start bit.
constexpr uint32_t transfer_from = 0xA4000030, transfer_to = 0xA4000034, transfer_control = 0xA4000038;
constexpr uint32_t transfer_start = 1 << 24;

// Both processors write to 0xAC800000, and each value must land in the writer's own RAM. The slave
// may read the command RAM only after 66666666 has arrived in the box, because the master writes
// 44444444 before it.
TEST(HikaruMemoryMap, EachProcessorReachesItsMemoriesAndTheOtherThroughTheBox) {
    ScriptedBoard test(
        {
            {Write32, 0xAC800000, 0x11111111},  // the master's RAM
            {Write32, 0xBB000000, 0x22222222},  // framebuffer
            {Write32, 0xB4400000, 0x33333333},  // command RAM, through its mirror
            {Write32, 0xB4001000, 0x44444444},
            {Write8, 0xA0C00010, 0x55},         // backup RAM
            {Write32, 0xB4000008, 0x66666666},  // communication box
            {WaitFor, 0xB4000010, 0x77777777},
            {Read32, 0xB4000008},
            {Read32, 0xA0000000},  // boot ROM
            {Write32, 0xA0000000, 0},
            {Read16, 0xA0000000},
            {Read32, 0xAFFFFFF0},  // nothing there
        },
        {
            {WaitFor, 0xB0000008, 0x66666666},
            {Read32, 0xB0001000},  // command RAM
            {Read32, 0xB4000800},  // configuration space
            {Write32, 0xB0000010, 0x77777777},
            {Write32, 0xAC800000, 0x88888888},
        });
    test.run_frames(1);
    EXPECT_EQ(test.word("ram-m", 0x800000), 0x11111111u);
    EXPECT_EQ(test.word("ram-s", 0x800000), 0x88888888u);
    EXPECT_EQ(test.word("fb", 0), 0x22222222u);
    EXPECT_EQ(test.word("cmdram", 0), 0x33333333u);
    EXPECT_EQ(test.word("bram", 0x10), 0x55u);
    // The write to the boot ROM must have no effect: the read after it still finds D01A, the low
    // half of 6002D01A.
    EXPECT_EQ(test.results("ram-m", 4), (Words{0x66666666, 0x6002D01A, 0xD01A, 0}));
    EXPECT_EQ(test.results("ram-s", 2), (Words{0x44444444, 0x17C311DB}));
}

// A game with a mask ROM and three EPROMs of 2 MB. The first two EPROMs share a bank.
Game game_with_rom_board(const Script& script) {
    Game game = scripted_game(script);
    std::vector<uint8_t> eproms(6 << 20), mask_roms(1 << 20);
    // This is 1 MB into the third EPROM, which starts at 4 MB and has bank 0x11 to itself. The
    // script finds the byte at offset 0x100000 of that bank, and again 4 MB higher.
    eproms[0x500000] = 0xE5;
    mask_roms[0x1234] = 0x3A;
    game.roms.emplace_back("eprom", eproms);
    game.roms.emplace_back("maskrom", mask_roms);
    game.has_rom_board = true;
    game.eprom_mb = 2;
    return game;
}

// At 14000000, the communication box takes the place of the command RAM's first bytes. These bytes can still
// be accessed through the command RAM's bank.
TEST(HikaruMemoryMap, BanksShowTheRomBoardAndMemories) {
    // An area keeps its bank until the next write to its register, so the order of the rows
    // matters.
    ScriptedBoard test(game_with_rom_board({
        {Write8, bank_of_02, 0x11},   {Read32, area_02 + 0x100000},
        {Read32, area_02 + 0x500000},                     // the bank's chips repeat
        {Write8, bank_of_02, 0x12},   {Read32, area_02},  // an empty socket
        {Write8, bank_of_16, 0x20},   {Read8, area_16 + 0x1234},
        {Write8, bank_of_02, 0x14},   {Read16, area_02},                          // no socket
        {Write8, bank_of_02, 0x8C},   {Read32, area_02},                          // the sound board's type
        {Write8, bank_of_02, 0xF0},   {Write32, area_02 + 0x900000, 0x12345678},  // master's RAM
        {Write8, bank_of_02, 0x41},   {Write32, area_02, 0x9ABCDEF0},         // slave's RAM, its second half
        {Write8, bank_of_02, 0x48},   {Write32, area_02 + 0x20, 0x13572468},  // command RAM
        {Read32, area_02 + 0x20},                                             // a write-only bank reads 0
        {Write8, bank_of_02, 0x0C},   {Write32, area_02 + 0x800010, 0x50554E44},  // wave RAM
    }));
    test.run_frames(1);
    // An empty socket reads 0, while a bank without a socket reads BEEF.
    EXPECT_EQ(test.results("ram-m", 7), (Words{0xE5, 0xE5, 0, 0x3A, 0xBEEF, 4, 0}));
    EXPECT_EQ(test.word("ram-m", 0x900000), 0x12345678u);
    EXPECT_EQ(test.word("ram-s", 0x1000000), 0x9ABCDEF0u);
    EXPECT_EQ(test.word("cmdram", 0x20), 0x13572468u);
    EXPECT_EQ(test.word("aica-m", 0x10), 0x50554E44u);
}

// `words` counts 32-bit words. `expected` is compared with `memory` from `offset` on. It is often
// longer than the transfer, so that a word copied too many is noticed: after 3 words, the fourth
// must still be 0.
struct Transfer {
    const char* what;
    uint32_t from, to, words;
    const char* memory;
    uint32_t offset;
    Words expected;
};

// The overlapping case needs a copy that goes word by word. With 1 to 7 in RAM and a target two
// words further on, the third word copied is the 1 that the transfer itself has just written. This
// gives 1 2 1 2 1 2 7. A copy through a buffer would give 1 2 1 2 3 4 7.
TEST(HikaruMemoryMap, MemoryControllerCopiesFromBankToBank) {
    const Transfer transfers[] = {
        {"RAM to the other SH-4", 0x70100000, 0x40000800, 3, "ram-s", 0x800, {1, 2, 3, 0}},
        {"RAM over itself, word after word",
         0x70100000,
         0x70100008,
         4,
         "ram-m",
         0x100000,
         {1, 2, 1, 2, 1, 2, 7}},
        {"across pages", 0x70100000, 0x48000FF8, 3, "cmdram", 0xFF8, {1, 2, 3, 0}},
        {"to wave RAM", 0x70100000, 0x0C800020, 2, "aica-m", 0x20, {1, 2, 0}},
        {"from where nobody answers", 0x50000000, 0x70100000, 2, "ram-m", 0x100000, {0, 0, 3, 4}},
        {"to where nobody answers", 0x70100000, 0x50000000, 0xFFFFFF, "ram-m", 0x100000, {1, 2, 3, 4}},
        {"to linear texture RAM", 0x70100000, 0x06000040, 2, "texram-1", 0x40, {1, 2, 0}},
    };
    for (const Transfer& t : transfers) {
        SCOPED_TRACE(t.what);
        Script script;
        for (uint32_t i = 0; i < 7; ++i) script.push_back({Write32, 0xAC100000 + 4 * i, i + 1});
        // The script reads the registers right after the start, without waiting. The transfer must
        // therefore look finished by then, even the one with 0xFFFFFF words.
        for (const Step& step : Script{{Write16, 0xFFD00000, 0x80},  // allows the transfer's interrupt
                                       {Write32, 0xB500008C, 0x02020202},
                                       {Write32, transfer_from, t.from},
                                       {Write32, transfer_to, t.to},
                                       {Write32, transfer_control, transfer_start | t.words},
                                       {Read32, transfer_from},
                                       {Read32, transfer_to},
                                       {Read32, transfer_control},
                                       {Read16, 0xA4000004}})
            script.push_back(step);
        ScriptedBoard test(script);
        test.run_frames(1);
        for (uint32_t i = 0; i < t.expected.size(); ++i)
            EXPECT_EQ(test.word(t.memory, t.offset + 4 * i), t.expected[i]) << "word " << i;
        // Both addresses have moved past the last word, also where nobody answers. For 3 words
        // from 0x70100000, the source register ends at 0x7010000C. The count and the start bit are
        // back to 0.
        EXPECT_EQ(test.results("ram-m", 4), (Words{t.from + 4 * t.words, t.to + 4 * t.words, 0, 0x1000}));
    }
}

// When the master changes the slave's code, the slave runs the new code.
TEST(HikaruMemoryMap, ProcessorRunsWhatTheOtherPutIntoItsMemory) {
    // The low half is at the lower address, so RTS comes first and the MOV runs in its delay slot,
    // before the return.
    constexpr uint32_t return_1 = 0xE001000B, return_2 = 0xE002000B;  // RTS; MOV #n,R0
    // The box's first port passes the turn: 1 means that the code is there, 2 that the slave has
    // called it, 3 that it was replaced. Both calls go to the same address, so a slave that kept
    // its translation of the old code would return 1 twice.
    ScriptedBoard test(
        {
            {Write8, bank_of_02, 0x40},
            {Write32, area_02 + 0x100000, return_1},
            {Write32, 0xB4000000, 1},
            {WaitFor, 0xB4000000, 2},
            {Write32, area_02 + 0x100000, return_2},
            {Write32, 0xB4000000, 3},
        },
        {
            {WaitFor, 0xB0000000, 1},
            {Call, 0x8C100000},
            {Write32, 0xB0000000, 2},
            {WaitFor, 0xB0000000, 3},
            {Call, 0x8C100000},
        });
    test.run_frames(1);
    EXPECT_EQ(test.results("ram-s", 2), (Words{1, 2}));
}

// The messages show physical addresses: an access to 0xB400002E is reported as 1400002E.
TEST(HikaruMemoryMap, SizesThatARegisterDoesNotTakeEndTheProgram) {
    const std::pair<Step, const char*> cases[] = {
        {{Write32, 0xA4000004, 0}, "memory controller: the status is 16 bits wide (4 bytes at 04000004)"},
        {{Write8, 0xA4000030, 0},
         "memory controller: the transfer registers are 32 bits wide (1 bytes at 04000030)"},
        {{Read16, 0xB4000000}, "a port of the master and slave box is 32 bits wide (2 bytes at 14000000)"},
        {{Read32, 0xB400002E},
         "the port 2E of the master and slave box is 16 bits wide (4 bytes at 1400002E)"},
        {{Read16, 0xB5000000}, "a read of the graphics chips of that size (2 bytes at 15000000)"},
    };
    for (const auto& [step, text] : cases) {
        // The board is created outside the function given to fatal_text_of(), because a fatal
        // error can jump out of the run without destroying what is local to it. The next case gets
        // a new board.
        ScriptedBoard test({step});
        EXPECT_EQ(fatal_text_of([&] { test.run_frames(1); }), text);
    }
}

}  // namespace
}  // namespace ivra::hikaru
