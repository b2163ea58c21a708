/*
 * Feeds a made-up driving board, sound samples and a wheel position to CabinetForces::of(), one
 * call per frame, and checks the wheel's force and each player's rumble. The object remembers
 * earlier calls, so tests of jolts and of growing rumble depend on the number and order of calls.
 */
#include "host/input/cabinet_forces.h"

#include <gtest/gtest.h>

#include "host/input/driving_board.h"
#include "host/input/driving_game.h"

namespace ivra {
namespace {

class ForcefulBoard : public DrivingBoard {
public:
    std::vector<uint8_t> levels;
    std::optional<int> force;
    std::optional<std::pair<uint16_t, uint16_t>> shaking;

    std::span<const uint8_t> output_levels() const override { return levels; }
    // A force set by a test hides the command, so the two can differ.
    std::optional<int> wheel_force() const override { return force ? force : commanded; }
    std::optional<std::pair<uint16_t, uint16_t>> rumble() const override { return shaking; }
};

std::vector<int16_t> tone(int16_t level) {
    return std::vector<int16_t>(100, level);
}

TEST(CabinetForces, WheelTurnsOnlyWhereAMotorDoes) {
    ForcefulBoard board;
    board.force = 20;
    EXPECT_EQ(CabinetForces(driving_game()).of(board, {}, 0).wheel, 20);
    board.commanded = {};
    // The board still reports a force of 20, so the empty result comes from the game having no
    // motor.
    EXPECT_EQ(CabinetForces(Game()).of(board, {}, 0).wheel, std::nullopt);
}

TEST(CabinetForces, ASuddenCommandJoltsUnlessThePlayerTurnsFast) {
    ForcefulBoard board;
    board.force = 0;  // ignored, because only the command to the drive board causes jolts
    const auto jolt = [&](int turned) {
        CabinetForces forces(driving_game());
        // These calls let the command and the wheel settle, so that the next call sees a sudden
        // change.
        for (int i = 0; i < 7; ++i) forces.of(board, {}, 0);
        board.commanded = 30;
        const uint16_t level = forces.of(board, {}, static_cast<uint16_t>(turned)).shaking[0].low;
        board.commanded = 0;
        return level;
    };
    // 26 / 31.5 of 0xffff is about 0xd34c, which is lowered to a multiple of 0x1000.
    EXPECT_EQ(jolt(0), 0xd000);  // a jolt of 26, where 31.5 is full strength
    EXPECT_EQ(jolt(0xffff / 16), 0);
}

TEST(CabinetForces, LowSoundShakesUntilTheGameIsMuted) {
    CabinetForces forces(driving_game());
    ForcefulBoard board;
    EXPECT_EQ(forces.of(board, tone(1000), 0).shaking[0], Rumble()) << "too quiet";
    const uint16_t levels[] = {0x3000, 0x6000, 0x9000, 0xa000};
    // Loud sound adds 0x3000 per call until the limit of 0xa000.
    for (const uint16_t level : levels) EXPECT_EQ(forces.of(board, tone(32767), 0).shaking[0].high, level);
    EXPECT_EQ(forces.of(board, {}, 0).shaking[1], Rumble()) << "the other player sits still";
    board.bits[0] = 0x20;
    EXPECT_EQ(forces.of(board, tone(32767), 0).shaking[0], Rumble());
}

TEST(CabinetForces, MotorsShakeTheirOwnPlayer) {
    CabinetForces forces(driving_game());
    ForcefulBoard board;
    board.bits[0] = 0x50;
    board.levels = {0, 128};
    const CabinetForces::Felt felt = forces.of(board, {}, 0);
    // The two players get different strengths, so a mix-up would show.
    EXPECT_EQ(felt.shaking[0], (Rumble{0x6000, 0x6000}));
    EXPECT_EQ(felt.shaking[1], (Rumble{0xc000, 0xc000}));
}

TEST(CabinetForces, BoardsOwnRumbleIsFeltWhereTheWheelHasAMotor) {
    Game game = driving_game();
    game.drive_board_first_output = 0;
    game.wheel_motor = true;
    CabinetForces forces(game);
    ForcefulBoard board;
    board.commanded = {};
    board.shaking = {0x4fff, 0x1234};
    // Both strengths are lowered to multiples of 0x1000.
    EXPECT_EQ(forces.of(board, {}, 0).shaking[0], (Rumble{0x4000, 0x1000}));
}

}  // namespace
}  // namespace ivra
