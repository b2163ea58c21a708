/*
 * Runs scripted Hikaru boards, saves their state in the middle of a run and checks what a board
 * does after loading it. live_game() gives both CPUs, the graphics and the sound something to do,
 * and show() records a run frame by frame, so that two runs can be compared. The HikaruState
 * fixture passes states through one file: save() replaces it and load() reads what was saved last,
 * so the order of these calls matters. Other tests check the item sizes of the format, the
 * pictures stored with a state and the refusal of damaged states.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <memory>
#include <utility>

#include "base/files.h"
#include "base/state_file.h"
#include "base/state_items.h"
#include "base/temporary_folder.h"
#include "machine/hikaru/gpu/command_list.h"
#include "machine/hikaru/gpu/fingerprint.h"
#include "machine/hikaru/own_game.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using enum Step::Kind;

// Both SH-4s endlessly write random numbers to memory and exchange them. The master also starts command
// lists, and one sound channel plays.
Game live_game() {
    // R4 points to a list of addresses: master_addresses or slave_addresses.
    constexpr uint32_t routine[] = {0x69466846, 0x6B466A46, 0x6D466C46, 0xD50B6E46, 0xE301D60B, 0x0357D20B,
                                    0x734D031A, 0x40196033, 0x08362069, 0x61A20936, 0x331C0B16, 0x61D22C32,
                                    0x4210331C, 0xE1038BEF, 0x2E12AFEC, 0x41C64E6D, 0x00003FFC, 0x00002710};
    constexpr uint32_t master_addresses[] = {0xBB000000, 0xA2800000,  // filled with random numbers
                                             0xFFD8000C, 0xAC300000,  // a timer is copied into RAM
                                             0xB4000008, 0xB4000010,  // words to and from the slave
                                             0xB5000058};             // starts a command list
    // The entries have the same order as the master's, but the two exchanged words are swapped:
    // offsets 8 and 0x10 there, 0x10 and 8 here. So each SH-4 writes where the other one reads.
    // The last entry is an address in RAM, because only the master starts command lists.
    constexpr uint32_t slave_addresses[] = {0xB0100000, 0xAC200000, 0xFFD8000C, 0xAC300000,
                                            0xB0000010, 0xB0000008, 0xAC500000};
    CommandList list;
    list.viewport().modelview().polygons(PolygonType::Opaque);
    list.vertex({-1, -1, -5}).vertex({1, -1, -5}).vertex({0, 1, -5}, Triangle::Strip).kill();

    // An SH-4 sees the same memory at 0xAC100000, past its cache, and at 0x8C100000, through its
    // cache. The routine and its list are written past the cache, and Call then uses the cached
    // addresses. The byte at 0xFFD80004 starts the timer that the routine copies. Call has to be
    // the last step, because the routine never returns.
    const Script slave = written(0xAC100000, routine) + written(0xAC101000, slave_addresses) +
                         Script{{Write8, 0xFFD80004, 1}, {Call, 0x8C100000, 0x8C101000}};
    // The sound channel's first register is written after its others, as in start_tones(), so that
    // the channel has its loop and volume when it starts.
    const Script master = written(0xAC100000, routine) + written(0xAC101000, master_addresses) +
                          written(0xB4001000, list.words) +
                          Script{{Write32, 0xB5000070, 0x48001000},
                                 {Write32, 0xB5000074, 0x48010000},
                                 {Write32, 0xBA0001B4, 1},  // the first layer is shown
                                 {Write32, 0xBA000194, 479 << 9 | 0x13F},
                                 {Write8, 0xA400001A, 0x0C},  // the main sound board
                                 {Write32, 0xA2702800, 0x000F},
                                 {Write32, 0xA270000C, 0x1000},  // the loop's end
                                 {Write32, 0xA2700010, 0x001F},
                                 {Write32, 0xA2700024, 0x0F00},
                                 {Write32, 0xA2700028, 0x0020},
                                 {Write32, 0xA2700000, 0xC200},
                                 {Write8, 0xFFD80004, 1},
                                 {Call, 0x8C100000, 0x8C101000}};
    return scripted_game(master, slave);
}

// What one frame puts out. The comparison covers every field, so two runs are equal only if sound,
// picture, display list and layer all match.
struct Shown {
    std::vector<int16_t> sound;
    std::string framebuffer, list;
    std::vector<uint32_t> layer;

    bool operator==(const Shown&) const = default;
};

// Continues the board's run and records each frame before the next one replaces its scene and
// samples. The board stays `frames` frames further on, so a state saved afterwards belongs to the
// last recorded frame.
std::vector<Shown> show(ScriptedBoard& test, unsigned frames) {
    std::vector<Shown> shown;
    for (unsigned i = 0; i < frames; ++i) {
        test.run_frames(1);
        const auto scene = std::dynamic_pointer_cast<const Scene>(test.board.scene());
        // Null if the frame has no such layer. It is then recorded as an empty list.
        const auto layer = scene->layer_words[0];
        shown.push_back({test.board.sound_samples(0), framebuffer_line(*scene),
                         display_list_lines(*scene, true),
                         layer ? std::vector(layer->begin(), layer->end()) : std::vector<uint32_t>()});
    }
    return shown;
}

class HikaruState : public testing::Test {
protected:
    using Bytes = std::vector<uint8_t>;

    // Without a checksum, so that tests can change the state.
    static Bytes state_of(ScriptedBoard& test) {
        StateFile state;
        EXPECT_TRUE(test.board.save_state(state, nullptr));
        return std::move(state).take_memory();
    }
    // Also makes this state the one that load() reads from now on.
    Bytes save(ScriptedBoard& test) {
        Bytes bytes = state_of(test);
        EXPECT_TRUE(replace_file(file_, bytes));
        return bytes;
    }
    // Loads the last saved state. `changed` replaces the bytes at `position`.
    bool load(ScriptedBoard& test, size_t position = 0, const Bytes& changed = {}) {
        // The change is made in the file itself and undone after the attempt, so one save() serves
        // many damaged loads. Without `changed`, both exchanges move zero bytes and the file stays
        // as it is.
        std::fstream file(file_, std::ios::binary | std::ios::in | std::ios::out);
        Bytes was(changed.size());
        exchange(file, position, changed, was);
        auto state = StateFile::load(file_);
        const bool loaded = state && test.board.load_state(*state, nullptr);
        exchange(file, position, was, was);
        return loaded;
    }

private:
    static void exchange(std::fstream& file, size_t position, const Bytes& bytes, Bytes& was) {
        // The second call in load() passes the same vector as `bytes` and `was`. Without this
        // copy, reading into `was` would overwrite the bytes that are about to be written.
        const Bytes written = bytes;
        file.seekg(static_cast<std::streamoff>(position));
        file.read(reinterpret_cast<char*>(was.data()), static_cast<std::streamsize>(was.size()));
        file.seekp(static_cast<std::streamoff>(position));
        file.write(reinterpret_cast<const char*>(written.data()),
                   static_cast<std::streamsize>(written.size()));
        // StateFile::load() opens the file by its name and would not see bytes that are still in
        // this stream's buffer.
        file.flush();
    }

protected:
    // Has to be declared before file_, whose initializer uses it.
    const TemporaryFolder folder_;

private:
    const std::string file_ = folder_ / "state";
};

TEST_F(HikaruState, GoesOnAsTheRunDidInEveryWay) {
    struct Case {
        Game game;
        unsigned frame;
        std::vector<Options> ways;  // options for continuing the saved run
    };
    const Case cases[] = {{live_game(), 3, {{.translate_sh4 = false}, {.skip_idle_loops = false}}},
                          {own_game(), 300, {{.translate_sh4 = false}}}};
    for (const auto& [game, frame, ways] : cases) {
        SCOPED_TRACE(game.name);
        ScriptedBoard test(game);
        test.run_frames(frame);
        save(test);
        std::vector<std::unique_ptr<ScriptedBoard>> others;
        for (const Options& way : ways) {
            others.push_back(std::make_unique<ScriptedBoard>(game, way));
            ASSERT_TRUE(load(*others.back()));
            EXPECT_EQ(others.back()->board.frame_count(), frame);
        }
        // The original board simply runs on. Its next three frames and its state after them are
        // the reference for the boards that loaded the state.
        const auto shown = show(test, 3);
        const auto later = save(test);
        // Guards against an empty comparison: the picture or sound has to change, and at least one
        // of the first two frames has to draw something.
        EXPECT_NE(shown[0], shown[2]);
        EXPECT_NE(shown[0].list + shown[1].list, "");
        for (const auto& other : others) {
            EXPECT_EQ(show(*other, 3), shown);
            // The options must not leave a trace in the state either. EXPECT_TRUE keeps a failure
            // from printing many megabytes.
            EXPECT_TRUE(save(*other) == later);
        }
    }
}

TEST_F(HikaruState, HasTheSizesOfItsFormat) {
    constexpr size_t mib = 1 << 20;
    const std::vector<size_t> expected = {
        32, 4,  32 * mib, 32 * mib, 4 * mib, 8 * mib, 4 * mib, 4 * mib, 8 * mib, 8 * mib, 32768, 65536,
        64, 64, 64,       65536,    65536,   43616,   3481956, 37664,   37664,   1056,    1056,  2,
        2,  48, 152,      136,      4,       4,       4,       4,       4,       8264,    16};
    // The drive board and its ROM are added so that their items are in the state too.
    Game game = scripted_game({});
    game.drive_board_first_output = 1;
    game.roms.emplace_back("drive_rom", std::vector<uint8_t>(64 << 10));
    ScriptedBoard test(std::move(game));
    std::vector<size_t> sizes;
    for (const auto& [at, size] : state_items(save(test))) sizes.push_back(size);
    // If items were missing, this would add zeros, which match none of the expected sizes.
    sizes.resize(expected.size());  // what follows is not part of the format
    EXPECT_EQ(sizes, expected);
}

TEST_F(HikaruState, TakesTheScreensPicturesAlong) {
    SavedPictures pictures;
    // Each picture gets its own byte value, so that exchanged pictures would be noticed.
    for (size_t i = 0; i < pictures.pictures.size(); ++i)
        pictures.pictures[i].assign(SavedPictures::picture_bytes, static_cast<uint8_t>(i + 1));
    pictures.counters = {5, 6, 7, 8};

    ScriptedBoard test(Script{});
    StateFile state;
    ASSERT_TRUE(test.board.save_state(state, &pictures));
    ASSERT_TRUE(state.save(folder_ / "state"));
    auto saved = StateFile::load(folder_ / "state");
    std::unique_ptr<ScreenPictures> loaded;
    ASSERT_TRUE(saved && test.board.load_state(*saved, &loaded));
    const auto& same = dynamic_cast<const SavedPictures&>(*loaded);
    EXPECT_TRUE(same.pictures == pictures.pictures);
    EXPECT_EQ(same.counters, pictures.counters);
    // A caller that doesn't want the pictures can still load a state that has them.
    EXPECT_TRUE(test.board.load_state(*saved, nullptr));
}

// States that would hang, end or confuse the board are refused, and the running game is not affected.
TEST_F(HikaruState, RefusedStateLeavesTheGameAsItWas) {
    // `item` counts the items in the order of state_items(), from 0. `offset` is added to the
    // item's position and may wrap around: size_t(-4) means four bytes before the item. Item 35 is
    // the first one after the 35 sizes listed in the test above.
    struct Damage {
        const char* what;
        size_t item, offset;
        std::vector<uint8_t> bytes;
    };
    const Damage cases[] = {
        {"another game", 0, 0, {'x'}},
        {"another ROM board", 25, 0, {1}},
        {"a line that ended long ago", 27, 8, {0, 0, 0, 0, 0, 0, 0, 0}},
        {"a line that has ended", 27, 0, std::vector<uint8_t>(16)},
        {"a line without an end", 27, 8, {0, 0, 0, 0, 0, 0, 0, 1}},
        {"another event", 27, 16, {0}},
        {"lines that have passed", 28, 0, {1}},
        {"another screen", 30, 0, {1, 0, 0, 0}},
        {"a rest that is none", 32, 0, {0xFF, 0xFF, 0xFF, 0xFF}},
        {"a shorter item", 22, size_t(-4), {0}},
        {"another version of the game", 35, 0, {0, 0, 0, 0, 0, 0, 0, 0}},
    };
    ScriptedBoard test(live_game());
    test.run_frames(2);
    const auto places = state_items(save(test));
    // Moves the board past the saved state. If a refused load changed anything, the comparison
    // with `before` would show it. state_of() is used there because save() would replace the file.
    test.run_frames(1);
    const auto before = state_of(test);
    for (const Damage& damage : cases)
        EXPECT_FALSE(load(test, places[damage.item].first + damage.offset, damage.bytes)) << damage.what;
    EXPECT_TRUE(state_of(test) == before);
    // Shows that the damage was the reason for each refusal, and that load() has repaired the file
    // every time.
    EXPECT_TRUE(load(test)) << "without damage";
}

}  // namespace
}  // namespace ivra::hikaru
