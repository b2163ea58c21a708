/*
 * Checks that files are read whole and replaced as a whole, on a real file system in temporary
 * folders. The tests replace files through write_file_replacing() and then look at the result from
 * outside, through contents, links, permissions and the number of entries, so that a leftover
 * temporary file would be noticed as well. Failures come from real obstacles such as a size limit,
 * a write protection or a loop of links, and their messages are compared word for word.
 */
#include "base/files.h"

#include <sys/stat.h>

#include <optional>
#include <utility>

#include "base/at_once.h"
#include "base/size_limit.h"
#include "base/temporary_folder.h"

namespace ivra {
namespace {

std::vector<uint8_t> bytes_of(std::string_view text) {
    return {text.begin(), text.end()};
}

TEST(Files, ReplacedFileComesBackWhole) {
    const TemporaryFolder folder;
    const std::string path = folder / "new/folder/file";
    // The contents get shorter each time, down to nothing, so bytes left over from a longer
    // predecessor would show. The first round also has to create both folders.
    for (const auto& bytes : {std::vector<uint8_t>(200'000, 0xA5), bytes_of("short"), bytes_of("")}) {
        ASSERT_TRUE(write_file_replacing(path, bytes));
        EXPECT_EQ(read_file(path), bytes);
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder / "new/folder"), {}), 1);
}

TEST(Files, WritersAtOnceLeaveTheWholeFileOfOne) {
    const TemporaryFolder folder;
    at_once(8, [&](int writer) {
        // Length and value both depend on the writer: writer 3 writes 40,000 bytes of value 3. A
        // mixture of two writers would therefore not fit its own first byte.
        const std::vector<uint8_t> bytes(10'000u * static_cast<unsigned>(writer + 1),
                                         static_cast<uint8_t>(writer));
        bool written = true;
        for (int i = 0; i < 20; ++i) written &= write_file_replacing(folder / "file", bytes);
        return written;
    });
    const auto bytes = read_file(folder / "file");
    ASSERT_TRUE(bytes && !bytes->empty());
    EXPECT_EQ(bytes, std::vector<uint8_t>(10'000u * (bytes->front() + 1u), bytes->front()));
    EXPECT_EQ(folder.entries(), 1u);
}

TEST(Files, ReplacingFollowsALinkThatMayLeadToNothingYet) {
    const TemporaryFolder folder;
    // link leads to between, and between to real, which does not exist until the first round has
    // written it. The second round replaces an existing file through the same chain.
    std::filesystem::create_symlink("real", folder / "between");
    std::filesystem::create_symlink("between", folder / "link");
    for (const char* text : {"first", "second"}) {
        ASSERT_TRUE(write_file_replacing(folder / "link", bytes_of(text)));
        EXPECT_EQ(folder.read("real"), text);
        EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));
        EXPECT_TRUE(std::filesystem::is_symlink(folder / "between"));
    }
}

TEST(Files, ReplacedFileKeepsItsPermissions) {
    using std::filesystem::perms;
    const TemporaryFolder folder;
    // 0664 has a write bit for the group, which the common umask 022 would take from a newly
    // created file.
    for (const perms permissions : {perms(0600), perms(0664), perms(0755)}) {
        const std::string path = folder.write("file", "old");
        std::filesystem::permissions(path, permissions);
        ASSERT_TRUE(write_file_replacing(path, bytes_of("new")));
        EXPECT_EQ(std::filesystem::status(path).permissions(), permissions);
    }
}

TEST(Files, FailedReplacementLeavesEverythingAsItWas) {
    const TemporaryFolder folder;
    folder.write("kept", "old");
    folder.write("protected", "old");
    std::filesystem::permissions(folder / "protected", std::filesystem::perms(0444));
    std::filesystem::create_directory(folder / "folder");
    std::filesystem::create_symlink("loop", folder / "loop");
    std::optional<SizeLimit> disk(std::in_place, 1000);  // full after 1000 bytes
    const std::vector<uint8_t> bytes(1001);
    std::string told, expected;
    for (const auto& [name, reason] : {std::pair{"kept", "File too large"},
                                       {"protected", "Permission denied"},
                                       {"folder", "Permission denied"},
                                       {"loop", "Too many levels of symbolic links"},
                                       {"kept/below a file", "Not a directory"}}) {
        testing::internal::CaptureStderr();
        // Names that begin with 'k' get 1001 bytes, one more than the limit. The others get 3
        // bytes, which would fit, so their failures have another reason. "kept/below a file" fails
        // at its path already.
        EXPECT_FALSE(write_file_replacing(folder / name, std::span(bytes).first(*name == 'k' ? 1001 : 3)));
        told += testing::internal::GetCapturedStderr();
        expected += "ERROR: cannot write '" + (folder / name) + "'\nthe reason: " + reason + "\n";
    }
    disk.reset();
    EXPECT_EQ(told, expected);
    EXPECT_EQ(folder.read("kept") + folder.read("protected"), "oldold");
    // These are kept, protected, folder and loop.
    EXPECT_EQ(folder.entries(), 4u);
}

TEST(Files, NothingToReadInFoldersPipesAndEndlessDevices) {
    const TemporaryFolder folder;
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    // Opening a pipe without a writer blocks and /dev/zero has no end, so reading either like a
    // plain file would hang the test.
    for (const std::string& path :
         {folder.path(), folder / "missing", folder / "pipe", std::string("/dev/zero")}) {
        EXPECT_EQ(read_file(path), std::nullopt) << path;
    }
}

}  // namespace
}  // namespace ivra
