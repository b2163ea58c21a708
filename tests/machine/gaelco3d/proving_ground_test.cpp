// Plays our own game on each kind of Gaelco 3D board. The game's test page records what the controls do, and
// saves the record when the player leaves the page.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/bytes.h"
#include "base/shell.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"
#include "machine/link/this_computer.h"
#include "machine/tone.h"

namespace ivra {
namespace {

// Each name is both the archive version to load and the label that SCOPED_TRACE puts in a failure
// message.
constexpr const char* games[] = {"proving", "provball", "provfast", "provsurf"};
constexpr uint16_t start = 0x8000, service = 0x4000, push1 = 0x0200, push2 = 0x0100, push3 = 0x0080;

// Offsets of the game's values in its EEPROM, in words.
enum Place {
    // Player::kept doubles these to get byte offsets, so Starts is at byte 200. Switches takes
    // four words; the tests read three words each from Lowest, Highest and Kicks.
    Starts = 100,
    Switches = 110,
    Lowest = 114,
    Highest = 118,
    Kicks = 122,
    Sound = 128,
    Seat = 129,
};

// Holds a game, its board and the inputs. The inputs stay in force from frame to frame until a
// test changes them.
struct Player {
    explicit Player(const char* name, const NetLinkSettings& link = {})
        : game(test_game(name)), board(game, {.link = link}) {
        // These tests need no picture. At this scale, the board leaves the drawing to the graphics card.
        inputs.picture.scale = 2;
    }

    void run(unsigned frames) {
        while (frames-- > 0) board.run_frame(inputs);
    }
    // Replaces the whole first switch word, so earlier switches do not stay down. The four
    // released frames at the end separate one press from the next, even if the same switch is
    // pressed twice.
    void press(uint16_t switches) {
        inputs.cabinet.switches[0] = switches;
        run(4);
        inputs.cabinet.switches[0] = 0;
        run(4);
    }
    // The first press opens the test page and the second leaves it, which makes the game save its
    // record. A test must therefore press twice before it reads the record with kept().
    void press_test() {
        inputs.cabinet.system = CabinetInputs::system_test;
        run(4);
        inputs.cabinet.system = 0;
        run(4);
    }
    // Reads the EEPROM's words as little-endian. The temporary KeptMemory lives until the end of
    // the full expression, so the pointer is still valid while load_le reads through it.
    uint16_t kept(unsigned word) const { return load_le<uint16_t>(&kept_memory().bytes[2 * word]); }
    KeptMemory kept_memory() const { return board.kept_memories().front(); }
    bool hears_another() const { return board.outputs()[0] & 0x40; }

