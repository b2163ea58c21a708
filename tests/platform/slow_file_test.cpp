#include "platform/slow_file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/ioctl.h>
#include <sys/stat.h>

#include <thread>

#include "base/temporary_folder.h"
#include "platform/descriptor.h"

namespace ivra {
namespace {

// If the file were locked while a thread waits for the disk, the program could not end.
TEST(SlowFile, IsNotLockedWhileItsDiskKeepsTheReaderWaiting) {
    const TemporaryFolder folder;
    const std::string path = folder / "disk";
    ASSERT_EQ(mkfifo(path.c_str(), 0600), 0);
    const Descriptor disk(open(path.c_str(), O_RDWR | O_CLOEXEC));
    const SlowFile file = open_slow_file(path);
    ASSERT_TRUE(disk.write("a"));
    char read[2] = {};
    std::thread reader([&] { EXPECT_EQ(std::fread(read, 1, sizeof read, file.get()), sizeof read); });
    for (int left = 1; left != 0;) ASSERT_EQ(ioctl(disk.number(), FIONREAD, &left), 0);

    EXPECT_EQ(ftrylockfile(file.get()), 0);
    funlockfile(file.get());
    EXPECT_TRUE(disk.write("b"));
    reader.join();
    EXPECT_EQ(std::string_view(read, sizeof read), "ab");
}

}  // namespace
}  // namespace ivra
