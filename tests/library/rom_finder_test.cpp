/*
 * Lays out small sets of files in a temporary folder and asks the finder which one it takes for a
 * chip. One test fills the places from the last in its list to the first, so each new file has to
 * win over those already there. The other offers files of the wrong size and a folder in place of
 * a file, and expects nothing to be found.
 */
#include "library/rom_finder.h"

#include "base/shell.h"

namespace ivra {
namespace {

// Adds the chip to one place after another. Ivra searches these places in the opposite order, so it must
// always find the newest file.
TEST(RomFinder, PlacesInTheirOrder) {
    const std::string missing = missing_program({"zip", "7z"});
    if (!missing.empty()) GTEST_SKIP() << missing << " is not installed";
    const TemporaryFolder folder;
    // The decoy has the chip's 4 bytes but another CRC, and ic1.bin has the right name but 5
    // bytes, so neither may be taken.
    for (const char* sub : {"roms/race", "bios/board", "roms/board", "bios/parent", "roms/parent"}) {
        std::filesystem::create_directories(folder / sub);
        folder.write(std::string(sub) + "/decoy", "abce");
        folder.write(std::string(sub) + "/ic1.bin", "abcde");
    }
    folder.write("plain", "abcd");
    ASSERT_TRUE(run_in(folder, "zip packed.zip plain && 7z a packed.7z plain"));

    const ChipEntry chip{"ic1.bin", 4, 0xED82CD11, "board", "parent"};  // 0xED82CD11 is the CRC of "abcd"
    const auto find = [&] {
        const auto file = RomFinder(folder / "roms", folder / "bios").find_game_file("race", chip);
        return file ? file->path : "";
    };
    EXPECT_EQ(find(), "");
    const char* places[] = {
        "roms/race/IC-1.BIN",  "roms/race.zip",       "roms/race.7z",         "bios/board.zip",
        "bios/board.7z",       "bios/board/IC-1.BIN", "roms/board.zip",       "roms/board.7z",
        "roms/board/IC-1.BIN", "bios/parent.zip",     "bios/parent.7z",       "bios/parent/IC-1.BIN",
        "roms/parent.zip",     "roms/parent.7z",      "roms/parent/IC-1.BIN", "roms/race/renamed",
        "bios/board/renamed",  "roms/board/renamed",  "bios/parent/renamed",  "roms/parent/renamed"};
    // The test comes before the decrement, so the body sees i from 19 down to 0.
    for (size_t i = std::size(places); i-- > 0;) {
        const std::string suffix = std::filesystem::path(places[i]).extension();
        folder.write(places[i],
                     folder.read(suffix == ".zip" || suffix == ".7z" ? "packed" + suffix : "plain"));
        EXPECT_EQ(find(), folder / places[i]);
    }
}

TEST(RomFinder, FilesOfAnotherSizeAreNotTaken) {
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "race/ic2");
    folder.write("race/ic1", "abcde");
    RomFinder finder(folder.path(), "");
    EXPECT_FALSE(finder.find_game_file("race", {"ic1", 4, {}, "", ""}));
    // ic2 is a folder. Many Linux file systems report 4096 as the size of one, so a size check
    // alone would accept it.
    EXPECT_FALSE(finder.find_game_file("race", {"ic2", 4096, {}, "", ""}));
    EXPECT_FALSE(RomFinder("", "").find_game_file("race", {"ic1", 5, {}, "", ""}));
    EXPECT_FALSE(read_file_exact(folder / "race/ic1", 4));
    EXPECT_FALSE(read_file_exact(folder / "race/ic1", 6));
    EXPECT_TRUE(read_file_exact(folder / "race/ic1", 5));
}

}  // namespace
}  // namespace ivra
