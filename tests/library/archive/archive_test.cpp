/*
 * Makes small zip and 7z files with the command-line tools in a temporary folder, opens them as an
 * Archive and checks what is found and read. The tests share helpers that report why an archive
 * would not open and turn the bytes of one entry into text. Where a tool is not installed, the
 * tests are skipped.
 */
#include "library/archive/archive.h"

#include <sys/resource.h>

#include "base/bytes.h"
#include "base/shell.h"

namespace ivra {
namespace {

std::unique_ptr<Archive> open(const std::string& path) {
    std::string trouble;
    auto archive = Archive::open(path, trouble);
    EXPECT_TRUE(archive) << path << ": " << trouble;
    return archive;
}

std::optional<std::string> read(Archive& archive, size_t entry) {
    // fetch returns a callable, and calling it gives a list of results; the one for this entry is
    // empty if it could not be read.
    const auto bytes = archive.fetch({entry})()[0];
    if (!bytes) return {};
    return std::string(bytes->begin(), bytes->end());
}

class ArchiveTest : public testing::Test {
protected:
    void SetUp() override {
        const std::string missing = missing_program({"zip", "7z"});
        if (!missing.empty()) GTEST_SKIP() << missing << " is not installed";
    }
    const TemporaryFolder folder_;
};

TEST_F(ArchiveTest, EntriesAreFoundByCrcElseByName) {
    std::filesystem::create_directories(folder_ / "Zürich");
    folder_.write("Zürich/IC-😀.a", "chip");
    folder_.write("none", "");
    ASSERT_TRUE(run_in(folder_, "zip -r all.zip Zürich none && 7z a all.7z Zürich none"));
    for (const char* name : {"all.zip", "all.7z"}) {
        const auto archive = open(folder_ / name);
        ASSERT_EQ(archive->entries().size(), 2u) << name;
        // The folder, the hyphen and the case of ASCII letters do not count in the match, but the
        // size does.
        const auto chip = archive->find_entry("ic😀.A", 4, {});
        ASSERT_TRUE(chip) << name;
        EXPECT_EQ(archive->entries()[*chip].name, "Zürich/IC-😀.a");
        const auto crc = archive->entries()[*chip].crc;
        EXPECT_EQ(crc, 0xAA29BCBBu);
        // With a CRC given, the CRC decides and the name does not.
        EXPECT_EQ(archive->find_entry("another", 4, crc), chip);
        EXPECT_FALSE(archive->find_entry("ic😀.a", 4, *crc + 1));
        EXPECT_FALSE(archive->find_entry("ic😀.a", 5, {}));
        EXPECT_EQ(read(*archive, *chip), "chip");
        EXPECT_EQ(read(*archive, 1 - *chip), "");
    }
}

TEST_F(ArchiveTest, A7zFromAPipeHasNoNames) {
    ASSERT_TRUE(run_in(folder_, "echo chip | 7z a -si pipe.7z"));
    const auto archive = open(folder_ / "pipe.7z");
    ASSERT_EQ(archive->entries().size(), 1u);
    EXPECT_EQ(archive->entries()[0].name, "");
    EXPECT_EQ(read(*archive, 0), "chip\n");
}

TEST_F(ArchiveTest, AnEntryTakesNoMemoryThatItHasNoDataFor) {
    folder_.write("chip", std::string(1000, 'x'));
    ASSERT_TRUE(run_in(folder_, "zip chip.zip chip"));
    std::string zip = folder_.read("chip.zip");
    // Offset 24 of this header is the uncompressed size, now almost 4 GB for 1000 bytes of data.
    store_le<uint32_t>(&zip[zip.find("PK\1\2") + 24], 0xFFFFFFF0);  // the size in the list of files
    const auto archive = open(folder_.write("huge.zip", zip));
    ASSERT_EQ(archive->entries()[0].size, 0xFFFFFFF0u);

    const auto megabytes = [] {
        rusage usage;
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss >> 10;
    };
    // ru_maxrss is a peak in kilobytes on Linux, so memory freed again still shows.
    const auto before = megabytes();
    EXPECT_FALSE(read(*archive, 0));
    EXPECT_LT(megabytes() - before, 500);
}

}  // namespace
}  // namespace ivra
