// Boots the example game from GAMES.md, with made-up contents for its chips.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "base/temporary_folder.h"
#include "library/listed_game.h"
#include "machine/hikaru/scripted_board.h"

namespace ivra::hikaru {
namespace {

using enum Step::Kind;

// The byte written to bank_of_02 selects what area_02 shows, so each read needs its bank write
// first.
constexpr uint32_t area_02 = 0xA2000000, bank_of_02 = 0xA400001A;

// Makes up a chip's contents. The boot program reads the first word of the EPROMs and the mask ROMs.
std::vector<uint8_t> stand_in(const ChipEntry& chip, uint8_t number) {
    // The size alone tells the chips apart: 2 MiB gets the boot program and 2,048 bytes the MIE's.
    // An example with another chip of either size would need a different test here.
    if (chip.size == 2 << 20)
        return scripted_boot_rom(
            {{Write8, bank_of_02, 0x10}, {Read32, area_02}, {Write8, bank_of_02, 0x20}, {Read32, area_02}},
            {});
    if (chip.size == 2048) return mie_rom({});
    return {number, number};
}

TEST(GamesPage, GameWithARomBoardBoots) {
    std::ifstream file(IVRA_SOURCE_DIR "/GAMES.md");
    const std::string page{std::istreambuf_iterator(file), {}};
    // Takes the page's last JSON block; 8 is the length of the opening marker with its line break.
    const size_t example = page.rfind("```json\n") + 8;
    const TemporaryFolder folder;
    const std::string path = folder.write("list", page.substr(example, page.find("```", example) - example));
    GameList list;
    ASSERT_TRUE(list.load(path));
    const std::string name = list.names().front();

    RomFinder finder(folder.path(), "");
    uint8_t number = 0;
    // The folder holds only the list so far, so the chips reported missing are the ones to make
    // up.
    for (const ChipEntry& chip : game_missing_chips(list.find(name), finder)) {
        const std::string place = (chip.set.empty() ? name : chip.set) + "/" + chip.name;
        std::filesystem::create_directories(std::filesystem::path(folder / place).parent_path());
        const std::vector<uint8_t> bytes = stand_in(chip, ++number);
        folder.write(place, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        // Fills the file with zeros up to the listed size.
        std::filesystem::resize_file(folder / place, chip.size);
    }
    const Game game = listed_game(path, folder.path(), name);
    ASSERT_TRUE(Hikaru::can_run(game));
    ScriptedBoard test(game);
    test.run_frames(1);
    // Two chips share each word, the lower-numbered in the low half: 3 and 4 give 0x04040303.
    EXPECT_EQ(test.results("ram-m", 2), (std::vector<uint32_t>{0x04040303, 0x06060505}));
}

}  // namespace
}  // namespace ivra::hikaru
