#include "base/state_file.h"

#include "base/temporary_folder.h"

namespace ivra {
namespace {

using Bytes = std::vector<uint8_t>;
const std::string header = std::string("ivra state 00000010\n") + std::string(12, '\0');

struct Timer {
    uint16_t count = 0;
    uint8_t mode = 0;
    template <class Visitor>
    void visit_state(Visitor& v) {
        v(count);
        v.index(mode, 4);
    }
};

TEST(StateFile, ItemsComeBackInOrder) {
    const TemporaryFolder folder;
    Timer timer{0x1234, 3};
    StateFile saved;
    ASSERT_TRUE(saved.write_item(Bytes{1, 2}) && saved.write_item({}) && saved.write_item(Bytes{3}));
    ASSERT_TRUE(saved.part(timer));
    EXPECT_FALSE(saved.skip_item());
    ASSERT_TRUE(saved.save(folder / "state"));
    const std::string items(
        "\2\0\0\0\1\2"
        "\0\0\0\0"
        "\1\0\0\0\3"
        "\3\0\0\0\x34\x12\3",
        22);
    EXPECT_EQ(folder.read("state"), header + items);

    auto loaded = StateFile::load(folder / "state");
    ASSERT_TRUE(loaded);
    Bytes two(2);
    EXPECT_EQ(loaded->peek_item_size(), 2u);
    ASSERT_TRUE(loaded->read_item(two) && loaded->read_item({}) && loaded->skip_item());
    EXPECT_EQ(two, (Bytes{1, 2}));
    timer = {};
    ASSERT_TRUE(loaded->part(timer));
    EXPECT_EQ(timer.count, 0x1234);
    EXPECT_EQ(loaded->peek_item_size(), 0u);
    EXPECT_FALSE(loaded->write_item(two));
}

TEST(StateFile, RefusesOtherFormats) {
    const TemporaryFolder folder;
    const std::string cases[] = {"", header.substr(0, 31), "ivra state 00000011\n" + header.substr(20),
                                 header.substr(0, 31) + "\1"};
    for (const std::string& text : cases) EXPECT_FALSE(StateFile::load(folder.write("state", text)));
    EXPECT_FALSE(StateFile::load(folder.path()));
    EXPECT_TRUE(StateFile::load(folder.write("state", header)));
}

TEST(StateFile, RefusesBrokenItems) {
    const TemporaryFolder folder;
    const struct {
        const char* fault;
        std::string item;
    } cases[] = {{"no item", ""},
                 {"half a length", std::string("\3\0", 2)},
                 {"too short", std::string("\3\0\0\0\1\2", 6)},
                 {"another size", std::string("\2\0\0\0\1\2", 6)}};
    for (const auto& c : cases) {
        const std::string path = folder.write("state", header + c.item);
        Bytes bytes(3, 9);
        Timer timer;
        testing::internal::CaptureStderr();
        EXPECT_FALSE(StateFile::load(path)->read_item(bytes)) << c.fault;
        EXPECT_EQ(testing::internal::GetCapturedStderr(),
                  "ERROR: state: item of another size, made by another build?\n");
        EXPECT_EQ(bytes, Bytes(3, 9)) << c.fault;
        testing::internal::CaptureStderr();
        EXPECT_FALSE(StateFile::load(path)->part(timer)) << c.fault;
        testing::internal::GetCapturedStderr();
        EXPECT_EQ(StateFile::load(path)->skip_item(), c.fault == std::string("another size")) << c.fault;
    }
}

TEST(StateFile, FailedSaveKeepsTheOldState) {
    const TemporaryFolder folder;
    folder.write("state", "old");
    std::filesystem::create_directory(folder / "state.new");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(StateFile().save(folder / "state"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: save state: cannot write '" + (folder / "state") + "'\n");
    EXPECT_EQ(folder.read("state"), "old");
}

}  // namespace
}  // namespace ivra
