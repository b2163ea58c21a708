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
    template <class Visitor>
    void visit_state(Visitor& v) {
        v(words, flags, slots, mode);
        v.index(head, words.size());
        v.range(period, 1, 10);
        v.gap(2);
        v.list(queue, 4);
    }
};

TEST(State, ComesBackWhole) {
    Part saved;
    saved.words[2] = 0xDEADBEEF;
    saved.slots[1] = {99, true};
    saved.queue.push_back({9, true});
    const auto bytes = state_of(saved);
    Part loaded;
    ASSERT_TRUE(restore_state(loaded, bytes));
    EXPECT_EQ(state_of(loaded), bytes);
    EXPECT_EQ(loaded.slots[1].value, 99);
    EXPECT_EQ(loaded.queue.size(), 3u);
}

TEST(State, RefusedStateChangesNothing) {
    Part other;
    other.words[0] = 77;
    const auto sound = state_of(other);
    const size_t head = 12 + 2 + 6 + 1;
    struct {
        const char* fault;
        std::vector<uint8_t> bytes;
    } cases[] = {
        {"index at the end", sound}, {"period 0", sound},      {"list too long", sound},
        {"one byte short", sound},   {"one byte more", sound}, {"nothing", {}},
    };
    cases[0].bytes[head] = 3;
    cases[1].bytes[head + 1] = 0;
    cases[2].bytes[head + 7] = 5;
    cases[3].bytes.pop_back();
    cases[4].bytes.push_back(0);
    for (const auto& c : cases) {
        Part part;
        const auto before = state_of(part);
        EXPECT_FALSE(restore_state(part, c.bytes)) << c.fault;
        EXPECT_EQ(state_of(part), before) << c.fault;
    }
}

}  // namespace
}  // namespace ivra
