/*
 * Checks the bytes that StateFile writes and what it accepts when reading them back. Machine
 * stands in for a saved program: its list_state names the items in file order and serves both
 * saving and restoring. Tests build files by hand from header and item, or damage a saved one, and
 * then load them. A refused load must leave the machine as it was, and captured standard error
 * tells refusals with a message from silent ones.
 */
#include "base/state_file.h"

#include "base/checksum.h"
#include "base/temporary_folder.h"

namespace ivra {
namespace {

// 20 bytes of text and 12 zero bytes, so the first item starts at byte 32.
const std::string header = std::string("ivra state 00000010\n") + std::string(12, '\0');
const std::string size_line = "ERROR: state: item of another size, made by another build?\n";
const std::string values_line = "ERROR: state: item with values that no machine has\n";

struct Timer {
    uint16_t count = 0;
    uint8_t mode = 0;
    template <class Visitor>
    void visit_state(Visitor& v) {
        v(count);
        // Accepts 0 to 3. A saved mode of 4 makes the whole state refused.
        v.index(mode, 4);
    }
};

const std::vector<uint8_t> two_bytes{1, 2};

struct Machine {
    std::string game = "ringer";
    std::vector<uint8_t> ram = two_bytes;
    uint16_t time = 100;
    Timer timer{90, 3};
    int finished = 0;

