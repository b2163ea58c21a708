/*
 * Checks when a board's memories reach their files, and how files are loaded, set aside and put
 * back. A test fills the memories of a TestBoard with set(), and keep() then loads the files over
 * them, so changes meant to happen during the run must come after keep(). The tests pass invented
 * times to watch(), so that no test has to wait for real seconds.
 */
#include "app/kept_memories.h"

#include <gmock/gmock.h>

#include <memory>

#include "base/temporary_folder.h"
#include "host/run/test_board.h"

namespace ivra {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// The board has an EEPROM and an NVRAM. Only the EEPROM already has a file.
class KeptMemoriesTest : public testing::Test {
protected:
    KeptMemoriesTest() {
        set("eeprom", "..");
        set("nvram", "....");
        // Two bytes, the same size as the memory, so the file can be loaded.
        folder_.write("eeprom", "ab");
    }
    void set(const std::string& memory, std::string_view text) {
        board_.memories[memory].assign(text.begin(), text.end());
    }
    std::string get(const std::string& memory) {
        const std::vector<uint8_t>& bytes = board_.memories[memory];
        return {bytes.begin(), bytes.end()};
    }
    // Each call makes a new object on the same board and folder. While an earlier one is alive,
    // the new one acts as a second run of the game.
    std::unique_ptr<KeptMemories> keep() {
        return std::make_unique<KeptMemories>(board_, folder_.path(),
                                              [this](const std::string& memory) { return folder_ / memory; });
    }

    const TemporaryFolder folder_;
    TestBoard board_;
};

TEST_F(KeptMemoriesTest, FilesAreWrittenWhileTheGameRuns) {
    // A memory that stays the same is written by second 5, but not by second 2. One that changes
    // every second is not written by second 20, but it cannot put off the write forever: at second
    // 30 the file holds 1026, the text of second 26, 25 s after the first watch().
    const struct {
        int seconds;
        bool changes_always;
        const char* file;
    } cases[] = {{2, false, ""}, {5, false, "1001"}, {20, true, ""}, {30, true, "1026"}};
    for (const auto& [seconds, changes_always, file] : cases) {
        // The board keeps the text of the previous case, so only the file is reset.
        std::filesystem::remove(folder_ / "nvram");
        auto kept = keep();
        KeptMemories::Time now{1h};
        for (int second = 1; second <= seconds; ++second) {
            set("nvram", std::to_string(1000 + (changes_always ? second : 1)));
            kept->watch(now += 1s, false);
        }
        kept.reset();  // as after a crash, without finish()
        EXPECT_EQ(folder_.read("nvram"), file) << seconds << " s";
    }
}

TEST_F(KeptMemoriesTest, PauseWritesAtOnceAndTheEndWhatIsLeft) {
    auto kept = keep();
    EXPECT_EQ(get("eeprom"), "ab");
    EXPECT_TRUE(kept->was_loaded("eeprom"));
    EXPECT_FALSE(kept->was_loaded("nvram"));
    set("eeprom", "cd");
    // The second argument reports a pause, which makes the write due without any time passing.
    kept->watch({}, true);
    set("nvram", "1234");
    EXPECT_TRUE(kept->finish());
    EXPECT_EQ(folder_.read("eeprom") + folder_.read("nvram"), "cd1234");

    // The write to a read-only file must fail, be reported by finish(), and leave the old contents
    // whole.
    std::filesystem::permissions(folder_ / "nvram", std::filesystem::perms::owner_read);
    set("nvram", "5678");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(kept->finish());
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: cannot write '" + (folder_ / "nvram") + "'\nthe reason: Permission denied\n");
    EXPECT_EQ(folder_.read("nvram"), "1234");
}

TEST_F(KeptMemoriesTest, WhatCouldNotBeWrittenIsWrittenSoonAfterItCan) {
    using std::filesystem::perms;
    auto kept = keep();
    KeptMemories::Time now{1h};
    std::filesystem::permissions(folder_ / "eeprom", perms::owner_read);
    set("eeprom", "cd");
    testing::internal::CaptureStderr();
    kept->watch(now, true);
    // The pause lasts for one more call, then the game runs on. All these attempts and finish()
    // fail, yet the error is expected only once.
    for (int second = 0; second < 3; ++second) kept->watch(now += 1s, second == 0);
    EXPECT_FALSE(kept->finish());
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: cannot write '" + (folder_ / "eeprom") + "'\nthe reason: Permission denied\n");
    std::filesystem::permissions(folder_ / "eeprom", perms::owner_read | perms::owner_write);
    // The memory has not changed since the failure, so this write comes from the earlier change,
    // which is still pending.
    kept->watch(now += 1s, false);
    kept.reset();  // as after a crash, without finish()
    EXPECT_EQ(folder_.read("eeprom"), "cd");
}

TEST_F(KeptMemoriesTest, MemoryMayComeToExistDuringTheRun) {
    set("ranges", "");
    auto kept = keep();
    kept->watch({}, true);
    EXPECT_TRUE(kept->finish());
    // An empty memory gets no file.
    EXPECT_FALSE(std::filesystem::exists(folder_ / "ranges"));
    set("ranges", "0-9");
    kept->watch({}, true);
    EXPECT_TRUE(kept->finish());
    EXPECT_EQ(folder_.read("ranges"), "0-9");
}

TEST_F(KeptMemoriesTest, FileOfNoUseIsSetAside) {
    // Both texts are longer than the 4 bytes of the memory, so neither can be loaded. The second
    // file gets another name because the first still occupies "nvram.bad".
    for (const char* name : {"nvram.bad", "nvram.bad-2"}) {
        folder_.write("nvram", name);
        testing::internal::CaptureStderr();
        EXPECT_TRUE(keep()->finish());
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("moved to '" + (folder_ / name) + "'"));
        EXPECT_EQ(folder_.read(name), name);
        EXPECT_EQ(folder_.read("nvram"), "....");
    }
}

