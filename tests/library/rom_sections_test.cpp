/*
 * Builds small game lists and ROM sets in a temporary folder, loads the game 'race' from them and
 * compares the section bytes or the printed lines with what is expected. The row helpers make the
 * JSON: chip rows go into section rows, those into a game row, and the list made from it is loaded
 * before a finder is pointed at the folder. Tests that pack archives run zip and 7z through the
 * shell and are skipped if a program is absent. Log settings outlast a test, so the one that
 * changes them resets them at its end.
 */
#include "library/rom_sections.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <random>

#include "base/log.h"
#include "base/shell.h"
#include "library/game_fixture.h"

namespace ivra {
namespace {

// Size and CRC are computed from the bytes, so the row matches a file written with the same bytes.
// The text in more is pasted in before the closing brace and has to start with a comma. A row over
// 199 characters would be cut into broken JSON.
std::string chip_row(const std::string& name, const std::string& bytes, const std::string& more = "") {
    char row[200];
    std::snprintf(row, sizeof row, R"({"name":"%s","size":%zu,"crc":"%08lx"%s})", name.c_str(), bytes.size(),
                  crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()), more.c_str());
    return row;
}

// The type is pasted in as raw JSON: it brings its own quotes and can carry further members, as in
// "interleave","amnt":2. chips[0] is read without a check, so the list must hold at least one
// chip.
std::string section_row(const std::string& name, const std::string& type,
                        const std::vector<std::string>& chips) {
    std::string row = R"({"name":")" + name + R"(","type":)" + type + R"(,"data":[)" + chips[0];
    for (size_t i = 1; i < chips.size(); ++i) row += "," + chips[i];
    return row + "]}";
}

std::string game_row(const std::string& sections, const std::string& more = "") {
    return R"({"name":"race","mach":"hikaru","sections":[)" + sections + "]" + more + "}";
}

TEST(RomSections, AreTheSameFromAFolderAZipAndA7z) {
    const std::string missing = missing_program({"zip", "7z", "python3"});
    if (!missing.empty()) GTEST_SKIP() << missing << " is not installed";

    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "chips");
    std::mt19937 random(2);
    const auto chip = [&](const char* name, size_t size) {
        std::string bytes;
        while (bytes.size() < size) bytes += static_cast<char>(random() % 64);
        folder.write(std::string("chips/") + name, bytes);
        return chip_row(name, bytes);
    };
    const std::string twice = chip("twice", 300);
    // This chip is never written. As the first alternative of section boot it must be passed over
    // in favour of twice.
    const std::string lost = R"({"name":"lost","size":300})";
    // Section long uses one chip twice and comes to 70000 + 300 + 5000 + 300 = 75600 bytes.
    // Section one has an odd number of chips, and section two has pairs of different lengths: 2 *
    // 65536 + 2 * 1024 = 133120 bytes.
    const std::string sections =
        section_row("boot", R"("alternative")", {lost, twice}) + "," +
        section_row("long", R"("concatenate")", {chip("l0", 70000), twice, chip("l2", 5000), twice}) + "," +
        section_row("one", R"("interleave","amnt":1)",
                    {chip("a0", 4096), chip("a1", 4096), chip("a2", 4096)}) +
        "," +
        section_row("two", R"("interleave","amnt":2)",
                    {chip("b0", 65536), chip("b1", 65536), chip("b2", 1024), chip("b3", 1024)}) +
        "," + section_row("four", R"("interleave","amnt":4)", {chip("c0", 64), chip("c1", 64)}) + "," +
        section_row("eight", R"("interleave","amnt":8)", {chip("d0", 64), chip("d1", 64)});
    GameList list;
    folder.write("list.json", list_of(game_row(sections)));
    ASSERT_TRUE(list.load(folder / "list.json"));

    // The script works out the sections independently of the C++ code. With amnt 2 it takes bytes
    // 0-1 of a pair's first chip, 0-1 of its second, then 2-3 of the first. A block of zeros is
    // the partner of an odd last chip; with an even number zip() stops before using it.
    folder.write("weave.py", R"(
import json, os
for s in json.load(open('list.json'))['roms'][0]['sections']:
    chips = [open('chips/' + c['name'], 'rb').read() for c in s['data'] if c['name'] != 'lost']
    if s['type'] == 'interleave':
        n = s['amnt']
        pairs = zip(chips[::2], chips[1::2] + [bytes(len(chips[-1]))])
        chips = [a[i:i+n] + b[i:i+n] for a, b in pairs for i in range(0, len(a), n)]
    open('woven-' + s['name'], 'wb').write(b''.join(chips))
)");
    ASSERT_TRUE(run_in(folder, "python3 weave.py"));