    // The chain stops at the first refused item, so finish runs only after all of them have
    // passed.
    bool list_state(StateFile& state) {
        uint16_t saved_time = 0;
        return state.of_game(game) && state.part(ram) && state.part(time, [&] {
            // Copies the time being checked, because the timer's check cannot rely on the member.
            // With a saved time of 7, a count of 8 is refused although a new machine's own time is
            // 100.
            saved_time = time;
            return true;
        }) && state.part(timer, [&] {
            return timer.count <= saved_time;
        }) && finish(state);
    }
    bool finish(StateFile& state) {
        // Adds 1 only in a pass that keeps the values. Saving and refused loads leave the count at
        // 0.
        finished += state.keeps();
        return true;
    }
    bool load(const std::string& path) {
        auto state = StateFile::load(path);
        return state && state->restore([&] { return list_state(*state); });
    }
    // Compares finished too, so a refused load that still reached the keeping pass is noticed. The
    // game's name is not compared.
    bool operator==(const Machine& other) const {
        return ram == other.ram && time == other.time && timer.count == other.timer.count &&
               timer.mode == other.timer.mode && finished == other.finished;
    }
};

// Puts a four-byte length, low byte first, before the payload. Only the lowest byte is filled in,
// so payloads must stay below 256 bytes. A payload of 90, 0, 3 becomes 3, 0, 0, 0, 90, 0, 3.
std::string item(const std::string& payload) {
    return std::string{static_cast<char>(payload.size()), 0, 0, 0} + payload;
}
const std::string name_item = item("ringer" + std::string(26, '\0'));

TEST(StateFile, HoldsItemsInOrder) {
    const TemporaryFolder folder;
    Machine saved;
    StateFile state;
    EXPECT_EQ(state.peek_item_size(), 0u);
    EXPECT_FALSE(state.skip_item());
    ASSERT_TRUE(saved.list_state(state) && state.save(folder / "state"));
    const std::string content = header + name_item + item("\1\2") + item({100, 0}) + item({90, 0, 3});
    const std::string whole = folder.read("state");
    EXPECT_EQ(whole.substr(0, content.size()), content);
    // The file ends with a checksum item: its length of 12, its name in 8 bytes and a 4-byte
    // value. Only the first 12 of these 16 bytes are compared.
    EXPECT_EQ(whole.substr(content.size(), 12), item("checksum....").substr(0, 12));

    // Starts with other values than the saved machine, but with two bytes of memory, since another
    // size would be refused.
    Machine loaded{.ram = {0, 0}, .time = 5, .timer = {}};
    ASSERT_TRUE(loaded.load(folder / "state"));
    EXPECT_EQ(loaded.finished, 1);
    loaded.finished = 0;
    EXPECT_EQ(loaded, saved);
}

TEST(StateFile, IsTakenOverWholeOrNotAtAll) {
    const TemporaryFolder folder;
    const std::string ram = item("\7\7"), time = item({7, 0}), timer = item({7, 0, 0});
    const struct {
        const char* fault;
        std::string items, line;
    } cases[] = {
        {"another game", item("ringers" + std::string(25, '\0')) + ram + time + timer, ""},
        {"no name", "", size_line},
        {"memory of another size", name_item + item("\7\7\7") + time + timer, size_line},
        {"last item missing", name_item + ram + time, size_line},
        {"half a length", name_item + ram + time + timer.substr(0, 2), size_line},
        {"cut off", name_item + ram + time + timer.substr(0, 6), size_line},
        {"no such mode", name_item + ram + time + item({7, 0, 4}), values_line},
        {"a timer ahead of the time", name_item + ram + time + item({8, 0, 0}), ""},
    };
    // Shared by all cases, so a change left behind by one refusal also fails the later ones.
    Machine machine;
    for (const auto& c : cases) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(machine.load(folder.write("state", header + c.items))) << c.fault;
        EXPECT_EQ(testing::internal::GetCapturedStderr(), c.line) << c.fault;
        EXPECT_EQ(machine, Machine()) << c.fault;
    }
    // A state without a checksum is accepted, and a count equal to the time passes the timer's
    // check.
    EXPECT_TRUE(machine.load(folder.write("state", header + name_item + ram + time + timer)));
    EXPECT_EQ(machine.timer.count, 7);
}

TEST(StateFile, IsRefusedWhereASingleBitIsWrong) {
    const TemporaryFolder folder;
    Machine saved;
    StateFile state;
    ASSERT_TRUE(saved.list_state(state) && state.save(folder / "state"));
    const std::string whole = folder.read("state");
    // The file has 103 bytes. Damage at 32 to 86 or 99 to 102 must be refused, while damage at 87
    // to 98 hides the checksum. At 86 the mode 3 becomes 7, yet the message is about damage, so
    // the checksum is tested before the values.
    for (size_t i = header.size(); i < whole.size(); ++i) {
        std::string damaged = whole;
        damaged[i] ^= 4;
        Machine machine{.ram = {7, 7}};
        const Machine before = machine;
        testing::internal::CaptureStderr();
        // Damage to the checksum's own name or length is not noticed. The state then looks like an old state,
        // which had no checksum.
        const bool has_mark = i < whole.size() - 16 || i >= whole.size() - 4;
        EXPECT_EQ(machine.load(folder.write("damaged", damaged)), !has_mark) << i;
        EXPECT_EQ(testing::internal::GetCapturedStderr(),
                  has_mark ? "ERROR: state: the file is damaged\n" : "");
        EXPECT_TRUE(!has_mark || machine == before) << i;
    }
}

TEST(Checksum, IsTheUsualOne) {
    const std::string_view digits = "123456789";
    // The well-known check value of CRC-32C for these nine digits.
    EXPECT_EQ(crc32c({reinterpret_cast<const uint8_t*>(digits.data()), digits.size()}), 0xE3069283u);
}

TEST(StateFile, NamesItsGame) {
    const TemporaryFolder folder;
    StateFile saved;
    // The name is cut to 31 characters plus a zero byte to fit its 32-byte item. A name is cut
    // before it is compared too, so 35 letters match these 40.
    ASSERT_TRUE(saved.of_game(std::string(40, 'x')) && saved.save(folder / "state"));
    auto state = StateFile::load(folder / "state");
    ASSERT_TRUE(state);
    EXPECT_EQ(state->peek_item_size(), 32u);
    EXPECT_TRUE(state->of_game(std::string(35, 'x')));
    // The checksum item does not count as a next item.
    EXPECT_EQ(state->peek_item_size(), 0u);
    state = StateFile::load(folder / "state");
    EXPECT_FALSE(state->of_game("xx"));
    EXPECT_EQ(state->game(), std::string(31, 'x'));
    state = StateFile::load(folder / "state");
    EXPECT_TRUE(state->skip_item());
    EXPECT_FALSE(state->skip_item());
}

TEST(StateFile, RefusesOtherFormats) {
    const TemporaryFolder folder;
    // In turn: an empty file, a header one byte short, another format number, and a last header
    // byte that is not zero.
    const std::string cases[] = {"", header.substr(0, 31), "ivra state 00000011\n" + header.substr(20),
                                 header.substr(0, 31) + "\1"};
    for (const std::string& text : cases) EXPECT_FALSE(StateFile::load(folder.write("state", text)));
    EXPECT_FALSE(StateFile::load(folder.path()));
    EXPECT_TRUE(StateFile::load(folder.write("state", header)));
}

TEST(StateFile, TellsThatItCannotBeSaved) {
    const TemporaryFolder folder;
    // A path below a regular file fails for every user, even one whom file permissions do not
    // stop.
    const std::string path = folder.write("file", "") + "/state";
    testing::internal::CaptureStderr();
    EXPECT_FALSE(StateFile().save(path));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "ERROR: save state: cannot write '" + path + "'\nERROR: save state: Not a directory\n");
}

}  // namespace
}  // namespace ivra
