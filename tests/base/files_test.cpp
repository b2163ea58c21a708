#include "base/files.h"

#include "base/temporary_folder.h"

namespace ivra {
namespace {

std::vector<uint8_t> bytes_of(std::string_view text) {
    return {text.begin(), text.end()};
}

TEST(Files, ReplacedFileComesBackWhole) {
    const TemporaryFolder folder;
    const std::string path = folder / "new/folder/file";
    for (const auto& bytes : {std::vector<uint8_t>(200'000, 0xA5), bytes_of("short"), bytes_of("")}) {
        ASSERT_TRUE(write_file_replacing(path, bytes));
        EXPECT_EQ(read_file(path), bytes);
    }
    EXPECT_FALSE(std::filesystem::exists(path + ".new"));
}

TEST(Files, ReplacingFollowsALink) {
    const TemporaryFolder folder;
    folder.write("real", "old");
    std::filesystem::create_symlink("real", folder / "link");
    ASSERT_TRUE(write_file_replacing(folder / "link", bytes_of("new")));
    EXPECT_EQ(folder.read("real"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
}

TEST(Files, FailedReplacementLeavesEverythingAsItWas) {
    const TemporaryFolder folder;
    folder.write("kept", "old");
    std::filesystem::create_directory(folder / "kept.new");
    std::filesystem::create_directory(folder / "folder");
    for (const char* name : {"kept", "folder", "kept/below a file"}) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(write_file_replacing(folder / name, bytes_of("new")));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "ERROR: cannot write '" + (folder / name) + "'\n");
    }
    EXPECT_EQ(folder.read("kept"), "old");
    EXPECT_EQ(folder.entries(), 3u);
}

TEST(Files, NothingToReadInFoldersAndEndlessDevices) {
    const TemporaryFolder folder;
    for (const std::string& path : {folder.path(), folder / "missing", std::string("/dev/zero")}) {
        EXPECT_EQ(read_file(path), std::nullopt) << path;
    }
}

TEST(Files, FixedSizeIsExact) {
    const TemporaryFolder folder;
    for (const size_t size : {0, 63, 64, 65, 1000}) {
        const std::string path = folder.write("eeprom", std::string(size, 'e'));
        testing::internal::CaptureStderr();
        EXPECT_EQ(load_fixed_size_file(path, 64).has_value(), size == 64) << size;
        EXPECT_EQ(testing::internal::GetCapturedStderr(),
                  size == 64 ? "" : "ERROR: '" + path + "' is not 64 bytes long: not loaded\n");
    }
}

}  // namespace
}  // namespace ivra