    // The stores differ in what a reader must cope with: a chips folder inside the archive or
    // none, stored or compressed data, and 7z files packed in solid blocks or one by one.
    for (const char* store : {"cp -r chips race", "zip -j race.zip chips/*", "zip -0 -r race.zip chips",
                              "7z a -ms=on race.7z chips", "7z a -ms=off race.7z ./chips/*",
                              "7z a -ms=3f -m0=PPMd race.7z chips"}) {
        ASSERT_TRUE(run_in(folder, std::string("rm -rf race race.zip race.7z && ") + store)) << store;
        RomFinder finder(folder.path(), "");
        const auto game = game_load_roms(list, finder, "race");
        ASSERT_TRUE(game) << store;
        // The loop below sees only sections that were loaded, so the count is what catches a
        // missing one.
        ASSERT_EQ(game->roms.size(), 6u);
        for (const auto& [name, bytes] : game->roms)
            EXPECT_TRUE(std::string(bytes.begin(), bytes.end()) == folder.read("woven-" + name))
                << store << ": " << name;
    }
}

TEST(RomSections, MissingChipsAreNamed) {
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "race");
    folder.write("race/ic1", "12345678");
    folder.write("race/ic3", "1234");
    // Section a lacks ic2 and has ic3 in the wrong size. Section b is satisfied by its second
    // alternative and d is optional, so neither costs a line. Section c has no usable alternative,
    // and only its first, ic6, is named.
    const std::string sections =
        R"({"name":"a","type":"concatenate","data":[)" + chip_row("ic1", "12345678") + "," +
        chip_row("ic2", "abcd", R"(,"set":"board")") +
        R"(,{"name":"ic3","size":8}]},)"
        R"({"name":"b","type":"alternative","data":[{"name":"ic5","size":8},{"name":"ic1","size":8}]},)"
        R"({"name":"c","type":"alternative","data":[{"name":"ic6","size":8},{"name":"ic7","size":8}]},)"
        R"({"name":"d","type":"concatenate","optional":true,"data":[{"name":"ic8","size":8}]})";
    GameList list;
    ASSERT_TRUE(load_text(list, list_of(game_row(sections))));
    // The file is recognised as ic6 despite its capitals and hyphen, but it has 3 bytes instead of
    // 8, so it is reported and not used.
    folder.write("race/IC-6", "123");
    RomFinder finder(folder.path(), folder / "gone");
    // The order matters: missing chips, files of a wrong size, places searched, places not there.
    // A chip without a set is said to be in the game's own race.zip. The absent folder gone is
    // listed once, without the paths inside it.
    const std::string lines =
        "ERROR: 'race': ic2 (4 bytes, CRC ED82CD11) is missing; MAME keeps it in board.zip\n"
        "ERROR: 'race': ic3 (8 bytes) is missing; MAME keeps it in race.zip\n"
        "ERROR: 'race': ic6 (8 bytes) is missing; MAME keeps it in race.zip\n"
        "'race': '" +
        (folder / "race/ic3") + "' has 4 bytes, not 8\n'race': '" + (folder / "race/IC-6") +
        "' has 3 bytes, not 8\n'race': searched: '" + (folder / "race") + "'\n'race': not there: '" +
        (folder / "race.zip") + "', '" + (folder / "race.7z") + "', '" + (folder / "gone") + "', '" +
        (folder / "board.zip") + "', '" + (folder / "board.7z") + "', '" + (folder / "board") + "'\n";
    EXPECT_EQ(errors_of([&] { EXPECT_FALSE(game_load_roms(list, finder, "race")); }), lines);
}

TEST(RomSections, WhyASetIsNotFoundIsTold) {
    const TemporaryFolder folder;
    const std::string archive = folder.write("Race.ZIP", "");
    const std::string link = folder / "links/race.zip", linked_folder = folder / "links/games";
    std::filesystem::create_directory(folder / "links");
    std::filesystem::create_symlink("/not/mounted/race.zip", link);
    std::filesystem::create_symlink("/not/mounted", linked_folder);
    const std::string chip = folder / "chips/race/ic1";
    std::filesystem::create_directories(folder / "chips/race");
    std::filesystem::create_symlink("/not/mounted/ic1", chip);
    GameList list;
    ASSERT_TRUE(load_text(
        list, list_of(game_row(R"({"name":"a","type":"concatenate","data":[{"name":"ic1","size":8}]})"))));
    // Each pair is a path given to the finder and the line it must cause: a set in the wrong
    // capitals, an archive in place of the folder, a dangling archive, a dangling folder and a
    // dangling chip.
    for (const auto& [games, line] :
         {std::pair{folder.path(), "'" + archive + "' must be called 'race.zip'\n"},
          {archive, "'" + archive + "' is no folder\n"},
          {folder / "links", "'" + link + "' is a link that leads nowhere\n"},
          {linked_folder, "'" + linked_folder + "' is a link that leads nowhere\n"},
          {folder / "chips", "'" + chip + "' is a link that leads nowhere\n"}}) {
        RomFinder finder(games, "");
        const std::string told = errors_of([&] { EXPECT_FALSE(game_load_roms(list, finder, "race")); });
        EXPECT_THAT(told, testing::HasSubstr("'race': " + line));
        // Both sides are true when the hint about the name is absent and not due, so it must
        // appear for the first path and for no other.
        EXPECT_EQ(told.find("must be called") == told.npos, games != folder.path()) << told;
    }
}

