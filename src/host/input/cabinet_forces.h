// Works out how hard the cabinet's motor turns the wheel, and how hard the seat and the panel shake. This
// does not depend on the player's own devices.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "host/input/devices/pad.h"
#include "library/game.h"
#include "machine/board.h"

namespace ivra {

class CabinetForces {
public:
    static constexpr int full_force = 63;

    struct Felt {
        std::optional<int> wheel;         // from -full_force to full_force; empty if the wheel has no motor
        std::array<Rumble, 2> shaking{};  // for each player's pad
    };

    explicit CabinetForces(const Game& game);

    // Call this after each frame. `steering` is the position of the cabinet's wheel.
    Felt of(const Board& board, std::span<const int16_t> shaking_sound, uint16_t steering);

private:
    uint16_t sound_level(const Board& board, std::span<const int16_t> sound);
    double steering_speed(uint16_t steering);
    uint16_t jolt_level(int force, bool is_boards_own, double speed);
    uint16_t output_level_of(const Board& board, uint8_t player) const;

    const std::vector<GameOutput> outputs_;
    const bool seat_shakes_;
    const bool wheel_motor_;

    uint16_t sound_ = 0;  // how hard the sound currently shakes the seat
    uint16_t jolt_ = 0;
    std::array<int, 2> forces_{};  // the force on the wheel in the last two frames, newest first
    uint16_t steering_ = 0;
    std::array<double, 6> steering_moves_{};
    size_t next_move_ = 0;
};

}  // namespace ivra
