#include "host/run/shaking_sound.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "host/run/test_board.h"

namespace ivra {
namespace {

// The second sound board of this cabinet is meant to shake the seat, but is not connected to anything.
Game game_with_unwired_board() {
    Game game;
    game.optional_vibration = true;
    game.cabinet = "deluxe";
    game.sound_parts.resize(1);
    game.sound_parts[0].part = SoundPartKind::Unwired;
    game.sound_parts[0].is_optional = true;
    game.sound_parts[0].cabinet = game.cabinet;
    return game;
}

// Plays a one-second tone on both channels. Returns the loudest sample in the second half of the shaking
// sound.
int peak_of_tone(ShakingSound& shaking, double frequency, uint32_t rate) {
    TestBoard board;
    int peak = 0;
    for (int frame = 0, sample = 0; frame < 60; ++frame) {
        for (size_t i = 0; i < board.samples[0].size(); i += 2, ++sample) {
            const double phase = 2 * std::numbers::pi * frequency * sample / rate;
            board.samples[0][i] = board.samples[0][i + 1] = static_cast<int16_t>(10000 * std::sin(phase));
        }
        for (const int16_t level : shaking.of(board))
            if (frame >= 30) peak = std::max<int>(peak, level);
    }
    return peak;
}

TEST(ShakingSound, LowNotesOfTheMainSoundWhereTheSecondBoardDrivesNothing) {
    const struct {
        double frequency;
        int least, most;
    } cases[] = {{30, 9900, 10000}, {120, 7000, 7150}, {1200, 50, 110}};
    for (const auto& [frequency, least, most] : cases) {
        for (const uint32_t rate : {32000, 44100}) {
            ShakingSound shaking(game_with_unwired_board(), rate);
            const int peak = peak_of_tone(shaking, frequency, rate);
            EXPECT_GE(peak, least) << frequency << " Hz at " << rate;
            EXPECT_LE(peak, most) << frequency << " Hz at " << rate;
        }
    }
}

TEST(ShakingSound, OtherwiseTheSecondBoardsOwn) {
    TestBoard board;
    board.samples[1].assign(4, 77);
    Game other_cabinet = game_with_unwired_board();
    other_cabinet.cabinet = "standard";
    for (const Game& game : {Game(), other_cabinet})
        EXPECT_EQ(ShakingSound(game, 44100).of(board), board.samples[1]);
}

}  // namespace
}  // namespace ivra