TEST(RomSections, AWrongEntryIsTold) {
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "race");
    folder.write("race/ic1", "12345678");
    folder.write("race/ic2", "abcdefgh");
    const std::string chips = R"("data":[{"name":"ic1","size":8},{"name":"ic2","size":8}])";
    // An empty fault marks an entry that is valid and must load without an error line. The text in
    // more holds members of the game itself, pasted in after its list of sections, so it starts
    // with a comma.
    const struct {
        std::string section;
        std::string fault;
        std::string more = {};
    } cases[] = {
        {R"({"name":"a","type":"interleave","amnt":8,)" + chips + "}", ""},
        {R"({"type":"concatenate",)" + chips + "}", R"(section 1: no "name")"},
        {R"({"name":"a","type":"interleave","amnt":3,)" + chips + "}",
         R"(section 1: "amnt" is not 1, 2, 4 or 8)"},
        {R"({"name":"a","type":"interleave",)" + chips + "}", R"(section 1: "amnt" is not 1, 2, 4 or 8)"},
        {R"({"name":"a","type":"stacked",)" + chips + "}",
         R"(section 1: "type" is not "alternative", "concatenate" or "interleave")"},
        {R"({"name":"a","type":"concatenate"})", R"(section 1: "data" is not a list of chips)"},
        {R"({"name":"a","type":"alternative","data":[{"name":"ic1","size":8},{"name":"ic2","size":9}]})",
         "section 1: alternatives of different sizes"},
        {R"({"name":"a","type":"concatenate","data":[{"name":"ic2","size":8},{"name":"ic1","size":8,"crc":"12"}]})",
         R"(section 1: chip 2: "crc" is "12"; it can be 8 hexadecimal digits, as in "0012abcd")"},
        {R"({"name":"eprom","type":"concatenate",)" + chips + "}", "an EPROM is not 4 MB",
         R"(,"rom_board":{"eprom_mb":4})"},
        {R"({"name":"a","type":"concatenate",)" + chips + "}",
         R"("title" is not 1 to 48 printable ASCII characters)", R"(,"title":"")"},
        {"", R"("sections" is not a list of ROM sections)"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.section);
        GameList list;
        // The list accepts even a faulty entry; the fault is told when the game itself is loaded.
        ASSERT_TRUE(load_text(list, list_of(game_row(c.section, c.more))));
        RomFinder finder(folder.path(), "");
        const std::string line = c.fault.empty() ? "" : "ERROR: game 'race': " + c.fault + "\n";
        EXPECT_EQ(
            errors_of([&] { EXPECT_EQ(game_load_roms(list, finder, "race").has_value(), line.empty()); }),
            line);
    }
}

TEST(RomSections, AnotherDumpOfAChipIsToldAndLoaded) {
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "race");
    folder.write("race/ic1", "12345678");
    GameList list;
    ASSERT_TRUE(
        load_text(list, list_of(game_row(section_row("a", R"("concatenate")",
                                                     {R"({"name":"ic1","size":8,"crc":"00000012"})"})))));
    RomFinder finder(folder.path(), "");
    EXPECT_EQ(errors_of([&] { EXPECT_TRUE(game_load_roms(list, finder, "race")); }),
              "ERROR: '" + folder.path() +
                  "/race/ic1': CRC 9AE0DAAF, not MAME's 00000012: another dump of the chip\n");
}

