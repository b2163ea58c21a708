/*
 * Runs whole Gaelco3d boards frame by frame and checks what they show to the outside: frame count,
 * saved state, kept memories, sound and rumble. The games come from test_game() or are written
 * here as machine code, which put() places in memory and game_with() splits into ROMs. Several
 * tests use two boards with the same game, either to compare their states or to hand the kept
 * memory of one to the other, as happens between two starts.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "base/bytes.h"
#include "base/state_file.h"
#include "base/state_items.h"
#include "machine/gaelco3d/gaelco3d.h"
#include "machine/gaelco3d/test_game.h"
#include "machine/link/this_computer.h"

namespace ivra {
namespace {

TEST(Gaelco3d, RefusesOnlyAGameWithoutPrograms) {
    Game game;
    game.mach = "gaelco3d";
    EXPECT_FALSE(Gaelco3d::can_run(game));
    game.roms = {{"program0", {0}}};
    EXPECT_FALSE(Gaelco3d::can_run(game));
    game.roms.push_back({"boot", {0}});
    EXPECT_TRUE(Gaelco3d::can_run(game));
    Gaelco3d board(game, {});
    // The ROMs hold a single byte each, so this also shows that a frame ends when the processors
    // find no real program.
    board.run_frame({});
    EXPECT_EQ(board.frame_count(), 1u);
}

TEST(Gaelco3d, KeepsItsClocksTogetherForYears) {
    using namespace gaelco3d;
    constexpr uint32_t fast = 25'000'000, slow = 15'000'000;
    // A slice lasts 2084 cycles of the fast clock, so 200 slices end at 416,800. On the slow clock
    // it lasts 1250.4 cycles, and only the end is rounded down: two slices end at 2500 and five at
    // 6252, not 6250. Rounding each slice would let the clocks drift apart.
    EXPECT_EQ(slice_end(fast, 1), 2084U);
    EXPECT_EQ(slice_end(fast, 200), 416'800U);
    EXPECT_EQ(slice_end(slow, 2), 2500U);
    EXPECT_EQ(slice_end(slow, 5), 6252U);
    EXPECT_EQ(slice_end(sound_clock, 1), 1333U);
    constexpr uint64_t decade = 10ULL * 365 * 86400;
    // Multiplying these cycle counts by the other clock's rate would overflow 64 bits, so
    // on_clock() can't simply multiply before it divides. The extra cycle in the next line shows
    // that the remainder isn't lost: it becomes 2 cycles at twice the rate.
    EXPECT_EQ(on_clock(decade * fast, fast, sound_clock), decade * sound_clock);
    EXPECT_EQ(on_clock(decade * slow + 1, slow, 2 * slow), decade * 2 * slow + 2);
}

TEST(Gaelco3d, LinkedGameKnowsItsCabinetOnlyFromItsSecondStartOn) {
    const Game game = test_game("proving");
    const NetLinkSettings link = {.board = NetBoardMode::Ring, .port = free_port(), .next = "", .cabinet = 2};
    std::vector<uint8_t> kept;
    // `known` is the cabinet number that the board should report. In the first round nothing has
    // been kept yet, so the number is 0 although the settings say 2.
    for (const uint8_t known : {0, 2}) {
        Gaelco3d board(game, {.link = link});
        EXPECT_EQ(board.restore_memory({"kept", kept}), known != 0);
        board.write_seat(link);
        EXPECT_EQ(board.link_settings()->cabinet, known);
        for (int frame = 0; frame < 35; ++frame) board.run_frame({});
        const KeptMemory written = board.kept_memories().front();
        // The board ends with this round, so its memory is copied for the next one.
        kept.assign(written.bytes.begin(), written.bytes.end());
    }
}

std::vector<uint8_t> state_bytes(Gaelco3d& board) {
    StateFile state;
    EXPECT_TRUE(board.save_state(state, nullptr));
    return std::move(state).take_memory();
}

// Stores the words one after another from index `at`, which counts elements and not bytes. That is
// why the callers halve the addresses of 16-bit programs. The vector must already be large enough.
template <class Number, class... Words>
void put(std::vector<Number>& memory, size_t at, Words... words) {
    ((memory[at++] = static_cast<Number>(words)), ...);
}

// Builds a game from 16-bit words. The upper bytes go to program0 and the lower bytes to program1,
// so 0x4EB9 is split into 0x4E and 0xB9.
Game game_with(const char* machine, const std::vector<uint16_t>& program) {
    Game game;
    game.mach = machine;
    game.roms = {{"program0", {}}, {"program1", {}}, {"boot", {0}}};
    for (const uint16_t word : program) {
        game.roms[0].second.push_back(static_cast<uint8_t>(word >> 8));
        game.roms[1].second.push_back(static_cast<uint8_t>(word));
    }
    return game;
}

// The programs contain idle loops that Ivra recognises. The main processor's program sends the sound board a
// number each frame.
Game waiting_game(const char* machine) {
    std::vector<uint16_t> main(0x1000);
    // At a reset, the processor loads its stack pointer, 0xFEF000, from address 0 and its first
    // program address, 0x10A4, from address 4.
    put(main, 0, 0xFE, 0xF000, 0, 0x10A4);
    put(main, 0x68 / 2, 0, 0x500);                                    // the vertical blank's interrupt vector
    put(main, 0x500 / 2, 0x5279, 0xFE, 0x04B2, 0x13F9, 0xFE, 0x04B3,  // increments a counter and sends it
        0x51, 0x0041, 0x4239, 0x51, 0x0101, 0x4E73);                  // acknowledges the interrupt
    // The branch 0x67EC lies at 0x10B6 and goes back 20 bytes from 0x10B8 to 0x10A4, so each round
    // of the loop also repeats the store and enables interrupts again.
    put(main, 0x10A4 / 2, 0x33FC, 1, 0xFE, 0x0510, 0x46FC, 0x2000,    // enables interrupts
        0x4A79, 0xFE, 0x04B2, 0x67EC,                                 // loops while the counter is 0
        0x33F9, 0x51, 0x0042, 0xFE, 0x0600, 0x5279, 0xFE, 0x0602,     // reads the sound board's answer
        0x5379, 0xFE, 0x04B2, 0x4EF9, 0, 0x10A4);

    std::vector<uint32_t> sound(0x200);
    put(sound, 0, 0x400010, 0x938050, 0x3C0044, 0x18010F);  // after a reset: jumps to 0x10
    put(sound, 4, 0x820000, 0x9380C0, 0x0A001F);            // interrupt handler: stores the command
    put(sound, 0x10, 0x3C0203, 0x18043F);  // enables this interrupt, and jumps to the loop at 67
    put(sound, 67, 0x838040, 0x838054, 0x22E00F, 0x1C1435, 0x8380C0, 0x22780F, 0x1C04B1, 0x18043F);
    put(sound, 75, 0x920000, 0x400000, 0x9380C0, 0x0A000F);  // sends the command back

    std::vector<uint16_t> kicks(512);
    put(kicks, 0x165, 0x0A8C, 0x0008);  // counts falling edges of the clock
    put(kicks, 502, 0x0064, 0x1A06, 0x141E, 0x1E06, 0x019E, 0x189E, 0x29F6, 0x181E, 0x2165, 0x29F6);

    Game game = game_with(machine, main);
    std::vector<uint8_t> sound_rom;
    for (const uint32_t word : sound)
        for (const int shift : {16, 8, 0, -1}) {
            // Each 24-bit word becomes three bytes, the highest first, and a fourth that gives the
            // length: 512 / 8 - 1 = 63. A zero follows every byte, so a word takes 8 bytes of the
            // ROM.
            sound_rom.push_back(static_cast<uint8_t>(shift < 0 ? sound.size() / 8 - 1 : word >> shift));
            sound_rom.push_back(0);
        }
    game.roms.emplace_back("adsp", sound_rom);
    game.roms.emplace_back("pic", std::vector(bytes_of(kicks).begin(), bytes_of(kicks).end()));
    return game;
}

TEST(Gaelco3d, SkipsWaitingWithoutATrace) {
    for (const char* machine : {"surfplnt", "footbpow"}) {
        const Game game = waiting_game(machine);
        Gaelco3d plain(game, {.skip_idle_loops = false}), skipping(game, {});
        for (unsigned frame = 0; frame < 6; ++frame) {
            plain.run_frame({});
            skipping.run_frame({});
        }
        const std::vector<uint8_t> state = state_bytes(plain);
        // The whole states must agree, so skipping a loop has to leave the same clocks, registers
        // and memory as running it.
        EXPECT_EQ(state_bytes(skipping), state) << machine;
        const auto items = state_items(state);
        // The items are pairs of offset and size. The main processor's RAM is found by its size of
        // 65,536 bytes.
        const auto ram = std::ranges::find(items, 65536U, &std::pair<size_t, size_t>::second);
        // The upper half is the word at 0xFE0600, the sound board's answer. It is 1 because the
        // loop takes the counter back to 0 after each frame. The lower half is the count at
        // 0xFE0602.
        EXPECT_EQ(load_le<uint32_t>(&state[ram->first + 0x600]), 0x00010005U) << "five frames were counted";
    }
}

// All processors run random bytes mixed with real code. Their ROMs are cut to random lengths.
TEST(Gaelco3d, EndsItsFrameWhateverItsProgramsDo) {
    // The fixed seed gives the same programs in each run, so that a failure can be repeated.
    std::mt19937 random(7);
    const Game whole = test_game("provball");
    for (const char* machine : {"gaelco3d", "footbpow", "speedup", "surfplnt"}) {
        for (unsigned round = 0; round < 2; ++round) {
            Game game = whole;
            game.mach = machine;
            for (auto& [name, bytes] : game.roms) {
                if (name.starts_with("tex")) continue;
                // The first round writes as many random bytes as the ROM has, the second a quarter
                // of that. Positions can repeat, so some real code usually remains even in the
                // first round.
                for (unsigned i = 0; i < bytes.size() / (1 + 3 * round); ++i)
                    bytes[random() % bytes.size()] = static_cast<uint8_t>(random());
                // The new length is between 1 and the old size, so no ROM becomes empty.
                bytes.resize(1 + random() % bytes.size());
            }
            SCOPED_TRACE(testing::Message() << machine << " " << round);
            Gaelco3d board(game, {.skip_idle_loops = round % 2 == 0});
            for (unsigned frame = 0; frame < 3; ++frame) board.run_frame({});
            EXPECT_EQ(board.frame_count(), 3u);
            EXPECT_LT(board.sound_samples(0).size(), 10'000u);
        }
    }
}

TEST(Gaelco3d, KeepsItsEeprom) {
    const Game game = test_game("proving");
    Gaelco3d board(game, {});
    FrameInputs start;
    start.cabinet.switches[0] = 0x8000;
    for (unsigned frame = 0; frame < 12; ++frame) board.run_frame({});
    const auto kept_now = [](const Board& cabinet) {
        const KeptMemory memory = cabinet.kept_memories().front();
        return std::vector(memory.bytes.begin(), memory.bytes.end());
    };
    // kept_now() returns a copy, which the following frames can't change.
    const std::vector<uint8_t> before = kept_now(board);
    for (unsigned frame = 0; frame < 4; ++frame) board.run_frame(start);
    std::vector<uint8_t> kept = kept_now(board);
    EXPECT_NE(kept, before) << "the game counts how often it was started";

    Gaelco3d other(game, {});
    EXPECT_TRUE(other.restore_memory({"kept", kept}));
    EXPECT_EQ(kept_now(other), kept);
    // A memory that is one byte short of 512 must be refused.
    kept.resize(511);
    EXPECT_FALSE(other.restore_memory({"kept", kept}));
    EXPECT_FALSE(other.restore_memory({"calibration", std::vector<uint8_t>(32)})) << "the player keeps none";
}

// The program contains the code that find_range_record() and find_force_variables() look for. It stores a
// range of 10 to 200 for each control, and turns the wheel with a force of 23. The variables of its steady
// force are 0, so the whole force shakes the wheel.
TEST(Gaelco3d, KeepsWhatAGameHasLearned) {
    std::vector<uint16_t> program(0x4200);
    put(program, 0, 0xFE, 0xF000, 0, 0x54E);
    // Calls the routine at 0x82DE, which stores the ranges, and then writes the address 0xFEA000
    // to 0xFE32C0.
    put(program, 0x54E / 2, 0x4EB9, 0, 0x82DE, 0x23FC, 0xFE, 0xA000, 0xFE, 0x32C0);
    put(program, 0x55E / 2, 0x33FC, 23, 0x51, 0x0044, 0x60FE);  // move.w #23, $510044, then an endless loop
    put(program, 0x82DE / 2, 0x4239, 0x51, 0x0167, 0x41F9, 0xFE, 0x3222);
    // Each instruction takes three words, so `at` advances by 3. The two middle bytes of its
    // number are the range: 0x0A is 10 and 0xC8 is 200.
    for (size_t at = 0x82EA / 2, entry = 0; entry < 4; ++entry, at += 3)
        put(program, at, 0x20FC, 0x000A, 0xC869);  // move.l #0x000AC869, (a0)+
    put(program, (0x82EA + 4 * 6) / 2, 0x4E75);
    // The endless loop at 0x566 keeps the processor from ever getting here. This code and the code
    // at 0x700 are only there to be found by the search.
    put(program, 0x600 / 2, 0x4A79, 0xFE, 0x4000);
    put(program, 0x61A / 2, 0x3039, 0xFE, 0x4000, 0xC1F9, 0xFE, 0x4000, 0xE880, 0xD079, 0xFE, 0x4000, 0x0C40,
        0xFF80);
    put(program, 0x700 / 2, 0x13FC, 0, 0xFE, 0x4000, 0x1039, 0xFE, 0x4000, 0x6704);

    Game game = game_with("surfplnt", program);
    game.wheel_motor = true;
    Gaelco3d board(game, {.keep_ranges = true}), next(game, {.keep_ranges = true});
    const auto calibration = [](const Board& cabinet) { return cabinet.kept_memories().at(1); };
    // The ranges are the second kept memory, after the EEPROM. They stay empty until the program
    // has stored them.
    EXPECT_TRUE(calibration(board).bytes.empty());
    board.run_frame({});
    const auto kept = calibration(board);
    ASSERT_EQ(kept.bytes.size(), 32U);
    // Each of the four controls takes 8 bytes, its lower limit followed by its upper limit.
    for (size_t at = 0; at < 32; at += 8) {
        EXPECT_EQ(load_le<int32_t>(&kept.bytes[at]), 10);
        EXPECT_EQ(load_le<int32_t>(&kept.bytes[at + 4]), 200);
    }
    EXPECT_TRUE(next.restore_memory(kept));
    EXPECT_TRUE(std::ranges::equal(calibration(next).bytes, kept.bytes));
    // The formula gives about 31,881.9, which is rounded to the nearest number.
    EXPECT_EQ(board.rumble(), std::pair(uint16_t{0}, uint16_t{31882})) << "65,535 * 2 * (23 - 5) / 74";
}

}  // namespace
}  // namespace ivra
