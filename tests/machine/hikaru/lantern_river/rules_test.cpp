// Tests the rules of the game Lantern River, on a straight river. The game's code runs directly on this
// computer, without an emulated board.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

extern "C" {
#include "guest/hikaru/game.h"
#include "guest/hikaru/name_entry.h"

// These definitions have C linkage, as the game's C code expects. The middle of the river is 0 at
// every point, which makes it straight, and sound effects are ignored.
float river_middle(float) {
    return 0;
}
void play_effect(uint32_t, uint32_t) {}
}

namespace {

constexpr int second = 60;

struct Ride {
    Ride() {
        begin_game(&game);
        // Must follow `begin_game`, which sets up the whole game. Both limits lie far beyond any
        // distance that these rides reach.
        game.planned_to = game.next_gate = 1e6f;  // the river is empty
    }
    void go_on(float wheel, bool paddle) {
        // Starts from zero, so that all other controls are at rest.
        Controls controls = {};
        controls.wheel = wheel;
        controls.paddle = paddle;
        play_moment(&game, &controls, false);
    }

    Game game;
};

// Tapping twice a second, or faster, is as good as holding the button.
TEST(LanternRiverRules, TapsRowAsAHeldButtonDoes) {
    const auto way_after = [](auto paddles) {
        Ride ride;
        for (int moment = 0; moment < 10 * second; ++moment) ride.go_on(0, paddles(moment));
        return ride.game.scene.way;
    };
    const float drifted = way_after([](int) { return false; });
    const float held = way_after([](int) { return true; });
    EXPECT_GT(held, drifted * 1.3f);
    for (int from_tap_to_tap = 4; from_tap_to_tap <= second / 2; ++from_tap_to_tap) {
        // Each tap is held for 2 moments. At the slowest rate, the button is down in moments 0, 1,
        // 30, 31 and so on, and the boat must still get as far as with a held button.
        const auto is_held = [&](int moment) { return moment % from_tap_to_tap < 2; };
        EXPECT_NEAR(way_after(is_held), held, 0.01f) << "a tap every " << from_tap_to_tap << " moments";
    }
}

TEST(LanternRiverRules, PushDuringAStrokeCausesOneMore) {
    // A push during a stroke is remembered, but only once: the last case has three of them and
    // still gets one extra stroke. In the second case, the button is released before moment 30, so
    // the long push counts as one. In the fourth, the push lasts beyond the end of the first
    // stroke and must not count twice.
    const struct {
        std::vector<std::array<int, 2>> pushes;  // the moment when each push begins, and how long it lasts
        int strokes;                             // a stroke lasts 30 moments
    } cases[] = {
        {{{0, 1}}, 1},
        {{{0, 28}}, 1},
        {{{0, 5}, {15, 5}}, 2},
        {{{0, 5}, {25, 10}}, 2},
        {{{0, 2}, {5, 2}, {10, 2}, {15, 2}}, 2},
    };
    const auto strokes_after = [](const auto& pushes, float candle) {
        Ride ride;
        ride.game.candle = candle;
        int strokes = 0;
        for (int moment = 0; moment < 3 * second; ++moment) {
            const bool rests = ride.game.scene.stroke <= 0;
            ride.go_on(0, std::ranges::any_of(pushes, [&](const auto& push) {
                           return moment >= push[0] && moment < push[0] + push[1];
                       }));
            // Counts the moments in which a resting oar begins a stroke. The 180 moments have room
            // for six strokes, so surplus ones would be noticed.
            strokes += rests && ride.game.scene.stroke > 0;
        }
        return strokes;
    };
    for (const auto& [pushes, strokes] : cases)
        EXPECT_EQ(strokes_after(pushes, FullCandle), strokes) << testing::PrintToString(pushes);
    // The candle loses 1 per second, so 0.4 lasts 24 moments. The second push at moment 15 is
    // still in time, but its stroke would begin at about moment 30, when the candle is out.
    EXPECT_EQ(strokes_after(cases[2].pushes, 0.4f), 1) << "rows on after the candle has burnt down";
}

// Points along the hull from bow to stern, each with half of the hull's width at that point.
constexpr std::array<std::array<float, 2>, 6> hull = {
    {{2, 0}, {1.5f, 0.34f}, {0.6f, 0.6f}, {-0.6f, 0.62f}, {-1.4f, 0.45f}, {-1.9f, 0}}};

// Turns each point of the hull by the boat's heading, moves it to the boat's place and measures
// the distance to the middle of the rock. With heading 0 and the boat at 26.5, the bow is at 28.5,
// so a rock straight ahead at 30 is 1.5 away.
float nearest_to_hull(const Scene& boat, const Thing& rock) {
    float nearest = 100;
    for (const auto& [along, width] : hull) {
        for (const float across : {-width, width}) {
            const float c = std::cos(boat.heading), s = std::sin(boat.heading);
            nearest = std::min(nearest, std::hypot(boat.way + along * c - across * s - rock.way,
                                                   boat.aside + along * s + across * c - rock.aside));
        }
    }
    return nearest;
}

TEST(LanternRiverRules, BoatSlidesAlongARockAndPaysOnce) {
    for (const float aside : {-1.2f, -0.5f, 0.0f, 0.1f, 1.0f}) {
        for (const float wheel : {-1.0f, 0.0f, 1.0f}) {
            SCOPED_TRACE(testing::Message() << "rock at " << aside << ", wheel at " << wheel);
            Ride ride;
            // A reference, so it follows the boat as the ride goes on.
            const Scene& boat = ride.game.scene;
            Thing& rock = ride.game.things[0];
            rock = {FloatingRock, 30, aside, 0};
            float nearest = 100;
            int moments = 0;
            for (; boat.way < 34 && moments < 10 * second; ++moments) {
                // The wheel stays at 0 until the rock has been touched. Otherwise the boat could
                // steer around it, and the test would check nothing.
                ride.go_on(rock.gone > 0 ? wheel : 0, false);
                nearest = std::min(nearest, nearest_to_hull(boat, rock));
            }
            EXPECT_LT(moments, 5 * second) << "the rock holds the boat";
            EXPECT_GT(nearest, 1.1f) << "the boat is in the rock";
            EXPECT_LT(nearest, 1.5f) << "they never touched";
            const float burnt = static_cast<float>(moments) / second;
            // The candle burns down by 1 per second, and the rock costs 3 more. If the boat paid
            // twice, the sum would be 6 below the full candle and miss the tolerance.
            EXPECT_NEAR(ride.game.candle + burnt, int{FullCandle} - 3, 0.1f);
        }
    }
}

// The page for entering a name. A held key turns the wheel gradually, as in Ivra.
struct NamePage {
    void go_on(int moments, int key = 0, bool button = false) {
        for (; moments > 0; --moments) {
            // The wheel moves towards the key by at most 1/8 per moment, so it needs 8 moments
            // from rest to the end and as many back.
            wheel += std::clamp(static_cast<float>(key) - wheel, -0.125f, 0.125f);
            choose_letter(&entry, wheel, button);
        }
    }
    std::string name() const { return entry.made.name; }