TEST(RomSections, TellsWhatIsLoadedAndWhatIsLeftOut) {
    const TemporaryFolder folder;
    std::filesystem::create_directories(folder / "race");
    folder.write("race/ic1", "12345678");
    GameList list;
    ASSERT_TRUE(load_text(
        list, list_of(game_row(
                  section_row("a", R"("concatenate","optional":true)", {R"({"name":"ic2","size":8})"}) + "," +
                  section_row("b", R"("concatenate")", {R"({"name":"ic1","size":8})"})))));
    // The line about the section left out appears in both passes, the loading lines only after a
    // reset with true.
    for (const bool all : {false, true}) {
        log_once_reset(all);
        RomFinder finder(folder.path(), "");
        testing::internal::CaptureStdout();
        const auto game = game_load_roms(list, finder, "race");
        const std::string left_out = "Section a left out: not found\n";
        EXPECT_EQ(testing::internal::GetCapturedStdout(),
                  all ? "Loading section a, concatenate\n" + left_out + "Loading section b, concatenate\n" +
                            "Loading 8 bytes from '" + folder.path() + "/race/ic1'\n"
                      : left_out);
        ASSERT_TRUE(game);
        EXPECT_EQ(game->roms, (GameRoms{{"b", {'1', '2', '3', '4', '5', '6', '7', '8'}}}));
    }
    // The setting outlasts this test, so it goes back to false for those that run after it.
    log_once_reset(false);
}

// If the game's archive cannot be opened, Ivra prints one error line and reads the chip from the set "board".
// If the archive can be opened but the chip in it is damaged, the game is not loaded.
TEST(RomSections, DamagedArchivesCostALineAndNoGame) {
    const std::string missing = missing_program({"zip", "7z"});
    if (!missing.empty()) GTEST_SKIP() << missing << " is not installed";
    const TemporaryFolder folder;
    const std::string bytes(500, 'c');  // long enough for packers to compress it
    folder.write("ic1", bytes);
    // Both archives store the chip uncompressed, so its bytes can be found and changed in them
    // further down. The copy in board is what the game falls back on.
    ASSERT_TRUE(
        run_in(folder, "mkdir board && cp ic1 board && zip -0 whole.zip ic1 && 7z a -mx=0 whole.7z ic1"));
    GameList list;
    ASSERT_TRUE(load_text(list, list_of(game_row(R"({"name":"a","type":"concatenate","data":[)" +
                                                 chip_row("ic1", bytes, R"(,"set":"board")") + "]}"))));
    // The quote inside trouble closes the path that the error line opens. A named pipe has to be
    // recognised without an ordinary open, which would wait for a writer. The 4 bytes kept from
    // whole.zip are its signature, so that file counts as cut short and not as something else.
    const struct {
        const char* make;
        const char* trouble;
    } cases[] = {
        {"touch race.zip", "race.zip': not a zip or 7z archive"},
        {"mkdir race.zip", "race.zip': not a file"},
        {"mkfifo race.zip", "race.zip': not a file"},
        {"ln -s race.zip race.zip", "race.zip': Too many levels of symbolic links"},
        {"head -c 5000 /dev/zero > race.7z", "race.7z': not a zip or 7z archive"},
        {"head -c 60 whole.zip > race.zip", "race.zip': damaged or cut short"},
        {"head -c 4 whole.zip > race.zip", "race.zip': damaged or cut short"},
        {"head -c 60 whole.7z > race.7z", "race.7z': damaged or cut short"},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(run_in(folder, std::string("rm -rf race.* && ") + c.make));
        RomFinder finder(folder.path(), "");
        EXPECT_EQ(errors_of([&] { EXPECT_TRUE(game_load_roms(list, finder, "race")) << c.make; }),
                  "ERROR: '" + folder.path() + "/" + c.trouble + "\n");
    }
    for (const std::string suffix : {".zip", ".7z"}) {
        std::string archive = folder.read("whole" + suffix);
        // This flips the lowest bit of the first stored byte, turning 'c' (0x63) into 'b' (0x62).
        // The archive's structure stays intact, but the chip no longer matches its recorded CRC.
        archive[archive.find(bytes)] ^= 1;
        folder.write("changed" + suffix, archive);
    }
    // These archives open, but the chip in them is changed, packed with BZip2 or encrypted. The
    // good copy in board is not used then.
    for (const auto& [suffix, make] : {std::pair{"zip", "cp changed.zip race.zip"},
                                       {"7z", "cp changed.7z race.7z"},
                                       {"zip", "7z a -mm=BZip2 race.zip ic1"},
                                       {"zip", "7z a -psecret race.zip ic1"},
                                       {"7z", "7z a -psecret race.7z ic1"}}) {
        ASSERT_TRUE(run_in(folder, std::string("rm -rf race.* && ") + make));
        RomFinder finder(folder.path(), "");
        EXPECT_EQ(errors_of([&] { EXPECT_FALSE(game_load_roms(list, finder, "race")) << make; }),
                  "ERROR: '" + folder.path() + "/race." + suffix +
                      ": ic1': damaged, or not packed as a plain zip or 7z\n");
    }
}

}  // namespace
}  // namespace ivra
