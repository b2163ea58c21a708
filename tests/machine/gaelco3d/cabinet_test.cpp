/*
 * Checks the cabinet's parts one by one: coins and switches, the analog controls, the stick's
 * kick, the wheel's motor and the learned control ranges. These parts keep state from one frame or
 * step to the next, so the order of calls within a test matters. The motor and the ranges also
 * read the game's variables from Ram, which the tests fill in by hand in place of a running
 * program.
 */
#include "machine/gaelco3d/cabinet.h"

#include <gtest/gtest.h>

#include "machine/gaelco3d/learned_ranges.h"
#include "machine/gaelco3d/wheel_motor.h"

namespace ivra::gaelco3d {
namespace {

TEST(Gaelco3dCabinet, HoldsACoinForSixFrames) {
    const Game game;
    Cabinet cabinet(game, *find_kind("gaelco3d"), {}, true);
    const auto frames_with_coin = [&](std::initializer_list<bool> coins) {
        unsigned frames = 0;
        for (const bool coin : coins) {
            cabinet.begin_frame({.coins = {coin, false}});
            frames += cabinet.switches(2);
        }
        // Ten frames without a coin in the first slot let a held coin run out, so the second call
        // starts with nothing held although it uses the same cabinet.
        for (unsigned i = 0; i < 10; ++i) {
            cabinet.begin_frame({.coins = {false, true}});  // the second coin slot is not connected
            frames += cabinet.switches(2);
        }
        return frames;
    };
    EXPECT_EQ(frames_with_coin({true}), 6u);
    // A new coin starts the six frames again instead of adding to them: two frames pass before the
    // second coin, and 2 + 6 = 8.
    EXPECT_EQ(frames_with_coin({true, false, true}), 8u);
}

TEST(Gaelco3dCabinet, HasItsOwnButtonsWhereItsKindReadsThem) {
    const Game game;
    for (const auto& [kind, expected] :
         {std::pair<const char*, std::array<uint16_t, 4>>{"surfplnt", {0, 0, 0xC, 0}},
          {"speedup", {0, 0, 0, 0x300}}}) {
        Cabinet cabinet(game, *find_kind(kind), {}, true);
        // The zeros in the table count as well: neither input may show up in a word where this
        // kind doesn't read it.
        cabinet.begin_frame({.system = CabinetInputs::system_test, .switches = {0x4000, 0}});
        for (unsigned word = 0; word < 4; ++word) EXPECT_EQ(cabinet.switches(word), expected[word]) << kind;
    }
}

TEST(Gaelco3dCabinet, GivesItsAnalogControlsBitByBit) {
    const Game game;
    for (const char* kind : {"gaelco3d", "speedup"}) {
        Cabinet cabinet(game, *find_kind(kind), {}, true);
        cabinet.converter.inputs = {0xA5, 0x3C, 0x81, 0x7E};
        const auto pulse = [&](unsigned output) {
            cabinet.set_output(output, true);
            cabinet.set_output(output, false);
        };
        const auto read = [&] {
            std::array<uint8_t, 4> values{};
            // Output 6 starts a reading and output 5 moves on to the next bit. The bits come
            // highest first, one for each channel at a time, so 0xA5 builds up as 1, 2, 5, 0xA and
            // so on. The first bit is there before output 5 is pulsed, so that pulse comes after
            // the channels are read.
            pulse(6);
            for (unsigned bit = 0; bit < 8; ++bit) {
                for (unsigned channel = 0; channel < 4; ++channel)
                    values[channel] =
                        static_cast<uint8_t>(values[channel] << 1 | (cabinet.analog_bits() >> channel & 1));
                pulse(5);
            }
            return values;
        };
        EXPECT_EQ(read()[0], 0x80) << "as at rest: eight bits later the controls are measured";
        // The std::string makes this compare the text. Two plain pointers would compare addresses.
        const bool has_two = kind == std::string("speedup");
        EXPECT_EQ(read(), (std::array<uint8_t, 4>{0xA5, 0x3C, has_two ? uint8_t{0xFF} : uint8_t{0x81},
                                                  has_two ? uint8_t{0xFF} : uint8_t{0x7E}}));
        cabinet.set_output(0, true);
        EXPECT_EQ(cabinet.outputs()[0], 0x80);
    }
}

TEST(StickKick, TakesItsStrengthFromThePullBefore) {
    StickKick stick;
    const StickKick::Sensors rest = {128, 128, 128};
    stick.step(0, 0.5F);
    // The push shows nothing for two steps. The kick comes with the third step and lasts for
    // three.
    EXPECT_EQ(stick.step(0, -1), rest);
    EXPECT_EQ(stick.step(0, -1), rest);
    const StickKick::Sensors kick = stick.step(0, -1);
    // All three sensors are at 128 when the stick is at rest. The pull adds 0.5 * 120 to the first one. The
    // push adds 127 / 1.2 / sqrt(2) to each of the other two.
    EXPECT_EQ(kick, (StickKick::Sensors{188, 202, 202}));
    EXPECT_EQ(stick.step(0, -1), kick);
    EXPECT_EQ(stick.step(0, -1), kick);
    for (unsigned i = 0; i < 20; ++i) EXPECT_EQ(stick.step(0, -1), rest) << "one kick for a push";
    stick.step(0, -0.1F);

    // The first sensor ends at 128, so neither the old pull of 0.5 nor this weak one counts. At
    // 120 for a full pull, 0.1 would have added 12.
    for (unsigned i = 0; i < 21; ++i) stick.step(0, 0.1F);
    stick.step(1, -0.31F);
    stick.step(1, -0.31F);
    const auto [strength, left, right] = stick.step(1, -0.31F);
    EXPECT_EQ(strength, 128) << "the pull is forgotten";
    EXPECT_EQ(left, 128);
    EXPECT_GT(right, 200);
}

TEST(WheelMotor, TurnsAgainstTheNumberAndShakesByWhatDiffersFromIt) {
    const ForceVariables variables = {
        .factors = {0xFE0000, 0xFE0002}, .on_ground = 0xFE0004, .off_road = 0xFE0006};
    Ram ram;
    ram.write<uint16_t>(variables.on_ground, 1);
    WheelMotor wheel(variables);
    // The 16-bit number goes in as two bytes, the high one with false and the low one with true.
    // The rumble is read after the frame has ended.
    const auto write = [&](int16_t motor) {
        wheel.write(false, static_cast<uint8_t>(motor >> 8), ram);
        wheel.write(true, static_cast<uint8_t>(motor), ram);
        wheel.end_frame();
        return wheel.rumble().value();
    };
    using Motors = std::pair<uint16_t, uint16_t>;
    for (const auto& [motor, force] : {std::pair{0, 0}, {74, -63}, {-75, 63}, {37, -31}}) {
        write(static_cast<int16_t>(motor));
        EXPECT_EQ(wheel.force(), force);
    }

    // A new motor knows nothing of the numbers written above, so the rumble depends on the writes
    // below alone.
    wheel = WheelMotor(variables);
    ram.write<uint16_t>(variables.factors[0], 40);
    ram.write<uint16_t>(variables.factors[1], 16);
    EXPECT_EQ(write(40), (Motors{0, 0})) << "the program's own steady force";
    EXPECT_EQ(write(40 + 5 + 37), (Motors{0, 65535}));
    ram.write<uint8_t>(variables.off_road, 1);
    EXPECT_EQ(write(40 + 5 + 37), (Motors{65535, 49151}));

    wheel = WheelMotor(variables);
    ram.write<uint8_t>(variables.off_road, 0);
    ram.write<uint16_t>(variables.on_ground, 0);
    for (unsigned frame = 0; frame < 30; ++frame) EXPECT_EQ(write(40), (Motors{0, 0}));
    ram.write<uint16_t>(variables.on_ground, 1);
    EXPECT_EQ(write(40).first, 58982) << "half a second in the air";
}

TEST(LearnedRanges, AreGivenBackToTheGameAndGrowWithIt) {
    const RangeRecord record = {.entries = 0xFE3222, .marker = 0xFE32BE};
    // The second pair is upside down, 100 above 50, so it holds no range and must give way to the
    // game's own 30 to 40.
    const ControlRanges saved = {{{10, 200}, {100, 50}, {60, 70}, {5, 6}}};
    LearnedRanges ranges(record);
    EXPECT_EQ(ranges.kept(), nullptr);
    EXPECT_FALSE(control_ranges_from(bytes_of(ControlRanges{{{0, 300}}})));
    ranges.restore(control_ranges_from(bytes_of(saved)).value());

    Ram ram;
    // An entry takes four bytes: the lowest value is at 1, the highest at 2 and the middle at 3.
    const auto set_entry = [&](uint32_t number, uint8_t lowest, uint8_t highest) {
        ram.write<uint8_t>(record.entries + 4 * number + 1, lowest);
        ram.write<uint8_t>(record.entries + 4 * number + 2, highest);
    };
    set_entry(0, 20, 180);
    set_entry(1, 30, 40);
    set_entry(2, 1, 0);
    set_entry(3, 5, 9);
    ranges.end_frame(ram);
    EXPECT_EQ(*ranges.kept(), saved) << "the game has not begun";

    // The two words together make 0x00FEA000. Until that is at the marker, end_frame leaves the
    // kept ranges as they were.
    ram.write<uint16_t>(record.marker, 0x00FE);
    ram.write<uint16_t>(record.marker + 2, 0xA000);
    ranges.end_frame(ram);
    // Each range grows to hold both the saved and the game's values: 10 to 200 with 20 to 180
    // stays 10 to 200, and 5 to 6 with 5 to 9 becomes 5 to 9. The game's third entry, 1 to 0, is
    // upside down, so the saved 60 to 70 stays.
    EXPECT_EQ(*ranges.kept(), (ControlRanges{{{10, 200}, {30, 40}, {60, 70}, {5, 9}}}));
    EXPECT_EQ(ram.read<uint8_t>(record.entries + 1), 10);
    EXPECT_EQ(ram.read<uint8_t>(record.entries + 2), 200);
    // The middle is written along with the new limits: (10 + 200) / 2 = 105.
    EXPECT_EQ(ram.read<uint8_t>(record.entries + 3), 105);
    EXPECT_EQ(ram.read<uint8_t>(record.entries + 7), 0) << "this one was right";
}

}  // namespace
}  // namespace ivra::gaelco3d
