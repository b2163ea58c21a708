/*
 * Runs the whole board with small scripts of memory accesses instead of a real program, and checks
 * what surrounds a game: which games are accepted, which memories outlive a reset, how the clock
 * is kept and how options are read. A test builds a `ScriptedBoard`, restores memories before the
 * first frame if it needs them, runs a frame, and then looks at the values that the script read or
 * at the board's kept memories.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/environment_variable.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using enum Step::Kind;

std::vector<uint8_t> bytes_of(std::string_view text) {
    return {text.begin(), text.end()};
}

// Returns a copy, so later frames don't change it. An unknown name gives an empty result.
std::vector<uint8_t> kept(const Hikaru& board, std::string_view name) {
    for (const KeptMemory& memory : board.kept_memories()) {
        if (memory.name == name) return {memory.bytes.begin(), memory.bytes.end()};
    }
    return {};
}

TEST(Hikaru, GameWithoutAllItsChipsIsRefused) {
    const std::pair<const char*, void (*)(Game&)> cases[] = {
        {"has no BOOTROM of 2 MB", [](Game& game) { game.roms[0].second.resize(1 << 20); }},
        {"does not tell the ROM board",
         [](Game& game) {
             game.roms.push_back({"eprom", {1}});
         }},
        {"has a ROM board and no EPROM", [](Game& game) { game.has_rom_board = true; }},
        {"has 16 bytes, not 2048", [](Game& game) { game.roms[1].second.resize(16); }},
        {"the I/O board 837-1 of 'scripted' is not known", [](Game& game) { game.io = "837-1"; }},
    };
    // The undamaged game must be accepted, or the refusals below could have another cause than the
    // damage.
    EXPECT_TRUE(Hikaru::can_run(scripted_game({})));
    for (const auto& [reason, damage] : cases) {
        Game game = scripted_game({});
        damage(game);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(Hikaru::can_run(game));
        // The captured text must contain the reason, so a game that is refused for a different
        // fault fails the test.
        EXPECT_NE(testing::internal::GetCapturedStderr().find(reason), std::string::npos) << reason;
        ScriptedBoard(std::move(game)).run_frames(1);  // must not crash
    }
}

TEST(Hikaru, KeptMemoriesAreThoseOfTheCabinet) {
    // The second address is the last word of the 65536 bytes: 0xFFFC + 4 = 0x10000.
    ScriptedBoard test(Script{{Read32, 0xA0C00000}, {Write32, 0xA0C0FFFC, 0x12345678}});
    for (const auto& [name, size] : {std::pair{"main_eeprom", 128}, {"nvram", 65536}, {"mie_eeprom", 128}}) {
        std::vector<uint8_t> bytes(static_cast<size_t>(size), 0x5A);
        ASSERT_TRUE(test.board.restore_memory({name, bytes})) << name;
        EXPECT_EQ(kept(test.board, name), bytes) << name;
        test.board.reset();
        EXPECT_EQ(kept(test.board, name), bytes) << name << " after a reset";
        // One byte too few must be refused, and the old contents must stay. The script's read
        // below depends on this, as it expects 0x5A in each byte.
        bytes.pop_back();
        EXPECT_FALSE(test.board.restore_memory({name, bytes})) << name;
    }
    test.run_frames(1);
    EXPECT_EQ(test.results("ram-m", 1)[0], 0x5A5A5A5Au);
    EXPECT_EQ(load_le<uint32_t>(&kept(test.board, "nvram")[0xFFFC]), 0x12345678u);
}

// Ivra doesn't save the time that a game sets. It saves how far this time is ahead of this computer's clock.
TEST(Hikaru, ClockKeepsItsLeadOnTheHosts) {
    // The seconds are split into two halves of 16 bits, the upper one at the lower address. For
    // example, 100000 is 0x186A0, so 1 goes to 0xA2710000 and 0x86A0 to 0xA2710004.
    const auto set_clock = [](uint32_t seconds) -> Script {
        return {{Write8, 0xA400001A, 0x0C},
                {Write32, 0xA2710008, 1},
                {Write32, 0xA2710004, seconds & 0xFFFF},
                {Write32, 0xA2710000, seconds >> 16}};
    };
    ScriptedBoard test(set_clock(SoundBoard::host_clock() + 100'000));
    EXPECT_EQ(kept(test.board, "clock"), bytes_of("0\n"));
    test.run_frames(1);
    const auto lead = kept(test.board, "clock");
    // The host's clock goes on between setting and saving, so a few seconds of difference are
    // allowed.
    EXPECT_NEAR(std::atoi(std::string(lead.begin(), lead.end()).c_str()), 100'000, 5);

    const Script read_clock = {{Write8, 0xA400001A, 0x0C}, {Read32, 0xA2710000}, {Read32, 0xA2710004}};
    ScriptedBoard next(read_clock);
    // Text that is not a number is refused. A negative lead is valid: -3600 puts the board one
    // hour behind the host.
    EXPECT_FALSE(next.board.restore_memory({"clock", bytes_of("noon")}));
    ASSERT_TRUE(next.board.restore_memory({"clock", bytes_of("-3600\n")}));
    next.run_frames(1);
    // Puts the two halves together again. The writes give no result, so the first read has index 0
    // and the second index 1.
    const uint32_t clock = next.results("ram-m", 1)[0] << 16 | next.results("ram-m", 2)[1];
    EXPECT_NEAR(clock, SoundBoard::host_clock() - 3600, 5);
}

TEST(Hikaru, OptionsComeFromTheEnvironment) {
    // A clock of 201 and one that is not a number both end at 200 MHz. The trace address is read
    // as hexadecimal without a prefix, and the file chosen for the clock leaves the path of the
    // other memories alone.
    const std::tuple<const char*, const char*, bool (*)(const Options&)> cases[] = {
        {"IVRA_SH4_MHZ", "1", [](const Options& o) { return o.sh4_clock == 1'000'000; }},
        {"IVRA_SH4_MHZ", "201", [](const Options& o) { return o.sh4_clock == 200'000'000; }},
        {"IVRA_SH4_MHZ", "abc", [](const Options& o) { return o.sh4_clock == 200'000'000; }},
        {"IVRA_SH4_TRANSLATE", "false", [](const Options& o) { return !o.translate_sh4; }},
        {"IVRA_TURNS", "0", [](const Options& o) { return !o.skip_idle_loops; }},
        {"IVRA_CARD", "none", [](const Options& o) { return o.card_reader == false; }},
        {"IVRA_CARD", "READER", [](const Options& o) { return !o.card_reader; }},
        {"IVRA_IO", "imitation", [](const Options& o) { return o.imitate_io_board; }},
        {"IVRA_MIE_TRACE_START", "8000", [](const Options& o) { return o.mie_trace_start == 0x8000; }},
        {"IVRA_CLOCK_FILE", "/c",
         [](const Options& o) {
             return o.kept_file("/saves", "clock") == "/c" &&
                    o.kept_file("/saves", "nvram") == "/saves/nvram";
         }},
    };
    for (const auto& [variable, value, expected] : cases) {
        // Must stay alive until the options have been read.
        const EnvironmentVariable chosen(variable, value);
        EXPECT_TRUE(expected(read_options(false))) << variable << "=" << value;
    }
}

}  // namespace
}  // namespace ivra::hikaru
