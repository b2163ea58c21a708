/*
 * Checks that state_of and restore_state carry a structure through bytes and back, and that
 * refused bytes change nothing. Part uses the visitor's calls side by side, and its visit_state
 * serves both directions. The tests compare the bytes of two parts instead of their members, so
 * only saved members count in that comparison.
 */
#include "base/state.h"

#include <gtest/gtest.h>

namespace ivra {
namespace {

enum class Mode : uint8_t { Off, On };

struct Slot {
    uint16_t value = 0;
    bool full = false;
    template <class Visitor>
    void visit_state(Visitor& v) {
        v(value, full);
    }
};

struct Part {
    std::array<uint32_t, 3> words{1, 2, 3};
    std::array<bool, 2> flags{true, false};
    std::array<Slot, 2> slots{};
    Mode mode = Mode::On;
    uint8_t head = 1;
    int32_t period = 5;
    std::vector<Slot> queue{{7, true}, {8, false}};
    std::vector<uint16_t> ram{4, 5};
    std::vector<Slot> last{{6, true}};
    uint32_t sum = 6;  // not saved, but computed from `words` after loading
    template <class Visitor>
    void visit_state(Visitor& v) {
        v(words, flags, slots);
        v.range(mode, Mode::Off, Mode::On);
        v.index(head, words.size());
        v.range(period, 1, 10);
        v.gap(2);
        v.list(queue, 4);
        v.memory(ram);
        v.rest(last, 2);
        // Runs only when restored values are kept. While saving, sum stays as it is, even if words
        // has changed.
        if (v.keeps()) sum = words[0] + words[1] + words[2];
    }
};

TEST(State, ComesBackWhole) {
    Part saved;
    // Changes words without updating sum, which stays 6 here and becomes 0xDEADBEEF + 1 + 2 in the
    // loaded part.
    saved.words[2] = 0xDEADBEEF;
    saved.slots[1] = {99, true};
    saved.queue.push_back({9, true});
    saved.ram[1] = 77;
    saved.last.push_back({10, false});
    const auto bytes = state_of(saved);
    EXPECT_EQ(saved.sum, 6u);
    Part loaded;
    ASSERT_TRUE(restore_state(loaded, bytes));
    EXPECT_EQ(state_of(loaded), bytes);
    EXPECT_EQ(loaded.slots[1].value, 99);
    EXPECT_EQ(loaded.queue.size(), 3u);
    EXPECT_EQ(loaded.ram[1], 77);
    EXPECT_EQ(loaded.last.size(), 2u);
    EXPECT_EQ(loaded.sum, 0xDEADBEEF + 3);
}

TEST(State, RefusedStateChangesNothing) {
    Part other;
    // The first saved value differs from a new part's, so a restore that stopped halfway would
    // show.
    other.words[0] = 77;
    const auto sound = state_of(other);
    // Skips 12 bytes of words, 2 of flags and 6 of slots, which gives 20. The head follows at 21,
    // the period at 22 to 25, the gap at 26 and 27, and the queue's length at 28.
    const size_t mode = 12 + 2 + 6;
    struct {
        const char* fault;
        std::vector<uint8_t> bytes;
    } cases[] = {
        {"no such mode", sound},   {"index at the end", sound}, {"period 0", sound}, {"list too long", sound},
        {"one byte short", sound}, {"one byte more", sound},    {"nothing", {}},
    };
    cases[0].bytes[mode] = 2;
    cases[1].bytes[mode + 1] = 3;
    cases[2].bytes[mode + 2] = 0;
    cases[3].bytes[mode + 8] = 5;
    cases[4].bytes.pop_back();
    cases[5].bytes.push_back(0);
    for (const auto& c : cases) {
        Part part;
        const auto before = state_of(part);
        EXPECT_FALSE(restore_state(part, c.bytes)) << c.fault;
        EXPECT_EQ(state_of(part), before) << c.fault;
    }
    // One more than the limit of 2 given to rest.
    other.last.resize(3);
    EXPECT_FALSE(restore_state(other, state_of(other))) << "too many elements at the end";
}

}  // namespace
}  // namespace ivra