    // Has to stay above the board: members are initialised in the order of their declaration, and
    // the board is built from the game.
    const Game game;
    Gaelco3d board;
    FrameInputs inputs;
};

TEST(ProvingGround, ItsChipsAreBuiltFromItsSource) {
    const TemporaryFolder folder;
    const std::string command = shell_word(IVRA_SOURCE_DIR "/tests/guest/gaelco3d/build") + " " +
                                shell_word(folder / "proving.zip") + " " + shell_word(IVRA_ASSEMBLE_ADSP2115);
    const int status = std::system(command.c_str());
    // Has to come before the check for 0, because a skipped build also has a status other than 0.
    // The status of std::system is encoded, so WEXITSTATUS must extract the exit code first.
    if (WEXITSTATUS(status) == 77) GTEST_SKIP() << "an assembler is not installed";
    ASSERT_EQ(status, 0);
    const Game shipped = test_game("provball"), built = test_game("provball", folder.path());
    for (const auto& [chip, bytes] : shipped.roms)
        EXPECT_TRUE(std::ranges::equal(game_section_data(built, chip), bytes))
            << chip << " is not up to date: tests/guest/gaelco3d/build tests/guest/gaelco3d/roms/proving.zip";
}

TEST(ProvingGround, EveryControlArrives) {
    for (const char* name : games) {
        SCOPED_TRACE(name);
        Player player(name);
        // Gives the game time to start before the test switch is pressed.
        player.run(35);
        player.press_test();
        auto& analog = player.inputs.cabinet.analog;
        for (const uint16_t switches : {start, service, push1, push2, push3}) player.press(switches);
        const bool has_balls = player.game.mach == "footbpow", has_woofer = player.game.mach == "speedup";
        // Both extremes are needed, since the page keeps the lowest and the highest value of each
        // channel. Where the board has balls, the first channel stays at rest and the other two
        // move.
        for (const uint16_t position : {0xFFFF, 0x0000}) {  // a stick is pulled down, then pushed up to kick
            analog = {has_balls ? CabinetInputs::analog_rest : position, position, position};
            player.run(10);
        }
        player.press_test();
        // Leaves the game time to finish writing its record to the EEPROM before the test reads
        // it.
        player.run(20);

        const auto word = [&](unsigned place) { return player.kept(place); };
        // These words use the game's own bit layout, not the masks pressed above: start is 0x8000,
        // yet no expected word has that bit.
        EXPECT_EQ(word(Switches), has_balls ? 0x01 : 0x81);
        EXPECT_EQ(word(Switches + 1), has_balls ? 0x00 : 0x08);
        EXPECT_EQ(word(Switches + 2), has_woofer ? 0x00 : 0x0C);
        EXPECT_EQ(word(Switches + 3), has_balls ? 0x00 : has_woofer ? 0x380 : 0x80);
        // The shift binds more tightly than the &, so this tests bit 8, which is 0x100.
        EXPECT_TRUE(word(Sound) & 1 << 8) << "no answer to the first tone";
        if (has_balls) {
            for (unsigned sensor = 0; sensor < 3; ++sensor) EXPECT_GT(word(Kicks + sensor), 128) << sensor;
            continue;
        }
        // The 16-bit positions arrive as 8 bits: 0x0000 must be recorded as 0 and 0xFFFF as 255.
        for (const unsigned channel : {0, 1}) {
            EXPECT_EQ(word(Lowest + channel), 0);
            EXPECT_EQ(word(Highest + channel), 255);
        }
        // The third channel does not reach the ends of the range: it goes from 16 to 240. With a
        // woofer it does not move at all, so its lowest and highest values are both 255.
        EXPECT_EQ(word(Lowest + 2), has_woofer ? 255 : 16);
        EXPECT_EQ(word(Highest + 2), has_woofer ? 255 : 240);
    }
}

// After the board is switched on, the game plays four tones, one after another.
TEST(ProvingGround, EachToneComesOutAtItsPlace) {
    // The frequency in hertz expected from each speaker during one tone; 0 stands for silence.
    struct Outputs {
        double main_left, main_right, second_left, second_right;
    };
    const Outputs four_speakers[] = {{440, 0, 0, 0}, {0, 661, 0, 0}, {0, 0, 880, 0}, {0, 0, 0, 80}};
    // Here the first tone comes from both main speakers, the next two from one speaker each of the
    // second pair, and the 80 Hz tone from both of that pair.
    const Outputs with_woofer[] = {{440, 440, 0, 0}, {0, 0, 661, 0}, {0, 0, 0, 880}, {0, 0, 80, 80}};
    for (const char* name : games) {
        SCOPED_TRACE(name);
        Player player(name);
        // Output 0 is enough to find the start, because the first tone sounds on the main left
        // speaker of every board. An empty list of samples also counts as silent.
        const auto is_silent = [&] {
            return std::ranges::all_of(player.board.sound_samples(0), [](int sample) { return sample == 0; });
        };
        while (player.board.frame_count() < 200 && is_silent()) player.run(1);
        for (const auto& expected : player.game.mach == "speedup" ? with_woofer : four_speakers) {
            // The three frames before and after the ten that are measured keep the change from one
            // tone to the next out of the measurement. One tone thus takes 16 frames.
            player.run(3);
            std::vector<int16_t> heard[2];
            for (unsigned frame = 0; frame < 10; ++frame) {
                player.run(1);
                for (uint8_t output = 0; output < 2; ++output) {
                    const auto& samples = player.board.sound_samples(output);
                    heard[output].insert(heard[output].end(), samples.begin(), samples.end());
                }
            }
            player.run(3);
            const double hertz[] = {expected.main_left, expected.main_right, expected.second_left,
                                    expected.second_right};
            for (unsigned channel = 0; channel < 4; ++channel) {
                // The samples of an output alternate between left and right. Channel 3, for
                // example, is the right side of output 1.
                const Tone tone = tone_in(heard[channel / 2], channel % 2, 20'833);
                EXPECT_NEAR(tone.hertz, hertz[channel], 8) << channel;
                EXPECT_EQ(tone.loudness > 5000, hertz[channel] > 0) << channel;
            }
        }
    }
}

TEST(ProvingGround, KeepsItsStartsAndLearnsItsSeat) {
    // Only write_seat receives these settings. Both boards are built without a link.
    const NetLinkSettings second{.board = NetBoardMode::Ring, .port = 1, .next = "", .cabinet = 2};
    // Each of these games stores the number of its cabinet at a different address.
    for (const char* name : {"proving", "provfast", "provsurf"}) {
        SCOPED_TRACE(name);
        Player player(name);
        player.run(35);
        player.press(start);
        EXPECT_EQ(player.kept(Starts), 1);

        Player next_day(name);
        ASSERT_TRUE(next_day.board.restore_memory(player.kept_memory()));
        // The seat is written after the old memory is restored, so that the restored contents
        // cannot replace it, and before the first frame, so that the game finds it when it starts.
        next_day.board.write_seat(second);
        next_day.run(35);
        next_day.press(start);
        next_day.press_test();
        next_day.press_test();
        next_day.run(5);
        // One start was kept from the first board and one is new. A board that had lost its memory
        // would count 1.
        EXPECT_EQ(next_day.kept(Starts), 2);
        EXPECT_EQ(next_day.kept(Seat), 2);
    }
}

// Each cabinet has a lamp that is lit while the cabinet receives data from the other cabinet.
TEST(ProvingGround, LinkedCabinetsSeeEachOther) {
    const uint16_t port = free_port(), other_port = free_port();
    const auto linked_as = [](uint8_t cabinet, uint16_t own, uint16_t next) {
        return NetLinkSettings{.board = NetBoardMode::Ring,
                               .port = own,
                               .next = "127.0.0.1:" + std::to_string(next),
                               .cabinet = cabinet};
    };
    Player first("proving", linked_as(1, port, other_port));
    first.run(70);  // the second cabinet starts late
    EXPECT_FALSE(first.hears_another());
    // Being optional, the second cabinet can be created late and destroyed while the first one
    // goes on.
    std::optional<Player> second;
    const auto run_both = [&] {
        first.run(1);
        second->run(1);
        return first.hears_another() && second->hears_another();
    };
    // Data takes an unknown number of frames to arrive, so this first waits until both lamps are
    // lit. After that, neither may go out for 70 frames.
    const auto expect_both_to_go_on = [&] {
        wait_until(run_both);
        for (int frame = 0; frame < 70; ++frame) EXPECT_TRUE(run_both());
    };
    second.emplace("proving", linked_as(2, other_port, port));
    expect_both_to_go_on();
    first.run(70);  // the second cabinet pauses
    EXPECT_FALSE(first.hears_another());
    expect_both_to_go_on();
    second.reset();  // the second cabinet is restarted with another number
    // The new cabinet uses the same port, which the old one must have given up by now.
    second.emplace("proving", linked_as(3, other_port, port));
    expect_both_to_go_on();
}

}  // namespace
}  // namespace ivra