TEST_F(KeptMemoriesTest, SecondRunOfAGameSaysThatItKeepsNothing) {
    const auto first = keep();
    set("eeprom", "..");
    testing::internal::CaptureStderr();
    const auto second = keep();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("another Ivra"));
    // The second run loads the file although it may not write it.
    EXPECT_EQ(get("eeprom"), "ab");
    set("eeprom", "ef");
    second->watch({}, true);
    EXPECT_FALSE(second->finish());
    second->put_back();
    EXPECT_EQ(folder_.read("eeprom"), "ab");
    EXPECT_EQ(folder_.entries(), 1U);
}

TEST_F(KeptMemoriesTest, EndInAFrameKeepsWhatWasThereBeforeIt) {
    const auto kept = keep();
    KeptMemories::Time now{1h};
    set("eeprom", "cd");
    kept->watch(now, false);
    set("nvram", "1234");
    kept->watch(now += 16ms, false);
    set("nvram", "56..");
    // The text "56.." was set after the last watch(), so it belongs to an unfinished frame. The
    // files get "cd" and "1234", which watch() saw.
    kept->keep_last_frame();
    EXPECT_EQ(folder_.read("eeprom") + folder_.read("nvram"), "cd1234");
    kept->put_back();
    // Once the old files are back, this call must not overwrite them. The NVRAM had no file at the
    // start, so only the EEPROM's remains.
    kept->keep_last_frame();
    EXPECT_EQ(folder_.read("eeprom"), "ab");
    EXPECT_EQ(folder_.entries(), 1U);
}

TEST_F(KeptMemoriesTest, FilesOfTheRunsStartAreThereAgain) {
    const auto kept = keep();
    set("eeprom", "cd");
    kept->watch({}, true);
    kept->put_back();
    EXPECT_EQ(folder_.read("eeprom"), "ab");
    EXPECT_EQ(folder_.entries(), 1U);
}

}  // namespace
}  // namespace ivra