    NameEntry entry = begin_name(1000);
    float wheel = 0;
};

TEST(LanternRiverRules, PushMovesOneLetterAndAHeldKeyRepeats) {
    const struct {
        int times, held, released;  // `held` and `released` are in frames
        int key;
        const char* name;
    } pushes[] = {
        {3, 1, 10, 1, "DAA"},  {3, 3, 5, 1, "DAA"},   {5, 6, 4, 1, "FAA"},   {2, 8, 8, -1, "YAA"},
        {1, 19, 10, 1, "BAA"}, {1, 23, 10, 1, "CAA"}, {1, 63, 10, 1, "EAA"},
    };
    for (const auto& [times, held, released, key, name] : pushes) {
        NamePage page;
        // The page needs a moment with everything at rest, because controls that are held from its
        // beginning choose nothing, as the next test shows.
        page.go_on(1);
        for (int i = 0; i < times; ++i) {
            page.go_on(held, key);
            page.go_on(released);
        }
        EXPECT_EQ(page.name(), name) << times << " times " << held << " pictures";
    }
}

TEST(LanternRiverRules, WhoStillPlaysWhenThePageAppearsChoosesNothing) {
    NamePage page;
    page.wheel = 1;
    page.go_on(second, 1, true);
    EXPECT_EQ(page.entry.letter, 0);
    EXPECT_EQ(page.name(), "AAA");
    // The wheel needs 8 of these 10 moments to return from 1 to 0. After that, half a turn moves
    // one letter, and the button confirms it.
    page.go_on(10);
    page.go_on(4, 1);
    page.go_on(1, 0, true);
    EXPECT_EQ(page.entry.letter, 1);
    EXPECT_EQ(page.name(), "BAA");
}

}  // namespace
